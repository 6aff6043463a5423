/*
 * Walks once through the text and hands out a piece per call, until nothing is left.
 */
#include "ui/printing/GPrintTextLineParser.h"

#include <utility>

std::optional<GPrintTextLineParser::Piece> GPrintTextLineParser::Next ()
{
    // A line break at the very end still yields a piece: "a\n" gives "a", then an empty one with
    // isNewLine set.
    if (rest_.empty () && !isNewLine_)
        return std::nullopt;
    Piece piece;
    piece.isNewLine = std::exchange (isNewLine_, false);
    while (!rest_.empty ())
    {
        const char c = rest_[0];
        const bool isMark = c == Leader || c == Right || c == Center;
        const bool isDoubled = isMark && rest_.size () > 1 && rest_[1] == c;
        // Marks before any text add up, so a leader and an alignment can apply to the same piece.
        if (isMark && !isDoubled && !piece.text.empty ())
            return piece; // the mark belongs to the next one
        rest_.remove_prefix (isDoubled ? 2 : 1);
        if (c == '\n')
        {
            isNewLine_ = true;
            return piece;
        }
        if (!isMark || isDoubled)
            piece.text += c;
        else if (c == Leader)
            piece.hasLeader = true;
        else
            piece.align = c == Right ? Align::Right : Align::Center;
    }
    return piece;
}

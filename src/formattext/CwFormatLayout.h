// Finds the places of everything in a document for a width.
#pragma once

#include "formattext/CwFormatText.h"

class CwFormatLayout
{
public:
    CwFormatLayout (CwFormatText& text, int width);

    QSize Place ();

private:
    // A line of a paragraph: where it stands, and how wide the column is from there.
    struct Row
    {
        int left = 0;  // of the column
        int start = 0; // of the text
        int right = 0; // of the background
        int target = 0;
        int top = 0, height = 0;
    };

    void FindWidths ();
    void PlaceBlock (CwFormatBlock& block);
    int PlaceColumn (CwFormatColumn& column, int left, int right);
    int PlaceParagraph (const CwFormatColumn& column, CwFormatParagraph& paragraph, int left, int right, int top);
    void BreakLines (const CwFormatColumn& column, CwFormatParagraph& paragraph) const;
    int HeightOf (const CwFormatParagraph& paragraph, std::size_t first, std::size_t end) const;
    void PlaceLine (const CwFormatColumn& column, const CwFormatParagraph& paragraph, const CuTxt::Line& line,
                    std::size_t first, std::size_t end, const Row& row);
    int PlaceItem (const CwFormatParagraph& paragraph, const CwFormatItem& item, std::size_t start,
                   std::size_t length, int x, const Row& row);
    void PlaceControl (const CwFormatItem& item, const CwFormatControl& control, int x, int width, int bottom);

    CwFormatElement& Add (CwFormatElement::Kind kind, int left, int top, int right, int bottom,
                          const CwFormatStyle& style = {});
    void AddLine (int left, int top, int right, int bottom, int dots);
    int ButtonHeight (const CwFormatStyle& style) const;

    CwFormatText& text_;
    const CwFormatScale scale_;
    const int asked_;
    int width_ = 0, y_ = 0;
    QRgb lineColor_;
};

#include "text/CuTokenizeHtml.h"

#include "base/CuStr.h"
#include "base/CuStrBuf.h"
#include "text/CuHtmlPage.h"

#include <algorithm>
#include <charconv>
#include <optional>

namespace
{
struct Entity
{
    std::string_view reference;
    char character;
};
constexpr Entity Entities[] = {{"&auml;", '\xE4'}, {"&ouml;", '\xF6'}, {"&uuml;", '\xFC'},  {"&Auml;", '\xC4'},
                               {"&Ouml;", '\xD6'}, {"&Uuml;", '\xDC'}, {"&szlig;", '\xDF'}, {"&amp;", '&'},
                               {"&lt;", '<'},      {"&gt;", '>'},      {"&quot;", '"'}};

class Reader
{
public:
    explicit Reader (std::string_view html) : html_ (html) {}

    std::vector<CuHtmlToken> ReadAll ()
    {
        while (position_ < html_.size ())
            switch (html_[position_])
            {
            case '<': ReadTag (); break;
            case '&': ReadReference (); break;
            case '\n':
                if (text_.empty () && !isInLine_)
                    ++position_;
                else
                    ReadPlain (1);
                break;
            default: ReadPlain (std::min (html_.find_first_of ("<&\n", position_), html_.size ()) - position_);
            }
        Flush ();
        return std::move (tokens_);
    }

private:
    void ReadPlain (std::size_t length)
    {
        text_ += html_.substr (position_, length);
        position_ += length;
    }

    void Flush ()
    {
        if (!text_.empty ())
        {
            tokens_.push_back ({.text = std::move (text_)});
            isInLine_ = true;
        }
        text_.clear ();
    }

    void ReadTag ()
    {
        const std::optional<CuHtmlToken> tag = ParseTag (position_);
        if (!tag)
            return ReadPlain (1);
        Flush ();
        isInLine_ &= tag->IsClosingTag ("b") || tag->IsClosingTag ("i") || tag->IsClosingTag ("u");
        tokens_.push_back (*tag);
    }

    // Moves behind the tag. An opening tag that is followed by its closing one counts as an empty one.
    std::optional<CuHtmlToken> ParseTag (std::size_t& position)
    {
        const std::size_t start = position;
        std::optional<CuHtmlToken> tag = ParseSingleTag (position);
        if (tag && !tag->isClosing && !tag->isEmpty && html_.substr (position).starts_with ("</"))
        {
            std::size_t behind = position;
            if (const auto next = ParseSingleTag (behind); next && next->IsClosingTag (tag->text))
            {
                tag->isEmpty = true;
                position = behind;
            }
        }
        if (!tag)
            position = start;
        return tag;
    }

    std::optional<CuHtmlToken> ParseSingleTag (std::size_t& position)
    {
        if (end_ != html_.npos && end_ < position) // looked for once, however many "<" stand before it
            end_ = html_.find ('>', position);
        if (end_ == html_.npos)
            return std::nullopt;
        std::string_view name = html_.substr (position + 1, end_ - position - 1);
        CuHtmlToken tag {CuHtmlToken::Kind::Tag};
        tag.isClosing = name.starts_with ('/');
        name = CuTrim (name.substr (tag.isClosing));
        tag.isEmpty = name.ends_with ('/');
        if (tag.isEmpty)
            name = CuTrim (name.substr (0, name.size () - 1));
        if (name.empty () || (tag.isClosing && tag.isEmpty))
            return std::nullopt;
        tag.text = name;
        position = end_ + 1;
        return tag;
    }

    void ReadReference ()
    {
        const std::string_view rest = html_.substr (position_);
        for (const Entity& entity : Entities)
            if (rest.starts_with (entity.reference))
            {
                text_ += entity.character;
                position_ += entity.reference.size ();
                return;
            }
        if (!rest.starts_with ("&#"))
            return ReadPlain (1);

        constexpr char32_t last = 0x10FFFF;
        std::uint32_t code = 0;
        const auto [end, error] = std::from_chars (rest.data () + 2, rest.data () + rest.size (), code);
        const std::size_t length = end - rest.data ();
        if (error != std::errc () || code > last || length == rest.size () || *end != ';')
            return ReadPlain (length);
        Flush ();
        tokens_.push_back ({.kind = CuHtmlToken::Kind::Character, .character = code});
        isInLine_ = true;
        position_ += length + 1;
    }

    std::string_view html_;
    std::size_t position_ = 0;
    std::size_t end_ = html_.find ('>');
    std::string text_;
    bool isInLine_ = false; // the next text goes on with the one before it, as behind </b>
    std::vector<CuHtmlToken> tokens_;
};
}

bool CuHtmlToken::IsTag (std::string_view name) const noexcept
{
    return kind == Kind::Tag && CuStrIEqual (text, name);
}

bool CuHoldsBreakOnly (CuHtmlTokens tokens, std::string_view paragraph) noexcept
{
    return tokens.size () > 1 && tokens[0].IsTag ("br") && tokens[1].IsClosingTag (paragraph);
}

std::vector<CuHtmlToken> CuHtmlTokensOf (std::string_view html)
{
    CuStrVar text (html);
    text.ToLf ();
    html = text.Peek ();
    return CuIsHtmlPage (html) ? Reader (CuSimplifyHtmlPage (html)).ReadAll () : Reader (html).ReadAll ();
}

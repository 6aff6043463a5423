/*
 * Moves a cursor through the text of a script and cuts it into words, operators, strings, numbers
 * and lines. `Peek` has `ReadToken` read the token at the cursor and keeps it until the cursor
 * stands elsewhere. The functions that take something move the cursor behind it. The cursor and
 * the line number belong together, so strings and whole lines count the line ends they pass.
 * Errors reach `ReportParseError` through `Fail` and end up in the list of the context or with
 * `CuFail`.
 */
#include "script/parser/CwSScanner.h"

#include "base/CuFail.h"
#include "base/CuInteger.h"
#include "base/CuNumber.h"
#include "base/CuStr.h"
#include "platform/names.h"
#include "script/parser/CwSDocTags.h"
#include "script/parser/CwSSlips.h"

// The kept token starts with a null place, which the cursor never equals, so the first `Peek`
// reads one.
CwSScanner::CwSScanner (CuMemPool& pool, std::string_view text, CwSParseContext context)
    : pool_ (pool),
      context_ (std::move (context)),
      start_ (text.data ()),
      end_ (text.data () + text.size ()),
      at_ (start_)
{
}

void CwSScanner::ReadToken () noexcept
{
    // Starts with an empty token. Where neither a word nor an operator stands it stays so, and
    // taking it does not move the cursor.
    token_ = {.at = at_, .end = at_};
    if (CuIsLetter (*at_))
    {
        token_.isWord = true;
        token_.keyword = CwSReadWord (token_.end);
        token_.op = token_.keyword == CwSKeyword::AND   ? CwSOperator::And
                    : token_.keyword == CwSKeyword::OR  ? CwSOperator::Or
                    : token_.keyword == CwSKeyword::MOD ? CwSOperator::Mod
                                                        : CwSOperator::None;
        return;
    }

    // The longest operator that fits: "<" is none where "<=" stands.
    const char next = *at_ ? at_[1] : '\0';
    const auto sign = [&] (CwSOperator op, int length, bool assigns = false)
    {
        token_.op = op;
        token_.end = at_ + length;
        token_.assigns = assigns;
    };
    // For "+=" the operator is Add with `assigns` set and a length of 2, for a single "+" it is
    // Add with length 1. So the parser finds the calculation in `op` either way.
    const auto calculation = [&] (CwSOperator op) { next == '=' ? sign (op, 2, true) : sign (op, 1); };
    switch (*at_)
    {
    // The doubled sign is tested first, or "++" would be read as two additions.
    case '+': next == '+' ? sign (CwSOperator::Increment, 2, true) : calculation (CwSOperator::Add); break;
    case '-': next == '-' ? sign (CwSOperator::Decrement, 2, true) : calculation (CwSOperator::Subtract); break;
    case '*': calculation (CwSOperator::Multiply); break;
    case '/': calculation (CwSOperator::Divide); break;
    case '&': calculation (CwSOperator::Join); break;
    case '^': calculation (CwSOperator::JoinPath); break;
    // Not marked as assigning, although it can also stand in an assignment: which of the two is
    // meant depends on the place, and the parser has to know that.
    case '=': sign (CwSOperator::Equal, 1); break;
    case '>': next == '=' ? sign (CwSOperator::GreaterEqual, 2) : sign (CwSOperator::Greater, 1); break;
    case '<':
        if (next == '=')
            sign (CwSOperator::LessEqual, 2);
        else if (next == '>')
            sign (CwSOperator::NotEqual, 2);
        else
            sign (CwSOperator::Less, 1);
        break;
    default: break;
    }
}

// Keywords are words as well and are returned like other names. A caller that does not want them
// must look at the keyword first.
std::string_view CwSScanner::TakeName () noexcept
{
    const Token& token = Peek ();
    if (!token.isWord)
        return {};
    at_ = token.end;
    return {token.at, token.end};
}

bool CwSScanner::IsAtText (std::string_view text) noexcept
{
    return CuStartsWith ({Here ().at, end_}, text);
}

bool CwSScanner::TakeDirectly (std::string_view text) noexcept
{
    if (!CuStartsWith ({at_, end_}, text))
        return false;
    at_ += text.size ();
    return true;
}

// `substr` shortens the count at the end of the text. Line ends among the characters are not
// counted, so this is for text within a line.
std::string_view CwSScanner::TakeCharacters (std::size_t count) noexcept
{
    const std::string_view characters = std::string_view (Here ().at, end_).substr (0, count);
    at_ += characters.size ();
    return characters;
}

bool CwSScanner::TakeTag (std::string_view tag) noexcept
{
    std::string_view rest (Here ().at, end_);
    if (!CwSTakeTagWord (rest, tag))
        return false;
    at_ = rest.data ();
    return true;
}

// Starts at the cursor without skipping white space, so blanks in front belong to the result. The
// line end does not, but it is passed and counted. The last line may have none, and then the
// cursor stays at the end of the text.
std::string_view CwSScanner::TakeLine () noexcept
{
    const std::string_view line = PeekLine ();
    at_ += line.size ();
    if (at_ != end_)
        ++at_, ++line_;
    return line;
}

// The cursor must stand at the opening quote, possibly behind white space, since the first
// character is skipped without a look at it.
std::optional<std::string_view> CwSScanner::ParseStringConst (char quote)
{
    const Place start = Here ();
    const auto piece = [&] () -> std::optional<std::string_view>
    {
        const char* const first = ++at_;
        // Strings may run over several lines, so line ends count here too. The NUL behind the text
        // stops the search when the closing quote is missing.
        while (*at_ != quote && *at_)
            line_ += *at_++ == '\n';
        if (*at_)
            return std::string_view (first, at_++);
        // Reported where the whole string begins, even if it is a later piece that has no end.
        Fail (start, 14620,
              {"Fehlendes abschließendes [*] für den String", "Missing closing [*] for string constant"}, quote);
        return std::nullopt;
    };

    std::optional<std::string_view> text = piece ();
    if (!text)
        return std::nullopt;

    // Most strings are a single piece and stay where they are.
    std::string joined;
    for (bool isSingle = true;; isSingle = false)
    {
        // Must be read before `IsAt`, which skips white space: only a quote directly behind the
        // last one is a doubled quote. With double quotes, "a""b" gives a"b, while "a" "b" gives
        // ab.
        const bool isDoubled = *at_ == quote;
        const Place end {at_, line_};
        if (!IsAt (quote))
        {
            // Looking for another piece has skipped white space. Going back leaves the cursor
            // directly behind the closing quote, with the line number that belongs there.
            GoTo (end);
            // A single piece is a view of the script's text. Joined text lies in a local string
            // and has to be copied to the pool to outlive this call.
            return isSingle ? *text : pool_.StrDup (joined);
        }
        if (isSingle)
            joined = *text;
        if (isDoubled)
            joined += quote;
        if (!(text = piece ()))
            return std::nullopt;
        joined += *text;
    }
}

CwSLit* CwSScanner::ParseNumber ()
{
    const Place start = Here ();
    if (!CuIsDigit (*at_) && *at_ != '-' && *at_ != '+' && *at_ != '.')
        return nullptr;

    // As far as a number can reach, so that its readers do not look at the whole script.
    const char* end = at_ + 1;
    const auto isExponent = [] (char c) { return CuToLower (c) == 'e' || CuToLower (c) == 'd'; };
    // A sign belongs to the number only behind the letter of an exponent: "1e+5" is taken whole,
    // but "1+5" ends before the plus.
    while (CuIsWordChar (*end) || *end == '.' || ((*end == '+' || *end == '-') && isExponent (end[-1])))
        ++end;
    const std::string_view text (at_, end);

    std::size_t wholeLength = 0, length = 0;
    const std::int64_t whole = CuStrToSInt64 (text, &wholeLength, 0);
    const char behind = wholeLength < text.size () ? CuToUpper (text[wholeLength]) : '\0';
    // Behind a whole number only a point or an exponent can make it a number with a fraction, so
    // the second reader is spared for the others. It also runs when no whole number was found, as
    // in ".5".
    const bool canGoOn = wholeLength == 0 || behind == '.' || behind == 'D' || behind == 'E';
    const std::optional<double> number = canGoOn ? CuReadDouble (text, &length) : std::nullopt;
    // The longer reading wins. For "1.5" the lengths are 1 and 3, which gives a Float. For "1ELSE"
    // the E allows a second try, but that gets no further than 1, so the integer stays and ELSE is
    // left for the parser. A sign alone has length 0 in both and is no number.
    if (length <= wholeLength) // what follows is no part of the number: "1ELSE"
    {
        if (wholeLength == 0)
            return nullptr;
        CwSLit* const literal = New<CwSLit> (start);
        literal->integer = whole;
        at_ += wholeLength;
        return literal;
    }
    CwSLit* const literal = New<CwSLit> (start);
    literal->type = CwSLitKind::Float;
    literal->number = *number;
    at_ += length;
    return literal;
}

// The cursor; but when nothing follows on the line, the end of the line, since that is where people look for what is
// missing.
CwSScanner::Place CwSScanner::BehindLastToken () noexcept
{
    const Place next = Here ();
    Place place = next;
    // Goes back over the white space and takes one line off for each line end it passes.
    while (place.at > start_ && CuIsWhite (place.at[-1]))
        place.line -= *--place.at == '\n';
    return place.line == next.line || place.at == start_ ? next : place;
}

const CuText* CwSScanner::SlipAt (Place place) const noexcept
{
    return CwSFindSlip ({start_, place.at}, {place.at, end_});
}

// Builds a message from the place and the text and delivers it. It does not fail the parse, so
// `Explain` can use it for a second message.
void CwSScanner::ReportParseError (int id, std::string text, Place place)
{
    if (!context_.reportErrors)
        return;

    std::string where;
    const std::string_view rest (place.at, end_);
    const std::string_view line = CuTrimRight (rest.substr (0, rest.find ('\n'))); // blanks stood before a comment
    if (rest.empty ())
        where = CuPickText ({" am Ende der Datei", " at the end of the file"});
    else if (line.empty ())
        where = CuPickText ({" am Ende der Zeile", " at the end of the line"});
    else
    {
        // A long rest of the line is cut at the limit of 30, and "..." shows that more followed.
        const std::size_t shown = platform::nameCharsLength (line, 30);
        CuAppendFormat (where, {" bei \"[*][*]\"", " at \"[*][*]\""}, line.substr (0, shown),
                        line.size () > shown ? "..." : "");
    }

    // 0 stands for no line: at the end of the text, or when the text is no file. The message then
    // names neither line nor file.
    const std::uint32_t number = rest.empty () ? 0 : LineOf (place);
    std::string message;
    // Messages in a list carry file and line in fields of their own, so their text begins with the
    // place: " at the end of the line" loses its blank and becomes "At the end of the line: ...".
    // Each wording of the place must therefore start with a blank.
    if (context_.messages)
    {
        where.erase (0, 1);
        where[0] = CuToUpper (where[0]);
        message = where + ": " + text;
    }
    else if (number)
        message =
            CuFormat ({"Fehler in Zeile [*] der Datei \"[*]\"[*]: [*]", "Error in line [*] of file \"[*]\"[*]: [*]"},
                      number, context_.fileName, where, text);
    else
        message = CuFormat ({"Fehler[*]: [*]", "Error[*]: [*]"}, where, text);

    // White space at the end is removed first, or the check for a final point would miss one that
    // is already there.
    message.resize (CuTrimRight (message).size ());
    if (!message.ends_with ('.') && !message.ends_with (':'))
        message += '.';

    if (context_.messages)
        context_.messages->push_back (
            {.file = number ? context_.fileName : "", .line = number, .code = id, .text = message});
    else
        CuFail (id, std::string_view (message));
}

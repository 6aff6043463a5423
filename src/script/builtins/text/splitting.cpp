// Texts cut into lists and tokens, and variables in texts.
#include "script/builtins/common.h"
#include "script/builtins/script/CwSExpressions.h"

#include "base/CuFail.h"
#include "base/CuListText.h"
#include "base/CuStr.h"
#include "files/CuFindExecutable.h"
#include "script/builtins/text/variableSources.h"
#include "script/value/CwSRange.h"
#include "script/value/CwSStructMan.h"
#include "settings/CuVariables.h"
#include "text/CuRegexTokenize.h"
#include "text/CuReplaceFromList.h"

#include <array>
#include <bit>
#include <cctype>
#include <cstring>
#include <stdexcept>

namespace
{
bool splitByExpression (CwSCall& call)
{
    constexpr std::int64_t atl = 32, ecma = 64;
    const std::optional<std::int64_t> parser = call.UInt32 (4, atl);
    if (!parser)
        return false;
    const CuRegex* const regex =
        call.engine->State<CwSExpressions> ().Compile (call.Text (3), *parser == atl    ? CuRegex::Atl
                                                                      : *parser == ecma ? CuRegex::Ecma
                                                                                        : 0u);
    bool matches = false;
    std::vector<std::string> groups;
    return regex && regex->Match (call.Text (0), matches, &groups) && CwSReturnTexts (call, groups);
}

std::optional<CuRegexRule> readRule (const CwSDynStruct& token, CwSExpressions& expressions)
{
    CwSValue id, expression, caseSensitive;
    if (!token.GetMember ("iId", id, CwSType::Integer) || !token.GetMember ("sExp", expression, CwSType::String) ||
        !token.GetMember ("bCaseSensi", caseSensitive, CwSType::Bool) || !CheckInt32Range (id.GetInteger ()))
        return std::nullopt;
    const CuRegex* const regex = expressions.Compile (
        expression.GetString (), CuRegex::Ecma | (caseSensitive.GetBool () ? CuRegex::CaseSensitive : 0u));
    CuRegexRule rule;
    if (!regex || !rule.Set (*regex, static_cast<int> (id.GetInteger ())))
        return std::nullopt;
    return rule;
}

// Where the delimiter comes next, or the end. Pieces are short: with eight characters at a time, most are found before
// a call of the library's search would have begun.
std::size_t endOfPiece (std::string_view text, std::size_t from, char delimiter) noexcept
{
    constexpr std::uint64_t ones = 0x0101010101010101, highest = 0x80 * ones;
    for (std::uint64_t eight; from + sizeof (eight) <= text.size (); from += sizeof (eight))
    {
        std::memcpy (&eight, text.data () + from, sizeof (eight));
        eight ^= ones * static_cast<unsigned char> (delimiter); // 0 where it stands
        if (const std::uint64_t found = (eight - ones) & ~eight & highest)
            return from + std::countr_zero (found) / 8;
    }
    while (from < text.size () && text[from] != delimiter)
        ++from;
    return from;
}

// For one that takes several bytes, or may stand in the codes of those that do.
bool splitAtLetter (CwSList& list, std::string_view text, std::string_view letter)
{
    for (std::size_t end; (end = CuStrStr (text, letter)) != text.npos; text.remove_prefix (end + letter.size ()))
        list.AddPiece (text.substr (0, end));
    list.AddPiece (text);
    return true;
}
}

bool Func_SplitString (CwSCall& call)
{
    const std::string_view text = call.Text (0);
    CwSList& list = call.result.Create<CwSMultiSz> ();
    if (call.checkOnly || (text.empty () && call.Bool (2)))
        return true;
    if (!call.Text (3).empty ())
        return splitByExpression (call);
    const std::string_view letter = CwSCharText (call, 1, "|");
    if (letter.size () > 1 || std::isxdigit (static_cast<unsigned char> (letter[0])))
        return splitAtLetter (list, text, letter);
    const char delimiter = letter[0];
    // Found first and added then: a list that knows its size does not grow in steps.
    std::array<std::size_t, 32> ends;
    CwSValue* place = nullptr;
    for (std::size_t start = 0;;)
    {
        std::size_t count = 0;
        for (std::size_t from = start; count < ends.size (); from = ends[count++] + 1)
            if ((ends[count] = endOfPiece (text, from, delimiter)) == text.size ())
            {
                ++count;
                break;
            }
        const std::size_t last = ends[count - 1];
        if (count <= CwSValueRow::few && !place)
        {
            for (std::size_t i = 0; i < count; start = ends[i++] + 1)
                list.AddPiece (text.substr (start, ends[i] - start));
            return true;
        }
        if (!place)
            place = list.StartPieces (
                call[0], last == text.size () ? count : count + std::ranges::count (text.substr (last), delimiter));
        for (std::size_t i = 0; i < count; start = ends[i++] + 1)
            new (place++) CwSValue (CwSValueRow::PieceAt (start, ends[i] - start));
        if (last == text.size ())
            return true;
    }
}

bool Func_SplitQuotedString (CwSCall& call)
{
    return CwSReturnTexts (call, CuSplitQuoted (call.Text (0), CwSChar (call, 1, '|'), CwSChar (call, 2, '"')));
}

bool Func_SplitCmdLine (CwSCall& call)
{
    const CuStuff::CmdLineParts parts =
        call.checkOnly ? CuStuff::CmdLineParts () : CuStuff::SplitCmdLine (call.Text (0));
    call.result =
        CwSMakeStruct ("ccSplitCmdLine", {CwSValue::String (parts.program), CwSValue::String (parts.parameters),
                                          CwSValue::Bool (parts.found)});
    return true;
}

bool Func_TokenizeString (CwSCall& call)
{
    std::vector<CuRegexRule> rules;
    for (const CwSValue& token : call[1].Get<CwSList> ().Values ())
    {
        std::optional<CuRegexRule> rule =
            readRule (token.Get<CwSDynStruct> (), call.engine->State<CwSExpressions> ());
        if (!rule)
            return false;
        rules.push_back (std::move (*rule));
    }
    std::optional<std::vector<CuRegexToken>> tokens = CuRegexTokenize (call.Text (0), rules);
    if (!tokens)
        return false;
    if (rules.empty () && !call.Text (0).empty ())
        tokens->push_back ({0, std::string (call.Text (0))});
    const CwSTypeDesc type = CwSStructMan::Builtin ("ccRegExpToken");
    CwSList& list = call.result.Create<CwSList> (CwSTypeDesc::InitList (type));
    list.Reserve (tokens->size ());
    for (const CuRegexToken& token : *tokens)
    {
        CwSValue element;
        const std::span<CwSValue> members = element.Create<CwSStruct> (type).Values ();
        members[0].SetInteger (token.id);
        members[1].SetString (token.text);
        list.Add (std::move (element));
    }
    return true;
}

// ---- Variables

unsigned CwSVariableSources (const CwSCall& call, std::int64_t wanted)
{
    const bool mayRead = !call.engine || call.engine->Host ().MayUseSystem ();
    return static_cast<unsigned> (wanted) & (mayRead ? ~0u : CuStuff::FromBuiltin | CuStuff::ListFirst);
}

// Two delimiters stand for one, and what has no partner begins no name.
bool Func_FindVars (CwSCall& call)
{
    CwSList& list = call.result.Create<CwSMultiSz> ();
    const auto note = [&] (std::string_view name)
    {
        list.AddString (name);
        return std::string ();
    };
    CuStuff::ExpandPercentVars (call.Text (0), note, {.delimiter = CwSChar (call, 1, '%'), .escape = true});
    return true;
}

bool Func_ReplaceVar (CwSCall& call)
{
    const std::optional<std::int64_t> mode = call.UInt32 (1, CuStuff::AllSources);
    if (!mode || call.checkOnly)
        return mode.has_value ();
    CwSMap* const map = call.Given<CwSMap> (2);
    const auto own = [&] (std::string_view name) -> std::optional<std::string>
    {
        const CwSValue* const value = map ? map->GetString (name) : nullptr;
        return value ? std::optional (std::string (value->GetString ())) : std::nullopt;
    };
    const unsigned sources = CwSVariableSources (call, *mode);
    std::uint64_t length = call.Text (0).size ();
    const auto lookup = [&] (std::string_view name)
    {
        std::optional<std::string> value = *mode & CuStuff::ListFirst ? own (name) : std::nullopt;
        if (!value)
            value = CuStuff::LookupVariable (name, sources & CuStuff::AllSources);
        if (!value)
            value = own (name);
        if ((length += value ? value->size () : 0) > CwSMaxTextLength)
            throw std::length_error ("values of variables");
        return value;
    };
    return call.Return (
        CuStuff::ExpandPercentVars (call.Text (0), lookup, {.delimiter = CwSChar (call, 3, '%'), .escape = true}));
}

bool Func_InsertVar (CwSCall& call)
{
    constexpr std::int64_t anywhere = 0x80000000; // not only whole pieces of a path
    const std::optional<std::int64_t> flags = call.UInt32 (2);
    if (!flags)
        return false;
    std::string text (call.Text (0));
    CuStuff::ReplaceFromList (text, call[1].Get<CwSMap> ().ToNameValueList (), !(*flags & anywhere),
                              CwSChar (call, 3, '%'));
    return call.Return (text);
}

#include "start/CuCmdLine.h"

#include "base/CuFail.h"
#include "base/CuListText.h"
#include "base/CuStr.h"
#include "platform/files/files.h"
#include "platform/names.h"
#include "text/CuSplitPath.h"

#include <algorithm>
#include <charconv>

namespace
{
using Kind = CuCmdLineParam::Kind;

constexpr std::string_view exportPrefix = "/CMD_OPTIONS_TO_DATAFILE:";
constexpr std::string_view versionSwitch = "/MaGiC_GeTvEr_sWiTcH";

constexpr CuText valueTwice {"Parameter \"[*]\" werden mehrere Werte zugewiesen: \"[*]\" und \"[*]\".",
                             "Found two values for parameter \"[*]\": \"[*]\" and \"[*]\"."};

bool isNameChar (char c)
{
    return CuIsWordChar (c) || c == '_';
}

// How many characters behind the slash can belong to a name; 0 for what is neither a switch nor named.
std::size_t nameLength (std::string_view argument)
{
    if (!argument.starts_with ('/'))
        return 0;
    argument.remove_prefix (1);
    return std::ranges::find_if_not (argument, isNameChar) - argument.begin ();
}

bool isNamedArg (std::string_view argument)
{
    const std::size_t length = nameLength (argument);
    return length > 0 && argument.substr (length + 1).starts_with (':');
}

bool isSwitchArg (std::string_view argument)
{
    return nameLength (argument) > 0 && !isNamedArg (argument);
}

bool isOnHost (std::string_view hostPath)
{
    return !hostPath.empty () && platform::fileInfo ({platform::programPath (hostPath)});
}

std::string pathFromHost (std::string_view argument)
{
    return argument.find ('/') != argument.npos || isOnHost (argument) ? platform::programPath (argument)
                                                                       : platform::fromHostText (argument);
}

// Blanks may stand around the number and behind its sign.
std::optional<std::int32_t> readNumber (std::string_view text)
{
    text = CuSkipBlanks (text);
    const bool isNegative = text.starts_with ('-');
    if (isNegative || text.starts_with ('+'))
        text = CuSkipBlanks (text.substr (1));
    std::int64_t number = 0;
    const char* const end = text.data () + text.size ();
    const auto [rest, failure] = std::from_chars (text.data (), end, number);
    if (failure != std::errc () || text.front () == '-' || !CuSkipBlanks ({rest, end}).empty ())
        return std::nullopt;
    number = isNegative ? -number : number;
    return number == static_cast<std::int32_t> (number) ? std::optional<std::int32_t> (number) : std::nullopt;
}
}

std::string CuCmdLineParam::GetChoice (int index) const
{
    const std::vector<std::string> choices = CuSplit (value, '|');
    const auto place = static_cast<std::size_t> (std::max (index, 0));
    return place < choices.size () ? choices[place] : std::string ();
}

CuCmdLine::CuCmdLine (std::span<CuCmdLineParam> params, std::string_view program, const CuText& description)
    : params_ (params), program_ (program), description_ (description)
{
}

// A switch is one word, perhaps with a value behind a colon. So only what lies in the host's root directory can look
// like one, and there the disk decides.
std::vector<std::string> CuCmdLine::FromHost (std::span<char* const> arguments) const
{
    std::vector<std::string> result;
    for (const std::string_view argument : arguments)
    {
        std::string text = platform::fromHostText (argument);
        const bool isExport = CuStartsWith (text, exportPrefix);
        const CuCmdLineParam* const param = isNamedArg (text) ? FindNamedParam (text) : nullptr;
        if (isExport || (param && param->IsPath ()))
        {
            const std::size_t value = argument.find (':') + 1;
            text = text.substr (0, value) + pathFromHost (argument.substr (value));
        }
        else if (!param && !IsHelpWord (text) && text != versionSwitch)
        {
            const bool isWord = isNamedArg (text) || nameLength (text) + 1 == text.size ();
            const bool isFull = text.starts_with ('/') && !text.starts_with ("//");
            if (isFull ? !isWord || isOnHost (argument) : result.empty () && params_[0].IsPath ())
                text = pathFromHost (argument);
        }
        result.push_back (std::move (text));
    }
    return result;
}

CuCmdLine::Result CuCmdLine::Parse (std::span<const std::string> arguments)
{
    for (CuCmdLineParam& param : params_)
        param.isGiven = false;
    if (const auto answer = Answer (arguments))
        return *answer;
    if (!ValidateDescription ())
        return Result::Invalid;
    if (const auto answer = ExplainItself (arguments))
        return *answer;

    Arguments values (arguments.begin (), arguments.end ());
    if (!TakeSwitches (values))
        return Result::Invalid;
    const auto firstNamed = std::ranges::find_if (values, isNamedArg);
    if (const auto unnamed = std::find_if_not (firstNamed, values.end (), isNamedArg); unnamed != values.end ())
    {
        CuFail (
            11416,
            {"Unbenannte Parameter dürfen nur am Anfang der Kommandozeile, nicht aber hinter benannten Parametern "
             "verwendet werden; der Parameter \"[*]\" ist daher ungültig.",
             "Unnamed parameters may only be used at the beginning of the command line, but not behind named "
             "parameters; thus parameter \"[*]\" is invalid."},
            *unnamed);
        return Result::Invalid;
    }
    if (!TakeUnnamed ({values.begin (), firstNamed}) || !TakeNamed ({firstNamed, values.end ()}) || !CheckAllGiven ())
        return Result::Invalid;

    for (CuCmdLineParam& param : params_)
        if (param.kind == Kind::File && !param.extension.empty ())
            param.value = CuStuff::SetExtension (param.value, param.extension, false);
        else if (param.kind == Kind::Select)
            param.selected = std::max (param.selected, 0);
    return Result::GoOn;
}

// What other programs ask for.
std::optional<CuCmdLine::Result> CuCmdLine::Answer (std::span<const std::string> arguments) const
{
    const auto resultOf = [] (bool isDone) { return isDone ? Result::Answered : Result::Invalid; };
    if (arguments.size () == 2 && arguments[0] == versionSwitch)
        return resultOf (WriteVersionInfoFile (arguments[1]));
    if (arguments.size () == 1 && CuStartsWith (arguments[0], exportPrefix))
        return resultOf (ExportOptions (std::string_view (arguments[0]).substr (exportPrefix.size ())));
    return std::nullopt;
}

bool CuCmdLine::TakeSwitches (Arguments& arguments)
{
    Arguments others;
    for (std::string& argument : arguments)
    {
        if (!isSwitchArg (argument))
        {
            others.push_back (std::move (argument));
            continue;
        }
        const auto param =
            std::ranges::find_if (params_, [name = std::string_view (argument).substr (1)] (const CuCmdLineParam& one)
                                  { return one.kind == Kind::Switch && CuStrIEqual (one.name, name); });
        if (param == params_.end ())
            return CuFail (11421,
                           {"Unbekannter Schalter \"[*]\" (falls Sie einen Begriff eingeben wollen, der mit \"[*]\" "
                            "beginnt, und der daher irrtümlich als Schalter angesehen wird, leiten Sie den Begriff "
                            "bitte mit \"[*][*]\" ein).",
                            "Unknown switch \"[*]\" (if you want to enter a value starting with \"[*]\", please add "
                            "another \"[*][*]\" at the beginning of the string)."},
                           argument, '/', '/', '/');
        param->isGiven = true;
    }
    arguments = std::move (others);
    return true;
}

bool CuCmdLine::TakeUnnamed (std::span<const std::string> arguments)
{
    std::vector<CuCmdLineParam*> params;
    for (CuCmdLineParam& param : params_)
        if (param.kind != Kind::Switch)
            params.push_back (&param);
    if (arguments.size () > params.size ())
        return CuFail (11418, {"Zu viele Parameter.", "To many parameters."});
    for (std::size_t i = 0; i < arguments.size (); ++i)
    {
        for (std::size_t later = i + 1; later < arguments.size (); ++later)
            if (!params[i]->isMandatory && params[later]->isMandatory)
                return CuFail (
                    11417,
                    {"Der Parameter \"[*]\" ist optional, einer der darauf folgenden Parameter aber nicht; um eine "
                     "eindeutige Zuordnung zu ermöglichen, geben Sie diesen bitte in der Form \"[*][*][*][*]\" an.",
                     "Parameter \"[*]\" is optional, while one of the following parameters is mandatory; please use "
                     "the syntax \"[*][*][*][*]\" to specify this mandatory parameter."},
                    params[i]->name, '/', params[later]->name, ':', arguments[later]);
        if (!CheckValues (arguments[i], *params[i]))
            return false;
    }
    return true;
}

bool CuCmdLine::TakeNamed (std::span<const std::string> arguments)
{
    for (const std::string& argument : arguments)
    {
        CuCmdLineParam* const param = FindNamedParam (argument);
        if (!param)
            return CuFail (11422, {"Unbekannter Parameter \"[*]\".", "Unknown parameter \"[*]\"."}, argument);
        if (!CheckValues (std::string_view (argument).substr (argument.find (':') + 1), *param))
            return false;
    }
    return true;
}

bool CuCmdLine::CheckAllGiven () const
{
    const auto missing = std::ranges::find_if (params_, [] (const CuCmdLineParam& param)
                                               { return param.isMandatory && !param.isGiven; });
    return missing == params_.end () || CuFail (11426,
                                                {"Bitte geben Sie für Parameter \"[*]\" einen Wert an.",
                                                 "Please enter a value for parameter \"[*]\"."},
                                                missing->name);
}

CuCmdLineParam* CuCmdLine::FindNamedParam (std::string_view argument) const
{
    const std::string_view name = argument.substr (1, argument.find (':') - 1);
    const auto param = std::ranges::find_if (params_, [&] (const CuCmdLineParam& one)
                                             { return one.kind != Kind::Switch && CuStrIEqual (one.name, name); });
    return param == params_.end () ? nullptr : &*param;
}

bool CuCmdLine::CheckValues (std::string_view text, CuCmdLineParam& param)
{
    if (param.kind == Kind::Select)
        return CheckChoice (text, param);
    if (param.kind == Kind::Number)
    {
        if (param.isGiven)
            return CuFail (11424, valueTwice, param.name, param.number, text);
        const auto number = readNumber (text);
        if (!number)
            return CuFail (11420,
                           {"Ungültiger Zahlenwert \"[*]\" für Parameter \"[*]\".",
                            "Invalid numeric value \"[*]\" for parameter \"[*]\"."},
                           text, param.name);
        param.number = *number;
    }
    else
    {
        if (param.isGiven)
            return CuFail (11425, valueTwice, param.name, param.value, text);
        // One slash more keeps a value from being a switch.
        const std::size_t slashes = std::min (text.find_first_not_of ('/'), text.size ());
        param.value = text.substr (slashes / 2);
    }
    param.isGiven = true;
    return true;
}

bool CuCmdLine::CheckChoice (std::string_view text, CuCmdLineParam& param)
{
    if (param.isGiven)
        return CuFail (11423, valueTwice, param.name, param.GetChoice (param.selected), text);
    const std::vector<std::string> choices = CuSplit (param.value, '|');
    const auto choice =
        std::ranges::find_if (choices, [&] (const std::string& one) { return CuStrIEqual (one, text); });
    if (choice == choices.end ())
        return CuFail (11419,
                       {"Ungültiger Wert \"[*]\" für Parameter \"[*]\"; bitte geben Sie einen der folgenden Werte "
                        "ein: [*]",
                        "\"[*]\" is not a valid value for parameter \"[*]\"; please use one of the following values: "
                        "[*]"},
                       text, param.name, InCapitals (param.value));
    param.selected = static_cast<int> (choice - choices.begin ());
    param.isGiven = true;
    return true;
}

// Mistakes of the programmer.
bool CuCmdLine::ValidateDescription () const
{
    constexpr CuText plain {"Interner Fehler", "Internal error"},
        named {"Interner Fehler: [*]", "Internal error: [*]"},
        numbered {"Interner Fehler: [*] [*] [*]", "Internal error: [*] [*] [*]"};
    if (params_.empty ())
        return CuFail (11413, plain);
    for (std::size_t i = 0; i < params_.size (); ++i)
        for (std::size_t j = i + 1; j < params_.size (); ++j)
            if (CuStrIEqual (params_[i].name, params_[j].name))
                return CuFail (11401, numbered, params_[i].name, i + 1, j + 1);
    for (const CuCmdLineParam& param : params_)
    {
        if (!std::ranges::all_of (param.name, isNameChar))
            return CuFail (11415, named, param.name);
        if (param.kind != Kind::Select)
            continue;
        const std::vector<std::string> choices = CuSplit (param.value, '|');
        if (param.value.empty ())
            return CuFail (11402, named, param.name);
        if (param.selected < -1 || param.selected >= static_cast<int> (choices.size ()))
            return CuFail (11403, named, param.name);
        if (std::ranges::count (choices, std::string ()) > 0)
            return CuFail (11404, named, param.name);
        if (param.value.find_first_of (" \t\r\n") != std::string::npos)
            return CuFail (11405, named, param.name);
    }
    return true;
}

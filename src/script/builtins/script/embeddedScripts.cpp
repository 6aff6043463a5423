// Scripts for PowerShell that stand inside of a script.
//
// A companion library runs them. What goes there is the text of the script and one line that calls a function in it;
// the arguments of that line are data, whatever they hold.
#include "script/builtins/common.h"

#include "base/CuFail.h"
#include "base/CuInteger.h"
#include "base/CuMemFmt.h"
#include "base/CuNumber.h"
#include "base/CuStr.h"
#include "base/CwDynDll.h"
#include "platform/programs/library.h"
#include "platform/programs/process.h"
#include "script/loading/CwSProgram.h"
#include "script/loading/CwSReadFile.h"

#include <array>

namespace
{
constexpr int messageId = 14761;
constexpr std::string_view libraryName = "QtzIntScript.dll";
constexpr std::uint32_t powerShell = 1;

// Takes a request and gives the answer in a block from malloc.
using RunScript = void*(const void* request);

CwDynDll& library ()
{
    static CwDynDll companion {std::string (libraryName), CwDynDll::Kind::Companion};
    return companion;
}

// What the script wants each call to bring along.
struct Configuration : CwSState
{
    CuNameValueList values;
};

// ---- The script

std::optional<std::string> scriptText (const CwScript& engine, std::string_view name)
{
    if (const CwSProgram* const program = engine.Program ())
        for (const CwSLoadedFile& file : program->files)
            for (const CwSIntScript* const script : file.lists.internalScripts)
                if (CuStrIEqual (StripStructNameSuffix (script->name), name))
                {
                    bool isEnciphered = false;
                    return script->path.empty () ? std::string (script->body)
                                                 : ReadScriptFile (script->path, isEnciphered);
                }
    CuFail (messageId, {"Undefinierte Skriptdefinition \"[*]\"", "Undefined script definition \"[*]\""}, name);
    return std::nullopt;
}

// A text as PowerShell reads it back. Within double quotes it runs what stands behind "$", takes a grave accent as an
// escape, and counts the typographic quotes as quotes.
void addQuoted (std::string& line, std::string_view text)
{
    constexpr std::string_view quotes = "\"\x84\x93\x94";
    line += '"';
    for (const char c : text)
    {
        if (c == '$' || c == '`')
            line += '`';
        else if (quotes.find (c) != quotes.npos)
            line += c;
        line += c;
    }
    line += '"';
}

bool addArgument (std::string& line, CwSValue value)
{
    value.UnwrapAll ();
    line += ' ';
    if (value.Is (CwSType::Integer))
        line += std::to_string (value.GetInteger ());
    else if (value.Is (CwSType::Float))
        line += CuDoubleText (value.GetFloat ());
    else
    {
        if (!CwSValue::ConvertToType (0, value, CwSType::String))
            return false;
        addQuoted (line, value.GetString ());
    }
    return true;
}

// ---- The answer

struct Entry
{
    std::string name, text;
    std::uint32_t type = static_cast<std::uint32_t> (CwSType::String);
};

bool readEntries (CuMemFmt& answer, std::uint32_t version, std::vector<Entry>& entries)
{
    std::uint32_t count = 0;
    if (!answer.GetU32 (messageId, count))
        return false;
    for (; count > 0; --count)
    {
        Entry& entry = entries.emplace_back ();
        if (!answer.GetStr (messageId, entry.name) || !answer.GetStr (messageId, entry.text))
            return false;
    }
    return version < 2 ||
           std::ranges::all_of (entries, [&] (Entry& entry) { return answer.GetU32 (messageId, entry.type); });
}

std::vector<std::string> linesOf (std::string_view output)
{
    std::vector<std::string> lines;
    while (!output.empty ())
    {
        const std::string_view line = output.substr (0, output.find ('\n'));
        lines.emplace_back (line);
        output.remove_prefix (std::min (line.size () + 1, output.size ()));
    }
    return lines;
}

bool readResult (CuMemFmt& answer, std::uint32_t version, CwSValue& result)
{
    std::string output;
    std::vector<Entry> entries;
    if (!answer.GetStr (messageId, output) || !readEntries (answer, version, entries))
        return false;

    CwSValue texts, values;
    CwSMap& textMap = texts.Create<CwSPair> ();
    CwSMap& valueMap = values.Create<CwSMap> (CwSTypeDesc::InitMap (CwSType::String, CwSType::Any));
    for (const Entry& entry : entries)
    {
        textMap.SetString (entry.name, entry.text);
        if (!CheckTypeCode (entry.type))
            return false;
        const auto type = static_cast<CwSType> (entry.type);
        CwSValue value = CwSValue::String (entry.text);
        if (!CwSValue::ConvertToType (ConvParseText, value,
                                      IsContainerTypeCode (type) ? CwSTypeDesc::InitGenericContainer (type) : type))
            return false;
        value.Wrap ();
        valueMap.Set (CwSValue::String (entry.name), value);
    }
    result = CwSMakeStruct ("ccIntScriptRes", {CwSTextList (linesOf (output)), texts, values});
    return true;
}

// `isScriptError` tells that the script itself has failed, not the way to it.
bool readAnswer (std::string_view bytes, CwSValue& result, bool& isScriptError)
{
    CuMemFmt answer;
    std::uint32_t version = 0;
    bool isOther = false;
    if (!answer.Attach (messageId, bytes) ||
        !answer.OpenChunk (messageId, "ResError", 1, 1, version, nullptr, &isOther))
        return false;
    if (isOther)
        return answer.OpenChunk (messageId, "ResIntScript", 1, 2, version) && readResult (answer, version, result);

    std::uint32_t code = 0;
    std::string text;
    if (!answer.GetU32 (messageId, code) || !answer.GetStr (messageId, text))
        return false;
    isScriptError = true;
    return CuFail (messageId,
                   {"Das Skriptmodul meldet den folgenden Fehler (Code [*]): [*]",
                    "The script module reported the following error (code [*]): [*]"},
                   code, text);
}

bool run (CwSCall& call, std::string_view text, bool& isScriptError)
{
    RunScript* const runScript = library ().GetProc<RunScript> ("IntScript", messageId, CwDynDll::Report::Both);
    if (!runScript)
        return false;

    CwScript& engine = *call.engine;
    const CuNameValueList& configuration = engine.State<Configuration> ().values;
    CuMemFmt request;
    constexpr std::uint32_t satisfied[] = {1};
    request.BeginChunk ("IntScript", 2, satisfied);
    request.PutU32 (powerShell);
    request.PutStr (text);
    request.PutStr (engine.logFile);
    request.PutU32 (engine.logFilter);
    request.PutU32 (static_cast<std::uint32_t> (configuration.Count ()));
    for (const auto& [name, value] : configuration)
    {
        request.PutStr (name);
        request.PutStr (value);
    }
    request.End ();
    return readAnswer (platform::takeBlock (runScript (request.Data ().data ())), call.result, isScriptError);
}

// Behind the message: who was asked, and by whom.
void explainFailure (const CwScript& engine)
{
    const auto program = platform::ownProgram ();
    std::string lines;
    if (program)
        CuAppendFormat (lines, "\nInterpreter: [*]", *program);
    CuAppendFormat (lines, "\nDLL: [*]", libraryName);
    if (const std::string_view file = engine.CurrentFile (); !file.empty ())
        CuAppendFormat (lines, {"\nSkript: [*]", "\nScript: [*]"}, file);
    CuMsgLines::Buffer (0).Append (lines);
}
}

bool Func_SetIntScriptCfg (CwSCall& call)
{
    if (!call.checkOnly)
        call.engine->State<Configuration> ().values = call[0].Get<CwSMap> ().ToNameValueList ();
    return true;
}

bool Func_CallIntScript (CwSCall& call)
{
    if (call.checkOnly)
        return true;
    auto text = scriptText (*call.engine, call.Text (0));
    if (!text)
        return false;
    (*text += "\n\n") += call.Text (1);
    for (const CwSValue& argument : call.From (2))
        if (!addArgument (*text, argument))
            return false;
    bool isScriptError = false;
    if (run (call, *text, isScriptError))
        return true;
    if (!isScriptError)
        explainFailure (*call.engine);
    return false;
}

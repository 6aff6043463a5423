#include "report/CuMsgSink.h"

#include "base/CuStr.h"
#include "platform/files/output.h"
#include "report/CuConsole.h"
#include "report/CuLogFiles.h"
#include "settings/CuSettings.h"
#include "system/CwUserContext.h"
#include "text/CuWordWrap.h"
#include "time/CuDateText.h"

#include <cstdio>
#include <mutex>
#include <set>
#include <utility>

namespace
{
constexpr CuText kindNames[CuMsgKindCount] = {{"Nachricht", "Message"}, {"Information", "Information"},
                                              {"Debug", "Debug"},       {"Warnung", "Warning"},
                                              {"Fehler", "Error"},      {"Abbruch", "Terminated"}};

constexpr int columns = 74;

std::string logSetting (std::string_view name)
{
    return CuStuff::GetConfigValue (name, CuStuff::ConfigMachine | CuStuff::ConfigEnvironment).value_or ("");
}

struct Sink
{
    Sink ()
    {
        CuEndWhenOutOfMemory ();
        OpenLogs (logSetting ("MvnLog"), {});
        CuReportWhenOutOfMemory ();
    }

    bool OpenLogs (std::string_view name, std::string_view secondName)
    {
        return logs.Open (name,
                          secondName.empty () && !name.empty () ? logSetting ("MvnLog2") : std::string (secondName));
    }

    std::string programName;
    std::uint32_t version = 0;
    std::string germanContact, englishContact;
    CuMsgSink::Display display;
    CuLogFiles logs;
};

// Lives until the very end: destructors that run at exit may still have something to report.
Sink& sink ()
{
    static Sink& only = *new Sink;
    return only;
}

void printError (std::string_view text)
{
    const std::string hostText = platform::printableText (text, platform::PrintTarget::Errors);
    platform::flushOutput (); // both may go to the same place
    std::fwrite (hostText.data (), 1, hostText.size (), stderr);
}

std::string codePart (CuMsgKind kind, int code, int messageId)
{
    const auto shortCode = static_cast<std::int16_t> (code);
    if (kind < CuMsgKind::Debug || kind > CuMsgKind::Terminated || (shortCode == 0 && messageId == 0))
        return {};
    if (messageId == 0)
        return CuFormat (" (Code [*])", shortCode);
    if (shortCode == 0)
        return CuFormat (" (Code [*])", messageId);
    return CuFormat (" (Code [*].[*])", shortCode, messageId);
}

std::string makeHeader (const CuThreadContext& context, CuMsgKind kind, int code)
{
    std::string header;
    if (context.display[kind] && context.dialog[kind] && !context.noProgramHeader)
    {
        const std::uint32_t version = sink ().version;
        CuAppendFormat (header, "[*] [*].[*].[*] - ", sink ().programName, version >> 24, version >> 16 & 0xFF,
                        version >> 8 & 0xFF);
    }
    if (const auto number = static_cast<unsigned> (kind); number < CuMsgKindCount)
        header += CuPickText (kindNames[number]);
    return header + codePart (kind, code, context.messageId) + ':';
}

// The summary, the collected lines and whom to ask. Both texts of the context are used up.
std::string makeBody (CuThreadContext& context, CuMsgKind kind, std::uint32_t exitCode)
{
    std::string body (CuTrimRight (context.message.Peek ()));
    body += '\n';
    if (!context.details.IsEmpty ())
    {
        std::string details (CuTrimRight (context.details.Peek ()));
        if (details.ends_with (':'))
            details.back () = '.';
        CuAppendFormat (body, "\n[*]\n", details);
    }
    context.message.Clear ();
    context.details.Clear ();

    const bool hasContact = kind >= CuMsgKind::Warning && kind <= CuMsgKind::Terminated;
    const CuText contact (sink ().germanContact.c_str (), sink ().englishContact.c_str ());
    if (hasContact && !CuPickText (contact).empty ())
        CuAppendFormat (body, "\n[*]", contact);
    if (kind == CuMsgKind::Terminated)
        CuAppendFormat (body,
                        {"\n*** Aufgrund des Fehlers wurde das Programm abgebrochen (Code [*]) ***\n",
                         "\n*** Due to the error the program is terminated (Code [*]) ***\n"},
                        exitCode);
    return body;
}

// Messages stand alone, reports of all other kinds have their header above them. The last line has an end, since other
// programs write to the same log or terminal.
std::string makeEntry (CuMsgKind kind, std::string_view header, std::string_view body)
{
    std::string entry = kind == CuMsgKind::Message ? std::string (body) : CuFormat ("\n>>> [*]\n[*]", header, body);
    if (!entry.ends_with ('\n'))
        entry += '\n';
    return entry;
}

std::string logHeader (std::string_view header)
{
    const CuMsgSuppress quiet;
    return CuFormat ("[*] ([*] [*], \"[*]\"):", header.substr (0, header.size () - 1),
                     CuStuff::FormatDateTime (0, CuDateMode::Points), CuStuff::FormatTimeZone (true),
                     CwUserContext::GetUserName ().value_or (""));
}

void show (const CuThreadContext& context, CuWindowId owner, CuMsgKind kind, std::string_view header,
           std::string_view body, std::string_view wrapped)
{
    if (!context.display[kind])
        return;
    if (!context.dialog[kind])
        return CuStuff::PrintConsole (makeEntry (kind, header, wrapped));
    if (!context.waitsForNobody && sink ().display && sink ().display (owner, header, body, kind))
        return;
    printError (makeEntry (kind, header, wrapped));
}

[[noreturn]] void terminate (CuThreadContext& context, std::uint32_t exitCode)
{
    context.terminating = true;
    const std::string line = CuFormat ({"\n--- Beende [*] (Code [*])\n\n", "\n--- Terminating [*] (Code [*])\n\n"},
                                       sink ().programName, context.exitCode);
    if (context.display.Default ())
        CuStuff::PrintConsole (line);
    sink ().logs.Write (line);
    CuExit (exitCode);
}
}

void CuMsgSink::Report (CuWindowId owner, CuMsgKind kind, int code, std::uint32_t exitCode)
{
    CuThreadContext& context = CuThreadContext::Get ();
    const int quietDepth = std::exchange (context.quietDepth, 0);

    const std::string header = makeHeader (context, kind, code);
    context.messageId = 0;
    const std::string body = makeBody (context, kind, exitCode);
    const std::string wrapped = context.wrapBody ? CuTxt::WrapParagraphs (body, columns) : body;

    if (sink ().logs.IsOpen ()) // before somebody has to answer: he may switch the computer off instead
        sink ().logs.Write (makeEntry (kind, logHeader (header), wrapped));
    show (context, owner, kind, header, body, wrapped);

    if (exitCode != 0)
        context.exitCode = exitCode;
    if (kind == CuMsgKind::Terminated)
        terminate (context, exitCode);
    context.quietDepth = quietDepth;
}

void CuMsgSink::ReportAside (CuMsgKind kind, int messageId, std::string_view text)
{
    CuThreadContext& context = CuThreadContext::Get ();
    const std::string message = context.message.Detach (), details = context.details.Detach ();
    const int id = std::exchange (context.messageId, messageId);
    const bool waitsForNobody = std::exchange (context.waitsForNobody, true);
    context.message.Assign (text);
    Report (0, kind, 0, 0);
    context.waitsForNobody = waitsForNobody;
    context.messageId = id;
    context.message.Assign (message);
    context.details.Assign (details);
}

void CuMsgSink::SetExitCode (std::uint32_t code, bool force)
{
    CuThreadContext& context = CuThreadContext::Get ();
    if (force || !context.terminating)
        context.exitCode = code;
}

void CuMsgSink::SetProgram (std::string_view name, std::uint32_t packedVersion)
{
    sink ().programName = name;
    sink ().version = packedVersion;
}

void CuMsgSink::SetContactLine (const CuText& text)
{
    sink ().germanContact = text.german;
    sink ().englishContact = text.english;
}

void CuMsgSink::SetDisplay (CuMsgKind kind, bool on)
{
    CuThreadContext::Get ().display.Set (kind, on);
}

void CuMsgSink::SetDisplayAll (bool on)
{
    CuThreadContext::Get ().display.SetAll (on);
}

void CuMsgSink::SetDisplayCallback (Display display)
{
    sink ().display = std::move (display);
}

void CuMsgSink::NoteForAuthors (std::string_view text)
{
    static std::mutex noting;
    static std::set<std::string, std::less<>> noted;
    const std::lock_guard lock (noting);
    if (!HasLog () || !noted.emplace (text).second)
        return;
    const std::string header = std::string (CuPickText (kindNames[static_cast<int> (CuMsgKind::Warning)])) + ':';
    sink ().logs.Write (
        makeEntry (CuMsgKind::Warning, logHeader (header), CuTxt::WrapParagraphs (std::string (text), columns)));
}

bool CuMsgSink::HasLog ()
{
    return sink ().logs.IsOpen ();
}

bool CuMsgSink::OpenLogs (std::string_view name, std::string_view secondName)
{
    return sink ().OpenLogs (name, secondName);
}

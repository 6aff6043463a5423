#include "files/CuDesktopEntry.h"

#include "base/CuBase64.h"
#include "base/CuFail.h"
#include "base/CuListText.h"
#include "base/CuNamedList.h"
#include "base/CuStr.h"
#include "files/CuFileTarget.h"
#include "files/CuFindExecutable.h"
#include "files/CuPath.h"
#include "platform/error.h"
#include "platform/files/drives.h"
#include "platform/files/files.h"
#include "platform/files/folders.h"
#include "platform/names.h"
#include "platform/programs/process.h"
#include "text/CuSplitPath.h"

#include <algorithm>

namespace
{
constexpr std::string_view header = "[Desktop Entry]", opener = "xdg-open";

// Blanks stand for what would end the line.
std::string valueText (std::string_view text)
{
    std::string value;
    for (const char c : platform::toHostText (text))
        value.append (c == '\\' ? 2 : 1, static_cast<unsigned char> (c) < ' ' ? ' ' : c);
    return value;
}

// Quoted, with nothing left that the desktop would replace. The line is read twice, so backslashes are doubled twice.
std::string commandWord (std::string_view word)
{
    std::string result = "\"";
    for (const char c : word)
        if (std::string_view ("\"`$").find (c) != std::string_view::npos)
            (result += "\\\\") += c;
        else if (c == '\\')
            result += "\\\\\\\\";
        else if (c == '%')
            result += "%%";
        else
            result += static_cast<unsigned char> (c) < ' ' ? ' ' : c;
    return result += '"';
}

// For a network path: the desktop connects to its server by itself.
std::string addressCommand (std::string_view target)
{
    std::string address = "smb:" + platform::toHostText (target);
    std::ranges::replace (address, '\\', '/');
    return std::string (opener) + ' ' + commandWord (address);
}

// A program that is not there yet may be about to be installed.
std::string commandOf (const CuLinkFile& link)
{
    const std::string target = platform::hostArgument (link.target);
    if (target.starts_with ("\\\\")) // not connected now
        return addressCommand (link.target);
    const bool isDocument = platform::fileAttributes ({link.target}) && !platform::isProgramFile ({link.target});
    std::string command = isDocument ? std::string (opener) + ' ' : "";
    command += commandWord (target);
    if (!isDocument)
        for (const std::string& argument : platform::splitArguments (link.arguments))
            (command += ' ') += commandWord (platform::hostArgument (argument));
    return command;
}

// The words of a command, without the codes for files that the desktop would put there.
std::vector<std::string> wordsOf (std::string_view command)
{
    std::vector<std::string> words;
    bool isQuoted = false, isInside = false;
    for (std::size_t i = 0; i < command.size (); ++i)
    {
        const char c = command[i];
        if (c == ' ' && !isQuoted)
        {
            isInside = false;
            continue;
        }
        if (!std::exchange (isInside, true))
            words.emplace_back ();
        if (c == '"')
            isQuoted = !isQuoted;
        else if (c == '\\' && isQuoted && i + 1 < command.size ())
            words.back () += command[++i];
        else if (c == '%' && i + 1 < command.size ())
            words.back ().append (command[++i] == '%', '%');
        else
            words.back () += c;
    }
    std::erase (words, "");
    return words;
}

std::string plainValue (std::string_view value)
{
    std::string text;
    for (std::size_t i = 0; i < value.size (); ++i)
        text += value[i] == '\\' && i + 1 < value.size () ? value[++i] == 's' ? ' ' : value[i] : value[i];
    return text;
}

std::string quoted (const std::string& argument)
{
    return argument.empty () || argument.find_first_of (" \t\"") != argument.npos ? '"' + argument + '"' : argument;
}

std::string programForm (const std::string& host)
{
    return host.starts_with ('/') ? platform::programPath (host) : platform::fromHostText (host);
}

std::optional<CuLinkFile> readEntry (std::string_view text)
{
    CuNameValueList values;
    bool isEntry = false;
    for (const std::string& line : CuSplit (text, '\n'))
        if (line.starts_with ('['))
            isEntry = CuTrim (line) == header;
        else if (const std::size_t end = line.find ('='); isEntry && end != line.npos)
            values.Set (CuTrim (line.substr (0, end)), std::string (CuTrim (line.substr (end + 1))));
    const auto value = [&values] (std::string_view name) { return values.Get (name).value_or (""); };

    if (auto link = CuLinkFile::Parse (CuBase64Decode (value (platform::linkKey)));
        link && (commandOf (*link) == value ("Exec") || addressCommand (link->target) == value ("Exec")))
        return link;
    std::vector<std::string> words = wordsOf (plainValue (value ("Exec")));
    if (words.size () > 1 && words.front () == opener)
        words.erase (words.begin ());
    if (words.empty ())
        return platform::fail (platform::error::badProgram), std::nullopt;
    CuLinkFile link {.target = programForm (words.front ()),
                     .workDirectory = programForm (plainValue (value ("Path"))),
                     .description = platform::fromHostText (plainValue (value ("Comment"))),
                     .iconFile = programForm (plainValue (value ("Icon")))};
    for (std::size_t i = 1; i < words.size (); ++i)
        link.arguments.append (i > 1 ? " " : "").append (quoted (programForm (words[i])));
    return link;
}
}

std::string CuStuff::DesktopEntryOf (const CuLinkFile& link, std::string_view name)
{
    std::string text (header);
    text += "\nType=Application\n";
    const auto add = [&text] (std::string_view key, std::string_view value)
    {
        if (!value.empty ())
            ((text.append (key) += '=') += value) += '\n';
    };
    add ("Name", valueText (name));
    add ("Comment", valueText (link.description));
    add ("Exec", commandOf (link));
    add ("Path", valueText (platform::fromHostText (
                     link.workDirectory.empty () ? "" : platform::hostArgument (link.workDirectory))));
    if (!link.iconFile.empty ())
        add ("Icon", valueText (platform::fromHostText (platform::hostArgument (link.iconFile))));
    else if (platform::isProgramFile ({link.target})) // many have one of their own name
        add ("Icon", valueText (SplitPath (link.target).name));
    add (platform::linkKey, CuBase64Encode (link.Bytes ()));
    return text;
}

std::optional<CuLinkFile> CuStuff::ParseLink (std::string_view bytes)
{
    return bytes.find (header) == bytes.npos ? CuLinkFile::Parse (bytes) : readEntry (bytes);
}

std::string CuStuff::PlaceOfLink (std::string_view name)
{
    const std::string directory = SplitDirFile (CuPath::FullPathWide (name).value_or (std::string (name))).directory;
    const bool isShown = platform::isShownOnDesktop (directory.substr (0, directory.find_last_not_of ('\\') + 1));
    return isShown ? SetExtension (name, "desktop", true) : std::string (name);
}

std::string CuStuff::PlaceOfLink (std::string_view name, std::string_view old)
{
    const bool isLink = CuStrIEqual (GetExtension (name).value_or (""), "lnk");
    std::string place = isLink ? PlaceOfLink (name) : std::string (name);
    if (place == name)
        return place;
    const CuMsgSuppress quiet;
    const bool isFree =
        CuPathExists (place) ? platform::isSameFile ({std::string (name)}, {place}) : !CuPathExists (name);
    const auto full = !isFree || CuDrive::IsStream (old) ? std::nullopt : CuPath::FullPath (old);
    const auto bytes = full ? platform::readFile (*full) : std::nullopt;
    return bytes && bytes->find (header) != bytes->npos ? place : std::string (name);
}

std::optional<CuLinkFile> CuStuff::ReadLink (std::string_view path)
{
    const std::string_view extension = GetExtension (path).value_or ("");
    if (!CuStrIEqual (extension, "lnk") && !CuStrIEqual (extension, "desktop"))
        return std::nullopt;
    const CuMsgSuppress quiet;
    const auto full = CuPath::FullPath (path);
    const auto bytes = full ? platform::readFile (*full) : std::nullopt;
    auto link = bytes ? ParseLink (*bytes) : std::nullopt;
    if (link && link->target.find ('\\') == link->target.npos) // a mere name is looked for like any program's
        link->target = FindExecutable (link->target, FindDefault | FindQuietly).value_or ("");
    return link && !link->target.empty () ? link : std::nullopt;
}

// Link files, and the kinds of links that the file system has.
#include "script/builtins/common.h"

#include "base/CuFail.h"
#include "base/CuStr.h"
#include "files/CuDesktopEntry.h"
#include "files/CuDrive.h"
#include "files/CuFindExecutable.h"
#include "files/CuPath.h"
#include "files/CuReplaceFile.h"
#include "platform/error.h"
#include "platform/files/folders.h"
#include "platform/programs/process.h"
#include "text/CuSplitPath.h"

namespace
{
// Behind another extension, that of links is added.
std::string linkName (CwSCall& call)
{
    std::string name = CwSPathOf (call.Text (0));
    if (!CuStrIEqual (CuStuff::GetExtension (name).value_or (""), "lnk"))
        name += ".lnk";
    CwSNoteDrive (call, name);
    return name;
}
}

bool Func_CreateLink (CwSCall& call)
{
    const auto iconIndex = call.UInt32 (5), showCommand = iconIndex ? call.UInt32 (6, 1) : std::nullopt;
    const std::string name = linkName (call), target = CwSPath (call, 1);
    if (!showCommand || call.checkOnly)
        return showCommand.has_value ();
    // A mere name means what a command line means by it, unless a file here has it.
    const bool isName = target.find_first_of ("\\:") == target.npos && !CuPathExists (target);
    const std::string program = isName ? CuStuff::FindExecutable (target, CuStuff::FindQuietly).value_or ("") : "";
    const auto full = CuPath::FullPathWide (program.empty () ? target : program);
    if (!full)
        return false;
    const CuLinkFile link {.target = *full,
                           .arguments = std::string (call.Text (2)),
                           .workDirectory = CwSPathOf (call.Text (3)),
                           .description = std::string (call.Text (7)),
                           .iconFile = CwSPathOf (call.Text (4)),
                           .iconIndex = static_cast<std::int32_t> (*iconIndex),
                           .showCommand = static_cast<std::uint32_t> (*showCommand)};
    const std::string place = CuStuff::PlaceOfLink (name);
    const bool isShown = place != name;
    const bool isTaken = isShown && CuPathExists (place) && !platform::isOwnLink ({place}); // by another program
    if (!isTaken)
    {
        const CuMsgSuppress quiet;
        CuDrive::ClearReadOnly (place);
    }
    const std::string content =
        isShown ? CuStuff::DesktopEntryOf (link, CuStuff::SplitPath (name).name) : link.Bytes ();
    return (isTaken ? platform::fail (platform::error::alreadyExists)
                    : CuFile::ReplaceContent (place, content) && (!isShown || platform::makeProgramFile ({place}))) ||
           CuFail (14669,
                   {"Die Link-Datei \"[*]\" kann nicht angelegt werden: [*]",
                    "Couldn't create the link file \"[*]\": [*]"},
                   name, CuSysError ());
}

bool Func_GetLink (CwSCall& call)
{
    std::string name = linkName (call);
    call.result = CwSMakeStruct ("ccLink");
    if (call.checkOnly)
        return true;
    const std::string asked = CwSPathOf (call.Text (0)); // as searches find the links of the desktop
    if (CuStrIEqual (CuStuff::GetExtension (asked).value_or (""), "desktop") && CuDrive::FileExists (asked))
        name = asked;
    const auto full = CuPath::FullPath (name, 14686);
    if (!full)
        return false;
    const auto bytes = platform::readFile (*full);
    const auto link = bytes ? CuStuff::ParseLink (*bytes) : std::nullopt;
    if (!link)
        return CuFail (14686,
                       {"Die Link-Datei \"[*]\" kann nicht gelesen werden: [*] ([*])",
                        "Couldn't read the link file \"[*]\": [*] ([*])"},
                       name, CuSysError (), "IPersistFile.Load");
    // What people see of the target, and what they type to reach it.
    const bool isExtended = call.Bool (1);
    const CwSValue shown = CwSValue::String (isExtended ? CuStuff::SplitDirFile (link->target).file : "");
    const CwSValue typed = CwSValue::String (isExtended ? link->target : "");
    call.result = CwSMakeStruct ("ccLink", {CwSValue::String (link->description), CwSValue::String (link->arguments),
                                            CwSValue::String (link->iconFile), CwSValue::Integer (link->iconIndex),
                                            CwSValue::String (link->target), CwSValue::Integer (link->showCommand),
                                            CwSValue::String (link->workDirectory), shown, shown, typed, typed});
    return true;
}

bool Func_GetLinkType (CwSCall& call)
{
    if (call.checkOnly)
        return call.Return (0);
    const auto type = CuDrive::GetLinkType (CwSPathOf (call.Text (0)));
    return type && call.Return (static_cast<std::int64_t> (*type));
}

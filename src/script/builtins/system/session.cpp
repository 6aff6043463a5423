// What a script changes for the programs after it: the environment and the stored search path, the state of the
// desktop, and whether the machine runs on.
#include "base/CuFail.h"
#include "base/CuListText.h"
#include "platform/programs/environment.h"
#include "platform/registry/registry.h"
#include "script/builtins/common.h"
#include "script/builtins/text/CwSStringParts.h"
#include "settings/CuSettings.h"
#include "settings/CwReg.h"
#include "system/CuPrivileges.h"

namespace
{
enum PathFlags : std::int64_t
{
    PathOfUser = 1,
    PathOfMachine = 2,
    AtStart = 4,
    AtEnd = 8
};

// In the form that the stored list has.
std::string listOf (std::string_view directories)
{
    std::string list;
    for (const std::string& directory : CuSplit (platform::toDriveDirectories (directories), ';'))
        list.append (list.empty () ? "" : ";").append (CwSPathOf (directory));
    return list;
}

// Only a path that is not there counts as empty: one that cannot be read stays as it is.
bool editStoredPath (std::string_view directories, std::int64_t flags, bool add)
{
    using platform::registry::Root;
    const bool isOfMachine = flags & PathOfMachine;
    const std::string_view key =
        isOfMachine ? "HKLM\\SYSTEM\\CurrentControlSet\\Control\\Session Manager\\Environment" : "HKCU\\Environment";
    constexpr std::string_view entry = "Path";
    CuStuff::GetEnvironmentVar (entry);  // this run keeps the one that it has
    platform::registry::WriteBurst turn; // what another program adds meanwhile is not lost
    turn.hold ({.root = isOfMachine ? Root::localMachine : Root::currentUser, .subkey = {}});
    std::optional<std::uint32_t> type;
    if (!CwReg::ValueInfo (key, entry, type))
        return false;
    const auto stored = type ? CwReg::GetString (key, entry) : std::string ();
    if (!stored)
        return false;
    const auto edit = !add              ? CwSPartsEdit::Remove
                      : flags & AtStart ? CwSPartsEdit::AddAtFront
                                        : CwSPartsEdit::AddAtEnd;
    return CwReg::SetValue (key, entry, EditStringParts (*stored, listOf (directories), ";", edit),
                            type == CwReg::Sz ? CwReg::Sz : CwReg::ExpandSz) &&
           (turn.finish () || CuFail (10520, "[*]", CuSysError ("RegSetValueEx")));
}
}

bool Func_SetEnv (CwSCall& call)
{
    if (!call.checkOnly)
        CuStuff::SetEnvironmentVar (call.Text (0), call.Text (1));
    return true;
}

bool Func_AddEnvPath (CwSCall& call)
{
    const auto flags = call.UInt32 (1, PathOfUser | AtEnd);
    return flags && (call.checkOnly || editStoredPath (call.Text (0), *flags, true));
}

bool Func_RemoveEnvPath (CwSCall& call)
{
    const auto flags = call.UInt32 (1, PathOfUser);
    return flags && (call.checkOnly || editStoredPath (call.Text (0), *flags, false));
}

// Nobody is told when one of them fails: the list is a help for people, and no part of the work.
bool Func_AddToRecentDocs (CwSCall& call)
{
    if (!call.checkOnly)
        for (const std::string_view file : CwSTexts (call, 0))
            platform::host ().noteRecentFile (CwSPathOf (file));
    return true;
}

bool Func_DeleteRecentDocs (CwSCall& call)
{
    if (!call.checkOnly)
        platform::host ().forgetRecentFiles ();
    return true;
}

// Windows and programs of this host follow its settings by themselves, and so do file managers with files: there is
// nobody to tell.
bool Func_SendSettingChange (CwSCall&)
{
    return true;
}

bool Func_ShellNotify (CwSCall& call)
{
    return call.UInt32 (0).has_value ();
}

// No desktop here shows web pages behind its icons.
bool Func_GetActiveDesktopOptions (CwSCall& call)
{
    return call.Return (0);
}

bool Func_SetActiveDesktopOptions (CwSCall& call)
{
    constexpr platform::ErrorCode classNotRegistered = 0x80040154;
    if (!call.UInt32 (0))
        return false;
    return call.checkOnly || CuFail (14696,
                                     {"Fehler beim Initialisieren der [*]-Schnittstelle: [*]",
                                      "Couldn't initialize the [*]-Interface: [*]"},
                                     "ActiveDesktop", CuSysError (classNotRegistered, "CoCreateInstance"));
}

bool Func_ShutDown (CwSCall& call)
{
    constexpr std::int64_t force = 4, forceIfHung = 16;
    const auto type = call.UInt32 (0), mode = type ? call.UInt32 (1) : std::nullopt;
    if (!mode || call.checkOnly)
        return mode.has_value ();
    const std::int64_t flags = *type | *mode;
    const auto kind = static_cast<platform::ShutDownKind> (flags & ~(force | forceIfHung));
    using enum platform::ShutDownKind;
    if (kind != LogOff && kind != ShutDown && kind != Restart && kind != PowerOff)
        return CwSFailParameter ("iType", *type);
    return CuStuff::ShutDown (kind, flags & force         ? platform::ShutDownMode::Force
                                    : flags & forceIfHung ? platform::ShutDownMode::ForceIfHung
                                                          : platform::ShutDownMode::Normal);
}

// What is known about a file: whether it is there and can be written, its size, attributes and times.
#include "script/builtins/common.h"
#include "script/builtins/files/FileTimes.h"

#include "base/CuFail.h"
#include "files/CuDrive.h"
#include "files/CuFileB.h"
#include "files/CuFileInfo.h"
#include "files/CuPath.h"
#include "platform/files/changeTime.h"
#include "platform/files/presence.h"
#include "script/value/CwSStructMan.h"

namespace
{
// Any other number means the last change of the content.
enum Which : std::int64_t
{
    Created = 1,
    Accessed = 2,
    Written = 3,
    Changed = 4
};

std::optional<platform::FileTime> readTime (std::string_view path, std::int64_t which)
{
    const auto full = CuPath::FullPath (path, 14663);
    if (!full)
        return std::nullopt;
    if (which == Changed)
        return platform::changeTime (*full);
    if (which == Created)
    {
        const auto info = platform::fileInfo (*full);
        return info ? std::optional (info->times.created) : std::nullopt;
    }
    const auto times = platform::timesOf (*full);
    return times ? std::optional (which == Accessed ? times->accessed : times->written) : std::nullopt;
}

std::optional<std::uint64_t> quickSize (std::string_view path)
{
    const CuMsgSuppress quiet;
    const auto full = CuPath::FullPath (path);
    if (!full)
        return std::nullopt;
    return platform::sizeOf (*full);
}

// In local time; 0 where the call is only checked.
std::optional<platform::FileTime> queryTime (CwSCall& call)
{
    const auto which = call.UInt32 (1, Written);
    const std::string path = CwSPath (call, 0);
    if (!which || call.checkOnly)
        return which ? std::optional<platform::FileTime> (0) : std::nullopt;
    if (const auto time = readTime (path, *which))
        return CuToLocalFileTime (*time);
    CuFail (14663,
            {"Das Datum der Datei \"[*]\" kann nicht ermittelt werden: [*]",
             "Couldn't retrieve the file date for \"[*]\": [*]"},
            path, CuSysError ("FindFirstFileW"));
    return std::nullopt;
}

bool writeTime (std::string_view path, platform::FileTime local, std::int64_t which)
{
    const auto utc = platform::toSystemTime (local);
    if (!utc || which == Changed) // the host sets that one by itself
        return platform::fail (utc ? platform::error::notSupported : platform::error::invalidParameter);
    const auto full = CuPath::FullPath (path, 14691);
    if (!full)
        return platform::fail (platform::error::invalidName);
    platform::File file = CuStuff::CreateFileRetry (*full, {.access = platform::Access::Write});
    const auto time = which == Created    ? &platform::FileTimes::created
                      : which == Accessed ? &platform::FileTimes::accessed
                                          : &platform::FileTimes::written;
    const auto set = [&] (platform::FileTime value)
    {
        platform::FileTimes times;
        times.*time = value;
        return file.setTimes (times);
    };
    const auto before = file ? file.times () : std::nullopt;
    if (!before || !set (*utc))
        return false;
    // A volume that does not know the year has taken the nearest one. Some know no more than the day.
    constexpr std::uint64_t day = 24 * 60 * 60 * platform::unitsPerSecond;
    const auto now = file.times ();
    if (now && std::max ((*now).*time, *utc) - std::min ((*now).*time, *utc) <= day)
        return true;
    set ((*before).*time);
    return platform::fail (platform::error::invalidParameter);
}

bool setTime (CwSCall& call, platform::FileTime local, std::size_t whichAt)
{
    const auto which = call.UInt32 (whichAt, Written);
    const std::string path = CwSPath (call, 0);
    if (!which || call.checkOnly)
        return which.has_value ();
    return writeTime (path, local, *which) || CuFail (14691,
                                                      {"Das Datum der Datei \"[*]\" kann nicht gesetzt werden: [*]",
                                                       "Couldn't set the file date for \"[*]\": [*]"},
                                                      path, CuSysError ("SetFileTime"));
}
}

bool Func_ExistsDir (CwSCall& call)
{
    const std::string path = CwSPath (call, 0);
    return call.ReturnBool (!call.checkOnly && CuDrive::DirExists (path));
}

bool Func_ExistsFile (CwSCall& call)
{
    const std::string path = CwSPath (call, 0);
    return call.ReturnBool (!call.checkOnly && CuDrive::FileExists (path));
}

bool Func_CanWriteFile (CwSCall& call)
{
    if (call.checkOnly)
        return call.ReturnBool (true);
    const CuMsgSuppress quiet;
    const auto full = CuPath::FullPath (CwSPathOf (call.Text (0)));
    if (!full || full->text.empty ())
        return call.ReturnBool (false);
    // Only what was made here is deleted again, not what somebody else makes at the same moment.
    platform::File fresh (*full,
                          {.access = platform::Access::ReadWrite, .disposition = platform::Disposition::CreateNew});
    if (fresh)
        return call.ReturnBool (fresh.close () && platform::deleteFile (*full));
    return call.ReturnBool (static_cast<bool> (platform::File (*full, {.access = platform::Access::ReadWrite})));
}

// ---- Attributes

bool Func_GetFileAttr (CwSCall& call)
{
    const std::string path = CwSPath (call, 0);
    if (call.checkOnly)
        return call.Return (0);
    const auto full = CuPath::FullPath (path, 14689);
    if (!full)
        return false;
    if (const auto attributes = platform::fileAttributes (*full))
        return call.Return (*attributes);
    return CuFail (14689,
                   {"Fehler beim Ermitteln der Attribute der Datei \"[*]\": [*]",
                    "Error while retrieving attributes of file \"[*]\": [*]"},
                   path, CuSysError ("GetFileAttributesW"));
}

bool Func_SetFileAttr (CwSCall& call)
{
    const auto attributes = call.UInt32 (1);
    const std::string path = CwSPath (call, 0);
    if (!attributes || call.checkOnly)
        return attributes.has_value ();
    const auto full = CuPath::FullPath (path, 14690);
    if (!full)
        return false;
    return platform::setFileAttributes (*full, static_cast<std::uint32_t> (*attributes)) ||
           CuFail (14690,
                   {"Fehler beim Setzen der Attribute der Datei \"[*]\": [*]",
                    "Error while setting attributes of file \"[*]\": [*]"},
                   path, CuSysError ("SetFileAttributesW"));
}

// ---- Times

bool Func_GetFileDate (CwSCall& call)
{
    const auto time = queryTime (call);
    if (time)
        call.result.SetDate (CuFileTimeDate (*time));
    return time.has_value ();
}

bool Func_GetFileTime (CwSCall& call)
{
    const auto time = queryTime (call);
    if (time)
        call.result.SetTime (CuFileTimeTimeOnly (*time));
    return time.has_value ();
}

bool Func_GetFileDateTime (CwSCall& call)
{
    const auto time = queryTime (call);
    if (time)
        call.result.SetDateTime (*time);
    return time.has_value ();
}

bool Func_SetFileDateTime (CwSCall& call)
{
    return setTime (call, call[1].GetTime (), 2);
}

bool Func_SetFileTime (CwSCall& call)
{
    return setTime (call, call[1].GetTime () + call[2].GetTime (), 3);
}

// ---- Size

bool Func_GetFileSize (CwSCall& call)
{
    const std::string path = CwSPath (call, 0);
    if (call.checkOnly)
        return call.Return (0);
    if (const auto size = quickSize (path))
        return call.Return (static_cast<std::int64_t> (*size));
    CuFileB file;
    const auto size = file.Open (path) ? file.GetSize () : std::nullopt;
    return size && call.Return (static_cast<std::int64_t> (*size));
}

bool Func_GetFileInfo (CwSCall& call)
{
    const std::string path = CwSPath (call, 0);
    const std::span<CwSValue> members =
        call.result.Create<CwSStruct> (CwSStructMan::Builtin ("ccFileInfo")).Values ();
    if (call.checkOnly)
        return true;
    const auto full = CuPath::FullPath (path, 14685);
    if (!full)
        return false;
    const platform::File file (*full);
    const auto times = file ? file.times () : std::nullopt;
    if (!times)
        return CuFail (14685,
                       {"Fehler beim Abfragen von Informationen der Datei \"[*]\": [*]",
                        "Couldn't retrieve information on file \"[*]\": [*]"},
                       path, CuSysError (file ? "GetFileTime" : "CreateFileW"));
    members[0].SetInteger (static_cast<std::int64_t> (file.openedSize ()));
    CwSPutFileTimes (members.subspan<1, 6> (), *times);
    return true;
}

#include "report/CuLogFiles.h"

#include "base/CuFail.h"
#include "files/CuFileOut.h"
#include "files/CuPath.h"
#include "platform/files/drives.h"
#include "platform/files/files.h"
#include "platform/files/output.h"
#include "text/CuLineEnds.h"

#include <algorithm>

namespace
{
platform::File openForAppending (const std::string& name)
{
    return platform::File (
        {name},
        {.access = platform::Access::Write, .disposition = platform::Disposition::OpenAlways, .appendOnly = true});
}

// The program leaves its directory: scripts enter others, and a packed definition runs where it is removed afterwards.
std::string wholePath (std::string_view name)
{
    const CuMsgSuppress quiet;
    const std::string path = CuPath::FromHostForm (name);
    return CuPath::FullPathWide (path).value_or (path);
}

// In the encoding that the file has, or that its letters need, whatever scripts have chosen for their files.
bool append (std::string_view name, std::string_view lines)
{
    const CuMsgSuppress quiet;
    CuFileOut file;
    file.SetSharedLog (true);
    if (!file.Open (name, true, CuTextForm ()))
        return false;
    file.Pending ().Assign (lines);
    file.Flush ();
    return true;
}
}

bool CuLogFiles::Open (std::string_view name, std::string_view secondName)
{
    const std::scoped_lock lock (mutex_);
    rights_ = platform::borrowedRights ();
    name_ = wholePath (name);
    secondName_ = wholePath (secondName);
    if (!name_.empty () && !openForAppending (name_))
        name_.clear ();
    platform::nameLastLog (name_.empty () ? std::string () : platform::hostPath ({name_}).value_or (""));
    return isOpen_ = !name_.empty ();
}

void CuLogFiles::Write (std::string_view entry)
{
    if (!IsOpen ())
        return;
    const std::string lines = CuWithCrLf (entry);
    const std::scoped_lock lock (mutex_);
    const platform::ProgramRights rights (rights_); // whoever the thread works for now
    if (append (name_, lines) && !secondName_.empty ())
        append (secondName_, lines);
}

#include "files/CuTempName.h"

#include "files/CuDrive.h"
#include "files/CuDriveTree.h"
#include "files/CuFindFile.h"
#include "files/CuPath.h"

#include "base/CuFail.h"
#include "base/CuStr.h"
#include "base/CuStrBuf.h"
#include "platform/files/files.h"
#include "platform/files/leftovers.h"
#include "platform/names.h"
#include "platform/programs/process.h"
#include "platform/sync.h"
#include "platform/time.h"
#include "text/CuSplitPath.h"

#include <algorithm>
#include <atomic>
#include <charconv>
#include <cstdint>

namespace
{
bool makeDirectories (const platform::Path& path)
{
    if (platform::createDirectory (path))
        return true;
    const std::size_t end = path.text.rfind ('\\');
    if (platform::lastError () != platform::error::pathNotFound || end == std::string::npos)
        return false;
    makeDirectories (path.upTo (end)); // its failure says nothing about this name: a file may be in the way
    return platform::createDirectory (path);
}

enum class Made
{
    Yes,
    Taken, // somebody was faster
    Failed
};

// Whoever uses the name meets the reason of a failure again, and reports it.
Made make (std::string_view path, unsigned flags)
{
    const CuMsgSuppress quiet;
    const auto full = CuPath::FullPath (path);
    if (!full)
        return Made::Failed;
    const platform::OpenMode exclusive = {.access = platform::Access::ReadWrite,
                                          .share = platform::Share::None,
                                          .disposition = platform::Disposition::CreateNew,
                                          .isPrivate = (flags & CuTempName::Private) != 0};
    if (flags & CuTempName::Directory ? makeDirectories (*full)
                                      : static_cast<bool> (platform::File (*full, exclusive)))
        return Made::Yes;
    const auto error = platform::lastError ();
    return error == platform::error::alreadyExists || error == platform::error::fileExists ? Made::Taken
                                                                                           : Made::Failed;
}
}

static void removeLeftovers (const std::string& directory)
{
    const CuMsgSuppress quiet;
    const auto full = CuPath::FullPath (directory.empty () ? "." : directory);
    for (const std::string& name : full ? platform::leftoversIn (*full) : std::vector<std::string> ())
    {
        const std::string path = CuJoinPath (directory, platform::fromHostName (name));
        if (CuDrive::DirExists (path))
            CuDrive::DeleteTree (path);
        else
            CuDrive::DeleteFile (path);
    }
}

std::string CuPath::TempDir ()
{
    return platform::temporaryDirectory ();
}

std::string CuPath::MakeTempName (unsigned flags, std::string_view directory, std::string_view prefix)
{
    if (flags & CuTempName::Passing)
    {
        const std::string place = flags & CuTempName::InTempDir ? TempDir () : std::string (directory);
        removeLeftovers (place);
        const std::string name = MakeTempName (flags & ~(CuTempName::Passing | CuTempName::InTempDir), place,
                                               platform::passingName () + "new");
        if (const auto full = flags & CuTempName::Directory ? FullPath (name) : std::nullopt)
            platform::holdUntilExit (*full);
        return name;
    }
    static std::atomic<unsigned> names = 0;
    constexpr CuSpec threeDigits = {3, CuSpec::Hexadecimal | CuSpec::ZeroFill};

    CuStrVar start (flags & CuTempName::InTempDir ? TempDir () : std::string (directory));
    CuStrVar safePrefix (prefix.empty () ? "__MVN" : prefix);
    safePrefix.EncodeFileName (CuStrBuf::FileNameForm::Replaced);
    start.AppendPath (safePrefix.Peek ());

    // Whoever makes thousands of files would ask each time for all that he has.
    static std::atomic<std::uint64_t> next = 0;
    const std::uint64_t seconds = platform::systemTime () / platform::unitsPerSecond;
    bool isPlain = flags & CuTempName::Plain;
    for (std::uint64_t counter = isPlain ? 0 : std::max (seconds % 4095, next.load ());; ++counter)
    {
        CuStrVar name (start.Peek ());
        if (!isPlain)
            name.AppendFormat ("_[*]_[*]_[*]", platform::currentProcessId (), platform::currentThreadId (),
                               threeDigits, counter);
        if (!isPlain && !(flags & CuTempName::Create))
            name.AppendFormat ("_[*]", threeDigits, ++names & 0xFFF);
        if (!(flags & CuTempName::Directory))
            name.Append (".tmp");
        isPlain = false;

        const bool isFree =
            flags & CuTempName::Create ? make (name.Peek (), flags) != Made::Taken : !CuPathExists (name.Peek ());
        if (!isFree)
            continue;
        if (flags & CuTempName::Create)
            next = counter + 1;
        return name.Detach ();
    }
}

std::optional<std::string> CuPath::MakeNumberedName (const NumberedName& name)
{
    constexpr int widest = 50;
    const auto [directory, start] = CuStuff::SplitDirFile (name.base);
    std::uint64_t highest = static_cast<std::uint64_t> (std::max (name.start - 1, 0));

    const auto full = FullPath (directory.empty () ? "." : directory, 10137);
    if (!full)
        return std::nullopt;
    const auto files = CuWalk::Read (*full, true, platform::Detail::Names);
    if (!files)
    {
        CuFail (10137, CuSearchFailed, std::string (name.base) + "*.*", CuSysError ());
        return std::nullopt;
    }
    for (const platform::FileInfo& file : *files)
    {
        std::string_view number = file.name;
        if (!CuStartsWith (number, start) || !CuEndsWith (number.substr (start.size ()), name.suffix))
            continue;
        number = number.substr (start.size (), number.size () - start.size () - name.suffix.size ());
        number.remove_prefix (std::min (number.find_first_not_of (name.fill), number.size ()));
        std::uint32_t value = 0;
        const auto [end, error] = std::from_chars (number.data (), number.data () + number.size (), value);
        if (error == std::errc () && end == number.data () + number.size ())
            highest = std::max<std::uint64_t> (highest, value);
    }

    if (name.create)
        make (directory.empty () ? "." : directory, CuTempName::Directory);
    for (;;)
    {
        std::string number = std::to_string (++highest);
        const auto width = static_cast<std::size_t> (std::clamp (name.width, 0, widest));
        number.insert (0, std::max (width, number.size ()) - number.size (), name.fill);
        std::string path = std::string (name.base).append (number).append (name.suffix);
        if (!name.create || make (path, 0) != Made::Taken)
            return path;
    }
}

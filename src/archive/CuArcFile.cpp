/*
 * Gives file access in which an operation either handles all the bytes asked for or reports an
 * error and returns false. Open comes first: it closes the file held before, and notes the name
 * that later messages carry. For a new file it also prepares the place, by making directories and
 * clearing attributes that would block the creation. Each message takes the system's error
 * directly after the call that failed, before another call can change it.
 */
#include "archive/CuArcFile.h"

#include "base/CuMsgSink.h"
#include "files/CuPath.h"
#include "system/CuFileInfo.h"

namespace
{
constexpr CuText ReadFailed {"Fehler beim Lesen der Datei \"[*]\": [*]", "Couldn't read file \"[*]\": [*]"};

// Indexed with the Mode, so the order must stay that of the enumeration: Read, Create, ReadWrite.
constexpr CuText OpenFailed[] = {
    {"Beim Öffnen der Eingabedatei \"[*]\" ist ein Fehler aufgetreten: [*]",
     "Couldn't open the input file \"[*]\": [*]"},
    {"Beim Neuerzeugen der Datei \"[*]\" ist ein Fehler aufgetreten: [*]", "Couldn't create the file \"[*]\": [*]"},
    {"Beim Öffnen der Datei \"[*]\" mit Lese- und Schreibzugriff ist ein Fehler aufgetreten: [*]",
     "Couldn't open the file \"[*]\" for read and write access: [*]"}};

// Missing directories are made, the outermost first. What cannot be made shows when the file is opened.
void createParents (std::string_view path)
{
    const std::string_view parent = path.substr (0, path.rfind ('\\'));
    // Without a backslash rfind finds nothing, the parent equals the path, and the recursion ends.
    // It also ends if the directory could be made, or failed for another reason than a missing
    // parent, such as being there already.
    if (parent == path || platform::createDirectory (parent) ||
        platform::lastError () != platform::error::pathNotFound)
        return;
    // For "C:\a\b\c.txt" without "C:\a", making "C:\a\b" fails first. The call for "C:\a\b" then
    // makes "C:\a", and the line below tries "C:\a\b" again.
    createParents (parent);
    platform::createDirectory (parent);
}

void prepareCreate (const std::string& path)
{
    createParents (path);
    constexpr std::uint32_t inTheWay = platform::attribute::hidden | platform::attribute::system;
    // Windows denies CREATE_ALWAYS on an existing hidden or system file unless the call names
    // these attributes. Others, such as read-only, are left as they are.
    if (const auto attributes = platform::fileAttributes (path); attributes && *attributes & inTheWay)
        platform::setFileAttributes (path, *attributes & ~inTheWay);
}
}

bool CuArcFile::Open (std::string_view name, Mode mode)
{
    using enum platform::Disposition;
    // Comes before the new name is stored, so that a failure in closing is reported with the name
    // of the old file.
    Close ();
    name_ = name;
    const auto path = CuPath::FullPath (name);
    if (!path)
        return false;
    const auto view = path->View ();
    if (mode == Mode::Create)
        prepareCreate (path->text);
    file_ = CuStuff::CreateFileRetry (
        path->text, {.access = mode == Mode::Read ? platform::Access::Read : platform::Access::ReadWrite,
                     .disposition = mode == Mode::Create ? CreateAlways : OpenExisting});
    return file_ || CuFail (10301, OpenFailed[static_cast<int> (mode)], name_, CuSysError ("CreateFileW"));
}

bool CuArcFile::Close ()
{
    // Closing when no file is open counts as success, which lets Open call this every time.
    return !file_ || file_.close () ||
           CuFail (10308, {"Fehler beim Schließen der Datei \"[*]\": [*]", "Couldn't close file \"[*]\": [*]"}, name_,
                   CuSysError ("CloseHandle"));
}

bool CuArcFile::Read (char* target, std::size_t count)
{
    const auto read = file_.read (target, count);
    if (!read)
        return CuFail (10302, ReadFailed, name_, CuSysError ("ReadFile"));
    // Fewer bytes than asked for are no error to the system, but here they mean that the file
    // ended too early. The target may then be partly filled.
    return *read == count ||
           CuFail (10306, ReadFailed, name_, CuText {"Unerwartetes Datei-Ende", "Unexpected end of file"});
}

bool CuArcFile::Write (std::string_view data)
{
    // A write that stored only a part is a failure too.
    return file_.write (data) == data.size () ||
           CuFail (10303, {"Fehler beim Schreiben der Datei \"[*]\": [*]", "Couldn't write file \"[*]\": [*]"}, name_,
                   CuSysError ("WriteFile"));
}

bool CuArcFile::Seek (std::uint64_t position)
{
    return file_.seek (static_cast<std::int64_t> (position)) ||
           CuFail (10304,
                   {"Fehler beim Setzen der Schreib-/Leseposition in der Datei \"[*]\": [*]",
                    "Couldn't set read/write position of file \"[*]\": [*]"},
                   name_, CuSysError ("SetFilePointer"));
}

bool CuArcFile::SeekToEnd ()
{
    const auto size = GetSize ();
    // Tests whether there is a size, not whether it is above 0: in an empty file this seeks to 0.
    // GetSize has already reported a failure of its own.
    return size && Seek (*size);
}

std::optional<std::uint64_t> CuArcFile::GetSize () const
{
    const auto size = file_.size ();
    if (!size)
        CuFail (10310, "[*]", CuSysError ("GetFileSize"));
    return size;
}

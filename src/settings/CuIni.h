// INI files: sections of lines and key=value entries, read and changed in the file itself.
//
// Every call reads the file anew, so that it sees what others have written, and every change is on the disk when the
// call returns. A change leaves the bytes of all other lines alone, whatever they are written in; only their leading
// blanks go. Lines end as the file has them, in new files with CR LF. Programs that change a file at the same time take
// turns.
//
// A file may hold its sections in several versions: its section [Info] lists them, [Name@version] is used instead of
// [Name] where there is one. The two are never merged.
#pragma once

#include "platform/files/fileTurn.h"
#include "settings/CuIniText.h"

#include <optional>
#include <string>
#include <string_view>
#include <vector>

class CuIni
{
public:
    using Text = std::optional<std::string_view>;

    // Without `load`, the file may be missing; the first change makes it. A version takes the place of the one that the
    // file names.
    bool Open (std::string_view name, bool load = true, std::string_view version = {});
    void Close ();

    // Whether the latest reading or writing went wrong.
    bool HasFailed () const noexcept { return hasFailed_; }

    // Names and keys count without regard to case; of several equal entries, the first one counts.
    bool Exists (std::string_view section, Text key = {});

    // Nothing when the file cannot be read, and for a missing entry without a default.
    std::optional<std::string> GetString (std::string_view section, std::string_view key, Text fallback = {});

    // Writes the line key=value; without a value the key as a whole line; without a key only the section's header. What
    // is there already is replaced, or left as it is.
    bool WriteValue (std::string_view section, Text key, Text value, bool overwrite = true);

    // Deletes an entry, a line, or without a key the section with all its lines. A missing one is no failure.
    bool DeleteEntry (std::string_view section, Text key = {}, bool wholeLine = false);

    // Each name once, in the order of the file.
    std::optional<std::vector<std::string>> GetSections ();

    // Walks the lines of a section, without comments and empty lines. Every other call starts the walk again.
    bool NextLine (std::string_view section);

    struct Entry
    {
        std::string name, value;
    };
    std::optional<Entry> SplitLine () const;   // nothing for a line without "="
    std::string GetLine (bool unescape) const; // with "==" as "="

private:
    using Lines = CuIniText::Lines;

    bool Load ();
    platform::FileTurn TakeTurn (bool makesFile) const;
    bool MayChange (const platform::FileTurn& turn);
    bool LoadLines (Lines& lines);
    bool SaveLines (const Lines& lines);
    bool ReadInfo ();

    bool IsHeaderOf (std::string_view line, std::string_view section, std::string_view version);
    bool SeekSection (std::string_view section);
    Text ValueOf (std::string_view line, std::string_view key);

    std::size_t FindHeader (const Lines& lines, std::string_view section, std::string_view version);
    std::size_t FindLine (const Lines& lines, std::string_view section, Text key, bool wholeLine);

    std::string name_, version_;
    CuIniText text_; // as it was read last; a walk stands in it
    std::string line_;
    bool isInfoKnown_ = false, hasFailed_ = false, isWalking_ = false;
};

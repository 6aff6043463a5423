// What the dialog for files learns from the disk. All of it may take long, so that it runs on another thread and knows
// no window.
#pragma once

#include "base/CuSysError.h"
#include "base/CuText.h"
#include "platform/files/files.h"

#include <optional>
#include <string>
#include <string_view>
#include <vector>

namespace CuFileListing
{
struct Contents
{
    std::string directory; // its full path; empty: it could not be read
    std::vector<platform::FileInfo> entries;
    std::string file; // the one that was named with it, or has been made in it
    CuSysError error {platform::error::none, ""};
};
Contents Read (const std::string& directory);

// Of the directory that a path names, or of the one with the file that it names; else of the first of the others that
// can be read.
Contents ReadFirst (const std::string& path, const std::vector<std::string>& others);

// Makes a directory with this name, or with a number behind it where the name is taken.
Contents MakeDirectory (const std::string& directory, const std::string& name);
Contents Rename (const std::string& directory, const std::string& from, const std::string& to);
inline constexpr CuText NoName {"\"[*]\" kann nicht der Name eines Verzeichnisses sein.",
                                "\"[*]\" cannot be the name of a directory."};
inline constexpr CuText NotRenamed {"Das Verzeichnis konnte nicht in \"[*]\" umbenannt werden: [*]",
                                    "Could not rename the directory to \"[*]\": [*]"};

// Where people look first: the user's own directories, as they are called and with their icons.
struct OwnDirectory
{
    int icon;
    std::string_view title;
    std::string path;
};
std::vector<OwnDirectory> OwnDirectories ();

// How typed names become paths.
struct Naming
{
    std::string directory, extension; // the extension for names that have none
    bool toSave = false;
};
struct Target
{
    std::string path;
    std::optional<platform::FileInfo> found;
    bool isDirectory = false, isPlaceThere = false;
};
std::vector<Target> Find (const std::vector<std::string>& names, const Naming& naming);

std::string Join (std::string_view directory, std::string_view name);

inline bool IsDirectory (const platform::FileInfo& entry)
{
    return entry.attributes & platform::attribute::directory;
}

// People do not see these until they ask for them: what is marked as hidden, and all whose names begin with a dot.
inline bool IsHidden (const platform::FileInfo& entry)
{
    return entry.attributes & platform::attribute::hidden || entry.name.starts_with ('.');
}
}

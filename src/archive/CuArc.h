// Archives: packing files into one, and getting them out again.
//
// Every failure is reported. With a counter of failures, files that cannot be read or written are counted and passed;
// without one, the first of them ends the work.
#pragma once

#include "archive/CuArcEntry.h"
#include "archive/CuArcFormat.h"

#include <optional>
#include <string>
#include <string_view>

class CuArcIO;
class CuDelayCallback;

namespace CuArc
{
struct CreateOptions
{
    bool wide = true; // for files of any size; what follows needs it
    bool directory = true;
    bool encipheredNames = true;
    bool notUnpackable = false;
    std::uint64_t volumeSize = 0; // 0: a single volume
    std::uint16_t type = 1;       // told to those who unpack
    std::string title, comment;
};

// Sorts the entries by their names, and fills in what it learns about the files. What is left of an archive that could
// not be finished is deleted.
bool Create (std::string_view path, CuArcEntries& entries, const CreateOptions& options = {}, CuArcIO* io = nullptr,
             int* failures = nullptr);

// Whether a file is in the place of the archive that is to be written, or of one of its volumes.
bool IsReplaced (std::string_view file, std::string_view archive, bool isSplit);

struct Selection
{
    std::string excluded; // patterns of names, separated by "|"
    bool recursive = true;
    std::uint32_t minimumDepth = 0, maximumDepth = ~0u;
    bool mayBeEmpty = false;
};

// The files below a directory, under their paths from there.
bool PackDirectory (std::string_view path, std::string_view directory, const Selection& selection = {},
                    const CreateOptions& options = {}, CuArcIO* io = nullptr, int* failures = nullptr);

// The path with the extension of archives, unless it has one or holds wildcards.
std::string DefaultExtension (std::string_view path);

// Never reports.
bool IsArchive (std::string_view path);

// Writes the files below the directory, never outside of it. From a list that ReadDirectoryFile gave, only the selected
// ones.
bool Extract (std::string_view path, std::string_view directory, CuArcIO* io = nullptr, int* failures = nullptr,
              CuArcEntries* selection = nullptr, CuDelayCallback* progress = nullptr);

std::optional<CuArcEntries> ReadDirectoryFile (std::string_view path, bool refuseUnpackable = true);

// For objects that read blocks themselves: the content of the directory's block, and of the one that points to it,
// behind which the directory's block comes next.
std::optional<CuArcEntries> ReadDirectory (CuArcIO& io, std::uint32_t count);
bool ReadDirectoryPointer (CuArcIO& io);
}

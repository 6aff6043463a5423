// Plans a copy: finds all files that belong to a source, and where each of them goes.
//
// The plan is complete before anything is copied. So a target inside the source is no trap, and whoever copies can ask
// first or leave out what is the same.
#pragma once

#include "files/CwExclude.h"
#include "platform/files/files.h"
#include "platform/files/ownNames.h"

#include <cstdint>
#include <functional>
#include <memory>
#include <optional>
#include <span>
#include <string>
#include <string_view>
#include <vector>

namespace CwSync
{
enum Flags : unsigned
{
    Recursive = 1,
    SkipDenied = 2,         // directories that may not be listed
    TargetIsFile = 4,       // else a directory, in which each file gets its name
    AutoRecursive = 8,      // recursive only when the source is a directory
    Quiet = 0x10,           // a missing source, or nothing in it, is no failure
    ListDirectories = 0x40, // each as an entry before what is in it
    AddCounts = 0x80,       // counts of a directory include those below
    OnlyNames = 0x100,      // of plain files, nothing else is told
    BareLinks = 0x200       // those that have no content, or none that may be read, are listed as well
};

struct Entry
{
    std::string name; // the full path of the source
    std::uint32_t attributes = 0;
    std::uint64_t size = 0;
    platform::FileTimes times;

    std::string target;
    std::uint64_t targetSize = 0; // 0 when there is none yet
    bool isBareLink = false;
    bool isStream = false; // a pipe that was asked for by its name: nothing else may make anybody wait

    // As long as the entries live, names that differ in letter case only stay apart in the target as well.
    std::shared_ptr<platform::OwnNames> ownNames;

    struct Counts
    {
        std::uint32_t directories = 0, skippedDirectories = 0;
        std::uint32_t files = 0, skippedFiles = 0;
    } counts; // of a directory
};

// Tells which directory is being searched, as a text for people.
using Progress = std::function<void (const std::string& text)>;

// The source is a file, a directory, or a pattern in one. Adds to the list; after a failure it is as before.
bool Plan (std::vector<Entry>& entries, std::string_view source, unsigned flags,
           std::span<const CwExcludeRule> exclusions = {}, std::optional<std::string_view> target = {},
           const Progress& progress = {});
}

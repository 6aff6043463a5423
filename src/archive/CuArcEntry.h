// One file of an archive: what the writer is to store, and what the reader finds in the archive's directory.
#pragma once

#include "platform/time.h"

#include <cstdint>
#include <string>
#include <vector>

// What archives record of a file and what decides whether it may be replaced. Times are wall-clock times.
struct CuFileVersion
{
    static constexpr std::uint64_t None = ~std::uint64_t {0};
    static constexpr std::uint16_t NoLanguage = 0xFFFF;

    std::uint64_t version = None; // four numbers of 16 bits, the major one highest
    std::uint16_t language = NoLanguage;
    platform::FileTime written = 0;

    bool IsKnown () const noexcept { return version != None && language != NoLanguage; }
};

struct CuArcEntry
{
    std::string source; // the file to store
    std::string name;   // in the archive: a relative path
    std::string extra;  // bytes that the creator adds, for himself
    std::uint64_t size = 0;
    CuFileVersion file;
    platform::FileTime created = 0;
    std::uint16_t volume = 0; // where the entry begins
    std::uint64_t offset = 0;

    bool selected = false;  // to be extracted
    bool extracted = false; // has been
    bool stored = false;    // has been written
};

using CuArcEntries = std::vector<CuArcEntry>;

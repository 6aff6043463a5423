// Writes script libraries for the tests.
#pragma once

#include "archive/CuZip.h"
#include "base/CuBlowFish.h"
#include "base/CuBytes.h"
#include "base/CuCrc.h"
#include "base/CuMemFmt.h"
#include "settings/CuSettings.h"

#include <string>
#include <string_view>
#include <vector>

struct LibrarySource
{
    std::string_view name, text;
};
struct LibraryBinFile
{
    std::string_view id, name, data;
};
struct LibraryDependency
{
    std::string_view file;
    bool complainIfMissing;
};

// The content in its envelope: header, checksums, cipher, compression.
inline std::string packLibrary (std::uint32_t version, std::string_view content)
{
    CuZipPacker packer;
    const std::string packed (packer.Pack (content));
    const std::string stored = CuBlowFish (CuBuiltinKey (CuKey::Library)).Pack (packed, CuEnvelope::With);
    CuByteWriter out;
    for (const std::size_t word : {std::size_t (version), stored.size (), packed.size (), content.size ()})
        out.Put (static_cast<std::uint32_t> (word));
    out.PutBytes (std::string (20, 'x'));
    out.Put (CuCrc32 (0, out.Data ()));
    out.PutBytes (stored);
    out.Put (CuCrc32 (0, stored));
    return out.Data ();
}

inline std::string libraryContent (const std::vector<LibrarySource>& sources,
                                   const std::vector<LibraryDependency>& libraries = {},
                                   const std::vector<LibraryBinFile>& binFiles = {})
{
    CuMemFmt out;
    out.BeginChunk ("Qtb.Base", 4);
    out.PutU32 (sources.size ());
    for (int i = 0; i < 4; ++i)
        out.PutU16 (i);
    out.PutStr ("A library");
    out.PutU32 (binFiles.size ());
    out.PutU32 (libraries.size ());
    for (const LibraryDependency& library : libraries)
        out.PutStr (library.file);
    for (const LibraryDependency& library : libraries)
        out.PutU32 (library.complainIfMissing);
    for (const LibrarySource& source : sources)
    {
        out.BeginChunk ("Qtb.File");
        out.PutStr (source.name);
        out.PutStr (source.text);
        out.PutU32 (1); // attributes
        out.PutU32 (1); // groups
        out.PutStr ("Author"), out.PutStr ("me");
        out.PutU32 (1);
        out.PutStr ("Key"), out.PutStr ("value");
    }

    // The writer knows no items of bytes: they are put behind what it writes, each in front of the mark at the end.
    constexpr std::size_t headerSize = 12;
    std::string data (out.Data ());
    for (const LibraryBinFile& file : binFiles)
    {
        CuMemFmt chunk;
        chunk.BeginChunk ("Qtb.BinFile");
        chunk.PutStr (file.id);
        chunk.PutStr (file.name);
        chunk.PutBool (true);
        const char end = data.back ();
        data.pop_back ();
        data += chunk.Data ().substr (headerSize);
        data.back () = 9;
        CuByteWriter bytes;
        bytes.Put (static_cast<std::uint32_t> (file.data.size ()));
        bytes.PutBytes (file.data);
        data += bytes.Data () + end;
    }
    return data;
}

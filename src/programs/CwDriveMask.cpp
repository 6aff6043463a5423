/*
 * Notes drive letters as bits and later writes what they stand for. AddPath only sets a bit;
 * WriteMappings resolves the marked letters through CwDriveMapping::Of when it is called, so the
 * mappings are those of that moment.
 */
#include "programs/CwDriveMask.h"

#include "base/CuFail.h"
#include "network/CwNet.h"
#include "system/CuSystemDirs.h"

namespace
{
constexpr int letterCount = 26;

// -1 for a path without a letter.
int letterOf (std::string_view path) noexcept
{
    // Callers must test for a negative result, not for -1: "C:" gives 2, but "1:" gives -48.
    const int letter = path.size () < 2 || path[1] != ':' ? -1 : (path[0] | 0x20) - 'a';
    return letter < letterCount ? letter : -1;
}
}

void CwDriveMask::AddPath (std::string_view path) noexcept
{
    if (const int letter = letterOf (path); letter >= 0)
        drives |= 1u << letter;
}

void CwDriveMask::WriteMappings (CuByteWriter& bytes) const
{
    // The count stands before the entries but is known only after them, so they are gathered
    // apart.
    CuByteWriter entries;
    std::uint16_t count = 0;
    for (int letter = 0; letter < letterCount; ++letter)
    {
        const std::string drive {static_cast<char> ('a' + letter), ':'};
        const CwDriveMapping mapping = drives >> letter & 1 ? CwDriveMapping::Of (drive) : CwDriveMapping ();
        if (mapping.kind == CwDriveMapping::Kind::None)
            continue;
        ++count;
        entries.PutBytes (drive.substr (0, 1));
        entries.PutText (mapping.target);
        entries.Put (static_cast<std::uint16_t> (mapping.kind));
    }
    bytes.Put (count);
    bytes.PutBytes (entries.Data ());
}

CwDriveMapping CwDriveMapping::Of (std::string_view path)
{
    const CuMsgSuppress quiet;
    if (letterOf (path) < 0)
        return {};
    // A letter without a network connection falls through to the next lookup.
    if (const auto remote = CwNet::GetDriveConnection (path.substr (0, 2)); remote && !remote->empty ())
        return {Kind::Network, *remote};
    if (const auto directory = CuStuff::GetSubstTarget (path); directory && !directory->empty ())
        return {Kind::Directory, *directory};
    return {};
}

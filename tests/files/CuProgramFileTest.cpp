/*
 * Builds a small Windows program byte by byte, writes it to a file and compares the icons that
 * CuProgramFile reads from it with complete .ico contents. The builder lays out the headers, one
 * section and a resource tree of three levels by hand, so an offset in it holds only while what
 * stands before it keeps its size. The reading is then repeated with the file cut off at growing
 * lengths.
 */
#include "files/CuProgramFile.h"

#include "base/CuBytes.h"

#include <gtest/gtest.h>

namespace
{
constexpr std::uint32_t memory = 0x1000, folder = 0x80000000; // where the resources lie, and the mark of a directory

// A program with one picture and two icons that use it.
std::string program ()
{
    CuByteWriter file;
    const auto numbers = [&] (std::initializer_list<std::uint32_t> all)
    {
        for (const std::uint32_t number : all)
            file.Put (number);
    };
    const auto skipTo = [&] (std::size_t place) { file.Data ().resize (place); };
    file.PutBytes ("MZ");
    skipTo (60);
    numbers ({64, 0x4550});
    file.Put<std::uint16_t> (0);
    file.Put<std::uint16_t> (1); // section
    skipTo (84);
    file.Put<std::uint16_t> (120); // bytes of the header that follows
    skipTo (88);
    file.Put<std::uint16_t> (0x10B);
    skipTo (200);
    numbers ({memory});
    skipTo (220);
    numbers ({memory, 0x1000, 248});
    skipTo (248);

    // Offsets count from 248, the start of the section. A directory takes 16 bytes and 8 for each
    // entry, so the root with two entries ends at 0x20, where the next directory starts.
    const auto directory = [&] (std::initializer_list<std::uint32_t> entries)
    {
        numbers ({0, 0, 0, static_cast<std::uint32_t> (entries.size () / 2) << 16});
        numbers (entries);
    };
    directory ({3, folder | 0x20, 14, folder | 0x50});
    directory ({7, folder | 0x38});
    directory ({1033, 0x88});
    directory ({100, folder | 0x70, 200, folder | 0x70});
    directory ({1033, 0x98});
    numbers ({memory + 0xBC, 7, 0, 0, memory + 0xA8, 20, 0, 0});
    for (const std::uint16_t part : {0, 1, 1, 0x1010, 0, 1, 32, 7, 0, 7})
        file.Put (part);
    file.PutBytes ("PICTURE");
    return std::move (file.Data ());
}
}

TEST (CuProgramFile, findsIcons)
{
    const std::string path = "C:\\icons.exe", whole = program ();
    ASSERT_TRUE (platform::replaceFile ({path}, whole));
    // The length is given because the text contains zeros. The picture starts at 0x16, or 22: 6
    // bytes of header and 16 for the one entry.
    const std::string icon ("\0\0\1\0\1\0"
                            "\x10\x10\0\0\1\0\x20\0"
                            "\7\0\0\0"
                            "\x16\0\0\0"
                            "PICTURE",
                            29);
    EXPECT_EQ (CuProgramFile ({path}).Icon (0), icon);
    EXPECT_EQ (CuProgramFile ({path}).Icon (1), icon);
    EXPECT_EQ (CuProgramFile ({path}).Icon (2), "");

    // The program has 443 bytes, so the last round, with 442, lacks just the final letter of the
    // picture.
    for (std::size_t length = 0; length < whole.size (); length += 17) // a damaged file has other icons or none
    {
        ASSERT_TRUE (platform::replaceFile ({path}, whole.substr (0, length)));
        EXPECT_LE (CuProgramFile ({path}).Icon (0).size (), icon.size ()) << length;
    }
}

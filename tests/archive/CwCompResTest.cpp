#include "archive/CwCompRes.h"
#include "places.h"

#include "base/CuBytes.h"
#include "platform/files/drives.h"
#include "platform/files/files.h"
#include "report/CuMsgSink.h"

#include <gmock/gmock.h>

using testing::HasSubstr;

namespace
{
const std::string File = "C:\\look.res", Program = "Velantis Resources";

std::string bitmap (std::uint32_t width, std::uint32_t height)
{
    CuByteWriter bytes;
    bytes.PutBytes ("BM");
    for (const std::uint32_t number : {0u, 0u, 54u, 40u, width, height})
        bytes.Put (number);
    bytes.Put (std::uint16_t {1});
    bytes.Put (std::uint16_t {24});
    bytes.Data ().resize (54 + (width * 3 + 3) / 4 * 4 * height);
    return bytes.Data ();
}

CwCompRes sample ()
{
    CwCompRes resources;
    resources.program = Program;
    resources.remark = "für Tests";
    resources.madeFor = {{1, 3, 20, 0}};
    resources.bitmaps = {{.ids = {0, 1}, .file = bitmap (1, 1)},
                         {.ids = {1, 100}, .background = 0xFF, .transparent = 0, .file = bitmap (3, 2)}};
    resources.fives = {{1, 2, 3, 4, 5}};
    resources.pairs = {{6, 7}, {8, 9}};
    resources.texts = {{10, "Größe"}, {11, ""}};
    resources.blocks = {{{12, 13}, std::string ("a\0b", 3)}};
    return resources;
}

std::string loadError (const std::string& program = Program, std::uint32_t version = 1, CuVersion4 madeFor = {})
{
    CuMsgSink::ClearError ();
    CwCompRes resources;
    if (resources.Load (File, program, version, version, madeFor))
        return "";
    EXPECT_TRUE (resources.bitmaps.empty () && resources.program.empty ());
    return std::to_string (CuThreadContext::Get ().messageId) + ' ' + CuThreadContext::Get ().details.Detach ();
}
}

TEST (ResourceFile, isReadAsWritten)
{
    for (const std::uint32_t version : {2, 3, 4})
    {
        CwCompRes written = sample (), read;
        written.fileVersion = version;
        ASSERT_TRUE (written.Save (File));
        ASSERT_TRUE (read.Load (File, "VELANTIS resources", 1, 1, {{1, 3, 20, 0}}));
        EXPECT_EQ (read.fileVersion, version);
        EXPECT_EQ (read.remark, written.remark);
        EXPECT_EQ (read.fives, written.fives);
        EXPECT_EQ (read.pairs, written.pairs);
        ASSERT_EQ (read.texts.size (), 2u);
        EXPECT_EQ (read.texts[0].text, "Größe");
        ASSERT_EQ (read.blocks.size (), version >= 3 ? 1u : 0u);
        EXPECT_EQ (version >= 3 ? read.blocks[0].data : "", version >= 3 ? written.blocks[0].data : "");
        EXPECT_EQ (read.madeFor, version >= 4 ? written.madeFor : CuVersion4 ());

        EXPECT_EQ (read.FindBitmap (0)->file, bitmap (1, 1));
        EXPECT_EQ (read.FindBitmap (1)->file, bitmap (3, 2)) << "of two, the later one counts";
        EXPECT_EQ (read.FindBitmap (100)->background, 0xFFu);
        EXPECT_EQ (read.FindBitmap (2), nullptr);
    }
}

TEST (ResourceFile, isRefusedWhenItDoesNotFit)
{
    ASSERT_TRUE (sample ().Save (File));
    EXPECT_EQ (loadError (), "");
    EXPECT_THAT (loadError ("Other"), HasSubstr ("15808 Resource file \"C:\\look.res\" cannot be used"));
    EXPECT_THAT (loadError (Program, 2), HasSubstr ("15807"));
    EXPECT_THAT (loadError (Program, 1, {{1, 4}}),
                 HasSubstr ("with Velantis version 1.3.20, while you are using version 1.4 of"));

    const std::string good = platform::readFile ({File}).value ();
    const auto errorAfterChange = [&] (std::size_t place)
    {
        std::string bad = good;
        bad[place] ^= 1;
        platform::File ({File}, {.access = platform::Access::Write}).write (bad);
        return loadError ();
    };
    EXPECT_THAT (errorAfterChange (8), HasSubstr ("15801"));
    EXPECT_THAT (errorAfterChange (30), HasSubstr ("15802"));
    EXPECT_THAT (errorAfterChange (1), HasSubstr ("15806"));

    CwCompRes damaged = sample ();
    damaged.bitmaps[1].file.pop_back ();
    ASSERT_TRUE (damaged.Save (File));
    EXPECT_THAT (loadError (), HasSubstr ("15805 Could not load bitmap number 2 of file \"C:\\look.res\": "));
}

TEST (ResourceFile, ofTheProgramHoldsWhatItsTableSays)
{
    CwCompRes resources;
    ASSERT_TRUE (resources.Load (platform::programPath (VELANTIS_PROGRAM ".res"), Program, 1, 1));
    const struct
    {
        std::uint32_t id, width, height;
        std::string_view corner;                   // blue, green, red
    } pictures[] = {{0, 128, 200, "\xF7\xF1\xED"}, // twice as large as it is shown
                    {102, 80, 56, "\xFA\xE6\xD7"},
                    {164, 80, 56, "\xF3\xE8\xE0"}};
    for (const auto& [id, width, height, corner] : pictures)
    {
        const CwCompRes::Bitmap* const picture = resources.FindBitmap (id);
        ASSERT_NE (picture, nullptr) << id;
        CuByteReader bytes (picture->file);
        bytes.GetBytes (10);
        const auto start = bytes.Get<std::uint32_t> ();
        bytes.GetBytes (4);
        EXPECT_EQ (bytes.Get<std::uint32_t> (), width);
        EXPECT_EQ (bytes.Get<std::uint32_t> (), height);
        constexpr std::size_t colors = 54; // in front of the dots, which are their numbers
        EXPECT_EQ (picture->file.substr (colors + 4 * static_cast<unsigned char> (picture->file[start]), 3), corner);
    }
    EXPECT_EQ (resources.FindBitmap (105), nullptr);
}

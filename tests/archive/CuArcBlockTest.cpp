/*
 * Checks how blocks of data are packed, read back and refused, in memory and as a file. The tests
 * rely on three habits of the reader: it moves the view past a block that it has read, leaves the
 * view alone on failure, and reports the reason through the thread context.
 */
#include "archive/CuArcBlock.h"

#include "base/CuThreadContext.h"
#include "fileSizeLimit.h"
#include "platform/files/files.h"

#include <gmock/gmock.h>

using testing::EndsWith;

TEST (ArchiveBlock, blocksStandOneBehindTheOther)
{
    const std::string first (100'000, 'a'), second = "b";
    std::string buffer;
    ASSERT_TRUE (CuArc::PackToBuffer (buffer, "key", first, CuArc::Compress | CuArc::Encipher));
    // Reading back would succeed without any compression too, so the size is checked on its own.
    EXPECT_LT (buffer.size (), 500u);
    ASSERT_TRUE (CuArc::PackToBuffer (buffer, "key", second, CuArc::Encipher));
    ASSERT_TRUE (CuArc::PackToBuffer (buffer, "", {}, CuArc::Compress));

    std::string_view rest = buffer;
    // Each call takes one block off the front, so keys and flags must follow the order of packing.
    EXPECT_EQ (CuArc::UnpackFromBuffer (rest, "key", CuArc::Compress | CuArc::Encipher), first);
    EXPECT_EQ (CuArc::UnpackFromBuffer (rest, "key", CuArc::Encipher), second);
    EXPECT_EQ (CuArc::UnpackFromBuffer (rest, "", CuArc::Compress), "");
    EXPECT_EQ (rest, "");
}

// The number at the end of the message tells support what was wrong with the data.
TEST (ArchiveBlock, damageIsNamed)
{
    std::string good;
    ASSERT_TRUE (CuArc::PackToBuffer (good, "key", "text", 0));
    // Each case raises the byte at `changed` by one and keeps `length` bytes. The 99 lies behind
    // the end of the data: as a position it changes nothing, as a length it keeps all.
    struct
    {
        std::size_t changed, length;
        const char* reason;
    } const cases[] = {{0, 3, "1"},  {0, good.size (), "2"},      {99, 19, "3"},
                       {4, 99, "4"}, {99, good.size () - 1, "5"}, {good.size () - 1, 99, "6"}};
    for (const auto& [changed, length, reason] : cases)
    {
        std::string bytes = good.substr (0, length);
        if (changed < bytes.size ())
            ++bytes[changed];
        std::string_view rest = bytes;
        EXPECT_FALSE (CuArc::UnpackFromBuffer (rest, "key", 0));
        EXPECT_EQ (rest.size (), bytes.size ());
        const std::string message = CuThreadContext::Get ().details.Detach ();
        EXPECT_THAT (message.substr (0, message.find ('\n')), EndsWith (std::string (": ") + reason));
    }
    // A length that no data can have is refused before memory is set aside for it.
    EXPECT_FALSE (CuArc::UnpackData ("", "x", 0xFFFFFFFF, 1, CuArc::Compress));
    EXPECT_FALSE (CuArc::UnpackData ("", "x", 1, 0xFFFFFFFF, 0));
}

TEST (ArchiveBlock, aloneInAFile)
{
    constexpr std::uint32_t kind = 0x42696E46;
    const auto read = [] (std::uint32_t wanted)
    { return CuArc::ReadBinaryFile ("C:\\block", "key", wanted, 1, 2, "File \"[*]\" is no block."); };
    ASSERT_TRUE (CuArc::WriteBinaryFile ("C:\\block", "text", "key", kind, 2));
    ASSERT_TRUE (read (kind));
    EXPECT_EQ (read (kind)->data, "text");
    // The same four bytes in the opposite order are accepted as well, while a kind that is off by
    // one is not.
    EXPECT_TRUE (read (0x466E6942)); // the kind as letters
    EXPECT_FALSE (read (kind + 1));
    EXPECT_EQ (CuThreadContext::Get ().messageId, 13265);

    {
        // The limit holds only within these braces, so the old block can be read normally
        // afterwards.
        const FileSizeLimit limit (10);
        EXPECT_FALSE (CuArc::WriteBinaryFile ("C:\\block", "more", "key", kind, 2));
    }
    EXPECT_EQ (read (kind)->data, "text") << "the old file is lost on a full disk";

    std::string bytes = platform::readFile ({"C:\\block"}).value ();
    // Only the last byte is changed, so the kind still fits and the message is another one than
    // for a wrong kind.
    ++bytes.back ();
    ASSERT_TRUE (platform::replaceFile ({"C:\\block"}, bytes));
    EXPECT_FALSE (read (kind));
    EXPECT_EQ (CuThreadContext::Get ().messageId, 13267);
}

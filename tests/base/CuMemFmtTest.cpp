#include "base/CuMemFmt.h"
#include "messages.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <memory>
#include <random>

using namespace std::string_literals;

namespace
{
constexpr int id = 10600;
constexpr std::size_t headerSize = 12;

// One item of each kind in two chunks, the first with items that the program only passes.
std::string sample ()
{
    CuMemFmt out;
    out.BeginChunk ("First", 3, std::vector<std::uint32_t> {2, 1});
    out.PutBool (true);
    out.PutU16 (0x1234);
    out.PutU32 (0xDEADBEEF);
    out.PutStr ("Größe €");
    std::string data (out.Data ());
    data.pop_back ();
    data += "\x09\x03\0\0\0mem"s + "\x03x" + "\x04xy" +
            "\x07"
            "12345678" +
            "\x0A"
            "12345678" +
            "\x0B"
            "123456789";
    out.Begin ();
    out.PutU32 (7);
    return data + std::string (out.Data ().substr (headerSize));
}

// Reads everything that the sample holds, as far as it goes.
void readAll (CuMemFmt& in)
{
    std::uint32_t version = 0, dword = 0;
    std::uint16_t word = 0;
    bool boolean = false, atEnd = false;
    std::string text, bytes;
    in.OpenChunk (id, "First", 1, 9, version) && in.GetBool (id, boolean) && in.GetU16 (id, word) &&
        in.GetU32 (id, dword) && in.GetStr (id, text) && in.GetMem (id, bytes);
    while (in.NextChunk (id, text, version, &atEnd) && !atEnd && in.OpenChunk (id, text, 0, ~0u, version))
        in.GetU32 (id, dword);
}
}

TEST (CuMemFmt, writesItsFormat)
{
    CuMemFmt out;
    const std::string header = "nuhCmeMkxV4\x12";
    EXPECT_EQ (out.Data (), header + "\x7F");
    out.PutBool (true);
    EXPECT_EQ (out.Data (), header + "\x01\x0A\0\0\0D\0a\0t\0a\0\0\0\x01\0\0\0\0\0\0\0\x02\x01\x7F"s);
    out.Begin ("lead");
    out.BeginChunk ("A", 2, std::vector<std::uint32_t> {1});
    out.PutStr ("");
    EXPECT_EQ (out.Data (),
               "lead" + header + "\x01\x04\0\0\0A\0\0\0\x02\0\0\0\x01\0\0\0\x01\0\0\0\x08\x02\0\0\0\0\0\x7F"s);
}

TEST (CuMemFmt, readsWhatWasWritten)
{
    CuMemFmt in;
    ASSERT_TRUE (in.AttachCopy (id, sample ()));
    std::uint32_t version = 0, dword = 0;
    std::uint16_t word = 0;
    bool boolean = false, atEnd = false;
    std::string text, bytes;
    ASSERT_TRUE (in.OpenChunk (id, "FIRST", 1, 3, version));
    EXPECT_TRUE (in.GetBool (id, boolean) && boolean);
    EXPECT_FALSE (in.GetU32 (id, dword));
    EXPECT_EQ (takeMessages (),
               "The program expects data of type T_DWORD, but found data of type T_WORD.\nAccess cancelled.");
    EXPECT_TRUE (in.GetU16 (id, word) && in.GetU32 (id, dword) && in.GetStr (id, text) && in.GetMem (id, bytes));
    EXPECT_EQ (word, 0x1234);
    EXPECT_EQ (dword, 0xDEADBEEF);
    EXPECT_EQ (text, "Größe €");
    EXPECT_EQ (bytes, "mem");

    // The items left unread are passed.
    ASSERT_TRUE (in.NextChunk (id, text, version));
    EXPECT_EQ (text, "Data");
    ASSERT_TRUE (in.OpenChunk (id, "", 1, 1, version) && in.GetU32 (id, dword));
    EXPECT_EQ (dword, 7u);
    EXPECT_TRUE (in.OpenChunk (id, "More", 1, 1, version, &atEnd) && atEnd);
    EXPECT_FALSE (in.OpenChunk (id, "More", 1, 1, version));
    EXPECT_EQ (takeMessages (), "Missing data chunk \"More\" at the end of the binary data.");
}

TEST (CuMemFmt, checksNamesAndVersions)
{
    struct Case
    {
        const char* name;
        std::uint32_t minimum, maximum;
        std::string_view message;
    };
    const Case cases[] = {
        {"First", 1, 2, ""},
        {"First", 3, 9, ""},
        {"First", 0, 0, "Version 3 of the data chunk \"First\" is unknown"},
        {"First", 4, 9, "Version 3 of the data chunk \"First\" is expired"},
        {"Second", 1, 9, "Expecting data chunk \"Second\", but found \"First\"."},
    };
    const std::string data = sample ();
    for (const Case& c : cases)
    {
        CuMemFmt in;
        std::uint32_t version = 0;
        ASSERT_TRUE (in.Attach (id, data));
        EXPECT_EQ (in.OpenChunk (id, c.name, c.minimum, c.maximum, version), c.message.empty ());
        EXPECT_EQ (version, 3u);
        EXPECT_TRUE (takeMessages ().starts_with (c.message));
    }
}

TEST (CuMemFmt, neverReadsOutsideOfDamagedData)
{
    const std::string data = sample ();
    std::mt19937 random (1);
    for (std::size_t round = 0; round < 40 * data.size (); ++round)
    {
        // Cut short, or with a few bytes changed; in memory of its own, so that a sanitizer sees each byte too far.
        const std::size_t size = round < data.size () ? round : data.size ();
        const auto memory = std::make_unique<char[]> (size);
        std::copy_n (data.begin (), size, memory.get ());
        for (std::size_t i = 0; round >= data.size () && i < 1 + round % 3; ++i)
            memory[headerSize + random () % (size - headerSize)] =
                static_cast<char> (random () % 4 ? random () : 0xFF);
        CuMemFmt in;
        if (in.Attach (id, {memory.get (), size}))
            readAll (in);
        EXPECT_TRUE (!takeMessages ().empty () || round >= data.size ()) << round;
    }
}

TEST (CuMemFmt, refusesTextsWithoutAnEnd)
{
    CuMemFmt out;
    out.PutStr ("ab");
    std::string data (out.Data ());
    data[data.size () - 3] = 'c'; // was the closing NUL
    CuMemFmt in;
    std::uint32_t version = 0;
    std::string text = "old";
    ASSERT_TRUE (in.Attach (id, data) && in.OpenChunk (id, "Data", 1, 1, version));
    EXPECT_FALSE (in.GetStr (id, text));
    EXPECT_EQ (text, "old");
    EXPECT_EQ (takeMessages (), "The program tries to access data after the end of the assigned memory.");
}

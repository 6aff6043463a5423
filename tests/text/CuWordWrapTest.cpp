/*
 * Checks how long text is broken into lines, first with widths counted in columns, then with
 * widths measured by a function of the caller. Tables pair each input with its exact output, so a
 * changed rule for spaces, hyphens, backslashes or indents shows up as a different string. The
 * split into start and length is checked separately on a plain list of widths.
 */
#include "text/CuWordWrap.h"

#include <gtest/gtest.h>

TEST (WordWrap, paragraphs)
{
    struct Case
    {
        const char* text;
        int width, first, next;
        const char* wrapped;
    };
    // A letter written as \x8F and four hex digits takes one column, so two of them fill a width
    // of 2. Their literals are split because a hex escape would otherwise swallow the digits after
    // it.
    const Case cases[] = {{"abcdefghi", 10, 0, 0, "abcdefghi"},
                          {"abcdefghij", 10, 0, 0, "abcdefghij"},
                          {"abcdefghijklmno", 10, 0, 0, "abcdefghij\nklmno"},
                          {"one two three", 10, 0, 0, "one two\nthree"},
                          {"ab well-known", 10, 0, 0, "ab well-\nknown"},
                          {"aaaa\\bbbbbbb", 10, 0, 0, "aaaa\\\nbbbbbbb"},
                          {"aaa \\bbbbbbb", 10, 0, 0, "aaa\n\\bbbbbbb"},
                          {"\x8F"
                           "0416\x8F"
                           "0417\x8F"
                           "0418 a",
                           2, 0, 0,
                           "\x8F"
                           "0416\x8F"
                           "0417\n\x8F"
                           "0418\na"},
                          {"one two three four", 10, 2, 4, "  one two\n    three\n    four"},
                          {"one two", 8, 5, 8, "one two"},
                          {"a\n\nb\n\n", 10, 1, 2, " a\n\n  b\n\n"},
                          {"\n\n\n", 10, 0, 0, "\n\n"},
                          {"abc", 1, 0, 0, ""}};
    for (const auto& [text, width, first, next, wrapped] : cases)
        EXPECT_EQ (CuTxt::WrapParagraphs (text, width, first, next), wrapped) << text;
    EXPECT_EQ (CuTxt::WrapParagraphs ("a\nb", 10, 1, 2, true), " a\n b");
    // The indent stops at 100 columns, so 150 leaves 105 - 100 = 5 letters for the first line.
    EXPECT_EQ (CuTxt::WrapParagraphs (std::string (10, 'x'), 105, 150, 0), std::string (100, ' ') + "xxxxx\nxxxxx");
}

TEST (WordWrap, measuredLines)
{
    // Letters are 10 wide, "i" 5, and a drawn line is one wider than its letters.
    const auto measure = [] (std::string_view text)
    {
        unsigned width = text.size () > 1;
        for (char c : text)
            width += c == 'i' ? 5 : 10;
        return width;
    };
    const auto wrapped = CuTxt::WrapText ("ab cd iiii\n\nwwwwww\n", 50, measure);
    EXPECT_EQ (wrapped.text, "ab\ncd iiii\n\nwwwww\nw\n");
    EXPECT_EQ (wrapped.count, 5);
    EXPECT_EQ (wrapped.widest, 51u);
    // The length of 4 is needed because a plain literal would end at its first null.
    EXPECT_EQ (CuTxt::WrapText ("ab", 1, measure, true).text, std::string ("a\0b\0", 4));
    EXPECT_EQ (CuTxt::WrapText ("", 50, measure).count, 0);
    EXPECT_EQ (CuTxt::WrapText ("\2170416i", 1, measure).text, "\2170416\ni\n"); // beyond code page 1252

    const std::vector<unsigned> widths (7, 10);
    const auto lines = CuTxt::BreakLines ("abcdefg", widths, 40, 10, 20);
    ASSERT_EQ (lines.size (), 3u);
    EXPECT_EQ (lines[0].length, 2u);
    EXPECT_EQ (lines[1].length, 3u);
    EXPECT_EQ (lines[2].start, 5u);
}

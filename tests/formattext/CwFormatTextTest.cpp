/*
 * Parses markup with CwFormatText, lays it out for a given width and checks the resulting
 * elements, hit tests, error messages, plain text and pictures. A parse has to come first and, for
 * the places of elements, a Layout after it; a later Layout or Parse replaces the results of the
 * one before. Widths of text depend on the font, so expected places are either fixed by the markup
 * or computed with a measure of the message font. Errors are kept for the thread and not in the
 * text object, so the fixture clears them before each parse.
 */
#include "formattext/CwFormatText.h"

#include "base/CuFail.h"
#include "driver/UiDriver.h"
#include "platform/ui/fonts.h"

#include <QColor>
#include <QImage>
#include <QPainter>

#include <gtest/gtest.h>

namespace
{
class FormatText : public testing::Test
{
protected:
    bool parse (const std::string& content, unsigned options = 0)
    {
        // Without this, fails() could report the error of an earlier parse.
        CuMsgLines::ClearError ();
        return text.Parse ({.markup = "<text>" + content + "</text>", .options = options});
    }

    // The error's number and all that was said.
    std::string fails (const std::string& content)
    {
        EXPECT_FALSE (parse (content)) << content;
        const CuThreadContext& context = CuThreadContext::Get ();
        return std::to_string (context.messageId) + " " + std::string (context.details.Peek ());
    }

    // The texts with their places from the left: "0 Hello|80 World".
    std::string places () const
    {
        std::string result;
        // Elements without text, such as the backgrounds of lines, are left out, so the result
        // shows only words and their distance from the left.
        for (const CwFormatElement& element : text.Elements ())
            if (!element.text.empty ())
                result += (result.empty () ? "" : "|") + std::to_string (element.place.x ()) + " " +
                          std::string (element.text);
        return result;
    }

    // Declared before the text, so it is constructed first and destroyed last.
    const UiDriver user;
    CwFormatText text;
};

std::string column (const char* attributes, const char* text = "x")
{
    return std::string ("<column ") + attributes + "><p>" + text + "</p></column>";
}
}

TEST_F (FormatText, findsTheWidthsOfColumns)
{
    // A case without places takes them from `expected` at the same index, because they depend on
    // the font. The two arrays have to be kept in step.
    const struct
    {
        std::string columns;
        int width;
        const char* places;
    } cases[] = {
        {column ("fixed='100'") + column ("", "y"), 400, "0 x|100 y"},
        {column ("relative='0.5' minwidth='300'") + column ("", "y"), 400, "0 x|300 y"},
        {column ("fixed='50' group='g'") + column ("align='right' indent='9'", "y") + "</block><block>" +
             column ("fixed='70' group='G'") + column ("indent='9' indentfirst='3'", "z"),
         400, nullptr},
        {column ("breaklines='n' nobreakadd='20' indent='30'") + column ("", "y"), 400, nullptr},
    };
    const platform::TextMeasure font (platform::messageFont ());
    const std::string x = std::to_string (30 + font.width ("x") + 20), y = std::to_string (400 - font.width ("y"));
    // In the third case z stands at 73: 70 for the fixed column and 3 for indentfirst, which
    // replaces the indent of 9 in the first line. In the fourth, the unbroken column is as wide as
    // its indent, its text and the 20 of nobreakadd together. In the second, half of 400 would be
    // 200, but the minimum of 300 wins.
    const std::string expected[] = {"", "", "0 x|" + y + " y|0 x|73 z", "30 x|" + x + " y"};
    for (std::size_t i = 0; i < std::size (cases); ++i)
    {
        ASSERT_TRUE (parse ("<block>" + cases[i].columns + "</block>"));
        EXPECT_EQ (text.Layout (cases[i].width).width (), cases[i].width);
        EXPECT_EQ (places (), cases[i].places ? cases[i].places : expected[i]);
    }
    ASSERT_TRUE (parse ("<block>" + column ("fixed='100'") + column ("minwidth='60'") + "</block>"));
    // The columns need 100 and 60, so the result is wider than the 80 asked for. Callers must use
    // the returned width and not their own.
    EXPECT_EQ (text.Layout (80).width (), 160);
    ASSERT_TRUE (parse ("<block><column><p indent='40'><link id='a'>notes</link></p></column></block>"));
    EXPECT_EQ (text.Layout (50).width (), 40 + static_cast<int> (font.width ("notes"))) << "a link stays whole";
    ASSERT_TRUE (parse ("<block><column><p indentfirst='40'>x <link id='a'>notes</link></p></column></block>"));
    // The indent of 40 holds for the first line only, so the link moves down as a whole and the
    // width need not grow.
    EXPECT_EQ (text.Layout (50).width (), 50) << "it has room in the second line";
}

TEST_F (FormatText, breaksLinesAnewWhereTheWidthChanges)
{
    ASSERT_TRUE (parse (
        "<block><column><p>one two <style style='b'>three</style> four</p><p/><p>a&#10;b</p></column></block>"));
    const int height = text.LineHeight ();
    // The first paragraph takes one line, the empty one another, and the line feed &#10; splits
    // the last into two.
    EXPECT_EQ (text.Layout (1000).height (), 4 * height);
    const std::string wide = places ();
    const QSize narrow = text.Layout (45);
    EXPECT_GE (narrow.height (), 6 * height);
    int bottom = 0;
    for (const CwFormatElement& element : text.Elements ())
    {
        EXPECT_LE (element.Right (), 45) << element.text;
        if (element.text.empty ()) // the background of the next line
        {
            // Each background has to start where the one before it ended, so the lines have no
            // gaps and do not overlap.
            EXPECT_EQ (element.place.y (), bottom);
            bottom = element.Bottom ();
        }
    }
    // Going back to the first width must give the first places again, so a layout may leave
    // nothing behind that changes the next one.
    text.Layout (1000);
    EXPECT_EQ (places (), wide);
}

TEST_F (FormatText, givesTablesTheirStyles)
{
    ASSERT_TRUE (parse ("<table><headerstyle line='y' bg='Red'/><linestyle bg='Green'/><linestyle/>"
                        "<columnstyle fixed='40' bg='00000a'/><columnstyle/>"
                        "<line><column><p>a</p></column><column><p>b</p></column></line>"
                        "<line><column><p>c</p></column></line><line><column><p>d</p></column></line>"
                        "<line><column><p>e</p></column></line></table>"));
    text.Layout (200);
    EXPECT_EQ (places (), "0 a|40 b|0 c|0 d|0 e");
    std::string backgrounds;
    for (const CwFormatElement& element : text.Elements ())
        if (!element.text.empty ())
            backgrounds += QColor (element.style.background).name ().toStdString ();
    // The header's red and the line's green win over the column's color. The second line style has
    // no background, so d shows that of the column, and e starts again with the first style. The
    // header takes no part in this alternation, as c already gets the first one.
    EXPECT_EQ (backgrounds, "#ff0000#ff0000#00ff00#00000a#00ff00");
}

TEST_F (FormatText, findsLinksAndButtons)
{
    ASSERT_TRUE (parse ("<block><column><p>See <link id='here'>this</link></p><p><button id='a' group='g'>OK</button>"
                        "<button id='b' group='G' minwidth='90'>x</button></p></column></block>"));
    text.Layout (300);
    ASSERT_EQ (text.HotCount (), 3);
    const QRect link = text.Hot (0)->place;
    EXPECT_EQ (text.HitTest (link.topLeft ()), 0);
    // The right edge no longer belongs to the link: a link of width 30 at x = 10 is hit from 10 to
    // 39.
    EXPECT_EQ (text.HitTest (link.topLeft () + QPoint (link.width (), 0)), std::nullopt);
    EXPECT_EQ (text.Hot (0)->control->id, "here");
    // Both buttons are in one group, whatever the letter case of its name, so the first gets the
    // 90 that only the second asks for.
    EXPECT_EQ (text.Hot (1)->place.width (), 90);
    EXPECT_EQ (text.Hot (2)->place.x (), 90);
    // The new markup has no links, and asking for one that does not exist gives null instead of
    // the old element.
    ASSERT_TRUE (parse ("<block/>"));
    EXPECT_EQ (text.Hot (0), nullptr);
}

TEST_F (FormatText, tellsWhatIsWrong)
{
    // The messages are compared word for word, so the language must be fixed.
    CuSetLanguage (CuEnglish);
    const struct
    {
        const char *markup, *message;
    } cases[] = {
        {"", "17017 "},
        {"<p/>", "17801 Unknown element <p> in line 1; expecting one of the following elements:\n<table>\n<block>"},
        {"<block><p/></block>", "17801 Unknown element <p> in line 1; expecting a element of type <column>."},
        {"<block><column fixed='0'/></block>",
         "17802 In the element <column> (line 1) the attribute \"fixed\" has an invalid value:"},
        {"<block><column fixed='1' minwidth='1'/></block>",
         "17802 The element <column> in line 1 may only use one of the two attributes \"fixed\" and \"minwidth\"."},
        {"<block><column/>\n<column/></block>", "17810 There may only be one column without a specified width; both "
                                                "the columns in line 1 and 2 do not define a width."},
        {"<block><column group=''/></block>",
         "17810 The column in line 1 des not define a width and thus cannot be member of a group."},
        {"<table/>", "17813 The element <table> in line 1 shall contain at least one sub element of type "
                     "<columnstyle>."},
        {"<table><columnstyle/><line><column/><column/></line></table>",
         "17813 The table contains 1 columns, while the element in line 1 defines the 2. column within this table "
         "line."},
        {"<block><column><p fg='0g0'/></column></block>",
         "17811 In the element <p> (line 1) the attribute \"fg\" has an invalid value:\n"
         "Invalid hex digit \"g\" (67) or invalid color constant in the color value \"0g0\"."},
        {"<block><column><p><style><b/></style></p></column></block>",
         "17803 The element <style> in line 1 may only contain plain text."},
        {"<block><column><p><bitmap dataglobal='x'/></p></column></block>",
         "17815 Could not find the global data variable \"x\"."},
        {"<block><column><p><link>x</link></p></column></block>", "17029 "},
    };
    // Only the beginning is compared, so an entry that is just a number leaves the wording open.
    // The blank behind the number keeps a longer number from passing.
    for (const auto& [markup, message] : cases)
        EXPECT_EQ (fails (markup).substr (0, std::string (message).size ()), message) << fails (markup);
    // The last case has left its error in the thread's context, where code that runs later would
    // find it.
    CuMsgLines::ClearError ();
}

TEST_F (FormatText, becomesPlainText)
{
    ASSERT_TRUE (
        parse ("<block><column fixed='80'><p>Name</p><p>two</p></column><column><p>a <button id='b'>OK</button>"
               "</p></column></block>"));
    text.Layout (400);
    const auto plain = text.ExportText ({.hasFixedFont = true});
    ASSERT_TRUE (plain);
    EXPECT_EQ (plain->substr (0, 4), "Name");
    // The number of blanks between the columns depends on the layout, so only the start and the
    // end are checked. The second line shows that no blanks are added after its last word.
    EXPECT_TRUE (plain->ends_with ("a OK\ntwo")) << *plain;

    // Blanks keep words apart; line ends and indents only lay out the markup.
    ASSERT_TRUE (parse ("<block><column><p>\n  <bullet>-</bullet> a <link id='x'>b</link> c <style>d</style> <style>e"
                        "</style>\n  <style>f</style> &#32;g</p></column></block>"));
    text.Layout (400);
    // The blank between d and e stays, while the line end and indent between e and f vanish. The
    // blank and the &#32; before g give a single one.
    EXPECT_EQ (text.ExportText ({}), "-a b c d ef g");

    // Rows stay together, whatever an icon moves, and columns stand one below the other.
    ASSERT_TRUE (
        parse ("<table><columnstyle breaklines='n'/><columnstyle/><columnstyle breaklines='n' align='right'/>"
               "<line><column><p><icon icon='ccIconLibWarning'/>A</p></column><column><p>one two three</p>"
               "</column><column><p>7 MB</p></column></line>"
               "<line><column><p>Printer</p></column><column><p indent='25'><bullet>1)</bullet>x</p></column>"
               "<column><p>123 MB</p></column></line></table>"));
    // Printer and a blank take 8 characters and the right column the last 6, which leaves 12
    // between them; "one two three" has 13 and is broken. The icon counts as two blanks before A,
    // and the price of a second text line is paid by the whole row.
    EXPECT_EQ (text.ExportText ({.hasFixedFont = true, .characters = 26}), "  A     one two       7 MB\n"
                                                                           "        three\n"
                                                                           "Printer 1)  x       123 MB");

    // The lines of a column with icons are higher than those beside them.
    const std::string icon = "<p><icon icon='ccIconLibWarning'/>";
    ASSERT_TRUE (parse ("<block><column breaklines='n'><p>a</p><p>b</p><p>c</p></column><column>" + icon + "A</p>" +
                        icon + "B</p></column></block>"));
    // Lines are paired by their height on the screen and not by their number: the second line with
    // an icon starts so far down that B stands beside c.
    EXPECT_EQ (text.ExportText ({.hasFixedFont = true, .characters = 9}), "a    A\nb\nc    B");

    ASSERT_TRUE (parse ("<block><column breaklines='n'><p>123456789012345</p></column></block>"));
    // The 15 digits may not be broken and do not fit into 10 characters, which is an error unless
    // the caller does without line breaks altogether, as below.
    EXPECT_FALSE (text.ExportText ({.hasFixedFont = true, .characters = 10}));
    EXPECT_EQ (CuThreadContext::Get ().messageId, 17812);
    EXPECT_TRUE (text.ExportText ({.hasFixedFont = true, .hasNoLineBreaks = true, .characters = 10}));

    // The width that the message asks for is enough for any number of columns.
    std::string columns;
    for (int i = 0; i < 20; ++i)
        columns += column ("breaklines='n'");
    ASSERT_TRUE (parse ("<block>" + columns + "</block>"));
    // Twenty columns of one character and the 19 blanks between them need 39 characters, so 38
    // must fail and 39 must do.
    EXPECT_FALSE (text.ExportText ({.hasFixedFont = true, .characters = 38}));
    EXPECT_TRUE (text.ExportText ({.hasFixedFont = true, .characters = 39}));
    CuMsgLines::ClearError ();
}

// Only what lies in the part is drawn, and it is the same picture.
TEST_F (FormatText, drawsItsParts)
{
    std::string markup = "<block><column bg='ffffee'>";
    for (int i = 0; i < 50; ++i)
        markup += "<p indent='20'><bullet>-</bullet>line <link id='x'>of</link> text</p><line/>";
    ASSERT_TRUE (parse (
        markup + "</column><column fixed='50' bg='Red' dotline='both'><p align='center'>x</p></column></block>"));
    const QSize size = text.Layout (200);
    // Paints the text in strips of the given height, each with a painter of its own. The blue
    // ground shows through wherever a strip leaves something out.
    const auto draw = [&] (int step)
    {
        QImage image (size, QImage::Format_RGB32);
        image.fill (Qt::blue);
        for (int y = 0; y < size.height (); y += step)
        {
            QPainter painter (&image);
            const QRect part (0, y, size.width (), step);
            // The clip keeps a strip from painting over its neighbours, so an element that Draw
            // wrongly skips in one strip is not supplied by another.
            painter.setClipRect (part);
            text.Draw (painter, part);
        }
        return image;
    };
    const QImage whole = draw (size.height ());
    // Strips of 37 cut through lines and letters at ever different heights, so elements that lie
    // in two parts have to be drawn in both.
    EXPECT_EQ (draw (37), whole);
    // The second column covers x from 150 to 200 and has only one short line, but its background
    // must reach down to the last row of the block.
    EXPECT_EQ (whole.pixelColor (180, size.height () - 1), QColor (Qt::red));
}

/*
 * Exercises input fields, the styled list, the combo box, menu clean-up and icon lookup on real Qt
 * objects, comparing what they hold with what was typed or given. Each test first makes a UiDriver
 * and keeps it until its end. Tables of cases build a fresh field per row. The steps outside them
 * reuse one object and start from what the step before left there, so their order matters.
 * Expected texts are mostly joined into one string, so a wrong order, count or label shows in a
 * single comparison.
 */
#include "drawing/CuIconSpec.h"
#include "driver/UiDriver.h"
#include "messages.h"
#include "platform/files/files.h"
#include "platform/ui/icons.h"
#include "platform/ui/text.h"
#include "ui/buttons/CmMenuItemSet.h"
#include "ui/fields/CComboBoxExt.h"
#include "ui/fields/CmVEdit_Int.h"
#include "ui/texts/CmStyleList.h"

#include <gtest/gtest.h>

#include <QAbstractItemView>
#include <QAccessible>
#include <QBuffer>
#include <QDropEvent>
#include <QMimeData>
#include <QScrollBar>
#include <QTest>
#include <QVBoxLayout>

#include <limits>

namespace
{
using State = CmVEdit::State;
using Type = CmVEdit_Pat::Type;

// Types a text over another one, letter by letter.
std::string typed (CmVEdit& edit, const char* before, const char* text)
{
    // A number field that refuses a text falls back to the one it had, but an empty one has
    // nothing to fall back to. Emptying it first keeps an earlier text out of the result.
    edit.SetText ("");
    edit.SetText (before);
    edit.setCursorPosition (static_cast<int> (edit.text ().size ()));
    // Each letter is a key event of its own, so a refused one is dropped and the next goes on from
    // what remained: "-12x3" ends as "-123".
    QTest::keyClicks (&edit, platform::toQt (text));
    return edit.Text ();
}
}

TEST (CmVEdit, knowsTheUsualForms)
{
    const UiDriver user;
    struct Case
    {
        Type type;
        // The result differs from the text where letters were refused on the way.
        const char *text, *result;
        State state;
    };
    const Case cases[] = {
        {Type::Integer, "-12x3", "-123", State::Normal},
        {Type::Integer, "+", "+", State::Warning},
        {Type::PositiveInteger, "-5", "5", State::Normal},
        {Type::Float, "-12.34", "-12.34", State::Normal},
        {Type::Float, ".567e-5", ".567e-5", State::Normal},
        {Type::Float, "1e", "1e", State::Warning},
        {Type::PositiveFloat, "1e5", "1e5", State::Normal},
        {Type::PlainFloat, "+.789", "+.789", State::Normal},
        {Type::PositivePlainFloat, "1,5", "1,5", State::Normal},
        {Type::Ip4, "192.168.0.0", "192.168.0.0", State::Normal},
        {Type::Ip4, "192.168", "192.168", State::Warning},
        {Type::Ip4, "256.1.1.1a", "256.1.1.1", State::Error},
        {Type::Ip6, "2001:db8::1", "2001:db8::1", State::Normal},
        {Type::Url, "HTT", "HTT", State::Warning},
        {Type::Url, "https://x", "https://x", State::Normal},
        {Type::Url, "ftp", "ftp", State::Error},
        {Type::Mail, "a@b", "a@b", State::Warning},
        {Type::Mail, "a@b.c", "a@b.c", State::Normal},
        {Type::Version8, "4.256", "4.256", State::Error},
        {Type::Version16, "4.65535.1", "4.65535.1", State::Normal},
        {Type::Version16, "65536", "65536", State::Error},
        {Type::Version, "4.100000.", "4.100000.", State::Warning},
    };
    for (const Case& test : cases)
    {
        CmVEdit_Pat edit (nullptr);
        ASSERT_TRUE (edit.SetPredefinedPattern (test.type));
        EXPECT_EQ (typed (edit, "", test.text), test.result) << test.text;
        EXPECT_EQ (edit.GetState (), test.state) << test.text;
        // Screen readers get this description. It must stay empty for Warning too, or half-typed
        // input would be announced as invalid.
        const QString said = QAccessible::queryAccessibleInterface (&edit)->text (QAccessible::Description);
        EXPECT_EQ (said.toStdString (), test.state == State::Error ? "Invalid input" : "") << test.text;
    }
    CmVEdit_Pat edit (nullptr);
    // An unclosed group is no regular expression, so the call fails, and the field goes on taking
    // any text, as the next typing shows.
    EXPECT_FALSE (edit.SetPattern ("(", ".*"));
    takeMessages ();
    EXPECT_EQ (typed (edit, "", "any?"), "any?");
    // Both patterns let everything through, so it is the third argument alone that turns "a?b"
    // into "ab".
    ASSERT_TRUE (edit.SetPattern (".*", ".*", {{}, "?0", "No question mark"}));
    EXPECT_EQ (typed (edit, "", "a?b"), "ab");
    // A search for the forbidden 0 must look at Qt's text: in the program's form this letter is
    // written with the digits 0142 and would be refused.
    edit.setText (QStringLiteral (u"\u0142")); // has digits in the program's form only
    EXPECT_EQ (edit.text (), QStringLiteral (u"\u0142"));
    // The keypad's comma key writes whatever separator the type needs: a dot in an address, a
    // comma in a number.
    for (const auto& [type, text] : {std::pair (Type::Ip4, "10."), std::pair (Type::PlainFloat, "10,")})
    {
        ASSERT_TRUE (edit.SetPredefinedPattern (type));
        edit.SetText ("10");
        QTest::keyClick (&edit, ',', Qt::KeypadModifier);
        EXPECT_EQ (edit.Text (), text);
    }
}

TEST (CmVEdit, keepsNumbersWithinTheirLimits)
{
    const UiDriver user;
    constexpr auto largest = std::numeric_limits<std::int64_t>::max ();
    struct Case
    {
        // Lowest and highest value come first, and an empty one sets no bound. The second pair is
        // a narrower range that only warns: with {0, 100, 10, 20}, 50 is accepted but gives
        // Warning.
        CmVEdit_Int::Limits limits;
        const char *before, *text, *result;
        State state;
        // Without a sign the limits are read as unsigned too, so -1 as the highest means
        // 18446744073709551615.
        bool isSigned = true;
    };
    // A digit is refused once no further digit could bring the number into range; until then it
    // stays as Error. With {15, 40} the 1 may still become 15, but 12 could only grow to 120 or
    // more, so the 2 is dropped. With {15, 1000} the same 12 stays. Without limits the length
    // still ends at 21 characters.
    const Case cases[] = {
        {{1, 100}, "", "0", "", State::Normal},
        {{1, 100}, "15", "0", "15", State::Normal},
        {{10, 100}, "", "1", "1", State::Error},
        {{10, 100}, "", "15", "15", State::Normal},
        {{15, 1000}, "", "12", "12", State::Error}, // 120 is one of them
        {{15, 40}, "", "12", "1", State::Error},
        {{10, {}}, "", "-1", "-", State::Warning},
        {{-100, -10}, "", "-50", "-50", State::Normal},
        {{-100, -10}, "", "-500", "-50", State::Normal},
        {{-100, -10}, "", "5", "", State::Normal},
        {{0, 100, 10, 20}, "", "50", "50", State::Warning},
        {{{}, largest}, "", "99999999999999999999", "99999999999999999999", State::Normal},
        {{{}, 100}, "", "99999999999999999999", "99", State::Normal},
        {{{}, {}}, "", "1234567890123456789012345", "123456789012345678901", State::Normal},
        {{10, -1}, "", "18446744073709551615", "18446744073709551615", State::Normal, false},
    };
    for (const Case& test : cases)
    {
        CmVEdit_Int edit (nullptr, test.isSigned, test.limits);
        EXPECT_EQ (typed (edit, test.before, test.text), test.result) << test.text;
        EXPECT_EQ (edit.GetState (), test.state) << test.text;
    }

    CmVEdit_Int edit (nullptr, true, {10, 100});
    // The text arrives in one piece here, so it is refused as a whole, not cut down to the 50 that
    // typing would leave.
    edit.insert (QStringLiteral ("500")); // as the middle mouse button pastes
    EXPECT_EQ (edit.Text (), "");
    edit.SetText ("abc");
    EXPECT_EQ (edit.Text (), "abc") << "nothing there yet that could come back";
    edit.insert (QStringLiteral ("d"));
    EXPECT_EQ (edit.Text (), "abc");
    // The drop event only points to this data and does not own it, so the data has to outlive the
    // event.
    QMimeData dragged;
    dragged.setText (QStringLiteral ("d"));
    QDropEvent drop ({}, Qt::MoveAction, &dragged, Qt::LeftButton, Qt::NoModifier);
    // QObject declares event as public and virtual, so the call through the base reaches the
    // field's own handler whatever access its class gives it.
    static_cast<QObject&> (edit).event (&drop);
    EXPECT_EQ (drop.dropAction (), Qt::IgnoreAction) << "it would be gone from where it was";
    // Now a valid number is there to come back, so 500 is refused and 50 stays, unlike "abc"
    // above.
    edit.SetText ("50");
    edit.SetText ("500");
    EXPECT_EQ (edit.Text (), "50");
}

TEST (CmStyleList, readsItsMarks)
{
    const UiDriver user;
    CmStyleList list (nullptr, CmStyleList::Mode::Log);
    list.resize (400, 100);
    // The leading mark drops the lines of the call before, so each result shows its own text only,
    // with "|" between lines.
    const auto shown = [&] (std::string_view text)
    {
        list.AddString ("<clear>" + std::string (text));
        std::string lines;
        for (int line = 0; line < list.Count (); ++line)
            lines += (line > 0 ? "|" : "") + list.LineText (line);
        return lines;
    };
    EXPECT_EQ (shown (""), "");
    EXPECT_EQ (list.Count (), 0);
    EXPECT_EQ (shown ("a<clear>b<CLEAR>c"), "c");
    // Entities are read once and in any case: "&amp;lt;" becomes "&lt;" and is not read again. An
    // unknown one stays as written.
    EXPECT_EQ (shown ("&lt;b&GT; &amp;lt; &x"), "<b> &lt; &x");
    // The byte 8F and four hex digits stand for one character, here 003A for the colon. The
    // literal is split because a C++ hex escape would otherwise swallow the digits after it.
    EXPECT_EQ (shown ("12\x8F"
                      "003A30"),
               "12:30")
        << "as names of files are written here";
    // The line mark takes a row of its own, whose text is a single space, and ends the row before
    // it.
    EXPECT_EQ (shown ("a<line>b"), "a| |b");
    EXPECT_EQ (shown ("<line>"), " ");
    // Both kinds of line end count once and an empty line is kept. A colour that can't be read,
    // here three digits or an unknown name, stays visible as text, while a closing mark without an
    // opening one vanishes.
    EXPECT_EQ (shown ("a\r\nb\n\nc<color=F00>"), "a|b||c<color=F00>");
    EXPECT_EQ (shown ("<color=Pink>x</b>"), "<color=Pink>x");

    // The comma runs shown first for its effect, then takes the style of the first character as
    // the default to compare with.
    const std::uint32_t plain = (shown ("x"), list.LineStyles (0)[0]);
    // Marks don't nest: one closing mark ends bold though it was opened twice. Colours are written
    // red first but kept with red in the lowest byte, so 00FF80 becomes 0x80FF00, in one number
    // with the bold and italic flags. There is one entry per character.
    EXPECT_EQ (shown ("<b><b>x</b>y<Color=00FF80>z</color>w<color=red><i>v"), "xyzwv");
    EXPECT_EQ (list.LineStyles (0), (CmStyleList::Styles {plain | CmStyleList::Bold, plain, 0x80FF00, plain,
                                                          0x0000FF | CmStyleList::Italic}));
    // An empty text adds an empty line, whereas a clear mark alone leaves no line at all. The red
    // and italic left open above must not reach "new".
    list.AddString ("");
    list.AddString ("new");
    EXPECT_EQ (list.Count (), 3);
    EXPECT_EQ (list.LineStyles (2)[0], plain) << "each text begins anew";
    // GetText gives back the texts with their marks, not the lines as shown.
    EXPECT_TRUE (list.GetText ().ends_with ("<i>v\n\nnew"));
}

// Names of files may hold characters that take several bytes here.
TEST (CmStyleList, breaksNoCharacter)
{
    const UiDriver user;
    CmStyleList list (nullptr, CmStyleList::Mode::Log);
    list.resize (120, 100);
    std::string name;
    for (int i = 0; i < 40; ++i)
        name += platform::fromQt (u"\u0416");
    list.AddString (name);
    // Without several lines there would be no breaks, and the loop below would prove nothing.
    ASSERT_GT (list.Count (), 2);
    // Each letter takes five bytes, so a line whose size is no multiple of five was cut inside
    // one.
    for (int line = 0; line < list.Count (); ++line)
        EXPECT_EQ (list.LineText (line).size () % 5, 0u) << line;
    // More than 25 bytes means at least six letters, so the width must be measured by what is
    // drawn, not by the bytes.
    EXPECT_GT (list.LineText (0).size (), 25u);
}

TEST (CmStyleList, staysAtItsEndOrWhereTheUserIs)
{
    const UiDriver user;
    CmStyleList log (nullptr, CmStyleList::Mode::Log);
    log.resize (300, 100);
    log.show ();
    for (int i = 0; i < 20; ++i)
        log.AddString ("line");
    QScrollBar& bar = *log.verticalScrollBar ();
    EXPECT_GT (bar.maximum (), 0);
    EXPECT_EQ (bar.value (), bar.maximum ());
    // From here on the lines keep their breaks, even at a width of 40. Lines that were not drawn
    // yet are broken anew, as with the early list below.
    log.grab (); // somebody reads it
    log.resize (40, 100);
    EXPECT_EQ (log.Count (), 20) << "what was read stays as it is";
    log.resize (300, 100);
    // Leaving the end stops the list from following new lines, so the next one must not move the
    // view.
    QTest::keyClick (&log, Qt::Key_Home);
    log.AddString ("line");
    EXPECT_EQ (bar.value (), 0);
    // The text is made before the line is added, so each of these lines holds its own index, which
    // tells later which one is on top.
    while (log.Count () < 99'999)
        log.AddString (std::to_string (log.Count ()));
    // The next line makes the list drop its oldest ones, so the remaining indexes shrink. The bar
    // has to move by the same number, or another line than "90000" would be on top.
    bar.setValue (90'000);
    log.AddString ("line");
    EXPECT_LT (log.Count (), 99'999) << "the oldest have gone";
    EXPECT_EQ (log.LineText (bar.value ()), "90000");

    // The layout makes the list a child of the window. Declared in this order, the list goes first
    // and the window last, so the window does not try to delete objects that live on the stack.
    QWidget window;
    QVBoxLayout layout (&window);
    CmStyleList early (nullptr, CmStyleList::Mode::Log);
    layout.addWidget (&early);
    early.resize (60, 100);
    early.AddString ("some words for one line");
    EXPECT_GT (early.Count (), 1);
    window.resize (500, 200);
    window.show ();
    EXPECT_EQ (early.Count (), 1);

    // This mode breaks its lines anew on each resize, narrower and wider, and the bold left open
    // in the first text must still not reach the second.
    CmStyleList text (nullptr, CmStyleList::Mode::Text);
    text.resize (500, 100);
    text.show ();
    text.AddString ("<b>some words that fit into one line");
    text.AddString ("more");
    EXPECT_EQ (text.Count (), 2);
    text.resize (120, 100);
    EXPECT_GT (text.Count (), 3);
    EXPECT_FALSE (text.LineStyles (text.Count () - 1)[0] & CmStyleList::Bold);
    text.resize (500, 100);
    EXPECT_EQ (text.Count (), 2);
}

TEST (CComboBoxExt, keepsRecordsOfItsItems)
{
    const UiDriver user;
    for (const bool isSorted : {false, true})
    {
        CComboBoxExt box (nullptr, true, isSorted);
        // The length serves as the id, giving 3, 3 and 5, so the joined text shows if an id was
        // parted from its item.
        for (const char* const text : {"one", "two", "three"})
            box.AddString (text, static_cast<int> (std::string_view (text).size ()));
        const auto texts = [&]
        {
            std::string all;
            for (int i = 0; i < box.count (); ++i)
                all += box.itemText (i).toStdString () + std::to_string (box.GetItemId (i));
            return all;
        };
        EXPECT_EQ (box.currentIndex (), -1);
        EXPECT_EQ (texts (), isSorted ? "one3three5two3" : "one3two3three5");
        // Hiding and showing work on the record, not on an index, because the index changes or is
        // gone in between.
        CComboBoxExt::ItemData& one = *box.Records ()[0];
        box.SetText ("typed");
        // Showing what is shown and hiding what is hidden give -1. Otherwise HideItem returns how
        // many items are left and ShowItem the new index, which is the last one in an unsorted
        // list, not the old place.
        EXPECT_EQ (box.ShowItem (one), -1);
        EXPECT_EQ (box.HideItem (one), 2);
        EXPECT_EQ (box.HideItem (one), -1);
        EXPECT_EQ (box.ShowItem (one), isSorted ? 0 : 2);
        EXPECT_EQ (texts (), isSorted ? "one3three5two3" : "two3three5one3");
        EXPECT_EQ (box.Text (), "typed");
        EXPECT_EQ (box.currentText ().toStdString (), "typed");
        // Index 1 is "three" in both orders by now, so the checks from here on need no case for
        // sorting.
        EXPECT_EQ (box.SetItemId (1, 9), 1);
        EXPECT_EQ (box.GetItemId (1), 9);
        EXPECT_EQ (box.SetItemId (7, 9), -1);
        EXPECT_EQ (box.GetItemId (-1), -1);
        box.setCurrentIndex (1);
        EXPECT_EQ (box.Text (), "three");
        box.ResetContent ();
        EXPECT_EQ (box.Text () + texts (), "");
        EXPECT_TRUE (box.Records ().empty ());
    }
}

TEST (CComboBoxExt, goesOnFromWhatWasTyped)
{
    const UiDriver user;
    CComboBoxExt box (nullptr);
    for (const char* const text : {"one", "two", "three"})
        box.AddString (text);
    box.show ();
    UiWindow window (&box);
    box.setFocus ();
    // The typed letters match "two" whatever their case, so Down goes on to the item after it, not
    // to the first.
    window.type ("TWO");
    window.key (Qt::Key_Down);
    EXPECT_EQ (box.Text (), "three");

    box.typing = CComboBoxExt::Typing::Filter;
    box.SetText ("");
    // Deleting the b leaves "one", which is an item. If the box took it up and moved the cursor to
    // the end, the t would give "onet".
    window.type ("bone");
    window.key (Qt::Key_Home);
    window.key (Qt::Key_Delete); // leaves an item for a moment
    window.type ("t");
    EXPECT_EQ (box.Text (), "tone");

    box.AddString ("tw");
    box.SetText ("");
    // An exact match, apart from case, must win over the first item that merely begins this way,
    // and it is taken in the list's spelling.
    window.type ("TW"); // "two" stands above it in the list
    window.key (Qt::Key_Return);
    EXPECT_EQ (box.Text (), "tw");
    // After this call Return leaves the typed "t" alone and no longer completes it from the list.
    box.KeepTexts ();
    box.SetText ("");
    window.type ("t");
    window.key (Qt::Key_Return);
    EXPECT_EQ (box.Text (), "t");

    box.SetText ("");
    window.type ("two"); // is the only one in the list
    window.key (Qt::Key_Escape);
    // The list was last filtered to one match; opened again it must not keep that height.
    box.showPopup ();
    EXPECT_GE (box.view ()->height (), 3 * box.view ()->sizeHintForRow (0));
}

TEST (CmMenuItemSet, takesAwayWhatMakesNoSense)
{
    const UiDriver user;
    const auto texts = [] (const UiMenu& menu)
    {
        std::string all;
        for (const QAction* const item : menu.actions ())
            all += item->isSeparator () ? "-" : item->text ().toStdString ();
        return all;
    };
    // Builds "-1-2-3-", sets each label by command and removes some commands. The result tells
    // whether any entry is left.
    const auto apply = [&] (std::initializer_list<int> removed, UiMenu& menu)
    {
        menu.addLine ();
        for (const int command : {1, 2, 3})
        {
            menu.add (command, "?");
            menu.addLine ();
        }
        CmMenuItemSet set (menu);
        for (const int command : {1, 2, 3})
            set.SetItemText (command, std::string (1, static_cast<char> ('0' + command)));
        for (const int command : removed)
            set.Remove (command);
        return set.Apply ();
    };
    UiMenu none, some, all;
    EXPECT_TRUE (apply ({}, none));
    // With nothing removed the menu stays as it was, outer lines included.
    EXPECT_EQ (texts (none), "-1-2-3-");
    EXPECT_TRUE (apply ({1, 3}, some));
    EXPECT_EQ (texts (some), "2");
    EXPECT_FALSE (apply ({1, 2, 3}, all));

    UiMenu menu;
    menu.addLine ();
    // A submenu that holds only a line counts as empty and goes as well, so the menu ends up with
    // nothing.
    menu.addSubmenu ("x")->addLine ();
    EXPECT_FALSE (RemoveRedundantSeparators (menu));
    menu.add (1, "a");
    menu.addSubmenu ("b");
    menu.add (2, "c");
    menu.addSubmenu ("d");
    // The index counts submenus only, from 0: b is 0 and d is 1, while 2 does not exist and
    // changes nothing.
    SetSubmenuEntryText (menu, 1, "e");
    SetSubmenuEntryText (menu, 2, "f");
    EXPECT_EQ (texts (menu), "abce");
}

TEST (CuIconSpec, findsIconsAsScriptsNameThem)
{
    const UiDriver user;
    QByteArray bytes;
    QBuffer file (&bytes);
    QImage picture (16, 16, QImage::Format_ARGB32);
    picture.fill (Qt::red);
    // QImage opens the buffer itself. The bytes are a PNG although the file is named .ico below,
    // so the contents must decide how it is read.
    picture.save (&file, "PNG");
    const std::string folder = "C:\\icons";
    ASSERT_TRUE (platform::createDirectory ({folder}));
    ASSERT_TRUE (platform::replaceFile ({folder + "\\red.ico"}, std::string_view (bytes.data (), bytes.size ())));

    // Drive C: is a folder below the home directory, so this is the same file under its host name.
    const std::string hostFile = std::string (std::getenv ("VELANTIS_HOME")) + "/drive_c/icons/red.ico";
    for (const char* const known :
         {"*.txt", "2370", "ccIconHwinfoModel", "32513", "red.ico", "red.ico|0", hostFile.c_str ()})
        EXPECT_FALSE (LoadIconFromSpec (known, folder).isNull ()) << known;
    // Whatever can't be resolved gives a null icon: a missing file, an index past the single
    // picture or below zero, or one part too many.
    for (const char* const unknown :
         {"", "99999", "ccIconNobody", "blue.ico", "red.ico|1", "red.ico|0|0", "red.ico|-1"})
        EXPECT_TRUE (LoadIconFromSpec (unknown, folder).isNull ()) << unknown;
    // A plain QIcon does not enlarge its pixmaps, so the 16 pixel picture must have been scaled up
    // on loading.
    EXPECT_EQ (LoadIconFromSpec ("red.ico", folder).pixmap (32, 32).width (), 32);

    // Nothing and a red dot, in 24 bits: where nothing is, the last four bytes say.
    const QByteArray dots = QByteArray::fromHex (
        "0000 0100 0100  02 01 00 00 0100 1800 34000000 16000000  28000000 02000000 02000000 0100 1800 00000000"
        "00000000 00000000 00000000 00000000 00000000  000000 0000ff 0000  80000000");
    ASSERT_TRUE (platform::replaceFile ({folder + "\\dots.ico"}, std::string_view (dots.data (), dots.size ())));
    const QImage shown = LoadIconFromSpec ("dots.ico", folder).pixmap (2, 1).toImage ();
    EXPECT_EQ (shown.pixelColor (0, 0).alpha (), 0);
    EXPECT_EQ (shown.pixelColor (1, 0), QColor (Qt::red));

    // Two images are there from the start, so the first new one gets index 2. The 1 passed below
    // is the default, returned for an empty or unknown spec.
    std::vector<QIcon> images (2), overlays;
    CuSpecIcons known;
    const CuImageLists lists {images, &overlays};
    EXPECT_EQ (AddSpecIconToImageList (known, "", 1, lists), 1);
    EXPECT_EQ (AddSpecIconToImageList (known, "red.ico", 1, lists, folder), 2);
    // A known spec is found again in any case and gets its old index, without a second image.
    EXPECT_EQ (AddSpecIconToImageList (known, "RED.ico", 1, lists, folder), 2);
    EXPECT_EQ (AddSpecIconToImageList (known, "blue.ico", 1, lists, folder), 1);
    // Overlays are counted on their own, and the first gets 1, so 0 can mean none.
    int overlay = 0;
    EXPECT_EQ (AddSpecIconToImageList (known, "*.txt", 1, lists, folder, nullptr, &overlay), 3);
    EXPECT_EQ (overlay, 1);
    // The image is known already but not yet an overlay, so the same icon is added to the second
    // list only: its cache key is equal and there are still four images.
    AddSpecIconToImageList (known, "red.ico", 1, lists, folder, nullptr, &overlay);
    EXPECT_EQ (overlay, 2);
    EXPECT_EQ (overlays[2].cacheKey (), images[2].cacheKey ());
    EXPECT_EQ (images.size (), 4u);
}

// Every letter is 7 wide and every line 16 high here, so that the places can be checked with pencil and paper.
#include "base/CuListText.h"
#include "forms/layout/CwSetVarDlgLayout.h"
#include "messages.h"

#include <gmock/gmock.h>

#include <map>

namespace
{
// Name: has five letters and is 35 wide here, so its field in the first case begins at 45, 10
// further on. All tests lay out with this one object, and another value in it moves the expected
// places throughout.
const CwSetVarSurroundings paper {.textWidth = [] (std::string_view text) { return 7 * unsigned (text.size ()); },
                                  .lineHeight = 16,
                                  .frame = {0, 0},
                                  .workArea = {1000, 800}};

// Each variable is one text, "NAME;Type=...;Title=...".
std::string definitionOf (const std::vector<std::string>& variables, std::string_view entries = {})
{
    // Two strings grow side by side, because all names have to stand under [Data] before the first
    // [Data|...] heading begins. "A;Type=Text;Title=B:" adds the line A to head, and to sections
    // the heading [Data|A] with Config=A, Type=Text and Title=B: below it.
    std::string head = "[Data]\nRequired=N\n", sections;
    head.append (entries);
    for (const std::string& variable : variables)
    {
        // The text is cut at every semicolon, so no title or value may contain one. The first
        // piece has to be the name.
        const std::vector<std::string> lines = CuSplit (variable, ';');
        head += lines.front () + "\n";
        sections += "[Data|" + lines.front () + "]\nConfig=" + lines.front () + "\n";
        for (std::size_t i = 1; i < lines.size (); ++i)
            sections += lines[i] + "\n";
    }
    return head + sections;
}

// Loading is done by the constructor. A test then sets a host area if it wants one, and calls
// ComputeLayout before it reads any place.
class Form : public CwSetVarDlgLayout
{
public:
    explicit Form (const std::string& definition, const CwSetVarButtons& buttons = {}, bool checksWidth = true)
    {
        CwSetVarLayoutMetrics metrics;
        // With both limits at 500 a page is 480 wide: the fields of the first case end at 45 +
        // 435. Tabs and buttons can still make the form wider, as the tests with ten pages and
        // with long buttons show.
        metrics.fixedMinWidth = metrics.fixedMaxWidth = 500;
        metrics.checksWidth = checksWidth;
        SetMetrics (metrics);
        CwSetVarSource source = CwSetVarSource::FromText (definition, "test.cfg");
        // ASSERT_TRUE returns from its function and cannot be used in a constructor. After a
        // failed Load the test therefore runs on, with the messages already reported.
        EXPECT_TRUE (Load (nullptr, source, "Data", buttons, {})) << takeMessages ();
    }

    // The name must be one from the definition, as neither pointer is checked. The place has its
    // final value only after ComputeLayout.
    QRect operator[] (std::string_view name) { return FindVariable (name)->item->place; }
};

// One string for all four numbers lets a test compare them at once, and a failure shows both
// places in full.
std::string textOf (const QRect& place)
{
    return std::to_string (place.x ()) + " " + std::to_string (place.y ()) + " " + std::to_string (place.width ()) +
           " " + std::to_string (place.height ());
}

// The variables are a list because their order makes the rows, and a box counts those that follow
// it. Places are looked up by name, so their order does not matter.
struct Case
{
    const char* what;
    std::vector<std::string> variables;
    // Variables that are left out here are laid out but not checked, such as A and C in the case
    // of the box around columns.
    std::map<std::string, std::string> places; // x, y, width, height of controls, in their page
    // A default QSize is -1 by -1 and so counts as empty, which is how the test recognises a case
    // without a host.
    QSize host = {};                           // none: the form decides
};
// Fields are 28 high and rows 10 apart, so a second row begins at 38. A title in three lines needs
// 3 * 16 + 12 = 60, which puts the next row at 70. Two columns leave 10 between them: L ends at
// 235, the second column begins at 245, and To: with 21 + 10 puts R at 276. In a box the first
// variable begins at 22 and the frame ends 10 below the last: 22 + 28 + 10 + 28 + 10 = 98.
const Case cases[] = {
    {"rows, with one label column",
     {"A;Type=Text;Title=Name:", "B;Type=Text;Title=&Port:", "C;Type=Bool;Title=On"},
     {{"A", "45 0 435 28"}, {"B", "45 38 435 28"}, {"C", "45 76 435 28"}}},
    {"what stands beside a field takes its room",
     {"A;Type=Text;Title=A:;Required=Y;ToolTip=x;Trailing=km", "B;Type=Text;Nullable=Y"},
     {{"A", "24 0 394 28"}, {"B", "44 38 391 28"}}},
    {"two columns in one line; the second has its own label width",
     {"L;Type=Text;Title=From:;SameRow=First;ColumnPos=1;ColumnMax=2",
      "R;Type=Text;Title=To:;SameRow=Y;ColumnPos=2;ColumnMax=2", "N;Type=Text"},
     {{"L", "45 0 190 28"}, {"R", "276 0 204 28"}, {"N", "45 38 435 28"}}},
    {"titles that leave no room are broken into lines, and the next row stands below them",
     {"A;Type=Text;Title=" + std::string (12, 'x') + " " + std::string (30, 'y') + " " + std::string (30, 'z'),
      "B;Type=Text;Title=B:", "C;Type=Bool;Title=So is that of a box, which is as long",
      "D;Type=Radio;Title=D:;Display=one|and another one that takes two;Values=1|2"},
     {{"A", "235 0 225 28"}, {"B", "235 70 225 28"}, {"C", "235 108 225 44"}, {"D", "235 162 225 64"}},
     {480, 380}},
    {"so is what stands behind a field without room for it",
     {"A;Type=Text;Trailing=as many as there are in all;ColumnPos=1;ColumnMax=3", "B;Type=Text"},
     {{"A", "10 0 45 28"}, {"B", "10 70 450 28"}},
     {480, 380}},
    {"the next line begins below the tallest",
     {"A;Type=Text;SameRow=First", "B;Type=List;Lines=2;Display=x;Values=x;SameRow=Y", "C;Type=Text;SameRow=Y",
      "D;Type=Text"},
     {{"A", "10 0 470 28"}, {"B", "10 0 470 52"}, {"C", "10 0 470 28"}, {"D", "10 62 470 28"}}},
    {"a text of several lines beside the last field is shown whole",
     {"L;Type=Label;Lines=3;SameRow=First;ColumnPos=1;ColumnMax=2", "R;Type=Text;SameRow=Y;ColumnPos=2;ColumnMax=2"},
     {{"L", "10 0 225 48"}, {"R", "255 0 225 28"}}},
    {"a box encloses as many variables as it counts",
     {"Box;Type=Groupbox;Title=Box;Count=2", "A;Type=Text;Title=Name:", "B;Type=Text", "C;Type=Text"},
     {{"Box", "5 0 470 98"}, {"A", "55 22 415 28"}, {"B", "55 60 415 28"}, {"C", "55 108 415 28"}}},
    {"a box around the tallest of a line, and one with fewer variables than it counts",
     {"Box;Type=Groupbox;Count=2", "A;Type=List;Lines=2;Display=x;Values=x;SameRow=First", "B;Type=Text;SameRow=Y",
      "Last;Type=Groupbox;Count=5", "C;Type=Text"},
     {{"Box", "5 0 470 84"}, {"Last", "5 94 470 60"}, {"C", "20 116 450 28"}}},
    {"a box around columns ends below the longest",
     {"Box;Type=Groupbox;Count=3", "A;Type=Text;ColumnGroup=FirstColumn;ColumnPos=1;ColumnMax=2",
      "B;Type=Text;ColumnGroup=Y;ColumnPos=1;ColumnMax=2", "C;Type=Text;ColumnGroup=NextColumn;ColumnPos=2;ColumnMax=2",
      "D;Type=Text"},
     {{"Box", "5 0 470 98"}, {"B", "20 60 215 28"}, {"D", "20 108 450 28"}}},
    {"one that counts too few of them leaves the others in their column",
     {"Box;Type=Groupbox;Count=3", "A;Type=Text;ColumnGroup=FirstColumn;ColumnPos=1;ColumnMax=2",
      "B;Type=Text;ColumnGroup=Y;ColumnPos=1;ColumnMax=2", "C;Type=Text;ColumnGroup=NextColumn;ColumnPos=2;ColumnMax=2",
      "D;Type=Text;ColumnGroup=Y;ColumnPos=2;ColumnMax=2"},
     {{"Box", "5 0 470 98"}, {"C", "255 22 215 28"}, {"D", "255 70 215 28"}}},
    {"a block of columns is as high as its longest, and the shorter one grows",
     {"A;Type=Text;ColumnGroup=FirstColumn;ColumnPos=1;ColumnMax=2",
      "B;Type=Text;ColumnGroup=Y;ColumnPos=1;ColumnMax=2", "C;Type=MultiText;ColumnGroup=Y;ColumnPos=1;ColumnMax=2",
      "D;Type=List;Lines=0;Display=x;Values=x;ColumnGroup=NextColumn;ColumnPos=2;ColumnMax=2", "E;Type=Text"},
     {{"A", "10 0 225 28"}, {"C", "10 76 225 103"}, {"D", "255 0 225 179"}, {"E", "10 189 470 28"}}},
    {"lists share what the host has left; the first takes the odd pixel",
     {"A;Type=List;Lines=0;Display=x;Values=x", "B;Type=Text", "C;Type=MultiText;Lines=0"},
     {{"A", "10 0 450 169"}, {"B", "10 179 450 28"}, {"C", "10 217 450 147"}},
     {480, 380}},
};
}

TEST (CwSetVarArrangement, GivesEveryControlItsPlace)
{
    for (const Case& test : cases)
    {
        // The width is checked only where the form chooses it. Given a host of 480, the fields
        // have to end at 460, and long titles are broken instead.
        Form form (definitionOf (test.variables), {}, test.host.isEmpty ());
        if (!test.host.isEmpty ())
            form.SetHostArea ({{}, test.host});
        // Without a layout the places mean nothing, so a failure here ends the whole test,
        // including the cases that follow.
        ASSERT_TRUE (form.ComputeLayout (paper)) << test.what << takeMessages ();
        for (const auto& [name, place] : test.places)
        {
            EXPECT_EQ (textOf (form[name]), place) << test.what << ": " << name;
            // The page must reach down to each control. This matters for the label of three lines:
            // it ends at 48, while the last field beside it ends at 28.
            EXPECT_LE (form[name].bottom (), form.FindVariable (name)->tabPage->frame->place.bottom ()) << name;
        }
    }
}

// Tabs make equally high pages: what can grow on the shorter one does.
TEST (CwSetVarArrangement, MakesPagesAndButtons)
{
    const std::string definition = definitionOf ({"A;Type=Text;TabPage=1", "B;Type=MultiText;TabPage=1",
                                                  "C;Type=List;Lines=0;Display=x;Values=x;"
                                                  "TabPage=2"});
    Form form (definition, {1, 2, true, false, true});
    ASSERT_TRUE (form.ComputeLayout (paper)) << takeMessages ();
    EXPECT_EQ (textOf (form["C"]), "10 0 460 141"); // 28 + 10 + 103

    std::string items;
    // FirstItem sets the walk back to its start, and NextItem fills item until it returns false at
    // the end.
    form.FirstItem ();
    for (CwSetVarItemView item; form.NextItem (item);)
        if (item.kind == CwSetVarItemKind::Tabs || item.kind == CwSetVarItemKind::Frame)
            items += textOf (item.place) + item.text + "|";
    // The text follows the height without a space: 1411 is the height 141 and the tab text 1, 1412
    // the same height and the text 2. Both pages are thus equally high, although only the first
    // needs it.
    EXPECT_EQ (items, "5 2 490 181|15 34 470 141|0 0 470 1411|0 0 470 1412|");

    // OK at the left end, Cancel at the right one, the others between them.
    std::string buttons;
    for (const CwSetVarButtons::Button* const button : form.Buttons ().InOrder ())
        buttons += button->text + " " + std::to_string (button->place.x ()) + "|";
    // The button without text still takes part in the order, with its x left at 0.
    EXPECT_EQ (buttons, "OK 5|Clear 161| 0|Help 255|Cancel 411|");
    EXPECT_EQ (form.WantedSize (), QSize (500, 234));
}

TEST (CwSetVarArrangement, KeepsAllButtonsOnTheScreen)
{
    CwSetVarButtons buttons;
    // Fifty letters are 350 wide and make a button of 392. Two with a gap of 10 take 794 of the
    // 980 there are, and a third no longer fits.
    buttons.ok.assign (3, {.text = std::string (50, 'x')});
    Form form (definitionOf ({"A;Type=Text"}), buttons, false);
    ASSERT_TRUE (form.ComputeLayout (paper)) << takeMessages ();
    std::string places;
    for (const CwSetVarButtons::Button& button : form.Buttons ().ok)
        places += textOf (button.place) + "|";
    // Each row is centred by itself: (980 - 794) / 2 = 93 for the first and (980 - 392) / 2 = 294
    // for the second, which begins 28 + 10 lower.
    EXPECT_EQ (places, "93 51 392 28|495 51 392 28|294 89 392 28|");
    EXPECT_EQ (form.WantedSize (), QSize (980, 125));
}

// Nobody looks for pages behind arrows while the screen is empty.
TEST (CwSetVarArrangement, ShowsAllTabsWhereTheScreenHasRoom)
{
    // Three tabs fit into the fixed 500, ten widen the form to 700, and thirty stop at 980, which
    // is the work area less 20. Only the first element names its type; the others take it from
    // there.
    for (const auto& [pages, width] : {std::pair (3, 500), {10, 700}, {30, 980}})
    {
        std::vector<std::string> variables;
        // The x's keep the page names apart: 3 gives Page_3, 13 gives Page_3x and 23 gives
        // Page_3xx. With equal names the variables would share a page.
        for (int i = 0; i < pages; ++i)
            variables.push_back (std::to_string (i) + ";Type=Text;TabPage=Page_" + std::to_string (i % 10) +
                                 std::string (i / 10, 'x'));
        Form form (definitionOf (variables));
        ASSERT_TRUE (form.ComputeLayout (paper)) << takeMessages ();
        EXPECT_EQ (form.WantedSize ().width (), width) << pages;
    }
}

TEST (CwSetVarArrangement, RefusesWhatCannotBeShown)
{
    struct
    {
        std::vector<std::string> variables;
        const char* message;
    } const cases[] = {
        {{"A;Type=Groupbox;Title=One;Count=2", "B;Type=Text", "C;Type=Groupbox;Title=Two;Count=1", "D;Type=Text"},
         "Groupbox \"One\" overlaps with groupbox \"Two\""},
        {{"A;Type=Text;Title=" + std::string (150, 'x')}, "(required width: 1255 available width: 980)"},
    };
    for (const auto& [variables, message] : cases)
    {
        Form form (definitionOf (variables));
        // These definitions load without complaint, as Form expects of them; it is the layout that
        // refuses them.
        EXPECT_FALSE (form.ComputeLayout (paper));
        EXPECT_THAT (takeMessages (), testing::HasSubstr (message));
    }

    // Hosts may have no room at all.
    Form narrow (definitionOf ({"A;Type=Bool;Nullable=Y"}), {}, false);
    narrow.SetHostArea ({0, 0, 40, 40});
    EXPECT_TRUE (narrow.ComputeLayout (paper)) << takeMessages ();

    // Hosts that show it all the same get a form whose buttons are on the screen.
    Form form (definitionOf ({"A;Type=Bool;Title=" + std::string (150, 'x')}));
    // These metrics are new, so the limits of 500 from the constructor are gone as well. The title
    // is 1050 wide and the work area 1000, so only the limit of the screen can hold the form back.
    CwSetVarLayoutMetrics metrics;
    metrics.checksWidth = false;
    form.SetMetrics (metrics);
    ASSERT_TRUE (form.ComputeLayout (paper)) << takeMessages ();
    EXPECT_LE (form.WantedSize ().width (), paper.workArea.width ());
}

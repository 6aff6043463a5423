/*
 * Drives a table control with simulated keys, clicks and menu commands and compares its rows as
 * plain text. The form in which a row is edited is played by RowForm: a test queues answers, then
 * chooses a command, and DoRun hands the request of the control to the next answer. TestTable
 * fills the control from string literals, shows it and reads the result back through GetTable. The
 * tests share one form, so the answers have to be queued before the command that asks for them.
 */
#include "driver/UiDriver.h"
#include "patience.h"
#include "platform/ui/UiDialog.h"
#include "ui/trees/CmScriptTableInputCtrl.h"
#include "ui/windows/CuDataDialog.h"

#include <gtest/gtest.h>

#include <QApplication>
#include <QHeaderView>
#include <QTest>

namespace
{
using Table = CmScriptTableInputCtrl;

// Plays the form of a row: the next answers, and what the form was asked with.
class RowForm : public CuDataDialog
{
public:
    // Used up from the front, one for each time the form is run. Assigning a new list drops
    // whatever an earlier step has left over.
    std::vector<std::function<CuDataAnswer (CuDataRequest&)>> answers;

    // The form is created at the first call and never deleted, so no destructor runs at the end of
    // the program.
    static RowForm& Get ()
    {
        static RowForm& form = *new RowForm;
        return form;
    }

private:
    CuDataAnswer DoRun (CuDataRequest& request) override
    {
        // A form that opens more often than the test has planned counts as cancelled, so a loop
        // that keeps asking comes to an end.
        if (answers.empty ())
            return {.code = UiDialog::Cancel};
        // The answer is moved out and its slot erased before it runs, so it may itself queue new
        // answers.
        const auto answer = std::move (answers.front ());
        answers.erase (answers.begin ());
        return answer (request);
    }
    bool DoCheck (std::string_view, bool, std::string_view, std::vector<CwSMsg>&) override { return true; }
};

// Makes an answer that writes the given values into the request and presses Ok. Values not named
// here stay as the control has set them. Only the pointers are copied, so the texts must outlive
// the answer, as literals do. Another answer can also call the result directly with its own
// request, after checking it.
auto enters (std::vector<std::pair<const char*, const char*>> values)
{
    return [values] (CuDataRequest& request) -> CuDataAnswer
    {
        for (const auto& [name, value] : values)
            request.values.Set (name, {value});
        return {.code = UiDialog::Ok};
    };
}

class TestTable : public Table
{
public:
    using Table::Table;

    // Shows a table of three text columns titled A, B and C. A row may have fewer cells, as
    // {"first"} has. It can be called again on the same table, which then holds the new rows only.
    void Fill (std::vector<std::vector<const char*>> rows, Setup setup = {}, Content content = {})
    {
        CwSTable table (CwSTypeDesc::InitTable (CwSType::String, 3));
        for (const int column : {0, 1, 2})
            table.SetColumnTitle (column, std::string (1, static_cast<char> ('A' + column)));
        // The cells are still passed as strings, but the type of the column makes it sort by
        // number, 9 before 10.
        table.SetColumnType (1, static_cast<int> (CwSType::Integer));
        for (const auto& row : rows)
        {
            std::vector<CwSValue> values;
            for (const char* const cell : row)
                values.push_back (CwSValue::String (cell));
            table.AddRow (values);
        }
        Init (std::move (setup), table, content);
        resize (500, 300);
        show ();
        // Lets the window handle its pending show and resize events before a test clicks at
        // positions in it.
        QApplication::processEvents ();
    }

    // The content as one line, with ";" between rows and "," between cells: two rows of three
    // cells read "a,1,x;b,2,y".
    std::string Rows () const
    {
        CwSValue value;
        GetTable (value, "", false);
        return value.Get<CwSTable> ().PlainString (";", ",").value_or ("");
    }
    // The same call as in Rows, but here the message that it returns counts and the table is
    // dropped.
    std::string Complaint () const
    {
        CwSValue value;
        return GetTable (value, "", false);
    }
    void Select (int row) { GetList ().setCurrentItem (GetList ().root (row)); }
    void Key (Qt::Key key, Qt::KeyboardModifiers held = Qt::NoModifier) { QTest::keyClick (&GetList (), key, held); }

    int changes = 0;

protected:
    void OnContentChanged () override { ++changes; }
};

// The form has boxes for Col1 and Col3 but none for Col2, whose value the tests put straight into
// the request. The file is static because the table gets a pointer to it; each call reads the same
// text into it again.
CwCfgFile& rowDefinition ()
{
    static CwCfgFile file;
    file.OpenText ("[Row]\nOne\nThree\n[Data|One]\nConfig=Col1\nTitle=&Erste:\nTitle.EN=&First:\n"
                   "[Data|Three]\nConfig=Col3\n");
    return file;
}
}

TEST (CmScriptTableInputCtrl, editsRowsInTheirForm)
{
    const UiDriver user;
    RowForm& form = RowForm::Get ();
    // Columns 0 and 2 together make the key of a row, so the first row below has the key "a|x".
    TestTable table (nullptr, {.options = Table::MoveButtons,
                               .rowDialog = &rowDefinition (),
                               .isApproved = true,
                               .section = "Row",
                               .multiAdd = Table::MultiAdd::On,
                               .keyColumns = {0, 2}});
    table.Fill ({{"a", "1", "x"}, {"b|c", "2", "y"}}, {}, {.defaults = std::vector<std::string> {"new"}});

    std::string script;
    // With multiAdd one "Add..." opens the form repeatedly. The first answer leaves "_AddMulti" at
    // "Y", so the form comes again; the second sets "N", which ends it. That gives two new rows, d
    // and e.
    form.answers = {[&] (CuDataRequest& request) -> CuDataAnswer
                    {
                        EXPECT_EQ (request.values.Find ("Col1")->value, "new");
                        EXPECT_EQ (request.values.Find ("_AddMulti")->value, "Y");
                        EXPECT_TRUE (request.isApproved);
                        script = request.definition->ListItems ("Handler|__CmScriptCtrl_Id_Filter@").at (0);
                        return enters ({{"Col1", "d"}, {"Col2", "3"}, {"Col3", "z"}}) (request);
                    },
                    enters ({{"Col1", "e"}, {"_AddMulti", "N"}})};
    user.expectMenu ("Add...");
    UiWindow (&table).press ("Action");
    EXPECT_EQ (table.Rows (), "a,1,x;b|c,2,y;d,3,z;e,,");
    EXPECT_NE (script.find ("Function __DataOnValidate2_Col1 ("), std::string::npos);
    // The "|" inside the cell "b|c" is escaped, so that it can't be taken for the one that joins
    // the two key columns.
    EXPECT_NE (script.find ("gmsiUsed [\"a|x\"] = 1\n    gmsiUsed [\"b\\|c|y\"] = 1\n"), std::string::npos);
    EXPECT_NE (script.find ("FastAccess (2)"), std::string::npos);
    // The first box is named by its title without "&" and ":", the other one has no title and is
    // named by its Config.
    EXPECT_NE (script.find ("First, Col3"), std::string::npos);

    table.Select (1);
    // Queues a single answer and opens the form for the current row. The menu is announced before
    // the button is pressed, since it opens during the press.
    const auto edit = [&] (std::function<CuDataAnswer (CuDataRequest&)> answer)
    {
        form.answers = {std::move (answer)};
        user.expectMenu ("Edit...");
        UiWindow (&table).press ("Action");
    };
    // A date whose box is not ticked: it still shows one, but the row has none, also when it is edited again.
    edit (
        [] (CuDataRequest& request) -> CuDataAnswer
        {
            request.values.Set ("Col2", {"2.1.2027|", true});
            return {.code = UiDialog::Ok};
        });
    EXPECT_EQ (table.Rows (), "a,1,x;b|c,,y;d,3,z;e,,");
    edit (
        [] (CuDataRequest& request)
        {
            EXPECT_TRUE (request.values.Find ("Col2")->isNull);
            return enters ({{"Col2", "20"}}) (request);
        });
    // Ctrl+Up moves "b|c" above "a", Down goes on to "a", and Delete removes that one.
    table.Key (Qt::Key_Up, Qt::ControlModifier);
    table.Key (Qt::Key_Down);
    table.Key (Qt::Key_Delete);
    EXPECT_EQ (table.Rows (), "b|c,20,y;d,3,z;e,,");
    // Two rows added, two edits, one move and one deletion make six; filling the table isn't
    // counted.
    EXPECT_EQ (table.changes, 6);

    // The only row has the focus at once, but has to be chosen.
    table.Fill ({{"a", "1", "x"}});
    table.Key (Qt::Key_Down);
    table.Key (Qt::Key_Delete);
    EXPECT_EQ (table.Rows (), "");

    // Whoever puts code in the place of a name does not get it out of the sandbox.
    table.Fill ({{"a", "1", "x"}}, {.prefix = "A () EndFunction Function B"});
    // The definition says isApproved, yet the form must not be approved once the prefix is more
    // than a name.
    form.answers = {[] (CuDataRequest& request) -> CuDataAnswer
                    {
                        EXPECT_FALSE (request.isApproved);
                        return {.code = UiDialog::Cancel};
                    }};
    user.expectMenu ("Add...");
    UiWindow (&table).press ("Action");
}

// The handlers that translate a row may set the whole table.
TEST (CmScriptTableInputCtrl, canBeFilledAnewWhileARowIsTranslated)
{
    const UiDriver user;
    TestTable table (nullptr, {.rowDialog = &rowDefinition (), .section = "Row"});
    // Replaces all rows from within both translations, while the control is still busy with a row
    // of the old content. It passes itself on as the callback, so that the next command calls it
    // again.
    struct Refill : Table::DlgCallback
    {
        explicit Refill (TestTable& table) : table_ (table) {}
        bool ToDlg (const CuNameValueList&, CuDataVarList&) override { return Fill (); }
        bool FromDlg (const CuDataVarList&, CuNameValueList&) override { return Fill (); }
        bool Fill ()
        {
            table_.Fill ({{"b", "2", "y"}}, {.callback = this});
            return true;
        }

        TestTable& table_;
    } refill (table);
    table.Fill ({{"a", "1", "x"}}, {.callback = &refill});
    table.Select (0);
    // "Edit..." still shows "a", the row as it was before the refill. "Add..." enters "late", but
    // the table set by the callback wins and the row isn't appended.
    RowForm::Get ().answers = {[] (CuDataRequest& request) -> CuDataAnswer
                               {
                                   EXPECT_EQ (request.values.Find ("Col1")->value, "a");
                                   return {.code = UiDialog::Cancel};
                               },
                               enters ({{"Col1", "late"}})};
    for (const char* const command : {"Edit...", "Add..."})
    {
        user.expectMenu (command);
        UiWindow (&table).press ("Action");
        EXPECT_EQ (table.Rows (), "b,2,y");
    }
}

TEST (CmScriptTableInputCtrl, countsWhatIsTicked)
{
    // A limit of -1 is no limit, whereas a maximum of 0 allows no tick at all.
    struct Case
    {
        int minimum, maximum;
        const char* complaint;
    };
    const Case cases[] = {{-1, -1, ""},
                          {2, -1, "Please select at least 2 entries from the list."},
                          {1, 2, ""},
                          {0, 0, "Please select not more than 0 entries from the list."}};
    const UiDriver user;
    for (const Case& test : cases)
    {
        TestTable table (nullptr, {.checkColumn = 2});
        // Only the exact text "1" is a tick: "Y" and " 1" are read back as 0. So one row is
        // ticked, too few for a minimum of 2 and too many for a maximum of 0. The tick column
        // doesn't appear as a column of its own, which leaves two.
        table.Fill ({{"a", "1", "1"}, {"b", "2", "Y"}, {"c", "3", " 1"}},
                    {.minimum = test.minimum, .maximum = test.maximum}, {.hiddenColumns = std::vector<int> {}});
        EXPECT_EQ (table.Rows (), "a,1,1;b,2,0;c,3,0");
        EXPECT_EQ (table.Complaint (), test.complaint);
        EXPECT_EQ (table.GetList ().columnCount (), 2);
    }

    TestTable single (nullptr, {.checkColumn = 2});
    // With a maximum of 1 the first tick is kept on filling, and from then on choosing a row moves
    // the tick to it.
    single.Fill ({{"a", "1", "1"}, {"b", "2", "1"}, {"c", "3", "1"}}, {.maximum = 1});
    EXPECT_EQ (single.Rows (), "a,1,1;b,2,0;c,3,0");
    single.Select (2);
    EXPECT_EQ (single.Rows (), "a,1,0;b,2,0;c,3,1");
    user.expectMenu ("Deselect all");
    UiWindow (&single).press ("Action");
    EXPECT_EQ (single.Rows (), "a,1,0;b,2,0;c,3,0");
    const UiReportList& list = single.GetList ();
    // Ten pixels into the row from its top left corner lies the mark for the tick.
    const QPoint mark = list.visualItemRect (list.root (2)).topLeft () + QPoint (10, 10);
    QTest::mouseClick (list.viewport (), Qt::LeftButton, {}, mark);
    EXPECT_EQ (single.Rows (), "a,1,0;b,2,0;c,3,1");

    TestTable many (nullptr, {.checkColumn = 2});
    many.Fill ({{"a", "1", "1"}, {"b", "2", "0"}, {"c", "3", "1"}});
    // Alt+Down goes to the next ticked row and so passes over b. Space then takes the tick from c.
    many.Key (Qt::Key_Down, Qt::AltModifier);
    EXPECT_EQ (many.GetList ().current (), many.GetList ().root (2));
    many.Key (Qt::Key_Space);
    EXPECT_EQ (many.Rows (), "a,1,1;b,2,0;c,3,0");
}

TEST (CmScriptTableInputCtrl, setsOneColumnFromItsMenu)
{
    const UiDriver user;
    TestTable table (nullptr,
                     {.rowDialog = &rowDefinition (),
                      .section = "Row",
                      .menu =
                          std::vector<Table::MenuLine> {
                              {"No", "N"}, {"", ""}, {"Other...", "", 1}, {"All...", "", 5}, {"None", "", 2}},
                      .menuColumn = 1});
    // The second row has nothing in column 1, so at most one value can count towards the two
    // required.
    table.Fill ({{"a", "N", ""}, {"b", "", ""}}, {.minimum = 2});
    EXPECT_EQ (table.Complaint (), "Please enter at least 2 values.");
    const auto choose = [&] (const char* line)
    {
        user.expectMenu (line);
        UiWindow (&table).press ("Action");
    };
    // One answer for each "All...". The lines "No" and "None" set their value without the form.
    // What is entered as Col1 lands in column 1 of the table, the second one, because of
    // menuColumn.
    RowForm::Get ().answers = {enters ({{"Col1", "7"}}), enters ({{"Col1", "8"}})};
    choose ("All...");
    EXPECT_EQ (table.Rows (), "a,7,;b,7,");
    table.Select (1);
    table.Key (Qt::Key_Delete); // such rows are given
    choose ("All...");
    EXPECT_EQ (table.Rows (), "a,7,;b,8,");
    choose ("No");
    EXPECT_EQ (table.Rows (), "a,7,;b,N,");
    choose ("None");
    EXPECT_EQ (table.Rows (), "a,,;b,,");
}

TEST (CmScriptTableInputCtrl, sortsAndFinds)
{
    const UiDriver user;
    Table::Definition definition {.options = Table::Sortable};
    // Here columns count from 1: an "N" in the first column is shown as "zero", while the content
    // stays "N".
    definition.display.Set ("1:N", "zero");
    TestTable table (nullptr, definition);
    table.Fill ({{"first"}, {"a", "10", "x"}, {"b", "", ""}, {"N", "9", "y"}}, {}, {.skipsFirstRow = true});
    EXPECT_EQ (table.Rows (), "a,10,x;b,,;N,9,y");
    EXPECT_EQ (table.GetList ().root (2)->text (0), "zero");
    QTest::mouseClick (table.GetList ().header ()->viewport (), Qt::LeftButton, {}, QPoint (150, 8));
    EXPECT_EQ (table.Rows (), "N,9,y;a,10,x;b,,"); // no number: behind the others
    // The second click turns the order of the numbers round, but the row without a number stays
    // last.
    QTest::mouseClick (table.GetList ().header ()->viewport (), Qt::LeftButton, {}, QPoint (150, 8));
    EXPECT_EQ (table.Rows (), "a,10,x;N,9,y;b,,");

    // The search ignores case and looks at the text shown: "ZER" finds the row whose content is
    // "N".
    table.FindText (2, "ZER", {}, -1, {});
    EXPECT_EQ (table.GetList ().current (), table.GetList ().root (1));
    // There is no column 7, so no row meets both criteria, and the row found before must not stay
    // selected.
    const CuFindCriterion criteria[] = {{"a", 0}, {"x", 7}};
    table.FindText (2, "", {}, -1, criteria);
    EXPECT_TRUE (table.GetList ().selectedItems ().isEmpty ());
}

TEST (CmScriptTableInputCtrl, copesWithAHundredThousandRows)
{
    const UiDriver user;
    const std::vector<std::vector<const char*>> rows (100'000, {"some text", "4711", "another text"});
    TestTable table (nullptr, {.options = Table::Sortable});
    EXPECT_TRUE (worksWithin (1000, [&] { table.Fill (rows); }));
    // A text that occurs nowhere makes the search go through all the rows.
    EXPECT_TRUE (worksWithin (200, [&] { table.FindText (0, "missing", {}, -1, {}); }));
}

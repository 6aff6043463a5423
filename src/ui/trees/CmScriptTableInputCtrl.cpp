/*
 * Keeps a table as rows of a list on the screen and hands it back in the order and with the ticks
 * and texts that the user has given it. Init stores the limits and the key for the registry and
 * then calls SetTable, which fills the list; GetTable reads the rows back into a copy of the
 * table's form. Each row holds the cells of all columns, while shown_ translates positions on the
 * screen into columns, so drawing, searching and sorting all go through it. Menu, keys and arrow
 * buttons end in the same few methods, which check for themselves whether they apply and tell the
 * owner by OnContentChanged. While isFilling_ is set, selecting and resizing have no effect.
 */
#include "ui/trees/CmScriptTableInputCtrl.h"

#include "base/CuFail.h"
#include "base/CuFormat.h"
#include "base/CuSort.h"
#include "platform/ui/controls.h"
#include "platform/ui/icons.h"
#include "platform/ui/text.h"
#include "settings/CwReg.h"
#include "ui/fields/CuComboList.h"
#include "ui/state/CuTreeView.h"
#include "ui/state/CuWindowState.h"
#include "ui/trees/CuCellOrder.h"

#include <QHeaderView>
#include <QKeyEvent>

#include <algorithm>

namespace
{
constexpr int gapOfMoveButtons = 2;

// The options that do without a button win: with NoMenuButton and CompactButton together there is
// none.
CmActionPane::Button buttonFor (std::uint64_t options)
{
    using Table = CmScriptTableInputCtrl;
    return options & (Table::NoMenuButton | Table::OwnMenu) ? CmActionPane::Button::None
           : options & Table::CompactButton                 ? CmActionPane::Button::Compact
                                                            : CmActionPane::Button::Text;
}

// The buttons show only an icon, so one text serves both as tool tip and as the name that screen
// readers get.
void name (CmIconButton& button, const CuText& text)
{
    button.setAccessibleName (platform::toQt (CuPickText (text)));
    button.setToolTip (button.accessibleName ());
}
}

CmScriptTableInputCtrl::CmScriptTableInputCtrl (QWidget* parent, const Definition& definition)
    : CmActionPane (parent, buttonFor (definition.options)),
      definition_ (definition),
      up_ (this, platform::iconOf (2335)),
      down_ (this, platform::iconOf (2332)),
      list_ (std::make_unique<UiReportList> (this))
{
    // Later code asks rowDialog_, the control's own copy, whether rows can be edited, and not the
    // pointer in the definition.
    if (definition.rowDialog)
        rowDialog_.emplace ().CopyFrom (*definition.rowDialog, true);
    // The base was given its button before rowDialog_ was filled, so only here can it be taken
    // back. In a constructor HasMenu is the version of this class, even where a derived class
    // overrides it.
    if (!HasMenu ())
        SetButton (Button::None);
    else if (rowDialog_ && !IsStateTable () && buttonFor (definition.options) == Button::Text)
        list_->note =
            platform::toQt (CuPickText ({"Mit \"Aktion\" fügen Sie Zeilen hinzu.", "Add lines with \"Action\"."}));

    name (up_, {"Nach oben (Strg+Pfeil oben)", "Move upwards (Control+Cursor up)"});
    name (down_, {"Nach unten (Strg+Pfeil unten)", "Move downwards (Control+Cursor down)"});
    connect (&up_, &QAbstractButton::clicked, this, [this] { OnMenuCommand (MoveUp); });
    connect (&down_, &QAbstractButton::clicked, this, [this] { OnMenuCommand (MoveDown); });
    up_.setVisible (Has (MoveButtons));
    down_.setVisible (Has (MoveButtons));

    // Both are watched because the events come from different places: the focus from the list
    // itself, the change of size from its viewport.
    list_->installEventFilter (this);
    list_->viewport ()->installEventFilter (this);
    // Without sized columns the last one takes the space that is left; otherwise StretchColumns
    // shares it out, and the two would disturb each other.
    list_->header ()->setStretchLastSection (definition.sizedColumns.empty ());
    list_->headerClicked = [this] (int position)
    {
        if (Has (Sortable))
            SortByColumn (position, true);
    };
    connect (list_.get (), &QTreeWidget::itemSelectionChanged, this,
             [this]
             {
                 const QList<QTreeWidgetItem*> items = list_->selectedItems ();
                 // HasSingleMark has to be asked at each event: it depends on the maximum, which
                 // only Init sets, after this constructor.
                 if (!items.isEmpty () && !isFilling_ && HasSingleMark ())
                     Choose (static_cast<Row&> (*items[0]));
             });
    connect (list_.get (), &QTreeWidget::itemDoubleClicked, this,
             [this]
             {
                 // The owner comes first. Failing that, a double click edits the row or, in a
                 // table with menu lines, runs the first line for manual input; without such a
                 // line nothing happens.
                 if (OnDblClkAction ())
                     return;
                 if (!IsStateTable ())
                     return OnMenuCommand (Edit);
                 for (std::size_t i = 0; i < definition_.menu->size (); ++i)
                     if ((*definition_.menu)[i].flags & MenuLine::ManualInput)
                         return RunMenuLine (i);
             });
    SetView (*list_, {&up_, &down_});
}

CmScriptTableInputCtrl::~CmScriptTableInputCtrl ()
{
    // Must come while the list still has its header, from which widths and sorting are read.
    SaveColumns ();
    list_->removeEventFilter (this); // it still sends events while it goes
    list_->viewport ()->removeEventFilter (this);
}

int CmScriptTableInputCtrl::SetControlIds (int id)
{
    // A 0 from the base is passed on and the arrow buttons get no ids. Otherwise they take the
    // next two: from 105 they get 105 and 106, and 107 is given back as the next free one.
    const int next = CmActionPane::SetControlIds (id);
    if (next == 0)
        return 0;
    platform::setControlId (up_, next);
    platform::setControlId (down_, next + 1);
    return next + 2;
}

// --- rows and cells

int CmScriptTableInputCtrl::MenuColumn () const
{
    // A column outside the table falls back to the first. In a table without columns that one does
    // not exist either, so callers test columnCount_ before they use the result on a row.
    return IsColumn (definition_.menuColumn) ? definition_.menuColumn : 0;
}

CmScriptTableInputCtrl::Row* CmScriptTableInputCtrl::SelectedRow () const
{
    // The current item need not be selected: SetTable makes the ticked row current without
    // selecting it, and FindText clears only the selection. Such a row does not count here.
    UiTreeItem* const item = list_->current ();
    return item && item->isSelected () ? static_cast<Row*> (item) : nullptr;
}

void CmScriptTableInputCtrl::Select (Row& row)
{
    list_->setCurrentItem (&row);
    // SelectedRow wants both, current and selected. Where only one row can be ticked, a change of
    // the selection also ticks the row, by way of itemSelectionChanged.
    row.setSelected (true);
    list_->scrollToItem (&row);
}

CmScriptTableInputCtrl::Row& CmScriptTableInputCtrl::InsertRow (int place)
{
    auto row = std::make_unique<Row> (*this);
    // Cells must be STRINGs, never void, since drawing, sorting and GetTable read them as texts
    // without asking.
    std::ranges::fill (row->cells, CwSValue::String (""));
    if (HasMarks ())
        list_->setChecked (*row, false);
    return static_cast<Row&> (*list_->insert (nullptr, std::move (row), place));
}

// With columns 0 and 2 shown, column 2 is at position 1 and column 1 gives -1.
int CmScriptTableInputCtrl::PositionOf (int column) const
{
    const auto found = std::ranges::find (shown_, column);
    return found == shown_.end () ? -1 : static_cast<int> (found - shown_.begin ());
}

// Since the text is looked up at each drawing, a change of shown_ or of a cell needs no copying of
// texts, but does need a redraw.
QVariant CmScriptTableInputCtrl::Row::data (int position, int role) const
{
    return role == Qt::DisplayRole && position < std::ssize (table.shown_)
               ? platform::toQt (table.ShownText (*this, table.shown_[position]))
               : UiMarkedItem::data (position, role);
}

void CmScriptTableInputCtrl::SetCell (Row& row, int column, std::string_view internal)
{
    row.cells[column].SetString (internal);
    // The item keeps no text of its own, so the view learns of the new value only by this.
    row.Redraw ();
}

// The key counts columns from 1: "N" in column 1 is looked up as "2:N". A value without an entry
// is shown as it is. The result is only a view, so it must not be kept beyond a change of the
// cell.
std::string_view CmScriptTableInputCtrl::ShownText (const Row& row, int column) const
{
    const std::string_view internal = row.cells[column].GetString ();
    const std::string* const shown =
        definition_.display.Count () == 0
            ? nullptr
            : definition_.display.Find (std::to_string (column + 1) + ":" + std::string (internal));
    return shown ? *shown : internal;
}

void CmScriptTableInputCtrl::Init (Setup setup, const CwSTable& table, const Content& content)
{
    // Has to come before the new setup arrives, or the widths of the old table would be stored
    // under the key of the new one.
    SaveColumns ();
    setup_ = std::move (setup);
    if (setup_.prefix.empty ())
        setup_.prefix = "Col";
    shown_.clear (); // nothing to be saved under the new key
    SetTable (table, content);
}

void CmScriptTableInputCtrl::SetTable (const CwSTable& table, const Content& content)
{
    const CuMsgSuppress quiet;
    // Clearing the list and setting new columns would lose the widths and the sorting that the
    // user has chosen.
    SaveColumns ();
    isFilling_ = true;
    list_->setUpdatesEnabled (false);
    // The old rows have as many cells as the old table had columns. They must be gone before
    // columnCount_ and shown_ change, or drawing could reach past their cells.
    list_->clear ();
    // Kept as the form from which GetTable builds its result, so that types and titles come back
    // as they were.
    template_.Create<CwSTable> (table.GetValueType ()).CopyFrom (table, CwSCopyFor::ThisThread, false);
    columnCount_ = static_cast<int> (table.GetColumnCount ());
    if (content.defaults)
        defaults_ = *content.defaults;
    // Given from 1, kept from 0: columns 1 and 3 become 0 and 2. The column of the ticks is added
    // because the box of the row shows it already. Without a new list, hidden_ stays as it was.
    if (content.hiddenColumns)
    {
        hidden_ = *content.hiddenColumns;
        for (int& column : hidden_)
            --column;
        if (HasMarks ())
            hidden_.push_back (definition_.checkColumn);
    }

    shown_.clear ();
    types_.clear ();
    std::vector<std::string> titles;
    for (int column = 0; column < columnCount_; ++column)
    {
        const std::int64_t type = table.GetColumnType (column).value_or (0);
        // Entered before hidden columns are passed over, since types_ is indexed by the column of
        // the table and not by its position on the screen. An unknown type counts as text.
        types_.push_back (type > 0 && IsTypeCodeOrVoid (type) ? CwSType (type) : CwSType::String);
        if (std::ranges::count (hidden_, column))
            continue;
        shown_.push_back (column);
        titles.push_back (table.GetColumnTitle (column).value_or (""));
    }
    list_->setColumns (titles);
    list_->setHeaderClickable (Has (Sortable));
    // A width to start with; LoadColumns comes later and may replace it with the stored one.
    for (int position = 0; position < std::ssize (shown_); ++position)
        list_->header ()->resizeSection (position, 100);
    list_->setCheckable (HasMarks ());
    if (HasSingleMark ())
    {
        list_->marks = {QIcon (), platform::iconOf (2355), platform::iconOf (2356)};
        list_->markClicked = [this] (UiTreeItem&) // which has chosen the row, unless that was selected before
        {
            // A click on a row that is selected already changes no selection, so it has to be
            // handled here. In the other case the row is ticked by now, and Choose returns without
            // a second notice to the owner.
            if (Row* const row = SelectedRow ())
                Choose (*row);
        };
    }
    else if (HasMarks ())
        list_->checkChanged = [this] (UiTreeItem&) { OnContentChanged (); };

    bool hasMark = false;
    // The flag is used as a number: true begins with row 1, false with row 0.
    for (std::int64_t i = content.skipsFirstRow; i < table.GetRowCount (); ++i)
    {
        // Complete before it goes into the list: each change of a row that is shown costs.
        auto row = std::make_unique<Row> (*this);
        std::ranges::copy (table.Row (i), row->cells.begin ());
        // A value that cannot become a text is left empty, so that the row stays and all its cells
        // are STRINGs.
        for (CwSValue& cell : row->cells)
            if (!CwSValue::ConvertToType (0, cell, CwSType::String))
                cell.SetString ("");
        if (HasMarks ())
        {
            const bool isOn =
                IsColumn (definition_.checkColumn) && row->cells[definition_.checkColumn].GetString () == "1";
            // With a single mark the first "1" wins. For "0", "1", "1" the second row is ticked,
            // as hasMark is still false there; the third is not.
            list_->setChecked (*row, isOn && !(hasMark && HasSingleMark ()));
            hasMark |= isOn;
        }
        list_->insert (nullptr, std::move (row));
    }
    // Needs all rows in the list, and the columns set, as the stored position is checked against
    // shown_.
    SortByColumn (LoadColumns (), false);
    for (int i = 0; HasSingleMark () && i < list_->count (); ++i)
        if (list_->isChecked (RowAt (i))) // the arrow keys begin here, and choose the next one
            list_->setCurrentItem (&RowAt (i), 0, QItemSelectionModel::NoUpdate);
    list_->setUpdatesEnabled (true);
    isFilling_ = false;
    // Changes of size were ignored while isFilling_ was set, so the widths are made good here,
    // after it has been reset.
    StretchColumns ();
}

std::string CmScriptTableInputCtrl::GetTable (CwSValue& result, std::string_view message, bool withFirstRow) const
{
    const CuMsgSuppress quiet;
    const CwSTable& form = template_.Get<CwSTable> ();
    CwSTable& table = result.Create<CwSTable> (form.GetValueType ());
    table.CopyFrom (form, CwSCopyFor::ThisThread, false);
    // An empty row to stand for the one that skipsFirstRow leaves out; it is not counted below.
    if (withFirstRow)
        table.AddRow ({});

    int count = 0;
    std::vector<CwSValue> values (columnCount_);
    for (int i = 0; i < list_->count (); ++i)
    {
        const Row& row = RowAt (i);
        const bool isChecked = HasMarks () && list_->isChecked (row);
        // What counts depends on the kind: ticked rows, rows with a value in the menu column, or
        // simply all. With two of five rows ticked the count is 2, though all five go into the
        // table.
        count += HasMarks ()       ? isChecked
                 : IsStateTable () ? columnCount_ > 0 && !row.cells[MenuColumn ()].GetString ().empty ()
                                   : 1;
        for (int column = 0; column < columnCount_; ++column)
            values[column] = row.cells[column];
        // Ticking does not touch the cells, so the column still has its old text and must be set
        // from the box.
        if (IsColumn (definition_.checkColumn))
            values[definition_.checkColumn].SetString (isChecked ? "1" : "0");
        for (CwSValue& value : values) // no row is lost for a text that its table cannot hold
            if (!CwSValue::ConvertToType (ConvParseText, value, table.GetElementType ()))
                value = CwSValue::Default (table.GetElementType ());
        table.AddRow (values);
    }

    // A negative limit means none. Both limits belong to what was allowed: a minimum of 2 accepts
    // 2, a maximum of 3 accepts 3.
    const bool isTooFew = setup_.minimum >= 0 && count < setup_.minimum;
    if (!isTooFew && (setup_.maximum < 0 || count <= setup_.maximum))
        return {};
    if (!message.empty ())
        return std::string (message);
    const int limit = isTooFew ? setup_.minimum : setup_.maximum;
    static const CuText texts[2][2][2] = {
        {{{"Bitte geben Sie mindestens [*] Werte ein.", "Please enter at least [*] values."},
          {"Bitte geben Sie mindestens einen Wert ein.", "Please enter at least one value."}},
         {{"Bitte wählen Sie mindestens [*] Einträge aus der Liste aus.",
           "Please select at least [*] entries from the list."},
          {"Bitte wählen Sie mindestens einen Eintrag aus der Liste aus.",
           "Please select at least one entry from the list."}}},
        {{{"Bitte geben Sie nicht mehr als [*] Werte ein.", "Please enter not more than [*] values."},
          {"Bitte geben Sie nicht mehr als einen Wert ein.", "Please enter not more than one value."}},
         {{"Bitte wählen Sie nicht mehr als [*] Einträge aus der Liste aus.",
           "Please select not more than [*] entries from the list."},
          {"Bitte wählen Sie nicht mehr als einen Eintrag aus der Liste aus.",
           "Please select not more than one entry from the list."}}}};
    // The indices are: too many, with ticks, limit of one. A minimum of 1 in a table without ticks
    // and rows gives texts[0][0][1], "at least one value"; a maximum of 3 with four ticks gives
    // texts[1][1][0].
    return CuFormat (texts[!isTooFew][HasMarks ()][limit == 1], limit);
}

// --- marks

void CmScriptTableInputCtrl::SetCheck (Row& row, bool on)
{
    // Ticking one row takes the tick from all others first. The owner is not told; that is left to
    // the callers.
    if (on && HasSingleMark ())
        for (int i = 0; i < list_->count (); ++i)
            list_->setChecked (RowAt (i), false);
    list_->setChecked (row, on);
}

// Of rows of which only one can be ticked.
void CmScriptTableInputCtrl::Choose (Row& row)
{
    // Several events can lead here for one click; only the first may tell the owner of a change.
    if (list_->isChecked (row))
        return;
    SetCheck (row, true);
    OnContentChanged ();
}

void CmScriptTableInputCtrl::SetAllChecks (bool on)
{
    bool hasChanged = false;
    for (int i = 0; i < list_->count (); ++i)
        if (list_->isChecked (RowAt (i)) != on)
        {
            list_->setChecked (RowAt (i), on);
            hasChanged = true;
        }
    // One notice for all rows together, and none where each was as wanted already.
    if (hasChanged)
        OnContentChanged ();
}

void CmScriptTableInputCtrl::FindMarked (bool forward)
{
    const int count = list_->count ();
    if (!HasMarks () || count == 0)
        return;
    const Row* const selected = SelectedRow ();
    const int start = selected ? list_->indexOf (selected) : forward ? 0 : count - 1;
    // Goes round the list and leaves out the row it starts from. With five rows and row 3
    // selected, forward tries 4, 0, 1, 2 and backward 2, 1, 0, 4. Adding count - step instead of
    // subtracting step keeps the remainder from becoming negative.
    for (int step = 1; step < count; ++step)
        if (Row& row = RowAt ((start + (forward ? step : count - step)) % count); list_->isChecked (row))
            return Select (row);
}

// --- order

void CmScriptTableInputCtrl::SortByColumn (int position, bool isClick)
{
    if (!Has (Sortable) || shown_.empty ())
        return;
    // Position and column differ as soon as a column is hidden: with columns 0 and 2 shown,
    // position 1 sorts by column 2.
    const int column = shown_[CuStuff::ListViewSetSortColumn (*list_, position, isClick)];
    const CuMsgSuppress quiet;
    struct Key
    {
        CwSValue value;
        UiTreeItem* row;
    };
    std::vector<Key> keys;
    for (int i = 0; i < list_->count (); ++i)
    {
        Row& row = RowAt (i);
        // Rows are sorted by what the user sees, not by the values behind it.
        const CwSValue shown =
            definition_.display.Count () == 0 ? row.cells[column] : CwSValue::String (ShownText (row, column));
        CwSValue value = shown;
        // In a column of numbers 9 thus comes before 10, which as texts would be the other way
        // round. A text that cannot be read as the type is compared as it stands.
        if (!CwSValue::ConvertToType (ConvParseText, value, types_[column]))
            value = shown;
        keys.push_back ({std::move (value), &row});
    }
    // The direction is part of the comparison, and the result is not turned round afterwards, so
    // equal rows can keep their order in both directions.
    CuStableSort (keys.begin (), keys.end (),
                  [this] (const Key& a, const Key& b)
                  { return CuIsCellBefore (a.value, b.value, list_->isDescending ()); });
    std::vector<UiTreeItem*> rows;
    std::ranges::transform (keys, std::back_inserter (rows), &Key::row);
    list_->setChildOrder (nullptr, rows);
}

void CmScriptTableInputCtrl::MoveRow (int step)
{
    Row* const row = SelectedRow ();
    // The keys come here without asking whether moving is allowed, so it is checked here and not
    // only in the menu.
    if (!Has (MoveButtons) || !row)
        return;
    if (list_->moveRow (*row, step))
        Select (*row);
    OnContentChanged ();
}

void CmScriptTableInputCtrl::Remove ()
{
    Row* const row = SelectedRow ();
    // The Delete key calls this in any table, but rows go only where the user may also add them:
    // with a form and without menu lines.
    if (!rowDialog_ || IsStateTable () || !row)
        return;
    CuStuff::TreeDeleteItem (*list_, *row);
    OnContentChanged ();
}

void CmScriptTableInputCtrl::DeleteAll ()
{
    // Empties what the user can enter: without a form the ticks, with one the rows, and in a table
    // with menu lines only the menu column, as its rows are given.
    if (!rowDialog_)
        return SetAllChecks (false);
    list_->setUpdatesEnabled (false);
    if (!IsStateTable ())
        list_->clear ();
    else if (columnCount_ > 0)
        for (int i = 0; i < list_->count (); ++i)
            SetCell (RowAt (i), MenuColumn (), "");
    list_->setUpdatesEnabled (true);
    OnContentChanged ();
}

void CmScriptTableInputCtrl::FindText (unsigned flags, std::string_view text, std::span<const int> columns,
                                       int startRow, std::span<const CuFindCriterion> criteria)
{
    const Row* const selected = SelectedRow ();
    // Takes the selected row as a place to go on from, so it must be made before the selection is
    // cleared. If nothing is found, no row is selected afterwards.
    CuFindCursor at (list_->count (), startRow, selected ? list_->indexOf (selected) : -1, flags);
    list_->clearSelection ();
    const auto matches = [&] (const Row& row)
    {
        // Compares the texts on the screen. A hidden column never matches, even if the caller
        // names it, because the user could not see why the row was chosen.
        return CuIsFound (text, columns.empty () ? std::span<const int> (shown_) : columns, criteria,
                          [&] (int column, std::string_view part) {
                              return PositionOf (column) >= 0 &&
                                     CuStrIStr (ShownText (row, column), part) != std::string_view::npos;
                          });
    };
    for (; !at.IsDone (); at.Next ())
        if (at.Tests () && matches (RowAt (at.Position ())))
            return Select (RowAt (at.Position ()));
}

// --- columns

void CmScriptTableInputCtrl::SaveColumns () const
{
    const CuMsgSuppress quiet;
    if (setup_.key.empty () || shown_.empty ())
        return;
    CuStuff::ListViewSaveColumns (*list_, setup_.key);
    // What is stored is the position on the screen, not the column of the table. A list that is
    // not sorted leaves the stored value alone.
    if (list_->sortColumn () >= 0)
        CwReg::SetUInt32 (setup_.key, "SortCol", list_->sortColumn ());
}

// Gives the one by which the list was sorted.
int CmScriptTableInputCtrl::LoadColumns ()
{
    if (setup_.key.empty ())
        return list_->sortColumn ();
    CuStuff::ListViewLoadColumns (*list_, setup_.key);
    // The table may have fewer columns than when this was stored: position 4 is ignored if only
    // three are shown.
    if (const auto column = CwReg::GetUInt32 (setup_.key, "SortCol"); column && *column < shown_.size ())
        return static_cast<int> (*column);
    return list_->sortColumn ();
}

void CmScriptTableInputCtrl::StretchColumns ()
{
    // Hidden columns drop out: if 0 and 2 are to be sized and 1 and 2 are shown, only position 1
    // is passed on.
    std::vector<int> positions;
    for (const int column : definition_.sizedColumns)
        if (const int position = PositionOf (column); position >= 0)
            positions.push_back (position);
    CuStuff::StretchColumns (*list_, positions);
}

// --- the menu and the keys

bool CmScriptTableInputCtrl::HasMenu () const
{
    // The same conditions under which AddInputCommands adds something; a new group there needs its
    // condition here, or the button stays away.
    return rowDialog_ || HasMarks () || Has (MoveButtons);
}

void CmScriptTableInputCtrl::FillMenu (UiMenu& menu)
{
    if (IsStateTable ())
        AddMenuLines (menu);
    else
        AddInputCommands (menu);
}

void CmScriptTableInputCtrl::AddInputCommands (UiMenu& menu) const
{
    const Row* const row = SelectedRow ();
    // The -1 switches off moving up by itself. Moving down must ask for the row as well, since -1
    // + 1 is less than the count of a list with rows.
    const int place = row ? list_->indexOf (row) : -1;
    const auto add = [&] (Command command, const CuText& text, bool isEnabled = true)
    { menu.add (command, CuPickText (text))->setEnabled (isEnabled); };
    if (rowDialog_)
    {
        add (Add, {"&Hinzufügen...", "&Add..."});
        add (Edit, {"&Bearbeiten...", "&Edit..."}, row);
        add (RemoveRow, {"Zeile &entfernen\tEntf", "&Remove Row\tDel"}, row);
        menu.addLine ();
        add (DeleteRows, {"Alle &löschen", "De&lete all"}, list_->count () > 0);
        menu.addLine ();
    }
    if (HasMarks ())
    {
        if (!HasSingleMark ())
            add (SelectAll, {"&Alle auswählen", "&Select all"});
        add (DeselectAll, {"Alle ab&wählen", "&Deselect all"});
        menu.addLine ();
    }
    if (Has (MoveButtons))
    {
        add (MoveUp, {"Nach &oben\tStrg+Pfeil oben", "Move &upwards\tControl+Cursor up"}, place > 0);
        add (MoveDown, {"Nach &unten\tStrg+Pfeil unten", "Move d&ownwards\tControl+Cursor down"},
             row && place + 1 < list_->count ());
        menu.addLine ();
    }
    if (HasMarks () && !HasSingleMark ())
    {
        add (PreviousMarked, {"&Vorige markierte Zeile\tAlt+Pfeil oben", "&Previous marked line\tAlt+Cursor up"});
        add (NextMarked, {"&Nächste markierte Zeile\tAlt+Pfeil unten", "&Next marked line\tAlt+Cursor down"});
    }
}

void CmScriptTableInputCtrl::AddMenuLines (UiMenu& menu) const
{
    const Row* const row = SelectedRow ();
    QAction *current = nullptr, *manual = nullptr;
    // Separators use up a number too, so that command - FirstMenuLine is the index in the menu.
    // With FirstMenuLine at 11, the line behind a separator in second place gets 13, and 13 - 11
    // is 2.
    for (int command = FirstMenuLine; const MenuLine& line : *definition_.menu)
    {
        if (line.display.empty ())
            menu.addLine ();
        else
        {
            QAction* const item = menu.add (command, line.display);
            // Lines that clear or set all can do without a selected row; the others need one to
            // work on.
            item->setEnabled (row || line.flags & (MenuLine::Clear | MenuLine::SetAll));
            // The first plain line with the value of the cell gets the tick. If there is none, the
            // value counts as entered by hand, and the first line for manual input gets it.
            if (row && !current && line.flags == 0 && columnCount_ > 0 &&
                CuStrIEqual (line.internal, row->cells[MenuColumn ()].GetString ()))
                current = item;
            if (row && !manual && line.flags & MenuLine::ManualInput)
                manual = item;
        }
        ++command;
    }
    if (QAction* const checked = current ? current : manual)
    {
        checked->setCheckable (true);
        checked->setChecked (true);
    }
}

void CmScriptTableInputCtrl::OnMenuCommand (int command)
{
    switch (command)
    {
    case Add: return AddRows ();
    case Edit: return EditRow ();
    case RemoveRow: return Remove ();
    case DeleteRows: return DeleteAll ();
    case SelectAll:
    case DeselectAll: return SetAllChecks (command == SelectAll);
    case MoveUp:
    case MoveDown: return MoveRow (command == MoveUp ? -1 : 1);
    case PreviousMarked:
    case NextMarked: return FindMarked (command == NextMarked);
    default: return RunMenuLine (command - FirstMenuLine);
    }
}

bool CmScriptTableInputCtrl::keyBefore (QWidget* control, const QKeyEvent& key)
{
    if (control != list_.get ())
        return false;
    // Arrow keys of the number pad, and on macOS all arrow keys, come with the keypad modifier,
    // which would spoil the comparisons below.
    const Qt::KeyboardModifiers held = key.modifiers () & ~Qt::KeypadModifier;
    const bool isUp = key.key () == Qt::Key_Up, isArrow = isUp || key.key () == Qt::Key_Down;
    if (isArrow && held == Qt::ControlModifier)
        MoveRow (isUp ? -1 : 1);
    else if (isArrow && held == Qt::AltModifier)
        FindMarked (!isUp);
    else if (key.key () == Qt::Key_Delete && !held)
        Remove ();
    else if (Row* const row = SelectedRow (); row && key.key () == Qt::Key_Space && !held && HasSingleMark ())
    {
        // Choose can only tick, so this is how the keyboard takes the single tick away again.
        SetCheck (*row, !list_->isChecked (*row));
        OnContentChanged ();
    }
    else
        return false;
    return true;
}

bool CmScriptTableInputCtrl::eventFilter (QObject* object, QEvent* event)
{
    if (object == list_.get () && event->type () == QEvent::FocusIn)
        OnFocusPart0 ();
    if (object == list_->viewport () && event->type () == QEvent::Resize && !isFilling_)
        StretchColumns ();
    return CmActionPane::eventFilter (object, event);
}

int CmScriptTableInputCtrl::WidthBelowButton () const
{
    return Has (MoveButtons) ? up_.sizeHint ().width () : 0;
}

void CmScriptTableInputCtrl::LayOutBelowButton (QPoint place)
{
    // Comes first because the place of the lower button is reckoned from the height set here: at
    // 30 with a height of 20, the lower one begins at 52.
    up_.setGeometry ({place, up_.sizeHint ()});
    down_.setGeometry ({place + QPoint (0, up_.height () + gapOfMoveButtons), down_.sizeHint ()});
}

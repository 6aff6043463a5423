// The list beside the tree: what the user has chosen, with a number and a text for each if the script asks for them.
#include "ui/trees/CmScriptTreeCtrl.h"

#include "base/CuFail.h"
#include "base/CuFormat.h"
#include "base/CuInteger.h"
#include "base/CuListText.h"
#include "platform/ui/UiDialog.h"
#include "platform/ui/UiMenu.h"
#include "platform/ui/icons.h"
#include "platform/ui/text.h"
#include "platform/ui/windows.h"
#include "report/CuMsgSink.h"
#include "script/value/CwSList.h"
#include "settings/CwCfgFile.h"
#include "ui/fields/CuComboList.h"
#include "ui/messages/CwMsgBox.h"
#include "ui/state/CuTreeView.h"
#include "ui/windows/CuDataDialog.h"

#include <QHeaderView>
#include <QKeyEvent>

#include <algorithm>
#include <unordered_map>

namespace
{
constexpr int countWidth = 84, objectWidth = 160, columnWidth = 100, dialogWidth = 640;

unsigned countFrom (std::string_view text)
{
    return static_cast<unsigned> (std::clamp<std::int64_t> (CuStrToSInt64 (text), 1, UINT32_MAX));
}
}

void CmScriptTreeCtrl::MakeList ()
{
    struct Tool
    {
        int icon;
        Command command;
        CuText name;
    };
    const Tool tools[] = {
        {2334, SelectThis, {"Objekt auswählen", "Select object"}},
        {2333, RemoveRow, {"Aus der Liste entfernen (Entf)", "Remove from the list (Del)"}},
        {2335, MoveUp, {"Nach oben (Strg+Pfeil oben)", "Move upwards (Control+Cursor up)"}},
        {2332, MoveDown, {"Nach unten (Strg+Pfeil unten)", "Move downwards (Control+Cursor down)"}}};
    QWidget* before = &description_;
    for (const Tool& tool : tools)
    {
        CmIconButton& button =
            *buttons_.emplace_back (std::make_unique<CmIconButton> (this, platform::iconOf (tool.icon)));
        button.setAccessibleName (platform::toQt (CuPickText (tool.name)));
        button.setToolTip (button.accessibleName ());
        connect (&button, &QAbstractButton::clicked, this,
                 [this, command = tool.command]
                 {
                     RunCommand (command);
                     if (command == SelectThis && list_->count () > 0)
                         list_->setFocus ();
                 });
        setTabOrder (before, &button);
        before = &button;
    }

    list_ = std::make_unique<UiReportList> (this);
    list_->setAccessibleName (platform::toQt (CuPickText ({"Ausgewählte Objekte", "Selected objects"})));
    list_->headerClicked = [this] (int position) { SortList (position, true); };
    connect (list_.get (), &QTreeWidget::itemDoubleClicked, this, [this] { EditRow (); });
    setTabOrder (before, list_.get ());
}

void CmScriptTreeCtrl::SetColumns ()
{
    columns_ = {ColObj, ColCat, ColDesc};
    if (Has (WithText))
        columns_.insert (columns_.begin () + 1, ColText);
    if (Has (WithCount))
        columns_.insert (columns_.begin (), ColCount);
    std::vector<std::string> titles;
    for (const Text column : columns_)
        titles.push_back (GetText (column));
    list_->setColumns (titles);
    list_->setHeaderClickable (!Has (SortByHand));
    for (int position = 0; const Text column : columns_)
        list_->header ()->resizeSection (position++, column == ColCount ? countWidth
                                                     : column == ColObj ? objectWidth
                                                                        : columnWidth);
    list_->setSortMark (-1, false);
    for (const int button : {2, 3})
        buttons_[button]->setVisible (Has (SortByHand));
}

CmScriptTreeCtrl::Row* CmScriptTreeCtrl::SelectedRow () const
{
    UiTreeItem* const item = list_->current ();
    return item && item->isSelected () ? static_cast<Row*> (item) : nullptr;
}

void CmScriptTreeCtrl::Select (Row& row)
{
    list_->setCurrentItem (&row);
    list_->scrollToItem (&row);
}

// ---- Adding

CmScriptTreeCtrl::Row& CmScriptTreeCtrl::AddRow (const Object& object, Properties properties, Row* row)
{
    auto added = row ? nullptr : std::make_unique<Row> ();
    if (!row)
        row = added.get ();
    row->object = &object;
    row->properties = std::move (properties);
    for (int position = 0; const Text column : columns_)
        row->setText (position++, column == ColCount  ? std::to_string (row->properties.count)
                                  : column == ColObj  ? object.name
                                  : column == ColText ? row->properties.text
                                  : column == ColCat  ? object.category
                                                      : object.description);
    if (added)
        list_->insert (nullptr, std::move (added));
    return *row;
}

// The properties are asked for once, and are those of all the objects.
void CmScriptTreeCtrl::AddToList (const std::vector<Object*>& objects)
{
    if (objects.empty ())
        return;
    const auto findRows = [this]
    {
        std::unordered_map<const Object*, Row*> rows;
        for (int i = list_->count () - 1; i >= 0; --i)
            rows[RowAt (i).object] = &RowAt (i); // the first one counts
        return rows;
    };
    auto rows = findRows ();
    const Row* const first = rows[objects[0]];
    Properties properties = first ? first->properties : Properties ();
    if (Has (WithCount | WithText))
    {
        if (!AskProperties (objects[0]->name, properties))
            return;
        rows = findRows (); // a timer's handler may have filled the list anew
    }
    for (const Object* const object : objects)
    {
        Row* const old = Has (AllowCopies) ? nullptr : rows[object];
        Properties own = old ? old->properties : Properties (); // the script may have given some that have no column
        if (Has (WithCount))
            own.count = properties.count;
        if (Has (WithText))
            own.text = properties.text;
        Row& row = AddRow (*object, std::move (own), old);
        if (object == objects[0])
            Select (row);
    }
    SortList (list_->sortColumn (), false);
    list_->scrollToItem (list_->current ());
    OnContentChanged ();
}

// Each object takes the first value for it, or all where copies are allowed.
void CmScriptTreeCtrl::SetRows (const CwSList* values)
{
    list_->clear ();
    if (!values)
        return;
    std::unordered_map<std::int64_t, const Object*> objects;
    for (const Object* const object : ObjectsBelow (nullptr))
        objects[object->number] = object;
    for (const CwSValue& value : values->Values ())
    {
        CwSValue text = value;
        if (!CwSValue::ConvertToType (0, text, CwSType::String))
            continue;
        const std::vector<std::string> parts = CuSplitEscaped (text.GetString (), '|', '\\', true);
        if (parts.size () != 3)
            continue;
        const auto object = objects.find (CuStrToSInt64 (parts[1]));
        if (object == objects.end ())
            continue;
        AddRow (*object->second, {countFrom (parts[0]), parts[2]});
        if (!Has (AllowCopies))
            objects.erase (object);
    }
    SortList (list_->sortColumn (), false);
    if (list_->count () > 0)
        Select (RowAt (0));
}

// ---- Properties

// A form with one or two fields. False where the user has not confirmed it.
bool CmScriptTreeCtrl::AskProperties (std::string_view name, Properties& properties)
{
    constexpr char section[] = "Input";
    CwCfgFile form;
    CuDataVarList values;
    form.SetValue (section, "Title", CuPickText ({"Eigenschaften bearbeiten", "Edit Properties"}));
    const auto add = [&] (const char* field, Text label, Text header, const std::string& value,
                          std::initializer_list<std::pair<const char*, std::string_view>> entries)
    {
        const std::string data = std::string ("Data|") + field;
        form.AddListItem (section, -1, field);
        form.SetValue (data, "Title", GetText (label));
        form.SetValue (data, "Description", CuFormat (GetText (header), name));
        form.SetValue (data, "Config", field);
        for (const auto& [entry, text] : entries)
            form.SetValue (data, entry, text);
        values.Set (field, {value});
    };
    if (Has (WithCount))
        add ("Count", CountLabel, CountHeader, std::to_string (properties.count), {{"Type", "Number"}, {"Min", "1"}});
    const char* const required = Has (TextRequired) ? "y" : "n";
    if (Has (WithText) && textPresets_.empty ())
        add ("Text", TextLabel, TextHeader, properties.text, {{"Type", "Text"}, {"Required", required}});
    else if (Has (WithText))
        add ("Text", TextLabel, TextHeader, properties.text,
             {{"Type", "Combo"}, {"Required", required}, {"Display", textPresets_}, {"Values", textPresets_}});

    CuDataRequest request {.options = CuDataRequest::NoDefaults | CuDataRequest::NoClear | CuDataRequest::FixedSize,
                           .owner = this,
                           .values = values,
                           .definition = &form,
                           .section = section,
                           .width = dialogWidth};
    const CuDataAnswer answer = CuDataDialog::Run (request);
    if (answer.hasFailed || answer.code == UiDialog::Abort)
    {
        CuThreadContext::Get ().message.Assign (
            CuPickText ({"Bei der Abfrage der Eigenschaften des Objektes ist ein Fehler aufgetreten.",
                         "An error occurred while trying to request the object's properties."}));
        CuMsgSink::Report (platform::idOf (this), CuMsgKind::Error, 0, 0);
        return false;
    }
    if (answer.code != UiDialog::Ok)
        return false;
    const auto entered = [&values] (const char* field) { return values.Get (field).value_or (CwDataVar ()).value; };
    if (Has (WithCount))
        properties.count = countFrom (entered ("Count"));
    if (Has (WithText))
        properties.text = entered ("Text");
    return true;
}

void CmScriptTreeCtrl::EditRow ()
{
    const Row* const row = SelectedRow ();
    if (!row || !Has (WithCount | WithText))
        return;
    const int place = list_->indexOf (row);
    const Object& object = *row->object;
    Properties properties = row->properties;
    if (!AskProperties (object.name, properties))
        return;
    if (place >= list_->count () || RowAt (place).object != &object) // a timer's handler has filled the list anew
        return;
    AddRow (object, std::move (properties), &RowAt (place));
    SortList (list_->sortColumn (), false);
    OnContentChanged ();
}

// ---- Other commands

void CmScriptTreeCtrl::Remove ()
{
    Row* const row = SelectedRow ();
    if (!row)
    {
        CwMsgBox::Show (this, "Velantis",
                        CuPickText ({"Bitte wählen Sie einen Eintrag aus, der aus der Liste entfernt werden soll.",
                                     "Please select the line to be removed from the list."}));
        return;
    }
    CuStuff::TreeDeleteItem (*list_, *row);
    OnContentChanged ();
}

void CmScriptTreeCtrl::MoveRow (int step)
{
    Row* const row = SelectedRow ();
    if (!row || !Has (SortByHand))
        return;
    if (list_->moveRow (*row, step))
        Select (*row);
    OnContentChanged ();
}

// Rows that are equal there are told apart by their names.
void CmScriptTreeCtrl::SortList (int position, bool isClick)
{
    if (Has (SortByHand))
        return;
    const Text column = columns_[CuStuff::ListViewSetSortColumn (*list_, position, isClick)];

    const auto textOf = [column] (const Row& row) -> const std::string&
    {
        return column == ColText  ? row.properties.text
               : column == ColCat ? row.object->category
               : column == ColObj ? row.object->name
                                  : row.object->description;
    };
    const auto compare = [&] (const Row& a, const Row& b)
    {
        const int order = column == ColCount
                              ? (a.properties.count > b.properties.count) - (a.properties.count < b.properties.count)
                              : CuStrICmp (textOf (a), textOf (b));
        return order != 0 ? order : CuStrICmp (a.object->name, b.object->name);
    };
    list_->sort (
        [&] (const UiTreeItem& a, const UiTreeItem& b)
        {
            const int order = compare (static_cast<const Row&> (a), static_cast<const Row&> (b));
            return list_->isDescending () ? order > 0 : order < 0;
        });
}

void CmScriptTreeCtrl::FillListMenu (UiMenu& menu) const
{
    const Row* const row = SelectedRow ();
    const int place = row ? list_->indexOf (row) : -1;
    const auto add = [&] (Command command, const CuText& text, bool isEnabled)
    { menu.add (command, CuPickText (text))->setEnabled (isEnabled); };
    if (Has (WithCount | WithText))
        add (Edit, {"&Bearbeiten", "&Edit"}, row);
    add (RemoveRow, {"&Entfernen\tEntf", "&Remove\tDel"}, row);
    menu.addLine ();
    if (Has (SortByHand))
    {
        add (MoveUp, {"Nach &oben verschieben\tSteuerung+Pfeil oben", "Move &upwards\tControl+Cursor up"}, place > 0);
        add (MoveDown, {"Nach &unten verschieben\tSteuerung+Pfeil unten", "Move d&ownwards\tControl+Cursor down"},
             row && place + 1 < list_->count ());
        menu.addLine ();
    }
    add (DeleteAll, {"Alle &löschen", "&Delete all"}, list_->count () > 0);
}

bool CmScriptTreeCtrl::keyBefore (QWidget* control, const QKeyEvent& key)
{
    if (!HasList () || control != list_.get ())
        return false;
    const Qt::KeyboardModifiers held = key.modifiers () & ~Qt::KeypadModifier;
    const bool isUp = key.key () == Qt::Key_Up, isArrow = isUp || key.key () == Qt::Key_Down;
    if (isArrow && held == Qt::ControlModifier)
        MoveRow (isUp ? -1 : 1);
    else if (key.key () == Qt::Key_Delete && !held)
        Remove ();
    else
        return false;
    return true;
}

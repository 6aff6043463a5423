#include "ui/trees/CmScriptTreeCtrl.h"

#include "base/CuFail.h"
#include "base/CuFormat.h"
#include "base/CuInteger.h"
#include "platform/ui/UiMenu.h"
#include "platform/ui/controls.h"
#include "platform/ui/icons.h"
#include "platform/ui/screen.h"
#include "platform/ui/text.h"
#include "script/value/CwSList.h"
#include "script/value/CwSTable.h"
#include "ui/buttons/CuContextMenu.h"
#include "ui/messages/CwMsgBox.h"
#include "ui/state/CuTreeListState.h"
#include "ui/state/CuTreeView.h"
#include "ui/state/CuWindowState.h"
#include "ui/trees/CuCellText.h"
#include "ui/trees/CuTreeMarks.h"

#include <algorithm>
#include <array>
#include <unordered_set>

namespace
{
constexpr int noImage = -1, blankImage = 0, openFolder = 1, closedFolder = 2;
constexpr int gap = 5, buttonGap = 2, buttonGroupGap = 10;
}

CmScriptTreeCtrl::CmScriptTreeCtrl (QWidget* parent, Mode mode, CuNameValueList texts, std::string textPresets)
    : QWidget ((platform::startScreen (), parent)),
      texts_ (std::move (texts)),
      textPresets_ (std::move (textPresets)),
      tree_ (std::make_unique<UiTree> (this)),
      description_ (this)
{
    CuUseTreeMarks (*tree_);
    tree_->images = {QIcon (), platform::iconOf (2350), platform::iconOf (2348)};
    setFocusProxy (tree_.get ());
    tree_->expanding = [this] (UiTreeItem&, bool) { return isFilling_ || !Has (KeepOpen); };
    tree_->expanded = [] (UiTreeItem& item, bool isOpen)
    {
        if (!AsObject (&item)) // keys "open" objects too
            item.image = isOpen ? openFolder : closedFolder;
    };
    tree_->selected = [this] (UiTreeItem* item)
    {
        const Object* const object = AsObject (item);
        description_.SetText (object ? object->description : "");
    };
    tree_->markClicked = [this] (UiTreeItem& item)
    {
        tree_->setMark (item, item.mark == Checked ? Unchecked : Checked);
        OnContentChanged ();
    };
    connect (tree_.get (), &QTreeWidget::itemSelectionChanged, this,
             [this]
             {
                 if (!isFilling_ && !HasList () && !HasBoxes ())
                     OnContentChanged ();
             });
    connect (tree_.get (), &QTreeWidget::itemDoubleClicked, this,
             [this] (QTreeWidgetItem* item)
             {
                 if (!AsObject (static_cast<UiTreeItem*> (item)))
                     return;
                 if (HasList ())
                     RunCommand (SelectThis);
                 else
                     OnActivate ();
             });
    setTabOrder (tree_.get (), &description_);
    if (mode == Mode::TreeAndList)
        MakeList ();
}

CmScriptTreeCtrl::~CmScriptTreeCtrl ()
{
    isFilling_ = true;
    tree_->selected = nullptr;
    SaveState ();
}

int CmScriptTreeCtrl::SetControlIds (int id)
{
    if (id == 0)
        return 0;
    platform::setControlId (*this, id++);
    platform::setControlId (*tree_, id++);
    platform::setControlId (description_, id++);
    for (const auto& button : buttons_)
        platform::setControlId (*button, id++);
    if (HasList ())
        platform::setControlId (*list_, id++);
    return id;
}

std::string CmScriptTreeCtrl::GetText (Text number) const
{
    struct Named
    {
        const char* name;
        CuText text;
    };
    static const std::array<Named, 9> defaults {
        {{"ColCount", {"Anzahl", "Number"}},
         {"ColObj", {"Objekt", "Object"}},
         {"ColText", {"Hinweistext", "Text"}},
         {"ColCat", {"Kategorie", "Category"}},
         {"ColDesc", {"Beschreibung", "Description"}},
         {"CountLabel", {"An&zahl:", "&Number:"}},
         {"CountHeader",
          {"Bitte geben Sie hier an, wieviele Elemente von \"[*]\" übernommen werden sollen.",
           "Please specifiy the number of elements \"[*]\" you want to add."}},
         {"TextLabel", {"&Hinweistext:", "&Text:"}},
         {"TextHeader",
          {"Bitte geben Sie hier einen zusätzlichen Hinweistext für \"[*]\" an.",
           "Please enter an additional text for \"[*]\"."}}}};
    const auto& [name, text] = defaults[number];
    const std::string* const own = texts_.Find (name);
    return own && !own->empty () ? *own : std::string (CuPickText (text));
}

// ---- Filling

void CmScriptTreeCtrl::SetData (const CwSTable& catalogue, Setup setup)
{
    SaveState ();
    isFilling_ = true;
    setup_ = std::move (setup);
    tree_->setUpdatesEnabled (false);
    if (HasList ())
    {
        list_->clear ();
        SetColumns ();
    }
    tree_->clear ();
    tree_->setRootIsDecorated (!Has (KeepOpen));
    tree_->setItemsExpandable (!Has (KeepOpen));
    Insert (catalogue);
    if (Has (Sorted))
        CuStuff::TreeSort (*tree_, nullptr,
                           [] (const UiTreeItem& item) { return !dynamic_cast<const Object*> (&item); });
    const bool isRestored = CuStuff::LoadTreeAndList (setup_.key, *tree_, list_.get (), CuStuff::SelectStoredOnly);
    if (Has (SortByHand) && HasList ())
        list_->setSortMark (-1, false);
    if (Has (OpenAll | KeepOpen))
        CuStuff::TreeExpandAll (*tree_, nullptr, CuStuff::TreeAction::Expand);
    if (!isRestored)
        tree_->setFirstVisible (tree_->root ());
    tree_->setUpdatesEnabled (true);
    isFilling_ = false;
    LayOut ();
}

void CmScriptTreeCtrl::Insert (const CwSTable& catalogue)
{
    const CuMsgSuppress quiet;
    CuTreePathIndex directories (*tree_, '\\', false);
    for (std::int64_t row = 0; row < catalogue.GetRowCount (); ++row)
    {
        const std::span<const CwSValue> cells = catalogue.Row (row);
        auto object = std::make_unique<Object> ();
        object->number = static_cast<int> (row) + 1;
        object->category = CuCellText (cells[0]);
        object->name = CuCellText (cells[1]);
        object->description = CuCellText (cells[2]);
        object->image = AddSpecIconToImageList (icons_, CuCellText (cells[3]), HasBoxes () ? noImage : blankImage,
                                                {tree_->images});
        object->mark = HasBoxes () ? Unchecked : NoMark;
        object->setText (object->name);
        const bool isAtTop = object->category.find_first_not_of ('\\') == std::string::npos;
        UiTreeItem* const directory =
            isAtTop ? nullptr : directories.Insert (object->category, closedFolder, closedFolder);
        tree_->insert (directory, std::move (object));
    }
}

void CmScriptTreeCtrl::SaveState () const
{
    CuStuff::SaveTreeAndList (setup_.key, *tree_, list_.get ());
}

// ---- What is chosen

// Where a handler has chosen another item than the mouse, the latter is still the current one.
CmScriptTreeCtrl::Object* CmScriptTreeCtrl::Chosen () const
{
    const QList<QTreeWidgetItem*> chosen = tree_->selectedItems ();
    return chosen.isEmpty () ? nullptr : AsObject (static_cast<UiTreeItem*> (chosen.front ()));
}

// With those of all directories in it. None: of the whole tree.
std::vector<CmScriptTreeCtrl::Object*> CmScriptTreeCtrl::ObjectsBelow (UiTreeItem* directory) const
{
    std::vector<Object*> objects;
    for (int i = 0; i < tree_->countBelow (directory); ++i)
    {
        UiTreeItem* const item = tree_->itemBelow (directory, i);
        if (Object* const object = AsObject (item))
            objects.push_back (object);
        else
            std::ranges::copy (ObjectsBelow (item), std::back_inserter (objects));
    }
    return objects;
}

void CmScriptTreeCtrl::SetValues (const CwSList* values)
{
    const CuMsgSuppress quiet;
    isFilling_ = true;
    if (HasList ())
        SetRows (values);
    else
    {
        std::vector<std::int64_t> numbers;
        if (values)
            for (const CwSValue& value : values->Values ())
                numbers.push_back (CuStrToSInt64 (CuCellText (value)));
        const std::unordered_set<std::int64_t> wanted (numbers.begin (), numbers.end ());
        UiTreeItem* found = nullptr;
        for (Object* const object : ObjectsBelow (nullptr))
            if (HasBoxes ())
                tree_->setMark (*object, wanted.contains (object->number) ? Checked : Unchecked);
            else if (!found && !numbers.empty () && object->number == numbers[0])
                found = object;
        if (!HasBoxes ())
        {
            tree_->setCurrentItem (found);
            if (found)
                tree_->scrollToItem (found);
        }
    }
    isFilling_ = false;
}

std::string CmScriptTreeCtrl::GetResult (CwSList& result, std::string_view ownMessage) const
{
    int count = 0;
    if (HasList ())
        for (; count < list_->count (); ++count)
        {
            const Row& row = RowAt (count);
            CwSMultiSz parts;
            parts.AddString (std::to_string (row.properties.count));
            parts.AddString (std::to_string (row.object->number));
            parts.AddString (row.properties.text);
            result.AddString (parts.Format (0).value_or (""));
        }
    else if (HasBoxes ())
    {
        for (const Object* const object : ObjectsBelow (nullptr))
            if (object->mark == Checked)
            {
                result.Add (CwSValue::Integer (object->number));
                ++count;
            }
    }
    else if (const Object* const object = Chosen ())
    {
        result.Add (CwSValue::Integer (object->number));
        ++count;
    }

    const bool isSingle = !HasList () && !HasBoxes ();
    const int minimum = isSingle || setup_.minSelect <= 0 ? !Has (MayBeEmpty) : setup_.minSelect;
    if (count >= minimum)
        return {};
    if (!ownMessage.empty ())
        return std::string (ownMessage);
    if (isSingle)
        return std::string (CuPickText (
            {"Bitte wählen Sie einen der Einträge im Baum aus.", "Please select one entry from the tree."}));
    return minimum == 1 ? std::string (CuPickText ({"Bitte wählen Sie mindestens einen der Einträge im Baum aus.",
                                                    "Please select at least one entry from the tree."}))
                        : CuFormat ({"Bitte wählen Sie mindestens [*] Einträge im Baum aus.",
                                     "Please select at least [*] entries from the tree."},
                                    minimum);
}

// ---- Menu and commands

void CmScriptTreeCtrl::FillTreeMenu (UiMenu& menu) const
{
    if (!Has (KeepOpen))
    {
        menu.add (ExpandAll, CuPickText ({"Alle Verzeichnisse ö&ffnen", "&Expand all directories"}));
        menu.add (CollapseAll, CuPickText ({"Alle Verzeichnisse &schließen", "&Collapse all directories"}));
        menu.addLine ();
    }
    if (HasList ())
    {
        menu.add (SelectThis, CuPickText ({"Dieses &Objekt auswählen", "Select this &object"}))
            ->setEnabled (Chosen () != nullptr);
        menu.addLine ();
    }
    if (!HasList () && !HasBoxes ())
        return;
    menu.add (SelectAll, CuPickText ({"Alle &auswählen", "&Select all"}));
    if (HasBoxes ())
        menu.add (DeselectAll, CuPickText ({"Alle ab&wählen", "&Deselect all"}));
    menu.addLine ();
    menu.add (SelectInDirectory, CuPickText ({"Alle im &Verzeichnis auswählen", "Select &all in directory"}));
    if (HasBoxes ())
        menu.add (DeselectInDirectory, CuPickText ({"Alle &im Verzeichnis abwählen", "Deselect all &in directory"}));
}

void CmScriptTreeCtrl::Choose (const std::vector<Object*>& objects, bool on)
{
    if (HasList ())
        return AddToList (objects);
    bool hasChanged = false;
    for (Object* const object : objects)
        if ((object->mark == Checked) != on)
        {
            tree_->setMark (*object, on ? Checked : Unchecked);
            hasChanged = true;
        }
    if (hasChanged)
        OnContentChanged ();
}

void CmScriptTreeCtrl::RunCommand (int command)
{
    switch (command)
    {
    case ExpandAll:
    case CollapseAll:
        return CuStuff::TreeExpandAll (
            *tree_, nullptr, command == ExpandAll ? CuStuff::TreeAction::Expand : CuStuff::TreeAction::Collapse);
    case SelectThis:
        if (Object* const object = Chosen ())
            return AddToList ({object});
        CwMsgBox::Show (
            this, "Velantis",
            CuPickText ({"Bitte wählen Sie im Baum das Objekt aus, das in die Liste übernommen werden soll.",
                         "Please select the node from the tree which you want to add to the list."}));
        return;
    case SelectAll:
    case DeselectAll: return Choose (ObjectsBelow (nullptr), command == SelectAll);
    case SelectInDirectory:
    case DeselectInDirectory:
        if (UiTreeItem* const item = tree_->current ())
            Choose (ObjectsBelow (AsObject (item) ? item->parentItem () : item), command == SelectInDirectory);
        return;
    case Edit: return EditRow ();
    case RemoveRow: return Remove ();
    case MoveUp:
    case MoveDown: return MoveRow (command == MoveUp ? -1 : 1);
    case DeleteAll: list_->clear (); return OnContentChanged ();
    default: return;
    }
}

void CmScriptTreeCtrl::contextMenuEvent (QContextMenuEvent* event)
{
    CuStuff::ShowContextMenu (
        *this, *event, {tree_.get (), list_.get ()},
        [this] (const UiTree& view, UiMenu& menu)
        {
            if (&view == tree_.get ())
                FillTreeMenu (menu);
            else
                FillListMenu (menu);
        },
        [this] (int command) { RunCommand (command); });
}

// ---- Places

void CmScriptTreeCtrl::LayOut ()
{
    const int button = buttons_.empty () ? 0 : buttons_[0]->sizeHint ().width ();
    int treeWidth = width ();
    if (HasList ())
    {
        const int share = setup_.treeWidth > 0 && setup_.treeWidth < 100 ? setup_.treeWidth : 50;
        treeWidth = (width () - button - 2 * gap) * share / 100;
        list_->setGeometry (treeWidth + button + 2 * gap, 0, width () - treeWidth - button - 2 * gap, height ());
    }
    description_.PlaceBelow (*tree_, {0, 0, treeWidth, height ()}, setup_.descriptionLines);
    for (int i = 0, top = 0; const auto& each : buttons_)
    {
        each->setGeometry (treeWidth + gap, top, button, button);
        top += button + (i++ == 1 ? buttonGroupGap : buttonGap);
    }
}

void CmScriptTreeCtrl::resizeEvent (QResizeEvent* event)
{
    QWidget::resizeEvent (event);
    LayOut ();
}

void CmScriptTreeCtrl::changeEvent (QEvent* event)
{
    QWidget::changeEvent (event);
    if (event->type () == QEvent::FontChange)
        LayOut ();
}

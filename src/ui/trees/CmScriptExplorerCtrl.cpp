/*
 * Shows a tree of nodes as a directory tree and, where columns are given, a list beside it with
 * the entries of the selected directory. Fill turns the script tree into nodes owned by their
 * parents; tree items and list rows are views of these nodes and point back to them. A change of
 * selection in the tree leads to ShowDirectory, which rebuilds the rows, while marks, descriptions
 * and the last selection stay with the nodes. Columns must be read before nodes, and nodes before
 * items. While isFilling_ is set, selection signals do not refill the list.
 */
#include "ui/trees/CmScriptExplorerCtrl.h"

#include "base/CuFail.h"
#include "base/CuFindCursor.h"
#include "base/CuFormat.h"
#include "base/CuInteger.h"
#include "base/CuSort.h"
#include "base/CuStr.h"
#include "platform/ui/UiMenu.h"
#include "platform/ui/controls.h"
#include "platform/ui/icons.h"
#include "platform/ui/screen.h"
#include "platform/ui/text.h"
#include "platform/ui/windows.h"
#include "report/CuMsgSink.h"
#include "script/value/CwSTable.h"
#include "script/value/CwSTree.h"
#include "settings/CwReg.h"
#include "ui/buttons/CuContextMenu.h"
#include "ui/fields/CuComboList.h"
#include "ui/state/CuTreeListState.h"
#include "ui/state/CuTreeView.h"
#include "ui/state/CuWindowState.h"
#include "ui/trees/CuCellOrder.h"
#include "ui/trees/CuCellText.h"
#include "ui/trees/CuTreeMarks.h"
#include "ui/windows/CuClipboard.h"

#include <QGuiApplication>
#include <QHeaderView>

#include <algorithm>

namespace
{
// These are indexes into the image lists that the constructor sets up: 0 is a blank icon, 1 and 2
// are the folders, and -1 asks for no image. Changing the order of the icons there means changing
// these numbers too.
constexpr int noImage = -1, openFolder = 1, closedFolder = 2;
constexpr int gap = 5, columnWidth = 100, firstWidth = 200, narrowestTree = 100, narrowestList = 200,
              dragBarId = 2181;
constexpr char dragEntry[] = "DragPosition";
}

CmScriptExplorerCtrl::MyDragBar::MyDragBar (CmScriptExplorerCtrl& owner)
    : CDragBar (&owner, Qt::Horizontal, dragBarId, narrowestTree, narrowestList), owner_ (owner)
{
}

void CmScriptExplorerCtrl::MyDragBar::OnDragged (int, int position)
{
    // The position is kept as it comes; LayOut limits it to what the width allows, and SaveState
    // stores it.
    owner_.dragPosition_ = position;
    owner_.LayOut ();
}

// The comma runs startScreen before the QWidget base is constructed, so ahead of each widget made
// here.
CmScriptExplorerCtrl::CmScriptExplorerCtrl (QWidget* parent)
    : QWidget ((platform::startScreen (), parent)),
      treeText_ (this),
      listText_ (this),
      dragBar_ (*this),
      tree_ (std::make_unique<UiTree> (this)),
      list_ (std::make_unique<UiReportList> (this))
{
    setFocusProxy (tree_.get ());
    list_->setAccessibleName (
        platform::toQt (CuPickText ({"Inhalt des Verzeichnisses", "Content of the directory"})));
    // Both views start with the same images, because a node keeps one image index that serves its
    // tree item and its list row alike. Overlay 0 is blank and so means none.
    for (UiTree* const view : {tree_.get (), static_cast<UiTree*> (list_.get ())})
    {
        CuUseTreeMarks (*view);
        view->images = {QIcon (), platform::iconOf (2350), platform::iconOf (2348)};
        view->overlays = {QIcon ()};
    }
    platform::setTabOrder ({tree_.get (), &treeText_, list_.get (), &listText_});

    // The answer is yes while filling, so that Fill can still open everything in a tree with
    // KeepOpen, where it is no for the user afterwards.
    tree_->expanding = [this] (UiTreeItem&, bool) { return isFilling_ || !Has (KeepOpen); };
    // Folders swap between their two images here; leaves have no open image and keep the one they
    // were inserted with.
    tree_->expanded = [] (UiTreeItem& item, bool isOpen)
    {
        if (const Node& node = *static_cast<Item&> (item).node; node.isFolder)
            item.image = isOpen ? node.openImage : node.image;
    };
    tree_->selected = [this] (UiTreeItem* item)
    { treeText_.SetText (item ? static_cast<Item*> (item)->node->description : ""); };
    // Fill changes the selection several times on its way and shows the directory once at its end,
    // so signals in between are ignored.
    connect (tree_.get (), &QTreeWidget::itemSelectionChanged, this,
             [this]
             {
                 if (!isFilling_)
                     ShowDirectory (false);
             });
    tree_->markClicked = [this] (UiTreeItem& item) { Toggle (*static_cast<Item&> (item).node); };
    // With radios, a left press anywhere on an entry reaches Toggle, not just a click on its mark.
    // Other buttons are left out, so that opening the context menu changes no choice.
    connect (tree_.get (), &QTreeWidget::itemPressed, this,
             [this] (QTreeWidgetItem* item)
             {
                 if (HasRadios () && Has (SelectInTree) && QGuiApplication::mouseButtons () == Qt::LeftButton)
                     Toggle (*static_cast<Item*> (item)->node, true);
             });

    // Each selection gets a higher number than the one before. ShowDirectory later looks for the
    // highest number among the children of a directory and thus returns to the row that was
    // selected last there.
    list_->selected = [this] (UiTreeItem* item)
    {
        listText_.SetText (item ? static_cast<Row*> (item)->node->description : "");
        if (item)
            static_cast<Row*> (item)->node->selected = ++selections_;
    };
    list_->markClicked = [this] (UiTreeItem& item) { Toggle (*static_cast<Row&> (item).node); };
    list_->headerClicked = [this] (int position) { SortList (position, true); };
    connect (list_.get (), &QTreeWidget::itemDoubleClicked, this,
             [this] (QTreeWidgetItem* item) { GoTo (*static_cast<Row*> (item)->node); });
}

// The state is read from the views, so it is saved while they still exist. The flag and the
// emptied callbacks then keep signals sent during the teardown of the views from reaching members
// that may be gone.
CmScriptExplorerCtrl::~CmScriptExplorerCtrl ()
{
    SaveState ();
    isFilling_ = true;
    tree_->selected = list_->selected = nullptr;
}

// Numbers the parts one after the other and returns the next free number: 100 gives 100 to 104 for
// the control, the tree, its text, the list and its text, 105 for the drag bar, and returns 106.
// With 0 nothing is numbered.
int CmScriptExplorerCtrl::SetControlIds (int id)
{
    if (id == 0)
        return 0;
    for (QWidget* const part :
         std::initializer_list<QWidget*> {this, tree_.get (), &treeText_, list_.get (), &listText_})
        platform::setControlId (*part, id++);
    platform::setControlId (dragBar_, id++);
    return id;
}

// ---- Filling

void CmScriptExplorerCtrl::Fill (const CwSTree& tree, const CwSTable* columns, Setup setup)
{
    // Must come before setup_ is replaced and the views are emptied: it stores the old content
    // under the old key.
    SaveState ();
    isFilling_ = true;
    setup_ = std::move (setup);
    // Single is the stricter rule and wins where both are set. Radios then bring Flat with them,
    // which makes ReadNodes look at the Selectable attribute.
    if (Has (Single))
        setup_.options &= ~static_cast<std::uint64_t> (SinglePerDirectory);
    if (HasRadios ())
        setup_.options |= Flat;

    // Rows, items and ids_ hold plain pointers to nodes, so they are emptied before top_ is
    // replaced and the old nodes are destroyed. directory_ is reset for the same reason:
    // ShowDirectory would otherwise walk through a freed node.
    tree_->setUpdatesEnabled (false);
    list_->clear ();
    tree_->clear ();
    ids_.clear ();
    top_ = Node ();
    directory_ = nullptr;
    ReadColumns (columns);
    {
        const CuMsgSuppress quiet;
        ReadNodes (tree, tree.GetRoot (), top_, {});
    }
    InsertItems (top_);
    if (Has (Sorted))
        CuStuff::TreeSort (*tree_, nullptr,
                           [] (const UiTreeItem& item) { return static_cast<const Item&> (item).node->isFolder; });
    tree_->setRootIsDecorated (!Has (KeepOpen | NoLinesAtRoot | NoButtons));
    tree_->setItemsExpandable (!Has (KeepOpen));
    // The list then shows what is at the top. Without one, the marks of one directory would go for nothing to see.
    tree_->canUnselect = HasColumns () || !Has (OneDirectory);
    // Needs the finished, sorted tree. What it restores is overruled by the next step where
    // OpenAll or KeepOpen is set.
    const bool isRestored = LoadState ();
    if (Has (OpenAll | KeepOpen))
        CuStuff::TreeExpandAll (*tree_, nullptr, CuStuff::TreeAction::Expand);
    if (!isRestored)
        tree_->setFirstVisible (tree_->root ());
    // Where the list can show entries above the directories, having nothing selected is a state of
    // its own and is left alone. Otherwise the first entry is taken, so that some directory is
    // shown.
    if (!tree_->current () && !ListsMoreAtTop ())
        tree_->setCurrentItem (tree_->root ());
    if (tree_->accessibleName ().isEmpty ())
        tree_->setAccessibleName (platform::toQt (CuPickText ({"Verzeichnisse", "Directories"})));
    tree_->setUpdatesEnabled (true);
    // Runs while isFilling_ is still set, so that the marks just read are not taken away by the
    // OneDirectory rule as they would be on a change of directory.
    ShowDirectory (true);
    isFilling_ = false;
    LayOut ();
}

// Without a table columns_ stays empty. Each row must have at least three cells, the third being
// the type code. Zero, negative and unknown codes as well as reference types become String, so
// such a column is compared as text.
void CmScriptExplorerCtrl::ReadColumns (const CwSTable* columns)
{
    const CuMsgSuppress quiet;
    columns_.clear ();
    std::vector<std::string> titles;
    for (std::int64_t i = 0; columns && i < columns->GetRowCount (); ++i)
    {
        const std::span<const CwSValue> cells = columns->Row (i);
        const std::int64_t type = CuStrToSInt64 (CuCellText (cells[2]));
        const bool isPlain = type > 0 && IsTypeCodeOrVoid (type) && !IsRefTypeCode (CwSType (type));
        columns_.push_back (
            {CuCellText (cells[0]), CuCellText (cells[1]), isPlain ? CwSType (type) : CwSType::String});
        titles.push_back (columns_.back ().title);
    }
    if (!HasColumns ())
        return;
    list_->setColumns (titles);
    list_->setSortMark (-1, false);
    for (int position = 0; position < std::ssize (columns_); ++position)
        list_->header ()->resizeSection (position, position == 0 ? firstWidth : columnWidth);
}

// Goes through the siblings from `first` on, where handle 0 ends the row, and calls itself for the
// children. A node without a name is skipped together with all that is below it.
void CmScriptExplorerCtrl::ReadNodes (const CwSTree& tree, std::int64_t first, Node& parent, const std::string& path)
{
    for (CwSTree::Handle handle = first; handle != 0; handle = tree.GetNextSibling (handle).value_or (0))
    {
        const auto attribute = [&] (std::string_view name) { return tree.GetAttr (handle, name).value_or (""); };
        std::string name = tree.GetNodeName (handle).value_or ("");
        if (name.empty ())
            continue;
        // The node lives on the heap of its own, so its address stays valid when the vector of
        // children grows. The parent, twin, item and row links depend on that.
        Node& node = *parent.children.emplace_back (std::make_unique<Node> ());
        node.parent = &parent;
        node.name = std::move (name);
        node.description = attribute ("Description");
        // Any text counts, even "0" or "n"; just a missing or empty attribute leaves the node
        // closed.
        node.isOpen = !attribute ("Expand").empty ();
        // "disabled" makes a node both disabled and not selectable, "n" just not selectable, and
        // anything else, or nothing, leaves it selectable. Without Flat the attribute is not read
        // and the node keeps its defaults.
        if (Has (Flat))
        {
            const std::string selectable = attribute ("Selectable");
            node.isDisabled = CuStrIEqual (selectable, "disabled");
            node.isSelectable = !node.isDisabled && !CuStrIEqual (selectable, "n");
        }
        ReadIcons (tree, handle, node);
        // A name may end with a backslash, as those of drives do.
        const std::string ownPath = path.empty () ? node.name : CuFormat ("[*][*]", path, CuPathPiece {node.name});
        // A node without an Id is known by the path of names that leads to it, which for a node at
        // the top is its name.
        node.id = attribute ("Id");
        if (node.id.empty ())
            node.id = ownPath;
        // Ids are compared without regard to case and may occur more than once. The map holds the
        // newest node and each one links to the one before: after "x", "X" and "x" it holds the
        // third, whose twin is the second, whose twin is the first.
        node.twin = std::exchange (ids_[CuStrLowerCopy (node.id)], &node);
        // There is one cell for each column in the same order, and ShowDirectory relies on it when
        // it indexes them. A column without an attribute shows the name.
        for (const Column& column : columns_)
            node.cells.push_back (column.attribute.empty () ? node.name : attribute (column.attribute));
        ReadNodes (tree, tree.GetFirstChild (handle).value_or (0), node, ownPath);
    }
}

void CmScriptExplorerCtrl::ReadIcons (const CwSTree& tree, std::int64_t handle, Node& node)
{
    const auto attribute = [&] (std::string_view name) { return tree.GetAttr (handle, name).value_or (""); };
    const auto imageOf = [this] (const std::string& own, const std::string& usual, int* overlay = nullptr)
    {
        // The lists of both views are handed over together, so that the index kept in the node
        // fits either of them.
        const CuImageLists second {list_->images, &list_->overlays};
        return AddSpecIconToImageList (icons_, own.empty () ? usual : own, 0, {tree_->images, &tree_->overlays}, {},
                                       &second, overlay);
    };
    // Type "1" makes a directory of a node that has nothing below it. A first child is enough too,
    // even if ReadNodes then skips it for want of a name.
    node.isFolder = tree.GetFirstChild (handle).value_or (0) != 0 || attribute ("Type") == "1";
    node.image = imageOf (attribute ("Icon"), node.isFolder ? setup_.closedIcon : setup_.icon);
    // The index is delivered through the pointer here; the returned value is not needed.
    if (const std::string overlay = attribute ("IconOverlay"); !overlay.empty ())
        imageOf (overlay, {}, &node.overlay);
    if (!node.isFolder)
        return;
    // The open image must be settled before the closed one gets its default. With no icons at all
    // this gives 1 for open and 2 for closed; in the reverse order open would become 2 as well. A
    // node with its own image 5 and no open one uses 5 for both.
    node.openImage = imageOf (attribute ("IconOpen"), setup_.openIcon);
    if (node.openImage == 0)
        node.openImage = node.image == 0 ? openFolder : node.image;
    if (node.image == 0)
        node.image = closedFolder;
}

// Leaves are left out unless FilesInTree is set. Nothing is lost below them, since a node with
// children is a folder. Their `item` stays null, by which ListsMoreAtTop and GoTo recognize them.
void CmScriptExplorerCtrl::InsertItems (Node& parent)
{
    for (const auto& node : parent.children)
    {
        if (!node->isFolder && !Has (FilesInTree))
            continue;
        auto item = std::make_unique<Item> ();
        item->node = node.get ();
        item->setText (node->name);
        // Next to a mark, an entry with neither icon nor overlay gets no image instead of the
        // blank one at index 0.
        item->image = Has (SelectInTree) && node->image == 0 && node->overlay == 0 ? noImage : node->image;
        item->overlay = node->overlay;
        item->mark = Has (SelectInTree) ? MarkOf (*node) : NoMark;
        // The pointer is taken before ownership moves to the tree. The children go in below it,
        // and the node is opened once they are there.
        node->item = item.get ();
        tree_->insert (parent.item, std::move (item));
        InsertItems (*node);
        if (node->isOpen)
            tree_->setOpen (*node->item, true);
    }
}

void CmScriptExplorerCtrl::SaveState () const
{
    // The position of the drag bar goes under the key with "List" added. It is written just where
    // there is a key and a list.
    CuStuff::SaveTreeAndList (setup_.key, *tree_, HasColumns () ? list_.get () : nullptr);
    const CuMsgSuppress quiet;
    if (!setup_.key.empty () && HasColumns ())
        CwReg::SetUInt32 (setup_.key + "List", dragEntry, dragPosition_);
}

// False where nothing is stored of the tree.
bool CmScriptExplorerCtrl::LoadState ()
{
    const CuMsgSuppress quiet;
    // A stored position is raised to the narrowest tree, so 40 becomes 100. The upper limit
    // depends on the width of the control and is left to LayOut.
    const auto position =
        setup_.key.empty () || !HasColumns () ? std::nullopt : CwReg::GetUInt32 (setup_.key + "List", dragEntry);
    if (position)
        dragPosition_ = std::max (static_cast<int> (*position), narrowestTree);
    return CuStuff::LoadTreeAndList (setup_.key, *tree_, HasColumns () ? list_.get () : nullptr,
                                     ListsMoreAtTop () ? unsigned {CuStuff::SelectStoredOnly} : 0u);
}

// ---- The current directory

// Where no directory is selected, the list shows the entries above them.
bool CmScriptExplorerCtrl::ListsMoreAtTop () const
{
    // A node at the top without a tree item can be seen in the list alone, and there just while no
    // directory is selected.
    return HasColumns () && std::ranges::any_of (top_.children, [] (const auto& node) { return !node->item; });
}

CmScriptExplorerCtrl::Item* CmScriptExplorerCtrl::CurrentItem () const
{
    // Goes by the selection, not by the current item. Null, where nothing is selected, is what
    // CurrentDirectory takes for the top.
    const QList<QTreeWidgetItem*> items = tree_->selectedItems ();
    return items.isEmpty () ? nullptr : static_cast<Item*> (items[0]);
}

CmScriptExplorerCtrl::Node& CmScriptExplorerCtrl::CurrentDirectory ()
{
    const Item* const item = CurrentItem ();
    // For a leaf shown in the tree this is the directory that contains it; for a leaf at the top,
    // that is top_ itself.
    return !item ? top_ : item->node->isFolder ? *item->node : *item->node->parent;
}

void CmScriptExplorerCtrl::ShowDirectory (bool isForced)
{
    Node& directory = CurrentDirectory ();
    // Moving between leaves of one directory ends here and keeps the rows. Fill forces its way
    // past.
    if (&directory == directory_ && !isForced)
        return;
    // With OneDirectory, marks may not outlive the directory they were set in. They are cleared
    // before the new rows are made, as those take their marks from the nodes.
    if (Has (OneDirectory) && !isFilling_ && SetBelow (top_, Marked::No))
    {
        ShowMarks (top_);
        OnContentChanged ();
    }
    // Clearing the list destroys the rows, so the nodes of the previous directory must let go of
    // them first, while directory_ still names it.
    if (directory_)
        for (const auto& node : directory_->children)
            node->row = nullptr;
    directory_ = &directory;
    if (!HasColumns ())
        return;

    const CuMsgSuppress quiet;
    // The callback is taken out so that clearing, filling and sorting do not count as selections
    // and spoil the numbers that `last` is found by. It is put back before the row is chosen at
    // the end.
    const auto selected = std::exchange (list_->selected, nullptr);
    list_->clear ();
    const Node* last = nullptr;
    // Either all rows have an image or none: one child with an icon or overlay is enough to give
    // the others their image index too, even if that is the blank 0.
    const bool hasIcons = std::ranges::any_of (directory.children, [] (const auto& node)
                                               { return node->image != 0 || node->overlay != 0; });
    for (const auto& node : directory.children)
    {
        auto row = std::make_unique<Row> ();
        row->node = node.get ();
        row->image = hasIcons ? node->image : noImage;
        row->overlay = node->overlay;
        row->mark = Has (SelectInList) ? MarkOf (*node) : NoMark;
        for (int position = 0; const Column& column : columns_)
        {
            const std::string& text = node->cells[static_cast<std::size_t> (position)];
            row->setText (position++, text);
            // The typed value serves sorting, so that numbers compare as numbers, while the row
            // shows the original text. If the text does not fit the type, the value goes back to
            // the text.
            CwSValue& value = row->values.emplace_back (CwSValue::String (text));
            if (!CwSValue::ConvertToType (ConvParseText, value, column.type))
                value.SetString (text);
        }
        node->row = row.get ();
        list_->insert (nullptr, std::move (row));
        // With the numbers 0, 4, 9 and 2 the third child wins. A 0 means never selected and does
        // not count, so `last` stays null in a directory where nothing was selected yet.
        if (node->selected > (last ? last->selected : 0))
            last = node.get ();
    }
    // Must precede the choice below: where no row was selected before, the first one in sorted
    // order is taken. An empty list gives null and nothing is chosen.
    SortList (list_->sortColumn (), false);
    list_->selected = selected;
    listText_.SetText ({});
    if (UiTreeItem* const row = last ? last->row : list_->root ())
    {
        list_->setCurrentItem (row);
        list_->scrollToItem (row);
    }
}

// Directories stand before the others, whatever the direction.
void CmScriptExplorerCtrl::SortList (int position, bool isClick)
{
    if (!HasColumns ())
        return;
    const auto place = static_cast<std::size_t> (CuStuff::ListViewSetSortColumn (*list_, position, isClick));
    const CuMsgSuppress quiet;
    // The direction is passed to the comparison of cells alone. Turning the finished order round
    // instead would move the directories to the end.
    list_->sort (
        [&] (const UiTreeItem& first, const UiTreeItem& second)
        {
            const Row &a = static_cast<const Row&> (first), &b = static_cast<const Row&> (second);
            if (a.node->isFolder != b.node->isFolder)
                return a.node->isFolder;
            return CuIsCellBefore (a.values[place], b.values[place], list_->isDescending ());
        });
}

void CmScriptExplorerCtrl::GoTo (Node& node)
{
    if (!node.isFolder || !node.item)
        return;
    // The change of selection reaches ShowDirectory, which destroys the rows of the list. Callers
    // must not use a row after this; the node itself remains.
    tree_->setCurrentItem (node.item);
    tree_->scrollToItem (node.item);
}

void CmScriptExplorerCtrl::SetOpen (bool open, bool all)
{
    // Without `all` it works on the current item, and does nothing if there is none.
    if (all || tree_->current ())
        CuStuff::TreeExpandAll (*tree_, all ? nullptr : tree_->current (),
                                open ? CuStuff::TreeAction::Expand : CuStuff::TreeAction::Collapse, true);
}

void CmScriptExplorerCtrl::FindText (unsigned flags, std::string_view text)
{
    const auto holds = [text] (const UiTreeItem& item)
    { return CuStrIStr (item.texts (), text) != std::string_view::npos; };
    // With columns the search covers the rows of the directory shown, not the entire tree.
    if (!HasColumns ())
        return CuStuff::TreeFind (*tree_, nullptr, flags, holds);
    const UiTreeItem* const from = list_->current ();
    // The start is taken before the selection is cleared, since a current row counts as the start
    // just if it is also selected; otherwise it is -1. If nothing is found, no row remains
    // selected.
    CuFindCursor at (list_->count (), -1, from && from->isSelected () ? list_->indexOf (from) : -1, flags);
    list_->clearSelection ();
    for (; !at.IsDone (); at.Next ())
        if (UiTreeItem* const row = at.Tests () ? list_->root (at.Position ()) : nullptr; row && holds (*row))
        {
            list_->setCurrentItem (row);
            row->setSelected (true);
            return list_->scrollToItem (row);
        }
}

// ---- Keys and menus

bool CmScriptExplorerCtrl::keyBefore (QWidget* control, const QKeyEvent& key)
{
    // Returns true where the key has been dealt with here. Keys from other controls than the two
    // views are passed on.
    const bool isTree = control == tree_.get ();
    if (!isTree && control != list_.get ())
        return false;
    // Qt marks keys of the number pad with a modifier of their own, which would make the
    // comparisons below fail for its arrows and Enter.
    const Qt::KeyboardModifiers held = key.modifiers () & ~Qt::KeypadModifier;
    const bool isUp = key.key () == Qt::Key_Up;
    if ((isUp || key.key () == Qt::Key_Down) && held == Qt::AltModifier)
    {
        FindMarked (isTree ? *tree_ : *list_, !isUp);
        return true;
    }
    if (isTree)
        return false;
    // In the list, these keys go up one directory. From a directory at the top, the selection is
    // cleared if the list has entries to show there. The key counts as used even where there is
    // nowhere to go.
    if ((key.key () == Qt::Key_Backspace && !held) || (key.key () == Qt::Key_Left && held == Qt::AltModifier))
    {
        if (UiTreeItem* const above = tree_->current () ? tree_->current ()->parentItem () : nullptr)
            tree_->setCurrentItem (above);
        else if (ListsMoreAtTop ())
            tree_->selectionModel ()->clear ();
        return true;
    }
    const Row* const row = CurrentRow ();
    // Worked out before GoTo, because `row` no longer exists once the list has been refilled.
    const bool opens =
        (key.key () == Qt::Key_Return || key.key () == Qt::Key_Enter) && !held && row && row->node->isFolder;
    if (opens)
        GoTo (*row->node);
    return opens;
}

void CmScriptExplorerCtrl::contextMenuEvent (QContextMenuEvent* event)
{
    // The view under the menu decides which entries are filled in; the commands of both menus end
    // up in RunCommand.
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

void CmScriptExplorerCtrl::FillTreeMenu (UiMenu& menu)
{
    const auto add = [&] (Command command, const CuText& text, bool isEnabled = true)
    { menu.add (command, CuPickText (text))->setEnabled (isEnabled); };
    const Item* const item = CurrentItem ();
    // Looking at the top is enough: a deeper directory has a directory at the top above it.
    const bool hasFolders = std::ranges::any_of (top_.children, [] (const auto& node) { return node->isFolder; });
    const bool isEmptyFolder = item && item->node->isFolder && item->node->children.empty ();
    // True for check boxes in the tree, where several marks can be set at once; radios rule out
    // the entries that select everything.
    const bool isMulti = Has (SelectInTree) && !HasRadios ();

    // Selecting everything would put marks in several directories, which OneDirectory does not
    // permit.
    if (isMulti && !Has (OneDirectory))
        add (SelectAll, {"Alle &auswählen", "&Select all"});
    if (Has (SelectInTree) && !Has (Single) && !(isMulti && Has (OneDirectory)))
        add (DeselectAll, {"Alle ab&wählen", "&Deselect all"});
    menu.addLine ();
    if (hasFolders && !isEmptyFolder && isMulti)
    {
        // Shown but disabled while nothing is selected, as there is then no directory to apply it
        // to. For an empty directory the pair is left out altogether.
        add (SelectInDirectory, {"Alle im &Verzeichnis auswählen", "Select &all in directory"}, item);
        add (DeselectInDirectory, {"Alle &im Verzeichnis abwählen", "Deselect all &in directory"}, item);
    }
    menu.addLine ();
    if (hasFolders && !Has (KeepOpen))
    {
        add (ExpandAll, {"Alle Verzeichnisse ö&ffnen", "&Expand all directories"});
        add (CollapseAll, {"Alle Verzeichnisse &schließen", "&Collapse all directories"});
    }
    if (hasFolders && Has (SelectInTree) && !Has (KeepOpen))
        add (OpenMarked,
             {"Nur Verzeichnisse mit aus&gewählten Objekten öffnen", "Only open directories with se&lected objects"});
    menu.addLine ();
    if (Has (ExportAny))
        add (ExportThis, {"Diesen &Knoten in die Zwischenablage exportieren", "Export this node into the clip&board"},
             item);
    if (Has (ExportAny | ExportAll))
        add (ExportTree, {"Gesamten &Text in die Zwischenablage exportieren", "E&xport all text into the clipboard"});
    menu.addLine ();
    if (Has (SelectInTree) && !Has (Single))
    {
        add (PreviousInTree,
             {"V&origes markiertes Element\tAlt+Pfeil oben", "&Previous marked element\tAlt+Cursor up"});
        add (NextInTree, {"&Nächstes markiertes Element\tAlt+Pfeil unten", "&Next marked element\tAlt+Cursor down"});
    }
}

void CmScriptExplorerCtrl::FillListMenu (UiMenu& menu) const
{
    const auto add = [&] (Command command, const CuText& text) { menu.add (command, CuPickText (text)); };
    // The test for rows also protects directory_, which is null until a directory has been shown.
    if (!Has (SelectInList) || list_->count () == 0)
        return;
    const bool hasFolders =
        std::ranges::any_of (directory_->children, [] (const auto& node) { return node->isFolder; });
    if (!HasRadios () && !Has (OneDirectory))
        add (SelectInDirectory,
             hasFolders ? CuText {"&Alle auswählen (mit Unterverzeichnissen)", "&Select all (including subdirs)"}
                        : CuText {"&Alle auswählen", "&Select all"});
    if (!Has (Single) && (HasRadios () || !Has (OneDirectory)))
        add (DeselectInDirectory,
             hasFolders ? CuText {"Alle ab&wählen (mit Unterverzeichnissen)", "&Deselect all (including subdirs)"}
                        : CuText {"Alle ab&wählen", "&Deselect all"});
    menu.addLine ();
    // These two differ from the pair above just where there are subdirectories, so without any
    // they are left out.
    if (!HasRadios () && hasFolders)
    {
        add (SelectInThis, {"Alle a&uswählen (nur in diesem Verzeichnis)", "Select &all (in this directory only)"});
        add (DeselectInThis,
             {"Alle abwä&hlen (nur in diesem Verzeichnis)", "Deselect all (&in this directory only)"});
    }
    menu.addLine ();
    add (PreviousInList, {"&Voriges markiertes Element\tAlt+Pfeil oben", "&Previous marked element\tAlt+Cursor up"});
    add (NextInList, {"&Nächstes markiertes Element\tAlt+Pfeil unten", "&Next marked element\tAlt+Cursor down"});
}

// Paired commands share a branch, and comparing with one of the two yields the direction or the
// state to set. The scopes are the whole tree, a directory with all below it, and the entries of
// the list alone. Unknown numbers are ignored.
void CmScriptExplorerCtrl::RunCommand (int command)
{
    switch (command)
    {
    case ExpandAll:
    case CollapseAll: return SetOpen (command == ExpandAll, true);
    case OpenMarked:
        // Many items may open and close here, so the tree is painted once at the end.
        tree_->setUpdatesEnabled (false);
        OpenOnlyMarked (top_);
        return tree_->setUpdatesEnabled (true);
    case SelectAll:
    case DeselectAll: return MarkAll (Scope::Tree, command == SelectAll);
    case SelectInDirectory:
    case DeselectInDirectory: return MarkAll (Scope::Directory, command == SelectInDirectory);
    case SelectInThis:
    case DeselectInThis: return MarkAll (Scope::List, command == SelectInThis);
    case ExportThis: return Export (tree_->current ());
    case ExportTree: return Export (nullptr);
    case PreviousInTree:
    case NextInTree: return FindMarked (*tree_, command == NextInTree);
    case PreviousInList:
    case NextInList: return FindMarked (*list_, command == NextInList);
    default: return;
    }
}

// Without an item: the whole tree. Two blanks for each level.
void CmScriptExplorerCtrl::Export (const UiTreeItem* item)
{
    std::string text;
    // The lambda receives itself as an argument, since it cannot name itself in its own body. The
    // line break goes before each entry but the first, so the text does not end with one. An entry
    // "A" with a child "B" gives "A", then "B" behind two blanks.
    const auto add = [&] (const auto& self, const UiTreeItem& each, std::size_t depth) -> void
    {
        text += (text.empty () ? "" : "\n") + std::string (2 * depth, ' ') + each.text ();
        for (int i = 0; i < each.childCount (); ++i)
            self (self, *each.item (i), depth + 1);
    };
    if (item)
        add (add, *item, 0);
    for (int i = 0; !item && i < tree_->topLevelItemCount (); ++i)
        add (add, *tree_->root (i), 0);
    if (CuStuff::CopyToClipboard (text))
        return;
    // The text has to be in the thread's message before Report is called.
    CuThreadContext::Get ().message.Assign (CuPickText (
        {"Beim Export des Textes ist ein Fehler aufgetreten.", "An error occurred while exporting the text."}));
    CuMsgSink::Report (platform::idOf (this), CuMsgKind::Error, 12260, 0);
}

// ---- Places

void CmScriptExplorerCtrl::LayOut ()
{
    // Without columns the tree takes the full width.
    int treeWidth = width ();
    // The lower limit is applied last, so the tree wins when space is short: at a width of 250 and
    // a position of 180, the first step gives 50 and the second 100.
    if (HasDragBar ())
        treeWidth = std::max (std::min (dragPosition_, width () - narrowestList), narrowestTree);
    else if (HasColumns ())
        treeWidth = (width () - gap) * setup_.treeWidth / 100;
    treeText_.PlaceBelow (*tree_, {0, 0, treeWidth, height ()}, setup_.descriptionLines);
    dragBar_.setVisible (HasDragBar ());
    dragBar_.setGeometry (treeWidth, 0, gap, height ());
    list_->setVisible (HasColumns ());
    // Without columns the tree fills the width and the rest would be -5, hence the limit at 0.
    listText_.PlaceBelow (*list_, {treeWidth + gap, 0, std::max (width () - treeWidth - gap, 0), height ()},
                          HasColumns () ? setup_.descriptionLines : 0);
}

void CmScriptExplorerCtrl::resizeEvent (QResizeEvent* event)
{
    QWidget::resizeEvent (event);
    LayOut ();
}

void CmScriptExplorerCtrl::changeEvent (QEvent* event)
{
    QWidget::changeEvent (event);
    // The space for the descriptions is given in lines, so it has to be worked out again for
    // another font.
    if (event->type () == QEvent::FontChange)
        LayOut ();
}

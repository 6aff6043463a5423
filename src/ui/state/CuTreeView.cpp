/*
 * Finds, opens, sorts and deletes the items of a tree and builds trees from paths. chainOf ()
 * climbs from an item to the top, and follow () descends again by the texts, so a path from
 * TreeItemPathList () leads TreeFindPath () back to its item. A null parent or top stands for the
 * level above the top-level items. CuTreePathIndex maps each normalised path in lower case to its
 * item, so that inserting a path twice gives the same item.
 */
#include "ui/state/CuTreeView.h"

#include "base/CuFindCursor.h"
#include "base/CuListText.h"
#include "base/CuStr.h"

#include <QHeaderView>

#include <algorithm>
#include <span>

namespace
{
std::vector<const UiTreeItem*> chainOf (const UiTreeItem* top, const UiTreeItem& item)
{
    std::vector<const UiTreeItem*> chain;
    // `top` itself is left out. If it is not above the item, the climb ends at the top level and
    // the chain is complete.
    for (const UiTreeItem* at = &item; at && at != top; at = at->parentItem ())
        chain.push_back (at);
    std::ranges::reverse (chain);
    return chain;
}

// One that differs in letter case counts where there is no other.
UiTreeItem* childOf (const UiTree& tree, const UiTreeItem* parent, std::string_view text)
{
    // Only the first similar one is kept, and an exact match further down still wins: among "Abc"
    // and "abc", "abc" finds the second and "ABC" the first.
    UiTreeItem* similar = nullptr;
    for (int i = 0; i < tree.countBelow (parent); ++i)
    {
        UiTreeItem* const child = tree.itemBelow (parent, i);
        const std::string own = child->texts ();
        if (own == text)
            return child;
        if (!similar && CuStrIEqual (own, text))
            similar = child;
    }
    return similar;
}

UiTreeItem* follow (const UiTree& tree, UiTreeItem* top, std::span<const std::string> texts)
{
    UiTreeItem* item = top;
    // One text without a match makes the whole search fail; with no texts at all, the result is
    // `top`.
    for (const std::string& text : texts)
        if (item = childOf (tree, item, text); !item)
            return nullptr;
    return item;
}

// Everything below `top`, in the order of the tree.
void addBelow (const UiTree& tree, const UiTreeItem* top, std::vector<UiTreeItem*>& items)
{
    for (int i = 0; i < tree.countBelow (top); ++i)
    {
        items.push_back (tree.itemBelow (top, i));
        addBelow (tree, items.back (), items);
    }
}

std::vector<UiTreeItem*> itemsBelow (const UiTree& tree, const UiTreeItem* top)
{
    std::vector<UiTreeItem*> items;
    addBelow (tree, top, items);
    return items;
}
}

std::string CuStuff::TreeItemPath (const UiTreeItem& item, char separator)
{
    std::string path;
    for (const UiTreeItem* const at : chainOf (nullptr, item))
    {
        const std::string text = at->text ();
        // Adds no second separator where a text brings its own: "C:\" and "Windows" become
        // "C:\Windows". A separator of 0 joins the texts directly.
        if (separator && !path.empty () && !path.ends_with (separator) && !text.starts_with (separator))
            path += separator;
        path += text;
    }
    return path;
}

std::string CuStuff::TreeItemPathList (const UiTreeItem* top, const UiTreeItem& item)
{
    std::vector<std::string> texts;
    for (const UiTreeItem* const at : chainOf (top, item))
        texts.push_back (at->texts ());
    // Separator and escape character must remain those of TreeFindPath (), or stored paths no
    // longer lead anywhere.
    return CuJoinEscaped (texts, '|', '\\');
}

std::vector<std::string> CuStuff::TreeCollectExpanded (const UiTree& tree, const UiTreeItem* top)
{
    std::vector<std::string> paths;
    for (const UiTreeItem* const item : itemsBelow (tree, top))
        if (item->childCount () > 0 && item->isExpanded ())
            paths.push_back (TreeItemPathList (top, *item));
    // Reversed, an item comes after everything below it, so whoever opens them in this order opens
    // the inner ones first.
    std::ranges::reverse (paths);
    return paths;
}

UiTreeItem* CuStuff::TreeFindPath (const UiTree& tree, UiTreeItem* top, std::string_view pathList)
{
    return follow (tree, top, CuSplitEscaped (pathList, '|', '\\'));
}

UiTreeItem* CuStuff::TreeFindPathChain (const UiTree& tree, UiTreeItem* top, std::string_view path)
{
    // Splits at '\1' without any escaping, so these paths are not interchangeable with those of
    // TreeItemPathList ().
    return follow (tree, top, CuSplit (path, '\1'));
}

void CuStuff::TreeSelectPath (UiTree& tree, std::string_view path, char separator)
{
    UiTreeItem* item = nullptr;
    for (const std::string& text : CuSplit (path, separator))
    {
        UiTreeItem* const next = childOf (tree, item, text);
        if (!next)
            return;
        // Opened before the next step looks below it, since children may be fetched only on
        // opening. If a later text is missing, the items opened so far stay open and the selection
        // stays as it was.
        tree.setOpen (*next, true);
        item = next;
    }
    tree.setCurrentItem (item);
}

void CuStuff::TreeExpandNode (UiTree& tree, UiTreeItem& item, TreeAction action)
{
    // Items without children are left alone, whatever the action.
    if (item.childCount () > 0)
        tree.setOpen (item, action == TreeAction::Toggle ? !item.isExpanded () : action == TreeAction::Expand);
}

void CuStuff::TreeExpandAll (UiTree& tree, UiTreeItem* item, TreeAction action, bool includeItem)
{
    const bool wasDrawn = tree.updatesEnabled ();
    tree.setUpdatesEnabled (false);
    const std::vector<UiTreeItem*> items = itemsBelow (tree, item);
    // Goes from the last to the first, so children change before their parents. The items were
    // collected beforehand; those that appear on opening are not opened in turn.
    for (auto at = items.rbegin (); at != items.rend (); ++at)
        TreeExpandNode (tree, **at, action);
    if (item && includeItem)
        TreeExpandNode (tree, *item, action);
    // Restores what was found instead of switching drawing on, so a caller that has switched it
    // off keeps it off.
    tree.setUpdatesEnabled (wasDrawn);
}

void CuStuff::TreeDeleteItem (UiTree& tree, UiTreeItem& item)
{
    UiTreeItem* const parent = item.parentItem ();
    // The selection moves before the item goes: to the next sibling, else to the one before, else
    // to the parent. For the last of three, place 2 gives 1; for an only child, place 0 gives -1
    // and thus the parent.
    if (tree.current () == &item)
    {
        const int place = tree.placeOf (item);
        const int other = place + 1 < tree.countBelow (parent) ? place + 1 : place - 1;
        tree.setCurrentItem (other < 0 ? parent : tree.itemBelow (parent, other));
    }
    // Deleting takes the item out of the tree as well; the caller's reference is dead from here
    // on.
    delete &item;
    if (parent && parent->childCount () == 0)
        tree.setOpen (*parent, false);
}

UiTreeItem* CuStuff::TreeNextItem (const UiTree& tree, const UiTreeItem& item, bool& wrapped)
{
    UiTreeItem* const next = tree.next (&item);
    wrapped = !next;
    return next ? next : tree.root ();
}

UiTreeItem* CuStuff::TreePrevItem (const UiTree& tree, const UiTreeItem& item, bool& wrapped)
{
    UiTreeItem* const previous = tree.previous (&item);
    wrapped = !previous;
    // Going back from the first item leads to the very last one, the lowest below the last
    // top-level item.
    return previous ? previous : tree.lastBelow (tree.root (tree.topLevelItemCount () - 1));
}

void CuStuff::TreeSort (UiTree& tree, UiTreeItem* parent, const std::function<bool (const UiTreeItem&)>& isDirectory)
{
    struct Key
    {
        bool isDirectory;
        std::string name;
        UiTreeItem* item;
    };
    // The keys are fetched once per item, so isDirectory is not asked again with every comparison.
    std::vector<Key> keys;
    for (int i = 0; i < tree.countBelow (parent); ++i)
    {
        UiTreeItem* const item = tree.itemBelow (parent, i);
        keys.push_back ({isDirectory (*item), item->text (), item});
    }
    // Directories come first, then names regardless of case. Being stable, the sort leaves names
    // that compare equal in their present order.
    std::ranges::stable_sort (
        keys, [] (const Key& a, const Key& b)
        { return a.isDirectory != b.isDirectory ? a.isDirectory : CuStrICmp (a.name, b.name) < 0; });
    std::vector<UiTreeItem*> items;
    std::ranges::transform (keys, std::back_inserter (items), &Key::item);
    tree.setChildOrder (parent, items);
    for (UiTreeItem* const item : items)
        if (item->childCount () > 0)
            TreeSort (tree, item, isDirectory);
}

// Where the search begins is looked at once more when it has gone around.
void CuStuff::TreeFind (UiTree& tree, UiTreeItem* start, unsigned flags,
                        const std::function<bool (const UiTreeItem&)>& fits)
{
    if (!tree.root ())
        return;
    const bool isBackward = flags & CuFindCursor::Backward;
    bool isWrapped = false;
    const auto next = [&] (const UiTreeItem& item)
    { return isBackward ? TreePrevItem (tree, item, isWrapped) : TreeNextItem (tree, item, isWrapped); };

    const bool isCurrent = !start && tree.current ();
    // Backward without a current item, one step back from the root wraps to the last item. The
    // isWrapped this sets does no harm, as each further step sets it anew.
    if (!start)
        start = isCurrent ? tree.current () : isBackward ? next (*tree.root ()) : tree.root ();
    // A search that finds nothing therefore leaves nothing selected.
    tree.setCurrentItem (nullptr);

    // A search from the current item passes over it at first, unless CurrentLine is set, so that
    // repeating it moves on. A start given by the caller is tested at once.
    bool isTested = !isCurrent || flags & CuFindCursor::CurrentLine, isBack = false;
    for (UiTreeItem* item = start;; isTested = true)
    {
        if (isTested && fits (*item))
            return tree.setCurrentItem (item);
        if (isBack)
            return;
        item = next (*item);
        if (isWrapped && !(flags & CuFindCursor::Wrap))
            return;
        // Set on the return to the start, which is then tested a last time before the loop ends.
        isBack = item == start;
    }
}

void CuStuff::TreeRefreshRoot (UiTree& tree)
{
    UiTreeItem* const root = tree.root ();
    if (!root)
        return;
    // Whoever fetches the children may delete those that are there; what was selected is then found by its path.
    const QPersistentModelIndex selected = tree.currentIndex ();
    const std::string path = tree.current () ? TreeItemPathList (nullptr, *tree.current ()) : "";
    // A root without children gets an empty one so that it can be opened. If fetching deletes that
    // child, the persistent index turns invalid and the delete below gets null, which does
    // nothing.
    QPersistentModelIndex placeholder;
    if (root->childCount () == 0)
        placeholder = tree.indexFromItem (tree.insert (root, ""));
    const bool isOpen = root->isExpanded ();
    // Switching twice opens the root exactly once, which is what has the children fetched, and
    // ends in the state it began with.
    tree.setOpen (*root, !isOpen);
    tree.setOpen (*root, isOpen);
    delete tree.itemFromIndex (placeholder);
    QTreeWidgetItem* const item =
        selected.isValid () ? tree.itemFromIndex (selected) : TreeFindPath (tree, nullptr, path);
    if (item)
        tree.setCurrentItem (item);
}

void CuStuff::StretchColumns (UiTree& tree, std::span<const int> columns)
{
    constexpr int single[] = {0};
    QHeaderView& header = *tree.header ();
    // Without a choice, a lone column is stretched; with several, nothing happens.
    if (columns.empty () && header.count () == 1)
        columns = single;
    const auto isColumn = [&] (int column) { return column >= 0 && column < header.count (); };
    const int count = static_cast<int> (std::ranges::count_if (columns, isColumn));
    if (count == 0)
        return;
    // The room for the chosen columns is what all columns leave free plus their own present
    // widths. In a view of 600 with columns of 100, 200 and 150, stretching the last two gives 150
    // + 350 = 500.
    int rest = tree.viewport ()->width () - header.length ();
    for (const int column : columns)
        rest += isColumn (column) ? header.sectionSize (column) : 0;
    int left = count;
    for (const int column : columns)
        if (isColumn (column))
        {
            // Dividing by the columns still to come gives the remainder to the later ones: 501 for
            // two makes 250 and 251. With the minimum of 50 the columns may become wider than the
            // view.
            const int width = std::max (rest / left--, 50);
            header.resizeSection (column, width);
            rest -= width;
        }
}

std::string_view CuTreePathIndex::normalise (std::string_view path) const
{
    const std::string network (2, separator_);
    // Leading separators go, except from a network path, whose two at the front mark the server.
    // One trailing separator goes in either case. The result points into the argument and lives no
    // longer than that.
    if (!hasNetworkPaths_ || !path.starts_with (network))
        while (path.starts_with (separator_))
            path.remove_prefix (1);
    if (path.ends_with (separator_))
        path.remove_suffix (1);
    return path;
}

UiTreeItem* CuTreePathIndex::Insert (std::string_view path, int image, int openImage, const Inserted& inserted,
                                     bool* isNew)
{
    path = normalise (path);
    std::string key (path);
    // Spellings that differ in case share one item, which keeps the text it was first inserted
    // with.
    std::ranges::transform (key, key.begin (), [] (char c) { return CuToLower (c); });
    const auto known = items_.find (key);
    if (isNew)
        *isNew = known == items_.end ();
    if (known != items_.end ())
        return known->second;

    const std::size_t end = path.rfind (separator_);
    const bool isServer = hasNetworkPaths_ && end != std::string_view::npos && end < 2; // "\\server"
    // Missing parents are made first, with the same images and a call of `inserted` for each.
    // "\\server\share" splits at 8 into "\\server" and "share"; the server then splits at 1, which
    // makes it a top-level item with its whole path as text. isNew is not passed on, as it speaks
    // of the requested item only.
    UiTreeItem* const parent = end == std::string_view::npos || isServer
                                   ? nullptr
                                   : Insert (path.substr (0, end), image, openImage, inserted);
    const std::string_view text = end == std::string_view::npos || isServer ? path : path.substr (end + 1);
    UiTreeItem* const item = tree_.insert (parent, text, image);
    item->openImage = openImage;
    if (inserted)
        inserted (*item, text);
    // Looked up by key again, because inserting the parents may have changed the map since the
    // search above.
    return items_[key] = item;
}

// Marks of nodes, and how they spread between directories and what is in them.
#include "ui/trees/CmScriptExplorerCtrl.h"

#include "base/CuFail.h"
#include "base/CuFormat.h"
#include "base/CuInteger.h"
#include "base/CuStr.h"
#include "script/value/CwSTable.h"
#include "ui/state/CuTreeView.h"
#include "ui/trees/CuTreeMarks.h"

#include <algorithm>

// The mark to draw, which can differ from `marked`. The order of the tests matters: with
// OneDirectory a directory loses its mark before anything else is asked, and a node that cannot be
// selected shows a disabled mark only if it is disabled itself.
int CmScriptExplorerCtrl::MarkOf (const Node& node) const
{
    if (node.isFolder && Has (OneDirectory) && IsHierarchical ())
        return NoMark;
    if (!node.isSelectable)
        return !node.isDisabled ? NoMark : HasRadios () ? RadioDisabled : BoxDisabled;
    // Radio buttons have no state for Partly, so a directory that is marked in part is drawn as
    // switched on.
    if (HasRadios ())
        return node.marked == Marked::No ? RadioOff : RadioOn;
    return node.marked == Marked::No ? Unchecked : node.marked == Marked::Yes ? Checked : PartlyChecked;
}

// `marked` is what counts; the views hold a copy for drawing, and only where the options allow
// marks. A node need not be shown, so item and row may be null.
void CmScriptExplorerCtrl::SetMark (Node& node, Marked marked)
{
    node.marked = marked;
    if (node.item && Has (SelectInTree))
        tree_->setMark (*node.item, MarkOf (node));
    if (node.row && Has (SelectInList))
        list_->setMark (*node.row, MarkOf (node));
}

// After changes to many nodes.
void CmScriptExplorerCtrl::ShowMarks (Node& parent)
{
    for (const auto& node : parent.children)
    {
        // Set directly, with the painting left to the two updates below. Qt merges such requests,
        // so the recursion does not repaint at every level. `parent` itself is not refreshed.
        if (node->item && Has (SelectInTree))
            node->item->mark = MarkOf (*node);
        if (node->row && Has (SelectInList))
            node->row->mark = MarkOf (*node);
        ShowMarks (*node);
    }
    tree_->viewport ()->update ();
    list_->viewport ()->update ();
}

bool CmScriptExplorerCtrl::SetBelow (Node& parent, Marked marked)
{
    bool hasChanged = false;
    for (const auto& node : parent.children)
    {
        // Nodes that cannot be selected are passed over when marking but not when clearing, so no
        // old mark stays behind on them.
        if (node->isSelectable || marked == Marked::No)
            hasChanged |= std::exchange (node->marked, marked) != marked;
        hasChanged |= SetBelow (*node, marked);
    }
    return hasChanged;
}

// Compares direct children only, so their own marks have to be up to date: Yes and Yes give Yes,
// Yes and No give Partly, Partly and Partly stay Partly. Without children the result is No.
CmScriptExplorerCtrl::Marked CmScriptExplorerCtrl::MarkOfAll (const Node& parent)
{
    const Marked first = parent.children.empty () ? Marked::No : parent.children.front ()->marked;
    return std::ranges::all_of (parent.children, [first] (const auto& node) { return node->marked == first; })
               ? first
               : Marked::Partly;
}

void CmScriptExplorerCtrl::UpdateAncestors (Node& node)
{
    // Ends below `top_`, which has no parent and gets no mark.
    for (Node* above = node.parent; above && above->parent; above = above->parent)
    {
        const Marked marked = MarkOfAll (*above);
        // The mark of a directory depends on its direct children alone, so once one stays as it
        // was, nothing above it can change either.
        if (above->marked == marked)
            return;
        SetMark (*above, marked);
    }
}

// Derives the marks of directories from what is in them. A node without children cannot be marked
// in part, so Partly becomes No there. With `passDown`, a directory marked Yes hands its mark to
// the selectable nodes below instead and keeps it.
void CmScriptExplorerCtrl::UpdateFolders (Node& parent, bool passDown)
{
    for (const auto& node : parent.children)
        if (node->children.empty ())
            node->marked = node->marked == Marked::Partly ? Marked::No : node->marked;
        else if (passDown && node->marked == Marked::Yes)
            SetBelow (*node, Marked::Yes);
        else
        {
            // The children come first, since MarkOfAll would otherwise read marks that are out of
            // date.
            UpdateFolders (*node, passDown);
            node->marked = MarkOfAll (*node);
        }
}

// The user has clicked the mark, or pressed the space bar.
void CmScriptExplorerCtrl::Toggle (Node& node, std::optional<bool> on)
{
    if (!node.isSelectable || (node.isFolder && Has (OneDirectory) && IsHierarchical ()))
        return;
    // Without `on` the mark flips: No and Partly become Yes, and Yes becomes No. This holds for
    // radio buttons too, so the marked one can be switched off again.
    const Marked marked = on.value_or (node.marked != Marked::Yes) ? Marked::Yes : Marked::No;
    if (marked == node.marked)
        return;
    if (HasRadios () && marked == Marked::Yes)
    {
        // The old choice goes before the new one is set: in the whole tree for Single, otherwise
        // among the siblings only.
        if (Has (Single))
            SetBelow (top_, Marked::No);
        else
            for (const auto& other : node.parent->children)
                other->marked = Marked::No;
        ShowMarks (Has (Single) ? top_ : *node.parent);
        if (Has (Single) && node.item)
            tree_->setCurrentItem (node.item);
    }
    SetMark (node, marked);
    if (SpreadsMarks ())
    {
        // First down, then up. UpdateAncestors starts at the parent, so the node keeps the mark
        // that it has just been given.
        if (!node.children.empty () && SetBelow (node, marked))
            ShowMarks (node);
        UpdateAncestors (node);
    }
    OnContentChanged ();
}

void CmScriptExplorerCtrl::MarkAll (Scope scope, bool on)
{
    const Marked marked = on ? Marked::Yes : Marked::No;
    // Marks may stand in one directory only, so the ones below the current directory are left out.
    if (scope == Scope::Directory && Has (OneDirectory))
        scope = Scope::List;
    Node& directory = scope == Scope::Tree ? top_ : CurrentDirectory ();
    bool hasChanged = false;
    // SetBelow reaches all levels but not the directory itself. The list takes only selectable
    // entries that are no directories, and the exchange stands last in its condition so that it
    // touches no others.
    if (scope != Scope::List)
        hasChanged = SetBelow (directory, marked);
    else
        for (const auto& node : directory.children)
            if (!node->isFolder && node->isSelectable && std::exchange (node->marked, marked) != marked)
                hasChanged = true;
    if (!hasChanged)
        return;
    // From the top, because directories above the current one can change as well. Nothing is
    // passed down, as the entries already have their marks.
    if (SpreadsMarks ())
        UpdateFolders (top_, false);
    ShowMarks (top_);
    OnContentChanged ();
}

// ---- Values

// Only the entries of the first directory that has a marked one keep their marks.
void CmScriptExplorerCtrl::KeepOneDirectory ()
{
    const auto find = [] (const auto& self, Node& parent) -> Node*
    {
        for (const auto& node : parent.children)
        {
            if (!node->isFolder && node->marked == Marked::Yes)
                return node.get ();
            if (Node* const found = self (self, *node))
                return found;
        }
        return nullptr;
    };
    // The marked siblings are collected before SetBelow wipes all marks, and get theirs back
    // afterwards.
    Node* const first = find (find, top_);
    std::vector<Node*> kept;
    if (first)
        for (const auto& node : first->parent->children)
            if (!node->isFolder && node->marked == Marked::Yes)
                kept.push_back (node.get ());
    SetBelow (top_, Marked::No);
    for (Node* const node : kept)
        node->marked = Marked::Yes;
    // An entry that the tree does not show is represented by its directory.
    if (first)
        tree_->setCurrentItem (first->item ? first->item : first->parent->item);
}

void CmScriptExplorerCtrl::SetMarked (const CwSTable& rows)
{
    const CuMsgSuppress quiet;
    isFilling_ = true;
    SetBelow (top_, Marked::No);
    for (std::int64_t i = 0;
         i < (Has (Single) ? std::min<std::int64_t> (rows.GetRowCount (), 1) : rows.GetRowCount ()); ++i)
    {
        CwSValue id = rows.Row (i)[0], flags = rows.Row (i)[1];
        // A row that cannot be read ends the loop, but the rows before it still count and the
        // steps below still run.
        if (!CwSValue::ConvertToType (0, id, CwSType::String) || !CwSValue::ConvertToType (0, flags, CwSType::String))
            break;
        const auto found = ids_.find (CuStrLowerCopy (id.GetString ()));
        if (found == ids_.end ())
            continue;
        // Prefers the exact spelling. With "Abc" and then "ABC" in the tree, "Abc" is found
        // through the twin of "ABC", while "abc" matches neither and falls back to "ABC", the last
        // one.
        Node* exact = found->second;
        while (exact && exact->id != id.GetString ())
            exact = exact->twin;
        Node& node = exact ? *exact : *found->second;
        // The first bit wins, so "3" means marked. A "2" lasts only with Flat and without
        // OneDirectory; otherwise the steps after the loop clear it or work it out anew.
        const std::int64_t bits = CuStrToSInt64 (flags.GetString ());
        if (bits & 1)
        {
            node.marked = Marked::Yes;
            if (Has (Single) && node.item)
                tree_->setCurrentItem (node.item);
        }
        else if (bits & 2 && node.isFolder)
            node.marked = Marked::Partly;
    }
    // At most one of these two steps runs, since SpreadsMarks is false with OneDirectory.
    if (Has (OneDirectory))
        KeepOneDirectory ();
    if (SpreadsMarks ())
        UpdateFolders (top_, Has (PassMarksDown));
    ShowMarks (top_);
    ShowDirectory (true);
    isFilling_ = false;
}

std::string CmScriptExplorerCtrl::GetMarked (CwSTable& rows, std::string_view ownMessage) const
{
    const auto add = [&] (const auto& self, const Node& parent) -> void
    {
        for (const auto& node : parent.children)
        {
            // A directory without children counts as an entry. Others are added only with
            // AddDirectories, and stand before what is in them.
            if (node->marked != Marked::No && (node->children.empty () || Has (AddDirectories)))
                rows.AddRow (std::array {CwSValue::String (node->id),
                                         CwSValue::String (node->marked == Marked::Yes ? "1" : "2"),
                                         CwSValue::String ("")});
            self (self, *node);
        }
    };
    add (add, top_);
    // Counts all rows of the table, including directories and whatever it held before the call.
    // The rows stay in it even when a message is returned.
    if (setup_.minSelect <= 0 || rows.GetRowCount () >= setup_.minSelect)
        return {};
    if (!ownMessage.empty ())
        return std::string (ownMessage);
    static const CuText texts[2][2] = {
        {{"Bitte wählen Sie mindestens [*] Einträge im Baum aus.",
          "Please select at least [*] entries from the tree."},
         {"Bitte wählen Sie mindestens einen der Einträge im Baum aus.",
          "Please select at least one entry from the tree."}},
        {{"Bitte wählen Sie mindestens [*] Einträge im Baum oder in der Liste aus.",
          "Please select at least [*] entries from the tree or the list."},
         {"Bitte wählen Sie mindestens einen der Einträge im Baum oder in der Liste aus.",
          "Please select at least one entry from the tree or the list."}}};
    return CuFormat (texts[HasColumns ()][setup_.minSelect == 1], setup_.minSelect);
}

// ---- Finding what is marked

// From the current one on, and around the end.
void CmScriptExplorerCtrl::FindMarked (UiTree& view, bool forward)
{
    if (!Has (&view == tree_.get () ? SelectInTree : SelectInList) || !view.root ())
        return;
    // Item and Row are separate types under UiTreeItem, so the view has to decide which cast is
    // valid.
    const auto nodeOf = [&] (UiTreeItem* item)
    { return &view == tree_.get () ? static_cast<Item*> (item)->node : static_cast<Row*> (item)->node; };
    bool hasWrapped = false;
    UiTreeItem* const start = view.current () ? view.current ()
                              : forward       ? view.root ()
                                              : CuStuff::TreePrevItem (view, *view.root (), hasWrapped);
    for (UiTreeItem* item = start;;)
    {
        item = forward ? CuStuff::TreeNextItem (view, *item, hasWrapped)
                       : CuStuff::TreePrevItem (view, *item, hasWrapped);
        // A full round without a hit leaves the current item as it is.
        if (item == start)
            return;
        if (const Node* const node = nodeOf (item); node->isSelectable && node->marked != Marked::No)
        {
            view.setCurrentItem (item);
            return view.scrollToItem (item);
        }
    }
}

// Whether anything below is marked.
bool CmScriptExplorerCtrl::OpenOnlyMarked (Node& parent)
{
    bool hasMarked = false;
    for (const auto& node : parent.children)
    {
        // The deeper levels are done first, as their result decides whether this node opens. A
        // directory that is marked itself but has nothing marked below is closed.
        const bool isBelow = OpenOnlyMarked (*node);
        if (node->item && node->item->childCount () > 0)
            tree_->setOpen (*node->item, isBelow);
        hasMarked |= isBelow || (node->isSelectable && node->marked == Marked::Yes);
    }
    return hasMarked;
}

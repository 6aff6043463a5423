/*
 * Keeps a script's tree of nodes and the items of a tree widget in step. A change goes to the
 * CwSTree base first, which may refuse it, then to the item found through items_, and Changed
 * tells the control. Without an owner the widget part falls away and the nodes remain usable.
 * Marks live in the items and are mirrored in the attribute "Selected". Each item also counts the
 * marks of its children in marksBelow, from which UpdateAncestors works out the nodes above.
 */
#include "ui/trees/CmScriptQtzTree.h"

#include "base/CuFail.h"
#include "base/CuStr.h"
#include "platform/ui/icons.h"
#include "ui/state/CuTreeView.h"
#include "ui/trees/CmScriptQtzColTreeCtrl.h"

#include <QSignalBlocker>

#include <algorithm>

namespace
{
// Places in the image list that UpdateNodeIcons fills first; place 0 stands there for "no icon
// found".
constexpr int closedFolderImage = 1, openFolderImage = 2;
constexpr int noImage = -1; // and no room for one

bool refuse ()
{
    return CuFail (12265, {"Der Befehl wird von diesem Steuerelement nicht unterstützt.",
                           "The command is not supported by this control."});
}

bool isOneOf (std::string_view name, std::initializer_list<std::string_view> names)
{
    return std::ranges::any_of (names, [&] (std::string_view each) { return CuStrIEqual (name, each); });
}
}

CmScriptQtzTree::CmScriptQtzTree (CmScriptQtzColTreeCtrl& owner, Icons icons)
    : owner_ (&owner), icons_ (std::move (icons))
{
    CuUseTreeMarks (Tree ());
}

UiTree& CmScriptQtzTree::Tree () const
{
    return owner_->GetTree ();
}

bool CmScriptQtzTree::HasOption (std::uint64_t options) const
{
    return owner_->HasOption (options);
}

// Hands the result through, so that a method can report the change and return in one statement.
// The control stays silent while it is being filled.
template <class Result>
Result CmScriptQtzTree::Changed (Result result) const
{
    if (owner_)
        owner_->TellChange ();
    return result;
}

CmNodeItem* CmScriptQtzTree::FindNode (Handle node) const
{
    // Null for an unknown handle and also once the owner is gone, when the items in the map must
    // not be touched. Callers' null checks cover both cases.
    const auto found = items_.find (node);
    return owner_ && found != items_.end () ? found->second : nullptr;
}

CwSTree::Handle CmScriptQtzTree::ItemToHandle (const UiTreeItem* item)
{
    return item ? static_cast<const CmNodeItem*> (item)->node : 0;
}

CmNodeItem* CmScriptQtzTree::BelowItem (CmNodeItem* parent, int place) const
{
    return static_cast<CmNodeItem*> (Tree ().itemBelow (parent, place));
}

// --- changes

bool CmScriptQtzTree::Clear ()
{
    if (!CwSTree::Clear ())
        return false;
    // The maps go before the widget's items do, so that nobody finds an item by its handle while
    // the widget destroys it.
    ClearMaps ();
    if (owner_)
        Tree ().clear ();
    return Changed (true);
}

std::optional<CwSTree::Handle> CmScriptQtzTree::InsertNode (std::optional<std::string_view> name,
                                                            std::optional<std::string_view> text, Handle parent,
                                                            Handle after)
{
    const std::optional<Handle> node = CwSTree::InsertNode (name, text, parent, after);
    if (!node || !owner_)
        return node;
    auto item = std::make_unique<CmNodeItem> (*node);
    // The text is shown if there is one, else the name, else a single blank.
    item->setTexts (text ? *text : name.value_or (" "));
    item->image = noImage;
    if (CanSelect (*node))
        item->mark = EmptyBox ();
    const CmNodeItem* const previous = FindNode (after);
    // Behind the third child, at place 2, the new item gets place 3. If the node before it is not
    // known, -1 puts it at the end.
    const int place = after == atStart ? 0 : previous ? Tree ().placeOf (*previous) + 1 : -1;
    CmNodeItem* const above = FindNode (parent);
    // Children without a box are counted too, under NoMark, so that SetMark can later move them to
    // another count.
    if (above)
        ++above->marksBelow[item->mark];
    items_[*node] = static_cast<CmNodeItem*> (Tree ().insert (above, std::move (item), place));
    // Has to follow the insertion, since the ticked children are compared with the number of all
    // children.
    NoticeNewBelow (above);
    // Remembered for SelectPending; of several insertions, the last one wins. A fill must not move
    // the selection.
    if (!owner_->IsFilling ())
        pending_ = *node;
    return Changed (node);
}

// All that is below goes too.
void CmScriptQtzTree::Forget (CmNodeItem& item)
{
    // Clears just the map. It walks the items, so it must run before they are deleted.
    items_.erase (item.node);
    for (int i = 0; i < item.childCount (); ++i)
        Forget (*item.below (i));
}

bool CmScriptQtzTree::DeleteNode (Handle node)
{
    CmNodeItem* const item = FindNode (node);
    if (!CwSTree::DeleteNode (node))
        return false;
    if (item)
    {
        const UiTreeItem* const current = Tree ().current ();
        CmNodeItem* const above = item->above ();
        if (above)
            --above->marksBelow[item->mark];
        Forget (*item);
        {
            // Whoever hears of the new selection may change the tree: only when all is done.
            const QSignalBlocker quiet (Tree ());
            CuStuff::TreeDeleteItem (Tree (), *item);
        }
        // Removing the one empty child among ticked ones can make a partly ticked parent ticked. A
        // ticked parent is left alone: if its last child goes, counting would find none ticked and
        // clear it.
        if (above && above->mark != Checked && SpreadsMarks ())
            UpdateAncestors (above);
        // Takes the place of the signal blocked above, now that items, map and counts agree again.
        if (Tree ().current () != current)
            owner_->TellSelection ();
    }
    return Changed (true);
}

bool CmScriptQtzTree::SetNodeName (Handle node, std::string_view name)
{
    const bool isSet = CwSTree::SetNodeName (node, name);
    if (CmNodeItem* const item = isSet ? FindNode (node) : nullptr)
        item->setTexts (name);
    return Changed (isSet);
}

bool CmScriptQtzTree::SetNodeText (Handle node, std::string_view text)
{
    const bool isSet = CwSTree::SetNodeText (node, text);
    // Name and text share the same columns of the item, so whichever was set last is seen.
    if (CmNodeItem* const item = isSet ? FindNode (node) : nullptr)
        item->setTexts (text);
    return Changed (isSet);
}

bool CmScriptQtzTree::SetAttr (Handle node, std::string_view name, std::string_view value)
{
    const bool isSet = CwSTree::SetAttr (node, name, value);
    if (CmNodeItem* const item = isSet ? FindNode (node) : nullptr)
    {
        // Names match in any case. Attributes outside these two groups may be colours, which
        // GetItemColor reads while drawing, so a repaint is enough.
        if (isOneOf (name, {"Icon", "IconOpen", "IconOverlay"}))
            UpdateNodeIcons (*item);
        else if (isOneOf (name, {"Selectable", "Selected"}))
            UpdateSelectionFromAttrs (*item);
        else
            Tree ().viewport ()->update (); // colours
    }
    return Changed (isSet);
}

bool CmScriptQtzTree::SetAttrs (Handle node, const CwSMap& attributes)
{
    const bool isSet = CwSTree::SetAttrs (node, attributes);
    if (CmNodeItem* const item = isSet ? FindNode (node) : nullptr)
    {
        // Which attributes have changed is not known here, so icons and marks are both worked out
        // again; the icons bring the repaint with them.
        UpdateNodeIcons (*item);
        UpdateSelectionFromAttrs (*item);
    }
    return Changed (isSet);
}

bool CmScriptQtzTree::SetChildOrder (Handle parent, std::span<const Handle> first)
{
    if (!CwSTree::SetChildOrder (parent, first))
        return false;
    // Read back from the nodes instead of taken from the argument, which may name just some of the
    // children, while the widget gets the complete order.
    std::vector<UiTreeItem*> items;
    for (Handle child = parent ? GetFirstChild (parent).value_or (0) : GetRoot (); child && owner_;
         child = GetNextSibling (child).value_or (0))
        items.push_back (FindNode (child));
    if (owner_)
        Tree ().setChildOrder (FindNode (parent), items);
    return true;
}

std::optional<std::int64_t> CmScriptQtzTree::Replace (Handle start, std::string_view find,
                                                      std::string_view replacement, unsigned flags)
{
    if (!owner_)
        return CwSTree::Replace (start, find, replacement, flags);
    refuse ();
    return std::nullopt;
}

bool CmScriptQtzTree::Sort (Handle parent, unsigned flags)
{
    return owner_ ? refuse () : CwSTree::Sort (parent, flags);
}

void CmScriptQtzTree::SelectPending ()
{
    // Cleared before the selection moves: a handler that inserts nodes then can set a new pending
    // node without losing it. A node deleted meanwhile is no longer found, and nothing happens.
    CmNodeItem* const item = FindNode (std::exchange (pending_, 0));
    if (!item)
        return;
    Tree ().scrollToItem (item);
    Tree ().setCurrentItem (item);
}

// --- icons

int CmScriptQtzTree::ImageOf (std::string_view specification, int* overlay)
{
    UiTree& tree = Tree ();
    return AddSpecIconToImageList (knownIcons_, specification, 0, {tree.images, &tree.overlays}, {}, nullptr,
                                   overlay);
}

void CmScriptQtzTree::UpdateNodeIcons (CmNodeItem& item)
{
    UiTree& tree = Tree ();
    const auto attribute = [&] (const char* name) { return GetAttr (item.node, name).value_or (""); };
    const bool isFolder = item.childCount () > 0 || attribute ("Type") == "1";
    const std::string icon = attribute ("Icon"), overlay = attribute ("IconOverlay");
    const std::string& usual = isFolder ? icons_.closedFolder : icons_.leaf;
    // These three must come first in the list, as the folder constants are places in it.
    if (tree.images.empty ())
        tree.images = {platform::iconOf (2344), platform::iconOf (2348), platform::iconOf (2350)};

    int image = ImageOf (icon.empty () ? usual : icon);
    item.overlay = 0;
    // Only the overlay's number is of use here; the returned image is not.
    if (!overlay.empty ())
        ImageOf (overlay, &item.overlay);
    int open = 0;
    if (isFolder)
    {
        const std::string openIcon = attribute ("IconOpen");
        open = ImageOf (openIcon.empty () ? icons_.openFolder : openIcon);
        // With neither image found, the standard pair 1 and 2 is used. If just the open one is
        // missing, the closed one serves for both: 5 and 0 become 5 and 5.
        if (open == 0 && image == 0)
        {
            image = closedFolderImage;
            open = openFolderImage;
        }
        else if (open == 0)
            open = image;
    }
    // Both numbers are set or both are 0. IsFolder and OnItemExpandedHook test closedFolder alone
    // and rely on this.
    const bool hasFolder = image > 0 && open > 0;
    item.closedFolder = hasFolder ? image : 0;
    item.openFolder = hasFolder ? open : 0;
    // An item that has nothing but an overlay keeps image 0, because noImage would leave no room
    // for the overlay.
    item.image = hasFolder && item.isExpanded () ? open : image > 0 || item.overlay > 0 ? image : noImage;
    tree.viewport ()->update ();
}

// --- boxes and radio buttons

// From a node to all below it, and from there to those above.
bool CmScriptQtzTree::SpreadsMarks () const
{
    using Options = CmScriptColTreeCtrl;
    // Radio buttons and flat selection treat each node by itself, so there marks move neither down
    // nor up.
    return HasOption (Options::AnySelection) && !HasOption (Options::AnyRadio | Options::FlatSelection);
}

bool CmScriptQtzTree::IsSet (Handle node, const char* attribute) const
{
    return CuStrIEqual (GetAttr (node, attribute).value_or (""), "y");
}

bool CmScriptQtzTree::CanSelect (Handle node) const
{
    using Options = CmScriptColTreeCtrl;
    // False without an owner, so code that asks this first does not reach for the missing widget.
    return owner_ &&
           (HasOption (Options::SelectAllNodes) || (HasOption (Options::SelectNodes) && IsSet (node, "Selectable")));
}

int CmScriptQtzTree::EmptyBox () const
{
    return HasOption (CmScriptColTreeCtrl::AnyRadio) ? RadioOff : Unchecked;
}

void CmScriptQtzTree::SetMark (CmNodeItem& item, int mark)
{
    // An existing item's mark must change through here: a change made directly would leave the
    // parent's counts wrong, and with them every later UpdateAncestors.
    if (CmNodeItem* const parent = item.above ())
    {
        --parent->marksBelow[item.mark];
        ++parent->marksBelow[mark];
    }
    Tree ().setMark (item, mark);
}

// The node itself changes without telling anybody.
void CmScriptQtzTree::SetNodeState (CmNodeItem& item, int mark)
{
    // The mark comes first, because IsSelected reads it from the item below.
    SetMark (item, mark);
    // Assumes that the mark was set directly; UpdateAncestors sets the flag afterwards where it
    // has counted.
    item.isCounted = false;
    const CuMsgSuppress quiet; // a text node has no attributes
    // Calls the base on purpose: this class's own SetAttr would bring the attribute back here as a
    // new selection and report a change.
    CwSTree::SetAttr (item.node, "Selected", mark == PartlyChecked ? "/" : IsSelected (item) ? "y" : "");
}

void CmScriptQtzTree::UpdateSelectionFromAttrs (CmNodeItem& item)
{
    if (CanSelect (item.node))
    {
        // Both are read before anything changes, as setting the mark rewrites "Selected". A node
        // that has just become selectable first gets an empty box, so that SetNodeSelected starts
        // from a proper mark.
        const bool isOn = IsSet (item.node, "Selected"), isNew = item.mark == NoMark;
        if (isNew)
            SetMark (item, EmptyBox ());
        SetNodeSelected (item, isOn ? Selection::On : Selection::Off);
        // One more empty box can turn a parent that was ticked by counting into a partly ticked
        // one.
        if (isNew)
            NoticeNewBelow (item.above ());
    }
    else if (item.mark != NoMark)
        SetNodeState (item, NoMark);
}

void CmScriptQtzTree::SwitchOffBelow (CmNodeItem* parent, bool isRecursive)
{
    for (int i = 0; i < Tree ().countBelow (parent); ++i)
    {
        // A node without a button is passed over itself, but the nodes below it are still visited.
        // A null parent stands for the top level.
        CmNodeItem& item = *BelowItem (parent, i);
        if (item.mark != RadioOff && CanSelect (item.node))
            SetNodeState (item, RadioOff);
        if (isRecursive)
            SwitchOffBelow (&item, true);
    }
}

// Ends at nodes that have the mark already.
void CmScriptQtzTree::SetStateBelow (CmNodeItem& parent, int mark)
{
    // Does not go below a node without a box; what lies there keeps its marks.
    for (int i = 0; i < parent.childCount (); ++i)
        if (CmNodeItem& item = *parent.below (i); item.mark != mark && CanSelect (item.node))
        {
            SetNodeState (item, mark);
            SetStateBelow (item, mark);
        }
}

// Nodes without a box count as not ticked. But what was ticked as a whole stays so while no box below it is empty.
void CmScriptQtzTree::UpdateAncestors (CmNodeItem* item)
{
    // Ends at the first node without a box, even if others above it have one.
    for (; item && CanSelect (item->node); item = item->above ())
    {
        const int checked = item->marksBelow[Checked], partly = item->marksBelow[PartlyChecked];
        // Holds for a node ticked directly, not by counting. With three children, two ticked and
        // one without a box, it stays ticked; any other node gets PartlyChecked, since 2 is not 3.
        const bool isWhole = item->mark == Checked && !item->isCounted && item->marksBelow[Unchecked] + partly == 0;
        const int mark = isWhole || (checked > 0 && checked == item->childCount ()) ? Checked
                         : checked + partly > 0                                     ? PartlyChecked
                                                                                    : Unchecked;
        // The nodes above depend on this mark, not on what is below it, so they need no change
        // either.
        if (item->mark == mark)
            return;
        SetNodeState (*item, mark);
        // Must follow SetNodeState, which clears the flag.
        item->isCounted = true;
    }
}

// A node that is ticked because all below it are is so no longer; one that the script has ticked before stays.
void CmScriptQtzTree::NoticeNewBelow (CmNodeItem* item)
{
    // Without a ticked child, a new empty box cannot alter what was counted, and a node that was
    // ticked while it had no children stays ticked.
    if (item && SpreadsMarks () && item->marksBelow[Checked] > 0)
        UpdateAncestors (item);
}

bool CmScriptQtzTree::SetNodeSelected (CmNodeItem& item, Selection selection)
{
    using Options = CmScriptColTreeCtrl;
    if (!CanSelect (item.node))
        return false;
    // Toggling a partly ticked box ticks it, since only Checked and RadioOn count as on.
    const bool isOn =
        selection == Selection::Toggle ? item.mark != Checked && item.mark != RadioOn : selection == Selection::On;
    const bool isRadio = HasOption (Options::AnyRadio);
    const int mark = isRadio ? (isOn ? RadioOn : RadioOff) : (isOn ? Checked : Unchecked);
    // The result says whether anything changed; Mark sends its event by it.
    if (item.mark == mark)
        return false;
    if (mark == RadioOn)
    {
        // The button that was on goes off before the new one goes on: anywhere in the tree with
        // OneNodeOnly, else among the siblings.
        const bool isWholeTree = HasOption (Options::OneNodeOnly);
        SwitchOffBelow (isWholeTree ? nullptr : item.above (), isWholeTree);
    }
    SetNodeState (item, mark);
    if (SpreadsMarks ())
    {
        // The node's own mark is set by now, so the nodes above count it as it will stay.
        SetStateBelow (item, mark);
        UpdateAncestors (item.above ());
    }
    return true;
}

/*
 * Turns what happens in a column tree into events for a script and applies the script's answers to
 * the tree. The hooks build a TreeEvent and hand it to OnTreeEvent, which a derived class
 * implements; nodes travel as handles, with 0 for none. The nodes themselves live in nodes_, which
 * calls back through TellChange and TellSelection. While SetContent fills the tree, isFilling_
 * keeps both quiet. A drag runs through CanDragItem, CanDropItem and OnDropDone, which share
 * dropAnswer_.
 */
#include "ui/trees/CmScriptQtzColTreeCtrl.h"

#include "base/CuFail.h"
#include "base/CuInteger.h"
#include "base/CuListText.h"
#include "ui/state/CuTreeView.h"

#include <utility>

// The node tree reaches the widget through GetTree () in its own constructor. That works because
// the base class is built before the members.
CmScriptQtzColTreeCtrl::CmScriptQtzColTreeCtrl (QWidget* parent, const Definition& definition,
                                                CmScriptQtzTree::Icons icons)
    : CmScriptColTreeCtrl (parent, definition), nodes_ (new CmScriptQtzTree (*this, std::move (icons)))
{
}

CmScriptQtzColTreeCtrl::~CmScriptQtzColTreeCtrl ()
{
    // Others may hold the node tree longer than this control lives. Its methods test their owner
    // for null, so it must be cut loose before the widget goes.
    nodes_->Detach ();
}

// --- content

void CmScriptQtzColTreeCtrl::TellChange ()
{
    if (!isFilling_)
        OnContentChanged ();
}

void CmScriptQtzColTreeCtrl::SetContent (const CwSTree* source)
{
    const CuMsgSuppress quiet;
    // Restoring the former value, rather than false, keeps a fill within another fill from ending
    // the outer one's silence.
    const bool wasFilling = std::exchange (isFilling_, true);
    LockRedraw (true);
    nodes_->Clear ();
    if (source)
        CopyTree (*source, source->GetRoot (), 0);
    LockRedraw (false);
    isFilling_ = wasFilling;
    // Comes last, since the stored state can only be applied to nodes that are there again.
    LoadStateQuiet ();
}

bool CmScriptQtzColTreeCtrl::CopyTree (const CwSTree& source, Handle first, Handle parent)
{
    const CmNodeItem* const above = nodes_->FindNode (parent);
    // The copies go behind the children already present, so their old number is the place of the
    // first copy. With 3 children before, the walk below starts at place 3 and ends at the item
    // following everything below the parent. At the top level there is no such item, and the walk
    // runs to the end of the tree. Nothing to copy (first is 0) counts as success.
    const int old = GetTree ().countBelow (above);
    if (first == 0 || !nodes_->CopySubtree (source, first, parent))
        return first == 0;
    // Only now is known which of the new nodes are folders.
    const UiTreeItem* const end =
        above ? GetTree ().next (GetTree ().lastBelow (const_cast<CmNodeItem*> (above))) : nullptr;
    for (UiTreeItem* item = GetTree ().itemBelow (above, old); item && item != end; item = GetTree ().next (item))
        nodes_->UpdateNodeIcons (static_cast<CmNodeItem&> (*item));
    return true;
}

CmScriptQtzColTreeCtrl::NodeState CmScriptQtzColTreeCtrl::GetNodeState (Handle node) const
{
    const CmNodeItem* const item = nodes_->FindNode (node);
    return !item ? NodeState::None : item->isExpanded () ? NodeState::Expanded : NodeState::Collapsed;
}

void CmScriptQtzColTreeCtrl::SetNodeState (Handle node, NodeState state, bool isRecursive)
{
    using CuStuff::TreeAction;
    // Any state other than Expanded collapses, None included.
    const TreeAction action = state == NodeState::Expanded ? TreeAction::Expand : TreeAction::Collapse;
    CmNodeItem* const item = nodes_->FindNode (node);
    if (isRecursive)
        CuStuff::TreeExpandAll (GetTree (), item, action, true);
    else if (item)
        CuStuff::TreeExpandNode (GetTree (), *item, action);
}

void CmScriptQtzColTreeCtrl::LockRedraw (bool lock)
{
    locks_ += lock ? 1 : -1;
    // Only the first lock and the last release reach the widget: on, on, off, off gives 1, 2, 1, 0
    // and switches at the first and the last step. Each lock therefore needs its release.
    if (locks_ == (lock ? 1 : 0))
        GetTree ().setUpdatesEnabled (!lock);
}

// --- events

void CmScriptQtzColTreeCtrl::Mark (UiTreeItem& item)
{
    auto& node = static_cast<CmNodeItem&> (item);
    const Handle handle = node.node;
    // Toggling ticks an empty or partly ticked box and clears a ticked one. It fails for a node
    // that cannot be selected, and then the script hears nothing.
    if (nodes_->SetNodeSelected (node, CmScriptQtzTree::Selection::Toggle))
        OnTreeEvent ({.event = Event::NodeMarked, .node = handle});
}

void CmScriptQtzColTreeCtrl::OnStateIconClickHook (UiTreeItem& item)
{
    Mark (item);
}

bool CmScriptQtzColTreeCtrl::IsFolder (const UiTreeItem& item) const
{
    // A node that has the type of a folder counts as one even while it is empty; UpdateNodeIcons
    // then leaves it a closedFolder image.
    return item.childCount () > 0 || static_cast<const CmNodeItem&> (item).closedFolder > 0;
}

void CmScriptQtzColTreeCtrl::OnLeafActivated (UiTreeItem& item)
{
    OnTreeEvent ({.event = Event::DoubleClick, .node = CmScriptQtzTree::ItemToHandle (&item)});
}

void CmScriptQtzColTreeCtrl::OnItemExpandedHook (UiTreeItem& item, bool open)
{
    const auto& node = static_cast<const CmNodeItem&> (item);
    // closedFolder is 0 unless UpdateNodeIcons has found a pair of folder images; other nodes keep
    // their image when they open.
    if (node.closedFolder > 0)
        item.image = open ? node.openFolder : node.closedFolder;
}

void CmScriptQtzColTreeCtrl::OnSelectionChangedHook ()
{
    if (!isFilling_)
        OnTreeEvent ({.event = Event::SelectionChanged, .node = GetActNode ()});
}

void CmScriptQtzColTreeCtrl::OnSortRequestedHook ()
{
    OnTreeEvent ({.event = Event::SortColumn, .node = GetActNode ()});
}

void CmScriptQtzColTreeCtrl::OnKey (int key, Qt::KeyboardModifiers modifiers)
{
    // With marks in use, the space bar belongs to them and does not reach the script as a key,
    // even if no item is current.
    if (key == ' ' && HasOption (AnySelection))
    {
        if (UiTreeItem* const item = GetTree ().current ())
            Mark (*item);
        return;
    }
    // The event carries the held keys as bits in startNode: Ctrl and Shift together give 1 + 4 =
    // 5.
    const int held = (modifiers & Qt::ControlModifier ? 1 : 0) | (modifiers & Qt::AltModifier ? 2 : 0) |
                     (modifiers & Qt::ShiftModifier ? 4 : 0);
    OnTreeEvent ({.event = Event::KeyDown, .node = GetActNode (), .id = key, .startNode = held});
}

std::vector<std::int64_t> CmScriptQtzColTreeCtrl::GetDisabledCommands ()
{
    std::vector<std::int64_t> ids;
    // An answer such as "3|7" greys the entries 3 and 7; no answer and an empty one grey nothing.
    const std::string answer = OnTreeEvent ({.event = Event::PreshowMenu, .node = GetActNode ()}).value_or ("");
    if (!answer.empty ())
        for (const std::string& id : CuSplit (answer, '|'))
            ids.push_back (CuStrToSInt64 (id));
    return ids;
}

void CmScriptQtzColTreeCtrl::OnCommand (std::int64_t id, CommandKind kind)
{
    if (kind == CommandKind::Definition)
        OnTreeEvent ({.event = Event::Menu, .node = GetActNode (), .id = id});
    else
        GotoMarked (kind == CommandKind::NextMarked);
}

void CmScriptQtzColTreeCtrl::GetItemColor (const UiTreeItem& item, bool isSelected, bool isText, QColor& color) const
{
    const char* const name = isText ? (isSelected ? "ColSelText" : "ColText") : (isSelected ? "ColSelBk" : "ColBk");
    // Read anew for each call, so a colour set by the script shows with the next repaint. Without
    // the attribute, color keeps what the caller has put in.
    const std::string value = nodes_->GetAttr (CmScriptQtzTree::ItemToHandle (&item), name).value_or ("");
    if (value.empty ())
        return;
    // For example 33023, which is 0x80FF, gives red 255, green 128 and blue 0.
    const std::int64_t number = CuStrToSInt64 (value); // red in the lowest byte
    color = QColor (number & 0xFF, number >> 8 & 0xFF, number >> 16 & 0xFF);
}

void CmScriptQtzColTreeCtrl::OnScriptTimer ()
{
    OnTreeEvent ({.event = Event::Timer, .node = GetActNode ()});
}

bool CmScriptQtzColTreeCtrl::CanDragItem (UiTreeItem* item)
{
    // Forgets the last drag's answer, so that the script is asked again even over the same place.
    // Without an answer of 1 the drag does not start.
    dropAnswer_ = {};
    const Handle node = CmScriptQtzTree::ItemToHandle (item);
    const auto answer = OnTreeEvent ({.event = Event::StartDrag, .node = node, .startNode = node});
    return answer && CuStrToSInt64 (*answer) == 1;
}

UiTreeItem* CmScriptQtzColTreeCtrl::CanDropItem (const CmTreeDragDrop& drag, UiTreeItem* item,
                                                 CmTreeDragDrop::Position& position)
{
    if (!drag.GetDraggedItem ()) // whoever has filled the tree anew meanwhile has removed it
        return nullptr;
    const Handle node = CmScriptQtzTree::ItemToHandle (item);
    if (node != dropAnswer_.asked || position != dropAnswer_.askedPosition)
    {
        // The place is noted before the script is asked, with no target yet. An answer that is
        // missing or has fewer than two parts thus stays a refusal, and is not asked for again
        // until the place changes.
        dropAnswer_ = {.asked = node, .askedPosition = position};
        const auto answer = OnTreeEvent ({.event = Event::CheckDragTarget,
                                          .node = node,
                                          .id = static_cast<int> (position),
                                          .startNode = CmScriptQtzTree::ItemToHandle (drag.GetDraggedItem ())});
        if (const std::vector<std::string> parts = CuSplit (answer.value_or (""), '|'); parts.size () >= 2)
        {
            // "12|2" means node 12 at position 2. The script may name another node than the one
            // under the mouse; a position outside 1 to 3 becomes None.
            dropAnswer_.node = CuStrToSInt64 (parts[0]);
            const std::int64_t where = CuStrToSInt64 (parts[1]);
            dropAnswer_.position =
                where >= 1 && where <= 3 ? CmTreeDragDrop::Position (where) : CmTreeDragDrop::Position::None;
        }
    }
    position = dropAnswer_.position;
    // Looked up by handle every time, because the node may have been removed since the script
    // named it; then there is no target.
    return nodes_->FindNode (dropAnswer_.node);
}

void CmScriptQtzColTreeCtrl::OnDropDone (const CmTreeDragDrop& drag, bool isCopy)
{
    dropAnswer_ = {};
    if (!drag.GetDraggedItem ())
        return;
    OnTreeEvent ({.event = Event::FinishDrag,
                  .node = CmScriptQtzTree::ItemToHandle (drag.GetDropItem ()),
                  .id = static_cast<int> (drag.GetDropPosition ()),
                  .startNode = CmScriptQtzTree::ItemToHandle (drag.GetDraggedItem ()),
                  .isCopy = isCopy});
}

// Round the whole tree, back to where it began.
void CmScriptQtzColTreeCtrl::GotoMarked (bool forward)
{
    const CColumnTreeCtrl& tree = GetTree ();
    if (!HasOption (AnySelection) || !tree.root ())
        return;
    bool wrapped = false;
    const UiTreeItem* start = tree.current ();
    if (!start)
        start = forward ? tree.root () : CuStuff::TreePrevItem (tree, *tree.root (), wrapped);
    const auto step = [&] (const UiTreeItem& item)
    { return forward ? CuStuff::TreeNextItem (tree, item, wrapped) : CuStuff::TreePrevItem (tree, item, wrapped); };
    // The starting node is not tested itself. If no other node is marked, the walk comes back to
    // it and the selection stays as it is.
    for (const UiTreeItem* item = step (*start); item != start; item = step (*item))
        if (CmScriptQtzTree::IsSelected (*item))
        {
            nodes_->SetPendingSelect (item);
            return nodes_->SelectPending ();
        }
}

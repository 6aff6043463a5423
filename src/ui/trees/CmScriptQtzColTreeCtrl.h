// A column tree that belongs to a script: the script owns its nodes, and answers what happens in it. Whoever derives
// from this class, a form's field, brings the events to the script.
#pragma once

#include "ui/trees/CmScriptColTreeCtrl.h"
#include "ui/trees/CmScriptQtzTree.h"

#include <optional>

class CwScript;

class CmScriptQtzColTreeCtrl : public CmScriptColTreeCtrl
{
public:
    using Handle = CwSTree::Handle;

    CmScriptQtzColTreeCtrl (QWidget* parent, const Definition& definition, CmScriptQtzTree::Icons icons = {});
    ~CmScriptQtzColTreeCtrl () override;

    CmScriptQtzTree& GetNodes () const { return *nodes_; }
    Handle GetActNode () const { return CmScriptQtzTree::ItemToHandle (GetTree ().current ()); }
    int GetSortColumn () const { return GetTree ().IsSortable () ? GetTree ().GetSortColumn () : 0; }

    // In place of what is there; none leaves the tree empty. Nobody hears of it, and the stored state comes back.
    void SetContent (const CwSTree* source);

    // Behind the children of the parent. The nodes of the source begin with the given one and its siblings.
    bool CopyTree (const CwSTree& source, Handle first, Handle parent);

    struct SortRequest
    {
        bool isExtended = false; // by columns and their types; else by the whole texts
        bool isRecursive = false;
        bool isDescending = false; // extended only
        int column = 0;            // from 1; 0: none
        std::vector<CwSType> types;
    };
    // The callback is a function of the engine's script; empty: the texts decide.
    bool SortNodes (CwScript* engine, std::string_view callback, Handle parent, const SortRequest& request);

    enum class NodeState
    {
        None, // there is no such node
        Expanded,
        Collapsed
    };
    NodeState GetNodeState (Handle node) const;
    void SetNodeState (Handle node, NodeState state, bool isRecursive);
    void SelectNode (Handle node) { nodes_->SetPendingSelect (nodes_->FindNode (node)); }

    // Counted: the tree is drawn again when the last one is gone.
    void LockRedraw (bool lock);

    // For the tree of nodes.
    bool IsFilling () const { return isFilling_; }
    void TellChange ();
    void TellSelection () { OnSelectionChangedHook (); }

protected:
    enum class Event
    {
        PreshowMenu = 1, // answer: the numbers of the entries to grey, with bars between them
        Menu = 2,
        DoubleClick = 3,
        StartDrag = 4,       // answer: 1 allows it
        CheckDragTarget = 5, // answer: node and position, with a bar between them
        FinishDrag = 6,
        SelectionChanged = 7,
        Init = 8,
        KeyDown = 9,
        Validate = 10,
        Timer = 11,
        SortColumn = 12,
        NodeMarked = 13
    };
    struct TreeEvent
    {
        Event event;
        Handle node = 0;
        std::int64_t id = 0;
        Handle startNode = 0;
        bool isCopy = false;
    };

    virtual void OnContentChanged () = 0; // by the script

    // The script's answer; nothing where it has no handler, or is busy.
    virtual std::optional<std::string> OnTreeEvent (const TreeEvent& event) = 0;

    void OnStateIconClickHook (UiTreeItem& item) override;
    bool IsFolder (const UiTreeItem& item) const override;
    void OnLeafActivated (UiTreeItem& item) override;
    void OnItemExpandedHook (UiTreeItem& item, bool open) override;
    void OnSelectionChangedHook () override;
    void OnSortRequestedHook () override;
    void OnKey (int key, Qt::KeyboardModifiers modifiers) override;
    std::vector<std::int64_t> GetDisabledCommands () override;
    void OnCommand (std::int64_t id, CommandKind kind) override;
    void GetItemColor (const UiTreeItem& item, bool isSelected, bool isText, QColor& color) const override;
    void OnScriptTimer () override;
    bool CanDragItem (UiTreeItem* item) override;
    UiTreeItem* CanDropItem (const CmTreeDragDrop& drag, UiTreeItem* item,
                             CmTreeDragDrop::Position& position) override;
    void OnDropDone (const CmTreeDragDrop& drag, bool isCopy) override;

private:
    class Order;

    void Mark (UiTreeItem& item);
    void GotoMarked (bool forward);
    bool SortChildren (Handle parent, Order& order, bool isRecursive);

    // A drop is checked with every move of the mouse; the script is asked once for each place.
    struct DropAnswer
    {
        Handle asked = 0;
        CmTreeDragDrop::Position askedPosition {};
        Handle node = 0;
        CmTreeDragDrop::Position position {};
    };

    CwSRef<CmScriptQtzTree> nodes_;
    DropAnswer dropAnswer_;
    bool isFilling_ = false;
    int locks_ = 0;
};

// A column tree as forms show it: with a menu that the definition brings, with dragging of nodes, and with a place in
// the registry where it keeps how it looked. What happens in it reaches a few operations that do nothing here.
#pragma once

#include "platform/ui/UiTimers.h"
#include "ui/trees/CColumnTreeCtrl.h"
#include "ui/trees/CmActionPane.h"
#include "ui/trees/CmTreeDragDrop.h"

#include <cstdint>
#include <memory>
#include <string>
#include <vector>

class CmScriptColTreeCtrl : public CmActionPane
{
public:
    enum Option : std::uint64_t
    {
        CompactButton = 1ull << 2,
        OneNodeOnly = 1ull << 16,
        FlatSelection = 1ull << 17, // marks do not spread to children and parents
        NoMenu = 1ull << 18,
        NoLines = 1ull << 19,
        NoLinesAtRoot = 1ull << 20,
        NoButtons = 1ull << 21,
        DragAndDrop = 1ull << 22,
        ControlToCopy = 1ull << 23,
        DragToDelete = 1ull << 24,
        DropInBetween = 1ull << 25,
        NoGrid = 1ull << 26,
        ReportKeys = 1ull << 27,
        WantReturn = 1ull << 30,
        OneNodePerParent = 1ull << 31,
        SelectNodes = 1ull << 32, // those that allow it
        SelectAllNodes = 1ull << 33,
        SortColumns = 1ull << 35,

        AnyRadio = OneNodeOnly | OneNodePerParent,
        AnySelection = SelectNodes | SelectAllNodes
    };

    struct Definition
    {
        std::string key; // in the registry; empty: nothing is kept
        std::uint64_t options = 0;
        std::vector<std::string> titles;
        std::vector<std::string> menu; // text, number, text, number ...; "||" stands before the keys of an entry
        std::vector<int> stretchColumns;
    };

    CmScriptColTreeCtrl (QWidget* parent, const Definition& definition);
    ~CmScriptColTreeCtrl () override;

    // False where the menu could not be read; the reason is among the thread's messages.
    bool IsUsable () const { return isUsable_; }

    bool HasOption (std::uint64_t options) const { return definition_.options & options; } // any of them
    CColumnTreeCtrl& GetTree () const;

    // Columns that came from the registry stay, unless `force` is set.
    void SetHeader (std::span<const int> widths, bool force, bool onlyEnlarge);
    bool LoadStateQuiet (); // false where nothing is stored of the tree
    void SaveStateQuiet () const;

    void SetScriptTimer (int milliseconds); // 0 stops it

protected:
    enum class CommandKind
    {
        Definition,
        PreviousMarked,
        NextMarked
    };

    virtual void OnStateIconClickHook (UiTreeItem&) {}
    virtual bool IsFolder (const UiTreeItem& item) const { return item.childCount () > 0; }
    virtual void OnLeafActivated (UiTreeItem&) {}
    virtual void OnItemExpandedHook (UiTreeItem&, bool) {}
    virtual void OnSelectionChangedHook () {}
    virtual void OnSortRequestedHook () {}
    virtual void OnKey (int, Qt::KeyboardModifiers) {}
    virtual std::vector<std::int64_t> GetDisabledCommands () { return {}; }
    virtual void OnCommand (std::int64_t, CommandKind) {}
    virtual void OnFocusPart0 () {}
    virtual void GetItemColor (const UiTreeItem&, bool, bool, QColor&) const {} // selected, text
    virtual void OnScriptTimer () {}
    virtual bool CanDragItem (UiTreeItem* item) { return item; }
    virtual UiTreeItem* CanDropItem (const CmTreeDragDrop& drag, UiTreeItem* item, CmTreeDragDrop::Position&)
    {
        return item == drag.GetDraggedItem () ? nullptr : item;
    }
    virtual void OnDropDone (const CmTreeDragDrop&, bool) {} // copied

    bool HasMenu () const override { return !entries_.empty (); }
    void FillMenu (UiMenu& menu) override;
    void OnMenuCommand (int command) override;
    bool keyBefore (QWidget* control, const QKeyEvent& key) override;
    void keyReleaseEvent (QKeyEvent* event) override;
    bool event (QEvent* event) override;

private:
    class MyTree;
    class MyDragDrop;

    struct Entry
    {
        std::string text; // empty: a line
        std::int64_t id = 0;
        CommandKind kind = CommandKind::Definition;
    };

    bool ReadMenu ();
    void InitDragDrop ();

    const Definition definition_;
    std::vector<Entry> entries_;
    bool isUsable_ = false, areColumnsRestored_ = false;
    UiTimers timers_;
    std::unique_ptr<MyDragDrop> drag_;
    std::unique_ptr<MyTree> tree_;
};

// Shows a script's tree as people know their files: directories at the left, and the entries of the current one at the
// right, with columns that the script chooses. Without columns there is only the tree.
//
// Nodes can be marked, with boxes or as radio buttons, in the tree, in the list or in both. Usually a directory follows
// what is in it, and the other way round.
#pragma once

#include "drawing/CuIconSpec.h"
#include "platform/ui/UiKeys.h"
#include "platform/ui/UiReportList.h"
#include "script/value/CwSValue.h"
#include "ui/trees/CDragBar.h"
#include "ui/trees/CuDescription.h"

#include <cstdint>
#include <memory>
#include <optional>
#include <string>
#include <string_view>
#include <unordered_map>
#include <vector>

class CwSTable;
class CwSTree;
class UiMenu;

class CmScriptExplorerCtrl : public QWidget, public UiKeys
{
public:
    enum Option : std::uint64_t
    {
        OpenAll = 1,
        KeepOpen = 2, // nobody can close a directory
        Sorted = 4,
        FilesInTree = 0x400,
        SelectInTree = 0x800,
        SelectInList = 0x1000,
        OneDirectory = 0x2000,   // whose entries are marked; marks elsewhere go
        PassMarksDown = 0x4000,  // those of directories, when values are set
        AddDirectories = 0x8000, // to the result
        Single = 0x10000,
        Flat = 0x20000, // nodes are marked independently of each other
        NoLinesAtRoot = 0x100000,
        NoButtons = 0x200000,
        ExportAll = 0x1000'0000,
        ExportAny = 0x2000'0000,
        SinglePerDirectory = 0x8000'0000,
        OwnMenu = 1ull << 34 // the owner shows another one
    };

    explicit CmScriptExplorerCtrl (QWidget* parent);
    ~CmScriptExplorerCtrl () override;

    struct Setup
    {
        std::string key; // where the registry keeps what is open, and the columns; empty: nowhere
        int descriptionLines = 0, minSelect = 0;
        std::uint64_t options = 0;
        int treeWidth = 0; // percent; 0: as the user likes
        std::string icon, openIcon, closedIcon;
    };

    // The rows of `columns` name an attribute, or nothing for the name of the node, a title and the type to sort by.
    void Fill (const CwSTree& tree, const CwSTable* columns, Setup setup);

    // Rows of an id and "1" for marked, "2" for directories of which only a part is.
    void SetMarked (const CwSTable& rows);

    // The marked entries as rows, with a third, empty column. Gives back what the user has to do first, or nothing.
    std::string GetMarked (CwSTable& rows, std::string_view ownMessage = {}) const;

    // Selects the next entry that holds the text, see CuFindCursor; without a list, the next node of the tree.
    void FindText (unsigned flags, std::string_view text);

    // What is below the current directory, or everything.
    void SetOpen (bool open, bool all);

    int SetControlIds (int id);
    QSize sizeHint () const override { return {500, 260}; }

protected:
    virtual void OnContentChanged () {}

    bool keyBefore (QWidget* control, const QKeyEvent& key) override;
    void contextMenuEvent (QContextMenuEvent* event) override;
    void resizeEvent (QResizeEvent* event) override;
    void changeEvent (QEvent* event) override;

private:
    struct Row;
    struct Item;
    enum class Marked
    {
        No,
        Yes,
        Partly
    };
    struct Node
    {
        Node* parent = nullptr; // that of the first level stands for the whole tree
        Node* twin = nullptr;   // an earlier one whose id differs in letter case at most
        std::vector<std::unique_ptr<Node>> children;
        std::string id, name, description;
        std::vector<std::string> cells; // one for each column of the list
        int image = 0, openImage = 0, overlay = 0;
        bool isFolder = false, isSelectable = true, isDisabled = false, isOpen = false;
        Marked marked = Marked::No;
        int selected = 0;     // when it was, in the list; the highest number is the last
        Item* item = nullptr; // where it is shown
        Row* row = nullptr;
    };
    struct Item : UiTreeItem
    {
        Node* node = nullptr;
    };
    struct Row : UiTreeItem
    {
        Node* node = nullptr;
        std::vector<CwSValue> values;
    };
    struct Column
    {
        std::string attribute, title;
        CwSType type;
    };
    enum class Scope
    {
        Tree,
        Directory, // with those below
        List
    };
    enum Command
    {
        ExpandAll = 1,
        CollapseAll,
        OpenMarked,
        SelectAll,
        DeselectAll,
        SelectInDirectory,
        DeselectInDirectory,
        SelectInThis,
        DeselectInThis,
        ExportThis,
        ExportTree,
        PreviousInTree,
        NextInTree,
        PreviousInList,
        NextInList
    };

    class MyDragBar : public CDragBar
    {
    public:
        explicit MyDragBar (CmScriptExplorerCtrl& owner);

    protected:
        void OnDragged (int id, int position) override;

    private:
        CmScriptExplorerCtrl& owner_;
    };

    bool Has (std::uint64_t options) const { return setup_.options & options; }
    bool HasColumns () const { return !columns_.empty (); }
    bool HasDragBar () const { return HasColumns () && (setup_.treeWidth <= 0 || setup_.treeWidth >= 100); }
    Item* CurrentItem () const; // none before the user has chosen one
    Row* CurrentRow () const { return static_cast<Row*> (list_->current ()); }

    void ReadColumns (const CwSTable* columns);
    void ReadNodes (const CwSTree& tree, std::int64_t first, Node& parent, const std::string& path);
    void ReadIcons (const CwSTree& tree, std::int64_t handle, Node& node);
    void InsertItems (Node& parent);
    void SaveState () const;
    bool LoadState ();
    void LayOut ();

    bool ListsMoreAtTop () const;
    Node& CurrentDirectory ();
    void ShowDirectory (bool isForced);
    void SortList (int position, bool isClick);
    void GoTo (Node& node);

    void FillTreeMenu (UiMenu& menu);
    void FillListMenu (UiMenu& menu) const;
    void RunCommand (int command);
    void Export (const UiTreeItem* item);

    // ---- Marks: CmScriptExplorerMarks.cpp
    bool IsHierarchical () const { return !Has (Flat); }
    bool SpreadsMarks () const { return !Has (Flat | OneDirectory); }
    bool HasRadios () const { return Has (Single | SinglePerDirectory); }
    int MarkOf (const Node& node) const;
    void SetMark (Node& node, Marked marked);
    static bool SetBelow (Node& parent, Marked marked); // true where anything has changed
    static Marked MarkOfAll (const Node& parent);
    void UpdateAncestors (Node& node);
    static void UpdateFolders (Node& parent, bool passDown);
    void KeepOneDirectory ();
    void Toggle (Node& node, std::optional<bool> on = {});
    void MarkAll (Scope scope, bool on);
    void ShowMarks (Node& parent);
    void FindMarked (UiTree& view, bool forward);
    bool OpenOnlyMarked (Node& parent);

    Setup setup_;
    std::vector<Column> columns_;
    Node top_;
    std::unordered_map<std::string, Node*> ids_; // in lower case; the last one of each
    Node* directory_ = nullptr;                  // that the list shows
    CuSpecIcons icons_;
    int dragPosition_ = 250, selections_ = 0;
    bool isFilling_ = false;

    CuDescription treeText_, listText_;
    MyDragBar dragBar_;
    std::unique_ptr<UiTree> tree_;
    std::unique_ptr<UiReportList> list_;
};

// Lets the user choose objects from a script's catalogue: a table whose rows name each object, the directory that it
// stands in, what there is to say about it, and its icon.
//
// The tree shows them, with boxes if several may be chosen. In the other form a list beside the tree collects what has
// been chosen, each with a number and a text of its own if the script asks for these. Objects are known by the number
// of their row, from 1.
#pragma once

#include "base/CuNamedList.h"
#include "drawing/CuIconSpec.h"
#include "platform/ui/UiKeys.h"
#include "platform/ui/UiReportList.h"
#include "ui/buttons/CmIconButton.h"
#include "ui/trees/CuDescription.h"

#include <cstdint>
#include <memory>
#include <string>
#include <string_view>
#include <vector>

class CwSList;
class CwSTable;
class UiMenu;

class CmScriptTreeCtrl : public QWidget, public UiKeys
{
public:
    enum class Mode
    {
        Tree,
        TreeAndList
    };
    enum Option : std::uint64_t
    {
        OpenAll = 1,
        KeepOpen = 2, // nobody can close a directory
        Sorted = 4,
        MayBeEmpty = 8,
        Multiple = 0x10, // boxes, without a list
        WithCount = 0x20,
        SortByHand = 0x40,
        WithText = 0x80,
        AllowCopies = 0x100, // of an object, in the list
        TextRequired = 0x200
    };

    // The texts may be replaced, each by its name in the map: "ColCount", "CountHeader"... An escaped list of presets
    // offers them for the text of an object.
    CmScriptTreeCtrl (QWidget* parent, Mode mode, CuNameValueList texts = {}, std::string textPresets = {});
    ~CmScriptTreeCtrl () override;

    struct Setup
    {
        std::string key; // where the registry keeps what is open, and the columns; empty: nowhere
        int descriptionLines = 0, minSelect = 0;
        std::uint64_t options = 0;
        int treeWidth = 0; // percent
    };
    void SetData (const CwSTable& catalogue, Setup setup);

    // Numbers, or texts "count|number|text" for the list; none: nothing is chosen.
    void SetValues (const CwSList* values);

    // The same. Gives back what the user has to do first, or nothing; the list is complete in any case.
    std::string GetResult (CwSList& result, std::string_view ownMessage = {}) const;

    int SetControlIds (int id);
    QSize sizeHint () const override { return {400, 240}; }

protected:
    virtual void OnActivate () {} // an object was double-clicked, where there is no list
    virtual void OnContentChanged () {}

    bool keyBefore (QWidget* control, const QKeyEvent& key) override;
    void contextMenuEvent (QContextMenuEvent* event) override;
    void resizeEvent (QResizeEvent* event) override;
    void changeEvent (QEvent* event) override;

private:
    enum Text
    {
        ColCount,
        ColObj,
        ColText,
        ColCat,
        ColDesc,
        CountLabel,
        CountHeader,
        TextLabel,
        TextHeader
    };
    enum Command
    {
        ExpandAll = 1,
        CollapseAll,
        SelectThis,
        SelectAll,
        DeselectAll,
        SelectInDirectory,
        DeselectInDirectory,

        Edit,
        RemoveRow,
        MoveUp,
        MoveDown,
        DeleteAll
    };

    struct Object : UiTreeItem
    {
        int number = 0;
        std::string name, category, description;
    };
    struct Properties
    {
        unsigned count = 1;
        std::string text;
    };
    struct Row : UiTreeItem
    {
        const Object* object = nullptr;
        Properties properties;
    };

    bool Has (std::uint64_t options) const { return setup_.options & options; }
    bool HasList () const { return list_ != nullptr; }
    bool HasBoxes () const { return !HasList () && Has (Multiple); }
    std::string GetText (Text text) const;

    static Object* AsObject (UiTreeItem* item) { return dynamic_cast<Object*> (item); }
    Object* Chosen () const; // without boxes
    std::vector<Object*> ObjectsBelow (UiTreeItem* directory) const;
    void Insert (const CwSTable& catalogue);
    void SaveState () const;
    void LayOut ();

    void RunCommand (int command);
    void Choose (const std::vector<Object*>& objects, bool on);
    void FillTreeMenu (UiMenu& menu) const;

    // ---- The list: CmScriptTreeList.cpp
    void MakeList ();
    void SetColumns ();
    void FillListMenu (UiMenu& menu) const;
    Row& RowAt (int place) const { return static_cast<Row&> (*list_->root (place)); }
    Row* SelectedRow () const;
    void Select (Row& row);
    Row& AddRow (const Object& object, Properties properties, Row* row = nullptr);
    void AddToList (const std::vector<Object*>& objects);
    void SetRows (const CwSList* values);
    bool AskProperties (std::string_view name, Properties& properties);
    void EditRow ();
    void Remove ();
    void MoveRow (int step);
    void SortList (int position, bool isClick);

    const CuNameValueList texts_;
    const std::string textPresets_;
    Setup setup_;
    CuSpecIcons icons_;
    bool isFilling_ = false;
    std::vector<Text> columns_; // of the list

    std::unique_ptr<UiTree> tree_;
    CuDescription description_;
    std::vector<std::unique_ptr<CmIconButton>> buttons_; // add, remove, up, down
    std::unique_ptr<UiReportList> list_;
};

// The TREE of a column tree: whatever a script changes in it can be seen at once. Names are the texts of the columns,
// with tabs between them; attributes choose icons, colours, boxes and the values to sort by.
//
// A script may keep the tree longer than the control lives. From then on it is a tree like others.
#pragma once

#include "drawing/CuIconSpec.h"
#include "platform/ui/UiTree.h"
#include "script/value/CwSTree.h"
#include "ui/trees/CuTreeMarks.h"

#include <array>
#include <string>
#include <string_view>
#include <unordered_map>

class CmScriptQtzColTreeCtrl;

// The place of a node on the screen.
class CmNodeItem : public UiTreeItem
{
public:
    explicit CmNodeItem (CwSTree::Handle node) : node (node) {}

    CmNodeItem* above () const { return static_cast<CmNodeItem*> (parentItem ()); }
    CmNodeItem* below (int place) const { return static_cast<CmNodeItem*> (item (place)); }

    const CwSTree::Handle node;
    int closedFolder = 0, openFolder = 0;        // images; 0: no folder
    std::array<int, RadioOff + 1> marksBelow {}; // how many of its children have each mark
    bool isCounted = false;                      // ticked only because all below it were
};

class CmScriptQtzTree : public CwSTree
{
public:
    enum class Selection
    {
        Off,
        On,
        Toggle
    };
    struct Icons
    {
        std::string leaf, openFolder, closedFolder; // where a node names none
    };

    CmScriptQtzTree (CmScriptQtzColTreeCtrl& owner, Icons icons);
    void Detach () noexcept { owner_ = nullptr; }

    bool Clear () override;
    std::optional<Handle> InsertNode (std::optional<std::string_view> name, std::optional<std::string_view> text,
                                      Handle parent = 0, Handle after = atEnd) override;
    bool DeleteNode (Handle node) override;
    bool SetNodeName (Handle node, std::string_view name) override;
    bool SetNodeText (Handle node, std::string_view text) override;
    bool SetAttr (Handle node, std::string_view name, std::string_view value) override;
    bool SetAttrs (Handle node, const CwSMap& attributes) override;
    bool SetChildOrder (Handle parent, std::span<const Handle> first) override;

    // Replacing and sorting are refused: such changes would go through all of the screen.
    std::optional<std::int64_t> Replace (Handle start, std::string_view find, std::string_view replacement,
                                         unsigned flags) override;
    bool Sort (Handle parent, unsigned flags) override;

    CmNodeItem* FindNode (Handle node) const;
    static Handle ItemToHandle (const UiTreeItem* item);
    void ClearMaps () noexcept { items_.clear (); }

    // The item becomes the current one as soon as the script lets go: at the next SelectPending. New nodes ask for it
    // by themselves.
    void SetPendingSelect (const UiTreeItem* item) { pending_ = ItemToHandle (item); }
    void SelectPending ();

    bool CanSelect (Handle node) const;
    static bool IsSelected (const UiTreeItem& item)
    {
        return item.mark == Checked || item.mark == PartlyChecked || item.mark == RadioOn;
    }

    // True where anything has changed.
    bool SetNodeSelected (CmNodeItem& item, Selection selection);
    void UpdateNodeIcons (CmNodeItem& item);

private:
    UiTree& Tree () const;
    template <class Result>
    Result Changed (Result result) const;
    CmNodeItem* BelowItem (CmNodeItem* parent, int place) const;

    void Forget (CmNodeItem& item);
    void UpdateSelectionFromAttrs (CmNodeItem& item);
    int EmptyBox () const;
    void SetMark (CmNodeItem& item, int mark);
    void SetNodeState (CmNodeItem& item, int mark);
    void SwitchOffBelow (CmNodeItem* parent, bool isRecursive);
    void SetStateBelow (CmNodeItem& parent, int mark);
    void UpdateAncestors (CmNodeItem* item);
    void NoticeNewBelow (CmNodeItem* item);
    bool HasOption (std::uint64_t options) const;
    bool SpreadsMarks () const;
    bool IsSet (Handle node, const char* attribute) const;
    int ImageOf (std::string_view specification, int* overlay = nullptr);

    CmScriptQtzColTreeCtrl* owner_;
    const Icons icons_;
    CuSpecIcons knownIcons_;
    std::unordered_map<Handle, CmNodeItem*> items_;
    Handle pending_ = 0;
};

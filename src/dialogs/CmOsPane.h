// Systems to tick: families with their editions, between "All older ones" and "All newer ones".
#pragma once

#include "platform/ui/UiTree.h"
#include "system/CuOsSpec.h"
#include "ui/trees/CmActionPane.h"

#include <memory>
#include <span>
#include <vector>

class CmOsPane : public CmActionPane
{
public:
    CmOsPane (QWidget* parent, bool withOldSystems);

    void SetRanges (std::span<const CuOsRange> ranges);
    std::vector<CuOsRange> GetRanges () const;
    UiTree& Tree () const { return *tree_; }

    std::function<void ()> changed;

protected:
    void FillMenu (UiMenu& menu) override;
    void OnMenuCommand (int command) override;

private:
    enum Command
    {
        SelectAll = 1,
        DeselectAll,
        SelectUntil,
        SelectFrom,
        ExpandAll,
        CollapseAll
    };
    struct Item : UiTreeItem
    {
        int code = 0;
    };

    static bool IsTicked (const Item& item);
    Item* First () const { return static_cast<Item*> (tree_->root ()); } // all older ones
    Item* Last () const { return static_cast<Item*> (tree_->root (tree_->topLevelItemCount () - 1)); }
    Item& Insert (Item* family, std::string_view name, int code, int icon);
    void Tick (Item& item, bool on);
    void TickFrom (Item& end);
    void TickBetween (UiTreeItem* first, const UiTreeItem* last, bool on);
    void UpdateFamily (Item& family);
    void UpdateFamilies ();
    void TellChange () const;

    std::unique_ptr<UiTree> tree_;
};

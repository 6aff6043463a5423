#include "dialogs/CmOsPane.h"

#include "base/CuText.h"
#include "platform/ui/UiMenu.h"
#include "platform/ui/icons.h"
#include "system/CuOsVersion.h"
#include "ui/state/CuTreeView.h"
#include "ui/trees/CuTreeMarks.h"

#include <algorithm>

namespace
{
constexpr int oldestCode = 0, newestCode = 0xFFFF; // of "All older ones" and "All newer ones"
constexpr int familyStep = 1000, firstUsual = 4000;
constexpr int olderIcon = 2382, newerIcon = 2380;

int iconOfFamily (int code)
{
    constexpr std::pair<int, int> icons[] = {
        {1000, 2377},  {2000, 2378},  {3000, 2379},  {4000, 2381},  {5000, 2374},  {6000, 2385},  {7000, 2370},
        {8000, 2384},  {10000, 2375}, {9000, 2371},  {11000, 2372}, {12000, 2376}, {13000, 2373}, {14000, 2616},
        {15000, 2667}, {16000, 2670}, {17000, 2671}, {18000, 2672}, {19000, 2688}};
    const auto found = std::ranges::find (icons, code, &std::pair<int, int>::first);
    return found == std::end (icons) ? 2383 : found->second;
}
}

CmOsPane::CmOsPane (QWidget* parent, bool withOldSystems)
    : CmActionPane (parent, Button::Text), tree_ (std::make_unique<UiTree> (this))
{
    CuUseTreeMarks (*tree_);
    tree_->markClicked = [this] (UiTreeItem& item)
    {
        Tick (static_cast<Item&> (item), !IsTicked (static_cast<Item&> (item)));
        TellChange ();
    };
    Insert (nullptr, CuPickText ({"Alle älteren", "All older ones"}), oldestCode, olderIcon);
    Item* family = nullptr;
    for (const CuOsName& system : CuOsNameTable ())
    {
        const int head = system.code / familyStep * familyStep;
        if (system.code < firstUsual && !withOldSystems)
            continue;
        Item& item =
            Insert (system.code == head ? nullptr : family, system.displayName, system.code, iconOfFamily (head));
        if (system.code == head)
            family = &item;
    }
    Insert (nullptr, CuPickText ({"Alle neueren", "All newer ones"}), newestCode, newerIcon);
    SetView (*tree_);
}

CmOsPane::Item& CmOsPane::Insert (Item* family, std::string_view name, int code, int icon)
{
    auto item = std::make_unique<Item> ();
    item->setText (name);
    item->code = code;
    item->mark = Unchecked;
    item->image = family ? family->image : static_cast<int> (tree_->images.size ());
    if (!family)
        tree_->images.push_back (platform::iconOf (icon));
    return static_cast<Item&> (*tree_->insert (family, std::move (item)));
}

void CmOsPane::TellChange () const
{
    if (changed)
        changed ();
}

// ---- Ticking

bool CmOsPane::IsTicked (const Item& item)
{
    return item.mark == Checked;
}

void CmOsPane::UpdateFamily (Item& family)
{
    bool areAll = true;
    for (int i = 0; i < family.childCount (); ++i)
        areAll &= IsTicked (static_cast<Item&> (*family.item (i)));
    if (family.childCount () > 0)
        tree_->setMark (family, areAll ? Checked : Unchecked);
}

void CmOsPane::UpdateFamilies ()
{
    for (int i = 0; i < tree_->topLevelItemCount (); ++i)
        UpdateFamily (static_cast<Item&> (*tree_->root (i)));
}

// In the order of the tree, both included.
void CmOsPane::TickBetween (UiTreeItem* first, const UiTreeItem* last, bool on)
{
    for (UiTreeItem* item = first; item; item = item == last ? nullptr : tree_->next (item))
        tree_->setMark (*item, on ? Checked : Unchecked);
}

// "All older ones" and "All newer ones" take everything along up to the first system that is ticked already.
void CmOsPane::TickFrom (Item& end)
{
    const auto next = [&] (UiTreeItem* item)
    { return &end == First () ? tree_->next (item) : tree_->previous (item); };
    for (UiTreeItem* item = next (&end); item && !IsTicked (static_cast<Item&> (*item)); item = next (item))
        if (item != First () && item != Last ())
            tree_->setMark (*item, Checked);
    UpdateFamilies ();
}

void CmOsPane::Tick (Item& item, bool on)
{
    tree_->setMark (item, on ? Checked : Unchecked);
    if (&item == First () || &item == Last ())
    {
        if (on)
            TickFrom (item);
        return;
    }
    auto* const family = static_cast<Item*> (item.parentItem ());
    if (family)
        UpdateFamily (*family);
    for (int i = 0; i < item.childCount (); ++i)
        tree_->setMark (*item.item (i), on ? Checked : Unchecked);
    if (on)
        return;
    // What comes right before or behind is no longer all.
    const int place = tree_->placeOf (family ? *family : item);
    if (place == 1 && (!family || family->item (0) == &item))
        tree_->setMark (*First (), Unchecked);
    if (place == tree_->topLevelItemCount () - 2 && (!family || family->item (family->childCount () - 1) == &item))
        tree_->setMark (*Last (), Unchecked);
}

// ---- Ranges

void CmOsPane::SetRanges (std::span<const CuOsRange> ranges)
{
    for (UiTreeItem* each = tree_->root (); each; each = tree_->next (each))
    {
        auto& item = static_cast<Item&> (*each);
        const bool isIn = std::ranges::any_of (ranges, [&] (const CuOsRange& range)
                                               { return range.first <= item.code && item.code <= range.last; });
        tree_->setMark (item, isIn ? Checked : Unchecked);
    }
    UpdateFamilies ();
    for (int i = 0; i < tree_->topLevelItemCount (); ++i)
    {
        UiTreeItem& family = *tree_->root (i);
        for (int edition = 0; edition < family.childCount (); ++edition)
            if (!IsTicked (static_cast<Item&> (family)) && IsTicked (static_cast<Item&> (*family.item (edition))))
                tree_->setOpen (family, true);
    }
    TellChange ();
}

// The tree shows systems in another order than that of their codes (Windows 7 before Server 2008), but a range is one
// of codes: it ends wherever a system is not ticked.
std::vector<CuOsRange> CmOsPane::GetRanges () const
{
    std::vector<const Item*> items;
    for (UiTreeItem* item = tree_->root (); item; item = tree_->next (item))
        items.push_back (static_cast<Item*> (item));
    std::ranges::stable_sort (items, {}, &Item::code);

    std::vector<CuOsRange> ranges;
    const Item *first = nullptr, *last = nullptr;
    const auto end = [&]
    {
        // The ends alone name no system.
        if (first && first->code != newestCode && last->code != oldestCode)
        {
            const int top = last->code % familyStep == 0 ? last->code + familyStep - 1 : last->code;
            ranges.push_back ({static_cast<std::uint16_t> (first->code), static_cast<std::uint16_t> (top)});
        }
        first = last = nullptr;
    };
    for (std::size_t i = 0; i < items.size (); ++i)
    {
        const Item& item = *items[i];
        if (const auto* const family = static_cast<const Item*> (item.parentItem ()); family && IsTicked (*family))
            continue; // which stands for all its editions
        // A family of which the first edition is ticked does not come between that and the system before.
        const bool isBridge = first && !item.parentItem () && item.childCount () > 0 && IsTicked (*items[i + 1]);
        if (!IsTicked (item) && !isBridge)
            end ();
        else
        {
            first = first ? first : &item;
            last = &item;
        }
    }
    end ();
    return ranges;
}

// ---- The menu

void CmOsPane::FillMenu (UiMenu& menu)
{
    const UiTreeItem* const item = tree_->current ();
    const bool isSystem = item && item != First () && item != Last ();
    const auto add = [&] (Command command, const CuText& text, bool isEnabled = true)
    { menu.add (command, CuPickText (text))->setEnabled (isEnabled); };
    add (SelectAll, {"&Alle Betriebssysteme auswählen", "&Select all operating systems"});
    add (DeselectAll, {"Alle Betriebssysteme ab&wählen", "&Deselect all operating systems"});
    menu.addLine ();
    add (SelectUntil, {"Alle &bis hier auswählen", "Select all &until here"}, isSystem);
    add (SelectFrom, {"Alle a&b hier auswählen", "Select all &from here"}, isSystem);
    menu.addLine ();
    add (ExpandAll, {"Alle Versionen &öffnen", "&Expand all versions"});
    add (CollapseAll, {"Alle Versionen &schließen", "&Collapse all versions"});
}

void CmOsPane::OnMenuCommand (int command)
{
    using Action = CuStuff::TreeAction;
    UiTreeItem* const item = tree_->current ();
    switch (command)
    {
    case SelectAll:
    case DeselectAll: TickBetween (First (), nullptr, command == SelectAll); break;
    case SelectUntil: TickBetween (First (), tree_->lastBelow (item), true); break;
    case SelectFrom: TickBetween (item, nullptr, true); break;
    case ExpandAll:
    case CollapseAll:
        return CuStuff::TreeExpandAll (*tree_, nullptr, command == ExpandAll ? Action::Expand : Action::Collapse);
    default: return;
    }
    UpdateFamilies ();
    TellChange ();
}

#include "forms/layout/CwSetVarStretch.h"

#include "forms/definition/CwSetVarVar.h"
#include "forms/layout/CwSetVarLayoutItem.h"

#include <algorithm>
#include <vector>

namespace
{
// All that belongs to one variable: description, title, control.
struct Group
{
    std::span<CwSetVarLayoutItem* const> items;
    CwSetVarLayoutItem* growing = nullptr;

    const CwSetVarVar& variable () const { return *items.front ()->variable; }
    int bottom () const
    {
        int lowest = 0;
        for (const CwSetVarLayoutItem* const item : items)
            lowest = std::max (lowest, item->place.y () + item->place.height ());
        return lowest;
    }
    void move (int down) const
    {
        for (CwSetVarLayoutItem* const item : items)
            item->place.translate (0, down);
    }
};
using Groups = std::span<const Group>;

// What shares the height that it gets: the variables of one line, or columns beside each other.
struct Unit
{
    std::vector<Groups> columns; // one for a line
    bool isBlock = false;

    bool grows () const
    {
        return std::ranges::any_of (columns,
                                    [] (Groups column) { return std::ranges::any_of (column, &Group::growing); });
    }
};

// Equal parts of a height; the first takes what remains.
class Shares
{
public:
    Shares (int height, int count) : share_ (count ? height / count : 0), next_ (height - (count - 1) * share_) {}
    int take () { return std::exchange (next_, share_); }

private:
    int share_, next_;
};

std::vector<Group> groupsOf (std::span<CwSetVarLayoutItem* const> items)
{
    std::vector<Group> groups;
    for (std::size_t start = 0, end = 0; start < items.size (); start = end)
    {
        while (end < items.size () && items[end]->variable == items[start]->variable)
            ++end;
        Group& group = groups.emplace_back (Group {items.subspan (start, end - start)});
        for (CwSetVarLayoutItem* const item : group.items)
            if (const auto stretches = item->variable->kind->stretches;
                !group.growing && item->kind == CwSetVarItemKind::Control && stretches && stretches (*item->variable))
                group.growing = item;
    }
    return groups;
}

std::vector<Unit> unitsOf (Groups groups)
{
    using Column = CwSetVarVar::ColumnGroup;
    using Row = CwSetVarVar::SameRow;
    std::vector<Unit> units;
    for (std::size_t at = 0; at < groups.size ();)
    {
        const auto take = [&] (auto belongs)
        {
            const std::size_t start = at++;
            while (at < groups.size () && belongs (groups[at].variable ()))
                ++at;
            return groups.subspan (start, at - start);
        };
        Unit& unit = units.emplace_back ();
        const CwSetVarVar& first = groups[at].variable ();
        unit.isBlock = first.columnGroup == Column::FirstColumn || first.columnGroup == Column::NextColumn;
        if (!unit.isBlock)
        {
            const bool isRow = first.sameRow != Row::No;
            unit.columns.push_back (
                take ([isRow] (const CwSetVarVar& next) { return isRow && next.sameRow == Row::Yes; }));
            continue;
        }
        do
            unit.columns.push_back (take ([] (const CwSetVarVar& next) { return next.columnGroup == Column::Yes; }));
        while (at < groups.size () && groups[at].variable ().columnGroup == Column::NextColumn);
    }
    return units;
}

int bottomOf (Groups column)
{
    int lowest = 0;
    for (const Group& group : column)
        lowest = std::max (lowest, group.bottom ());
    return lowest;
}

void stretchColumn (Groups column, int height)
{
    Shares shares (height, static_cast<int> (std::ranges::count_if (column, &Group::growing)));
    int moved = 0;
    for (const Group& group : column)
    {
        group.move (moved);
        if (!group.growing)
            continue;
        const int share = shares.take ();
        group.growing->place.setHeight (group.growing->place.height () + share);
        moved += share;
    }
}

void stretchUnit (const Unit& unit, int height)
{
    if (!unit.isBlock)
    {
        for (const Group& group : unit.columns.front ())
            if (group.growing)
                group.growing->place.setHeight (group.growing->place.height () + height);
        return;
    }
    int lowest = 0;
    for (const Groups column : unit.columns)
        lowest = std::max (lowest, bottomOf (column));
    for (const Groups column : unit.columns)
        if (std::ranges::any_of (column, &Group::growing))
            stretchColumn (column, height + lowest - bottomOf (column));
}
}

int CwSetVarStretch (std::span<CwSetVarLayoutItem* const> items, int spareHeight)
{
    const std::vector<Group> groups = groupsOf (items);
    const std::vector<Unit> units = unitsOf (groups);
    Shares shares (std::max (spareHeight, 0), static_cast<int> (std::ranges::count_if (units, &Unit::grows)));
    int moved = 0;
    for (const Unit& unit : units)
    {
        for (const Groups column : unit.columns)
            for (const Group& group : column)
                group.move (moved);
        if (!unit.grows ())
            continue;
        const int share = shares.take ();
        stretchUnit (unit, share);
        moved += share;
    }
    return moved;
}

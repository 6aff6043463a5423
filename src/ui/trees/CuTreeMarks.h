// The boxes and radio buttons in front of the items of trees: which picture shows each, and what it says to those who
// have the tree read to them.
#pragma once

#include "base/CuText.h"
#include "platform/ui/UiTree.h"
#include "platform/ui/icons.h"
#include "platform/ui/text.h"

enum CuTreeMark : int
{
    NoMark,
    Checked,
    Unchecked,
    PartlyChecked,
    RadioOn,
    RadioOff,
    BoxDisabled, // of what cannot be chosen
    RadioDisabled
};

inline void CuUseTreeMarks (UiTree& tree)
{
    tree.marks.clear ();
    for (const int icon : {2344, 2340, 2361, 2342, 2356, 2355, 2362, 2669})
        tree.marks.push_back (platform::iconOf (icon));
    tree.markStates = {-1,          Qt::Checked,   Qt::Unchecked, Qt::PartiallyChecked,
                       Qt::Checked, Qt::Unchecked, Qt::Unchecked, Qt::Unchecked};
    tree.partlyChecked = platform::toQt (CuPickText ({"teilweise ausgewählt", "partly selected"}));
}

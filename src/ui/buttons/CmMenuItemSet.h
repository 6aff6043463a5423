// What dialogs do to their menus before they open: name the commands, take away those that make no sense now, and tidy
// what is left.
#pragma once

#include "platform/ui/UiMenu.h"

#include <map>

class CmMenuItemSet
{
public:
    explicit CmMenuItemSet (UiMenu& menu) : menu_ (menu) {}

    void SetItemText (int command, std::string_view text);
    void Remove (int command) { isRemoved_[command] = true; }

    // Whether a command was named here, and whether it goes.
    const bool* Find (int command) const;

    // False where all commands have gone: the menu is not worth showing, whatever else it holds.
    bool Apply ();

private:
    UiMenu& menu_;
    std::map<int, bool> isRemoved_;
};

// Takes away submenus without items, and lines at the ends or beside others. False where nothing is left.
bool RemoveRedundantSeparators (UiMenu& menu);

// Renames the n-th of the items that open a submenu, counted from 0.
void SetSubmenuEntryText (UiMenu& menu, int n, std::string_view text);

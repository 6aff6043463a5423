/*
 * Collects names and removals per command in a map, then carries the removals out on the menu in
 * one go. Texts reach the menu at once, while Remove just leaves a mark until Apply runs.
 */
#include "ui/buttons/CmMenuItemSet.h"

#include "platform/ui/text.h"

#include <algorithm>

void CmMenuItemSet::SetItemText (int command, std::string_view text)
{
    // try_emplace leaves an existing entry alone, so naming a command after Remove does not bring
    // it back.
    isRemoved_.try_emplace (command, false);
    menu_.setText (command, text);
}

const bool* CmMenuItemSet::Find (int command) const
{
    const auto found = isRemoved_.find (command);
    return found == isRemoved_.end () ? nullptr : &found->second;
}

bool CmMenuItemSet::Apply ()
{
    const auto removed = [] (const auto& item) { return item.second; };
    const auto count = std::ranges::count_if (isRemoved_, removed);
    if (count == 0)
        return true;
    for (const auto& [command, isRemoved] : isRemoved_)
        if (isRemoved)
            menu_.remove (command);
    // With three commands known and three removed, the menu is given up here without being tidied.
    if (count == std::ranges::ssize (isRemoved_))
        return false;
    RemoveRedundantSeparators (menu_);
    return true;
}

bool RemoveRedundantSeparators (UiMenu& menu)
{
    menu.tidy ();
    return !menu.isEmpty ();
}

void SetSubmenuEntryText (UiMenu& menu, int n, std::string_view text)
{
    // The count goes down only at items with a submenu: for n = 1 the first takes it to 0 and the
    // second is renamed.
    for (QAction* const item : menu.actions ())
        if (item->menu () && n-- == 0)
            return item->setText (platform::toQt (text));
}

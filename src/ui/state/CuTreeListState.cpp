/*
 * Stores and restores the state of a tree and its list under "Tree" and "List" behind the key.
 * Both directions hold back messages while they work.
 */
#include "ui/state/CuTreeListState.h"

#include "base/CuFail.h"
#include "platform/ui/UiReportList.h"
#include "settings/CwReg.h"
#include "ui/state/CuWindowState.h"

namespace
{
constexpr char sortEntry[] = "SortCol";
}

void CuStuff::SaveTreeAndList (const std::string& key, const UiTree& tree, const UiReportList* list)
{
    if (key.empty ())
        return;
    const CuMsgSuppress quiet;
    TreeSaveState (tree, nullptr, key + "Tree", ~0u);
    if (!list)
        return;
    ListViewSaveColumns (*list, key + "List");
    CwReg::SetUInt32 (key + "List", sortEntry, list->sortColumn ());
}

bool CuStuff::LoadTreeAndList (const std::string& key, UiTree& tree, UiReportList* list, unsigned flags)
{
    if (key.empty ())
        return false;
    const CuMsgSuppress quiet;
    if (list)
    {
        ListViewLoadColumns (*list, key + "List");
        // Without a stored entry the list keeps the sort mark it has.
        if (const auto position = CwReg::GetUInt32 (key + "List", sortEntry))
            list->setSortMark (static_cast<int> (*position), false);
    }
    // The result speaks of the tree alone; the list has been dealt with before, whatever comes of
    // this.
    return TreeRestoreState (tree, nullptr, key + "Tree", flags);
}

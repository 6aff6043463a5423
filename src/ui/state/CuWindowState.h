// Windows, lists and trees that look the same the next time: where they stood, how wide their columns were, which items
// were open. The caller chooses the registry key; reading is silent, and what is missing changes nothing.
#pragma once

#include "ui/windows/CuWindow.h"

#include <cstdint>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

class QHeaderView;
class UiReportList;
class UiTree;
class UiTreeItem;

namespace CuStuff
{
// With its frame.
bool SaveWindowPlacement (std::string_view key, const QWidget& window, const QRect& place);

enum class Placement
{
    PositionOnly = 0,
    SizeToo = 1,
    SizeTooElseCentred = 2,
    PositionElseCentred = 3
};

bool HasWindowPlacement (std::string_view key);

// Shows the window, or hands the way of showing it back through `shown`. `place` tells where it stands. False where no
// placement is stored.
bool RestoreWindowPlacement (std::string_view key, QRect& place, QWidget& window, Placement mode, CuShow how,
                             CuShow* shown = nullptr);

// Forgets a placement, if asked for also those in the keys of single dialogs below.
bool ClearWindowPlacement (std::string_view key, bool withDialogKeys);
std::vector<std::string> CollectDialogKeys (std::string_view key);

// Dialogs that exist in several numbered kinds have a key for each. It is used as soon as a placement was stored there
// for this very dialog; until then, the common key is.
bool DialogStateKey (std::string_view base, std::uint32_t number, std::uint32_t dialogId, std::string& keyToUse,
                     std::string& dialogKey);

bool HeaderSaveState (QHeaderView* header, std::string_view key);

// False where a width is missing; those before it are restored.
bool HeaderRestoreState (QHeaderView& header, std::string_view key, bool* all = nullptr);
bool ListViewSaveColumns (const UiReportList& list, std::string_view key);
bool ListViewLoadColumns (UiReportList& list, std::string_view key, bool* all = nullptr);

enum TreeSaveFlags : unsigned
{
    SaveExpanded = 1,
    SaveSelected = 2,
    SaveFirstVisible = 4,
    SaveScrollPosition = 8
};
enum TreeRestoreFlags : unsigned
{
    DoNotSelect = 1,
    DoNotExpand = 2,
    SelectStoredOnly = 4 // and not the first item where none was selected
};

// Below `start`, or of the whole tree. `selection`: the items of a multiple selection, if the tree has one.
void TreeSaveState (const UiTree& tree, const UiTreeItem* start, std::string_view key, unsigned flags,
                    const std::vector<UiTreeItem*>* selection = nullptr);
bool TreeRestoreState (UiTree& tree, UiTreeItem* start, std::string_view key, unsigned flags = 0,
                       std::vector<UiTreeItem*>* selection = nullptr);
}

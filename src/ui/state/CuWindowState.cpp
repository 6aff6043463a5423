/*
 * Stores how windows, column headers and trees look under a registry key, and applies it again
 * later. Saving and restoring share value names and text formats, so a change on one side needs
 * the same change on the other. A window placement is read whole or not at all, and its size
 * counts a usual frame in place of the real one. A tree is opened first, then selected, then
 * scrolled, because an item may exist only after its parents were opened.
 */
#include "ui/state/CuWindowState.h"

#include "base/CuFail.h"
#include "base/CuFormat.h"
#include "base/CuListText.h"
#include "base/CuStr.h"
#include "platform/ui/UiReportList.h"
#include "settings/CwReg.h"
#include "ui/state/CuTreeView.h"
#include "ui/windows/CuScreen.h"

#include <QHeaderView>
#include <QScreen>
#include <QScrollBar>

#include <algorithm>
#include <array>
#include <map>
#include <ranges>

namespace
{
constexpr char dialogPrefix[] = "Dialog_";
// The order matters: readPlacement takes the first four by index as x, y, width and height.
// ClearWindowPlacement deletes exactly these names, so a value added to a placement belongs here
// too.
constexpr std::array placementValues {"Left", "Top", "Width", "Height", "State", "Screen"};
constexpr char restoredCorner[] = "restoredCorner"; // a property of windows

// A placement as it stands in the registry. The size includes the usual frame, not the one the
// window had.
struct StoredPlacement
{
    QRect place;
    std::string state, screen;
};

// Measures the whole desktop, not a single screen: two screens of 1920 by 1080 side by side give
// 3840x1080.
std::string screenOf (const QWidget& window)
{
    const QSize size = window.screen ()->virtualSize ();
    return CuFormat ("[*]x[*]", size.width (), size.height ());
}

std::optional<StoredPlacement> readPlacement (std::string_view key)
{
    const CuMsgSuppress quiet;
    std::array<int, 4> numbers {};
    for (std::size_t i = 0; i < numbers.size (); ++i)
    {
        const auto number = CwReg::GetUInt32 (key, placementValues[i]);
        if (!number)
            return std::nullopt;
        // Corners may be negative but are stored as unsigned numbers; the cast brings them back,
        // 4294967288 as -8.
        numbers[i] = static_cast<int> (*number);
    }
    auto state = CwReg::GetString (key, "State");
    if (!state)
        return std::nullopt;
    return StoredPlacement {{numbers[0], numbers[1], numbers[2], numbers[3]},
                            std::move (*state),
                            CwReg::GetString (key, "Screen").value_or ("")};
}

// A window of which hardly anything would be seen goes back to the edge. One left of the screen stays there.
int onScreen (int start, int length, int visible, int screen)
{
    // The sum is unsigned, so a negative end becomes huge and passes the first test. With 60 to be
    // visible, start -350 and length 400 end at 50 and give 0; -500 and 400 end at -100, which
    // wraps, and -500 stays.
    const std::uint32_t end = static_cast<std::uint32_t> (start) + static_cast<std::uint32_t> (length);
    return end < static_cast<std::uint32_t> (visible) || start >= screen - visible ? 0 : start;
}

CuShow showAsStored (const QWidget& window, std::string_view state, CuShow how)
{
    // A way the caller asks for explicitly wins over the stored state; only Normal and Default
    // give way to it.
    if (how != CuShow::Normal && how != CuShow::Default)
        return how;
    if (state == "Min" && window.windowFlags () & Qt::WindowMinimizeButtonHint)
        return CuShow::Minimized;
    return state == "Max" && window.windowFlags () & Qt::WindowMaximizeButtonHint ? CuShow::Maximized : how;
}

bool isDialogKey (std::string_view name)
{
    constexpr std::string_view digits = "0123456789ABCDEFabcdef";
    return name.starts_with (dialogPrefix) && name.size () > std::size (dialogPrefix) - 1 &&
           name.find_first_not_of (digits, std::size (dialogPrefix) - 1) == std::string_view::npos;
}

// What newer versions write, else what older ones did.
UiTreeItem* readItem (const UiTree& tree, UiTreeItem* start, std::string_view key, const std::string& name)
{
    // Once the newer value exists it decides alone. Empty means that no item was saved, and the
    // older value, which may be out of date, is not asked.
    if (const auto path = CwReg::GetString (key, name + '2'))
        return path->empty () ? nullptr : CuStuff::TreeFindPath (tree, start, *path);
    const auto old = CwReg::GetString (key, name);
    return old && !old->empty () ? CuStuff::TreeFindPathChain (tree, start, *old) : nullptr;
}

// The items that were open, by the texts on the way to them.
struct OpenItems
{
    bool isOpen = false;
    std::map<std::string, OpenItems, CuNameLess> below;
};

OpenItems readOpenItems (std::string_view key)
{
    OpenItems top;
    const auto add = [&top] (const std::vector<std::string>& texts)
    {
        // Missing steps are made on the way, so the paths may come in any order: A|B makes A
        // closed and B open, and a later A marks A open too.
        OpenItems* item = &top;
        for (const std::string& text : texts)
            item = &item->below[text];
        item->isOpen = true;
    };
    if (const auto stored = CwReg::GetMultiString (key, "ExpandedNodes2"))
        for (const std::string& path : *stored)
            add (CuSplitEscaped (path, '|', '\\'));
    else if (const auto old = CwReg::GetString (key, "ExpandedNodes"))
        for (const std::string& path : CuSplit (*old, '\2'))
            if (!path.empty ()) // behind the last one
                add (CuSplit (path, '\1'));
    return top;
}

// Parents before their children, which may be there only then.
void openStored (UiTree& tree, const UiTreeItem* parent, OpenItems& stored)
{
    // The count is asked anew in each round, since opening an item may add others. Extracting
    // takes the entry out, so of several siblings with the same text the first one gets it.
    for (int i = 0; i < tree.countBelow (parent) && !stored.below.empty (); ++i)
        if (const auto found = stored.below.extract (tree.itemBelow (parent, i)->texts ()))
        {
            if (found.mapped ().isOpen)
                tree.setOpen (*tree.itemBelow (parent, i), true);
            if (i < tree.countBelow (parent)) // whoever hears of it may have changed the tree
                openStored (tree, tree.itemBelow (parent, i), found.mapped ());
        }
}
}

// `place` is the outer rectangle. The real frame is taken off and the usual one added;
// RestoreWindowPlacement does the reverse, so the inner size survives a change of frame. A frame
// of 8 pixels, but 31 at the top, makes 816 by 639 outside 800 by 600 inside.
bool CuStuff::SaveWindowPlacement (std::string_view key, const QWidget& window, const QRect& place)
{
    const std::string_view state = window.isMaximized () ? "Max" : window.isMinimized () ? "Min" : "Normal";
    // Counted with the usual frame: when the window comes back, nobody knows yet which one it will get.
    const QSize size = place.size ().shrunkBy (platform::frameOf (&window)).grownBy (platform::usualFrame);
    // A window that has opened maximised has had no frame at its normal place yet. Counted with one, that place would
    // move up each time, and in the end out of the screen.
    const QPoint normal = window.normalGeometry ().topLeft ();
    // RestoreWindowPlacement has noted the corner it moved the window to. A window without that
    // note, or moved since, does not match and uses `place`.
    const bool isUntouched = window.isMaximized () && window.property (restoredCorner) == QVariant (normal);
    const QPoint corner = isUntouched ? normal : place.topLeft ();
    return CwReg::SetUInt32 (key, "Left", corner.x ()) && CwReg::SetUInt32 (key, "Top", corner.y ()) &&
           CwReg::SetUInt32 (key, "Width", size.width ()) && CwReg::SetUInt32 (key, "Height", size.height ()) &&
           CuRegSetStr (key, "State", state) && CuRegSetStr (key, "Screen", screenOf (window));
}

bool CuStuff::HasWindowPlacement (std::string_view key)
{
    return readPlacement (key).has_value ();
}

bool CuStuff::RestoreWindowPlacement (std::string_view key, QRect& place, QWidget& window, Placement mode, CuShow how,
                                      CuShow* shown)
{
    const auto stored = readPlacement (key);
    const QMargins frame = platform::frameOf (&window);
    if (stored)
    {
        const bool isSizeKept = mode == Placement::PositionOnly || mode == Placement::PositionElseCentred;
        // A larger screen may be gone since.
        const QSize fitting = stored->place.size ().boundedTo (window.screen ()->virtualSize ());
        const QSize inside = isSizeKept ? window.size () : fitting.shrunkBy (platform::usualFrame);
        const QSize size = inside.grownBy (frame);
        // Whoever has left a window over the edge finds it there. On another screen its buttons would be lost there.
        const bool isOther = stored->screen != screenOf (window) && !stored->screen.empty ();
        const auto put = [isOther] (int start, int length, int visible, int screen)
        {
            // Start 1800 with length 800 on 1920 becomes 1120. The inner maximum keeps the upper
            // bound from falling below 0 when the window is longer than the screen, as std::clamp
            // needs its bounds in order.
            return isOther ? std::clamp (start, 0, std::max (screen - length, 0))
                           : onScreen (start, length, visible, screen);
        };
        place = {put (stored->place.left (), size.width (), 60, CuWorkAreaWidth ()),
                 put (stored->place.top (), size.height (), 30, CuWorkAreaHeight ()), size.width (), size.height ()};
        window.resize (inside);
        window.move (place.topLeft ());
        window.setProperty (restoredCorner, place.topLeft ());
        how = showAsStored (window, stored->state, how);
    }
    else
    {
        if (mode == Placement::SizeTooElseCentred || mode == Placement::PositionElseCentred)
            CuCenterWindow (window, window.size ());
        place = {window.pos (), window.size ().grownBy (frame)};
    }
    // With `shown`, the window is not shown here; the caller has to do it in the way handed back.
    if (shown)
        *shown = how;
    else
        ShowWindowChecked (window, how);
    return stored.has_value ();
}

std::vector<std::string> CuStuff::CollectDialogKeys (std::string_view key)
{
    std::vector<std::string> keys;
    CwRegEnum subkeys;
    if (!subkeys.OpenSubkeys (key))
        return keys;
    while (const auto name = subkeys.NextSubkey ())
    {
        const std::string path = CuFormat ("[*]\\[*]", key, *name);
        // A dialog key is listed before what lies below it. Keys of other names are searched too,
        // so Edit\Dialog_00000005 below `key` is found.
        if (isDialogKey (*name))
            keys.push_back (path);
        std::ranges::move (CollectDialogKeys (path), std::back_inserter (keys));
    }
    return keys;
}

bool CuStuff::ClearWindowPlacement (std::string_view key, bool withDialogKeys)
{
    bool exists = false;
    if (!CwReg::KeyExists (key, exists))
        return false;
    if (!exists)
        return true;
    const auto clear = [] (std::string_view path) {
        return std::ranges::all_of (placementValues,
                                    [&] (const char* name) { return CwReg::DeleteValue (path, name); });
    };
    return clear (key) && (!withDialogKeys || std::ranges::all_of (CollectDialogKeys (key), clear));
}

bool CuStuff::DialogStateKey (std::string_view base, std::uint32_t number, std::uint32_t dialogId,
                              std::string& keyToUse, std::string& dialogKey)
{
    constexpr CuSpec eightDigits {8, CuSpec::Hexadecimal | CuSpec::ZeroFill | CuSpec::UpperCase};
    dialogKey = CuFormat ("[*][*][*]", CuPathPiece {base}, CuPathPiece {dialogPrefix}, eightDigits, number);
    bool isClean = true;
    keyToUse = base;
    if (HasWindowPlacement (dialogKey))
    {
        keyToUse = dialogKey;
        const CuMsgSuppress quiet;
        // An id that is missing or differs means that the placement was not stored for this
        // dialog, so it is removed.
        if (CwReg::GetUInt32 (dialogKey, "DialogId") != dialogId)
            isClean = ClearWindowPlacement (dialogKey, false);
    }
    // Written even while the common key is in use, so that a placement stored under the dialog's
    // own key later is recognised.
    return CwReg::SetUInt32 (dialogKey, "DialogId", dialogId) && isClean;
}

bool CuStuff::HeaderSaveState (QHeaderView* header, std::string_view key)
{
    if (!header || header->count () == 0)
        return true;
    // The last column fills what the others leave. Kept as its width, that would not fit into a smaller window, and
    // hide the columns behind it in another table.
    const bool isFilling = header->stretchLastSection ();
    header->setStretchLastSection (false);
    bool isSaved = CwReg::SetUInt32 (key, "Count", header->count ());
    // A failed write ends the loop without leaving the function, because the filling of the last
    // column must be put back below.
    for (int column = 0; isSaved && column < header->count (); ++column)
        isSaved = CwReg::SetUInt32 (key, std::to_string (column), header->sectionSize (column));
    header->setStretchLastSection (isFilling);
    return isSaved;
}

bool CuStuff::HeaderRestoreState (QHeaderView& header, std::string_view key, bool* all)
{
    if (all)
        *all = false;
    const auto count = [&]
    {
        const CuMsgSuppress quiet;
        return static_cast<int> (CwReg::GetUInt32 (key, "Count").value_or (0));
    }();
    // Nothing stored is no failure: the result is true, and `all` staying false tells it from a
    // full restore.
    if (count <= 0)
        return true;
    for (int column = 0; column < std::min (count, header.count ()); ++column)
    {
        const auto width = CwReg::GetUInt32 (key, std::to_string (column));
        if (!width)
            return false;
        // The limit comes before the cast, so a huge stored number cannot turn negative.
        header.resizeSection (column, static_cast<int> (std::min (*width, 10'000u)));
    }
    if (all)
        *all = true;
    return true;
}

bool CuStuff::ListViewSaveColumns (const UiReportList& list, std::string_view key)
{
    return HeaderSaveState (list.header (), key);
}

bool CuStuff::ListViewLoadColumns (UiReportList& list, std::string_view key, bool* all)
{
    return HeaderRestoreState (*list.header (), key, all);
}

void CuStuff::TreeSaveState (const UiTree& tree, const UiTreeItem* start, std::string_view key, unsigned flags,
                             const std::vector<UiTreeItem*>* selection)
{
    if (!tree.root ())
        return;
    const auto pathOf = [&] (const UiTreeItem* item) { return item ? TreeItemPathList (start, *item) : ""; };
    // The item that has the keyboard need not be selected.
    const UiTreeItem* const chosen = selection || !tree.selectedItems ().isEmpty () ? tree.current () : nullptr;
    const CuMsgSuppress quiet;
    // What the flags leave out is written as empty or 0 rather than skipped, so that an earlier
    // state does not come back in part.
    CwReg::WriteValue (key, "ExpandedNodes2",
                       CwRegValue::FromTexts (flags & SaveExpanded ? TreeCollectExpanded (tree, start)
                                                                   : std::vector<std::string> ()));
    CuRegSetStr (key, "ActItem2", flags & SaveSelected ? pathOf (chosen) : "");
    CuRegSetStr (key, "FirstVisible2", flags & SaveFirstVisible ? pathOf (tree.firstVisible ()) : "");
    CwReg::SetUInt32 (key, "HorzScroll", flags & SaveScrollPosition ? tree.horizontalScrollBar ()->value () : 0);
    if (!selection)
    {
        CwReg::DeleteValue (key, "MultiSelect");
        return;
    }
    std::vector<std::string> paths;
    std::ranges::transform (*selection, std::back_inserter (paths), pathOf);
    CwReg::WriteValue (key, "MultiSelect", CwRegValue::FromTexts (std::move (paths)));
}

bool CuStuff::TreeRestoreState (UiTree& tree, UiTreeItem* start, std::string_view key, unsigned flags,
                                std::vector<UiTreeItem*>* selection)
{
    const CuMsgSuppress quiet;
    if (selection)
        selection->clear ();
    bool exists = false;
    if (!CwReg::KeyExists (key, exists) || !exists)
        return false;

    if (!(flags & DoNotExpand))
    {
        OpenItems stored = readOpenItems (key);
        openStored (tree, start, stored);
    }
    if (!(flags & DoNotSelect))
    {
        UiTreeItem* const item = readItem (tree, start, key, "ActItem");
        // Falls back to the start item and then to the root, unless SelectStoredOnly asks to leave
        // the selection alone.
        if (item || !(flags & SelectStoredOnly))
            tree.setCurrentItem (item ? item : start ? start : tree.root ());
    }
    tree.setUpdatesEnabled (true);
    // Scrolling comes after opening and selecting, both of which may move the view.
    tree.setFirstVisible (readItem (tree, start, key, "FirstVisible"));
    tree.horizontalScrollBar ()->setValue (static_cast<int> (CwReg::GetUInt32 (key, "HorzScroll").value_or (0)));
    // Paths without an item are passed over, so the result may be shorter than what was saved.
    if (selection)
        for (const std::string& path :
             CwReg::GetMultiString (key, "MultiSelect").value_or (std::vector<std::string> ()))
            if (UiTreeItem* const item = TreeFindPath (tree, start, path))
                selection->push_back (item);
    return true;
}

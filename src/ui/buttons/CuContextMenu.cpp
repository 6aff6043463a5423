/*
 * Picks the view a context menu request is for, lets the caller fill a fresh menu for it, and
 * passes on what was chosen. The menu lives on the stack, so neither callback may keep a reference
 * to it.
 */
#include "ui/buttons/CuContextMenu.h"

#include "platform/ui/UiMenu.h"
#include "platform/ui/UiTree.h"

#include <QContextMenuEvent>

#include <algorithm>

void CuStuff::ShowContextMenu (QWidget& control, QContextMenuEvent& event, std::initializer_list<UiTree*> views,
                               const std::function<void (const UiTree&, UiMenu&)>& fill,
                               const std::function<void (int)>& run)
{
    constexpr QPoint menuCorner (8, 8); // of a menu that a key has opened
    const bool isMouse = event.reason () == QContextMenuEvent::Mouse;
    const auto isMeant = [&] (const UiTree* view)
    {
        // A view's geometry is in its parent's coordinates and the event's position in those of
        // the control, so the views have to be direct children of the control.
        return view && view->isVisible () &&
               (isMouse ? view->geometry ().contains (event.pos ()) : control.window ()->focusWidget () == view);
    };
    const auto found = std::ranges::find_if (views, isMeant);
    if (found == views.end ())
        return event.ignore ();
    UiTree& view = **found;
    if (isMouse)
        view.setCurrentItem (view.hit (view.viewport ()->mapFrom (&control, event.pos ())).item);
    UiMenu menu (&control);
    fill (view, menu);
    menu.tidy ();
    // The result of track goes on unchecked, so `run` has to cope with 0, which CmMenuButton takes
    // for no command.
    if (!menu.isEmpty ())
        run (menu.track (isMouse ? event.globalPos () : view.viewport ()->mapToGlobal (menuCorner)));
}

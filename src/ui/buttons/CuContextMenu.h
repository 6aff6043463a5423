// The context menu of a control that holds several trees and lists, each with a menu of its own.
#pragma once

#include <functional>
#include <initializer_list>

class QContextMenuEvent;
class QWidget;
class UiMenu;
class UiTree;

namespace CuStuff
{
// `fill` gets the view that is meant: the one under the mouse, where the item there becomes the current one, or for a
// key the one with the focus. Without one the event goes on. Views may be missing.
void ShowContextMenu (QWidget& control, QContextMenuEvent& event, std::initializer_list<UiTree*> views,
                      const std::function<void (const UiTree& view, UiMenu& menu)>& fill,
                      const std::function<void (int command)>& run);
}

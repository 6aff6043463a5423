/*
 * Builds menus from numbered commands and changes their items by number afterwards. add writes the
 * number on the action as a property; find reads it back through commandOf, going down into
 * submenus, and setText, enable, check and remove work on what find returns. track shows the menu,
 * waits, and reads the chosen item's number in the same way.
 */
#include "platform/ui/UiMenu.h"

#include "platform/ui/icons.h"
#include "platform/ui/screen.h"
#include "platform/ui/text.h"

namespace
{
// A property, since submenus and their items are the toolkit's.
constexpr char commandProperty[] = "command";

// False when there is no such item; the change is then not tried.
template <class Change>
bool change (QAction* action, Change&& how)
{
    if (action)
        how (*action);
    return action != nullptr;
}
}

// The comma calls startScreen before the QMenu base is made; in the body it would come after it.
UiMenu::UiMenu (QWidget* parent) : QMenu ((platform::startScreen (), parent)) {}

QAction* UiMenu::add (int command, std::string_view text, int icon)
{
    QAction* const action = addAction (platform::toQt (text));
    action->setProperty (commandProperty, command);
    if (icon != 0)
        action->setIcon (platform::iconOf (icon));
    return action;
}

UiMenu* UiMenu::addSubmenu (std::string_view text, int icon)
{
    auto* const menu = new UiMenu (this);
    menu->setTitle (platform::toQt (text));
    if (icon != 0)
        menu->menuAction ()->setIcon (platform::iconOf (icon));
    addMenu (menu);
    return menu;
}

void UiMenu::addLine ()
{
    addSeparator ();
}

QAction* UiMenu::find (int command) const
{
    for (QAction* const action : actions ())
    {
        // The item that opens a submenu is passed over, whatever its number reads as, and its menu
        // is searched instead.
        if (commandOf (action) == command && !action->menu ())
            return action;
        if (const auto* const menu = dynamic_cast<const UiMenu*> (action->menu ()))
            if (QAction* const found = menu->find (command))
                return found;
    }
    return nullptr;
}

int UiMenu::commandOf (const QAction* action)
{
    return action ? action->property (commandProperty).toInt () : 0;
}

bool UiMenu::setText (int command, std::string_view text)
{
    return change (find (command), [&] (QAction& action) { action.setText (platform::toQt (text)); });
}

bool UiMenu::enable (int command, bool on)
{
    return change (find (command), [&] (QAction& action) { action.setEnabled (on); });
}

bool UiMenu::check (int command, bool on)
{
    return change (find (command),
                   [&] (QAction& action)
                   {
                       // An action that is not checkable ignores setChecked, so this comes first.
                       action.setCheckable (true);
                       action.setChecked (on);
                   });
}

bool UiMenu::remove (int command)
{
    QAction* const action = find (command);
    delete action;
    return action != nullptr;
}

void UiMenu::refill (const std::function<void ()>& add)
{
    // Listed before add runs, so that the new items are not deleted with the former ones.
    const QList<QAction*> old = actions ();
    add ();
    qDeleteAll (old);
}

void UiMenu::tidy ()
{
    // Whether a line may stand here: not at the start, nor behind another line. Line, A, line,
    // line, B, line becomes A, line, B; the last one is taken away after the loop.
    bool isLineWanted = false;
    const QList<QAction*> all = actions ();
    for (QAction* const action : all)
    {
        // The submenu is tidied before it is judged, so that one left empty by this goes as well.
        auto* const menu = dynamic_cast<UiMenu*> (action->menu ());
        if (menu)
            menu->tidy ();
        if ((menu && menu->isEmpty ()) || (action->isSeparator () && !isLineWanted))
            delete action;
        else
            isLineWanted = !action->isSeparator ();
    }
    if (!isEmpty () && actions ().constLast ()->isSeparator ())
        delete actions ().constLast ();
}

int UiMenu::track (QPoint screenPlace)
{
    if (!platform::hasScreen () || isEmpty ())
        return 0;
    return commandOf (exec (screenPlace));
}

// Menus whose items are commands by number. Texts, marks and states are set by command, or by place where an item has
// none: submenus and separators.
#pragma once

#include <QMenu>

#include <functional>
#include <string>
#include <string_view>

class UiMenu : public QMenu
{
public:
    using Command = std::function<void (int command)>;

    explicit UiMenu (QWidget* parent = nullptr);

    // The text may hold "&" before its letter and, behind a tab, the keys that do the same. Icon 0 is none.
    QAction* add (int command, std::string_view text, int icon = 0);
    UiMenu* addSubmenu (std::string_view text, int icon = 0);
    void addLine ();

    // Looked for in submenus too.
    QAction* find (int command) const;
    static int commandOf (const QAction* action); // 0: none

    bool setText (int command, std::string_view text);
    bool enable (int command, bool on);
    bool check (int command, bool on);
    bool remove (int command);
    int count () const { return static_cast<int> (actions ().size ()); }
    bool isEmpty () const { return actions ().isEmpty (); }

    // Puts what `add` adds in place of all items. The menu stays open, as it would not if it was empty meanwhile.
    void refill (const std::function<void ()>& add);

    // Takes away submenus without items, and lines at the ends or beside others.
    void tidy ();

    // Shows the menu and waits; the command chosen, or 0.
    int track (QPoint screenPlace);
};

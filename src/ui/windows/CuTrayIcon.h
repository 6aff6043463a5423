// The program's icon in the notification area of the desktop. It goes with its owner.
#pragma once

#include <QIcon>

#include <functional>
#include <memory>
#include <string>
#include <string_view>

class QMenu;
class QSystemTrayIcon;

class CuTrayIcon
{
public:
    enum class Event
    {
        Click,
        DoubleClick,
        MiddleClick,
        Menu
    };

    CuTrayIcon ();
    ~CuTrayIcon ();
    CuTrayIcon (const CuTrayIcon&) = delete;
    CuTrayIcon& operator= (const CuTrayIcon&) = delete;

    // Who hears of the mouse. On the GUI thread.
    void SetOwner (std::function<void (Event event)> owner) { owner_ = std::move (owner); }

    // Without an icon, the one that is there goes away. An empty tip leaves the old one. From any thread, like all of
    // these.
    bool Set (const QIcon& icon, std::string_view tip = {});
    bool Remove () { return Set ({}); }

    // The menu of an icon that is there. Some desktops show it themselves; others leave that to whoever hears of the
    // mouse. On the GUI thread.
    void SetMenu (QMenu* menu);

private:
    std::function<void (Event event)> owner_;
    std::unique_ptr<QSystemTrayIcon> icon_;
};

#include "ui/windows/CuTrayEvents.h"

#include "platform/desktop/guiThread.h"
#include "platform/files/files.h"
#include "platform/ui/UiMenu.h"
#include "platform/ui/icons.h"
#include "ui/windows/CuTrayIcon.h"

#include <QApplication>
#include <QCursor>
#include <QElapsedTimer>

namespace
{
class TrayEvents : public platform::TrayIcon
{
public:
    explicit TrayEvents (Handler handler) : handler_ (std::move (handler))
    {
        tray_.SetOwner ([this] (CuTrayIcon::Event event) { hear (event); });
    }

    ~TrayEvents () override
    {
        platform::callGui (
            [this]
            {
                tray_.Remove ();
                menu_.reset ();
            });
    }

    bool load (std::string_view iconFile) override
    {
        const auto data = platform::readFile ({std::string (iconFile)});
        if (!data)
            return false;
        const QIcon icon = platform::askGui ([&] { return platform::iconFromData (*data); });
        if (icon.isNull ())
            return platform::fail (platform::error::invalidParameter);
        icon_ = icon;
        return true;
    }

    bool show (std::string_view tip, const std::vector<MenuItem>& menu) override
    {
        if (!tray_.Set (icon_, tip))
            return false;
        platform::callGui ([&] { makeMenu (menu); });
        return true;
    }

private:
    // Scripts set the icon anew whenever its state changes, also while the user is choosing from the menu.
    void makeMenu (const std::vector<MenuItem>& items)
    {
        if (items == items_)
            return;
        items_ = items;
        if (!menu_)
        {
            menu_ = std::make_unique<UiMenu> ();
            QObject::connect (menu_.get (), &QMenu::triggered, menu_.get (),
                              [this] (const QAction* item) { handler_ (Action::Command, UiMenu::commandOf (item)); });
        }
        if (items.empty ())
            menu_->close (); // one that loses all items while it is open is not seen again
        menu_->refill (
            [&]
            {
                for (const MenuItem& item : items)
                    if (item.text.empty ())
                        menu_->addLine ();
                    else
                        menu_->add (item.command, item.text);
            });
        tray_.SetMenu (items.empty () ? nullptr : menu_.get ());
    }

    void hear (CuTrayIcon::Event event)
    {
        switch (event)
        {
        case CuTrayIcon::Event::Click:
            return handler_ (isSecond (left_) ? Action::LeftDoubleClick : Action::LeftClick, 0);
        case CuTrayIcon::Event::DoubleClick: left_.invalidate (); return handler_ (Action::LeftDoubleClick, 0);
        case CuTrayIcon::Event::MiddleClick:
            return handler_ (isSecond (middle_) ? Action::MiddleDoubleClick : Action::MiddleClick, 0);
        case CuTrayIcon::Event::Menu:
            handler_ (isSecond (right_) ? Action::RightDoubleClick : Action::RightClick, 0);
            if (menu_ && !menu_->isEmpty () && !menu_->isVisible ())
                menu_->popup (QCursor::pos ());
        }
    }

    // Double clicks arrive as two clicks, but for those of the left button on some desktops.
    static bool isSecond (QElapsedTimer& last)
    {
        const bool isQuick = last.isValid () && last.elapsed () < QApplication::doubleClickInterval ();
        if (isQuick)
            last.invalidate ();
        else
            last.start ();
        return isQuick;
    }

    Handler handler_;
    QIcon icon_;
    std::unique_ptr<UiMenu> menu_;
    std::vector<MenuItem> items_; // of the menu
    QElapsedTimer left_, middle_, right_;
    CuTrayIcon tray_; // goes first, so that nothing is heard any more
};
}

std::unique_ptr<platform::TrayIcon> CuMakeTrayIcon (platform::TrayIcon::Handler handler)
{
    return std::make_unique<TrayEvents> (std::move (handler));
}

#include "ui/windows/CuTrayIcon.h"

#include "base/CuFail.h"
#include "platform/names.h"
#include "platform/signals.h"
#include "platform/ui/screen.h"
#include "platform/ui/text.h"
#include "platform/ui/tray.h"

#include <QApplication>
#include <QMouseEvent>
#include <QSystemTrayIcon>

#include <atomic>
#include <optional>

namespace
{
constexpr std::size_t longestTip = 127;

std::optional<CuTrayIcon::Event> eventOf (QSystemTrayIcon::ActivationReason reason)
{
    switch (reason)
    {
    case QSystemTrayIcon::Trigger: return CuTrayIcon::Event::Click;
    case QSystemTrayIcon::DoubleClick: return CuTrayIcon::Event::DoubleClick;
    case QSystemTrayIcon::MiddleClick: return CuTrayIcon::Event::MiddleClick;
    case QSystemTrayIcon::Context: return CuTrayIcon::Event::Menu;
    default: return std::nullopt;
    }
}

// Of double clicks, the toolkit tells only those of the left button; the others end without a second click.
class Icon : public QSystemTrayIcon
{
public:
    Icon () { qApp->installEventFilter (this); }

protected:
    bool eventFilter (QObject* object, QEvent* event) override
    {
        if (event->type () != QEvent::MouseButtonDblClick || !object->inherits ("QSystemTrayIconSys"))
            return false;
        const auto& click = static_cast<const QMouseEvent&> (*event);
        if (click.button () != Qt::LeftButton && geometry ().contains (click.globalPosition ().toPoint ()))
            Q_EMIT activated (click.button () == Qt::RightButton ? Context : MiddleClick);
        return false;
    }
};

// A script that begins with the user's session is there before the panel.
bool waitForTray ()
{
    if (!platform::hasScreen ())
        return false;
    platform::callGui (platform::startScreen);
    constexpr std::uint32_t pause = 100;
    static std::atomic<int> pauses = 50; // for all icons together: some desktops have no tray
    while (!platform::askGui (platform::hasTray) && pauses > 0 &&
           !platform::waitPumping (platform::stopRequest (), pause))
        --pauses;
    return platform::askGui (QSystemTrayIcon::isSystemTrayAvailable);
}
}

CuTrayIcon::CuTrayIcon () = default;

CuTrayIcon::~CuTrayIcon ()
{
    if (icon_)
        platform::callGui ([this] { icon_.reset (); });
}

bool CuTrayIcon::Set (const QIcon& icon, std::string_view tip)
{
    if (icon.isNull ())
    {
        if (icon_)
            platform::callGui ([this] { icon_.reset (); });
        return true;
    }
    if (!waitForTray ())
        return CuFail (10693, {"Fehler beim Setzen eines Tray Icons: [*]", "Could not set a tray icon: [*]"},
                       CuSysError (platform::error::notSupported, "Shell_NotifyIcon"));
    platform::callGui (
        [&]
        {
            if (!icon_)
            {
                icon_ = std::make_unique<Icon> ();
                QObject::connect (icon_.get (), &QSystemTrayIcon::activated, icon_.get (),
                                  [this] (auto reason)
                                  {
                                      if (const auto event = eventOf (reason); event && owner_)
                                          owner_ (*event);
                                  });
            }
            icon_->setIcon (icon);
            if (!tip.empty ())
                icon_->setToolTip (platform::toQt (tip.substr (0, platform::nameCharsLength (tip, longestTip))));
            icon_->show ();
        });
    return true;
}

void CuTrayIcon::SetMenu (QMenu* menu)
{
    icon_->setContextMenu (menu);
}

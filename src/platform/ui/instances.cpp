#include "platform/ui/instances.h"

#include "platform/desktop/guiThread.h"
#include "platform/ui/controls.h"
#include "platform/ui/windows.h"

#include <QAbstractNativeEventFilter>
#include <QGuiApplication>
#include <QWidget>

#include <xcb/xcb.h>

#include <charconv>

namespace platform
{
namespace
{
// Hangs on the window: for each control its number, its depth, its class and its text, each with a NUL behind it.
constexpr std::string_view announcement = "_VELANTIS_CONTROLS", request = "_VELANTIS_PRESS";

xcb_connection_t* toolkitConnection ()
{
    const auto* const host = qApp->nativeInterface<QNativeInterface::QX11Application> ();
    return host ? host->connection () : nullptr;
}

void addControls (const QWidget& window, int depth, std::vector<DesktopWindow>& controls)
{
    for (QObject* const child : window.children ())
        if (auto* const control = dynamic_cast<QWidget*> (child); control && !control->isWindow ())
        {
            const WindowId id = idOf (control);
            controls.push_back ({id, 0, classNameOf (*control), textOf (id), controlIdOf (*control), depth});
            addControls (*control, depth + 1, controls);
        }
}

int numberIn (std::string_view text)
{
    int number = 0;
    std::from_chars (text.data (), text.data () + text.size (), number);
    return number;
}

class Listener : public QAbstractNativeEventFilter
{
public:
    explicit Listener (std::uint32_t type) : type_ (type) {}

    bool nativeEventFilter (const QByteArray&, void* message, qintptr*) override
    {
        const auto& event = *static_cast<const xcb_client_message_event_t*> (message);
        if ((event.response_type & 0x7F) != XCB_CLIENT_MESSAGE || event.type != type_)
            return false;
        const WindowId window = idOf (QWidget::find (event.window));
        postGui (
            [window, command = static_cast<int> (event.data.data32[0])]
            {
                if (QWidget* const found = windowOf (window))
                    pressControl (*found, command);
            });
        return true;
    }

private:
    std::uint32_t type_;
};
}

std::vector<DesktopWindow> controlsIn (const QWidget& window)
{
    std::vector<DesktopWindow> controls;
    addControls (window, 0, controls);
    return controls;
}

void announceDialog (QWidget& window)
{
    xcb_connection_t* const connection = toolkitConnection ();
    if (!connection)
        return;
    static const std::uint32_t property = X11::atom (connection, announcement);
    std::string text;
    const auto add = [&text] (std::string_view field) { (text += field) += '\0'; };
    const auto addControl = [&add] (const DesktopWindow& control)
    {
        add (std::to_string (control.controlId));
        add (std::to_string (control.depth));
        add (control.className);
        add (control.text);
    };
    addControl ({0, 0, classNameOf (window), {}, 0, 0});
    for (const DesktopWindow& control : controlsIn (window))
        addControl (control);
    xcb_change_property (connection, XCB_PROP_MODE_REPLACE, static_cast<std::uint32_t> (window.winId ()), property,
                         XCB_ATOM_STRING, 8, static_cast<std::uint32_t> (text.size ()), text.data ());
}

void listenToInstances ()
{
    xcb_connection_t* const connection = toolkitConnection ();
    if (!connection)
        return;
    static auto* const listener = new Listener (X11::atom (connection, request)); // as long as the toolkit
    qApp->installNativeEventFilter (listener);
}

std::vector<DesktopWindow> announcedBy (const X11& display, std::uint32_t window)
{
    const std::string text = display.bytes (window, announcement);
    std::string_view rest = text;
    const auto next = [&rest]
    {
        const std::size_t end = std::min (rest.find ('\0'), rest.size ());
        const std::string_view field = rest.substr (0, end);
        rest.remove_prefix (std::min (end + 1, rest.size ()));
        return field;
    };
    std::vector<DesktopWindow> controls;
    while (!rest.empty ())
    {
        DesktopWindow control;
        control.controlId = numberIn (next ());
        control.depth = numberIn (next ());
        control.className = next ();
        control.text = next ();
        controls.push_back (std::move (control));
    }
    return controls;
}

void pressInInstance (const X11& display, std::uint32_t window, int command)
{
    display.sendMessage (window, window, request, {static_cast<std::uint32_t> (command)});
}
}

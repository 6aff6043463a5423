#include "platform/ui/clipboard.h"

#include "platform/ui/screen.h"
#include "platform/ui/text.h"
#include "platform/ui/x11.h"

#include <QApplication>
#include <QClipboard>
#include <QDeadlineTimer>
#include <QMimeData>
#include <QPointer>
#include <QThread>

#include <xcb/xcb.h>

#include <cstdlib>

namespace platform
{
namespace
{
QString mimeOf (std::string_view format)
{
    if (format == "Rich Text Format")
        return QStringLiteral ("text/rtf");
    return QStringLiteral ("application/x-velantis;format=\"%1\"").arg (toQt (format));
}

// Line feeds alone become CR LF; a text that has carriage returns already stays.
std::string withLineEnds (std::string_view text)
{
    if (text.find ('\r') != std::string_view::npos)
        return std::string (text);
    std::string result;
    for (const char c : text)
    {
        if (c == '\n')
            result += '\r';
        result += c;
    }
    return result;
}

void fill (QMimeData& data, std::string_view text, std::span<const ClipboardFormat> more)
{
    data.setText (toQt (withLineEnds (text)));
    for (const ClipboardFormat& format : more)
        data.setData (mimeOf (format.name), QByteArray::fromStdString (format.data));
}

// Knows when somebody has fetched it.
class Offer : public QMimeData
{
public:
    bool isFetched () const noexcept { return isFetched_; }

protected:
    QVariant retrieveData (const QString& format, QMetaType type) const override
    {
        isFetched_ = true;
        return QMimeData::retrieveData (format, type);
    }

private:
    mutable bool isFetched_ = false;
};

// The display server asks the program itself for what it has copied, which nobody can paste any more once the program
// has ended. Desktops keep it for those who ask them to; the toolkit does so too late for a program that ends anywhere.
void letDesktopKeep ()
{
    const X11 display;
    if (!display || !qApp->nativeInterface<QNativeInterface::QX11Application> ())
        return;
    xcb_connection_t* const connection = display.get ();
    const std::uint32_t requester = xcb_generate_id (connection);
    xcb_create_window (connection, XCB_COPY_FROM_PARENT, requester, display.root (), 0, 0, 1, 1, 0,
                       XCB_WINDOW_CLASS_INPUT_OUTPUT, XCB_COPY_FROM_PARENT, 0, nullptr);
    xcb_convert_selection (connection, requester, display.atom ("CLIPBOARD_MANAGER"), display.atom ("SAVE_TARGETS"),
                           XCB_NONE, XCB_CURRENT_TIME);
    xcb_flush (connection);

    // The desktop fetches everything before it answers. Where nobody keeps anything, the server answers at once.
    for (QDeadlineTimer patience (500); !patience.hasExpired (); QThread::msleep (1))
    {
        QApplication::processEvents (QEventLoop::ExcludeUserInputEvents);
        const std::unique_ptr<xcb_generic_event_t, decltype (&std::free)> event (xcb_poll_for_event (connection),
                                                                                 std::free);
        if (event && (event->response_type & 0x7F) == XCB_SELECTION_NOTIFY)
            return;
    }
}

// There, desktops keep what programs copy without being asked, but have to fetch it before the program ends.
void waitForWayland (const QPointer<Offer>& offer)
{
    QDeadlineTimer patience (std::getenv ("WAYLAND_DISPLAY") ? 100 : 0);
    for (; offer && !offer->isFetched () && !patience.hasExpired (); QThread::msleep (1))
        QApplication::processEvents (QEventLoop::ExcludeUserInputEvents);
}
}

std::unique_ptr<QMimeData> makeClipboardData (std::string_view text, std::span<const ClipboardFormat> more)
{
    auto data = std::make_unique<QMimeData> ();
    fill (*data, text, more);
    return data;
}

std::optional<std::string> clipboardDataIn (const QMimeData& data, std::string_view format)
{
    const QString mime = mimeOf (format);
    return data.hasFormat (mime) ? std::optional (data.data (mime).toStdString ()) : std::nullopt;
}

bool setClipboard (std::string_view text, std::span<const ClipboardFormat> more)
{
    return hasScreen () && askGui (
                               [&]
                               {
                                   startScreen ();
                                   const QPointer<Offer> offer = new Offer;
                                   fill (*offer, text, more);
                                   QApplication::clipboard ()->setMimeData (offer);
                                   letDesktopKeep ();
                                   waitForWayland (offer);
                                   return true;
                               });
}

void keepCopied ()
{
    if (QApplication::clipboard ()->ownsClipboard ())
        letDesktopKeep ();
}

std::optional<std::string> clipboardText ()
{
    if (!hasScreen ())
        return std::nullopt;
    return askGui (
        [] () -> std::optional<std::string>
        {
            startScreen ();
            const QMimeData* const data = QApplication::clipboard ()->mimeData ();
            return data && data->hasText () ? std::optional (fromQt (data->text ())) : std::nullopt;
        });
}
}

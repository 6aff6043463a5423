#include "platform/ui/clipboard.h"

#include "platform/desktop/guiThread.h"
#include "platform/files/drives.h"
#include "platform/inside/descriptor.h"
#include "platform/machine/inside/hostWork.h"
#include "platform/programs/process.h"
#include "platform/signals.h"
#include "platform/ui/screen.h"
#include "platform/ui/text.h"
#include "platform/ui/x11.h"

#include <QApplication>
#include <QClipboard>
#include <QDeadlineTimer>
#include <QMimeData>
#include <QPointer>
#include <QThread>

#include <sys/mman.h>
#include <unistd.h>
#include <xcb/xcb.h>

#include <cstdlib>
#include <utility>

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

// A terminal takes CR LF for two lines, and runs the first half of a command that goes on in the next one.
QString withLineEnds (std::string_view text)
{
    return toQt (text).replace (QStringLiteral ("\r\n"), QStringLiteral ("\n"));
}

// The display server asks the program itself for what it has copied, which nobody can paste any more once the program
// has ended. Desktops keep it for those who ask them to; the toolkit does so too late for a program that ends anywhere.
// False where there is nobody to ask.
bool letDesktopKeep ()
{
    const X11 display;
    if (!display || !qApp->nativeInterface<QNativeInterface::QX11Application> ())
        return true;
    xcb_connection_t* const connection = display.get ();
    const std::uint32_t keeper = display.atom ("CLIPBOARD_MANAGER");
    const auto owner =
        own (xcb_get_selection_owner_reply (connection, xcb_get_selection_owner (connection, keeper), nullptr));
    if (!owner || owner->owner == XCB_NONE)
        return false;
    const std::uint32_t requester = xcb_generate_id (connection);
    xcb_create_window (connection, XCB_COPY_FROM_PARENT, requester, display.root (), 0, 0, 1, 1, 0,
                       XCB_WINDOW_CLASS_INPUT_OUTPUT, XCB_COPY_FROM_PARENT, 0, nullptr);
    xcb_convert_selection (connection, requester, keeper, display.atom ("SAVE_TARGETS"), XCB_NONE, XCB_CURRENT_TIME);
    xcb_flush (connection);

    // The desktop fetches everything before it answers.
    for (QDeadlineTimer patience (500); !patience.hasExpired (); QThread::msleep (1))
    {
        QApplication::processEvents (QEventLoop::ExcludeUserInputEvents);
        const std::unique_ptr<xcb_generic_event_t, decltype (&std::free)> event (xcb_poll_for_event (connection),
                                                                                 std::free);
        if (event && (event->response_type & 0x7F) == XCB_SELECTION_NOTIFY)
            break;
    }
    return true;
}

// Other desktops keep what programs copy without being asked, but have to fetch it before the program ends. They are
// not done yet when they have asked for it.
void letOthersFetch ()
{
    for (QDeadlineTimer patience (100); !patience.hasExpired (); QThread::msleep (1))
        QApplication::processEvents (QEventLoop::ExcludeUserInputEvents);
}

// Since it was copied or pasted.
bool isFetched = false;

struct CopiedData : QMimeData
{
    QVariant retrieveData (const QString& format, QMetaType type) const override
    {
        isFetched = true;
        return QMimeData::retrieveData (format, type);
    }
};

// Under Wayland, only the program in front reaches the clipboard, except by a protocol that these tools speak. GNOME
// does not know it, but shares the clipboard with X11, and so with the toolkit.
constexpr char copyTool[] = "/usr/bin/wl-copy", pasteTool[] = "/usr/bin/wl-paste";

// What the toolkit had copied when the tool did. It may not have heard of that, and still give its own text.
QPointer<const QMimeData> outdated;

const QMimeData* ownData ()
{
    const QClipboard* const clipboard = QApplication::clipboard ();
    return clipboard->ownsClipboard () ? clipboard->mimeData () : nullptr;
}

bool isBehind ()
{
    startScreen ();
    return isOnWayland () && !QGuiApplication::focusWindow () && !qgetenv ("XDG_CURRENT_DESKTOP").contains ("GNOME");
}

// The tool stays and answers whoever pastes the text, until somebody copies something else.
bool copyBehind (const std::string& text)
{
    const Descriptor content (memfd_create ("clipboard", MFD_CLOEXEC));
    if (!content || write (content.get (), text.data (), text.size ()) != static_cast<ssize_t> (text.size ()))
        return false;
    ProcessStart what;
    what.program = programPath (copyTool);
    what.arguments = {"--type", "text/plain"};
    what.inheritStreams = false;
    what.handles = {content.get ()};
    what.redirections = {{.stream = 0, .kind = Redirection::Kind::Reads, .file = openPath (content.get ())}};
    auto process = Process::start (what);
    return process && process->wait (2000) == 0u;
}

// Whoever has copied something may not answer any more.
std::optional<std::string> pasteBehind ()
{
    const auto result = runHostTool ("/usr/bin/timeout", {"2", pasteTool, "--no-newline", "--type", "text"});
    if (!result || result->exitCode != 0)
        return std::nullopt;
    return fromQt (QString::fromStdString (result->output));
}
}

std::unique_ptr<QMimeData> makeClipboardData (std::string_view text, std::span<const ClipboardFormat> more)
{
    auto data = std::make_unique<CopiedData> ();
    data->setText (withLineEnds (text));
    for (const ClipboardFormat& format : more)
        data->setData (mimeOf (format.name), QByteArray::fromStdString (format.data));
    return data;
}

std::optional<std::string> clipboardDataIn (const QMimeData& data, std::string_view format)
{
    const QString mime = mimeOf (format);
    return data.hasFormat (mime) ? std::optional (data.data (mime).toStdString ()) : std::nullopt;
}

bool setClipboard (std::string_view text, std::span<const ClipboardFormat> more)
{
    if (!hasScreen ())
        return false;
    if (more.empty () && askGui (isBehind) && copyBehind (withLineEnds (text).toStdString ()))
        return askGui (
            []
            {
                outdated = ownData ();
                return true;
            });
    return askGui (
        [&]
        {
            startScreen ();
            QApplication::clipboard ()->setMimeData (makeClipboardData (text, more).release ());
            if (!letDesktopKeep () || isOnWayland ())
                letOthersFetch ();
            isFetched = false;
            return true;
        });
}

void letPaste ()
{
    constexpr int rounds = 20;
    constexpr std::uint32_t round = 50; // milliseconds, in which most others ask
    const auto isAwaited = []
    { return isScreenStarted () && QApplication::clipboard ()->ownsClipboard () && !std::exchange (isFetched, false); };
    for (int i = 0; i < rounds && !waitPumping (stopRequest (), round) && askGui (isAwaited); ++i)
        ;
    waitPumping (stopRequest (), round); // they are not done yet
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
    // The tool would ask us for what people have copied in our own windows, and wait.
    const auto isOthers = [] { return isBehind () && (!ownData () || ownData () == outdated); };
    if (askGui (isOthers))
        if (auto text = pasteBehind ())
            return text;
    return askGui (
        [] () -> std::optional<std::string>
        {
            startScreen ();
            const QMimeData* const data = QApplication::clipboard ()->mimeData ();
            return data && data->hasText () ? std::optional (fromQt (data->text ())) : std::nullopt;
        });
}
}

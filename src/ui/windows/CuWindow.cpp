#include "ui/windows/CuWindow.h"

#include "base/CuChars.h"
#include "base/CuStr.h"
#include "base/CuText.h"
#include "files/CuPath.h"
#include "platform/files/drives.h"
#include "platform/ui/UiDialog.h"
#include "platform/ui/UiMenu.h"
#include "platform/ui/activeWindow.h"
#include "platform/ui/text.h"
#include "ui/windows/CuScreen.h"

#include <QApplication>
#include <QDesktopServices>
#include <QFontMetrics>
#include <QLabel>
#include <QLocale>
#include <QProgressBar>
#include <QUrl>
#include <QWindow>

#include <algorithm>

QLocale CuReadersLocale ()
{
    const QLocale::Language language = CuGetLanguage () == CuGerman ? QLocale::German : QLocale::English;
    const QLocale host = QLocale::system ();
    return host.language () == language ? host : QLocale (language);
}

void CuStuff::AlertWindow (QWidget& window, std::uint32_t flags)
{
    if (flags & AlertTopmost)
    {
        window.winId (); // a window that is visible already keeps its place, and stays visible
        window.windowHandle ()->setFlag (Qt::WindowStaysOnTopHint);
    }
    if (flags & (AlertForeground | AlertForceForeground))
    {
        if (window.isMinimized ())
            window.showNormal ();
        window.raise ();
        if (flags & AlertForceForeground)
            platform::forceToFront (window);
        else
            window.activateWindow ();
    }
    if (flags & AlertSound)
        QApplication::beep ();
}

void CuStuff::ShowEnableWindow (QWidget& window, bool on)
{
    window.setEnabled (on);
    window.setVisible (on);
}

void CuStuff::ShowWindowChecked (QWidget& window, CuShow how)
{
    const bool canMinimize = window.windowFlags () & Qt::WindowMinimizeButtonHint;
    const bool canMaximize = window.windowFlags () & Qt::WindowMaximizeButtonHint;
    switch (how)
    {
    case CuShow::Hide: return window.hide ();
    case CuShow::MinimizedInactive: window.setAttribute (Qt::WA_ShowWithoutActivating); [[fallthrough]];
    case CuShow::Minimized: return canMinimize ? window.showMinimized () : window.showNormal ();
    case CuShow::Maximized: return canMaximize ? window.showMaximized () : window.showNormal ();
    case CuShow::Normal:
    case CuShow::Default: return window.showNormal ();
    }
}

QRect CuStuff::PlaceWindowCentred (bool isPlaced, QWidget& window, QSize size)
{
    if (!isPlaced)
    {
        const auto grow = [] (int length, int room) { return length < room ? length + (room - length) / 2 : length; };
        CuCenterWindow (
            window, {grow (size.width (), CuWorkAreaWidth ()), grow (size.height (), CuWorkAreaHeight ())}, false);
    }
    return window.frameGeometry ();
}

void CuStuff::SetWindowIconFromModule (QWidget& window)
{
    const auto* const dialog = dynamic_cast<const UiDialog*> (&window);
    const QWidget* const above = dialog ? dialog->owner () : window.parentWidget ();
    window.setWindowIcon (above ? above->window ()->windowIcon () : QApplication::windowIcon ());
}

bool CuStuff::CheckMenuItem (UiMenu& menu, int command, MenuCheck how)
{
    const QAction* const item = menu.find (command);
    const bool isOn = item && (how == MenuCheck::Toggle ? !item->isChecked () : how == MenuCheck::Set);
    menu.check (command, isOn);
    return isOn;
}

int CuStuff::PointsToFontHeight (int points) noexcept
{
    return -platform::pointsToPixels (points);
}

int CuStuff::PixelsToPoints (int height) noexcept
{
    return -platform::pixelsToPoints (height);
}

int CuStuff::TextWidth (std::string_view text, const QFont& font)
{
    return QFontMetrics (font).horizontalAdvance (platform::toQt (text));
}

int CuStuff::FitTextToWidth (std::string_view text, const QFont& font, int* lineCount)
{
    const std::string plain = CuWithoutMnemonic (text);
    int widest = 0, count = 0;
    for (std::size_t start = 0; start <= plain.size (); ++count)
    {
        const std::size_t end = std::min (plain.find ('\n', start), plain.size ());
        widest = std::max (widest, TextWidth (std::string_view (plain).substr (start, end - start), font));
        start = end + 1;
    }
    if (lineCount)
        *lineCount = count;
    return widest;
}

int CuStuff::SetTextEllipsis (QWidget& label, std::string_view text)
{
    const std::vector<std::string> lines =
        CuWrapLines (platform::readable (text), platform::TextMeasure (label.font ()), label.width ());
    std::string joined;
    for (std::size_t i = 0; i < lines.size (); ++i)
        joined += (i == 0 ? "" : "\n") + lines[i];
    if (auto* const shown = dynamic_cast<QLabel*> (&label))
        shown->setText (platform::toQt (joined));
    else
        label.setWindowTitle (platform::toQt (joined));
    return static_cast<int> (lines.size ());
}

char CuStuff::GetMnemonic (std::string_view text) noexcept
{
    std::size_t mark = text.find ('&');
    while (mark != std::string_view::npos && text.substr (mark + 1).starts_with ('&')) // the character itself
        mark = text.find ('&', mark + 2);
    return mark == std::string_view::npos || mark + 1 == text.size () ? '\0' : CuToUpper (text[mark + 1]);
}

// The toolkit counts with 32 bits.
void CuStuff::SetProgressBar (QProgressBar& bar, std::int64_t position, std::int64_t minimum, std::int64_t maximum,
                              bool setRange)
{
    if (const std::int64_t divisor = maximum / 0x10000 + 1; divisor > 1)
    {
        position /= divisor;
        minimum /= divisor;
        maximum /= divisor;
    }
    if (setRange)
        bar.setRange (static_cast<int> (minimum), static_cast<int> (maximum));
    bar.setValue (static_cast<int> (std::clamp<std::int64_t> (position, bar.minimum (), bar.maximum ())));
    bar.setVisible (position != 0 || minimum != 0 || maximum != 0);
}

bool CuStuff::OpenOnDesktop (std::string_view target)
{
    const auto link = CuPath::FromFileLink (target);
    if (!link && (CuIsUrl (target) || CuStrNICmp (target, "mailto:", 7) == 0))
        return QDesktopServices::openUrl (QUrl (platform::toQt (target), QUrl::TolerantMode));
    const std::string file = link.value_or (std::string (target));
    const std::size_t anchor = CuPathExists (file) ? file.npos : file.rfind ('#'); // directories may have one too
    const auto host = platform::hostPath ({file.substr (0, anchor)});
    QUrl address = QUrl::fromLocalFile (QString::fromUtf8 (host.value_or ("")));
    if (anchor != file.npos)
        address.setFragment (platform::toQt (std::string_view (file).substr (anchor + 1)));
    return host && QDesktopServices::openUrl (address);
}

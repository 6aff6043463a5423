#include "ui/windows/CuScreen.h"

#include "platform/ui/UiDialog.h"
#include "text/CuWordWrap.h"

#include <QToolTip>
#include <QWidget>

#include <algorithm>
#include <numeric>

namespace
{
const QWidget* ownerOf (const QWidget& window)
{
    if (const auto* const dialog = dynamic_cast<const UiDialog*> (&window))
        return dialog->owner () ? dialog->owner ()->window () : nullptr;
    return window.parentWidget () ? window.parentWidget ()->window () : nullptr;
}

// The place of `length` pixels centred in a range, moved into the bounds; what is too long begins where they begin.
int centred (int from, int to, int length, int first, int end)
{
    const int place = (from + to) / 2 - length / 2;
    return std::max (std::min (place, end - length), first);
}

// A tab reaches to the next stop, where the toolkit has them.
std::vector<unsigned> widthsOf (std::string_view text, const platform::TextMeasure& measure)
{
    constexpr unsigned tabStop = 80;
    std::vector<unsigned> widths = measure.widths (text);
    unsigned x = 0;
    for (std::size_t i = 0; i < text.size (); ++i)
    {
        if (text[i] == '\t')
            widths[i] = tabStop - x % tabStop;
        x = text[i] == '\n' ? 0 : x + widths[i];
    }
    return widths;
}
}

void CuCenterWindow (QWidget& window, QSize size, bool isClientSize)
{
    QRect reference, bounds;
    QMargins frame;
    if (!window.isWindow ())
        reference = bounds = window.parentWidget ()->rect ();
    else
    {
        frame = platform::frameOf (&window);
        const QWidget* const owner = ownerOf (window);
        const bool isOver = owner && owner->isVisible () && !owner->isMinimized ();
        bounds = isOver ? CuMonitorWorkArea (owner->frameGeometry ()) : platform::workArea ();
        reference = isOver ? owner->frameGeometry () : bounds;
    }
    const QSize whole = isClientSize ? size.grownBy (frame) : size;
    const int x = centred (reference.left (), reference.left () + reference.width (), whole.width (), bounds.left (),
                           bounds.left () + bounds.width ());
    const int y = centred (reference.top (), reference.top () + reference.height (), whole.height (), bounds.top (),
                           bounds.top () + bounds.height ());
    window.resize (whole.shrunkBy (frame));
    window.move (x, y);
}

QRect CuMonitorWorkArea (const QRect& window)
{
    return platform::workAreaAt (window);
}

int CuWorkAreaWidth ()
{
    return platform::workArea ().width ();
}

int CuWorkAreaHeight ()
{
    return platform::workArea ().height ();
}

int CuFitWidth (double fraction, int requested)
{
    const int available = CuWorkAreaWidth ();
    const int width = std::min (requested > 0 ? requested : 800, available);
    return std::max (width, static_cast<int> (fraction * available));
}

std::vector<std::string> CuWrapLines (std::string_view text, const platform::TextMeasure& measure, int maxWidth)
{
    std::vector<std::string> lines;
    const unsigned width = static_cast<unsigned> (std::max (maxWidth, 1));
    for (const CuTxt::Line& line : CuTxt::BreakLines (text, widthsOf (text, measure), width))
        lines.emplace_back (text.substr (line.start, line.length));
    return lines;
}

std::string CuTipText (std::string_view text)
{
    constexpr std::size_t shortLine = 50;
    constexpr int widest = 300; // no more than the toolkit gives a tip that it breaks itself
    if (text.size () <= shortLine)
        return std::string (text);
    std::string tip;
    for (const std::string& line : CuWrapLines (text, platform::TextMeasure (QToolTip::font ()), widest))
        tip += (tip.empty () ? "" : "\n") + line;
    return tip;
}

int CuWidestLine (const std::vector<std::string>& lines, const platform::TextMeasure& measure)
{
    unsigned widest = 0;
    for (const std::string& line : lines)
    {
        const std::vector<unsigned> widths = widthsOf (line, measure);
        widest = std::max (widest, std::accumulate (widths.begin (), widths.end (), 0u));
    }
    return static_cast<int> (widest);
}

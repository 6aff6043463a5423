/*
 * Keeps lines that are already broken and paints them one by one, from the line at which the
 * scroll bar stands. Fixed lines come first and a replaceable end follows. Each change of the
 * lines renews the accessible name and the range of the bar.
 */
#include "ui/messages/CuTextLines.h"

#include "platform/ui/text.h"

#include <QCoreApplication>
#include <QPainter>
#include <QScrollBar>
#include <QWheelEvent>

#include <algorithm>

// Only a reference to the measure is kept, so it must outlive this widget.
CuTextLines::CuTextLines (const platform::TextMeasure& measure, QWidget* parent) : QLabel (parent), measure_ (measure)
{
}

void CuTextLines::SetText (std::vector<std::string> lines, std::vector<std::string> end)
{
    lines_ = std::move (lines);
    fixed_ = lines_.size ();
    SetEnd (std::move (end));
}

void CuTextLines::SetEnd (std::vector<std::string> end)
{
    // Cuts off the former end, so that repeated calls replace it rather than add to it.
    lines_.resize (fixed_);
    std::ranges::move (end, std::back_inserter (lines_));
    changed ();
}

void CuTextLines::ScrollWith (QScrollBar& bar)
{
    bar_ = &bar;
    connect (&bar, &QScrollBar::valueChanged, this, [this] { update (); });
    changed ();
}

void CuTextLines::changed ()
{
    std::string all; // for those who have it read to them
    for (const std::string& line : lines_)
        all += (all.empty () ? "" : "\n") + line;
    setAccessibleName (platform::toQt (all));
    if (bar_)
    {
        // At height 105 with lines of 20, a page is 5; 12 lines then give the range 0 to 7. A page
        // step of 4 keeps one line in sight.
        const int page = std::max (height () / measure_.lineHeight (), 1);
        bar_->setRange (0, std::max (Count () - page, 0));
        bar_->setPageStep (std::max (page - 1, 1));
    }
    update ();
}

// Few lines stand beside the middle of the picture.
void CuTextLines::paintEvent (QPaintEvent*)
{
    QPainter painter (this);
    painter.setFont (font ());
    const int lineHeight = measure_.lineHeight ();
    int y = std::max ((height () - Count () * lineHeight) / 2, 0) + measure_.ascent ();
    // Here y is a baseline, so one more line height is allowed for a line of which only the top
    // shows.
    for (int line = bar_ ? bar_->value () : 0; line < Count () && y < height () + lineHeight; ++line, y += lineHeight)
        painter.drawText (0, y, platform::toQt (lines_[static_cast<std::size_t> (line)]));
}

void CuTextLines::wheelEvent (QWheelEvent* event)
{
    if (bar_)
        QCoreApplication::sendEvent (bar_, event);
}

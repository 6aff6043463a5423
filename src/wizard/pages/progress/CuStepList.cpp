/*
 * Shows steps as rows in a scroll area, each a label that paints its own sign. SetSteps keeps the
 * labels from one call to the next, adds what is lacking and hides what is too many, then places
 * the rows and scrolls to the current one. The list never sets its own height: WantedHeight tells
 * its owner how much would show all steps.
 */
#include "wizard/pages/progress/CuStepList.h"

#include "base/CuText.h"
#include "platform/ui/metrics.h"
#include "platform/ui/text.h"

#include <QLabel>
#include <QPainter>

#include <algorithm>

using platform::systemColor;
using platform::SystemColor;

namespace
{
constexpr int gap = 12;
}

// Keeps the full text apart from the shown one, which may be shortened to the width of the row.
class CuStepList::Step : public QLabel
{
public:
    enum class State
    {
        Done,
        Current,
        ToCome
    };

    explicit Step (QWidget* parent) : QLabel (parent)
    {
        setTextFormat (Qt::PlainText);
        // Keeps the text clear of the strip in which paintEvent draws the sign.
        setContentsMargins (SignWidth, 0, 0, 0);
        QFont bold = font ();
        bold.setBold (true);
        setFont (bold);
    }

    void Set (const QString& text, State state)
    {
        state_ = state;
        // A row is one line high, so line breaks become spaces; the accessible name below keeps
        // the text as it came.
        text_ = QString (text).replace (u'\n', u' ');
        Fit ();
        const CuText said = state == State::Done      ? CuText {"erledigt", "done"}
                            : state == State::Current ? CuText {"in Arbeit", "in progress"}
                                                      : CuText {"noch offen", "to come"};
        setAccessibleName (text + QStringLiteral (", ") + platform::toQt (CuPickText (said)));
        QPalette colors = palette ();
        colors.setColor (QPalette::WindowText,
                         systemColor (state == State::ToCome ? SystemColor::SecondText : SystemColor::WindowText));
        setPalette (colors);
        update (); // its sign has changed also where the text and its colour have not
    }

protected:
    void paintEvent (QPaintEvent* event) override
    {
        // The label paints first and the sign goes on top; a step to come has none.
        QLabel::paintEvent (event);
        if (state_ == State::ToCome)
            return;
        QPainter painter (this);
        painter.setRenderHint (QPainter::Antialiasing);
        const QColor accent = systemColor (SystemColor::Accent);
        // With a SignWidth of 24 the signs start at 6. The arrow ends at 14 and the tick at 15,
        // both well before the text at 24.
        const qreal middle = fontMetrics ().height () / 2.0, start = SignWidth - 18;
        if (state_ == State::Current)
        {
            const QPointF arrow[] = {{start, middle - 7}, {start + 8, middle}, {start, middle + 7}};
            painter.setPen (Qt::NoPen);
            painter.setBrush (accent);
            return painter.drawPolygon (arrow, 3);
        }
        const QPointF tick[] = {{start, middle}, {start + 3, middle + 3}, {start + 9, middle - 4}};
        painter.setPen (QPen (accent, 1.8, Qt::SolidLine, Qt::RoundCap, Qt::RoundJoin));
        painter.drawPolyline (tick, 3);
    }

    void resizeEvent (QResizeEvent*) override { Fit (); }

private:
    // What does not fit can be read in a tool tip.
    void Fit ()
    {
        // Shortens text_, not the text on show, so a row that grows wider gets its words back.
        setText (fontMetrics ().elidedText (text_, Qt::ElideRight, width () - SignWidth));
        setToolTip (text () == text_ ? QString () : text_);
    }

    QString text_;
    State state_ = State::ToCome;
};

CuStepList::CuStepList (QWidget* parent) : QScrollArea (parent)
{
    setFrameStyle (NoFrame);
    setHorizontalScrollBarPolicy (Qt::ScrollBarAlwaysOff);
    setFocusPolicy (Qt::NoFocus);
    // The scroll area owns this widget, which in turn is the parent of all steps, so nothing here
    // deletes them.
    setWidget (new QWidget);
}

int CuStepList::RowHeight () const
{
    return fontMetrics ().height () + gap;
}

int CuStepList::WantedHeight () const
{
    // Asks isHidden because isVisible is false for every row while the page itself is not on show,
    // and the height would be 0.
    const auto isShown = [] (const Step* step) { return !step->isHidden (); };
    return static_cast<int> (std::ranges::count_if (steps_, isShown)) * RowHeight ();
}

void CuStepList::SetSteps (std::span<const std::string_view> steps, int current)
{
    while (steps_.size () < steps.size ())
        steps_.push_back (new Step (widget ()));
    // Only a valid number is kept for scrolling, while the states below use the number as given:
    // with three steps, 3 marks all as done and -1 marks all as to come.
    current_ = current >= 0 && current < static_cast<int> (steps.size ()) ? current : -1;
    for (std::size_t i = 0; i < steps_.size (); ++i)
    {
        steps_[i]->setVisible (i < steps.size ());
        if (i < steps.size ())
            steps_[i]->Set (platform::toQt (platform::readable (steps[i])),
                            static_cast<int> (i) < current    ? Step::State::Done
                            : static_cast<int> (i) == current ? Step::State::Current
                                                              : Step::State::ToCome);
    }
    // New rows have no place yet, and the list may need to scroll although its size is the same.
    // The event is not used, so null will do.
    resizeEvent (nullptr);
}

void CuStepList::resizeEvent (QResizeEvent*)
{
    widget ()->resize (viewport ()->width (), WantedHeight ());
    for (std::size_t i = 0; i < steps_.size (); ++i)
        steps_[i]->setGeometry (0, static_cast<int> (i) * RowHeight (), viewport ()->width (),
                                fontMetrics ().height ());
    // The margin of one row keeps the neighbours of the current step in view.
    if (current_ >= 0)
        ensureWidgetVisible (steps_[static_cast<std::size_t> (current_)], 0, RowHeight ());
}

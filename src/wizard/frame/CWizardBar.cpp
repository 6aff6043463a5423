/*
 * Shows the rows as a column of buttons that scrolls where they do not fit, and paints the
 * pictures around them. New rows, a new size, the wheel and the arrow keys change rows_ or first_
 * and end in PlaceRows, which limits first_, places the buttons and leaves rowsBottom_ for
 * paintEvent. Button i belongs to row i. Only SetRows and a new size bring the current page into
 * sight; the wheel may move it out.
 */
#include "wizard/frame/CWizardBar.h"

#include "platform/ui/metrics.h"
#include "ui/fields/CuTextBlock.h"
#include "wizard/frame/CWizardButton.h"
#include "wizard/frame/CuWizardPictures.h"

#include <QKeyEvent>
#include <QPainter>
#include <QWheelEvent>

#include <algorithm>

namespace
{
constexpr int nameMargin = 12, nameLines = 3;

// A missing picture counts as 0 high, so the layout can add it up without asking.
int heightOf (const CuWizardPicture* picture)
{
    return picture ? picture->Size ().height () : 0;
}

// Draws the picture again and again, one below the other, from `top` to `bottom`.
void repeatDown (QPainter& painter, const CuWizardPicture* picture, int top, int bottom)
{
    if (!picture)
        return;
    painter.save ();
    // The last copy may reach beyond the end and is cut off here: a picture 50 high, drawn from 0
    // to 120, is painted at 0, 50 and 100, and loses its lower 30.
    painter.setClipRect (0, top, picture->Size ().width (), bottom - top);
    for (int y = top; y < bottom; y += heightOf (picture))
        painter.drawPixmap (0, y, picture->pixels);
    painter.restore ();
}
}

CWizardBar::CWizardBar (QWidget* parent, const CuWizardPictures& pictures)
    : QWidget (parent), pictures_ (pictures), name_ (new CuTextBlock (this, Qt::AlignLeft | Qt::AlignVCenter))
{
    QFont bold = font ();
    bold.setBold (true);
    name_->setFont (bold);
}

void CWizardBar::SetProgramName (std::string_view name)
{
    name_->SetText (name);
}

int CWizardBar::WantedWidth (bool hasButtons) const
{
    const CuWizardPicture* const head = pictures_.Find (CuWizardPictures::Head);
    return hasButtons ? pictures_.BarWidth () : head ? head->Size ().width () : 0;
}

void CWizardBar::SetRows (std::vector<Row> rows, int top)
{
    // The frame calls this with each new layout. Going on with equal rows would undo what the user
    // has scrolled, as ShowCurrent brings the current page back.
    if (rows == rows_ && top == top_)
        return;
    rows_ = std::move (rows);
    top_ = top;
    // Buttons are added but not removed: with fewer rows the surplus is hidden by PlaceRows and
    // used again later.
    while (buttons_.size () < rows_.size ())
    {
        auto* const button = new CWizardButton (*this, pictures_);
        // The size is taken before the push_back below, so it is the index of this very button. It
        // stays right as long as buttons keep their places.
        connect (button, &QAbstractButton::clicked, this,
                 [this, row = buttons_.size ()]
                 {
                     // A screen reader may press one that has just gone.
                     if (row < rows_.size () && rows_[row].place != Row::Place::Current && chosen)
                         chosen (static_cast<int> (row));
                 });
        buttons_.push_back (button);
    }
    // The buttons need their rows before anything is placed, since RowHeight looks up the picture
    // of the row.
    for (std::size_t i = 0; i < rows_.size (); ++i)
        buttons_[i]->Show (rows_[i]);
    ShowCurrent ();
    PlaceRows ();
}

int CWizardBar::CurrentRow () const
{
    const auto current = std::ranges::find (rows_, Row::Place::Current, &Row::place);
    return current == rows_.end () ? -1 : static_cast<int> (current - rows_.begin ());
}

// The current page is seen, and the one behind it.
void CWizardBar::ShowCurrent ()
{
    const int current = CurrentRow (), count = static_cast<int> (rows_.size ()), fits = VisibleCount ();
    if (current < 0)
        return;
    const int last = std::min (current + 1, count - 1);
    // With row 4 current of 8 and room for 3, `last` is 5 and first_ must lie in 3 to 4, so 0
    // becomes 3 and rows 3 to 5 are seen. With room for 1 the lower limit is 4 as well: the
    // current page goes before the one behind it.
    first_ = std::clamp (first_, std::clamp (last - fits + 1, 0, current), current);
}

int CWizardBar::RowsTop () const
{
    return top_ + heightOf (pictures_.Find (CuWizardPictures::BarTop));
}

int CWizardBar::VisibleCount () const
{
    // The first button stands for all: the count is exact where the pictures have one height.
    const int rowHeight = rows_.empty () ? 0 : buttons_.front ()->RowHeight ();
    // At least 1, however low the window is; 0 means that there is nothing to measure.
    return rowHeight == 0 ? 0 : std::max ((height () - RowsTop ()) / rowHeight, 1);
}

void CWizardBar::PlaceRows ()
{
    const int count = static_cast<int> (rows_.size ());
    // Callers may move first_ too far. With 8 rows and room for 3 it ends at 5, so no gap opens
    // below the last row.
    first_ = std::clamp (first_, 0, std::max (count - VisibleCount (), 0));
    int y = RowsTop ();
    for (int i = 0; i < static_cast<int> (buttons_.size ()); ++i)
    {
        CWizardButton& button = *buttons_[static_cast<std::size_t> (i)];
        const int rowHeight = i < count ? button.RowHeight () : 0;
        // The first row in sight is shown even where it is cut off, in line with the minimum of
        // VisibleCount.
        const bool isSeen = i >= first_ && i < count && (i == first_ || y + rowHeight <= height ());
        button.setVisible (isSeen);
        if (!isSeen)
            continue;
        button.setGeometry (0, y, width (), rowHeight);
        y += rowHeight;
    }
    rowsBottom_ = y;
    // One tab stop for all.
    const int focused = FocusedRow (), stop = focused >= 0 ? focused : CurrentRow ();
    // Tab reaches the focused row, else the current one; with neither, `stop` is -1 and Tab passes
    // the bar by.
    for (int i = 0; i < count; ++i)
        buttons_[static_cast<std::size_t> (i)]->setFocusPolicy (i == stop ? Qt::TabFocus : Qt::NoFocus);
    update ();
}

int CWizardBar::FocusedRow () const
{
    const auto focused = std::ranges::find_if (buttons_, [] (const QWidget* button) { return button->hasFocus (); });
    return focused == buttons_.end () ? -1 : static_cast<int> (focused - buttons_.begin ());
}

void CWizardBar::resizeEvent (QResizeEvent*)
{
    const CuWizardPicture* const head = pictures_.Find (CuWizardPictures::Head);
    const int start = head ? head->Size ().width () : nameMargin;
    // The name stands to the right of the head picture and disappears where too little room is
    // left.
    const bool hasRoom = width () - start >= CuWizardPictures::RoomForText;
    name_->setVisible (hasRoom);
    QPalette colors = palette ();
    if (head && head->IsDark ())
        colors.setColor (QPalette::WindowText, Qt::white);
    name_->setPalette (colors);
    // Room for three lines, centred on the head: with a head 60 high and lines of 16, the name is
    // 48 high and starts at 6.
    const int nameHeight = nameLines * name_->fontMetrics ().height ();
    name_->setGeometry (start, (heightOf (head) - nameHeight) / 2, width () - start - nameMargin, nameHeight);
    // The number of rows that fit may have changed. ShowCurrent picks the first row, then
    // PlaceRows limits and places it.
    ShowCurrent ();
    PlaceRows ();
}

void CWizardBar::wheelEvent (QWheelEvent* event)
{
    if (const int step = event->angleDelta ().y (); step != 0)
    {
        // One row for each event, however far the wheel was turned; PlaceRows stops it at both
        // ends.
        first_ += step < 0 ? 1 : -1;
        PlaceRows ();
    }
    event->accept ();
}

void CWizardBar::keyPressEvent (QKeyEvent* event)
{
    const int step = event->key () == Qt::Key_Down ? 1 : event->key () == Qt::Key_Up ? -1 : 0;
    const int focused = FocusedRow (), next = focused + step;
    // The key comes from a focused button that has ignored it. What is no use here goes on to the
    // wizard in the same way.
    if (step == 0 || focused < 0)
        return event->ignore ();
    event->accept ();
    // At either end the key is used up, and the focus stays.
    if (next < 0 || next >= static_cast<int> (rows_.size ()))
        return;
    // Scrolls no further than needed: with room for 3 and row 5 next, first_ must lie in 3 to 5,
    // so 2 becomes 3 and 4 stays.
    first_ = std::clamp (first_, next - VisibleCount () + 1, next);
    buttons_[static_cast<std::size_t> (next)]->setFocusPolicy (Qt::TabFocus);
    // A hidden widget would not get the focus at once, so the row is shown first. PlaceRows comes
    // last because it asks which row has the focus to choose the tab stop.
    buttons_[static_cast<std::size_t> (next)]->setVisible (true);
    buttons_[static_cast<std::size_t> (next)]->setFocus (Qt::OtherFocusReason);
    PlaceRows ();
}

void CWizardBar::paintEvent (QPaintEvent*)
{
    const CuWizardPicture* const head = pictures_.Find (CuWizardPictures::Head);
    const CuWizardPicture* const filler = pictures_.Find (CuWizardPictures::BarFiller);
    const CuWizardPicture* const bottom = pictures_.Find (CuWizardPictures::BarBottom);
    // At any other width there is no column of pages, and the head with its filler takes the full
    // height.
    const bool isWide = width () == pictures_.BarWidth ();
    QPainter painter (this);
    painter.setRenderHint (QPainter::SmoothPixmapTransform);
    const QColor ground = head && head->background.isValid () ? head->background
                                                              : platform::systemColor (platform::SystemColor::Window);
    painter.fillRect (0, 0, width (), isWide ? top_ : height (), ground);
    repeatDown (painter, pictures_.Find (CuWizardPictures::HeadFiller), 0, isWide ? top_ : height ());
    // Centred in the head of the window, but never above its edge: 40 high in 60 starts at 10, 80
    // high starts at 0.
    if (head)
        painter.drawPixmap (0, std::max ((top_ - heightOf (head)) / 2, 0), head->pixels);
    if (!isWide)
        return;

    painter.fillRect (0, top_, width (), height () - top_,
                      filler && filler->background.isValid () ? filler->background : ground);
    if (const CuWizardPicture* const above = pictures_.Find (CuWizardPictures::BarTop))
        painter.drawPixmap (0, top_, above->pixels);
    repeatDown (painter, filler, rowsBottom_, height ());
    // Stands at the lower edge, over the filler, but gives way to the rows: at a height of 500,
    // with a picture of 80 and rows down to 450, it starts at 450 instead of 420 and is cut off.
    if (bottom)
        painter.drawPixmap (0, std::max (height () - heightOf (bottom), rowsBottom_), bottom->pixels);
}

/*
 * Shows the progress of a script in a status label and a growing log, with an optional picture
 * along one edge. The child widgets are made in prepare and their pointers are null before that,
 * which the methods check. layOut places them all and runs again on each resize and when the Ok
 * button appears. Closing takes two steps: ShowCloseButton reveals the button, and pressing it
 * merely sets a flag for the owner to read.
 */
#include "ui/dialogs/CmScriptWorkDlg.h"

#include "base/CuText.h"
#include "platform/time.h"
#include "platform/ui/activeWindow.h"
#include "platform/ui/text.h"
#include "report/CuMsgSink.h"
#include "ui/texts/CmStyleList.h"
#include "ui/windows/CuScreen.h"
#include "ui/windows/CuWindow.h"

#include <QLabel>
#include <QPainter>
#include <QPushButton>
#include <QScreen>

#include <algorithm>

namespace
{
constexpr int margin = 12, gap = 8, pictureGap = 10;
constexpr int statusLines = 2, usualLines = 13, leastWidth = 200, leastHeight = 100;
constexpr int buttonWidth = 100, buttonPadding = 5;
}

CmScriptWorkDlg::CmScriptWorkDlg (QWidget* owner, Look look)
    : UiDialog (owner, NoCloseBox), look_ (std::move (look)), block_ (owner)
{
    setTitle (look_.title.empty () ? CuPickText ({"Vorgang wird bearbeitet...", "Working..."}) : look_.title);
    setModal (false);
}

QSize CmScriptWorkDlg::pictureSize () const
{
    // The side picture counts with its width alone, because paintEvent stretches it over the
    // height there is.
    return side_.Width () > 0 ? QSize (side_.Width (), 0) : picture_.size ();
}

void CmScriptWorkDlg::prepare ()
{
    CuStuff::SetWindowIconFromModule (*this);
    if (!look_.picture.empty ())
    {
        const CuMsgSuppress quiet;
        // Just one of side_ and picture_ gets loaded, and the later code tells the two cases apart
        // by side_.Width () and picture_.isNull ().
        if (look_.pictureAt == LeftMulti)
            side_.Load (look_.picture);
        else
            picture_ = CuStuff::LoadBitmap (look_.picture);
    }
    statusLabel_ = new QLabel (this);
    statusLabel_->setTextFormat (Qt::PlainText);
    statusLabel_->setAlignment (Qt::AlignLeft | Qt::AlignTop);
    statusWnd_ = platform::idOf (statusLabel_);
    pause_.setSingleShot (true);
    // When the pause ends, the latest status is shown, so texts that came meanwhile are not lost
    // for good.
    connect (&pause_, &QTimer::timeout, this, [this] { CuStuff::SetTextEllipsis (*statusLabel_, status_); });
    lines_ = new CmStyleList (this, CmStyleList::Mode::Log);
    lines_->setAccessibleName (platform::toQt (CuPickText ({"Protokoll", "Log"})));
    ok_ = new QPushButton (QStringLiteral ("&Ok"), this);
    ok_->setDefault (true);
    ok_->hide ();
    connect (ok_, &QPushButton::clicked, this, [this] { cancelled (); });

    const int line = platform::TextMeasure (font ()).lineHeight ();
    const bool isBeside = look_.pictureAt != Top && look_.pictureAt != Bottom;
    const QSize picture = pictureSize (), whole = screen ()->size ();
    // A width of 150 becomes 200, the least one; 0 and negative numbers other than WholeScreen
    // give the usual length.
    const auto lengthOf = [] (int wanted, int all, int least, int usual) {
        return wanted == WholeScreen ? all : wanted > 0 ? std::max (wanted, least) : usual;
    };
    // A picture adds to the usual size only in the direction in which it takes room. With lines of
    // 16 pixels and no picture, the usual height is 15 * 16 + 24 + 8 = 272.
    const QSize size (
        lengthOf (look_.width, whole.width (), leastWidth,
                  CuFitWidth (0.5, 0) + (isBeside && !picture.isEmpty () ? picture.width () : 0)),
        lengthOf (look_.height, whole.height (), leastHeight,
                  (statusLines + usualLines) * line + 2 * margin + gap + (isBeside ? 0 : picture.height ())));
    // The limit is the work area less the window's own frame, since the size meant here is the one
    // inside the frame.
    CuCenterWindow (*this, size.boundedTo (platform::workArea ().size ().shrunkBy (platform::frameOf (this))));
    if (look_.width == WholeScreen && look_.height == WholeScreen)
        setWindowState (Qt::WindowFullScreen);
    layOut ();
}

void CmScriptWorkDlg::layOut ()
{
    QRect place = rect ().adjusted (margin, margin, -margin, -margin);
    if (side_.Width () > 0)
        place.setLeft (place.left () + side_.Width () + pictureGap);
    else if (!picture_.isNull ())
        switch (look_.pictureAt)
        {
        case Right: place.setRight (place.right () - picture_.width () - pictureGap); break;
        case Top: place.setTop (place.top () + picture_.height () + pictureGap); break;
        case Bottom: place.setBottom (place.bottom () - picture_.height () - pictureGap); break;
        default: place.setLeft (place.left () + picture_.width () + pictureGap);
        }

    const int line = platform::TextMeasure (font ()).lineHeight ();
    statusLabel_->setGeometry (place.left (), place.top (), place.width (), statusLines * line);
    CuStuff::SetTextEllipsis (*statusLabel_, status_);
    place.setTop (place.top () + statusLabel_->height () + gap);
    // isHidden asks whether the button itself was hidden. isVisible would also be false while the
    // dialog is not yet shown, and the button would get no place.
    if (!ok_->isHidden ())
    {
        const QSize button (buttonWidth, line + 2 * (buttonPadding + platform::metrics::border));
        // A low window has no room for it beside the picture.
        const int top = std::min (std::max (place.bottom () + 1 - button.height (), place.top ()),
                                  height () - margin - button.height ());
        ok_->setGeometry (QRect ({place.left () + (place.width () - button.width ()) / 2, top}, button));
        // The bottom of a QRect still belongs to it, hence the 1: with the button at 300 the log
        // ends at 291, and 8 pixels stay free.
        place.setBottom (ok_->y () - gap - 1);
    }
    lines_->setGeometry (place);
}

void CmScriptWorkDlg::paintEvent (QPaintEvent*)
{
    QPainter painter (this);
    side_.Paint (painter, margin, margin, height () - 2 * margin);
    if (picture_.isNull ())
        return;
    // Left and Top both come out at the upper left margin; these places must match the room that
    // layOut keeps clear.
    const QPoint place (look_.pictureAt == Right ? width () - margin - picture_.width () : margin,
                        look_.pictureAt == Bottom ? height () - margin - picture_.height () : margin);
    painter.drawImage (place, picture_);
}

void CmScriptWorkDlg::resizeEvent (QResizeEvent* event)
{
    UiDialog::resizeEvent (event);
    // A resize may arrive before prepare has made the children, and layOut uses them without a
    // check.
    if (lines_)
        layOut ();
}

void CmScriptWorkDlg::SetStatus (std::string_view text)
{
    constexpr std::chrono::milliseconds glance (50);
    // Stored before the check, so that prepare or the timer can show it later. If "a" is painted
    // and "b" and "c" follow within 50 ms, "c" appears next and "b" is never seen.
    status_ = text;
    if (!statusLabel_ || pause_.isActive ())
        return;
    CuStuff::SetTextEllipsis (*statusLabel_, status_);
    // The script's work may keep the event loop from running, so the label is painted right here.
    statusLabel_->repaint ();
    pause_.start (glance);
}

void CmScriptWorkDlg::AddLine (std::string_view text)
{
    // Lines that come before prepare are dropped, unlike the status, which is kept.
    if (lines_)
        lines_->AddString (text);
}

void CmScriptWorkDlg::ShowCloseButton ()
{
    isClosed_ = false;
    if (!ok_)
        return;
    ok_->show ();
    ok_->setFocus ();
    // The log has to shrink to make room for the button, which layOut left out of account while it
    // was hidden.
    layOut ();
}

void CmScriptWorkDlg::cancelled ()
{
    // Until ShowCloseButton has run, a wish to close is ignored and the window stays as it is.
    if (!ok_ || ok_->isHidden ())
        return;
    platform::lastDeed () = platform::tickCount64 (); // he waits for what comes next
    isClosed_ = true;
}

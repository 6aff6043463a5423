#include "ui/dialogs/UiFrameDialog.h"

#include "base/CuText.h"
#include "platform/ui/controls.h"
#include "platform/ui/icons.h"
#include "platform/ui/text.h"
#include "report/CuMsgSink.h"
#include "ui/messages/CwMsgBox.h"
#include "ui/state/CuWindowState.h"
#include "ui/windows/CuScreen.h"
#include "ui/windows/CuWindow.h"

#include <QLabel>
#include <QPainter>
#include <QPushButton>
#include <QSizeGrip>

#include <algorithm>

namespace
{
constexpr int margin = 12, gap = 12, pictureGap = 10, gripSize = 12;
constexpr int leastButtonWidth = 100, buttonPadding = 5, buttonMargin = 6;
constexpr double highestHeader = 0.4; // of the window

// Drawn so that it is seen.
class Grip : public QSizeGrip
{
public:
    using QSizeGrip::QSizeGrip;

protected:
    void paintEvent (QPaintEvent*) override
    {
        constexpr int icon = 2359;
        QPainter (this).drawPixmap (0, 0, platform::iconPixmap (icon, gripSize));
    }
};

// Both the window's place and the texts of a long header need the room that the frame leaves.
QRect placeWithFrame (const QWidget& window)
{
    return window.isMaximized () || window.isMinimized ()
               ? window.normalGeometry ().marginsAdded (platform::frameOf (&window))
               : window.frameGeometry ();
}
}

std::optional<std::string> UiFrameDialog::StateKey (std::optional<std::string_view> given, std::string_view usual)
{
    return given ? std::optional<std::string> (given->empty () ? usual : *given) : std::nullopt;
}

UiFrameDialog::UiFrameDialog (QWidget* owner, Look look, Buttons buttons, unsigned frame)
    : UiDialog (owner, frame), look_ (std::move (look)), kind_ (buttons)
{
    setTitle (look_.title);
}

void UiFrameDialog::confirm ()
{
    const std::string objection = takeChoice ();
    if (objection.empty () && agrees ())
        return end (Ok);
    if (!objection.empty ())
        CwMsgBox::Show (this, "Velantis", objection, CwMsgBox::Warning);
    if (QWidget* const control = choiceControl ())
        control->setFocus ();
}

QSize UiFrameDialog::buttonSize (const std::vector<std::string_view>& texts) const
{
    int width = leastButtonWidth;
    for (const std::string_view text : texts)
        width = std::max (width,
                          CuStuff::FitTextToWidth (text, font ()) + 2 * (buttonMargin + platform::metrics::border));
    return {width, platform::TextMeasure (font ()).lineHeight () + 2 * (buttonPadding + platform::metrics::border)};
}

QPushButton* UiFrameDialog::addButton (std::string_view text)
{
    auto* const button = new QPushButton (platform::toQt (text), this);
    buttons_.push_back (button);
    return button;
}

void UiFrameDialog::prepare ()
{
    CuStuff::SetWindowIconFromModule (*this);
    if (!look_.picture.empty ())
    {
        const CuMsgSuppress quiet;
        picture_.Load (look_.picture);
    }
    if (!look_.header.empty ())
    {
        header_ = new QLabel (this);
        header_->setTextFormat (Qt::PlainText);
        header_->setAlignment (Qt::AlignLeft | Qt::AlignTop);
    }
    makeContent ();
    if (kind_ == Buttons::Ok || kind_ == Buttons::OkCancel)
    {
        QPushButton* const ok = addButton ("&Ok");
        ok->setDefault (true);
        platform::setControlId (*ok, Ok);
        connect (ok, &QPushButton::clicked, this, [this] { confirm (); });
    }
    if (kind_ == Buttons::Cancel || kind_ == Buttons::OkCancel)
    {
        QPushButton* const cancel = addButton (CuPickText ({"&Abbrechen", "&Cancel"}));
        platform::setControlId (*cancel, Cancel);
        connect (cancel, &QPushButton::clicked, this, [this] { cancelled (); });
    }
    if (windowFlags () & Qt::WindowMaximizeButtonHint)
        grip_ = new Grip (this);

    restorePlace ();
    layOut ();
    if (QWidget* const control = mainControl ())
        control->setFocus ();
}

void UiFrameDialog::restorePlace ()
{
    const int picture = picture_.Width () > 0 ? picture_.Width () + pictureGap : 0;
    QSize wanted = contentSize () + QSize (2 * margin + picture, 2 * margin);
    if (header_)
        wanted.rheight () +=
            gap + platform::TextMeasure (font ()).lineHeight () *
                      static_cast<int> (CuWrapLines (platform::readable (look_.header),
                                                     platform::TextMeasure (font ()), contentSize ().width ())
                                            .size ());
    if (!buttons_.empty ())
        wanted.rheight () += gap + buttonSize ({}).height ();
    const QSize room = platform::workArea ().size ().shrunkBy (platform::usualFrame);
    CuCenterWindow (*this, wanted.boundedTo (room));
    if (!look_.stateKey)
        return;

    const CuMsgSuppress quiet;
    QRect place;
    CuShow how = CuShow::Normal;
    CuStuff::RestoreWindowPlacement (*look_.stateKey, place, *this, CuStuff::Placement::SizeToo, how, &how);
    if (how == CuShow::Maximized)
        setWindowState (Qt::WindowMaximized);
}

void UiFrameDialog::layOut ()
{
    QRect place = rect ().adjusted (margin, margin, -margin, -margin);
    if (picture_.Width () > 0)
        place.setLeft (place.left () + picture_.Width () + pictureGap);

    const QSize button = buttonSize ({"&Ok", CuPickText ({"&Abbrechen", "&Cancel"})});
    if (!buttons_.empty ())
    {
        const int top = place.bottom () + 1 - button.height ();
        const int middle = place.left () + (place.width () - button.width ()) / 2;
        buttons_.front ()->setGeometry ({{buttons_.size () == 1 ? middle : place.left (), top}, button});
        if (buttons_.size () > 1)
            buttons_.back ()->setGeometry ({{place.right () + 1 - button.width (), top}, button});
        place.setBottom (top - gap - 1);
    }

    int headerHeight = 0;
    if (header_)
    {
        // More than fits would push the content out of the window: the rest is read in the tool tip.
        const int line = platform::TextMeasure (font ()).lineHeight ();
        header_->setGeometry (place);
        const int lines = CuStuff::SetTextEllipsis (*header_, look_.header);
        const int shown = std::clamp (lines, 1, std::max (1, static_cast<int> (highestHeader * height ()) / line));
        header_->setToolTip (shown < lines ? platform::toQt (platform::readable (look_.header)) : QString ());
        header_->resize (place.width (), shown * line);
        headerHeight = header_->height () + gap;
        place.setTop (place.top () + headerHeight);
    }
    placeContent (place);

    const QSize content = smallestContent ();
    const int around = 2 * margin + (buttons_.empty () ? 0 : gap + button.height ());
    const int least =
        std::max (content.width (), static_cast<int> (buttons_.size ()) * (button.width () + gap) - gap);
    const QSize before = size ();
    setMinimumSize (width () - place.width () + least, around + content.height () + std::min (headerHeight, 120));
    if (size () != before)
        return layOut ();

    if (!grip_)
        return;
    grip_->setGeometry (width () - gripSize, height () - gripSize, gripSize, gripSize);
    grip_->setVisible (!isMaximized ());
}

void UiFrameDialog::resizeEvent (QResizeEvent* event)
{
    UiDialog::resizeEvent (event);
    if (isVisible ())
        layOut ();
}

void UiFrameDialog::paintEvent (QPaintEvent*)
{
    QPainter painter (this);
    picture_.Paint (painter, margin, margin, height () - 2 * margin);
}

void UiFrameDialog::done (int answer)
{
    if (look_.stateKey)
    {
        const CuMsgSuppress quiet;
        CuStuff::SaveWindowPlacement (*look_.stateKey, *this, placeWithFrame (*this));
    }
    UiDialog::done (answer);
}

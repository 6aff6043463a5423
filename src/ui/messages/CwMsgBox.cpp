/*
 * Shows a message with a sign, broken text, buttons and, if wanted, a countdown, a side picture, a
 * help button and a check box that switches the message off. Show settles whether the message
 * appears, completes the countdown texts and runs a Box, whose prepare works out the whole layout
 * once, as the window has a fixed size. Answers come from buttons, keys, the close box or the
 * timers, and all end in the dialog's end. ShowReport chooses the style for a reported message and
 * passes it to Show.
 */
#include "ui/messages/CwMsgBox.h"

#include "base/CuChars.h"
#include "base/CuFormat.h"
#include "base/CuListText.h"
#include "base/CuStrBuf.h"
#include "drawing/CuButtonBitmaps.h"
#include "platform/ui/UiDialog.h"
#include "platform/ui/UiKeys.h"
#include "platform/ui/UiMenu.h"
#include "platform/ui/UiTimers.h"
#include "platform/ui/controls.h"
#include "platform/ui/icons.h"
#include "platform/ui/screen.h"
#include "platform/ui/text.h"
#include "report/CuMsgSink.h"
#include "settings/CwReg.h"
#include "ui/messages/CuHelp.h"
#include "ui/messages/CuTextLines.h"
#include "ui/windows/CuClipboard.h"
#include "ui/windows/CuScreen.h"
#include "ui/windows/CuWindow.h"

#include <QCheckBox>
#include <QContextMenuEvent>
#include <QKeyEvent>
#include <QLabel>
#include <QPainter>
#include <QPushButton>
#include <QScrollBar>

#include <algorithm>
#include <array>
#include <optional>

namespace
{
using platform::metrics::border;

constexpr int minButtonWidth = 92, buttonMargin = 12, gap = 8;
constexpr int sideMargin = 20, topMargin = 10, bottomMargin = 10, textButtonGap = 20, sidePicturePlace = 8;
constexpr int buttonPadding = 5, checkBoxSign = 25, checkBoxHeight = 17;
constexpr double textPart = 0.55; // of the screen's width

constexpr int countdownTimer = 1, closeTimer = 2;
constexpr int secondsLimit = 300; // above it, the rest is shown as a time
constexpr int copyCommand = 2000;
constexpr int firstOther = 1000; // numbers of what is no answer

struct ButtonSet
{
    CuText texts;
    std::array<int, 3> answers;
    std::optional<int> cancel {}; // what Escape and the close box answer
};

// The lowest four bits choose the buttons. Sets without a cancel value, such as YesNo, force a
// choice: the box then has no close box, and Escape does nothing.
ButtonSet setOf (std::uint32_t style)
{
    using enum CwMsgBox::Answer;
    const CuText yesNo {"&Ja|&Nein", "&Yes|&No"};
    switch (style & 0xF)
    {
    case CwMsgBox::OkCancel: return {{"&Ok|&Abbrechen", "&Ok|&Cancel"}, {AnswerOk, AnswerCancel}, AnswerCancel};
    case CwMsgBox::AbortRetryIgnore:
        return {{"&Abbrechen|&Wiederholen|&Ignorieren", "&Abort|&Retry|&Ignore"},
                {AnswerAbort, AnswerRetry, AnswerIgnore}};
    case CwMsgBox::YesNoCancel:
        return {{"&Ja|&Nein|&Abbrechen", "&Yes|&No|&Cancel"}, {AnswerYes, AnswerNo, AnswerCancel}, AnswerCancel};
    case CwMsgBox::YesNo: return {yesNo, {AnswerYes, AnswerNo}};
    case CwMsgBox::RetryCancel:
        return {{"&Wiederholen|&Abbrechen", "&Retry|&Cancel"}, {AnswerRetry, AnswerCancel}, AnswerCancel};
    case CwMsgBox::YesNoEscapeYes: return {yesNo, {AnswerYes, AnswerNo}, AnswerYes};
    case CwMsgBox::YesNoEscapeNo: return {yesNo, {AnswerYes, AnswerNo}, AnswerNo};
    // Also serves numbers that no case knows. Escape on the single button gives AnswerCancel, so
    // callers can tell it from a press on Ok.
    default: return {"&Ok", {AnswerOk}, AnswerCancel};
    }
}

struct Sign
{
    int icon;
    CuText name; // for those who do not see it
};

// Bits 4 to 7 choose the picture; whatever is not an error, a question or a warning counts as
// information.
Sign signOf (std::uint32_t style)
{
    switch (style & 0xF0)
    {
    case CwMsgBox::Error: return {platform::icon::error, {"Fehler", "Error"}};
    case CwMsgBox::Question: return {platform::icon::question, {"Frage", "Question"}};
    case CwMsgBox::Warning: return {platform::icon::warning, {"Warnung", "Warning"}};
    default: return {platform::icon::information, {"Information", "Information"}};
    }
}

struct Button
{
    std::string text;
    std::optional<int> answer; // none: the help button
};

std::string plainText (std::string_view text)
{
    CuStrVar plain (platform::readable (text));
    plain.ToLf ();
    return plain.Detach ();
}

class Box : public UiDialog, public UiKeys
{
public:
    // options_ is only a reference, so the caller's options must live until the box is destroyed.
    // Show keeps a completed copy for that.
    Box (QWidget* owner, std::string_view title, std::string_view text, std::uint32_t style,
         const CwMsgBox::Options& options)
        : UiDialog (owner),
          title_ (title),
          text_ (plainText (text)),
          style_ (style),
          options_ (options),
          measure_ (font ()),
          remaining_ (options.timeout),
          timers_ ([this] (int timer) { tick (timer); })
    {
    }

    // The choice is stored when the box goes away, whatever ended it, the countdown included. The
    // check box still exists here, since Qt deletes children only in the base class's destructor.
    ~Box () override
    {
        if (!dontShow_ || !dontShow_->isChecked ())
            return;
        const CuMsgSuppress quiet;
        CwReg::SetUInt32 (options_.dontShowEntry, {}, 1);
    }

    bool keyBefore (QWidget*, const QKeyEvent& key) override
    {
        if (key.matches (QKeySequence::Copy))
            return copy (), true;
        // Scrolling comes first and claims keys only while there is a bar; the letters of the
        // buttons are tried after that.
        return (scrollBar_ && scroll (key.key ())) || pressByLetter (key);
    }

protected:
    void prepare () override;
    void cancelled () override
    {
        // Without a cancel answer the request is ignored and the box stays.
        if (cancel_)
            end (*cancel_);
    }
    void paintEvent (QPaintEvent*) override
    {
        QPainter painter (this);
        picture_.Paint (painter, sidePicturePlace, topMargin, height () - topMargin - bottomMargin);
    }
    void contextMenuEvent (QContextMenuEvent* event) override;
    void showEvent (QShowEvent* event) override
    {
        UiDialog::showEvent (event);
        // Topmost is taken out of the style, since prepare has already handled it as a window
        // flag.
        CuStuff::AlertWindow (*this, style_ & ~CwMsgBox::Topmost);
    }

private:
    void chooseButtons ();
    int widthOfButtons (int room) const;
    int buttonsPerRow (int room, int buttonWidth) const;
    std::vector<std::string> countdownLines (int width) const;
    void showText (int width);
    void placeButtons (int width, int top, int buttonWidth, int perRow);
    void uncoverField ();
    void tick (int timer);
    bool scroll (int key);
    bool pressByLetter (const QKeyEvent& key);
    void copy ();

    int lineHeight () const { return measure_.lineHeight (); }
    int buttonHeight () const { return lineHeight () + 2 * (border + buttonPadding); }

    std::string title_, text_;
    std::uint32_t style_;
    const CwMsgBox::Options& options_;
    platform::TextMeasure measure_;

    CuButtonBitmaps picture_;
    std::vector<Button> buttons_;
    std::optional<int> cancel_;
    std::size_t default_ = 0;

    int remaining_ = 0;
    int textWidth_ = 0;
    CuTextLines* lines_ = nullptr;
    QScrollBar* scrollBar_ = nullptr;
    QCheckBox* dontShow_ = nullptr;
    UiTimers timers_;
};

// Fills buttons_, default_ and cancel_. Buttons of the caller answer with their position, starting
// at 0, while the standard ones take their answers from the set.
void Box::chooseButtons ()
{
    const ButtonSet& set = setOf (style_);
    const bool isOwn = !options_.buttons.empty ();
    // Bits 8 to 11 name the default button: 1 is the second and 2 the third. Other values mean the
    // first.
    const std::uint32_t wanted = (style_ >> 8 & 0xF);
    default_ = wanted == 1 || wanted == 2 ? wanted : 0;
    if (!isOwn)
        cancel_ = set.cancel;

    int place = 0;
    for (std::string& text : CuSplitEscaped (isOwn ? options_.buttons : CuPickText (set.texts), '|', '\\'))
    {
        // The caller marks the default button with "&&" and the one for Escape with "&-".
        // "&&&Save|&-Cancel" gives "&Save" as default and "Cancel" with cancel_ 1; the single "&"
        // that is left marks the letter.
        for (; text.starts_with ("&&") || text.starts_with ("&-"); text.erase (0, 2))
            if (text[1] == '&')
                default_ = static_cast<std::size_t> (place);
            else
                cancel_ = place;
        buttons_.push_back ({std::move (text), isOwn ? place : set.answers[static_cast<std::size_t> (place)]});
        ++place;
    }
    // A default beyond the last button falls back to the first. This comes before the help button
    // is added, so that one cannot become the default by its number.
    if (default_ >= buttons_.size ())
        default_ = 0;
    if (!options_.helpFile.empty ())
        buttons_.push_back ({std::string (CuPickText ({"Hilfe", "Help"})), {}});
}

// All are as wide as the widest, or as the room allows.
int Box::widthOfButtons (int room) const
{
    int width = minButtonWidth;
    for (const Button& button : buttons_)
        width = std::max (width, CuStuff::FitTextToWidth (button.text, font ()) + 2 * (buttonMargin + border));
    // The room wins over the text, so the buttons stay inside the window.
    return std::min (width, room);
}

// Many buttons stand in rows of about the same length, so that their texts are never cut.
int Box::buttonsPerRow (int room, int buttonWidth) const
{
    // With room 600 and buttons of 92, (600 + 8) / 100 lets 6 fit. Eight buttons need 2 rows and
    // are then spread 4 and 4 instead of 6 and 2. There must be at least one button, as rows is a
    // divisor.
    const int count = static_cast<int> (buttons_.size ()), fit = std::max ((room + gap) / (buttonWidth + gap), 1);
    const int rows = (count + fit - 1) / fit;
    return (count + rows - 1) / rows;
}

std::vector<std::string> Box::countdownLines (int width) const
{
    // No lines means that there is no countdown, or that it has run out.
    if (remaining_ <= 0)
        return {};
    std::string time = std::to_string (remaining_);
    // 3725 seconds become "01:02:05" and 310 become "05:10"; from 300 downwards the plain number
    // of seconds is shown.
    if (remaining_ > secondsLimit)
    {
        const CuSpec twoDigits {2, CuSpec::ZeroFill};
        const int hours = remaining_ / 3600, minutes = remaining_ / 60 % 60;
        time = hours > 0 ? CuFormat ("[*]:", twoDigits, hours) : "";
        CuAppendFormat (time, "[*]:[*]", twoDigits, minutes, twoDigits, remaining_ % 60);
    }
    // The empty first line sets the countdown apart from the message.
    std::vector<std::string> lines {""};
    const std::string& pattern = remaining_ > secondsLimit ? options_.shortCountdown : options_.longCountdown;
    for (std::string& line : CuWrapLines (CuFormat (pattern, time), measure_, width))
        lines.push_back (std::move (line));
    if (remaining_ > secondsLimit) // the long text comes later, and needs its room already
        lines.resize (
            std::max (lines.size (),
                      CuWrapLines (CuFormat (options_.longCountdown, secondsLimit), measure_, width).size () + 1));
    // If the short text takes one line and the long one two, three lines come back, counting the
    // empty one. The fixed window then has room when the texts change over.
    return lines;
}

// The order matters: the buttons decide the least width, the width decides how the text breaks,
// and the broken text decides the height and whether a scroll bar is needed. Only then are the
// controls placed, the window centred and the timers started.
void Box::prepare ()
{
    setTitle (title_);
    CuStuff::SetWindowIconFromModule (*this);
    if (!options_.sidePicture.empty ())
    {
        const CuMsgSuppress quiet;
        picture_.Load (options_.sidePicture);
    }
    chooseButtons ();
    if (!cancel_)
        setFrame (NoCloseBox);
    if (style_ & CwMsgBox::Topmost)
        setWindowFlag (Qt::WindowStaysOnTopHint);

    // With an owner, the monitor on which its window stands sets the limits.
    const QRect area = CuMonitorWorkArea (owner () ? owner ()->window ()->frameGeometry () : platform::workArea ());
    // The frame comes off first, because the sizes computed below are those of the inside.
    const QSize screen = area.size ().shrunkBy (platform::frameOf (this));
    const int left = sideMargin + picture_.Width (), margins = left + sideMargin;
    const int textLeft = left + platform::metrics::icon + gap;

    const int buttonWidth = widthOfButtons (screen.width () - margins);
    const int perRow = buttonsPerRow (screen.width () - margins, buttonWidth);
    // Four buttons of 92 with gaps of 8 take 4 * 100 - 8 = 392, as no gap follows the last one.
    const int rowWidth = perRow * (buttonWidth + gap) - gap;
    const int rows = (static_cast<int> (buttons_.size ()) + perRow - 1) / perRow;
    const int buttonsHeight = rows * (buttonHeight () + gap) - gap;

    int checkWidth = 0, checkHeight = 0;
    if (!options_.dontShowEntry.empty ())
    {
        const std::string_view text =
            CuPickText ({"Diese Meldung nicht mehr anzeigen", "Don't show this message again"});
        dontShow_ = new QCheckBox (platform::toQt (text), this);
        checkWidth = CuStuff::TextWidth (text, font ()) + checkBoxSign;
        checkHeight = std::max (checkBoxHeight, lineHeight ());
    }

    // The text decides on the width, unless the other rows are wider.
    int room = screen.width () - margins - platform::metrics::icon - gap;
    // On a work area 1920 wide the text gets up to 1056, or more if the row of buttons is wider
    // anyway; fullWidth leaves it the whole room.
    if (!options_.fullWidth)
        room = std::min (
            room, std::max (static_cast<int> (textPart * area.width ()), rowWidth - platform::metrics::icon - gap));
    // Must exist before showText, which hands the broken lines to it.
    lines_ = new CuTextLines (measure_, this);
    showText (room);
    textWidth_ = std::min (textWidth_, room);
    QFont captionFont = platform::messageFont ();
    captionFont.setBold (true); // as most window managers write it, beside three buttons
    // An estimate of what the title bar needs, so that the window is not too narrow for its title.
    const int titleWidth = CuStuff::TextWidth (title_, captionFont) + 10 + platform::metrics::smallIcon + 5 +
                           3 * (platform::metrics::captionButton + 5);

    // The height of everything except the text; what the screen has left after this is the most
    // the text can get.
    const int others =
        topMargin + textButtonGap + bottomMargin + buttonsHeight + (dontShow_ ? checkHeight + textButtonGap : 0);
    const int textHeight = std::max (lines_->Count () * lineHeight (), platform::metrics::icon);
    // Rounded down to whole lines but never below one: 400 pixels with lines of 18 give 22 lines,
    // or 396.
    const int visibleHeight =
        std::max (std::min (textHeight, screen.height () - others) / lineHeight (), 1) * lineHeight ();
    const bool isScrolling = textHeight > screen.height () - others;
    const int barWidth = isScrolling ? platform::metrics::scrollBar + gap : 0;
    // Breaks the text again only where the bar would not fit beside it. The height stays valid,
    // because while scrolling it comes from the screen and not from the number of lines.
    if (isScrolling && textWidth_ + barWidth > room)
        showText (room - barWidth);

    // The widest of text, buttons, check box and title decides, with the screen as the limit.
    const int width = std::min (std::max ({textLeft + textWidth_ + barWidth + sideMargin, margins + rowWidth,
                                           textLeft + checkWidth + sideMargin, titleWidth}),
                                screen.width ());
    const int height = others + (isScrolling ? visibleHeight : textHeight);

    const auto& [icon, name] = signOf (style_);
    auto* const sign = new QLabel (this);
    sign->setPixmap (platform::iconPixmap (icon, platform::metrics::icon));
    sign->setAccessibleName (platform::toQt (CuPickText (name)));
    sign->setGeometry (left, topMargin, platform::metrics::icon, platform::metrics::icon);
    lines_->setGeometry (textLeft, topMargin, width - textLeft - sideMargin - barWidth, height - others);
    setAccessibleDescription (platform::toQt (text_)); // screen readers skip texts of one or two words in a window
    if (isScrolling)
    {
        scrollBar_ = new QScrollBar (this);
        scrollBar_->setGeometry (width - sideMargin - platform::metrics::scrollBar, topMargin,
                                 platform::metrics::scrollBar, height - others);
        // Comes after the geometry of lines_ is set, since the length of a page is taken from its
        // height.
        lines_->ScrollWith (*scrollBar_);
    }
    if (dontShow_)
        dontShow_->setGeometry (textLeft, topMargin + height - others + textButtonGap, checkWidth, checkHeight);
    placeButtons (width, height - bottomMargin - buttonsHeight, buttonWidth, perRow);

    setFixedSize (width, height);
    CuCenterWindow (*this, {width, height});
    // Needs the size and the centred position, which it compares with the field.
    uncoverField ();
    if (options_.timeout > 0)
        timers_.start (countdownTimer, 1000);
    // The caller is asked twice a second whether the box is to go.
    if (options_.isToClose)
        timers_.start (closeTimer, 500);
}

// What is said is often about the field that has the focus: below or above it, where there is room.
void Box::uncoverField ()
{
    // The owner's window still remembers which of its widgets had the focus. Buttons do not count,
    // as they hold nothing that the user would want to read.
    const QWidget* const field = owner () ? owner ()->window ()->focusWidget () : nullptr;
    if (!field || !field->isVisible () || dynamic_cast<const QAbstractButton*> (field))
        return;
    const QRect place (field->mapToGlobal (QPoint ()), field->size ());
    const QRect box (pos (), size ().grownBy (platform::frameOf (this)));
    if (!box.intersects (place))
        return;
    const QRect screen = platform::workAreaAt (place);
    // A field that ends at 500 puts a box 200 high at 508, and it moves there if 708 is still on
    // the screen. Otherwise the place above is tried; if that fails too, the box stays in the
    // centre.
    const int below = place.bottom () + gap, above = place.top () - gap - box.height ();
    if (below + box.height () <= screen.bottom ())
        move (box.x (), below);
    else if (above >= screen.top ())
        move (box.x (), above);
}

// Breaks the text for the given width and sets textWidth_ to what it really needs. prepare may
// call it a second time with less room.
void Box::showText (int width)
{
    std::vector<std::string> lines = CuWrapLines (text_, measure_, width);
    textWidth_ = CuWidestLine (lines, measure_);
    if (options_.timeout > 0)
    {
        int widest = 0;
        // Tries each digit in the longest forms, such as "888" and "88:88:88", so the width is
        // enough for whatever the countdown shows later.
        for (char digit = '0'; digit <= '9'; ++digit) // in many fonts they differ
        {
            const std::string two (2, digit);
            for (const std::string& line : {CuFormat (options_.longCountdown, two + digit),
                                            CuFormat (options_.shortCountdown, two + ':' + two + ':' + two)})
                widest = std::max (widest, static_cast<int> (measure_.width (line)));
        }
        // The countdown may widen the text area, but not beyond the room it was given.
        textWidth_ = std::max (textWidth_, std::min (widest, width));
    }
    lines_->SetText (std::move (lines), countdownLines (width));
}

void Box::placeButtons (int width, int top, int buttonWidth, int perRow)
{
    const int count = static_cast<int> (buttons_.size ());
    // Centred in the part to the right of the side picture. With width 500, no picture and two
    // buttons of 92, the row takes 192 and begins at 154.
    const int left =
        std::max ((width - picture_.Width () - perRow * (buttonWidth + gap) + gap) / 2, 0) + picture_.Width ();
    for (std::size_t i = 0; i < buttons_.size (); ++i)
    {
        const int place = static_cast<int> (i);
        // With four in a row, the button at place 5 stands in the second column of the second row.
        const int x = left + place % perRow * (buttonWidth + gap);
        const int y = top + place / perRow * (buttonHeight () + gap);
        const Button& button = buttons_[i];
        auto* const shown = new QPushButton (platform::toQt (button.text), this);
        shown->setGeometry (x, y, buttonWidth, buttonHeight ());
        // The help button has no answer and gets a number from 1000 up. The check box later takes
        // the number after the last place, so the two never share one.
        platform::setControlId (*shown, button.answer.value_or (firstOther + place));
        // Help does not end the box: the user can read it and answer afterwards.
        connect (shown, &QPushButton::clicked, this,
                 [this, answer = button.answer]
                 { answer ? end (*answer) : CuStuff::ShowHelpTopic (this, options_.helpFile, "."); });
        if (i != default_)
            continue;
        shown->setDefault (true);
        shown->setFocus ();
    }
    if (!dontShow_)
        return;
    setTabOrder (dontShow_, findChild<QPushButton*> ());
    platform::setControlId (*dontShow_, firstOther + count);
}

// Serves both timers. The one for closing asks the caller; the other takes a second off the
// countdown and ends the box at zero with an answer of its own.
void Box::tick (int timer)
{
    if (timer == closeTimer)
    {
        if (options_.isToClose ())
            end (CwMsgBox::CallerClosed);
        return;
    }
    if (--remaining_ <= 0)
        return end (CwMsgBox::TimeIsUp);
    // Only the end is replaced; the message above it is not broken again.
    lines_->SetEnd (countdownLines (lines_->width ()));
}

// Nothing can be typed here, so that the underlined letter alone answers, where it stands for one button.
bool Box::pressByLetter (const QKeyEvent& key)
{
    // Shift is allowed, as it only changes the case, while combinations with Ctrl or Alt are left
    // to others.
    if (key.modifiers () & ~Qt::ShiftModifier || key.text ().size () != 1 || !key.text ()[0].isLetterOrNumber ())
        return false;
    const char letter = CuToUpper (platform::fromQt (key.text ())[0]);
    QPushButton* found = nullptr;
    for (QPushButton* const button : findChildren<QPushButton*> ())
        if (CuStuff::GetMnemonic (platform::fromQt (button->text ())) == letter)
        {
            // With "&Save" and "&Skip" the letter S fits both, so neither is pressed.
            if (found)
                return false;
            found = button;
        }
    // A click takes the same way as one with the mouse, through the handler connected in
    // placeButtons.
    if (found)
        found->click ();
    return found;
}

// Needs scrollBar_, which keyBefore has checked. Keys that do not scroll give false, so that
// keyBefore can go on to the letters.
bool Box::scroll (int key)
{
    QAbstractSlider::SliderAction action = QAbstractSlider::SliderNoAction;
    switch (key)
    {
    case Qt::Key_Up: action = QAbstractSlider::SliderSingleStepSub; break;
    case Qt::Key_Down: action = QAbstractSlider::SliderSingleStepAdd; break;
    case Qt::Key_PageUp: action = QAbstractSlider::SliderPageStepSub; break;
    case Qt::Key_PageDown: action = QAbstractSlider::SliderPageStepAdd; break;
    case Qt::Key_Home: action = QAbstractSlider::SliderToMinimum; break;
    case Qt::Key_End: action = QAbstractSlider::SliderToMaximum; break;
    default: return false;
    }
    // The slider keeps itself within its range, so nothing is checked at either end.
    scrollBar_->triggerAction (action);
    return true;
}

void Box::contextMenuEvent (QContextMenuEvent* event)
{
    UiMenu menu (this);
    menu.add (copyCommand,
              CuPickText ({"Meldungstext in die &Zwischenablage kopieren", "Copy message text to &clipboard"}));
    if (menu.track (event->globalPos ()) == copyCommand)
        copy ();
}

// Copies the title, an empty line and then the lines as they are broken on the screen, with the
// countdown as it stands.
void Box::copy ()
{
    std::string text = title_ + '\n';
    for (const std::string& line : lines_->Lines ())
        text += '\n' + line;
    if (CuStuff::CopyToClipboard (text))
        return;
    // The text is put into the thread's message first, from where the report takes it up with this
    // box as its owner.
    CuThreadContext::Get ().message.Assign (
        CuPickText ({"Der Meldungstext konnte nicht gespeichert werden.", "Couldn't save the message text."}));
    CuMsgSink::Report (platform::idOf (this), CuMsgKind::Error, 12601, 0);
}

// Only a stored 1 switches a message off; without an entry name the registry is not read.
bool isSwitchedOff (const std::string& entry)
{
    const CuMsgSuppress quiet;
    return !entry.empty () && CwReg::GetUInt32 (entry) == 1u;
}

// Where the caller has given one of the two texts, it serves for both.
void completeCountdown (CwMsgBox::Options& options)
{
    // Noted before the first text is filled in, since afterwards it could no longer be seen
    // whether the caller gave one.
    const bool isGiven = !options.longCountdown.empty () || !options.shortCountdown.empty ();
    if (options.longCountdown.empty ())
        options.longCountdown = CuPickText (
            {"Dieses Fenster wird in [*] Sekunden geschlossen...", "This window will be closed in [*] seconds..."});
    if (options.shortCountdown.empty ())
        options.shortCountdown = isGiven ? options.longCountdown
                                         : std::string (CuPickText ({"Dieses Fenster wird in [*] geschlossen...",
                                                                     "This window will be closed in [*]..."}));
}
}

int CwMsgBox::Show (QWidget* owner, std::string_view title, std::string_view text, std::uint32_t style,
                    const Options& options)
{
    // Comes before the test for a screen, so a message that is switched off gives its set answer
    // there too, not NotShown.
    if (isSwitchedOff (options.dontShowEntry))
        return options.dontShowAnswer;
    if (!platform::hasScreen ())
        return NotShown;
    // A copy, as the caller's options are constant. It lives until the box has run, which the
    // reference in Box relies on.
    Options complete = options;
    completeCountdown (complete);
    return platform::askGui ([&] { return Box (owner, title, text, style, complete).run (); });
}

bool CwMsgBox::ShowReport (std::uint32_t owner, std::string_view header, std::string_view body, CuMsgKind kind)
{
    // Indexed by the number of the CuMsgKind, so the order here must follow that type.
    static constexpr std::array<std::uint32_t, CuMsgKindCount> pictures {Information, Information, Question,
                                                                         Warning,     Warning,     Error};
    if (!platform::hasScreen ())
        return false;
    const auto number = static_cast<std::size_t> (kind);
    // A kind beyond the table is shown as information.
    const std::uint32_t style = number < pictures.size () ? pictures[number] : Information;
    return platform::askGui (
        [&]
        {
            QWidget* const window = platform::windowOf (owner);
            // Without a window to own it, the box is kept on top, or it could vanish behind
            // others. The result only tells whether it was shown, not what was answered.
            return Show (window, header, body, style | (window ? Ok : Topmost)) != NotShown;
        });
}

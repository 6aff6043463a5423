/*
 * Parses markup into a laid-out document, draws the visible part in a scroll area and answers
 * mouse, wheel and keys. SetText and a change of the font run Parse, then LayOut, which sets the
 * scroll bars; Origin turns their values into the shift between document and viewport that
 * drawing, hit tests and repaints share. Links are known by their numbers in the current text, so
 * hot_ and focused_ mean nothing for another one. A click and Return both end in Follow, which
 * hands the link's id to OnLinkClicked. Copying and printing go by settings_ and tell of failures
 * through Report.
 */
#include "ui/texts/CmScriptFormatTextCtrl.h"

#include "base/CuStr.h"
#include "base/CuStrBuf.h"
#include "platform/ui/UiMenu.h"
#include "platform/ui/fonts.h"
#include "platform/ui/screen.h"
#include "platform/ui/windows.h"
#include "report/CuMsgSink.h"
#include "settings/CuSettings.h"
#include "ui/printing/CmFormatTextPrintJob.h"
#include "ui/texts/CmFormatTextOptionsDlg.h"
#include "ui/texts/CuFormatTextAccess.h"
#include "ui/windows/CuClipboard.h"

#include <QContextMenuEvent>
#include <QPainter>
#include <QScrollBar>
#include <QStyleOptionFocusRect>

#include <algorithm>

namespace
{
constexpr int stepX = 20, stepY = 40, notch = 120; // of the wheel

enum Command
{
    CopyCommand = 2566,
    PrintCommand = 2567,
    SettingsCommand = 2568,
    CopyMarkupCommand = 2572
};

constexpr CuText copyFailed {"Beim Export des angezeigten Textes in die Zwischenablage ist ein Fehler aufgetreten.",
                             "An error occurred on export of the displayed text into the export."};
}

// The comma runs startScreen before the base class is built, which the body could not do any more.
// text_ takes the engine from options_, which the class therefore has to declare first.
CmScriptFormatTextCtrl::CmScriptFormatTextCtrl (QWidget* parent, Options options)
    : QAbstractScrollArea ((platform::startScreen (), parent)),
      options_ (std::move (options)),
      text_ (options_.engine)
{
    settings_.Load (options_.settingsKey);
    CuFormatTextAccess::Install ();
    viewport ()->setMouseTracking (true);
    viewport ()->setBackgroundRole (options_.isInDialog ? QPalette::Window : QPalette::Base);
    if (options_.isInDialog)
        setFrameShape (QFrame::NoFrame);
    else
    {
        const int margin = inset - frameWidth ();
        setViewportMargins (margin, margin, margin, margin);
        setBackgroundRole (QPalette::Base); // the margins look like the text's own
        setAutoFillBackground (true);
    }
    horizontalScrollBar ()->setSingleStep (stepX);
    verticalScrollBar ()->setSingleStep (stepY);
}

// The hover is ended while text_ still knows the old places, since link numbers do not outlive
// their text. If the markup cannot be parsed, ShowFailure puts a text of its own into text_, but
// markup_ keeps what was given, for CopyMarkup and for a later change of the font.
void CmScriptFormatTextCtrl::SetText (std::string_view markup)
{
    UpdateHover (std::nullopt);
    if (std::exchange (isToReset_, false))
        text_.Reset ();
    // Blank markup becomes an empty block, so that markup_ is empty only until the first call;
    // resizeEvent and changeEvent take that as the sign that there is nothing to lay out.
    markup_ = CuTrim (markup).empty () ? "<text>\n  <block />\n</text>\n" : std::string (markup);
    focused_ = std::nullopt;
    if (!Parse (markup_))
        ShowFailure (markup_);
    horizontalScrollBar ()->setValue (0);
    verticalScrollBar ()->setValue (0);
    laidOutFor_ = {};
    LayOut ();
    ++revision_;
    CuFormatTextAccess::TextChanged (*this);
}

// Takes face and size from the widget's font, so a new font needs a new Parse and not just a new
// layout.
bool CmScriptFormatTextCtrl::Parse (std::string_view markup)
{
    const platform::FontSpec font = platform::specOf (this->font ());
    return text_.Parse ({.markup = std::string (markup),
                         .face = font.face,
                         .points = platform::pixelsToPoints (font.height),
                         .isInDialog = options_.isInDialog,
                         .hasLinks = options_.hasLinks});
}

// Who wrote the text sees what is wrong, beside what he has written.
void CmScriptFormatTextCtrl::ShowFailure (std::string_view markup)
{
    // The context still holds the error of the Parse that has just failed, so nothing that may
    // fail belongs between the two calls.
    const CuThreadContext& context = CuThreadContext::Get ();
    CuStrVar source;
    source.AppendHtml (markup, false);
    source.ReplaceAll ("&#10;", "</p>\n      <p>", true);
    constexpr int step = 10, first = 30;
    // Lines that start with 2, 4 or 6 blanks and a tag get indents in their place: 30 with 10 for
    // the first line, 40 with 20, 50 with 30. The search takes in all the blanks, so one level
    // does not match another's lines, and deeper lines stay as they are.
    for (int level = 1; level <= 3; ++level)
        source.ReplaceAll (
            "<p>" + std::string (2 * level, ' ') + "&lt;",
            CuFormat ("<p indent=\"[*]\" indentfirst=\"[*]\" >&lt;", first + step * (level - 1), step * level), true);

    CuStrVar text (
        "<?xml version=\"1.0\" encoding=\"ISO-8859-1\"?>\n<text>\n  <block>\n    <column breaklines=\"n\" >\n"
        "      <p><icon size=\"Big\" icon=\"ccIconLibWarning\" /></p>\n    </column>\n"
        "    <column minwidth=\"200\" >\n      <p>");
    const auto append = [&] (const CuText& line) { text.AppendHtml (CuPickText (line), false); };
    append ({"Der zugewiesene Text kann nicht angezeigt werden.", "Cannot display the assigned text."});
    text.Append ("</p>\n      <p>");
    append ({"Fehlercode", "Error code"});
    text.AppendFormat (" [*]: ", context.messageId);
    text.AppendHtml (context.details.Peek (), false);
    text.AppendFormat ("</p>\n      <p />\n      <p>[*]</p>\n    </column>\n  </block>\n</text>\n", source.Peek ());
    CuMsgSink::ClearError (); // it has been told now
    Parse (text.Peek ());
}

// Bars take away some of the room, so they are looked at last; where one was needed before, it most often is again.
void CmScriptFormatTextCtrl::LayOut ()
{
    // This is the viewport's size as if no bar were shown, so it does not change when the bars
    // come and go.
    const QSize room = maximumViewportSize ();
    if (room.isEmpty () || room == laidOutFor_)
        return;
    const int bar = platform::metrics::scrollBar, ring = options_.isInDialog ? 4 : 0; // around a text that scrolls
    const int narrow = std::max (room.width () - bar - 2 * ring, 1);
    const bool hadBar = verticalScrollBar ()->maximum () > 0;
    // Set before the ranges are: a bar that appears or goes resizes the viewport and leads back
    // here through resizeEvent, and the equal room ends that call.
    laidOutFor_ = room;

    // For a room 400 wide, a bar of 16 and a ring of 4, narrow is 400 - 16 - 8 = 376. A text that
    // had a bar and now fits at 376 is laid out again at 400; one without a bar that is too high
    // at 400 goes down to 376.
    QSize size = text_.Layout (hadBar ? narrow : room.width ());
    if (hadBar && size.height () <= room.height ())
        size = text_.Layout (room.width ());
    const bool needsBar = size.height () > room.height ();
    if (needsBar && !hadBar)
        size = text_.Layout (narrow);
    margin_ = needsBar ? ring : 0;
    const int width = needsBar ? narrow : room.width ();
    const int height = room.height () - (size.width () > width ? bar : 0);
    if (size.height () < height)
    {
        text_.StretchToHeight (height);
        size.setHeight (height);
    }
    horizontalScrollBar ()->setRange (0, size.width () - width);
    horizontalScrollBar ()->setPageStep (width);
    // A text 500 high in a room of 300 with a ring of 4 gives 0 to 208: at 208 the origin lies at
    // 4 - 208 = -204 and the text ends at 296, with 4 left below for the ring. The page step is
    // 260 then, so 40 pixels of the last page stay in view.
    verticalScrollBar ()->setRange (0, size.height () + 2 * margin_ - height);
    verticalScrollBar ()->setPageStep (std::max (height - stepY, stepY));
    const bool hasKeys = text_.HotCount () > 0 || size.width () > width || size.height () > height;
    setFocusPolicy (hasKeys || !options_.isInDialog ? Qt::StrongFocus
                                                    : Qt::ClickFocus); // a mere label is no stop for Tab
    viewport ()->update ();
}

// Added to a place in the document, it gives the place in the viewport; subtracted, it leads back.
// With a margin of 4 and the bar at 100, the document's top lies at -96.
QPoint CmScriptFormatTextCtrl::Origin () const
{
    return {margin_ - horizontalScrollBar ()->value (), margin_ - verticalScrollBar ()->value ()};
}

void CmScriptFormatTextCtrl::paintEvent (QPaintEvent* event)
{
    QPainter painter (viewport ());
    painter.fillRect (event->rect (), text_.Background ());
    painter.translate (Origin ());
    const QRect part = event->rect ().translated (-Origin ());
    text_.Draw (painter, part);
    if (hot_)
        text_.DrawHot (painter, *hot_);
    const CwFormatElement* const focused = focused_ && hasFocus () ? text_.Hot (*focused_) : nullptr;
    if (!focused && !HasRing ())
        return;
    QStyleOptionFocusRect ring;
    ring.initFrom (this);
    // Set after initFrom, which puts the widget's own rectangle here. The painter is moved by
    // Origin, so the viewport's rectangle is moved back by it, and the ring stays at the edge
    // while the text scrolls.
    ring.rect = focused ? focused->place.adjusted (-1, -1, 1, 1) // a full stop behind the link stays in view
                        : viewport ()->rect ().translated (-Origin ());
    style ()->drawPrimitive (QStyle::PE_FrameFocusRect, &ring, &painter, this);
}

// Without a frame, a ring around the text tells that it has the focus.
bool CmScriptFormatTextCtrl::HasRing () const
{
    return options_.isInDialog && hasFocus () && !focused_;
}

// Coming by Tab starts at the text or its first link, coming back by Shift+Tab at the last link.
// Other reasons, such as a click, leave focused_ as it was.
void CmScriptFormatTextCtrl::focusInEvent (QFocusEvent* event)
{
    QAbstractScrollArea::focusInEvent (event);
    const int links = text_.HotCount ();
    if (links > 0 && event->reason () == Qt::TabFocusReason)
    {
        // A window that opens comes here too: its text is read from the start, and the next Tab goes to the link. One
        // that is too wide is seen where it begins.
        const bool isSeen = viewport ()->rect ().contains (text_.Hot (0)->place.translated (Origin ()).bottomLeft ());
        FocusLink (isSeen ? std::optional (0) : std::nullopt);
    }
    else if (links > 0 && event->reason () == Qt::BacktabFocusReason)
        FocusLink (links - 1);
    viewport ()->update ();
}

void CmScriptFormatTextCtrl::focusOutEvent (QFocusEvent* event)
{
    QAbstractScrollArea::focusOutEvent (event);
    viewport ()->update ();
}

void CmScriptFormatTextCtrl::resizeEvent (QResizeEvent* event)
{
    QAbstractScrollArea::resizeEvent (event);
    if (!markup_.empty ())
        LayOut ();
}

void CmScriptFormatTextCtrl::changeEvent (QEvent* event)
{
    QAbstractScrollArea::changeEvent (event);
    if (event->type () != QEvent::FontChange || markup_.empty ())
        return;
    if (!Parse (markup_))
        ShowFailure (markup_);
    laidOutFor_ = {};
    LayOut ();
}

// What has been drawn moves; only what comes into view is drawn. Then something else may be under the mouse.
void CmScriptFormatTextCtrl::scrollContentsBy (int dx, int dy)
{
    // The ring stands still while the text moves, so shifting the pixels would drag it along; all
    // is drawn anew instead.
    if (HasRing ())
        viewport ()->update ();
    else
        viewport ()->scroll (dx, dy);
    const QPoint mouse = viewport ()->mapFromGlobal (QCursor::pos ());
    UpdateHover (viewport ()->underMouse () ? std::optional (mouse) : std::nullopt);
}

void CmScriptFormatTextCtrl::Repaint (std::optional<int> link)
{
    constexpr int ring = 4;
    if (const CwFormatElement* const element = link ? text_.Hot (*link) : nullptr)
        viewport ()->update (element->place.translated (Origin ()).adjusted (-ring, -ring, ring, ring));
}

void CmScriptFormatTextCtrl::UpdateHover (std::optional<QPoint> place)
{
    const std::optional<int> link = place ? text_.HitTest (*place - Origin ()) : std::nullopt;
    if (link == hot_)
        return;
    Repaint (std::exchange (hot_, link));
    Repaint (link);
    if (link)
        viewport ()->setCursor (Qt::PointingHandCursor);
    else
        viewport ()->unsetCursor ();
}

void CmScriptFormatTextCtrl::mouseMoveEvent (QMouseEvent* event)
{
    UpdateHover (event->pos ());
}

bool CmScriptFormatTextCtrl::viewportEvent (QEvent* event)
{
    if (event->type () == QEvent::Leave)
        UpdateHover (std::nullopt);
    return QAbstractScrollArea::viewportEvent (event);
}

void CmScriptFormatTextCtrl::mousePressEvent (QMouseEvent* event)
{
    const std::optional<int> link =
        event->button () == Qt::LeftButton ? text_.HitTest (event->pos () - Origin ()) : std::nullopt;
    if (!link)
        return;
    FocusLink (link);
    UpdateHover (std::nullopt);
    // Comes last, since whoever follows the link may replace the text or destroy the control;
    // after this call no member may be touched.
    Follow (*link);
}

// The id is copied, because OnLinkClicked may call SetText, which takes away the element that
// holds it. A number without a link does nothing.
void CmScriptFormatTextCtrl::Follow (int number)
{
    if (const CwFormatElement* const link = text_.Hot (number))
        OnLinkClicked (std::string (link->control->id));
}

void CmScriptFormatTextCtrl::FocusLink (std::optional<int> number)
{
    if (options_.isInDialog && focused_.has_value () != number.has_value ())
        viewport ()->update (); // the ring around the text comes or goes
    Repaint (std::exchange (focused_, number));
    Repaint (number);
    const CwFormatElement* const link = number ? text_.Hot (*number) : nullptr;
    if (!link)
        return;
    ShowPlace (link->place);
    CuFormatTextAccess::LinkFocused (*this, *number);
}

void CmScriptFormatTextCtrl::ShowPlace (const QRect& place)
{
    // The end is looked at first and the start last, so a link longer than the room is shown from
    // its start. In a room of 200 with the bar at 0, a link at 300 of length 20 moves the bar to
    // 300 + 20 + 4 - 200 = 124.
    const auto show = [] (QScrollBar& bar, int start, int length, int room)
    {
        constexpr int around = 4;
        if (start + length + around > bar.value () + room)
            bar.setValue (start + length + around - room);
        if (start - around < bar.value ())
            bar.setValue (start - around);
    };
    show (*horizontalScrollBar (), place.x (), place.width (), viewport ()->width ());
    show (*verticalScrollBar (), place.y (), place.height (), viewport ()->height ());
}

// The text itself comes first, then its links.
bool CmScriptFormatTextCtrl::focusNextPrevChild (bool next)
{
    // The text counts as -1. With two links, Tab goes -1, 0, 1 and then leaves, as 2 is no link;
    // Shift+Tab goes back over 0 to -1, and from there -2 leaves.
    const int link = focused_.value_or (-1) + (next ? 1 : -1);
    if (link >= text_.HotCount () || link < -1)
        return QAbstractScrollArea::focusNextPrevChild (next);
    FocusLink (link < 0 ? std::nullopt : std::optional (link));
    return true;
}

void CmScriptFormatTextCtrl::keyPressEvent (QKeyEvent* event)
{
    QScrollBar& x = *horizontalScrollBar ();
    QScrollBar& y = *verticalScrollBar ();
    if (event->matches (QKeySequence::Copy))
        return CopyText ();
    if (event->matches (QKeySequence::Print))
        return Print ();
    switch (event->key ())
    {
    case Qt::Key_Up: return y.triggerAction (QAbstractSlider::SliderSingleStepSub);
    case Qt::Key_Down: return y.triggerAction (QAbstractSlider::SliderSingleStepAdd);
    case Qt::Key_PageUp: return y.triggerAction (QAbstractSlider::SliderPageStepSub);
    case Qt::Key_PageDown: return y.triggerAction (QAbstractSlider::SliderPageStepAdd);
    case Qt::Key_Left: return x.triggerAction (QAbstractSlider::SliderSingleStepSub);
    case Qt::Key_Right: return x.triggerAction (QAbstractSlider::SliderSingleStepAdd);
    case Qt::Key_Home:
    case Qt::Key_End: x.setValue (0); return y.setValue (event->key () == Qt::Key_Home ? 0 : y.maximum ());
    case Qt::Key_Return:
    case Qt::Key_Enter:
    case Qt::Key_Space:
        if (focused_)
            return Follow (*focused_);
        break;
    default: break;
    }
    event->ignore ();
}

void CmScriptFormatTextCtrl::wheelEvent (QWheelEvent* event)
{
    const QPoint pixels = event->pixelDelta (), turned = event->angleDelta ();
    QScrollBar& x = *horizontalScrollBar ();
    QScrollBar& y = *verticalScrollBar ();
    if (!pixels.isNull ()) // a pad, which moves the text itself
    {
        x.setValue (x.value () - pixels.x ());
        y.setValue (y.value () - pixels.y ());
    }
    else if (std::abs (turned.x ()) > std::abs (turned.y ()))
        x.setValue (x.value () - stepX * NotchesOf (turned.x ()));
    else
        y.setValue (y.value () - stepY * NotchesOf (turned.y ()));
    event->accept ();
}

// Fine wheels and some pads tell every part of a notch: the first one scrolls, and the others belong to it.
int CmScriptFormatTextCtrl::NotchesOf (int turned)
{
    const int way = turned < 0 ? -1 : 1, part = std::abs (turned);
    if (part >= notch || restOfNotch_ * way < 0)
        restOfNotch_ = 0;
    if (part >= notch || part == 0)
        return turned / notch;
    // restOfNotch_ is the part of a notch already scrolled for, with the sign of its direction.
    // Three turns of 40: the first gives 0 - 40 = -40, so the text scrolls and 80 stay; the next
    // two leave 40 and 0 without scrolling. A fourth starts over.
    const int rest = restOfNotch_ * way - part;
    restOfNotch_ = (rest < 0 ? rest + notch : rest) * way;
    return rest < 0 ? way : 0;
}

void CmScriptFormatTextCtrl::contextMenuEvent (QContextMenuEvent* event)
{
    constexpr QPoint inside (8, 8);
    UiMenu menu (this);
    menu.add (CopyCommand, CuPickText ({"In die &Zwischenablage kopieren", "Copy text to &clipboard"}));
    menu.add (PrintCommand, CuPickText ({"&Drucken...", "&Print..."}));
    menu.addLine ();
    menu.add (SettingsCommand, CuPickText ({"&Export-Optionen...", "&Export options..."}));
    menu.addLine ();
    if (CuStuff::GetConfigValue ("FormatTextExport", CuStuff::ConfigUser | CuStuff::ConfigMachine) == "1")
        menu.add (CopyMarkupCommand,
                  CuPickText ({"&XML-Daten in die Zwischenablage kopieren", "Copy &XML data to clipboard"}));
    menu.tidy ();
    const bool isByKey = event->reason () == QContextMenuEvent::Keyboard;
    switch (menu.track (isByKey ? viewport ()->mapToGlobal (inside) : event->globalPos ()))
    {
    case CopyCommand: return CopyText ();
    case PrintCommand: return Print ();
    case SettingsCommand: return EditSettings ();
    case CopyMarkupCommand: return CopyMarkup ();
    default: break;
    }
}

void CmScriptFormatTextCtrl::CopyText ()
{
    using LineBreaks = CmFormatTextSettings::LineBreaks;
    CwFormatText::Export how {.hasFixedFont = settings_.hasFixedFont};
    how.hasNoLineBreaks = settings_.lineBreaks == LineBreaks::None;
    if (settings_.lineBreaks == LineBreaks::Pixels)
        how.pixels = settings_.pixels;
    // A number of characters counts only with a fixed font; without one, this choice sets no limit
    // at all.
    if (settings_.lineBreaks == LineBreaks::Characters && settings_.hasFixedFont)
        how.characters = settings_.characters;
    const std::optional<std::string> text = text_.ExportText (how);
    if (!text || !CuStuff::CopyToClipboard (*text))
        Report (copyFailed);
}

void CmScriptFormatTextCtrl::CopyMarkup ()
{
    if (!CuStuff::CopyToClipboard (markup_))
        Report (copyFailed);
}

void CmScriptFormatTextCtrl::Print ()
{
    if (!PrintFormatText (this, text_, {options_.header, options_.footer, settings_, options_.engine}))
        Report ({"Beim Drucken des angezeigten Textes ist ein Fehler aufgetreten.",
                 "An error occurred while printing the current text."});
}

void CmScriptFormatTextCtrl::Report (const CuText& text)
{
    CuThreadContext::Get ().message.Assign (CuPickText (text));
    CuMsgSink::Report (platform::idOf (this), CuMsgKind::Error, 12265, 0);
}

void CmScriptFormatTextCtrl::EditSettings ()
{
    // settings_ goes in by reference, so what the user chooses holds for the next copy and print
    // of this control.
    if (!EditFormatTextSettings (this, font (), options_.settingsKey, settings_))
        Report ({"Bei der Initialisierung des Dialogs ist ein Fehler aufgetreten.",
                 "An error occurred during initialization of the dialog."});
}

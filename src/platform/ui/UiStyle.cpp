/*
 * Gives the program's controls their look, sizes and some of their behaviour, on top of Qt's
 * Fusion style. The draw functions choose a helper from the unnamed namespace for the elements
 * they know and leave the others to QProxyStyle. What is painted must agree with what
 * subControlRect, sizeFromContents and pixelMetric answer, since the toolkit lays out controls and
 * finds the part under the mouse by these. polish connects single widgets and installs
 * eventFilter, which steers the mouse wheel and the blank in a search by typing; the state of that
 * search is kept once, for all controls of the style.
 */
#include "platform/ui/UiStyle.h"

#include "platform/ui/metrics.h"
#include "platform/ui/oneLine.h"

#include <QAbstractItemView>
#include <QAbstractSpinBox>
#include <QApplication>
#include <QComboBox>
#include <QKeyEvent>
#include <QLabel>
#include <QLineEdit>
#include <QListView>
#include <QPainter>
#include <QPainterPath>
#include <QPushButton>
#include <QScrollBar>
#include <QSlider>
#include <QStyleOption>
#include <QTabBar>
#include <QTreeView>

#include <algorithm>
#include <memory>

using platform::systemColor;
using platform::SystemColor;

namespace
{
constexpr qreal radius = 4;
// menuIconColumn is used twice: sizeFromContents adds it to an item's width, and drawMenuItem
// begins the text behind it. Change both uses together.
constexpr int boxSize = 16, menuItemHeight = 28, listItemHeight = 24, menuIconColumn = 32;
// sizeFromContents adds this to such a tool button, and drawComplexControl takes it off again
// before it draws the label, so the text keeps its room.
constexpr int menuArrow = 12; // behind the text of a button that opens a menu

const QColor hotFace (237, 243, 251), pressedFace (217, 229, 246);
const QColor disabledFace (240, 242, 244), track (226, 230, 236);
const QColor handle (184, 191, 201), hotHandle (142, 151, 164);
const QColor hotAccent (43, 116, 212), pressedAccent (22, 78, 154);

// Asked anew at each call, as line and border are, while the colours above are fixed.
QColor accent ()
{
    return systemColor (SystemColor::Accent);
}

QColor line ()
{
    return systemColor (SystemColor::Line);
}

QColor border ()
{
    return systemColor (SystemColor::Border);
}

// The lists of boxes, and others without columns.
bool isList (const QWidget* widget)
{
    return dynamic_cast<const QListView*> (widget) != nullptr;
}

// Keeps the painter's state for one block and gives it back on every way out, early returns
// included. It has to be a named variable: a nameless one would restore at once. drawBox, drawRing
// and drawTick change pen and brush without putting them back, so their callers hold one of these.
class Saved
{
public:
    explicit Saved (QPainter& painter) : painter_ (painter)
    {
        painter_.save ();
        painter_.setRenderHint (QPainter::Antialiasing);
    }
    ~Saved () { painter_.restore (); }
    Saved (const Saved&) = delete;
    Saved& operator= (const Saved&) = delete;

private:
    QPainter& painter_;
};

// A box whose line covers whole pixels.
void drawBox (QPainter& painter, QRectF place, const QColor& face, const QColor& border, qreal corner = radius)
{
    // An invalid colour means no line; the face then fills the whole place.
    painter.setPen (border.isValid () ? QPen (border, 1) : QPen (Qt::NoPen));
    painter.setBrush (face);
    if (border.isValid ())
        place.adjust (0.5, 0.5, -0.5, -0.5);
    painter.drawRoundedRect (place, corner, corner);
}

// What has the focus shows it by this.
void drawRing (QPainter& painter, const QRectF& place, const QColor& color, qreal corner)
{
    // The pen is 2 wide, so its path lies 1 further in and the ring stays inside the place. With
    // the corner smaller by 1 as well, its outer edge follows the corner of the box beneath.
    painter.setPen (QPen (color, 2));
    painter.setBrush (Qt::NoBrush);
    painter.drawRoundedRect (place.adjusted (1, 1, -1, -1), corner - 1, corner - 1);
}

// A small angle that points up, down, left or right.
void drawChevron (QPainter& painter, QPointF middle, int direction, const QColor& color, qreal size = 3.5)
{
    const Saved saved (painter);
    // The origin moves to the middle first, so that the angle turns about its own centre and not
    // about the corner of the window.
    painter.translate (middle);
    painter.rotate (direction);
    painter.setPen (QPen (color, 1.5, Qt::SolidLine, Qt::RoundCap, Qt::RoundJoin));
    painter.setBrush (Qt::NoBrush);
    const QPointF points[] = {{-size, -size / 2}, {0, size / 2}, {size, -size / 2}};
    painter.drawPolyline (points, 3);
}
// Degrees by which drawChevron turns its shape clockwise, starting from a tip that points down. At
// 90 the tip at (0, 1.75) comes to (-1.75, 0), which is left.
constexpr int down = 0, left = 90, up = 180, right = 270;

void drawTick (QPainter& painter, const QRectF& box, const QColor& color)
{
    painter.setPen (QPen (color, 1.8, Qt::SolidLine, Qt::RoundCap, Qt::RoundJoin));
    painter.setBrush (Qt::NoBrush);
    const QPointF start = box.topLeft ();
    // The points are given on a grid of 16 by 16 and grow with the box: at a width of 32 each unit
    // is 2 pixels. The height is not asked, so the box should be square.
    const qreal unit = box.width () / 16;
    const QPointF points[] = {start + QPointF (4.2, 8.3) * unit, start + QPointF (6.9, 11) * unit,
                              start + QPointF (11.8, 5.3) * unit};
    painter.drawPolyline (points, 3);
}

bool isDefault (const QStyleOption& option)
{
    // The cast gives null for options of other kinds, such as those of tool buttons; they do not
    // count as default.
    const auto* const button = qstyleoption_cast<const QStyleOptionButton*> (&option);
    return button && (button->features & QStyleOptionButton::DefaultButton);
}

// The default button is filled with the accent colour, so that everybody sees what Enter does.
void drawButton (QPainter& painter, const QStyleOption& option)
{
    const Saved saved (painter);
    const QStyle::State state = option.state;
    // A button that is switched on looks like one held down. Pressed goes before hot, since the
    // mouse is usually over a button that it presses.
    const bool isPressed = state & (QStyle::State_Sunken | QStyle::State_On), isHot = state & QStyle::State_MouseOver;
    // Comes before the question for the default button: a disabled one is grey too, and
    // CE_PushButtonLabel makes its text white only while it is enabled.
    if (!(state & QStyle::State_Enabled))
        return drawBox (painter, option.rect, disabledFace, line ());
    if (isDefault (option))
        drawBox (painter, option.rect, isPressed ? pressedAccent : isHot ? hotAccent : accent (), {});
    else
        drawBox (painter, option.rect,
                 isPressed ? pressedFace
                 : isHot   ? hotFace
                           : systemColor (SystemColor::Window),
                 border ());
}

void drawCheckBox (QPainter& painter, const QStyleOption& option)
{
    const Saved saved (painter);
    const bool isEnabled = option.state & QStyle::State_Enabled;
    // The state between on and off is filled as well, and gets a dash below instead of the tick.
    const bool isOn = option.state & (QStyle::State_On | QStyle::State_NoChange);
    const bool isHot = option.state & QStyle::State_MouseOver;
    const QRectF box (option.rect);
    if (!isOn)
        return drawBox (painter, box, isEnabled ? systemColor (SystemColor::Window) : disabledFace,
                        !isEnabled ? line ()
                        : isHot    ? accent ()
                                   : border (),
                        3);
    drawBox (painter, box, !isEnabled ? handle : isHot ? hotAccent : accent (), {}, 3);
    if (option.state & QStyle::State_On)
        return drawTick (painter, box, Qt::white);
    // Reached by the state in between only: a dash 6 long, with round ends, across the middle.
    painter.setPen (QPen (Qt::white, 2, Qt::SolidLine, Qt::RoundCap));
    painter.drawLine (box.center () - QPointF (3, 0), box.center () + QPointF (3, 0));
}

void drawRadioButton (QPainter& painter, const QStyleOption& option)
{
    const Saved saved (painter);
    const bool isEnabled = option.state & QStyle::State_Enabled, isOn = option.state & QStyle::State_On;
    const bool isHot = option.state & QStyle::State_MouseOver;
    // Half its width as the corner makes the box a circle, provided it is square; pixelMetric
    // gives both sides the same size.
    const QRectF box (option.rect);
    const QColor filled = !isEnabled ? handle : isHot ? hotAccent : accent ();
    drawBox (painter, box,
             isOn        ? filled
             : isEnabled ? systemColor (SystemColor::Window)
                         : disabledFace,
             isOn         ? QColor ()
             : !isEnabled ? line ()
             : isHot      ? accent ()
                          : border (),
             box.width () / 2);
    // The white dot is a box 6 wide with corner 3, so again a circle, around the same middle.
    if (isOn)
        drawBox (painter, QRectF (box.center () - QPointF (3, 3), QSizeF (6, 6)), Qt::white, {}, 3);
}

// Edits and lists: the line takes the accent colour while they have the focus.
void drawField (QPainter& painter, const QStyleOption& option, const QColor& face)
{
    const Saved saved (painter);
    const bool isEnabled = option.state & QStyle::State_Enabled, hasFocus = option.state & QStyle::State_HasFocus;
    // The order decides: a disabled field shows no focus, and one with the focus does not change
    // its line under the mouse.
    const QColor edge = !isEnabled                               ? line ()
                        : hasFocus                               ? accent ()
                        : option.state & QStyle::State_MouseOver ? systemColor (SystemColor::SecondText)
                                                                 : border ();
    drawBox (painter, option.rect, face, edge, 3);
    if (hasFocus && isEnabled)
        drawRing (painter, option.rect, accent (), 3);
}

void drawScrollBar (QPainter& painter, const QStyleOptionSlider& bar, QRect slider)
{
    const Saved saved (painter);
    painter.fillRect (bar.rect, systemColor (SystemColor::ButtonFace));
    // Nothing to scroll: the ground is painted, but no handle.
    if (bar.minimum == bar.maximum)
        return;
    // Hot as soon as the mouse is over the bar, or while the handle is the active part, as when it
    // is dragged and the mouse has left the bar.
    const bool isHot = bar.state & QStyle::State_MouseOver || bar.activeSubControls & QStyle::SC_ScrollBarSlider;
    const int inset = isHot ? 3 : 4;
    const bool isVertical = bar.orientation == Qt::Vertical;
    // The inset is across the bar, the 2 along it. In a bar 14 wide the handle is 6 thick at rest
    // and 8 under the mouse. The place that the mouse can grasp is the whole slider rectangle, not
    // this smaller one.
    const QRectF place = isVertical ? slider.adjusted (inset, 2, -inset, -2) : slider.adjusted (2, inset, -2, -inset);
    drawBox (painter, place, isHot ? hotHandle : handle, {}, std::min (place.width (), place.height ()) / 2);
}

// Dots in the lower right corner of a window.
void drawGrip (QPainter& painter, const QRect& place)
{
    constexpr int dots = 3, step = 3;
    const Saved saved (painter);
    // QRect::right and bottom name the last pixel, so 1 is added to reach the edge; the dots then
    // keep 1.5 away from it.
    const QPointF corner = QPointF (place.right () + 1 - 1.5, place.bottom () + 1 - 1.5);
    // Row 0 is the top one with a single dot, row 2 the bottom one with three. Columns count from
    // the right, so the six dots fill the corner.
    for (int row = 0; row < dots; ++row)
        for (int column = 0; column <= row; ++column)
            painter.fillRect (
                QRectF (corner - QPointF (step * column + 1.5, step * (dots - 1 - row) + 1.5), QSizeF (1.5, 1.5)),
                systemColor (SystemColor::ButtonShadow));
}

// The title stands in the line that encloses the group.
void drawGroupBox (QPainter& painter, const QStyleOptionGroupBox& box)
{
    constexpr int titleLeft = 10, titleGap = 5;
    const int titleHeight = box.fontMetrics.height ();
    // Measured with the same mnemonic flag as it is drawn, so that the "&" adds nothing to the gap
    // in the line.
    const QRect title (box.rect.left () + titleLeft, box.rect.top (),
                       box.fontMetrics.size (Qt::TextShowMnemonic, box.text).width (), titleHeight);
    const Saved saved (painter);
    // The title's place, with 5 pixels on both sides, is cut out of the clipping, which leaves a
    // gap in the line drawn next. Without a title the line stays whole.
    if (!box.text.isEmpty ())
        painter.setClipRegion (QRegion (box.rect) - title.adjusted (-titleGap, 0, titleGap, 0));
    // The upper edge goes through the middle of the title: with a text 16 high it lies 8 below the
    // top.
    drawBox (painter, box.rect.adjusted (0, titleHeight / 2, 0, 0), Qt::transparent,
             systemColor (SystemColor::GroupLine));
    // The title stands just where the clipping has cut out its gap; with the clipping on it would
    // not appear.
    painter.setClipping (false);
    painter.setPen (
        systemColor (box.state & QStyle::State_Enabled ? SystemColor::WindowText : SystemColor::GrayText));
    painter.drawText (title, Qt::AlignLeft | Qt::AlignVCenter | Qt::TextShowMnemonic, box.text);
}

void drawSlider (QPainter& painter, const QStyleOptionSlider& slider, const QRect& groove, const QRect& knob)
{
    const Saved saved (painter);
    constexpr int thickness = 4, size = 16;
    const bool isEnabled = slider.state & QStyle::State_Enabled;
    // The knob's rectangle serves for its middle only. The circle is 16 wide around it, whatever
    // size the rectangle has, and the bar lies at the same height.
    const QPointF middle = QRectF (knob).center ();
    const QRectF bar (groove.left (), middle.y () - thickness / 2, groove.width (), thickness);
    drawBox (painter, bar, line (), {}, thickness / 2);
    // From the start of the bar to the middle of the knob; the knob is drawn afterwards and covers
    // the end.
    drawBox (painter, QRectF (bar.topLeft (), QPointF (middle.x (), bar.bottom ())), isEnabled ? accent () : handle,
             {}, thickness / 2);
    const QRectF circle (middle - QPointF (size, size) / 2, QSizeF (size, size));
    drawBox (painter, circle, systemColor (SystemColor::Window), isEnabled ? accent () : handle, size / 2);
    if (slider.state & QStyle::State_HasFocus)
        drawRing (painter, circle, accent (), size / 2);
}

// The current page's tab belongs to the page; all others stand behind it.
void drawTab (QPainter& painter, const QStyleOptionTab& tab)
{
    const Saved saved (painter);
    constexpr int strip = 2;
    const bool isCurrent = tab.state & QStyle::State_Selected;
    if (isCurrent)
    {
        // The box reaches 8 below the tab, and the clipping cuts that off: its lower line and
        // corners vanish, and the tab is open towards its page.
        painter.setClipRect (tab.rect);
        drawBox (painter, tab.rect.adjusted (0, 0, 0, 8), systemColor (SystemColor::ButtonFace), border ());
        // 3 in from both sides, clear of the round corners.
        painter.fillRect (tab.rect.left () + 3, tab.rect.top (), tab.rect.width () - 6, strip, accent ());
    }
    else if (tab.state & QStyle::State_MouseOver)
        drawBox (painter, tab.rect.adjusted (2, 4, -2, -3), hotFace, {});
}

void drawMenuItem (QPainter& painter, const QStyleOptionMenuItem& item)
{
    const Saved saved (painter);
    if (item.menuItemType == QStyleOptionMenuItem::Separator)
        return painter.fillRect (item.rect.adjusted (8, item.rect.height () / 2, -8, 0).left (),
                                 item.rect.center ().y (), item.rect.width () - 16, 1, line ());

    const bool isEnabled = item.state & QStyle::State_Enabled;
    // The item that the keys or the mouse have reached is marked only if it can be chosen.
    if (item.state & QStyle::State_Selected && isEnabled)
        drawBox (painter, item.rect.adjusted (4, 1, -4, -1), systemColor (SystemColor::Highlight), {}, 3);
    const QColor color = systemColor (isEnabled ? SystemColor::MenuText : SystemColor::GrayText);
    // 16 by 16, in the middle of the height: for an item from 0 to 27 the centre is 13, and the
    // sign begins at 6 and leaves 6 below.
    const QRect sign (item.rect.left () + 10, item.rect.center ().y () - 7, 16, 16);
    // The tick takes the place of the picture: an item that has both shows the tick while it is
    // checked.
    if (item.checked)
        drawTick (painter, sign, accent ());
    else if (!item.icon.isNull ())
        item.icon.paint (&painter, sign, Qt::AlignCenter, isEnabled ? QIcon::Normal : QIcon::Disabled);

    // The text carries the keys behind a tab: "Open", tab, "Ctrl+O" is drawn as "Open" at the left
    // and "Ctrl+O" at the right of the same rectangle. sizeFromContents makes the item wide enough
    // for both.
    const qsizetype tab = item.text.indexOf (u'\t');
    const QRect text = item.rect.adjusted (menuIconColumn + 2, 0, -16, 0);
    QFont font = item.font;
    painter.setPen (color);
    painter.setFont (font);
    constexpr int flags = Qt::AlignVCenter | Qt::TextShowMnemonic | Qt::TextSingleLine;
    painter.drawText (text, flags | Qt::AlignLeft, tab < 0 ? item.text : item.text.left (tab));
    if (tab >= 0)
    {
        painter.setPen (systemColor (SystemColor::SecondText));
        painter.drawText (text, flags | Qt::AlignRight, item.text.mid (tab + 1));
    }
    if (item.menuItemType == QStyleOptionMenuItem::SubMenu)
        drawChevron (painter, {item.rect.right () - 12.0, item.rect.center ().y () + 0.5}, right, color, 3);
}

void drawProgress (QPainter& painter, const QStyleOptionProgressBar& bar)
{
    const Saved saved (painter);
    constexpr int thickest = 10;
    // A higher bar keeps its strip in the middle: of 28 pixels it takes 10 and leaves 9 above and
    // below.
    const int thickness = std::min (bar.rect.height (), thickest);
    const QRectF place (bar.rect.left (), bar.rect.top () + (bar.rect.height () - thickness) / 2, bar.rect.width (),
                        thickness);
    const qreal corner = std::min<qreal> (radius, place.height () / 2);
    drawBox (painter, place, track, {}, corner);
    // As double, since the difference of two int may not fit into an int.
    const double range = static_cast<double> (bar.maximum) - bar.minimum;
    if (range <= 0 || bar.progress <= bar.minimum)
        return;
    // 50 in a range from 0 to 200 gives 0.25, so a quarter of the width. A value beyond the
    // maximum fills the bar and no more.
    const double part = std::min ((static_cast<double> (bar.progress) - bar.minimum) / range, 1.0);
    // The fill is a plain rectangle cut by the track's outline. Rounded itself, it would not fit
    // the track's ends while it is narrow.
    QPainterPath inside;
    inside.addRoundedRect (place, corner, corner);
    painter.setClipPath (inside);
    painter.fillRect (QRectF (place.topLeft (), QSizeF (place.width () * part, place.height ())), accent ());
}

void drawHeader (QPainter& painter, const QStyleOptionHeader& header)
{
    const Saved saved (painter);
    const bool isHot = header.state & QStyle::State_MouseOver;
    painter.fillRect (header.rect, isHot ? hotFace : systemColor (SystemColor::ButtonFace));
    painter.fillRect (header.rect.left (), header.rect.bottom (), header.rect.width (), 1, line ());
    // No dividing line behind the last title, nor behind one that stands alone.
    if (header.position != QStyleOptionHeader::End && header.position != QStyleOptionHeader::OnlyOneSection)
        painter.fillRect (header.rect.right (), header.rect.top () + 4, 1, header.rect.height () - 8, line ());
}

// Also where the page has come to its end: whoever scrolls does not look at the control that the mouse is on.
bool movesPage (const QWidget& control, const QEvent& wheel)
{
    // Goes outwards up to the window itself and stops there, so that a window's owner does not
    // scroll along.
    for (QWidget* around = control.parentWidget (); around;
         around = around->isWindow () ? nullptr : around->parentWidget ())
    {
        // Each gets a copy of its own, and whether it was accepted is read from that copy. Sending
        // is no mere question: the page has already moved when this returns true.
        const std::unique_ptr<QEvent> event (wheel.clone ());
        QCoreApplication::sendEvent (around, event.get ());
        const auto* const area = dynamic_cast<const QAbstractScrollArea*> (around);
        if (event->isAccepted () || (area && area->verticalScrollBar ()->maximum () > 0))
            return true;
    }
    return false;
}
}

UiStyle::UiStyle () : QProxyStyle (QStringLiteral ("fusion")) {}

void UiStyle::drawPrimitive (PrimitiveElement element, const QStyleOption* option, QPainter* painter,
                             const QWidget* widget) const
{
    switch (element)
    {
    case PE_PanelButtonCommand:
    case PE_PanelButtonTool: return drawButton (*painter, *option);
    case PE_IndicatorCheckBox:
    case PE_IndicatorItemViewItemCheck: return drawCheckBox (*painter, *option);
    case PE_IndicatorRadioButton: return drawRadioButton (*painter, *option);
    case PE_FrameFocusRect:
    {
        if (isList (widget))
            return; // the selection tells as much
        const Saved saved (*painter);
        // On a filled button the accent colour would not be seen.
        const auto* const focus = qstyleoption_cast<const QStyleOptionFocusRect*> (option);
        const auto* const button = dynamic_cast<const QPushButton*> (widget);
        // As a number it is 0 or 1: on a filled button the ring moves 2 inwards, turns white and
        // has corner 3; elsewhere it runs along the edge in the accent colour. The background
        // tells it for options that come without a button.
        const bool isFilled = (button && button->isDefault ()) || (focus && focus->backgroundColor == accent ());
        return drawRing (*painter,
                         QRectF (option->rect).adjusted (isFilled * 2, isFilled * 2, isFilled * -2, isFilled * -2),
                         isFilled ? Qt::white : accent (), isFilled ? 3 : radius);
    }
    case PE_PanelLineEdit:
    {
        const auto* const frame = qstyleoption_cast<const QStyleOptionFrame*> (option);
        // Without a frame there is only the ground to paint. In an editable combo box not even
        // that, since drawComplexControl has already painted the whole field and this would cover
        // part of it.
        if (frame && frame->lineWidth > 0)
            drawField (*painter, *option,
                       option->palette.color (option->state & State_ReadOnly ? QPalette::Window : QPalette::Base));
        else if (!widget || !dynamic_cast<QComboBox*> (widget->parentWidget ()))
            painter->fillRect (option->rect, option->palette.color (QPalette::Base));
        return;
    }
    case PE_Frame:
    case PE_FrameLineEdit:
        // Lists that open as popups get a plain line with square corners and no sign of the focus.
        // Other frames are drawn as fields, unless their option says that the line has no width.
        if (const auto* const frame = qstyleoption_cast<const QStyleOptionFrame*> (option);
            widget && widget->windowType () == Qt::Popup)
        {
            const Saved saved (*painter);
            drawBox (*painter, option->rect, Qt::transparent, border (), 0);
        }
        else if (!frame || frame->lineWidth > 0)
            drawField (*painter, *option, Qt::transparent);
        return;
    case PE_PanelTipLabel:
    case PE_FrameMenu:
    {
        const Saved saved (*painter);
        // For menus the line alone: their ground comes from PE_PanelMenu. A tip gets ground and
        // line together.
        const QColor ground =
            element == PE_FrameMenu ? Qt::transparent : option->palette.color (QPalette::ToolTipBase);
        return drawBox (*painter, option->rect, ground, border (), 0);
    }
    case PE_FrameTabWidget:
    {
        const Saved saved (*painter);
        return drawBox (*painter, option->rect, systemColor (SystemColor::ButtonFace), border (), 0);
    }
    case PE_PanelMenu: return painter->fillRect (option->rect, systemColor (SystemColor::Window));
    // Nothing for the row as a whole; PE_PanelItemViewItem paints selection and mouse item by
    // item.
    case PE_PanelItemViewRow:
    case PE_PanelScrollAreaCorner: return;
    case PE_PanelItemViewItem:
        // Selected goes before hot, so the mouse does not change the colour of a selected item.
        if (option->state & State_Selected)
        {
            painter->fillRect (option->rect, option->palette.color (QPalette::Highlight));
            if (isList (widget) && !(option->state & State_HasFocus)) // trees draw it for the whole row
                painter->fillRect (option->rect.left (), option->rect.top () + 4, 2, option->rect.height () - 8,
                                   accent ());
        }
        else if (option->state & State_MouseOver && option->state & State_Enabled)
            painter->fillRect (option->rect, hotFace);
        return;
    case PE_IndicatorBranch:
        // Continues the selection to the left of the item; otherwise the column of the branches
        // would leave a gap in it.
        if (option->state & State_Selected)
            painter->fillRect (option->rect, option->palette.color (QPalette::Highlight));
        // An angle only where there is something to open and the tree allows it. UiReportList
        // forbids it, so its rows show none.
        if (const auto* const tree = qobject_cast<const QTreeView*> (widget);
            option->state & State_Children && (!tree || tree->itemsExpandable ()))
            drawChevron (*painter, QRectF (option->rect).center (), option->state & State_Open ? down : right,
                         hotHandle);
        return;
    case PE_IndicatorHeaderArrow:
        // The toolkit's header gives SortDown for ascending order, so an ascending column has the
        // angle that points up, a descending one that which points down.
        if (const auto* const header = qstyleoption_cast<const QStyleOptionHeader*> (option); header && widget)
            drawChevron (*painter,
                         {QRectF (option->rect).center ().x (), widget->height () / 2.0}, // beside the title
                         header->sortIndicator == QStyleOptionHeader::SortUp ? down : up, accent ());
        return;
    case PE_IndicatorArrowDown:
    case PE_IndicatorSpinDown:
        return drawChevron (*painter, QRectF (option->rect).center (), down, option->palette.color (QPalette::Text));
    case PE_IndicatorArrowUp:
    case PE_IndicatorSpinUp:
        return drawChevron (*painter, QRectF (option->rect).center (), up, option->palette.color (QPalette::Text));
    case PE_IndicatorArrowLeft:
        return drawChevron (*painter, QRectF (option->rect).center (), left, option->palette.color (QPalette::Text));
    case PE_IndicatorArrowRight:
        return drawChevron (*painter, QRectF (option->rect).center (), right, option->palette.color (QPalette::Text));
    default: QProxyStyle::drawPrimitive (element, option, painter, widget);
    }
}

void UiStyle::drawControl (ControlElement element, const QStyleOption* option, QPainter* painter,
                           const QWidget* widget) const
{
    switch (element)
    {
    case CE_PushButton:
        // The style below puts the button together and comes back here for its parts, the bevel
        // and the label; the ring goes on top, so it is drawn last.
        QProxyStyle::drawControl (element, option, painter, widget);
        if (option->state & State_HasFocus) // the style below shows it by a darker edge, which nobody sees
        {
            QStyleOptionFocusRect ring;
            // Takes over what every option has, such as rectangle, state and palette, since the
            // ring is another kind of option than the button.
            ring.QStyleOption::operator= (*option);
            drawPrimitive (PE_FrameFocusRect, &ring, painter, widget);
        }
        return;
    case CE_PushButtonBevel:
    {
        drawButton (*painter, *option);
        const auto* const button = qstyleoption_cast<const QStyleOptionButton*> (option);
        // The angle for a menu stands 11 from the right edge, over the face that has just been
        // drawn.
        if (button && button->features & QStyleOptionButton::HasMenu)
            drawChevron (*painter, {option->rect.right () - 11.0, option->rect.center ().y () + 1.0}, down,
                         option->palette.color (QPalette::ButtonText));
        return;
    }
    case CE_PushButtonLabel:
        // White belongs to the accent colour, and drawButton uses that for enabled default buttons
        // only. isDefault has made the same cast with success, so the one below does not give
        // null.
        if (isDefault (*option) && option->state & State_Enabled)
        {
            QStyleOptionButton label (*qstyleoption_cast<const QStyleOptionButton*> (option));
            label.palette.setColor (QPalette::ButtonText, Qt::white);
            return QProxyStyle::drawControl (element, &label, painter, widget);
        }
        break;
    case CE_MenuItem:
        if (const auto* const item = qstyleoption_cast<const QStyleOptionMenuItem*> (option))
            return drawMenuItem (*painter, *item);
        break;
    case CE_MenuEmptyArea: return;
    case CE_SizeGrip: return drawGrip (*painter, option->rect);
    case CE_ProgressBar:
        // A bar without a range, which the toolkit uses for work of unknown length, is left to
        // Fusion.
        if (const auto* const bar = qstyleoption_cast<const QStyleOptionProgressBar*> (option);
            bar && bar->maximum > bar->minimum)
            return drawProgress (*painter, *bar);
        break;
    case CE_HeaderSection:
        if (const auto* const header = qstyleoption_cast<const QStyleOptionHeader*> (option))
            return drawHeader (*painter, *header);
        break;
    case CE_HeaderLabel:
        if (const auto* const header = qstyleoption_cast<const QStyleOptionHeader*> (option))
        {
            constexpr int spare = 7; // between the title and the mark of the sorted column
            // A copy, since the option belongs to the caller. In a sorted column 80 wide the title
            // is shortened to 87 instead.
            QStyleOptionHeader label (*header);
            if (label.sortIndicator != QStyleOptionHeader::None)
                label.rect.setWidth (label.rect.width () + spare);
            label.text = label.fontMetrics.elidedText (label.text, Qt::ElideRight, label.rect.width ());
            return QProxyStyle::drawControl (element, &label, painter, widget);
        }
        break;
    case CE_TabBarTabShape:
        // Only tabs above their page; drawTab leaves the lower side open and would not fit the
        // others.
        if (const auto* const tab = qstyleoption_cast<const QStyleOptionTab*> (option);
            tab && tab->shape == QTabBar::RoundedNorth)
            return drawTab (*painter, *tab);
        break;
    case CE_HeaderEmptyArea:
        // Continues ground and lower line of drawHeader behind the last title, so that the header
        // looks like one strip.
        painter->fillRect (option->rect, systemColor (SystemColor::ButtonFace));
        return painter->fillRect (option->rect.left (), option->rect.bottom (), option->rect.width (), 1, line ());
    default: break;
    }
    QProxyStyle::drawControl (element, option, painter, widget);
}

void UiStyle::drawComplexControl (ComplexControl control, const QStyleOptionComplex* option, QPainter* painter,
                                  const QWidget* widget) const
{
    // The handle is painted where subControlRect below puts it, which is also where the toolkit
    // looks for it under the mouse. Both have to stay with that one calculation.
    if (control == CC_ScrollBar)
        if (const auto* const bar = qstyleoption_cast<const QStyleOptionSlider*> (option))
            return drawScrollBar (*painter, *bar, subControlRect (control, option, SC_ScrollBarSlider, widget));
    // Group boxes with a check box in their title go to Fusion, as drawGroupBox draws text only.
    if (control == CC_GroupBox)
        if (const auto* const box = qstyleoption_cast<const QStyleOptionGroupBox*> (option);
            box && !(box->subControls & SC_GroupBoxCheckBox))
            return drawGroupBox (*painter, *box);
    if (control == CC_Slider)
        if (const auto* const slider = qstyleoption_cast<const QStyleOptionSlider*> (option);
            slider && slider->orientation == Qt::Horizontal)
        {
            // Fusion draws the tick marks alone: the copy asks for no other part. Groove and knob
            // are drawn over them afterwards. Vertical sliders are left to Fusion altogether.
            QStyleOptionSlider ticks (*slider);
            ticks.subControls &= SC_SliderTickmarks;
            QProxyStyle::drawComplexControl (control, &ticks, painter, widget);
            return drawSlider (*painter, *slider, subControlRect (control, option, SC_SliderGroove, widget),
                               subControlRect (control, option, SC_SliderHandle, widget));
        }
    if (control == CC_ToolButton)
        if (const auto* const button = qstyleoption_cast<const QStyleOptionToolButton*> (option);
            button && button->features & QStyleOptionToolButton::HasMenu)
        {
            // A flat button has no face until the mouse is over it, or it is pressed or switched
            // on.
            if (!(option->state & State_AutoRaise) || option->state & (State_MouseOver | State_Sunken | State_On))
                drawButton (*painter, *option);
            // The label gets the button without its last 12 pixels, and the angle stands in these.
            // In a button 60 wide the label ends at pixel 47, and the angle has its middle at 49.
            QStyleOptionToolButton label (*button);
            label.rect.adjust (0, 0, -menuArrow, 0);
            drawControl (CE_ToolButtonLabel, &label, painter, widget);
            return drawChevron (*painter, {label.rect.right () + 2.0, label.rect.center ().y () + 1.0}, down,
                                option->palette.color (QPalette::ButtonText), 3);
        }
    if (control == CC_SpinBox)
        if (const auto* const box = qstyleoption_cast<const QStyleOptionSpinBox*> (option))
        {
            const bool isEnabled = option->state & State_Enabled;
            if (box->frame)
                drawField (*painter, *option, isEnabled ? option->palette.color (QPalette::Base) : disabledFace);
            // Only the two angles, without faces of buttons around them; their places are those of
            // Fusion, so that clicks hit what is seen.
            for (const auto& [part, direction] : {std::pair (SC_SpinBoxUp, up), std::pair (SC_SpinBoxDown, down)})
                drawChevron (*painter, QRectF (subControlRect (control, option, part, widget)).center (), direction,
                             isEnabled ? systemColor (SystemColor::WindowText) : handle, 2.5);
            return;
        }
    if (control == CC_ComboBox)
        if (const auto* const box = qstyleoption_cast<const QStyleOptionComboBox*> (option))
        {
            if (box->frame)
                drawField (*painter, *option,
                           option->state & State_Enabled ? option->palette.color (QPalette::Base) : disabledFace);
            // The field is drawn before this, so the angle lies on top. The text is no part of
            // this call: the toolkit asks for it as a separate control element.
            const QRect arrow = subControlRect (control, option, SC_ComboBoxArrow, widget);
            return drawChevron (*painter, QRectF (arrow).center (), down,
                                option->state & State_Enabled ? systemColor (SystemColor::WindowText) : handle);
        }
    QProxyStyle::drawComplexControl (control, option, painter, widget);
}

// Scroll bars have no buttons at their ends: the handle has the whole length.
QRect UiStyle::subControlRect (ComplexControl control, const QStyleOptionComplex* option, SubControl part,
                               const QWidget* widget) const
{
    // All texts in boxes and edits begin at the same place.
    if (const auto* const box = qstyleoption_cast<const QStyleOptionComboBox*> (option);
        box && part == SC_ComboBoxEditField)
    {
        QStyleOptionComboBox resting (*box); // the text stays where it is while the list is open
        resting.state &= ~(State_Sunken | State_On);
        // Only the left edge moves: 1 outwards for a box with an edit in it, 1 inwards for one
        // without.
        return QProxyStyle::subControlRect (control, &resting, part, widget)
            .adjusted (box->editable ? -1 : 1, 0, 0, 0);
    }
    const auto* const bar = qstyleoption_cast<const QStyleOptionSlider*> (option);
    if (control != CC_ScrollBar || !bar)
        return QProxyStyle::subControlRect (control, option, part, widget);

    const bool isVertical = bar->orientation == Qt::Vertical;
    const int length = isVertical ? bar->rect.height () : bar->rect.width ();
    // In 64 bits, since maximum minus minimum may not fit into an int.
    const qint64 range = static_cast<qint64> (bar->maximum) - bar->minimum;
    // In a bar shorter than 28 the lower bound shrinks with it; std::clamp needs bounds in the
    // right order.
    const int shortest = std::min (28, length);
    // The handle is to the bar as a page to the whole. With length 300, range 900 and page 100 it
    // is 300 * 100 / 1000 = 30; with page 50 it would be 15 and is raised to 28. Without a range
    // it fills the bar, and nothing is divided by zero.
    const int size =
        range <= 0
            ? length
            : std::clamp (static_cast<int> (length * static_cast<qint64> (bar->pageStep) / (range + bar->pageStep)),
                          shortest, length);
    // The way of the handle is the length without its own size. With length 300 and size 30 the
    // value 450 of 900 lies at 135, half of 270, and the handle ends at 165.
    const int start =
        sliderPositionFromValue (bar->minimum, bar->maximum, bar->sliderPosition, length - size, bar->upsideDown);
    // Turns a stretch along the bar into a rectangle: first as if the bar began at 0, then moved
    // to its place, and mirrored where the language runs from right to left.
    const auto piece = [&] (int from, int to)
    {
        const QRect rect = isVertical ? QRect (0, from, bar->rect.width (), to - from)
                                      : QRect (from, 0, to - from, bar->rect.height ());
        return visualRect (bar->direction, bar->rect, rect.translated (bar->rect.topLeft ()));
    };
    // The part before the handle, the handle and the part behind it join without gaps, so a click
    // along the bar hits one of them. Other parts, the buttons for single steps among them, are
    // empty and cannot be hit.
    switch (part)
    {
    case SC_ScrollBarSlider: return piece (start, start + size);
    case SC_ScrollBarGroove: return piece (0, length);
    case SC_ScrollBarSubPage: return piece (0, start);
    case SC_ScrollBarAddPage: return piece (start + size, length);
    default: return {};
    }
}

QRect UiStyle::subElementRect (SubElement element, const QStyleOption* option, const QWidget* widget) const
{
    // The whole button; drawPrimitive moves the ring inwards itself where the button is filled.
    if (element == SE_PushButtonFocusRect)
        return option->rect;
    if (element == SE_LineEditContents)
        return QProxyStyle::subElementRect (element, option, widget).adjusted (3, 0, -3, 0);
    // Groove and contents both get the whole bar, as drawProgress finds its thinner strip within
    // the rectangle itself.
    if (element == SE_ProgressBarGroove || element == SE_ProgressBarContents)
        return option->rect;
    return QProxyStyle::subElementRect (element, option, widget);
}

QSize UiStyle::sizeFromContents (ContentsType type, const QStyleOption* option, const QSize& size,
                                 const QWidget* widget) const
{
    constexpr int rowHeight = 28; // of all that stands beside each other
    constexpr QSize smallestButton (92, rowHeight);
    constexpr int buttonPadding = 24;
    // The largest of three counts, for width and height apart. A label 50 wide asks for 74 and
    // gets 92; one 100 wide gets at least 124. The height is never below 28.
    if (type == CT_PushButton)
        return QProxyStyle::sizeFromContents (type, option, size, widget)
            .expandedTo ({size.width () + buttonPadding, 0})
            .expandedTo (smallestButton);
    // A width of 0 leaves the width as it is; only the height is raised.
    if (type == CT_LineEdit || type == CT_ComboBox || type == CT_SpinBox)
        return QProxyStyle::sizeFromContents (type, option, size, widget).expandedTo ({0, rowHeight});
    if (const auto* const button = qstyleoption_cast<const QStyleOptionToolButton*> (option);
        button && button->features & QStyleOptionToolButton::HasMenu)
        return QProxyStyle::sizeFromContents (type, option, size, widget) + QSize (menuArrow, 0);
    // For lists without columns only. Trees and tables go on to the lines below and keep the
    // height that Fusion gives.
    if (type == CT_ItemViewItem && isList (widget))
        return QProxyStyle::sizeFromContents (type, option, size, widget).expandedTo ({0, listItemHeight});
    const auto* const item = qstyleoption_cast<const QStyleOptionMenuItem*> (option);
    if (type != CT_MenuItem || !item)
        return QProxyStyle::sizeFromContents (type, option, size, widget);
    // The line of drawMenuItem in the middle, and 4 free pixels above and below.
    if (item->menuItemType == QStyleOptionMenuItem::Separator)
        return {size.width (), 9};
    // Keeps the name and its keys apart. Contents 100 wide become 100 + 32 + 34 = 166, or 190 with
    // keys. Of the 66 added, drawMenuItem leaves 34 free at the left and 16 at the right of the
    // text.
    const int keys = item->text.contains (u'\t') ? 24 : 0;
    return {size.width () + menuIconColumn + 34 + keys, std::max (menuItemHeight, size.height ())};
}

int UiStyle::pixelMetric (PixelMetric metric, const QStyleOption* option, const QWidget* widget) const
{
    switch (metric)
    {
    case PM_ScrollBarExtent: return platform::metrics::scrollBar;
    // Width and height have to stay equal: drawRadioButton makes a circle out of them, and
    // drawTick measures by the width alone.
    case PM_IndicatorWidth:
    case PM_IndicatorHeight:
    case PM_ExclusiveIndicatorWidth:
    case PM_ExclusiveIndicatorHeight: return boxSize;
    case PM_CheckBoxLabelSpacing:
    case PM_RadioButtonLabelSpacing: return 7;
    case PM_DefaultFrameWidth: // room for the ring around what has the focus
        return dynamic_cast<const QAbstractScrollArea*> (widget) ? 2
                                                                 : QProxyStyle::pixelMetric (metric, option, widget);
    case PM_FocusFrameHMargin: return isList (widget) ? 4 : QProxyStyle::pixelMetric (metric, option, widget);
    case PM_HeaderMargin: return 6;
    case PM_ToolTipLabelFrameWidth: return 4;
    // Room for the line that PE_FrameMenu draws around the menu.
    case PM_MenuPanelWidth: return 1;
    case PM_MenuVMargin: return 4;
    case PM_MenuHMargin: return 0;
    // Without a shift the label stays where it is while the button is pressed; the face alone
    // shows it.
    case PM_ButtonShiftHorizontal:
    case PM_ButtonShiftVertical: return 0;
    case PM_SmallIconSize:
    case PM_ButtonIconSize: return platform::metrics::smallIcon;
    default: return QProxyStyle::pixelMetric (metric, option, widget);
    }
}

int UiStyle::styleHint (StyleHint hint, const QStyleOption* option, const QWidget* widget,
                        QStyleHintReturn* data) const
{
    switch (hint)
    {
    // The letters that work with Alt are underlined without the key being held.
    case SH_UnderlineShortcut: return 1;
    case SH_ItemView_ShowDecorationSelected: return 1;
    // The list opens beside the box as a list, not over it as a menu does.
    case SH_ComboBox_Popup: return 0;
    case SH_ScrollBar_ContextMenu: return 0;
    // A menu higher than the screen scrolls instead of going on in a second column.
    case SH_Menu_Scrollable: return 1;
    case SH_DialogButtonBox_ButtonsHaveIcons: return 0;
    default: return QProxyStyle::styleHint (hint, option, widget, data);
    }
}

void UiStyle::polish (QWidget* widget)
{
    QProxyStyle::polish (widget);
    // textEdited comes when somebody types or pastes, not when the program sets the text. With the
    // edit as the context, the connection ends with it.
    if (auto* const edit = dynamic_cast<QLineEdit*> (widget))
        connect (edit, &QLineEdit::textEdited, edit, [edit] { platform::keepOneLine (*edit); });
    if (auto* const label = dynamic_cast<QLabel*> (widget); label && label->textFormat () == Qt::AutoText)
        label->setTextFormat (Qt::PlainText); // the toolkit guesses, and loads the pictures that a text names
    // The filter is for controls whose value the wheel would change, and for those in which one
    // can search by typing. Other widgets are done here.
    if (!dynamic_cast<QComboBox*> (widget) && !dynamic_cast<QAbstractSpinBox*> (widget) &&
        !dynamic_cast<QSlider*> (widget) && !dynamic_cast<QAbstractItemView*> (widget))
        return;
    // With WheelFocus a turn of the wheel would itself give the focus, and eventFilter, which asks
    // for the focus, would then let the value change.
    if (widget->focusPolicy () == Qt::WheelFocus)
        widget->setFocusPolicy (Qt::StrongFocus);
    widget->installEventFilter (this);
}

// A blank in the name that somebody types to find it ticks nothing and opens nothing.
bool UiStyle::isInSearch (QWidget& control, const QKeyEvent& key)
{
    const auto* const view = dynamic_cast<const QAbstractItemView*> (&control);
    const auto* const box = dynamic_cast<const QComboBox*> (&control);
    // An editable box is left out, since what is typed there goes into its text. Keys without a
    // printable sign, such as arrows, neither continue the search nor end it.
    if ((!view && (!box || box->isEditable ())) || key.text ().isEmpty () || !key.text ().front ().isPrint ())
        return false;
    // The same control, and the last letter not longer ago than the toolkit allows between two
    // keys of one search. Otherwise the letters so far do not count.
    const bool goesOn = searched_ == &control && sinceLetter_.isValid () &&
                        !sinceLetter_.hasExpired (QApplication::keyboardInputInterval ());
    if (key.key () == Qt::Key_Space)
    {
        // Yes only if the blank leads on to an item: after "new" it belongs to the search where
        // there is "New York", but not where there is only "Newark". A blank that starts a search
        // does not count either, and the control gets it as usual.
        const QAbstractItemModel& items = view ? *view->model () : *box->model ();
        // The search covers the items beside the current one, from their first on; in a tree these
        // are the children of the same parent.
        const QModelIndex first = items.index (0, 0, view ? view->currentIndex ().parent () : QModelIndex ());
        return goesOn && !items.match (first, Qt::DisplayRole, search_ + u' ', 1, Qt::MatchStartsWith).isEmpty ();
    }
    // Other signs are only noted, and the control handles them itself; false lets the key through.
    // The clock starts again with each of them.
    search_ = (goesOn ? search_ : QString ()) + key.text ();
    searched_ = &control;
    sinceLetter_.start ();
    return false;
}

bool UiStyle::eventFilter (QObject* object, QEvent* event)
{
    // The cast needs no check, since polish installs this filter on widgets.
    auto* const control = static_cast<QWidget*> (object);
    if (event->type () == QEvent::KeyPress && isInSearch (*control, static_cast<const QKeyEvent&> (*event)))
    {
        // The blank is sent again as text with an unknown key, so that the control takes it as a
        // letter and not as the order to tick or open. On its way back through here it is not
        // Key_Space, so isInSearch adds it to search_ and lets it pass.
        QKeyEvent letter (QEvent::KeyPress, Qt::Key_unknown, Qt::NoModifier,
                          QStringLiteral (" ")); // comes here again
        return QCoreApplication::sendEvent (object, &letter);
    }
    // Item views scroll themselves and get the wheel as usual. A control with the focus gets it
    // only if nothing around it can scroll; movesPage is not called for one without the focus, as
    // the event goes outwards anyway.
    if (event->type () != QEvent::Wheel || dynamic_cast<const QAbstractItemView*> (control) ||
        (control->hasFocus () && !movesPage (*control, *event)))
        return QProxyStyle::eventFilter (object, event);
    // With the focus the page has already moved, so the event is done. Without it the event stays
    // unaccepted, and in both cases the control does not see it and keeps its value.
    event->setAccepted (control->hasFocus ()); // else what it stands in gets it next
    return true;
}

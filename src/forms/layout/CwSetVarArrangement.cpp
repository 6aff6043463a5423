/*
 * Turns the variables, tab pages and buttons of a form into rectangles. Run first measures texts
 * and controls, then findWidth settles the width of the window, spreadWidth divides it between
 * titles, controls and buttons, and placePages lays out the rows of the pages from top to bottom.
 * Later steps read members that earlier ones filled, so their order is fixed. If the rows turn out
 * too high, the last two steps run again with room for a scroll bar. CwSetVarDlgLayout supplies
 * font, frame and screen sizes and resizes the window afterwards.
 */
#include "forms/layout/CwSetVarArrangement.h"

#include "base/CuFail.h"
#include "base/CuListText.h"
#include "forms/layout/CwSetVarStretch.h"
#include "platform/ui/fonts.h"
#include "platform/ui/metrics.h"

#include <QWidget>

#include <algorithm>
#include <cmath>

namespace
{
using Kind = CwSetVarItemKind;
using Role = CwSetVarKind::Role;

constexpr int border = platform::metrics::border;
constexpr int usualWidth = CwSetVarLayoutMetrics::usualWidth;
constexpr int checkBox = CwSetVarLayoutMetrics::checkBox, boxWithGap = CwSetVarLayoutMetrics::boxWithGap;
// The box itself starts at half of this, so its border lies midway between the edge of the page
// and the indented titles.
constexpr int boxIndent = 10; // inside a group box, left and right
constexpr int scrollBarGap = 5, scrollBarWidth = 20;

// The first y below the item. QRect::bottom () would give one less, as it names the last row
// inside.
int bottomOf (const CwSetVarLayoutItem& item)
{
    return item.place.y () + item.place.height ();
}

// The part of a screen that a form may cover.
int mostOf (int length)
{
    // 98 percent, rounded up in integers: 1000 gives 980, and 1001 gives 981.
    return (length * 98 + 99) / 100;
}
}

// Form, metrics and surroundings are kept by reference, so they must outlive this object. It is
// meant for one run, since the measuring steps add to members that start at 0.
CwSetVarArrangement::CwSetVarArrangement (CwSetVarDlgLayout& form, const CwSetVarSurroundings& around)
    : form_ (form), metrics_ (form.metrics_), around_ (around), sideButton_ (metrics_.SideButton ())
{
}

bool CwSetVarArrangement::Run ()
{
    // Pages without use must go first, because placePages gives a frame to each page that is left.
    // From here on a tabListRatio_ other than 0 means a list of pages beside the content, and 0
    // means tabs or a single page.
    form_.tabPages_.remove_if ([] (const CwSetVarTabPage& page) { return !page.isUsed; });
    if (!form_.HasSeveralTabPages ())
        form_.tabListRatio_ = 0;
    if (!form_.HasContent ())
        return true;

    measureButtons ();
    // A single variable with a tooltip, a required mark or the role Box is enough to reserve that
    // space throughout the form, so that the edges of the fields line up from row to row.
    for (CwSetVarVar& variable : form_.variables_)
    {
        measureVariable (variable);
        if (!variable.toolTip.empty ())
            tipWidth_ = metrics_.smallGap + sideButton_;
        if (variable.isRequired && metrics_.showsRequired)
            markWidth_ = textWidth (CwSetVarLayoutItem::RequiredMark);
        if (variable.kind->role == Role::Box)
            indent_ = boxIndent;

        // Variables outside columns and those in the first column share labelWidth_. Later columns
        // have a width for each pair of position and number of columns, so a long title in column
        // 2 of 2 does not widen column 2 of 3.
        const bool isFirstColumn = metrics_.hasOneLabelWidth || variable.columnPos <= 1;
        int& width = isFirstColumn ? labelWidth_ : columnLabelWidths_[{variable.columnPos, variable.columnMax}];
        width = std::max (width, variable.measured.title);
    }
    // Has to be final before findWidth, where wantedWidth subtracts it for columns and the sum for
    // the form adds it again.
    form_.labelWidth_ = labelWidth_ = std::max (labelWidth_, form_.minLabelWidth_);
    if (!findWidth ())
        return false;
    spreadWidth (0);
    if (!placePages ())
        return false;
    if (!isTooHigh_)
        return true;
    // Less width can break texts into more lines, so the rows are placed anew and not just cut.
    // This call starts from the labelWidth_ that the first one left.
    spreadWidth (metrics_.scrollReserve); // room for the scroll bar that is needed now
    return placePages ();
}

// The map holds no first columns, and nothing at all with hasOneLabelWidth; those cases fall back
// to the common width.
int CwSetVarArrangement::labelWidth (const CwSetVarVar& variable) const
{
    const auto found = columnLabelWidths_.find ({variable.columnPos, variable.columnMax});
    return found == columnLabelWidths_.end () ? labelWidth_ : found->second;
}

// ---- Measuring

void CwSetVarArrangement::measureButtons ()
{
    int widest = 0;
    for (const CwSetVarButtons::Button* const button : form_.buttons_.InOrder ())
        if (!button->text.empty ())
        {
            ++buttonCount_;
            widest = std::max (widest, textWidth (CuWithoutMnemonic (button->text)));
        }
    // All buttons get the width of the widest text, measured without its mnemonic sign.
    buttonWidth_ = std::max (metrics_.minButtonWidth, widest + 2 * (border + metrics_.buttonTextMargin));
    buttonHeight_ =
        std::max (around_.lineHeight + 2 * (border + metrics_.buttonVerticalMargin), metrics_.fieldHeight);
    // spreadWidth still counts one row for no buttons, and its height becomes (-buttonGap + gap) -
    // gap = -buttonGap. That cancels the buttonGap which placePages and placeFrames add above the
    // buttons.
    if (!buttonCount_)
        buttonHeight_ = -metrics_.buttonGap; // the form ends below its frame
}

// Starts from an empty Measured, so nothing is left of an earlier layout. Labels, lines and boxes
// stop after description and trailing text, which keeps their titles from widening the label
// column.
void CwSetVarArrangement::measureVariable (CwSetVarVar& variable) const
{
    const CuTxt::Measure& width = around_.textWidth;
    const CwSetVarKind& kind = *variable.kind;
    CwSetVarVar::Measured& measured = variable.measured = {};
    measured.description = CwSetVarLayoutMetrics::WidestOf (CuSplit (variable.description, '\n'), width);
    measured.trailing = textWidth (variable.trailing);
    if (kind.role != Role::Field)
        return;
    measured.title = textWidth (CuWithoutMnemonic (variable.title));
    measured.control = kind.width ? kind.width (variable, metrics_, width) : usualWidth;
    // Such a control draws its title itself, so the title takes no part in the label column;
    // placeVariable wraps it to the width of the control.
    if (kind.hasOwnTitle)
        measured.title = 0;
}

// The room that a control would like to have in a row, with all that stands beside it.
int CwSetVarArrangement::wantedWidth (const CwSetVarVar& variable) const
{
    int width = variable.measured.control + tipWidth_;
    if (!variable.trailing.empty ())
        width += variable.measured.trailing + metrics_.smallGap;
    if (!variable.customAction.empty () || !variable.customMenu.empty ())
        width += sideButton_ + metrics_.smallGap;
    if (variable.isNullable)
        width += checkBox + metrics_.smallGap;
    // A position outside 1 to columnMax means that the variable stands in no columns.
    // placeVariable makes the same test.
    if (variable.columnPos < 1 || variable.columnPos > variable.columnMax)
        return width;
    // Works out how wide the whole row must be for this variable to get its share, and takes off
    // labelWidth_, which findWidth adds for every row. With a title of 60, a control of 100, a gap
    // of 5, no mark and two columns, this gives 2 * (160 + 5) - 60 = 270.
    const int column = (labelWidth (variable) + width) / std::max (variable.columnCount, 1);
    return variable.columnMax * (column + metrics_.gap + markWidth_) - labelWidth_;
}

// A form is as wide as the screen suggests, wider where its controls need it, and narrower where its longest
// description leaves room.
bool CwSetVarArrangement::findWidth ()
{
    const auto fail = [] (int id, int needed, int available)
    {
        return CuFail (
            id,
            {"Der Auswahldialog kann nicht angezeigt werden, da die Eingabefelder für die Variablen zu breit "
             "sind (benötigte Breite: [*] verfügbare Breite: [*]).",
             "The input controls for the variables are too wide (required width: [*] available width: "
             "[*]); couldn't open the input dialog."},
            needed, available);
    };
    int description = 0, control = 0;
    for (const CwSetVarVar& variable : form_.variables_)
    {
        description = std::max (description, variable.measured.description);
        control = std::max (control, wantedWidth (variable));
    }
    const int tabs = hasTabs () ? 2 * metrics_.tabInset : 0;
    const int margins = metrics_.leftMargin + metrics_.rightMargin + around_.frame.width ();
    const int buttons =
        (buttonCount_ ? buttonCount_ * (buttonWidth_ + metrics_.gap) - metrics_.gap : 0) + margins + tabs;
    // Up to here both are widths of contents; now they become widths of the whole window with
    // frame, margins and title column, so that they can be compared with width_.
    description += labelWidth_ + metrics_.gap + margins + tabs;
    control += labelWidth_ + metrics_.gap + margins + 2 * indent_ + markWidth_ + metrics_.scrollReserve + tabs;

    const int available = around_.workArea.width () - around_.frame.width ();
    int most = mostOf (available);
    // A fixed width wins over the ratio but is cut to what the screen offers; 0 means that none is
    // set.
    const auto preferred = [&] (double ratio, int fixed)
    { return fixed ? std::min (fixed, most) : static_cast<int> (available * ratio); };
    int least = preferred (metrics_.minWidthRatio, metrics_.fixedMinWidth);
    width_ = std::max (least, preferred (metrics_.maxWidthRatio, metrics_.fixedMaxWidth));
    maxHeight_ = mostOf (around_.workArea.height () - around_.frame.height ());
    if (form_.hostArea_)
    {
        // Inside a host the width is given. With least, most and width_ equal, the choice further
        // down cannot change it. The frame is added because margins_ takes it off again.
        width_ = most = least = form_.hostArea_->width () + around_.frame.width ();
        maxHeight_ = hostHeight ();
    }

    const int besideList = static_cast<int> ((1 - form_.tabListRatio_) * most) - metrics_.gap;
    if (metrics_.checksWidth)
    {
        if (const int needed = std::max (buttons, control); most < needed)
            return fail (10813, needed, most);
        if (form_.tabListRatio_ != 0 && control > besideList)
            return fail (10839, control, besideList);
    }

    // The reverse of what spreadWidth does with the ratio. For a ratio of 0.25, a gap of 10 and a
    // control part of 290, this is (290 + 10) / 0.75 = 400, and there 0.75 * 400 - 10 gives 290
    // again.
    if (form_.tabListRatio_ != 0) // and the list of pages
        control = static_cast<int> (std::ceil ((control + metrics_.gap) / (1 - form_.tabListRatio_)));
    form_.requiredWidth_ = control;
    const int needed = std::max ({control, buttons, tabsWidth ()});
    // Too narrow a form grows to what it needs, up to most. Otherwise it shrinks if its longest
    // description still fits on one line: with width_ 600, least 300, description 350 and needed
    // 420 it becomes 420. A description wider than width_ leaves the width alone and is wrapped
    // later.
    if (!form_.hostArea_ && width_ < needed)
        width_ = std::min (needed, std::max (width_, most)); // beyond the screen nobody would reach the last button
    else if (description <= width_)
        width_ = std::max ({least, description, std::min (needed, width_)});
    margins_ = margins + tabs;
    return true;
}

// Of a form that shows all its tabs.
int CwSetVarArrangement::tabsWidth () const
{
    // Without tabs on show there is nothing to fit, and 0 has no effect in the maximum that
    // findWidth takes.
    if (!hasTabs ())
        return 0;
    int width = around_.frame.width () + 2 * metrics_.tabInset;
    for (const CwSetVarTabPage& page : form_.tabPages_)
        width += textWidth (page.caption) + metrics_.tabPadding;
    return width;
}

// Of what a title and its control have to share: half, where the title would leave too little to be of use.
int CwSetVarArrangement::titleWidth (int wanted, int room)
{
    // Take a room of 200 whose half does not exceed usualWidth: a title of 150 would leave 50, so
    // it gets 100, while one of 90 leaves 110 and keeps its width.
    return room - wanted < std::min (usualWidth, room / 2) ? room / 2 : wanted;
}

// Sets all widths that placing relies on, so it must run before each placePages. controlWidth_
// still contains the room for tooltips and for the indent on both sides; placeVariable takes them
// off.
void CwSetVarArrangement::spreadWidth (int scrollReserve)
{
    scrollReserve_ = scrollReserve;
    innerWidth_ = width_ - margins_ - scrollReserve;
    contentWidth_ = form_.tabListRatio_ != 0
                        ? static_cast<int> ((1 - form_.tabListRatio_) * innerWidth_) - metrics_.gap
                        : innerWidth_;
    const int room = contentWidth_ - metrics_.gap - markWidth_;
    labelWidth_ = titleWidth (labelWidth_, room - tipWidth_ - 2 * indent_);
    controlWidth_ = room - labelWidth_;

    // The reserve is added back, so the buttons keep their places whether or not the rows scroll.
    buttonsWidth_ = innerWidth_ + scrollReserve + (hasTabs () ? 2 * metrics_.baseHorizontalMargin : 0);
    // The last button of a row needs no gap after it, hence the added one: 320 wide with buttons
    // of 100 and gaps of 10 is 330 / 110 = 3. At least 1 keeps the division below valid, and four
    // buttons then need (4 + 3 - 1) / 3 = 2 rows.
    buttonsInRow_ = std::max ((buttonsWidth_ + metrics_.gap) / (buttonWidth_ + metrics_.gap), 1);
    const int rows = std::max ((buttonCount_ + buttonsInRow_ - 1) / buttonsInRow_, 1);
    buttonsHeight_ = rows * (buttonHeight_ + metrics_.gap) - metrics_.gap;
}

// ---- Placing

CwSetVarLayoutItem& CwSetVarArrangement::add (Kind kind, const QRect& place)
{
    // Pages, variables, tabs_ and frame_ keep the addresses of items, so items_ has to be a
    // container whose elements stay where they are when more are added.
    return form_.items_.emplace_back (CwSetVarLayoutItem {.kind = kind, .place = place});
}

// The order of page.items is the order of placing. placePages depends on it when it looks for what
// lies between a box and its last item.
CwSetVarLayoutItem& CwSetVarArrangement::add (Page& page, Kind kind, const QRect& place, CwSetVarVar& variable)
{
    CwSetVarLayoutItem& item = add (kind, place);
    item.variable = &variable;
    page.items.push_back (&item);
    return item;
}

bool CwSetVarArrangement::placePages ()
{
    // Makes the item pointers of an earlier pass invalid; tabs_, frame_, the frames of the pages
    // and the items of the variables are set again below.
    form_.items_.clear ();
    // Everything in the height of the form that is not page, to be taken from maxHeight_ or the
    // height of the host.
    int aroundPage = metrics_.topMargin + metrics_.buttonGap + buttonsHeight_ + metrics_.bottomMargin;
    if (form_.HasSeveralTabPages ())
        tabs_ = &add (hasTabs () ? Kind::Tabs : Kind::PageList, {});
    if (hasTabs ())
        aroundPage += metrics_.tabTop + metrics_.tabHeight + metrics_.baseVerticalMargin;
    frame_ = &add (Kind::Frame, {0, 0, contentWidth_, 0});

    std::vector<Page> pages;
    int tallest = 0;
    for (CwSetVarTabPage& tabPage : form_.tabPages_)
    {
        Page& page = pages.emplace_back (Page {&tabPage});
        tabPage.frame = &add (Kind::Frame, {0, 0, contentWidth_, 0});
        tabPage.frame->page = &tabPage;
        if (!placeRows (page))
            return false;
        // In a host the spare height is known at once. Otherwise 0 is offered here, and the
        // difference to the tallest page follows when all pages have been placed.
        page.height += CwSetVarStretch (page.items, form_.hostArea_ ? hostHeight () - page.height - aroundPage : 0);
        tallest = std::max (tallest, page.height);
    }
    if (form_.tabListRatio_ != 0 && !form_.hostArea_) // whose names want to be seen, too
    {
        const int names = controlHeights ().Rows (static_cast<int> (pages.size ()));
        // The list of names may make the form higher, but it is capped at the room there is, so
        // the names alone do not lead to a scroll bar.
        tallest = std::max (tallest, std::min (names, maxHeight_ - aroundPage));
    }
    for (Page& page : pages)
    {
        if (!form_.hostArea_)
            page.height += CwSetVarStretch (page.items, tallest - page.height);
        page.page->frame->place.setHeight (page.height);
        // The height of a box can be set only now, since stretching may have changed what is
        // inside. The loop runs from the item after the box through lastItem, and takes the lowest
        // bottom because columns need not end with the lowest field.
        for (auto box = page.items.begin (); box != page.items.end (); ++box)
            if (const CwSetVarLayoutItem* const last = (*box)->lastItem)
            {
                int bottom = 0;
                for (auto inside = box + 1; inside != page.items.end () && inside[-1] != last; ++inside)
                    bottom = std::max (bottom, bottomOf (**inside));
                (*box)->place.setHeight (bottom + metrics_.rowGap - (*box)->place.y ());
            }
    }

    // With buttons or several pages the frame takes the full height of the host, which puts the
    // buttons at its lower end. A single page without buttons stays as high as its rows.
    const bool fillsHost = form_.hostArea_ && (buttonCount_ || pages.size () > 1);
    const int height = std::min (fillsHost ? hostHeight () : tallest, maxHeight_ - aroundPage);
    isTooHigh_ = tallest > height;
    placeFrames (height);
    return true;
}

// Walks through the variables of one page with y as the place for the next. An open line holds y
// back until its last variable, an open block lets later columns return to its top, and an open
// box counts down the variables it still has to enclose. Page coordinates start at 0.
bool CwSetVarArrangement::placeRows (Page& page)
{
    using Column = CwSetVarVar::ColumnGroup;
    std::optional<int> line; // the lowest bottom of the variables that share one
    struct Block
    {
        int top, bottom;
    };
    std::optional<Block> block; // of columns
    struct Box
    {
        CwSetVarLayoutItem* item;
        int count;
    };
    std::optional<Box> box;
    int y = 0;
    // A reference to whichever value decides where the next row begins, so that the end of the
    // page can add to it.
    const auto lowest = [&] () -> int& {
        return line ? *line : block ? block->bottom : y;
    };
    const auto closeBox = [&] (const CwSetVarVar& last)
    {
        box->item->lastItem = last.item;
        box.reset ();
    };

    CwSetVarVar* last = nullptr;
    for (CwSetVarVar& variable : form_.variables_)
    {
        if (variable.tabPage != page.page)
            continue;
        // A line ends before the first variable that does not ask for Yes. If its variables start
        // at y 100 and would end at 125 and 150, the next row starts at 150.
        if (line && variable.sameRow != CwSetVarVar::SameRow::Yes)
        {
            y = *line;
            line.reset ();
        }
        const Column column = variable.columnGroup;
        // Below the block the rows go on at its bottom. For a block from 50 whose first column
        // ends at 200 and whose second ends at 120, that is 200.
        if (block && (column == Column::No || column == Column::FirstColumn))
        {
            y = block->bottom;
            block.reset ();
        }
        if (block && column == Column::NextColumn)
            y = block->top;
        else if (column == Column::FirstColumn || column == Column::NextColumn)
            block = {y, y};

        const bool isBox = variable.kind->role == Role::Box;
        if (isBox && box)
            return CuFail (
                10831,
                {"Die Groupbox \"[*]\" überschneidet sich mit der Groupbox \"[*]\", verschachtelte Gruppen "
                 "sind jedoch nicht erlaubt.",
                 "Groupbox \"[*]\" overlaps with groupbox \"[*]\", though nested groupboxes are not "
                 "allowed."},
                box->item->variable->title, variable.title);

        int next = placeVariable (page, variable, y);
        // One more than the boxed variables, because the countdown below already counts the box
        // itself: with 2 boxed it goes from 3 to 2 here, and reaches 0 at the second of them.
        if (isBox)
            box = {variable.item, variable.boxed + 1};
        if (variable.sameRow != CwSetVarVar::SameRow::No)
        {
            // The variable's own end is kept in line, while y stays for the neighbour that may
            // follow.
            line = std::max (line.value_or (next), next);
            next = y;
        }
        if (box && --box->count == 0)
        {
            // The extra rowGap is room for the lower border of the box. A block that began below
            // the top of the box lies inside it, so its bottom has to move as well, or what
            // follows would touch the border.
            if (block && block->top > box->item->place.y ()) // it stands around all columns
                block->bottom += metrics_.rowGap;
            (line ? *line : next) += metrics_.rowGap;
            closeBox (variable);
        }
        y = next;
        if (block)
            block->bottom = std::max (block->bottom, y);
        last = &variable;
    }
    if (box && last) // fewer variables than it was meant for
    {
        lowest () += metrics_.rowGap;
        closeBox (*last);
    }
    const bool endsWithText = last && last->kind->role == Role::Label;
    // The gap after the last row is not part of the page. A label ends with descriptionGap, the
    // other roles with a gap derived from rowGap.
    page.height = lowest () - (endsWithText ? metrics_.descriptionGap : metrics_.rowGap);
    for (const CwSetVarLayoutItem* const item : page.items) // texts may end below the last field
        page.height = std::max (page.height, bottomOf (*item));
    return true;
}

// The y below the variable.
int CwSetVarArrangement::placeVariable (Page& page, CwSetVarVar& variable, int y)
{
    const int line = around_.lineHeight;
    int ownLabel = labelWidth (variable);
    int label = indent_, x = label + labelWidth_ + metrics_.gap, width = controlWidth_ - 2 * indent_;
    if (variable.columnPos >= 1 && variable.columnPos <= variable.columnMax)
    {
        const int all = metrics_.gap + labelWidth_ + markWidth_ + width;
        // Splits the row into equal columns. With 410 in all, a gap of 10, no mark and two
        // columns, a column is 200 and a step 210. One column then leaves a room of 190 for title
        // and control, and a span of both leaves 210 - 10 + 200 = 400.
        const int column = (all - (variable.columnMax - 1) * metrics_.gap) / variable.columnMax - markWidth_;
        const int step = metrics_.gap + markWidth_ + column;
        label += (variable.columnPos - 1) * step;
        const int room = (variable.columnCount - 1) * step - metrics_.gap + column;
        ownLabel = titleWidth (ownLabel, room - tipWidth_);
        x = label + ownLabel + metrics_.gap;
        width = room - ownLabel;
    }

    const CwSetVarKind& kind = *variable.kind;
    const CwSetVarHeights heights = controlHeights ();
    int height = kind.height ? kind.height (variable, heights) : heights.Edit ();
    const bool isLabel = kind.role == Role::Label;
    if (!variable.description.empty () || isLabel)
    {
        const int left = variable.isFullRow ? label : x;
        // At least 1, because a negative width would turn into a huge one when cast to unsigned.
        const int room = std::max (x + width - left, 1);
        CuTxt::WrappedText text =
            CuTxt::WrapText (variable.description, static_cast<unsigned> (room), around_.textWidth);
        // A label gets here even with an empty description, and pop_back must not be called on an
        // empty string.
        if (!text.text.empty ())
            text.text.pop_back ();
        const int lines = text.count * line;
        CwSetVarLayoutItem& item =
            add (page, Kind::Description, {left, y, room, isLabel ? std::max (lines, height) : lines}, variable);
        item.text = std::move (text.text);
        y += item.place.height () + metrics_.descriptionGap;
        // Holds for labels; a field replaces it with its control at the end.
        variable.item = &item;
    }
    if (isLabel)
    {
        // A label with a config gets a control in exactly the place of its text.
        if (!variable.config.empty ())
            variable.item = &add (page, Kind::Control, variable.item->place, variable);
        return y;
    }
    if (kind.role != Role::Field)
    {
        const bool isLine = kind.role == Role::Line;
        // The height given to a box here is provisional; placePages sets the real one once its
        // contents are known.
        const QRect place = isLine ? QRect (label, y, x + width + markWidth_ - label, height)
                                   : QRect (boxIndent / 2, y, contentWidth_ - boxIndent, height);
        variable.item = &add (page, Kind::Control, place, variable);
        variable.item->text = variable.title;
        return y + std::max (height, line) + metrics_.rowGap / (isLine ? 1 : 2);
    }

    // Taken before the width shrinks, so the marks of a column stand in one line whatever stands
    // beside the fields.
    const int markX = x + width;
    width -= tipWidth_;
    if (variable.isFullRow)
    {
        width += x - label;
        x = label;
    }
    if (!variable.toolTip.empty ())
        height = std::max (height, sideButton_);
    if (!variable.customAction.empty () || !variable.customMenu.empty ())
    {
        height = std::max (height, sideButton_);
        // The button is as high as a field of about its own size, and keeps its own size beside a
        // much higher one: with a sideButton_ of 20, a height of 24 gives 24, and 80 gives 20.
        variable.measured.customButton = height > sideButton_ + 5 ? sideButton_ : height;
        width -= variable.measured.customButton + metrics_.smallGap;
    }
    if (variable.isNullable)
    {
        x += checkBox + metrics_.smallGap;
        width -= checkBox + metrics_.smallGap;
        height = std::max (height, checkBox);
    }
    int moreTrailing = 0;
    if (!variable.trailing.empty ())
    {
        CwSetVarVar::Measured& measured = variable.measured;
        width -= metrics_.smallGap;
        // Trailing text gets at most two thirds. If 200 are left after the gap and it wants 150,
        // it is cut to 133 and broken into lines, and the control keeps 67.
        measured.trailing = std::min (measured.trailing, width * 2 / 3);
        measured.trailingLines = variable.trailing;
        moreTrailing = breakIntoLines (measured.trailingLines, measured.trailing);
        width -= measured.trailing;
    }
    const int firstLine = kind.firstLine ? kind.firstLine (variable, heights) : height;
    // Has to wait until here, because this height depends on the final width of the control.
    if (kind.heightIn)
        height = std::max (height, kind.heightIn (variable, width, around_));
    // Title, mark and the first trailing line share the height of the control's first line, so
    // beside a tall control they stand at its top.
    const int titleHeight = std::min (firstLine, height);
    if (!variable.trailing.empty ())
        variable.measured.trailingHeight = titleHeight + moreTrailing;

    if (variable.isRequired && metrics_.showsRequired)
        add (page, Kind::Title, {markX, y, markWidth_, titleHeight}, variable).text =
            CwSetVarLayoutItem::RequiredMark;
    std::string title = variable.title;
    // A title of the control's own wraps beside its box and makes the control higher; a separate
    // one wraps in the label column and makes only its Title item higher.
    const int moreLines = breakIntoLines (title, kind.hasOwnTitle ? width - boxWithGap : ownLabel);
    if (kind.hasOwnTitle)
        height += moreLines;
    else if (!title.empty ())
        add (page, Kind::Title, {label, y, ownLabel, titleHeight + moreLines}, variable).text = title;
    std::vector<std::string> options;
    if (kind.options)
        options = kind.options (variable);
    for (std::string& option : options)
        height += breakIntoLines (option, width - boxWithGap);
    // Added last, so variable.item is the final entry of this variable in page.items. As lastItem
    // of a box it thereby brings title and mark into the box too.
    variable.item = &add (page, Kind::Control, {x, y, width, height}, variable);
    variable.item->text = kind.hasOwnTitle ? std::move (title) : CuJoinEscaped (options, '|', '\\');
    // The row ends below the tallest part: a control of 24 beside a title with two more lines of
    // 16 takes 24 + 32 = 56, plus rowGap.
    return y + std::max ({height, line, titleHeight + std::max (moreLines, moreTrailing)}) + metrics_.rowGap;
}

// Where it is wider than that. The height of all lines but the first.
int CwSetVarArrangement::breakIntoLines (std::string& text, int width) const
{
    // Mnemonic signs are not drawn as characters, so they are left out of the width here and in
    // the wrapping, though they stay in the text.
    const CuTxt::Measure measure = [this] (std::string_view part)
    { return around_.textWidth (CuWithoutMnemonic (part)); };
    const unsigned room = static_cast<unsigned> (std::max (width, 1));
    // Text that fits is left as it is. Otherwise it is replaced by its lines, and three lines of
    // 16 return 32.
    if (measure (text) <= room)
        return 0;
    CuTxt::WrappedText lines = CuTxt::WrapText (text, room, measure);
    lines.text.pop_back ();
    text = std::move (lines.text);
    return (lines.count - 1) * around_.lineHeight;
}

void CwSetVarArrangement::placeFrames (int pageHeight)
{
    QRect& frame = frame_->place;
    // Gives the outer frame its place in the form. The frames of the pages and the items in them
    // keep coordinates that start at 0.
    frame.setHeight (pageHeight);
    frame.moveTo (metrics_.leftMargin, metrics_.topMargin);
    int left = metrics_.leftMargin;
    int bottom = metrics_.topMargin + pageHeight;
    if (hasTabs ())
    {
        frame.translate (metrics_.tabInset, metrics_.tabTop + metrics_.tabHeight);
        const bool isInset = metrics_.leftMargin == metrics_.baseHorizontalMargin;
        const int lower = metrics_.topMargin == metrics_.baseVerticalMargin ? 0 : metrics_.topMargin;
        left = isInset ? metrics_.tabInset : metrics_.leftMargin;
        // lower shifts the top edge and is taken off the height again, so the bottom of the tabs
        // does not depend on it.
        tabs_->place = {left, metrics_.tabTop + lower, buttonsWidth_,
                        metrics_.baseVerticalMargin + metrics_.topMargin + metrics_.heightAdjustment + pageHeight +
                            metrics_.tabHeight - lower};
        bottom = bottomOf (*tabs_);
    }
    else if (tabs_)
    {
        // The content moves to the right end, and the list takes the rest. With an innerWidth_ of
        // 400 and a contentWidth_ of 290, a gap of 10 leaves 100 for the list.
        frame.moveLeft (left + innerWidth_ - contentWidth_);
        tabs_->place = {left, frame.y (), innerWidth_ - metrics_.gap - contentWidth_, pageHeight};
    }
    form_.scrollBar_ = {frame.x () + frame.width () + scrollBarGap, frame.y (), scrollBarWidth, pageHeight};

    const int buttonsTop = bottom + metrics_.buttonGap;
    placeButtons (left, buttonsTop);
    // width_ includes the window's frame, but the wanted size does not.
    form_.wantedSize_ = {width_ - around_.frame.width (), buttonsTop + buttonsHeight_ + metrics_.bottomMargin};
}

// OK and Cancel stand at the two ends, all others between them. Where there are more of these, all stand in the middle,
// and in several rows if need be.
void CwSetVarArrangement::placeButtons (int left, int y)
{
    std::vector<CwSetVarButtons::Button*> buttons = form_.buttons_.InOrder ();
    // Clears every place first, so that buttons without text do not keep one from an earlier
    // layout.
    for (CwSetVarButtons::Button* const button : buttons)
        button->place = {};
    std::erase_if (buttons, [] (const CwSetVarButtons::Button* button) { return button->text.empty (); });

    // Buttons are placed in the coordinates of the host's surroundings, unlike the frames; without
    // a host the offset is 0.
    const QPoint host = form_.hostArea_.value_or (QRect ()).topLeft ();
    const auto place = [&] (CwSetVarButtons::Button& button, int x) {
        button.place = {host.x () + x, host.y () + y, buttonWidth_, buttonHeight_};
    };
    const auto count = [] (const std::vector<CwSetVarButtons::Button>& some)
    { return std::ranges::count_if (some, [] (const auto& button) { return !button.text.empty (); }); };
    // Needs exactly one visible OK and one visible Cancel, and a single row. Then InOrder
    // guarantees that they are the first and the last in the list.
    if (count (form_.buttons_.ok) == 1 && count (form_.buttons_.cancel) == 1 && buttonCount_ <= buttonsInRow_)
    {
        place (*buttons.front (), left);
        place (*buttons.back (), left + buttonsWidth_ - buttonWidth_);
        buttons = {buttons.begin () + 1, buttons.end () - 1};
    }
    const int step = buttonWidth_ + metrics_.gap;
    for (auto button = buttons.begin (); button != buttons.end (); y += buttonHeight_ + metrics_.gap)
    {
        const int inRow = std::min (static_cast<int> (buttons.end () - button), buttonsInRow_);
        // Centres each row by itself. For a width of 430, buttons of 100 and gaps of 10, two
        // buttons start at 440 / 2 - 220 / 2 = 110 from left, which leaves 110 on the right as
        // well.
        int x = (buttonsWidth_ + metrics_.gap) / 2 + left - inRow * step / 2;
        for (const auto end = button + inRow; button != end; ++button, x += step)
            place (**button, x);
    }
}

// ---- The window

bool CwSetVarDlgLayout::Layout ()
{
    if (!window_)
        return CuFail (10812, {"Der DeviceContext oder Zeichensatz eines Fensters kann nicht ermittelt werden.",
                               "Couldn't retrieve the dialog window's device context or font."});
    const platform::TextMeasure measure (window_->font ());
    // A widget inside another window has no frame of its own, so its margins count as 0.
    const QMargins frame = window_->isWindow () ? platform::frameOf (window_) : QMargins ();
    const bool isLaidOut = ComputeLayout ({.textWidth = [&] (std::string_view text) { return measure.width (text); },
                                           .lineHeight = measure.lineHeight (),
                                           .frame = {frame.left () + frame.right (), frame.top () + frame.bottom ()},
                                           .workArea = platform::workArea ().size (),
                                           .font = platform::specOf (window_->font ()),
                                           .engine = callingEngine_});
    // In a host the size is not the form's to choose, and without content Run has computed no
    // wantedSize_.
    if (isLaidOut && HasContent () && !hostArea_)
        window_->resize (wantedSize_);
    return isLaidOut;
}

bool CwSetVarDlgLayout::ComputeLayout (const CwSetVarSurroundings& around)
{
    const bool isLaidOut = CwSetVarArrangement (*this, around).Run ();
    // Run may have cleared and refilled items_, even when it fails halfway, so an older position
    // in it must not be used any more.
    nextItem_ = items_.end ();
    return isLaidOut;
}

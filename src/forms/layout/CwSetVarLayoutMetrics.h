// The lengths and rules that the layout of a form uses. Hosts of forms start from these and change a few.
#pragma once

#include "platform/ui/metrics.h"
#include "text/CuWordWrap.h"

#include <algorithm>
#include <string>
#include <vector>

struct CwSetVarVar;

struct CwSetVarLayoutMetrics
{
    static constexpr int Default = -1; // of a margin: the base one

    int minButtonWidth = 80;
    int buttonTextMargin = 20; // on both sides of the widest button text
    int gap = 10;              // between labels and controls, buttons, columns
    int baseHorizontalMargin = 10;
    int tabInset = 5;       // left and right of the tabs
    int scrollReserve = 25; // right of the form: a scroll bar of 20, 5 apart
    int descriptionGap = 5; // below a description
    int rowGap = 10;        // below a row
    int baseVerticalMargin = 8;
    int tabTop = 2;
    int tabPadding = 27; // beside the title of a tab
    int buttonVerticalMargin = 5;
    int buttonGap = 15; // above the buttons

    // What stands in one line is at least so high: fields, boxes, buttons. Then the rows of lists and the tabs.
    int fieldHeight = 28, listLineHeight = 24, tabHeight = 24;

    // Of the screen's width; fixed widths, where they are not 0, go before them.
    double minWidthRatio = 0.4, maxWidthRatio = 0.7;
    int fixedMinWidth = 0, fixedMaxWidth = 0;

    bool showsRequired = true;     // " *" right of what must be filled in
    bool checksWidth = true;       // fails when the controls do not fit
    bool hasHelpBySection = false; // help topics are the names of the variables' sections
    int leftMargin = Default, rightMargin = Default, topMargin = Default, bottomMargin = Default;
    int smallGap = 3;               // before what stands beside a control
    bool hasOneLabelWidth = false;  // in all columns
    bool hasFixedListWidth = false; // lists take 150 instead of their widest text
    int heightAdjustment = 0;       // taken from the host's height, given to the tabs; wizards have 2

    static constexpr int checkBox = 17;                    // without its text
    static constexpr int boxWithGap = 24, comboFrame = 34; // what stands beside the text of these
    static constexpr int usualWidth = 150;                 // of controls

    // Both width and height of a button that stands beside a field.
    int SideButton () const { return fieldHeight > 22 ? fieldHeight : 22; }

    static int WidestOf (const std::vector<std::string>& texts, const CuTxt::Measure& textWidth)
    {
        unsigned widest = 0;
        for (const std::string& text : texts)
            widest = std::max (widest, textWidth (text));
        return static_cast<int> (widest);
    }
};

// What the height of a control depends on: a line of text, a field of one line, a row in a list.
struct CwSetVarHeights
{
    static constexpr int usualLines = 5;
    static constexpr int sideButton = 2 * platform::metrics::border + 20; // what stands beside a field

    int text, field, list;

    int Edit () const { return std::max (text + 5, field); }
    int Combo () const { return std::max (text + 8, field); }
    int Lines (int count) const { return text * (count > 0 ? count : usualLines) + 4; }
    int Rows (int count) const { return std::max (text, list) * (count > 0 ? count : usualLines) + 4; }
    int Tree (int lines) const { return std::max (10 * text + 4, lines * std::max (text, list)); }
};

// What titles stand beside, where a control has several lines.
inline int CwSetVarFirstLine (const CwSetVarVar&, const CwSetVarHeights& heights)
{
    return heights.Edit ();
}

// Of a control that can always be higher.
inline bool CwSetVarStretches (const CwSetVarVar&)
{
    return true;
}

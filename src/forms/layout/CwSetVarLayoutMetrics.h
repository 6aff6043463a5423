// The lengths and rules that the layout of a form uses. Hosts of forms start from these and change a few.
#pragma once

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

    static constexpr int checkBox = 17; // without its text

    // Both width and height of a button that stands beside a field.
    int SideButton () const { return fieldHeight > 22 ? fieldHeight : 22; }
};

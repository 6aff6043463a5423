// Where everything in a form stands.
//
// Each tab page is a column of rows: a label column as wide as its widest title, and what is left for the controls.
// Variables can ask for another place: a part of the width (columns), the line of the one before (same row), or the top
// of a block again (column groups). Sizes follow from the texts in the dialog's font; what stands in one line is as
// high as a field there, so that labels, boxes and buttons look like one row.
#pragma once

#include "forms/layout/CwSetVarDlgLayout.h"

#include <map>
#include <vector>

class CwSetVarArrangement
{
public:
    CwSetVarArrangement (CwSetVarDlgLayout& form, const CwSetVarSurroundings& around);

    // Fills the form's items and the places of its buttons and its scroll bar.
    bool Run ();

private:
    struct Page
    {
        CwSetVarTabPage* page;
        std::vector<CwSetVarLayoutItem*> items;
        int height = 0;
    };

    void measureVariable (CwSetVarVar& variable) const;
    void measureButtons ();
    int wantedWidth (const CwSetVarVar& variable) const;
    bool findWidth ();
    int tabsWidth () const;
    void spreadWidth (int scrollReserve);
    int labelWidth (const CwSetVarVar& variable) const;
    static int titleWidth (int wanted, int room);

    bool placePages ();
    bool placeRows (Page& page);
    int placeVariable (Page& page, CwSetVarVar& variable, int y);
    int breakIntoLines (std::string& text, int width) const;
    void placeFrames (int pageHeight);
    void placeButtons (int left, int y);

    CwSetVarLayoutItem& add (CwSetVarItemKind kind, const QRect& place);
    CwSetVarLayoutItem& add (Page& page, CwSetVarItemKind kind, const QRect& place, CwSetVarVar& variable);

    int textWidth (std::string_view text) const { return static_cast<int> (around_.textWidth (text)); }
    bool hasTabs () const { return form_.HasSeveralTabPages () && form_.tabListRatio_ == 0; }
    int hostHeight () const { return form_.hostArea_->height () - metrics_.heightAdjustment; }
    CwSetVarHeights controlHeights () const
    {
        return {around_.lineHeight, metrics_.fieldHeight, metrics_.listLineHeight};
    }

    CwSetVarDlgLayout& form_;
    const CwSetVarLayoutMetrics& metrics_;
    const CwSetVarSurroundings& around_;

    int buttonCount_ = 0, buttonWidth_ = 0, buttonHeight_ = 0;
    int buttonsInRow_ = 0, buttonsWidth_ = 0, buttonsHeight_ = 0; // of all rows
    int sideButton_ = 0; // both width and height of what stands beside a field
    int tipWidth_ = 0, markWidth_ = 0;

    int labelWidth_ = 0; // of the first column
    std::map<std::pair<int, int>, int> columnLabelWidths_;

    int indent_ = 0; // of everything, where there are group boxes
    int width_ = 0, margins_ = 0, scrollReserve_ = 0;
    int innerWidth_ = 0, contentWidth_ = 0, controlWidth_ = 0, maxHeight_ = 0;
    bool isTooHigh_ = false;             // for the screen or the host
    CwSetVarLayoutItem* tabs_ = nullptr; // or the list of pages
    CwSetVarLayoutItem* frame_ = nullptr;
};

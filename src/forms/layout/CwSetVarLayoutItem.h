// The layout of a form is a list of these, one for each control or group of controls, in the order in which they are
// made and reached with the Tab key.
#pragma once

#include <QRect>

#include <string>

struct CwSetVarTabPage;
struct CwSetVarVar;

enum class CwSetVarItemKind
{
    Tabs,
    PageList,
    Frame, // one around all pages, and one for each page
    Description,
    Title,  // also the mark of what must be filled in
    Control // of a variable: its kind knows more
};

struct CwSetVarLayoutItem
{
    static constexpr const char* RequiredMark = " *"; // a title too, of what must be filled in

    CwSetVarItemKind kind;
    QRect place;                            // in its page; in the form for what is on none
    std::string text;                       // of descriptions, titles, boxes and lines; a list of options
    CwSetVarTabPage* page = nullptr;        // of a page's frame
    CwSetVarVar* variable = nullptr;        // titles and descriptions have theirs too
    CwSetVarLayoutItem* lastItem = nullptr; // inside a group box
};

// What the builder of a control is told about it.
struct CwSetVarItemView
{
    CwSetVarItemKind kind = CwSetVarItemKind::Tabs;
    QRect place;                      // in the form's window, with the host's offset, for what is on no page
    std::string text;                 // also the caption of a page's frame
    CwSetVarTabPage* page = nullptr;  // none: the frame around all pages
    CwSetVarVar* variable = nullptr;  // not for titles and descriptions
    CwSetVarVar* textOwner = nullptr; // whose title or description it is
};

// What a form knows of each of its fields, and of the buttons beside them that do something with a field.
#pragma once

#include "forms/form/CmCompoDataEvent.h"
#include "forms/layout/CwSetVarItemKind.h"

#include <string>
#include <vector>

class CmCompoDataButton;
class CmCompoDataConn;
class CmCompoDataIconButton;
class CmCompoDataMenuButton;
struct CwSetVarVar;

// What handlers are told about a change.
namespace CmCompoDataChange
{
enum : unsigned
{
    Null = 1,  // the no-value box was clicked
    Value = 2, // the user has changed the value
    Init = 4,
    Clear = 8,
    Default = 16
};
}

// Why a field asks its handler to look for its text.
namespace CmCompoDataFind
{
enum : int
{
    Up = 1,
    Down = 2,
    Typed = 3
};
}

// One for each item of the layout that has controls. Titles, descriptions and what stands beside a field have their own,
// without a variable; `textOwner` is the one that they belong to.
struct CmCompoDataField
{
    std::vector<CmCompoDataConn*> controls; // the main one first
    int page = -1;                          // where the form has pages; -1: on all of them
    CwSetVarItemKind kind = CwSetVarItemKind::Description;
    CwSetVarVar* variable = nullptr;
    CwSetVarVar* textOwner = nullptr;

    bool isEnabled = true, isVisible = true;
    bool hasFindButtons = false;
    CmCompoDataEvents handlers; // that its script has for the field

    CmCompoDataButton* nullBox = nullptr; // checked while the field has a value
    CmCompoDataIconButton* iconButton = nullptr;
    CmCompoDataMenuButton* menuButton = nullptr;

    // A combo box with too many entries shows the chosen one in a text box, with a button for the others.
    bool isChoiceBox = false;
    int choice = -1; // there

    CmCompoDataConn* lastFocused = nullptr; // of a page

    CmCompoDataConn* Main () const { return controls.empty () ? nullptr : controls.front (); }
    CmCompoDataConn* FirstShown () const; // a date may have no day; none in a form that is only measured
};

// A button beside a field, and what pressing it does.
struct CmCompoDataAction
{
    enum class Type
    {
        Browse,
        Today,
        Custom,
        Choose,
        FindUp,
        FindDown,
        ShowPassword,
        Color
    };

    Type type;
    int command;                       // the button's id
    CmCompoDataField* field = nullptr; // none: Today
    CmCompoDataConn* target = nullptr; // whose text it fills; the day
    CmCompoDataConn* second = nullptr; // the confirmation of a password; the month
    CmCompoDataConn* third = nullptr;  // the year
};

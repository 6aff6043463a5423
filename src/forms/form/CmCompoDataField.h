// What a form knows of each of its fields.
#pragma once

#include "forms/form/CmCompoDataEvent.h"
#include "forms/layout/CwSetVarLayoutItem.h"

#include <functional>
#include <vector>

class CmCompoDataButton;
class CmCompoDataConn;
class CmCompoDataIconButton;
class CmCompoDataMenuButton;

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

// One for each item of the layout that has controls. Titles, descriptions and what stands beside a field have their
// own, without a variable; `textOwner` is the one that they belong to.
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

    std::function<void ()> browse; // lets the user choose a path

    CmCompoDataConn* lastFocused = nullptr; // of a page

    CmCompoDataConn* Main () const { return controls.empty () ? nullptr : controls.front (); }
    CmCompoDataConn* FirstShown () const; // a date may have no day; none in a form that is only measured
    CmCompoDataConn* FocusPlace () const; // of radio buttons the checked one: a blank would choose another
};

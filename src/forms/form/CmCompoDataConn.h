// The control of a field, as the form sees it.
//
// It is no widget itself: it makes one and owns it. So a form that is only measured has all of its controls, and none
// of them has a window. Every operation asks for the window first (On): without one, and where the control is of
// another kind, nothing happens and the answer is a neutral one. What the user does arrives at the form through here.
//
// Derived classes, one for each kind of control, tell what kind of widget they make and keep what the field needs
// beside it. They are made by their function New, and belong to the form.
#pragma once

#include "base/CuFail.h"
#include "base/CuFindCursor.h"

#include <QPointer>
#include <QRect>
#include <QWidget>

#include <cstdint>
#include <optional>
#include <string>
#include <string_view>
#include <utility>
#include <vector>

class CmCompoData;
class QKeyEvent;
struct CmCompoDataField;
struct CwSetVarVar;

// What a control is to be like. Each kind knows those that make sense for it.
namespace CmStyle
{
enum : unsigned
{
    TabStop = 1, // the Tab key reaches it
    Hidden = 2,

    ReadOnly = 4, // edits
    Multiline = 8,
    WordWrap = 0x10,
    Password = 0x20,

    Sorted = 0x40, // lists and combo boxes
    Editable = 0x80,
    AnyText = 0x800, // counts as it was typed, also where an entry is like it

    CheckBox = 0x100, // buttons
    Radio = 0x200,
    FirstRadio = 0x400, // begins a group of them
    Default = 0x1000,   // Enter presses it

    Right = 0x4000, // texts
    Center = 0x8000,
    Middle = 0x10000, // in the height; else at the top

    Time = 0x20000, // dates
    CanBeEmpty = 0x40000,

    TicksAbove = 0x80000, // sliders
    TicksBelow = 0x100000,

    Border = 0x200000 // formatted texts
};
}

// What to look for in a list, a table or a tree.
struct CmCompoDataSearch
{
    unsigned flags = 0; // those of CuFindCursor
    std::string text;
    std::vector<int> columns;              // that may hold it, from 0; none: all
    std::vector<CuFindCriterion> criteria; // all of them must be met, in place of the text
    std::int64_t start = 0;                // a line, from 1, or a node; 0: where the selection is

    int StartLine () const noexcept { return static_cast<int> (start) - 1; }
};

class CmCompoDataConn
{
public:
    enum Trait : unsigned
    {
        Plain = 0,
        Help = 1, // F1 shows the help of its variable
        Focus = 2 // the page scrolls to where the focus goes
    };

    virtual ~CmCompoDataConn ();
    CmCompoDataConn (const CmCompoDataConn&) = delete;
    CmCompoDataConn& operator= (const CmCompoDataConn&) = delete;

    QWidget* Window () const { return window_; } // none in a form that is only measured
    CmCompoDataField* Field () const { return field_; }
    void SetField (CmCompoDataField& field);

    // Tells those who have the form read to them which of a field's controls this is. Before SetField.
    void SetPartName (std::string_view name);

    // Makes the window; in a form that is only measured, a record of it. Scripts find it by its id.
    void Create (std::string_view text, unsigned style, const QRect& place, QWidget* parent, int id = 0);
    void DestroyWnd ();

    // ---- What the user has done

    // The content has changed: the field has a value from now on, and its handler runs. `linked`: that of another
    // field, whose no-value box this is.
    void FireChanged (CmCompoDataField* linked = nullptr);

    // Opens the menu of the field's menu button at this place of the screen. False where it has none.
    bool PopupFieldMenu (QPoint place);

    // A key on its way to the window; true: it has done its work.
    virtual bool KeyBefore (const QKeyEvent& key);
    bool HasTrait (Trait trait) const { return (traits_ & trait) != 0; }

    // Some take what was typed only when they are left.
    virtual void TakeTyped () {}

    // Selects the next entry that fits, or none.
    virtual void Find (const CmCompoDataSearch&) {}

    // ---- What the form brings about, for those controls that tell their handlers more than others

    virtual void FireInit () {}
    virtual void FireSelChanged () {}
    virtual void FireSort () {}
    virtual std::string Validate () { return {}; } // what is wrong with the value; empty: nothing

    // ---- Any window

    std::string GetWndText () const;
    void SetWndText (std::string_view text);
    void ReplaceWndText (std::string_view text); // as the user would: Undo brings back what was there
    void EnableWnd (bool on);
    void ShowWnd (bool on);
    virtual void MoveWnd (const QRect& place);
    void SetWndRedraw (bool on);
    void SetWndFocus (); // the text of an edit is selected
    void SetToolTip (std::string_view text);

    // ---- Check boxes, radio buttons and the buttons beside fields

    bool GetCheck () const;
    void SetCheck (bool on);
    void SetButtonIcon (const QIcon& icon);
    void SetButtonFlag (bool flat);
    void SetButtonMark (int mark); // 1: looks the same in every state; 2: the mouse leaves it as it is

    // ---- Lists; items are counted from 0, and -1 is none

    int LbAddString (std::string_view text, int data = 0);
    int LbGetCount () const;
    int LbGetCurSel () const;
    int LbGetItemData (int item) const;
    std::string LbGetText (int item) const;
    void LbResetContent ();
    void LbSetCurSel (int item);
    void LbSetTopIndex (int item);
    bool ClbGetCheck (int item) const;
    void ClbSetCheck (int item, bool on);

    // ---- Combo boxes

    int CbAddString (std::string_view text, int data = 0);
    int CbFindStringExact (std::string_view text) const;
    int CbFindData (int data) const;
    int CbGetCount () const;
    int CbGetCurSel () const;
    int CbGetItemData (int item) const;
    std::string CbGetLBText (int item) const;
    void CbLimitText (int length); // 0: none
    void CbResetContent ();
    void CbSetCurSel (int item);

    // ---- Edits; places in the text are counted from 0

    struct Range
    {
        int start = 0, end = 0;
    };
    Range EditGetSel () const;
    void EditSetSel (Range range);
    void EditLimitText (int length); // of what is typed; 0: none

    // ---- Tabs

    int TabGetCurSel () const;
    int TabGetItemCount () const;
    void TabInsertItem (int place, std::string_view text);
    void TabSetCurSel (int place);

protected:
    void NameParts (const CwSetVarVar& variable);

    CmCompoDataConn (CmCompoData& owner, unsigned traits, const CwSetVarVar* variable = nullptr)
        : owner_ (owner), variable_ (variable), traits_ (traits)
    {
    }

    // The widget, and its signals.
    virtual QWidget* MakeWindow (QWidget* parent, unsigned style) = 0;

    // The one guard of all operations.
    template <class Control, class Result, class Call>
    Result On (Result neutral, const Call& call) const
    {
        auto* const control = dynamic_cast<Control*> (window_.data ());
        return control ? call (*control) : neutral;
    }
    template <class Control, class Call>
    void On (const Call& call) const
    {
        if (auto* const control = dynamic_cast<Control*> (window_.data ()))
            call (*control);
    }

    CmCompoData& owner_;
    const CwSetVarVar* const variable_; // whose help F1 shows

private:
    std::string SpokenName (const CwSetVarVar& variable) const;

    QPointer<QWidget> window_;
    CmCompoDataField* field_ = nullptr;
    const unsigned traits_;
    std::string partName_;
    bool isSorted_ = false;
};

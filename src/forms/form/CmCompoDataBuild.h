// Makes the controls of a form, one item of its layout after the other.
//
// The kind of a field chooses its controls and what is special about them. What all fields have in common happens here:
// their value comes from the host, their font from the definition, and beside them stand buttons, texts and the box
// that says whether there is a value at all.
#pragma once

#include "forms/form/CmCompoData.h"
#include "forms/form/CmCompoDataConn.h"
#include "script/value/CwSTypeDesc.h"

#include <functional>

class CmCompoDataIconButton;
struct CuText;

class CmCompoDataBuild
{
public:
    CmCompoDataBuild (CmCompoData& form, int firstId) : form_ (form), nextId_ (firstId) {}

    // Stops at the first control that cannot be made; why is reported.
    bool MakeItems ();
    void MakeButtons (bool canCancel);
    void MakeScrollBar ();

    // ---- For the kinds of fields

    CmCompoData& Form () const noexcept { return form_; }
    QWidget* Parent () const noexcept { return parent_; } // of what comes next
    int NextId () noexcept { return nextId_++; }
    int SmallGap () const { return form_.Metrics ().smallGap; }

    // A field is made in these steps. The last one shows the value and puts everything beside the field that its
    // definition asks for.
    CmCompoData::ControlState InitialState (CwSetVarVar& variable);
    CmCompoDataField& AddField (const CwSetVarItemView& item, std::vector<CmCompoDataConn*> controls);
    void Create (CmCompoDataConn& control, const CwSetVarItemView& item, unsigned style, const QRect& place,
                 std::string_view text = {});
    bool Finish (CmCompoDataField& field, const CwSetVarItemView& item, const CmCompoData::ControlState& state,
                 const QRect& beside);

    // The same for a text box of one line. What comes next stands behind `place`. Texts have a usual style.
    struct Line
    {
        const CwSetVarItemView& item;
        const CmCompoData::ControlState state;
        CmCompoDataField& field;
        CmCompoDataConn& box;
        QRect place;
    };
    Line StartLine (const CwSetVarItemView& item, CmCompoDataConn& box, int longestText, int buttons = 0,
                    std::optional<unsigned> style = {});
    QRect NextPlace (Line& line) const; // for a button
    CmCompoDataIconButton& AddButton (Line& line, int icon, const CuText& tip, std::function<void ()> press,
                                      unsigned style = CmStyle::TabStop);
    bool Finish (const Line& line) { return Finish (line.field, line.item, line.state, line.place); }
    bool MakeLine (const CwSetVarItemView& item, CmCompoDataConn& box, int longestText = 0)
    {
        return Finish (StartLine (item, box, longestText));
    }

    // What cannot be changed is no place to stop at, unless its title leads there.
    static unsigned TextStyle (const CwSetVarVar& variable);

    // What stands beside a field follows it, as its title does.
    CmCompoDataField& AddCompanion (CwSetVarVar& variable, CmCompoDataConn& control);
    void CreateButton (CmCompoDataIconButton& button, const QRect& place, int icon, std::string_view tip,
                       std::function<void ()> press, unsigned style = CmStyle::TabStop);

    // The parts of a control have numbers too, which follow that of the whole.
    template <class Control>
    void NumberParts (Control& control)
    {
        if (auto* const window = control.GetControl ())
            nextId_ = window->SetControlIds (nextId_ - 1);
    }

    // The text that was made just before, where it was the description of the same variable.
    CmCompoDataConn* Description () const noexcept { return lastDescription_; }

    // A value that the script which shows the form keeps for it. False after a message.
    bool CopyGlobal (std::string_view name, CwSTypeDesc type, CwSValue& value) const;
    static constexpr int GlobalsError = 12264;

private:
    bool Make (const CwSetVarItemView& item);
    void Tabs (const CwSetVarItemView& item);
    void PageList (const CwSetVarItemView& item);
    void Frame (const CwSetVarItemView& item);
    void Text (const CwSetVarItemView& item); // descriptions, titles and marks

    void AddCompanions (CmCompoDataField& field, QRect beside);
    void DescribeControls (const CmCompoDataField& field) const;
    void AddNullBox (CmCompoDataField& field, const QRect& place, bool hasValue);

    CmCompoData& form_;
    int nextId_;
    int page_ = CmCompoData::AllPages;
    QWidget* parent_ = nullptr;
    CmCompoDataField* made_ = nullptr;           // for the current item
    CmCompoDataConn* lastDescription_ = nullptr; // when it was the item before
};

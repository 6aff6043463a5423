// Makes the controls of a form, one builder for each kind of layout item: the table of kinds says which.
//
// A builder chooses the controls of a field and what is special about them. What all fields have in common happens here:
// their value comes from the host, their font from the definition, and beside them stand buttons, texts and the box that
// says whether there is a value at all.
#pragma once

#include "forms/form/CmCompoData.h"
#include "forms/form/CmCompoDataConn.h"
#include "script/value/CwSTypeDesc.h"

class CmCompoDataCombo;
class CmCompoDataIconButton;

class CmCompoDataBuild
{
public:
    CmCompoDataBuild (CmCompoData& form, int firstId) : form_ (form), nextId_ (firstId) {}

    // Stops at the first control that cannot be made; why is reported.
    bool MakeItems ();
    void MakeButtons (bool canCancel);
    void MakeScrollBar ();

    // ---- Builders. False after a message.
    bool Tabs (const CwSetVarItemView& item);
    bool PageList (const CwSetVarItemView& item);
    bool Frame (const CwSetVarItemView& item);
    bool Text (const CwSetVarItemView& item); // descriptions, titles and marks
    bool Box (const CwSetVarItemView& item);

    bool Edit (const CwSetVarItemView& item); // of one line
    bool MultiText (const CwSetVarItemView& item);
    bool Password (const CwSetVarItemView& item);

    bool Bool (const CwSetVarItemView& item);
    bool Combo (const CwSetVarItemView& item);
    bool List (const CwSetVarItemView& item);
    bool Radio (const CwSetVarItemView& item);
    bool TextStore (const CwSetVarItemView& item);
    bool DateTime (const CwSetVarItemView& item);
    bool SimpleDate (const CwSetVarItemView& item);
    bool Slider (const CwSetVarItemView& item);

    bool Table (const CwSetVarItemView& item);
    bool TableInput (const CwSetVarItemView& item);
    bool Tree (const CwSetVarItemView& item);
    bool ColumnTree (const CwSetVarItemView& item);
    bool Explorer (const CwSetVarItemView& item);
    bool RichEdit (const CwSetVarItemView& item);
    bool FormatText (const CwSetVarItemView& item);

private:
    static constexpr int GlobalsError = 12264;

    int SmallGap () const { return form_.Metrics ().smallGap; }

    // ---- Fields
    CmCompoData::ControlState InitialState (CwSetVarVar& variable);
    CmCompoDataField& AddField (const CwSetVarItemView& item, std::vector<CmCompoDataConn*> controls);
    void Create (CmCompoDataConn& control, const CwSetVarItemView& item, unsigned style, const QRect& place,
                 std::string_view text = {});

    // Shows the value and puts everything beside the field that its definition asks for.
    bool Finish (CmCompoDataField& field, const CwSetVarItemView& item, const CmCompoData::ControlState& state,
                 const QRect& beside);

    template <class Control>
    void NumberParts (Control& control);

    // ---- Beside fields
    void AddCompanions (CmCompoDataField& field, QRect beside);
    void DescribeControls (const CmCompoDataField& field) const;
    void AddNullBox (CmCompoDataField& field, const QRect& place, bool hasValue);
    CmCompoDataField& AddCompanion (CwSetVarVar& variable, CmCompoDataConn& control);
    CmCompoDataIconButton& AddButton (CwSetVarVar& variable, const QRect& place, int icon, std::string_view tip,
                                      CmCompoDataAction action, unsigned style = CmStyle::TabStop);

    CmCompoDataConn& MakeTextBox (CwSetVarVar& variable);
    bool SetRules (CmCompoDataConn& box, const CwSetVarVar& variable);
    bool SetChoicesFromGlobals (CwSetVarVar& variable);

    // A value that the script which shows the form keeps for it. False after a message.
    bool CopyGlobal (std::string_view name, CwSTypeDesc type, CwSValue& value) const;
    void FillDatePart (CmCompoDataCombo& combo, const CwSetVarData::SimpleDate& date, unsigned part, bool isNarrow);

    CmCompoData& form_;
    int nextId_;
    int page_ = CmCompoData::AllPages;
    QWidget* parent_ = nullptr;                  // of what comes next
    CmCompoDataField* made_ = nullptr;           // for the current item
    CmCompoDataConn* lastDescription_ = nullptr; // when it was the item before
};

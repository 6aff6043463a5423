// Values of a form as a whole: shown, emptied, brought back to what they were, checked and handed to the host.
#include "forms/form/CmCompoData.h"
#include "forms/form/CmCompoDataButton.h"

#include <QScopedValueRollback>

#include <algorithm>

using Role = CwSetVarKind::Role;

CwSetVarInput CmCompoData::GetFieldValue (const CmCompoDataField& field, bool pushesHistory) const
{
    CwSetVarInput input;
    // A form that is only measured has no contents to read, so the input stays as constructed.
    if (isMeasureOnly_)
        return input;
    input.isUsed = pushesHistory;
    const CwSetVarKind& kind = *field.variable->kind;
    // Items that are no input fields, such as texts, have nothing to read and count as "1".
    if (kind.role != Role::Field)
        input.value = "1";
    else if (kind.read)
        kind.read (field, input);
    else
        input.value = field.Main ()->GetWndText ();
    return input;
}

CwDataVar CmCompoData::GetValue (const CmCompoDataField& field) const
{
    // StateOf fills in the null flag and the extended text, TakeValue the value. Whether the
    // conversion worked is dropped here: after a failure the value is empty.
    CwDataVar value = StateOf (field);
    TakeValue (field, value);
    return value;
}

// All but the value itself.
CwDataVar CmCompoData::StateOf (const CmCompoDataField& field) const
{
    return {.value = {},
            .isNull = field.nullBox && !field.nullBox->GetCheck (),
            .extended = extendedTexts_.Get (field.variable->config)};
}

// A kind with its own write function defines which alternative of the state it takes. For the
// others the state must hold a std::string, or std::get throws.
void CmCompoData::SetFieldValue (CmCompoDataField& field, const CwSetVarRaw& state, std::optional<int> shift)
{
    const CwSetVarKind& kind = *field.variable->kind;
    if (isMeasureOnly_ || kind.role != Role::Field)
        return;
    const Busy busy (*this);
    // Read before the text changes, because setting a text can move the selection.
    const CmCompoDataConn::Range selected = field.Main ()->EditGetSel ();
    if (kind.write)
        kind.write (field, state);
    else if (keepsUndo_)
        field.Main ()->ReplaceWndText (std::get<std::string> (state));
    else
        field.Main ()->SetWndText (std::get<std::string> (state));
    // Both ends move by the same amount but not below 0: a selection from 4 to 6 with a shift of
    // -5 becomes 0 to 1.
    if (shift)
        field.Main ()->EditSetSel ({std::max (selected.start + *shift, 0), std::max (selected.end + *shift, 0)});
}

void CmCompoData::SetValue (CmCompoDataField& field, const std::optional<CwDataVar>& value, std::optional<int> shift)
{
    const ControlState state = ValueToControlState (*field.variable, value);
    SetFieldValue (field, state.raw, shift);
    // The box is checked while the field has a value, hence the negation, as in StateOf.
    if (field.nullBox)
        field.nullBox->SetCheck (!state.isNull);
    SetExtendedText (field, state.extended);
}

void CmCompoData::SetExtendedText (const CmCompoDataField& field, const std::optional<std::string>& text)
{
    // No text removes the entry instead of storing an empty one, so an old text cannot outlive the
    // value it came with.
    if (text)
        extendedTexts_.Set (field.variable->config, *text);
    else
        extendedTexts_.Remove (field.variable->config);
}

void CmCompoData::RepeatInitialValue (CmCompoDataField& field, bool isCut)
{
    const CwSetVarVar& variable = *field.variable;
    const auto& first = variable.initialValue;
    // The whole state is fetched, though only its value gets replaced: null flag and extended text
    // go back unchanged through SetValue. Without a cut, a field that still has contents is left
    // alone.
    CwDataVar state = GetValue (field);
    if (!showsInitialValues_ || variable.ignoresInitialValue || !first || first->value.empty () ||
        (!isCut && !state.value.empty ()))
        return;
    state.value = first->value;
    SetValue (field, state); // a field without a value still has none
    if (ControlOf (window_->window ()->focusWidget ()) == field.Main ())
        field.Main ()->EditSetSel ({0, -1}); // who types there now replaces it, as in other fields
}

void CmCompoData::ClearField (CmCompoDataField& field)
{
    // A kind without a clear function is emptied by writing an empty string, so its write
    // function, if it has one, must accept that. SetFieldValue tests for measuring itself; the
    // other branch has to do so here.
    const auto clear = field.variable->kind->clear;
    if (!clear)
        return SetFieldValue (field, std::string ());
    const Busy busy (*this);
    if (!isMeasureOnly_)
        clear (field);
}

void CmCompoData::ClearFields (int page)
{
    // Makes SetFieldValue replace the texts in a way that can be undone. The old setting returns
    // at the end of the scope, also after an exception.
    const QScopedValueRollback undoable (keepsUndo_, true);
    for (CmCompoDataField& field : fields_)
    {
        if (!field.variable || !IsOnPage (field, page))
            continue;
        ClearField (field);
        if (field.nullBox)
            field.nullBox->SetCheck (false);
        SetExtendedText (field, {});
    }
    // Called after the loop, so that handlers see the page completely emptied and not half of it.
    CallChangeAll (CmCompoDataChange::Clear, page);
    TellTrees (page, false);
}

void CmCompoData::ResetFields (int page)
{
    // Besides undo, initial values are switched on for the duration of the reset, which
    // RepeatInitialValue depends on.
    const QScopedValueRollback undoable (keepsUndo_, true), initial (showsInitialValues_, true);
    for (CmCompoDataField& field : fields_)
        if (field.variable && IsOnPage (field, page))
            SetValue (field, field.variable->initialValue);
    CallChangeAll (CmCompoDataChange::Default, page);
    TellTrees (page, false);
    TellTrees (page, true);
}

// ---- Handing them over

// A refused OK hands over nothing: the host gets the values when all of them are right.
bool CmCompoData::ValidateAll (const Validation& validation, std::string* title)
{
    // Who presses a button by its letter has not left the field.
    if (CmCompoDataConn* const focused = ControlOf (window_->window ()->focusWidget ());
        focused && !validation.isQuiet)
        focused->TakeTyped ();

    // Collected first and handed over at the end, since a later field can still refuse. The names
    // only point into the variables, which must stay in place until then.
    std::vector<std::pair<std::string_view, CwDataVar>> values;
    bool ok = true;
    for (CmCompoDataField& field : fields_)
    {
        if (!field.variable || !IsOnPage (field, validation.page) ||
            (validation.skipsTexts && field.variable->kind->role != Role::Field))
            continue;
        // The null flag has to be there before the check, because CheckValue decides by it what to
        // test.
        CwDataVar value = StateOf (field);
        // With the second of three fields invalid, a quiet run goes on, hands over all three, the
        // second one empty, and returns false. Otherwise the loop ends at the second field, shows
        // it, and the host gets nothing.
        const bool isValid = validation.isQuiet ? TakeValue (field, value) : CheckValue (field, value);
        ok &= isValid;
        if (!isValid && !validation.isQuiet)
        {
            ShowInvalid (field);
            if (title)
                *title =
                    field.variable->title.empty () ? field.variable->config : CuPlainTitle (field.variable->title);
            return false;
        }
        values.emplace_back (field.variable->config, std::move (value));
    }
    // Asked after all fields have passed, and not at all in a quiet run.
    if (!validation.isQuiet && !QueryFinish ())
    {
        CuMsgLines::ClearError ();
        return false;
    }
    // The first entry that the host refuses ends the handing over.
    for (const auto& [name, value] : values)
        if (!host_->AddEntry (name, value))
            break;
    return ok;
}

bool CmCompoData::TakeValue (const CmCompoDataField& field, CwDataVar& value) const
{
    // The last argument leaves out the checks, so a failure here means that the contents could not
    // be converted. The value is then emptied, not left as it was.
    const std::optional<std::string> text = GetValueFromControl (*field.variable, GetFieldValue (field), false);
    value.value = text.value_or ("");
    return text.has_value ();
}

// What cannot be changed now is not checked, nor what has no value.
bool CmCompoData::CheckValue (CmCompoDataField& field, CwDataVar& value)
{
    const bool isOpen = field.isEnabled && field.isVisible;
    const std::optional<std::string> text =
        GetValueFromControl (*field.variable, GetFieldValue (field, true), isOpen && !value.isNull);
    if (!text)
        return false;
    value.value = *text;
    // A disabled or hidden field still delivers its value, but neither the handler nor the control
    // gets to judge it.
    if (!isOpen)
        return true;
    // The script's handler comes before the control's own check and is also called for a field
    // without a value, with Null as the flag.
    if (!CallDataOnValidate (field, value.isNull ? CmCompoDataChange::Null : CmCompoDataChange::Value))
        return false;
    const std::string complaint = field.Main ()->Validate ();
    return complaint.empty () || CuFail (0, "[*]", complaint);
}

void CmCompoData::ShowInvalid (CmCompoDataField& field)
{
    // First the page and the focus, then the emptying, so the user already stands in the field
    // that is to be typed again.
    ShowField (field);
    if (field.variable->isSecret) // nobody can see what is wrong with it, so it is typed anew
        SetFieldValue (field, std::string ());
}

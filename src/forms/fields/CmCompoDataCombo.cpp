// Combo boxes: Combo stands for the value of the chosen entry, EditCombo for its text, or any other that was typed.
#include "base/CuListText.h"
#include "forms/definition/CwSetVarCheck.h"
#include "forms/definition/CwSetVarHint.h"
#include "forms/definition/CwSetVarKeys.h"
#include "forms/fields/CmCompoDataChoice.h"
#include "forms/fields/CmCompoDataKinds.h"
#include "forms/form/CmCompoDataBuild.h"
#include "forms/form/CmCompoDataControls.h"
#include "platform/ui/UiDialog.h"
#include "settings/CwCfgFile.h"
#include "ui/windows/CuDataDialog.h"

#include <QSignalBlocker>

using namespace CwSetVarCheck;

namespace
{
using Choice = CmCompoDataChoice;

// Defines two kinds of combo box fields: one whose state is the place of an entry in the list,
// with -1 for none, and one whose state is a text. The definition becomes a Choice kept in the
// variable, building turns it into controls, and reading and writing carry the state between
// control and input. Items of a real combo box carry their place in the Choice as item data, which
// reading and writing rely on. A long virtual list gets a read-only box and a button instead,
// which keeps its place itself and opens a dialog for the search.
constexpr int choiceIcon = 2578;

// ---- Their definition

std::any defineCombo (CwSetVarKeys& keys, CwSetVarVar&)
{
    Choice data (keys);
    data.search = keys.OneOf<Choice::Search> ("SearchMode", "Standard|ListStart|ListAny");
    data.ReadEntries (keys, keys.Shown ("Display"), keys.Text ("Values"));
    return data;
}

std::any defineEditCombo (CwSetVarKeys& keys, CwSetVarVar&)
{
    Choice data (keys);
    data.search = keys.OneOf<Choice::Search> ("SearchMode", "Standard|ListStart|ListAny|AutoComplete");
    const std::string display = keys.Shown ("Display");
    // The display texts are passed as the values too, since no separate key for values is read
    // here.
    data.ReadEntries (keys, display, display);
    return data;
}

void hint (CwSetVarHint& hint, const CwSetVarVar& variable)
{
    switch (variable.As<Choice> ()->search)
    {
    case Choice::Search::Standard: break;
    case Choice::Search::AutoComplete:
        hint.Add (
            {"Geben Sie die Anfangsbuchstaben eines der vordefinierten Texte ein, um diese Eingabe automatisch "
             "vervollständigen zu lassen.",
             "Enter the first letters of one of the predefined texts to let the control autocomplete your input."});
        break;
    case Choice::Search::ListStart:
        hint.Add (
            {"Geben Sie die Anfangsbuchstaben des gewünschten Wertes ein, um eine Liste anzuzeigen, die nur die "
             "entsprechenden Werte aus der ComboBox enthält.",
             "Enter the first letters of the desired value to display a list that contains only the matching entries "
             "from the combobox."});
        break;
    case Choice::Search::ListAny:
        hint.Add (
            {"Geben Sie einen beliebigen Teilstring des gewünschten Wertes ein, um eine Liste anzuzeigen, die nur "
             "die entsprechenden Werte aus der ComboBox enthält.",
             "Enter an arbitrary part of the desired value to display a list that contains only the matching entries "
             "from the combobox."});
    }
}

// ---- Their values

std::string checkCombo (const CwSetVarVar& variable, const CwSetVarInput& input)
{
    // The state is a place in the list, so 0 is the first entry and a valid choice; only a
    // negative number means that none is chosen.
    if (std::get<int> (input.value) >= 0)
        return {};
    // readCombo marks an optional field whose typed text selects no entry. Its value is -1 just as
    // for a blank field, so this flag alone tells the two apart, and the message offers clearing
    // the text as a way out.
    if (!variable.isRequired && input.isForeign)
        return say ({"Bitte wählen Sie einen Eintrag in der Liste der ComboBox aus, oder löschen Sie die Eingabe.",
                     "Please select one entry from the combo box list, or clear the edit field."});
    return missing (variable, {"Bitte wählen Sie einen Eintrag in der Liste der ComboBox aus.",
                               "Please select one entry from the combo box list."});
}

std::string checkEditCombo (const CwSetVarVar& variable, const CwSetVarInput& input)
{
    return checkText (variable, input.Text (), 0,
                      {"Bitte geben Sie einen Text ein, oder wählen Sie einen Eintrag aus der Dropdown-Liste aus.",
                       "Please enter a text or select an entry from the drop down list."});
}

// ---- Their control

int width (CwSetVarVar& variable, const CwSetVarLayoutMetrics& metrics, const CuTxt::Measure& textWidth)
{
    return variable.As<Choice> ()->Width (metrics, textWidth) + CwSetVarLayoutMetrics::comboFrame;
}

int height (const CwSetVarVar&, const CwSetVarHeights& heights)
{
    return heights.Combo ();
}

// Stores the place in the Choice as item data, because a sorted box may list the entries in
// another order. With the entries Zebra and Ape, a sorted box has Ape as item 0, but its data is
// still 1, and that is the number read and written.
void fill (CmCompoDataConn& box, const Choice& choice)
{
    for (int place = 0; const std::string& text : choice.display)
        box.CbAddString (text, place++);
}

// Makes the real combo box for both kinds; buildCombo ends here too unless a virtual list is long
// enough for a choice box.
bool build (CmCompoDataBuild& make, const CwSetVarItemView& item)
{
    CwSetVarVar& variable = *item.variable;
    const Choice& choice = *variable.As<Choice> ();
    const CmCompoData::ControlState state = make.InitialState (variable);
    const bool takesAnyText = variable.kind == &CmCompoDataKinds::EditCombo;
    // Searching in a Combo needs typing as well, so an editable box does not mean that any text is
    // accepted: only EditCombo gets the AnyText style.
    const bool isEditable = takesAnyText || choice.search != Choice::Search::Standard;
    using Typing = CmCompoDataCombo::Typing;
    CmCompoDataCombo& box = CmCompoDataCombo::New (make.Form (), &variable,
                                                   choice.search == Choice::Search::Standard       ? Typing::Plain
                                                   : choice.search == Choice::Search::AutoComplete ? Typing::Complete
                                                                                                   : Typing::Filter,
                                                   choice.search == Choice::Search::ListAny);
    CmCompoDataField& field = make.AddField (item, {&box});
    make.Create (box, item,
                 CmStyle::TabStop | choice.SortedStyle () | (isEditable ? CmStyle::Editable : 0u) |
                     (takesAnyText ? CmStyle::AnyText : 0u),
                 item.place);
    if (isEditable)
        box.CbLimitText (choice.max);
    // The list must be full before Finish gets the initial state, since writing a state looks its
    // entry up in the list.
    fill (box, choice);
    return make.Finish (field, item, state, item.place);
}

// An entry that stands there as it is in the list means its value.
void readEditCombo (const CmCompoDataField& field, CwSetVarInput& input)
{
    const CmCompoDataConn& box = *field.Main ();
    input.value = box.GetWndText ();
    const int item = box.CbGetCurSel ();
    // A selection can outlast an edit of the text, so the item counts only while its text equals
    // the one just stored in input. If Red is selected and the user types on to Reddish, the typed
    // text stays the value.
    if (item < 0 || box.CbGetLBText (item) != input.Text ())
        return;
    const std::vector<std::string>& values = field.variable->As<Choice> ()->values;
    // The item data leads to the value, not the item number, as the box may be sorted. A negative
    // place becomes a huge number in the cast and fails the range test, so the text remains.
    if (const auto place = static_cast<std::size_t> (box.CbGetItemData (item)); place < values.size ())
        input.value = values[place];
}

void writeEditCombo (CmCompoDataField& field, const CwSetVarRaw& state)
{
    const auto& text = std::get<std::string> (state);
    CmCompoDataConn& box = *field.Main ();
    // The selection goes first because changing it can replace the shown text; the other way
    // round, a text that matches no entry could be lost.
    box.CbSetCurSel (box.CbFindStringExact (text));
    box.SetWndText (text);
}

// ---- Too many entries to scroll through: a box with the chosen one, and a button to search for others

class CmCompoDataChoiceBox : public CmCompoDataEdit
{
public:
    using CmCompoDataEdit::CmCompoDataEdit;

    // Place of the shown entry in the display texts, or -1 for none. The text alone could occur
    // twice in the list, so the place is kept beside it; writeCombo sets both together, and they
    // have to stay in step.
    int chosen = -1;
};

// Serves both forms of a Combo, told apart by the type of the main control: a real box selects the
// item whose data is the given place, a choice box stores the place and shows its text.
void writeCombo (CmCompoDataField& field, const CwSetVarRaw& state)
{
    const int choice = std::get<int> (state);
    auto* const box = dynamic_cast<CmCompoDataChoiceBox*> (field.Main ());
    if (!box)
        return field.Main ()->CbSetCurSel (field.Main ()->CbFindData (choice));
    const std::vector<std::string>& texts = field.variable->As<Choice> ()->display;
    // With three entries the valid places are 0 to 2; a 3 or a -1 leaves the box blank and chosen
    // at -1.
    const bool isValid = choice >= 0 && choice < static_cast<int> (texts.size ());
    box->chosen = isValid ? choice : -1;
    box->SetWndText (isValid ? texts[static_cast<std::size_t> (choice)] : "");
}

void readCombo (const CmCompoDataField& field, CwSetVarInput& input)
{
    const CmCompoDataConn& box = *field.Main ();
    if (const auto* const choice = dynamic_cast<const CmCompoDataChoiceBox*> (&box))
    {
        input.value = choice->chosen;
        return;
    }
    using Search = Choice::Search;
    const int item = box.CbGetCurSel ();
    input.value = item >= 0 ? box.CbGetItemData (item) : -1;
    const Search search = field.variable->As<Choice> ()->search;
    // Left-over text matters only in an optional field with one of the two filtering searches. In
    // a required field the -1 alone already takes checkCombo to its other message.
    input.isForeign = item < 0 && !field.variable->isRequired &&
                      (search == Search::ListStart || search == Search::ListAny) && !box.GetWndText ().empty ();
}

void clearCombo (CmCompoDataField& field)
{
    writeCombo (field, -1);
}

// Lets the user search in a separate dialog: a definition made in memory holds a single Combo with
// the same entries, sorting and search mode. Its values are the places 0, 1, 2 and so on instead
// of the real values, so the answer fits chosen directly and entries with equal values stay
// distinct.
void chooseEntry (QWidget* owner, CmCompoDataField& field, const CmCompoDataChoiceBox& box)
{
    const auto& choice = *field.variable->As<Choice> ();
    std::vector<std::string> numbers;
    for (std::size_t i = 0; i < choice.display.size (); ++i)
        numbers.push_back (std::to_string (i));
    using Search = Choice::Search;
    // Bars separate the entries in Display and Values, so a bar inside an entry is escaped;
    // otherwise one entry would turn into two and the places after it would no longer fit.
    const std::pair<const char*, std::string> entries[] = {
        {"Config", "Cbo"},
        {"Type", "Combo"},
        {"Title", field.variable->title},
        {"Display", CuJoinEscaped (choice.display, '|', '\\')},
        {"Values", CuJoinEscaped (numbers, '|', '\\')},
        {"Required", "y"},
        {"Sort", choice.isSorted ? "Y" : "N"},
        {"SearchMode", choice.search == Search::ListStart ? "ListStart"
                       : choice.search == Search::ListAny ? "ListAny"
                                                          : "Standard"}};
    CwCfgFile definition;
    definition.AddListItem ("Data", -1, "Cbo");
    for (const auto& [name, value] : entries)
        definition.SetValue ("Data|Cbo", name, value);

    CuDataVarList values;
    values.Set ("Cbo", {.value = std::to_string (box.chosen), .extended = {}});
    using Request = CuDataRequest;
    Request request {.options = Request::NoDefaults | Request::NoClear | Request::NoRequiredMarks |
                                Request::FixedSize | Request::ReportFailure,
                     .owner = owner,
                     .values = values,
                     .definition = &definition,
                     .section = "Data"};
    // Any result other than Ok leaves the field as it was.
    if (CuDataDialog::Run (request).code != UiDialog::Ok)
        return;
    const CwDataVar* const chosen = values.Find ("Cbo");
    // An empty answer has to be caught before atoi, which would turn it into 0 and so choose the
    // first entry.
    writeCombo (field, chosen && !chosen->value.empty () ? std::atoi (chosen->value.c_str ()) : -1);
}

// The entries come from the script that shows the form: the definition only names its variables.
bool takeGlobals (CmCompoDataBuild& make, Choice& choice)
{
    // At this point both lists must hold one name of a global variable each, not entries.
    if (choice.display.size () != 1 || choice.values.size () != 1)
        return CuFail (
            CmCompoDataBuild::GlobalsError,
            {"Als Anzeigestrings und Werte muß die virtuelle ComboBox genau ein Wertepaar enthalten, das die "
             "verwendeten globalen Variablen angibt.",
             "A virtual combobox must specify exactly one value for both display strings and values, which "
             "is interpreted as the name of a global variable."});
    // A mere check without a calling engine has no globals to read, so a single dummy entry lets
    // the build go on.
    if (make.Form ().IsCheckOnly () && !make.Form ().CallingEngine ())
        return choice.SetEntries (".", ".");
    CwSValue display, values;
    // Both globals are copied before SetEntries replaces their names in the Choice; if a copy
    // fails, the chain stops and the names stay.
    return make.CopyGlobal (choice.display.front (), CwSType::String, display) &&
           make.CopyGlobal (choice.values.front (), CwSType::String, values) &&
           choice.SetEntries (display.GetString (), values.GetString ());
}

bool buildCombo (CmCompoDataBuild& make, const CwSetVarItemView& item)
{
    Choice& choice = *item.variable->As<Choice> ();
    const bool isVirtual = choice.virtualCount > 0;
    if (isVirtual && !takeGlobals (make, choice))
        return false;
    // virtualCount is the length from which a virtual list gets a choice box: at 100, a list of 99
    // entries still becomes a real combo box, one of 100 does not. takeGlobals has to run first,
    // because until then the list holds only a name.
    if (!isVirtual || static_cast<int> (choice.display.size ()) < choice.virtualCount)
        return build (make, item);

    CmCompoData& form = make.Form ();
    auto& box = form.Own (std::make_unique<CmCompoDataChoiceBox> (form, item.variable));
    // The box is read-only so that nobody can type a text that chosen does not match.
    CmCompoDataBuild::Line line = make.StartLine (item, box, 0, 1, CmStyle::TabStop | CmStyle::ReadOnly);
    // The click handler keeps references to the form, the box and the field, so all three must
    // live as long as the button can be pressed.
    make.AddButton (line, choiceIcon, {"Wert ändern", "Edit value"},
                    [&form, &box, &field = line.field] { chooseEntry (form.ParentWindow (), field, box); })
        .SetButtonFlag (true);
    return make.Finish (line);
}

// A choice box has no list in its window. It keeps its entry where the new ones have it too; else it would show one and
// stand for another.
void refill (CmCompoDataField& field)
{
    const auto& choice = *field.variable->As<Choice> ();
    if (const auto* const box = dynamic_cast<const CmCompoDataChoiceBox*> (field.Main ()))
    {
        const QSignalBlocker quiet (box->Window ()); // a field that has no value gets none
        // A chosen of -1 becomes a huge number in the cast, so the size test catches it along with
        // places past the end of a shorter list. Green at place 1 stays if the new list has Green
        // at 1, but is cleared if it has moved to 2.
        const auto place = static_cast<std::size_t> (box->chosen);
        if (place >= choice.display.size () || choice.display[place] != box->GetWndText ())
            clearCombo (field);
        return;
    }
    // The old items must go first, as fill only appends and numbers its places from 0 again.
    field.Main ()->CbResetContent ();
    fill (*field.Main (), choice);
}
}

bool Func_DataCombo_SetText (CwSCall& call)
{
    return Choice::Change (call, {&CmCompoDataKinds::Combo, &CmCompoDataKinds::EditCombo}, refill);
}

// The state is a number but the value a text from the list, hence the two conversions. Building,
// reading and writing cope with both the real box and the choice box.
const CwSetVarKind CmCompoDataKinds::Combo {.define = defineCombo,
                                            .hint = hint,
                                            .check = checkCombo,
                                            .valueOf = Choice::ValueOfOne,
                                            .stateOf = Choice::StateOfOne,
                                            .width = width,
                                            .height = height,
                                            .build = buildCombo,
                                            .read = readCombo,
                                            .write = writeCombo,
                                            .clear = clearCombo};

// Here the state is already the text, so no conversion is set. The plain build is used directly:
// an EditCombo does not turn into a choice box.
const CwSetVarKind CmCompoDataKinds::EditCombo {.define = defineEditCombo,
                                                .hint = hint,
                                                .check = checkEditCombo,
                                                .width = width,
                                                .height = height,
                                                .build = build,
                                                .read = readEditCombo,
                                                .write = writeEditCombo};

// Fields that people type into.
#include "forms/fields/CmCompoDataEdit.h"
#include "forms/form/CmCompoDataBuild.h"
#include "forms/form/CmCompoDataControls.h"
#include "forms/form/CmCompoDataMenuButton.h"
#include "platform/ui/icons.h"
#include "platform/ui/text.h"
#include "ui/windows/CuWindow.h"

#include <QLineEdit>

namespace
{
using Type = CmCompoDataAction::Type;
using Path = CwSetVarData::Path;
using Pattern = CmVEdit_Pat::Type;

constexpr int variablesIcon = 2571, colorIcon = 2366, upIcon = 2335, downIcon = 2332, passwordIcon = 2687;
const CuText browseTip {"Durchsuchen", "Browse"};

// Types without a picture of their own share 2338. Edit asks only for paths whose type is not Any,
// so the default never has to serve Any.
int browseIcon (Path::Type type)
{
    switch (type)
    {
    case Path::Type::Directory: return 2336;
    case Path::Type::RegistryKey: return 2339;
    case Path::Type::RegistryEntry: return 2337;
    default: return 2338;
    }
}

// What fields of these kinds look like is the same everywhere.
Pattern patternOf (const CwSetVarVar& variable)
{
    switch (variable.kind)
    {
    case CwSetVarKind::Float:
        // Only a count above zero selects PlainFloat: 2 decimal places give PlainFloat, 0 gives
        // Float.
        return variable.As<CwSetVarData::Float> ()->decimalPlaces > 0 ? Pattern::PlainFloat : Pattern::Float;
    case CwSetVarKind::IP:
        // The kind is the same for both sorts of address. Which alternative the limits variant
        // holds tells them apart, so it has to be set even where the range itself does not matter.
        return std::holds_alternative<CwSetVarData::IP::Limits6> (variable.As<CwSetVarData::IP> ()->limits)
                   ? Pattern::Ip6
                   : Pattern::Ip4;
    case CwSetVarKind::EMail: return Pattern::Mail;
    case CwSetVarKind::Version: return Pattern::Version;
    default: return Pattern::None;
    }
}

int longestText (const CwSetVarVar& variable)
{
    if (const auto* const text = variable.As<CwSetVarData::Text> ())
        return text->max;
    if (const auto* const name = variable.As<CwSetVarData::ComputerName> ())
        return name->max;
    if (const auto* const path = variable.As<Path> ())
        return path->max;
    switch (patternOf (variable))
    {
    case Pattern::Ip4: return 15;
    case Pattern::Ip6: return 39;
    case Pattern::Version: return 23;
    default: return 0;
    }
}

// What cannot be changed is no place to stop at, unless its title leads there.
unsigned readOnlyStyle (const CwSetVarVar& variable, bool isReadOnly)
{
    if (!isReadOnly)
        return CmStyle::TabStop;
    return CmStyle::ReadOnly | (CuStuff::GetMnemonic (variable.title) ? CmStyle::TabStop : 0u);
}
}

// The class follows from what must be checked while typing: whole numbers get the integer box,
// fixed patterns, links and texts with a check get the pattern box, and the rest a plain one.
// SetRules later finds out by a cast which one it has, so the two must be changed together.
CmCompoDataConn& CmCompoDataBuild::MakeTextBox (CwSetVarVar& variable)
{
    // The hard limits come before the ordinary ones. Limits is filled by position, so swapping the
    // pairs would still compile.
    if (const auto* const number = variable.As<CwSetVarData::Number> ())
        return CmCompoDataVEditInt::New (
            form_, number->allowNegative,
            CmVEdit_Int::Limits {number->hardMin, number->hardMax, number->min, number->max}, &variable);
    const auto* const text = variable.As<CwSetVarData::Text> ();
    if (patternOf (variable) != Pattern::None || variable.As<CwSetVarData::Link> () || (text && text->check))
        return CmCompoDataVEditPat::New (form_, &variable);
    return CmCompoDataEdit::New (form_, &variable);
}

// What may be typed. False, after a message, where the definition has an expression that cannot be read.
bool CmCompoDataBuild::SetRules (CmCompoDataConn& box, const CwSetVarVar& variable)
{
    // The length applies to every sort of box, so it is set before those without patterns leave.
    box.EditLimitText (longestText (variable));
    auto* const edit = dynamic_cast<CmCompoDataVEditPat*> (&box);
    if (!edit)
        return true;
    if (const auto* const link = variable.As<CwSetVarData::Link> ())
        return edit->SetPatterns (link->editPattern, link->finalPattern);
    // The check is read without a test. For a text whose kind has no fixed pattern, MakeTextBox
    // picks the pattern box only if there is a check; whoever loosens that condition needs a test
    // here.
    if (const auto* const text = variable.As<CwSetVarData::Text> ())
        return edit->SetPatterns (
            text->check->editPattern, text->check->finalPattern,
            {text->check->acceptedCharacters, text->check->excludedCharacters, text->check->characterMessage},
            text->check->isEcma ? CuRegex::Ecma : CuRegex::Atl);
    // What is left are the kinds for which patternOf has an answer. No expression from the
    // definition is involved, so this way cannot fail.
    edit->SetPatternType (patternOf (variable));
    return true;
}

// The box and its buttons share the item's rectangle: the width of the buttons is taken off first,
// the box is created in what remains, and then the buttons are lined up to its right. The box must
// be part of the field and created before SetRules and the buttons, which refer to both.
bool CmCompoDataBuild::Edit (const CwSetVarItemView& item)
{
    CwSetVarVar& variable = *item.variable;
    const auto* const text = variable.As<CwSetVarData::Text> ();
    const auto* const path = variable.As<Path> ();
    const bool browses = path && path->type != Path::Type::Any, picksColor = text && text->hasColorPicker;
    // A text with both a color picker and a search gets only the picker.
    const bool finds = text && text->hasFind && !picksColor;
    const bool insertsVariables = path && path->insert != Path::Insert::No;

    const int side = item.place.height ();
    QRect place = item.place;
    // Each button is a square as high as the item, plus a gap; the flags count as 0 or 1, and a
    // search needs two. With a gap of 4, an item of 300 by 24 with variables and browsing loses 2
    // * 28 and leaves 244 for the box. A new button must be counted here too, or the row runs out
    // of the item.
    place.setWidth (place.width () - (browses + picksColor + 2 * finds + insertsVariables) * (side + SmallGap ()));

    const CmCompoData::ControlState state = InitialState (variable);
    CmCompoDataConn& box = MakeTextBox (variable);
    CmCompoDataField& field = AddField (item, {&box});
    Create (box, item, readOnlyStyle (variable, text && text->isReadOnly), place);
    if (!SetRules (box, variable))
        return false;

    // Each call moves place itself, so buttons appear in the order of the calls. After a box at x
    // 10 with width 244 and a gap of 4, the first 24-pixel square starts at 258 and the second at
    // 286, ending at 310 like the item.
    const auto next = [&]
    {
        place = {place.x () + place.width () + SmallGap (), place.y (), side, side};
        return place;
    };
    const auto add = [&] (int icon, const CuText& tip, Type type, unsigned style = CmStyle::TabStop) {
        AddButton (variable, next (), icon, CuPickText (tip), {.type = type, .field = &field, .target = &box}, style);
    };
    if (insertsVariables)
    {
        // This is a control of its own and not made by AddButton, so it has to be added as a
        // companion and take its number from nextId_ here.
        CmCompoDataMenuButton& menu =
            CmCompoDataMenuButton::New (form_, field, CmCompoDataMenuButton::Menu::Variables, "", &variable);
        AddCompanion (variable, menu);
        menu.Create ({}, CmStyle::TabStop, next (), parent_, nextId_++);
        menu.SetToolTip (CuPickText ({"Variablen-Ersatz", "Variables"}));
        menu.SetMenuButtonIcon (platform::iconOf (variablesIcon));
    }
    if (browses)
        add (browseIcon (path->type), browseTip, Type::Browse);
    if (picksColor)
        add (colorIcon, {"Farbe auswählen", "Pick color"}, Type::Color);
    if (finds)
    {
        if (auto* const edit = dynamic_cast<CmCompoDataEdit*> (&box))
            edit->SetQuickSearch (true);
        field.hasFindButtons = true;
        // Style 0 leaves out the tab stop, so the Tab key passes both search buttons.
        add (upIcon, {"Aufwärts suchen (Alt+Pfeil oben)", "Search upward"}, Type::FindUp, 0); // keys do the same
        add (downIcon, {"Abwärts suchen (Alt+Pfeil unten)", "Search downward"}, Type::FindDown, 0);
    }
    // By now place is the square of the last button, or the box itself if there are none.
    return Finish (field, item, state, place);
}

bool CmCompoDataBuild::MultiText (const CwSetVarItemView& item)
{
    CwSetVarVar& variable = *item.variable;
    const auto& text = *variable.As<CwSetVarData::MultiText> ();
    const CmCompoData::ControlState state = InitialState (variable);
    CmCompoDataEdit& box = CmCompoDataEdit::New (form_, &variable);
    CmCompoDataField& field = AddField (item, {&box});
    Create (box, item,
            CmStyle::Multiline | readOnlyStyle (variable, text.isReadOnly) |
                (text.wrapsWords ? CmStyle::WordWrap : 0u),
            item.place);
    return Finish (field, item, state, item.place);
}

// A second box asks for the same again. What is in them already is never shown.
bool CmCompoDataBuild::Password (const CwSetVarItemView& item)
{
    CwSetVarVar& variable = *item.variable;
    const auto& password = *variable.As<CwSetVarData::Password> ();
    const CmCompoData::ControlState state = InitialState (variable);
    const std::string* const value = std::get_if<std::string> (&state.raw);
    // A value that is not a string counts as empty. The button to show the password exists only if
    // nothing is stored, so it can uncover only what is typed now.
    const bool isEmpty = !value || value->empty (), canShow = password.canShow && isEmpty;

    QRect place = item.place;
    // Two rows with a gap between them: a height of 52 with a gap of 4 gives 24 each. The side of
    // the button is taken after this, so that it fits one row.
    if (password.hasConfirmation)
        place.setHeight ((place.height () - SmallGap ()) / 2);
    const int side = place.height ();
    if (canShow)
        place.setWidth (place.width () - side - SmallGap ());

    std::vector<CmCompoDataConn*> boxes;
    for (int i = 0; i < (password.hasConfirmation ? 2 : 1); ++i)
        boxes.push_back (&CmCompoDataEdit::New (form_, &variable));
    CmCompoDataField& field = AddField (item, boxes);
    // A copy of place walks down the rows, as place is still needed for the button beside the
    // first one.
    for (QRect row = place; CmCompoDataConn* const box : boxes)
    {
        Create (*box, item, CmStyle::TabStop | CmStyle::Password, row);
        box->EditLimitText (password.max);
        row.translate (0, side + SmallGap ());
    }
    // Without a confirmation the last box is also the first, and must not be labelled as the
    // repetition.
    if (auto* const again = dynamic_cast<QLineEdit*> (boxes.back ()->Window ()); again && boxes.size () > 1)
    {
        const std::string_view hint = CuPickText ({"Wiederholung", "Repeat"});
        again->setPlaceholderText (platform::toQt (hint));
        boxes.back ()->SetPartName (hint);
    }
    if (canShow)
    {
        AddButton (variable, {place.x () + place.width () + SmallGap (), place.y (), side, side}, passwordIcon,
                   CuPickText ({"Passwort anzeigen/verbergen", "Display/hide password"}),
                   {.type = Type::ShowPassword,
                    .field = &field,
                    .target = boxes.front (),
                    .second = boxes.size () > 1 ? boxes[1] : nullptr})
            .SetButtonFlag (true);
        // Gives back the width taken for the button, so that Finish gets the full width of the
        // row.
        place.setWidth (place.width () + SmallGap () + side);
    }
    Finish (field, item, state, place);
    // Both boxes get the same value, so they agree until one is changed. The pointer leads into
    // state, which therefore has to live until here.
    for (CmCompoDataConn* const box : boxes)
        if (!isEmpty)
            box->SetHiddenValue (*value);
    return true;
}

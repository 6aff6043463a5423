// A text of one line. Patterns can say what it looks like, and buttons beside it look for it or choose a colour.
#include "forms/definition/CwSetVarCheck.h"
#include "forms/definition/CwSetVarHint.h"
#include "forms/definition/CwSetVarKeys.h"
#include "forms/fields/CmCompoDataKinds.h"
#include "forms/form/CmCompoDataBuild.h"
#include "forms/form/CmCompoDataControls.h"

#include <QColorDialog>
#include <QKeyEvent>

#include <array>

namespace
{
// Offers one line of text, checked against patterns if the definition asks for it, with buttons
// for a search or a colour dialog. A colour picker brings its own check for six hexadecimal
// digits, takes the place of the Validate keys and rules out the search buttons. build chooses one
// of three edit controls from these settings. While the user types, the pattern control works with
// the patterns; read then asks it whether the text is complete and notes a complaint, which check
// returns before it looks at the text itself.
constexpr int colorIcon = 2366, upIcon = 2335, downIcon = 2332;

struct Text
{
    // Regular expressions: what the text may look like on the way, and in the end.
    struct Check
    {
        std::string editPattern, finalPattern, invalidMessage;
        std::string acceptedCharacters, excludedCharacters, characterMessage;
        // Otherwise the patterns are in the syntax of ATL.
        bool isEcma = false;
    };

    // Never negative; define raises smaller numbers to 0.
    int max = 0;
    bool hasFind = false, hasColorPicker = false;
    // Empty means that a control without patterns is built.
    std::optional<Check> check;
};

// ---- Its definition

Text::Check colorCheck ()
{
    // The first pattern accepts any beginning of a colour, the second only six digits: "FF8" may
    // stand while typing but is not complete. In ATL syntax \h is a hexadecimal digit; ECMAScript
    // does not know it, so isEcma has to stay false here.
    return {.editPattern = R"(\h?\h?\h?\h?\h?\h?)",
            .finalPattern = R"(\h\h\h\h\h\h)",
            .invalidMessage = std::string (CuPickText (
                {"Bitte geben Sie eine sechsstellige Hexzahl ein.", "Please enter a six-digit hexadecimal number."})),
            .acceptedCharacters = "1234567890abcdefABCDEF",
            .characterMessage =
                std::string (CuPickText ({"Bitte geben Sie hier nur Hexzeichen ein (0-9, A-F)",
                                          "Please enter only hexadecimal characters here (0-9, A-F)"}))};
}

// Gives nothing where no Validate key asks for a check. The two patterns and the message belong
// together: the definition has to name the three or none of them.
std::optional<Text::Check> readCheck (CwSetVarKeys& keys)
{
    Text::Check check {.editPattern = keys.Shown ("ValidateEditPattern"),
                       .finalPattern = keys.Shown ("ValidateFinalPattern"),
                       .invalidMessage = keys.Shown ("ValidateInvalidMsg"),
                       .acceptedCharacters = keys.Shown ("ValidateAcceptChars"),
                       .excludedCharacters = keys.Shown ("ValidateExcludeChars"),
                       .characterMessage = keys.Shown ("ValidateCharMsg")};
    const std::array<const std::string*, 3> patterns {&check.editPattern, &check.finalPattern, &check.invalidMessage};
    const auto given = std::ranges::count_if (patterns, [] (const std::string* text) { return !text->empty (); });
    if (given == 0)
    {
        if (check.acceptedCharacters.empty () && check.excludedCharacters.empty ())
            return {};
        // With character lists alone, patterns that match any text fill the gap, so that the
        // pattern control can still be used to filter characters.
        check.editPattern = check.finalPattern = ".*";
        check.invalidMessage = ".";
    }
    else if (given < 3)
    {
        // The names are reported from last to first and the sentence that introduces them at the
        // end. Read from the newest message to the oldest, this gives the sentence and then the
        // keys in their natural order.
        for (const char* const key : {"ValidateInvalidMsg", "ValidateFinalPattern", "ValidateEditPattern"})
            keys.Fail (0, "  [*]", key);
        keys.Fail (10840,
                   {"Die folgenden Einträge der Variable \"[*]\" müssen immer gemeinsam angegeben werden:",
                    "The following entries of variable \"[*]\" all have to be specified without exception:"},
                   keys.Variable ());
    }
    // The number is the position in the list: 0 for MfcAtl, 1 for Ecma.
    check.isEcma = keys.OneOf<int> ("ValidatePatternType", "MfcAtl|Ecma") == 1;
    return check;
}

std::any define (CwSetVarKeys& keys, CwSetVarVar& variable)
{
    variable.isReadOnly = keys.IsOn ("ReadOnly");
    Text data {.max = std::max (keys.Integer ("Max"), 0),
               .hasFind = keys.IsOn ("FindText"),
               .hasColorPicker = keys.IsOn ("ColorPicker")};
    // With a colour picker the Validate keys are not even read, so faults in them go unreported.
    data.check = data.hasColorPicker ? colorCheck () : readCheck (keys);
    return data;
}

void hint (CwSetVarHint& hint, const CwSetVarVar& variable)
{
    if (variable.As<Text> ()->hasColorPicker)
        hint.Add ({"Der Farbcode wird als sechsstelliger Hexcode der Form RRGGBB angegeben. Einige Beispiele:\n"
                   "Rot = FF0000\nGrün = 00FF00\nBlau = 0000FF\nGelb = FFFF00\nCyan = 00FFFF\nMagenta = FF00FF\n"
                   "Weiß = FFFFFF\nGrau = 808080\nSchwarz = 000000",
                   "The color code is specified as a six-digit hex code in the format RRGGBB. Some examples:\n"
                   "Red = FF0000\nGreen = 00FF00\nBlue = 0000FF\nYellow = FFFF00\nCyan = 00FFFF\nMagenta = FF00FF\n"
                   "White = FFFFFF\nGray = 808080\nBlack = 000000"});
}

std::string check (const CwSetVarVar& variable, const CwSetVarInput& input)
{
    // A complaint from read goes first, so the user sees the message of the definition and not a
    // second one about the same text.
    return input.complaint.empty () ? CwSetVarCheck::checkText (variable, input.Text (), variable.As<Text> ()->max)
                                    : input.complaint;
}

// ---- Its controls

// Alt with an arrow searches for the text.
class CmCompoDataSearchEdit : public CmCompoDataEdit
{
public:
    using CmCompoDataEdit::CmCompoDataEdit;

    bool KeyBefore (const QKeyEvent& key) override
    {
        const bool isUp = key.key () == Qt::Key_Up, isDown = key.key () == Qt::Key_Down;
        // Alt has to be the sole modifier; with Shift or Ctrl added the key goes to the base
        // class, like other keys.
        if (key.modifiers () != Qt::AltModifier || (!isUp && !isDown))
            return CmCompoDataEdit::KeyBefore (key);
        if (Field ())
            owner_.CallDataOnFindText (*Field (), isDown ? CmCompoDataFind::Down : CmCompoDataFind::Up);
        // The key counts as handled even without a field to search for, so the arrow does nothing
        // else in the edit.
        return true;
    }
};

// Six digits: red, green and blue.
void pickColor (QWidget* owner, CmCompoDataConn& target)
{
    const std::string text = target.GetWndText ();
    // Anything but exactly six hexadecimal digits, an empty text included, lets the dialog start
    // with a medium grey.
    const bool isColor = text.size () == 6 && text.find_first_not_of ("0123456789abcdefABCDEF") == std::string::npos;
    const QColor start =
        isColor ? QColor (QLatin1Char ('#') + QString::fromStdString (text)) : QColor (128, 128, 128);
    const QColor color = QColorDialog::getColor (start, owner, {}, QColorDialog::DontUseNativeDialog);
    // A cancelled dialog returns an invalid colour, and the text stays. Otherwise name gives a
    // form such as "#ff0000", of which the part behind the # is kept; the small letters pass the
    // check too.
    if (color.isValid ())
        target.SetWndText (color.name ().mid (1).toStdString ());
}

bool build (CmCompoDataBuild& make, const CwSetVarItemView& item)
{
    CmCompoData& form = make.Form ();
    const Text& text = *item.variable->As<Text> ();
    const bool finds = text.hasFind && !text.hasColorPicker;
    // A check decides first: it needs the pattern control, even if FindText is on as well.
    CmCompoDataVEditPat* const checked = text.check ? &CmCompoDataVEditPat::New (form, item.variable) : nullptr;
    // The cast gives the branches a common type, so that the result is a reference to the control
    // itself.
    CmCompoDataConn& box = checked ? static_cast<CmCompoDataConn&> (*checked)
                           : finds ? form.Own (std::make_unique<CmCompoDataSearchEdit> (form, item.variable))
                                   : CmCompoDataEdit::New (form, item.variable);
    // The last argument is the number of buttons to leave room for: one for a colour, two for a
    // search. It is never three, as finds is false with a colour picker, and it has to match the
    // buttons added below.
    CmCompoDataBuild::Line line = make.StartLine (item, box, text.max, text.hasColorPicker + 2 * finds);
    // A pattern that cannot be used ends the build.
    if (checked && !checked->SetPatterns (
                       text.check->editPattern, text.check->finalPattern,
                       {text.check->acceptedCharacters, text.check->excludedCharacters, text.check->characterMessage},
                       text.check->isEcma ? CuRegex::Ecma : CuRegex::Atl))
        return false;
    // The buttons act long after this function has returned. They hold references to the form and
    // the control, not to local objects, so they work as long as those two exist.
    if (text.hasColorPicker)
        make.AddButton (line, colorIcon, {"Farbe auswählen", "Pick color"},
                        [&form, &box] { pickColor (form.ParentWindow (), box); });
    if (finds)
    {
        CmCompoDataField& field = line.field;
        field.hasFindButtons = true;
        const auto add = [&] (int icon, const CuText& tip, int mode)
        {
            // mode is copied, because it is a parameter that is gone when the button is pressed.
            make.AddButton (
                line, icon, tip, [&form, &field, mode] { form.CallDataOnFindText (field, mode); },
                0); // keys do it too
        };
        add (upIcon, {"Aufwärts suchen (Alt+Pfeil oben)", "Search upward"}, CmCompoDataFind::Up);
        add (downIcon, {"Abwärts suchen (Alt+Pfeil unten)", "Search downward"}, CmCompoDataFind::Down);
    }
    return make.Finish (line);
}

void read (const CmCompoDataField& field, CwSetVarInput& input)
{
    const std::string text = field.Main ()->GetWndText ();
    const auto& data = *field.variable->As<Text> ();
    // Null for an edit without patterns and where there is no window; then there is nothing to ask
    // and no complaint.
    const auto* const edit = dynamic_cast<const CmVEdit_Pat*> (field.Main ()->Window ());
    // An empty text is not held against the final pattern, so an optional field may stay empty.
    if (data.check && edit && !text.empty () && !edit->IsComplete (text))
        input.complaint = data.check->invalidMessage;
    // Set even with a complaint, so the text as entered is still available to the caller.
    input.value = text;
}
}

const CwSetVarKind CmCompoDataKinds::Text {
    .define = define, .hint = hint, .check = check, .build = build, .read = read, .isText = true};

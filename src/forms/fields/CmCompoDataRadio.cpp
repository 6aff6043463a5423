// Radio buttons, one for each value.
#include "base/CuListText.h"
#include "forms/definition/CwSetVarCheck.h"
#include "forms/definition/CwSetVarHint.h"
#include "forms/definition/CwSetVarKeys.h"
#include "forms/fields/CmCompoDataChoice.h"
#include "forms/fields/CmCompoDataKinds.h"
#include "forms/form/CmCompoDataBuild.h"
#include "forms/form/CmCompoDataButton.h"
#include "platform/ui/fonts.h"

#include <algorithm>

namespace
{
using Choice = CmCompoDataChoice;

// Gathers the definition into a Choice and returns it inside std::any. The functions below get it
// back with As<Choice> () and use the pointer unchecked, so the stored type must remain Choice.
std::any define (CwSetVarKeys& keys, CwSetVarVar&)
{
    Choice data (keys);
    data.hasAutoAction = keys.IsOn ("AutoAction");
    data.ReadRequiredEntries (keys);
    return data;
}

void hint (CwSetVarHint& hint, const CwSetVarVar& variable)
{
    // build () passes the same flag to the buttons, so the hint appears exactly where they were
    // made with it.
    if (variable.As<Choice> ()->hasAutoAction)
        hint.Add ({"Ein Doppelklick auf eine der Optionen schließt die Eingabe ab.",
                   "A double click on one of the options completes the input."});
}

// ---- Its value

std::string check (const CwSetVarVar& variable, const CwSetVarInput& input)
{
    // read () gives -1 when no button is checked, while 0 is the first option, so the test is for
    // negative numbers.
    return std::get<int> (input.value) >= 0
               ? std::string ()
               : CwSetVarCheck::missing (
                     variable, {"Bitte wählen Sie eine der Optionen aus.", "Please select one of the options."});
}

// ---- Its place

int width (CwSetVarVar& variable, const CwSetVarLayoutMetrics& metrics, const CuTxt::Measure& textWidth)
{
    return variable.As<Choice> ()->Width (metrics, textWidth) + CwSetVarLayoutMetrics::boxWithGap;
}

int height (const CwSetVarVar& variable, const CwSetVarHeights& heights)
{
    // One row per value, none lower than 18: with heights of 15 and 16 and four values this gives
    // 4 * 18 = 72.
    return std::max ({heights.text, heights.list, 18}) * static_cast<int> (variable.As<Choice> ()->values.size ());
}

int firstLine (const CwSetVarVar&, const CwSetVarHeights& heights)
{
    return std::max (heights.text, heights.list);
}

const std::vector<std::string>& options (const CwSetVarVar& variable)
{
    // Handed out by reference, so it is valid only as long as the variable keeps its Choice.
    return variable.As<Choice> ()->display;
}

// ---- Its controls

bool build (CmCompoDataBuild& make, const CwSetVarItemView& item)
{
    const Choice& choice = *item.variable->As<Choice> ();
    const CmCompoData::ControlState state = make.InitialState (*item.variable);
    std::vector<CmCompoDataConn*> buttons;
    for (std::size_t i = 0; i < choice.display.size (); ++i)
        buttons.push_back (&CmCompoDataButton::New (make.Form (), item.variable, choice.hasAutoAction));
    // The buttons must be in the order of the options, because read () and write () take a
    // button's place in field.controls as the index of its option.
    CmCompoDataField& field = make.AddField (item, buttons);

    // Buttons with texts of several lines are higher.
    const std::vector<std::string> texts = CuSplitEscaped (item.text, '|', '\\');
    // The height of one text line, by which a row grows for each line break in its text.
    const int line = platform::TextMeasure (make.Form ().FontFor (nullptr)).lineHeight ();
    const auto moreLines = [line] (std::string_view text)
    { return static_cast<int> (std::ranges::count (text, '\n')) * line; };
    // The extra lines are taken off first and the rest is shared evenly. With a place 80 high,
    // three buttons, one line break and lines of 20, this is (80 - 20) / 3 = 20, and the rows
    // become 20, 20 and 40. The std::max avoids a division by zero when there are no options.
    const int height = (item.place.height () - moreLines (item.text)) / std::max<int> (std::ssize (buttons), 1);
    QRect row = item.place;
    for (std::size_t i = 0; i < buttons.size (); ++i)
    {
        // texts is indexed without a check, so item.text must split into at least as many pieces
        // as there are options.
        row.setHeight (height + moreLines (texts[i]));
        make.Create (*buttons[i], item, i == 0 ? CmStyle::FirstRadio : CmStyle::Radio, row, texts[i]);
        buttons[i]->SetPartName (choice.display[i]);
        row.translate (0, row.height ());
    }
    // The last argument is the rectangle of a single one-line row at the top, not the whole place.
    return make.Finish (field, item, state, {item.place.topLeft (), QSize (item.place.width (), height)});
}

void read (const CmCompoDataField& field, CwSetVarInput& input)
{
    const auto checked = std::ranges::find_if (field.controls, &CmCompoDataConn::GetCheck);
    // The position of the first checked button is the value; -1 stands for no choice and is what
    // check () rejects.
    input.value = checked == field.controls.end () ? -1 : static_cast<int> (checked - field.controls.begin ());
}

// The Tab key leads to the chosen option, else to the first.
void write (CmCompoDataField& field, const CwSetVarRaw& state)
{
    const int chosen = std::get<int> (state);
    for (int place = 0; CmCompoDataConn* const button : field.controls)
    {
        button->SetCheck (place == chosen);
        // A button without a window still gets its check mark but has no focus policy to set. With
        // chosen = -1 the std::max picks place 0, so one button stays reachable by Tab.
        if (QWidget* const window = button->Window ())
            window->setFocusPolicy (place == std::max (chosen, 0) ? Qt::StrongFocus : Qt::ClickFocus);
        ++place;
    }
}

void clear (CmCompoDataField& field)
{
    // No place equals -1, so this unchecks all buttons.
    write (field, -1);
}
}

// The designators have to follow the order in which CwSetVarKind declares its members, as C++
// demands.
const CwSetVarKind CmCompoDataKinds::Radio {.define = define,
                                            .hint = hint,
                                            .check = check,
                                            .valueOf = Choice::ValueOfOne,
                                            .stateOf = Choice::StateOfOne,
                                            .width = width,
                                            .height = height,
                                            .firstLine = firstLine,
                                            .options = options,
                                            .build = build,
                                            .read = read,
                                            .write = write,
                                            .clear = clear};

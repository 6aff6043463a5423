// A box that is checked or not, each with a value of its own.
#include "base/CuStr.h"
#include "forms/definition/CwSetVarKeys.h"
#include "forms/fields/CmCompoDataKinds.h"
#include "forms/form/CmCompoDataBuild.h"
#include "forms/form/CmCompoDataButton.h"

namespace
{
// The two texts that a box can stand for. define replaces the defaults where the definition asks
// for it, and stateOf and valueOf then translate between text and check mark.
struct Bool
{
    std::string on = "Y", off = "N";
};

// "Use a proxy: " stands beside a box that needs no colon.
std::string boxTitle (std::string_view title)
{
    // Blanks have to go first, or the loop would find a blank at the end instead of the colon. A
    // run of colons goes as a whole: "Proxy:: " becomes "Proxy".
    title = CuTrimRight (title);
    while (title.ends_with (':'))
        title.remove_suffix (1);
    return std::string (title);
}

std::any define (CwSetVarKeys& keys, CwSetVarVar& variable)
{
    variable.title = boxTitle (variable.title);
    const bool onIsEmpty = keys.IsOn ("TrueEmpty"), offIsEmpty = keys.IsOn ("FalseEmpty");
    const std::string on = keys.Text ("True"), off = keys.Text ("False");
    const auto collide = [&keys] (int id, std::string_view first, std::string_view second)
    {
        keys.Fail (id,
                   {"Die Variable \"[*]\" enthält sowohl den Eintrag \"[*]\" als auch den Eintrag \"[*]\".",
                    "The variable \"[*]\" contains both the entries \"[*]\" and \"[*]\"."},
                   keys.Variable (), second, first);
    };
    // The branches exclude each other, so one conflict at most is reported, and a text that
    // contradicts its own flag comes before the two flags together.
    if (onIsEmpty && !on.empty ())
        collide (10815, "True", "TrueEmpty");
    else if (offIsEmpty && !off.empty ())
        collide (10816, "False", "FalseEmpty");
    else if (onIsEmpty && offIsEmpty)
        collide (10819, "TrueEmpty", "FalseEmpty");

    Bool data;
    // An empty text alone keeps the default; the flag is what makes emptiness count. With "True"
    // set to 1 and nothing else the pair is "1" and "N", with "FalseEmpty" alone it is "Y" and "".
    if (onIsEmpty || !on.empty ())
        data.on = on;
    if (offIsEmpty || !off.empty ())
        data.off = off;
    return data;
}

std::optional<std::string> valueOf (const CwSetVarVar& variable, const CwSetVarInput& input)
{
    const auto& data = *variable.As<Bool> ();
    return std::get<int> (input.value) ? data.on : data.off;
}

CwSetVarRaw stateOf (const CwSetVarVar& variable, const std::string* value)
{
    // No value, or one that is not the text for checked, gives an unchecked box. With "Y" and "N",
    // a stored "maybe" becomes 0, and valueOf then answers "N".
    return value && CuStrIEqual (*value, variable.As<Bool> ()->on) ? 1 : 0;
}

int width (CwSetVarVar& variable, const CwSetVarLayoutMetrics&, const CuTxt::Measure&)
{
    return variable.measured.title + CwSetVarLayoutMetrics::boxWithGap;
}

int height (const CwSetVarVar&, const CwSetVarHeights& heights)
{
    return std::max ({heights.text, heights.field, 17});
}

bool build (CmCompoDataBuild& make, const CwSetVarItemView& item)
{
    const CmCompoData::ControlState state = make.InitialState (*item.variable);
    CmCompoDataButton& box = CmCompoDataButton::New (make.Form (), item.variable);
    CmCompoDataField& field = make.AddField (item, {&box});
    make.Create (box, item, CmStyle::CheckBox | CmStyle::TabStop, item.place, item.text);
    return make.Finish (field, item, state, item.place);
}

void read (const CmCompoDataField& field, CwSetVarInput& input)
{
    // Stored as an int because valueOf takes the int alternative out; with another one std::get
    // would throw.
    input.value = int (field.Main ()->GetCheck ());
}

void write (CmCompoDataField& field, const CwSetVarRaw& state)
{
    field.Main ()->SetCheck (std::get<int> (state) != 0);
}

void clear (CmCompoDataField& field)
{
    field.Main ()->SetCheck (false);
}
}

// Both states of the box yield a text in valueOf, so there is no unanswered state that a required
// field could complain about.
const CwSetVarKind CmCompoDataKinds::Bool {.define = define,
                                           .canBeRequired = false,
                                           .valueOf = valueOf,
                                           .stateOf = stateOf,
                                           .width = width,
                                           .height = height,
                                           .firstLine = CwSetVarFirstLine,
                                           .hasOwnTitle = true,
                                           .build = build,
                                           .read = read,
                                           .write = write,
                                           .clear = clear};

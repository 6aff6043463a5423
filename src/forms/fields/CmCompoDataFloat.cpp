// A number with decimal places: as many as the definition says, or any and an exponent too.
#include "base/CuInteger.h"
#include "forms/definition/CwSetVarCheck.h"
#include "forms/definition/CwSetVarHint.h"
#include "forms/definition/CwSetVarKeys.h"
#include "forms/fields/CmCompoDataKinds.h"
#include "forms/form/CmCompoDataBuild.h"
#include "forms/form/CmCompoDataControls.h"
#include "script/value/CwSValueText.h"

using namespace CwSetVarCheck;

namespace
{
struct Float
{
    struct Limit
    {
        double value = 0;
        std::string text; // as the definition has it: a computed one would say 0.69999999999999996 for 0.7
    };

    int decimalPlaces = 0; // 0: any number of them, exponents too
    std::optional<Limit> min, max;
};

// ---- Its definition

std::optional<Float::Limit> readFloatLimit (CwSetVarKeys& keys, std::string_view key)
{
    const std::string text = keys.Text (key);
    if (text.empty ())
        return {};
    if (const auto value = ParseFloatValue (text))
        return Float::Limit {*value, text};
    keys.Invalid (key);
    return {};
}

std::any define (CwSetVarKeys& keys, CwSetVarVar&)
{
    Float data {.decimalPlaces = keys.Integer ("DecimalPlaces")};
    if (const std::string text = keys.Text ("DecimalPlaces");
        !text.empty () && (data.decimalPlaces <= 0 || !CuIsInteger (text)))
        keys.Invalid ("DecimalPlaces");
    data.min = readFloatLimit (keys, "Min");
    data.max = readFloatLimit (keys, "Max");
    return data;
}

void hint (CwSetVarHint& hint, const CwSetVarVar& variable)
{
    if (variable.As<Float> ()->decimalPlaces == 0)
        hint.Add (
            {"Die Fließpunktzahl wird im normalen (3.1415) oder wissenschaftlichen (1.7e-8) Format erwartet, wobei "
             "der Punkt die Nachkommastellen einleitet.",
             "Floating point number must be specified in normal (3.1415) or scientific (1.7e-8) notation. Decimal "
             "places are introduced by a dot (.)."});
    else
        hint.Add (
            {"Die Fließpunktzahl wird im normalen (3.1415) Format erwartet, wobei der Punkt die Nachkommastellen "
             "einleitet.",
             "Floating point number must be specified in normal (3.1415) notation. Decimal places are introduced by "
             "a dot (.)."});
    hint.AddColors ();
}

// ---- Its value

std::string check (const CwSetVarVar& variable, const CwSetVarInput& input)
{
    const auto& data = *variable.As<Float> ();
    const CuText enterNumber {"Bitte geben Sie eine Zahl ein.", "Please enter a numeric value."};
    const std::string& text = input.Text ();
    if (text.empty ())
        return missing (variable, enterNumber);
    const auto value = ParseFloatValue (text);
    if (!value && data.decimalPlaces == 0)
        return unreadable (enterNumber);
    if (value && data.min && *value < data.min->value)
        return say ({"Bitte geben Sie keinen Wert kleiner als [*] ein.", "The value must not be less than [*]."},
                    data.min->text);
    if (value && data.max && *value > data.max->value)
        return say ({"Bitte geben Sie keinen Wert größer als [*] ein.", "The value must not be more then [*]."},
                    data.max->text);
    const std::size_t point = text.find ('.');
    if (data.decimalPlaces > 0 && point != std::string::npos)
    {
        const std::string_view places = std::string_view (text).substr (point + 1);
        if (places.find_first_not_of ("0123456789") != std::string_view::npos)
        {
            takeReport ();
            return say ({"Bitte geben Sie eine einfache Fließpunktzahl (wie z.B. 123.45) ein.",
                         "Please enter a simple floating point value, e.g. 123.45."});
        }
        if (places.size () > static_cast<std::size_t> (data.decimalPlaces))
            return say ({"Bitte geben Sie nicht mehr als [*] Nachkommastellen ein.",
                         "Please do not enter more then [*] decimal places."},
                        data.decimalPlaces);
    }
    return value ? std::string () : unreadable (enterNumber);
}

// ---- Its control

bool build (CmCompoDataBuild& make, const CwSetVarItemView& item)
{
    using Type = CmVEdit_Pat::Type;
    const bool isPlain = item.variable->As<Float> ()->decimalPlaces > 0;
    return make.MakeLine (
        item, CmCompoDataVEditPat::New (make.Form (), item.variable, isPlain ? Type::PlainFloat : Type::Float));
}

void read (const CmCompoDataField& field, CwSetVarInput& input)
{
    std::string text = field.Main ()->GetWndText ();
    std::ranges::replace (text, ',', '.');
    input.value = std::move (text);
}
}

const CwSetVarKind CmCompoDataKinds::Float {
    .define = define, .hint = hint, .check = check, .build = build, .read = read, .isText = true};

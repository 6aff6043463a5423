// A whole number. Its limits are hard ones, which nobody can pass while typing, and those that the value must keep or,
// where they are soft, only should.
#include "base/CuInteger.h"
#include "forms/definition/CwSetVarCheck.h"
#include "forms/definition/CwSetVarHint.h"
#include "forms/definition/CwSetVarKeys.h"
#include "forms/fields/CmCompoDataKinds.h"
#include "forms/form/CmCompoDataBuild.h"
#include "forms/form/CmCompoDataCtl.h"
#include "ui/fields/CmVEdit_Int.h"

using namespace CwSetVarCheck;

namespace
{
struct Number
{
    std::optional<std::int64_t> min, max, hardMin, hardMax;
    bool allowNegative = false, isSoft = false; // soft limits only colour the field
};

// ---- Its definition

std::optional<std::int64_t> readInteger (CwSetVarKeys& keys, std::string_view key)
{
    const std::string text = keys.Text (key);
    if (text.empty ())
        return {};
    bool failed = false;
    const std::int64_t value = CuParseInt64 (text, failed);
    if (failed)
        keys.Invalid (key);
    return value;
}

std::any define (CwSetVarKeys& keys, CwSetVarVar&)
{
    return Number {.min = readInteger (keys, "Min"),
                   .max = readInteger (keys, "Max"),
                   .hardMin = readInteger (keys, "HardMin"),
                   .hardMax = readInteger (keys, "HardMax"),
                   .allowNegative = keys.IsOn ("AllowNegative"),
                   .isSoft = keys.IsOn ("SoftCap")};
}

void hint (CwSetVarHint& hint, const CwSetVarVar& variable)
{
    const auto& data = *variable.As<Number> ();
    hint.AddRange (data.min, data.max);
    if (data.isSoft)
        hint.Continue ({" (empfohlen)", " (recommended)"});
    if (data.allowNegative)
        hint.AddColors ();
}

// ---- Its value

std::string checkLimits (std::optional<std::int64_t> min, std::optional<std::int64_t> max, const std::string& text)
{
    const std::int64_t value = CuStrToSInt64 (text);
    const bool isBelow = min && value < *min, isAbove = max && value > *max;
    if (!isBelow && !isAbove)
        return {};
    if (min && max)
        return say ({"Bitte geben Sie einen Wert zwischen [*] und [*] ein; [*] ist kein zulässiger Wert.",
                     "Please enter a value from [*] to [*]; [*] is not e legal value."},
                    *min, *max, text);
    return isBelow ? say ({"Der eingegebene Wert darf nicht kleiner als [*] sein; [*] ist kein zulässiger Wert.",
                           "[2] is not a valid value. Please enter a value not less than [1]."},
                          *min, text)
                   : say ({"Der eingegebene Wert darf nicht größer als [*] sein; [*] ist kein zulässiger Wert.",
                           "[2] is not a valid value. Please enter a value not more than [1]."},
                          *max, text);
}

std::string check (const CwSetVarVar& variable, const CwSetVarInput& input)
{
    const auto& data = *variable.As<Number> ();
    const std::string& text = input.Text ();
    if (text.empty ())
        return missing (variable, {"Bitte geben Sie eine Zahl ein.", "Please enter a number."});
    constexpr std::string_view digits = "0123456789";
    const bool hasSign = text.starts_with ('-') || text.starts_with ('+');
    if (text.starts_with ('-') && !data.allowNegative)
        return say ({"Sie können in diesem Feld keine negativen Zahlen eingeben.",
                     "You may not enter negative values in this field."});
    if (hasSign && (text.size () == 1 || digits.find (text[1]) == std::string_view::npos))
        return say ({"Bitte geben Sie eine Zahl hinter dem Vorzeichen ein.",
                     "Please enter a number behind the leading sign."});
    if (const std::size_t wrong = text.find_first_not_of (digits, hasSign); wrong != std::string::npos)
        return say ({"Bitte geben Sie ausschließlich Ziffern ein; \"[*]\" ist kein zulässiges Zeichen.",
                     "\"[*]\" is not a legal value within a numeric input field."},
                    text[wrong]);
    const std::string complaint = data.isSoft ? std::string () : checkLimits (data.min, data.max, text);
    // The control has to let 1 pass, from which 15 may come, also where the hard limit is 10. But a value that the form
    // came with, or that a handler has set, may lie beyond it.
    return complaint.empty () && input.isTyped ? checkLimits (data.hardMin, data.hardMax, text) : complaint;
}

// ---- Its control

class CmCompoDataNumber
    : public CmCompoDataCtl<CmVEdit_Int, CmCompoDataNumber, CmCompoDataConn::Help | CmCompoDataConn::Focus>
{
public:
    CmCompoDataNumber (CmCompoData& form, const CwSetVarVar* help, const Number& data)
        : CmCompoDataCtl (form, help), data_ (data)
    {
    }

protected:
    QWidget* MakeWindow (QWidget* parent, unsigned) override
    {
        auto* const edit =
            new CmVEdit_Int (parent, data_.allowNegative, {data_.hardMin, data_.hardMax, data_.min, data_.max});
        edit->changed = [this] { FireChanged (); };
        return edit;
    }

private:
    const Number& data_;
};

bool build (CmCompoDataBuild& make, const CwSetVarItemView& item)
{
    return make.MakeLine (item, CmCompoDataNumber::New (make.Form (), item.variable, *item.variable->As<Number> ()));
}

void read (const CmCompoDataField& field, CwSetVarInput& input)
{
    input.value = field.Main ()->GetWndText ();
    const auto* const edit = static_cast<const CmCompoDataNumber*> (field.Main ())->GetControl ();
    const auto& first = field.variable->initialValue;
    input.isTyped = first && first->value == input.Text () ? first->isTyped : edit && edit->isModified ();
}
}

const CwSetVarKind CmCompoDataKinds::Number {
    .define = define, .hint = hint, .check = check, .build = build, .read = read, .isText = true};

// A version of up to four numbers.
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
struct Version
{
    bool isQtz = false; // always of four numbers
};

std::any define (CwSetVarKeys& keys, CwSetVarVar&)
{
    return Version {keys.IsOn ("QtzFormat")};
}

void hint (CwSetVarHint& hint, const CwSetVarVar&)
{
    hint.Add (
        {"Versionsangaben werden in einem der folgenden Formate erwartet: \"major\", \"major.minor\", "
         "\"major.minor.revision\" oder \"major.minor.revision.build\", wobei jeder der Platzhalter für eine Zahl "
         "steht.",
         "Versions must be entered as in one of the following formats: \"major\", \"major.minor\", "
         "\"major.minor.revision\" or \"major.minor.revision.build\", where each placeholder is a number."});
    hint.AddColors ();
}

std::string check (const CwSetVarVar& variable, const CwSetVarInput& input)
{
    const CuText enterVersion {"Bitte geben Sie eine Versionsangabe ein.", "Please enter a version number."};
    const std::string& text = input.Text ();
    if (text.empty ())
        return missing (variable, enterVersion);
    return ParseVersionValue (text) ? std::string () : unreadable (enterVersion);
}

bool build (CmCompoDataBuild& make, const CwSetVarItemView& item)
{
    constexpr int longest = 23;
    return make.MakeLine (item, CmCompoDataVEditPat::New (make.Form (), item.variable, CmVEdit_Pat::Type::Version),
                          longest);
}

void read (const CmCompoDataField& field, CwSetVarInput& input)
{
    std::string text = field.Main ()->GetWndText ();
    if (!text.empty () && field.variable->As<Version> ()->isQtz)
        while (std::ranges::count (text, '.') < 3)
            text += ".0";
    input.value = std::move (text);
}
}

const CwSetVarKind CmCompoDataKinds::Version {
    .define = define, .hint = hint, .check = check, .build = build, .read = read, .isText = true};

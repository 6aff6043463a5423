// An email address.
#include "files/CuFileMask.h"
#include "forms/definition/CwSetVarCheck.h"
#include "forms/definition/CwSetVarHint.h"
#include "forms/fields/CmCompoDataKinds.h"
#include "forms/form/CmCompoDataBuild.h"
#include "forms/form/CmCompoDataControls.h"

namespace
{
void hint (CwSetVarHint& hint, const CwSetVarVar&)
{
    hint.Add ({"EMail-Adressen werden in der Form \"name@domain.de\" erwartet.",
               "Email addresses have to be specified as \"name@domain.com\"."});
    hint.AddColors ();
}

std::string check (const CwSetVarVar& variable, const CwSetVarInput& input)
{
    const std::string& text = input.Text ();
    if (text.empty ())
        return CwSetVarCheck::missing (variable,
                                       {"Bitte geben Sie ein EMail-Adresse ein.", "Please enter an email address."});
    return CuWildcardMatch ("?*@?*.?*", text)
               ? std::string ()
               : CwSetVarCheck::say ({"Bitte geben Sie EMail-Adressen im Format \"name@domain.de\" an.",
                                      "Please use a format like \"name@domain.com\" for email adresses."});
}

bool build (CmCompoDataBuild& make, const CwSetVarItemView& item)
{
    return make.MakeLine (item, CmCompoDataVEditPat::New (make.Form (), item.variable, CmVEdit_Pat::Type::Mail));
}
}

const CwSetVarKind CmCompoDataKinds::EMail {.hint = hint, .check = check, .build = build, .isText = true};

// The name of a user, which is any text.
#include "forms/definition/CwSetVarCheck.h"
#include "forms/fields/CmCompoDataKinds.h"

namespace
{
std::string check (const CwSetVarVar& variable, const CwSetVarInput& input)
{
    return CwSetVarCheck::checkText (variable, input.Text (), 0,
                                     {"Bitte geben Sie einen Benutzernamen ein.", "Please enter a user name."});
}
}

const CwSetVarKind CmCompoDataKinds::UserName {.check = check, .isText = true, .isName = true};

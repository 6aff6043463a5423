// The name of a computer, in capital letters.
#include "base/CuChars.h"
#include "forms/definition/CwSetVarCheck.h"
#include "forms/definition/CwSetVarKeys.h"
#include "forms/definition/CwSetVarVar.h"
#include "forms/fields/CmCompoDataKinds.h"

namespace
{
struct ComputerName
{
    int max = 15;
};

std::any define (CwSetVarKeys& keys, CwSetVarVar&)
{
    const int max = keys.Integer ("Max");
    return max > 0 ? ComputerName {max} : ComputerName {};
}

// The field takes longer names, too: cut off, one would be that of another computer.
std::string check (const CwSetVarVar& variable, const CwSetVarInput& input)
{
    return CwSetVarCheck::checkText (variable, input.Text (), variable.As<ComputerName> ()->max,
                                     {"Bitte geben Sie einen Computernamen ein.", "Please enter a computer name."});
}

std::optional<std::string> valueOf (const CwSetVarVar&, const CwSetVarInput& input)
{
    return CuStrUpperCopy (input.Text ());
}
}

const CwSetVarKind CmCompoDataKinds::ComputerName {
    .define = define, .check = check, .valueOf = valueOf, .isText = true, .isName = true};

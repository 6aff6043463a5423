#include "forms/definition/CwSetVarCheck.h"

#include "base/CuFail.h"
#include "base/CuStr.h"
#include "forms/definition/CwSetVarVar.h"
#include "platform/names.h"

namespace
{
// As people count them: some letters take several bytes in the program's texts.
int lettersIn (std::string_view text)
{
    int count = 0;
    for (; !text.empty (); text.remove_prefix (platform::nameCharLength (text)))
        ++count;
    return count;
}

std::string tooLong (std::string_view text, int max)
{
    return max > 0 && lettersIn (text) > max
               ? CwSetVarCheck::say ({"Der Eingabetext darf maximal [*] Zeichen lang sein.",
                                      "The string is limited to a maximum of [*] characters."},
                                     max)
               : std::string ();
}
}

std::string CwSetVarCheck::takeReport ()
{
    std::string text (CuTrimRight (CuMsgLines::Buffer (0).Peek ()));
    CuMsgLines::Buffer (0).Clear ();
    return text;
}

std::string CwSetVarCheck::unreadable (const CuText& wanted)
{
    CuFail (0, wanted);
    return takeReport ();
}

std::string CwSetVarCheck::missing (const CwSetVarVar& variable, const CuText& usual)
{
    return !variable.isRequired                ? std::string ()
           : variable.requiredMessage.empty () ? std::string (CuPickText (usual))
                                               : variable.requiredMessage;
}

std::string CwSetVarCheck::checkText (const CwSetVarVar& variable, std::string_view text, int max,
                                      const CuText& usual)
{
    return text.empty () ? missing (variable, usual) : tooLong (text, max);
}

// Texts in several languages within one text, alone or with the value that they stand for.
#include "script/builtins/common.h"

#include "text/CuMultiLangText.h"

namespace
{
bool returnTexts (CwSCall& call, const std::optional<CuMultiLangText>& read)
{
    if (!read)
        return false;
    CwSValue texts;
    texts.Create<CwSPair> ().FromNameValueList (read->texts);
    call.result =
        CwSMakeStruct ("ccTeskNamedValue", {CwSValue::String (read->best), texts, CwSValue::String (read->value)});
    return true;
}
}

bool Func_TeskJoinMLangStr (CwSCall& call)
{
    return call.Return (CuStuff::JoinMultiLangText (call.GivenText (0), call.GivenText (1)));
}

bool Func_TeskJoinNamedValue (CwSCall& call)
{
    return call.Return (CuStuff::JoinNamedValue (call.Text (0), call.GivenText (1), call.GivenText (2)));
}

bool Func_TeskSplitMLangStr (CwSCall& call)
{
    return returnTexts (call, CuStuff::SplitMultiLangText (call.Text (0), call.Text (1)));
}

bool Func_TeskSplitNamedValue (CwSCall& call)
{
    return returnTexts (call, CuStuff::SplitNamedValue (call.Text (0)));
}

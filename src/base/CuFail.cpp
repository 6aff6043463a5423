#include "base/CuFail.h"

CuStrBuf& CuMsgLines::Buffer (int id)
{
    CuThreadContext& context = CuThreadContext::Get ();
    CuStrBuf& lines = context.Lines ();
    if (id != 0)
        context.LinesId () = id;
    return lines;
}

void CuMsgLines::ClearError ()
{
    CuThreadContext& context = CuThreadContext::Get ();
    context.details.Clear ();
    context.messageId = 0;
}

void CuMsgLines::EndQuiet ()
{
    CuThreadContext& context = CuThreadContext::Get ();
    if (context.quietDepth > 0 && --context.quietDepth == 0)
        context.nested.Clear ();
}

CuMsgSuppress::CuMsgSuppress ()
{
    ++CuThreadContext::Get ().quietDepth;
}

CuMsgSuppress::~CuMsgSuppress ()
{
    CuMsgLines::EndQuiet ();
}

#include "base/CuMsgSink.h"

CuStrBuf& CuMsgSink::Buffer (int id)
{
    CuThreadContext& context = CuThreadContext::Get ();
    const bool quiet = context.quietDepth > 0;
    if (id != 0)
        (quiet ? context.nestedId : context.messageId) = id;
    return quiet ? context.nested : context.details;
}

void CuMsgSink::ClearError ()
{
    CuThreadContext& context = CuThreadContext::Get ();
    context.details.Clear ();
    context.messageId = 0;
}

void CuMsgSink::EndQuiet ()
{
    // A report inside the phase has ended all quiet phases already.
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
    CuMsgSink::EndQuiet ();
}

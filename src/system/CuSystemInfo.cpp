#include "system/CuSystemInfo.h"

#include "base/CuFail.h"
#include "platform/locale.h"
#include "system/CwUserContext.h"

std::optional<std::string> CuStuff::GetUserName (bool withMessages)
{
    if (withMessages)
        return CwUserContext::GetUserName ();
    const CuMsgSuppress quiet;
    return CwUserContext::GetUserName ().value_or ("");
}

int CuStuff::GetSystemLanguage ()
{
    return platform::systemLanguage ();
}

#include "script/catalogue/CwSComputed.h"

#include "base/CuFail.h"
#include "platform/programs/environment.h"
#include "system/CuIdentity.h"
#include "system/CuSystemDirs.h"

bool CwSReadFolder (platform::Folder folder, CwSValue& result)
{
    const CuMsgSuppress quiet;
    result.SetString (CuStuff::GetSpecialFolder (folder).value_or (""));
    return true;
}

bool CwSReadEnvironment (const char* name, CwSValue& result)
{
    result.SetString (platform::environment (name).value_or (""));
    return true;
}

bool CwSConstComputerName (CwScript*, CwSValue& result)
{
    const auto name = CuStuff::GetComputerName (true);
    result.SetString (name.value_or (""));
    return name.has_value ();
}

bool CwSConstUserName (CwScript*, CwSValue& result)
{
    result.SetString (CuStuff::GetUserAndDomain ().name);
    return true;
}

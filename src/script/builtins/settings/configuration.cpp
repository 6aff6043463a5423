// What whoever started the program has set for the script.
#include "script/builtins/common.h"

bool Func_GetConfigVar (CwSCall& call)
{
    call.result.SetString ({});
    return call.checkOnly || call.Return (call.engine->Host ().GetConfigVar (call.Text (0)));
}

bool Func_GetConfigList (CwSCall& call)
{
    CwSMap& values = call.result.Create<CwSMap> (CwSTypeDesc::InitMap (CwSType::String, CwSType::String));
    const auto flags = call.Int32 (0, -1);
    return flags &&
           (call.checkOnly || call.engine->Host ().GetConfigList (values, static_cast<std::uint32_t> (*flags)));
}

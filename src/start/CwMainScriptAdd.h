// The host of a definition's Main. It knows what the command line has set, and gets its windows when the script opens
// the first one: until then nothing of the toolkit is loaded, and a script without windows starts at once.
#pragma once

#include "script/engine/CwScriptAdd.h"

#include <memory>

class CwMainScriptAdd : public CwScriptAdd
{
public:
    explicit CwMainScriptAdd (const CuNameValueList& configuration) : configuration_ (configuration) {}

    CwSWindows* Windows () override;
    CwSWindows* WindowsSoFar () override;

    std::optional<std::string> GetConfigVar (std::string_view name) override;
    bool GetConfigList (CwSMap& result, std::uint32_t flags) override;

    bool CallFunction (const CwSFuncDef& record, CwSCall& call) override;
    void OnStatementDone () override;

private:
    const CuNameValueList& configuration_;
    std::unique_ptr<CwScriptAdd> screen_; // the host that has the windows
};

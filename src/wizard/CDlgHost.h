// The host of a wizard's script: its dialogs stand above the wizard, and it knows what the command line has set.
#pragma once

#include "dialogs/CmScriptAdd.h"
#include "start/CApp.h"
#include "start/CwMainScriptAdd.h"
#include "wizard/CDlg.h"

class CDlg::Host : public CmScriptAdd
{
public:
    explicit Host (CDlg& dialog)
        : CmScriptAdd (Setup {.parent = &dialog, .threads = Threads::Always}), dialog_ (dialog)
    {
    }

    void OnStatementDone () override
    {
        CmScriptAdd::OnStatementDone ();
        if (!HasOpenWindow ())
            dialog_.ServeDuringScript ();
    }

    std::optional<std::string> GetConfigVar (std::string_view name) override { return main_.GetConfigVar (name); }
    bool GetConfigList (CwSMap& result, std::uint32_t flags) override { return main_.GetConfigList (result, flags); }

private:
    CDlg& dialog_;
    CwMainScriptAdd main_ {CApp::Get ().Configuration ()};
};

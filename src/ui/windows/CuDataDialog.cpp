#include "ui/windows/CuDataDialog.h"

#include "script/engine/CwScriptAdd.h"

namespace
{
std::vector<CuDataDialog*>& dialogs ()
{
    static std::vector<CuDataDialog*> all;
    return all;
}
}

CuDataDialog::CuDataDialog ()
{
    dialogs ().push_back (this);
}

CuDataDialog::~CuDataDialog ()
{
    std::erase (dialogs (), this);
}

CuDataAnswer CuDataDialog::Run (CuDataRequest& request)
{
    const CuSealedForms sealed (request.host && !request.host->MayUseSystem ());
    return dialogs ().empty () ? CuDataAnswer {} : dialogs ().back ()->DoRun (request);
}

bool CuDataDialog::Check (std::string_view file, bool useTemplateFile, std::string_view section,
                          std::vector<CwSMsg>& messages)
{
    return !dialogs ().empty () && dialogs ().back ()->DoCheck (file, useTemplateFile, section, messages);
}

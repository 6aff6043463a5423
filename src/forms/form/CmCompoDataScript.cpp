#include "forms/form/CmCompoDataScript.h"

#include "base/CuFail.h"
#include "dialogs/CmScriptAdd.h"
#include "forms/form/CmCompoData.h"
#include "platform/signals.h"
#include "script/engine/CwSBody.h"
#include "script/engine/CwSCallTexts.h"
#include "script/engine/CwSCheck.h"

#include <QScopedValueRollback>

// The first file that is asked for is the text of the handlers. What they use lies in files.
class CmCompoDataScript::Host : public CmScriptAdd
{
public:
    explicit Host (const CmCompoData& form)
        : CmScriptAdd ({.parent = form.ParentWindow (), .helpText = {}, .threads = Threads::Alone}), form_ (form)
    {
    }

    std::optional<std::string> OpenSource (std::string_view path, bool& enciphered) override
    {
        if (std::exchange (isRead_, true))
            return CmScriptAdd::OpenSource (path, enciphered);
        return form_.HandlerScript ();
    }

    bool IsSystemAccessDenied () override { return !form_.IsApproved () && !form_.IsHostTrusted (); }

private:
    const CmCompoData& form_;
    bool isRead_ = false;
};

CmCompoDataScript::CmCompoDataScript (CmCompoData& form, CmCompoDataExt& extension)
    : form_ (form), extension_ (extension), host_ (std::make_unique<Host> (form))
{
}

CmCompoDataScript::~CmCompoDataScript ()
{
    Finish ();
    host_->extensions.Detach (extension_);
}

bool CmCompoDataScript::Load (std::string_view name, std::vector<CwSMsg>* messages)
{
    if (!host_->extensions.Attach (extension_))
        return false;
    engine_ = std::make_unique<CwScript> (CwScript::Globals::Lasting, host_.get ());
    if (!engine_->LoadScriptFile (name, program_))
        return false;
    if (!messages)
        return isPrepared_ = engine_->PrepareProgram (program_);
    CwSCheck check (*engine_);
    const bool isWhole = check.CheckProgram (program_, name);
    *messages = std::move (check.messages);
    return isWhole;
}

bool CmCompoDataScript::Finish ()
{
    return !std::exchange (isPrepared_, false) || engine_->FinishRun (true);
}

// A script that has ended itself hears of nothing more. What the form may accept is still asked of it, and END is no
// answer to that.
bool CmCompoDataScript::Call (std::string_view function, std::span<const CwSValue> arguments, CwSValue& result)
{
    const CwSScriptFunction* const handler = isPrepared_ ? engine_->FindFunction (function) : nullptr;
    const bool owesAnswer = handler && handler->node->result.Type () != CwSType::Void;
    if (!handler || (engine_->HasEnded () && !owesAnswer))
        return true;
    const bool hadEnded = engine_->TakeEnd ();
    // Dialogs that a trusted handler opens are trusted too.
    const QScopedValueRollback depth (host_->entryDepth, host_->entryDepth + form_.IsHostTrusted ());
    bool ok = engine_->CallScriptFunction (*handler, arguments, result);
    if (engine_->HasEnded ())
        ok = !owesAnswer || platform::stopCode () != 0 ||
             CuFail (14648, CwSNoResult, function, handler->node->result.GetName ());
    if (hadEnded)
        engine_->RequestEnd ();
    return host_->CloseAllDialogs () && ok; // those that the handler has left open
}

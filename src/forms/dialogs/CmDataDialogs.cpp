// The one way to a data dialog for all who ask for data, see CuDataDialog.
#include "files/CuPath.h"
#include "forms/dialogs/CmScriptDataDlg.h"

namespace
{
// Nobody sees it, and nobody is asked: the form is built to find out whether that works.
class CheckedForm : public CmCompoData
{
public:
    using CmCompoData::CmCompoData;
    ~CheckedForm () override { DestroyControls (); }

    ActionResult DoDialogAction (std::string_view) override { return ActionResult::Done; }
};

class DataDialogs : public CuDataDialog
{
    CuDataAnswer DoRun (CuDataRequest& request) override
    {
        auto source = SourceOf (request);
        return source ? CmScriptDataDlg (request, *std::move (source)).DoModal ()
                      : CuDataAnswer {.code = UiDialog::Cancel, .hasFailed = true};
    }

    static std::optional<CwSetVarSource> SourceOf (const CuDataRequest& request)
    {
        if (request.definition) // stays the caller's
        {
            auto source = CwSetVarSource::FromConfig ({std::shared_ptr<void> (), request.definition});
            if (request.isApproved && !CuSealedForms::IsThere ())
                source.Approve ();
            return source;
        }
        if (request.file.starts_with ("*<"))
            return CwSetVarDlgLayout::DecodeDataConfig (request.file);
        return CwSetVarSource::FromFile (CuPath::FromHostForm (request.file), request.useTemplateFile,
                                         request.templates ? *request.templates : CuNameValueList ());
    }

    bool DoCheck (std::string_view file, bool useTemplateFile, std::string_view section,
                  std::vector<CwSMsg>& messages) override
    {
        UiDialog window;
        CmCompoDataDlg host;
        const std::string path = CuPath::FromHostForm (file);
        CheckedForm form (path);
        form.SetCheckOnly ();
        const bool isValid = form.Create (&window, host, nullptr,
                                          CwSetVarButtons (UiDialog::Ok, UiDialog::Cancel, false, false, false),
                                          CwSetVarSource::FromFile (path, useTemplateFile), section) &&
                             form.CreateControls (true, 2700, true);
        messages = form.TakeCheckMessages ();
        return isValid;
    }
};

DataDialogs dialogs;
}

// A window with a form in it, for tests: it gives the fields their first values, keeps what the form hands over, and
// has a function Log by which handlers tell that they were called.
#pragma once

#include "driver/UiDriver.h"
#include "forms/form/CmCompoData.h"
#include "messages.h"
#include "platform/ui/UiDialog.h"
#include "platform/ui/UiKeys.h"
#include "script/engine/CwScript.h"

#include <string>
#include <string_view>
#include <vector>

class FormDialog : public UiDialog, public UiKeys, public CmCompoDataDlg
{
public:
    static constexpr int firstId = 2700;

    explicit FormDialog (std::string_view definition, CuDataVarList values = {})
        : values (std::move (values)), form (this), definition_ (definition)
    {
        setTitle ("Form");
        resize (600, 500);
    }

    CuDataVarList values, entries;
    std::vector<std::string> log, actions;
    CwScript script; // that shows the form

    // "a|b", and the log is empty again.
    std::string takeLog ()
    {
        std::string text;
        for (const std::string& line : log)
            text += (text.empty () ? "" : "|") + line;
        log.clear ();
        return text;
    }

    struct Form : CmCompoData
    {
        explicit Form (FormDialog* dialog)
            : CmCompoData ("form.cfg", {}, {},
                           {{"Log",
                             [dialog] (QWidget*, std::string&, auto parameters)
                             {
                                 dialog->log.push_back (*parameters[0]);
                                 return true;
                             }}}),
              dialog_ (dialog)
        {
        }
        ~Form () override { DestroyControls (); }

        void ReportError (QWidget*) override { dialog_->log.push_back ("error: " + takeMessages ()); }
        ActionResult DoDialogAction (std::string_view action) override
        {
            dialog_->actions.emplace_back (action);
            return action.starts_with ("(") ? ActionResult::Done : ActionResult::Unknown;
        }

        FormDialog* const dialog_;
    } form;

    bool build (bool canCancel = true)
    {
        return form.Create (this, *this, &script, CwSetVarButtons (1, 2, false, false, false),
                            CwSetVarSource::FromText (definition_, "form.cfg"), "Data") &&
               form.CreateControls (canCancel, firstId, true);
    }

    // As modal as those of scripts: who types into others has not asked for the window that opens next, and it takes no
    // keys at first. Only afterwards, since the user of tests expects modal windows.
    bool present ()
    {
        const bool isShown = UiDialog::present ();
        setModal (true);
        return isShown;
    }

    std::optional<CwDataVar> GetHostValue (std::string_view name) override { return values.Get (name); }
    bool AddEntry (std::string_view name, const CwDataVar& value) override
    {
        entries.Set (name, value);
        return true;
    }
    void OnCommand (int command) override { commands.push_back (command); }
    bool keyBefore (QWidget* control, const QKeyEvent& key) override { return form.HandleKey (control, key); }

    std::vector<int> commands;

private:
    const std::string definition_;
};

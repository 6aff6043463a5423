// The window of a wizard, without a window: plays the user's part and writes down what the script asks of it.
#pragma once

#include "messages.h"
#include "plan/CWizardScript.h"

#include <map>
#include <string>
#include <vector>

// Answers a script's questions from plain fields and turns what it requests into lines of text
// that a test can compare. A test sets script, fills in action, combo, forms and logins, and lets
// the script run. Display requests then go to wishes, entry points to calls and errors to reports.
// Visit takes one page through the script's calls in their order. Wishes and reports pile up until
// the test clears them, while TakeCalls empties calls itself.
class RecordingWindow : public WizardServices
{
public:
    CWizardScript* script = nullptr;

    // ---- What the user does
    std::string action; // id of the selected one; empty: none
    std::string combo;
    std::map<std::string, CuDataVarList> forms; // what is entered on each page
    std::vector<WizardLoginData> logins;        // one for each time that the login is shown

    // Shows a page for the first time, then leaves it forward.
    std::string Visit (const std::string& id)
    {
        // The result of FindPage is used unchecked, so script must be set and its model must
        // contain the id.
        WizardPage& page = *script->Model ().FindPage (id);
        script->PreInitPage (page);
        script->InitPage (page, true, true);
        // If LeavePage has no value, the text "failed" takes its place.
        return script->LeavePage (page).value_or ("failed");
    }

    // ---- What the script did, one line each
    std::vector<std::string> calls;
    std::vector<std::string> wishes;
    std::string reports;

    std::string TakeCalls ()
    {
        std::string text;
        // The exchange leaves calls empty, so the next TakeCalls returns what came since. Calls a
        // and b give "a\nb\n".
        for (const std::string& call : std::exchange (calls, {}))
            (text += call) += '\n';
        return text;
    }

    WizardAction* SelectedAction () override
    {
        return action.empty () ? nullptr : script->Model ().FindAction (action);
    }
    std::string ComboValue () override { return combo; }
    void OnActionsChanged () override { wishes.emplace_back ("actions"); }
    void OnActionTextsChanged () override { wishes.emplace_back ("action texts"); }
    void AddFormValues (const WizardPage& page, CuDataVarList& values) override
    {
        // A page without an entry gets an empty list here, so a test fills in just the pages it
        // cares about.
        values.Merge (forms[page.id], CuDataVarList::MergeMode::Replace);
    }
    void RefreshForm (const WizardPage& page) override { wishes.push_back ("refresh " + page.id); }
    void UpdatePage (const WizardPage& page) override { wishes.push_back ("update " + page.id); }
    void ShowProgress (std::span<const std::string_view> steps, int current, std::string_view description) override
    {
        wishes.push_back (CuFormat ("progress [*] of [*]: [*]", current, steps.size (), description));
    }
    void SetProgressPageOptions (int buttonId, const WizardTexts& texts) override
    {
        wishes.push_back (CuFormat ("progress page [*] [*]", buttonId, texts.title.value_or ("-")));
    }
    void SetLogPageOptions (int buttonId, bool showAlways) override
    {
        wishes.push_back (CuFormat ("log page [*] [*]", buttonId, int {showAlways}));
    }
    void SetResultsPageOptions (int buttonId, bool showAlways, const WizardTexts& texts) override
    {
        wishes.push_back (
            CuFormat ("results page [*] [*] [*]", buttonId, int {showAlways}, texts.subtitle.value_or ("-")));
    }
    void EnableInput (bool enabled) override { isEnabled = enabled; }
    void OnEntryPoint (std::string_view call) override { calls.emplace_back (call); }
    void ShowDebugDlg (bool show) override { wishes.push_back (show ? "show calls" : "hide calls"); }
    void CloseScriptDialogs () override {}
    void ReportError (int id) override
    {
        reports += CuFormat ("[*] [*]\n[*]\n", id, CuThreadContext::Get ().message.Detach (), takeMessages ());
    }
    bool AskLogin (WizardLogin&, WizardLoginData& data, bool isFirst) override
    {
        // The password itself is not written down, only whether there is one.
        wishes.push_back (
            CuFormat ("login [*] [*][*]", int {isFirst}, data.user, data.password.empty () ? "" : " ***"));
        // With no login left the user gives up, and data stays as it came in.
        if (logins.empty ())
            return false;
        data = logins.front ();
        logins.erase (logins.begin ());
        return true;
    }

    bool isEnabled = true;
};

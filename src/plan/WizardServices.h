// What the wizard's script needs of the window that shows the wizard. The window implements it; tests do so without
// one.
//
// All calls come on the thread of the windows.
#pragma once

#include "plan/WizardModel.h"

#include <span>
#include <string>
#include <string_view>

// Texts that a script has left out stay as they are.
struct WizardTexts
{
    std::optional<std::string> title, subtitle;
};

class WizardServices
{
public:
    virtual ~WizardServices () = default;

    // ---- The page of the actions

    // Null while none is selected. With a single action it is that one, whether the page is shown or not.
    virtual WizardAction* SelectedAction () = 0;
    virtual std::string ComboValue () = 0; // empty without a box

    // The script has enabled or disabled actions, or changed the page's texts: the page shows it, now or when it is
    // shown next.
    virtual void OnActionsChanged () = 0;
    virtual void OnActionTextsChanged () = 0;

    // ---- Data pages

    // Adds what the page's form holds now, without reporting what is not valid. A page whose form has not been built
    // adds nothing.
    virtual void AddFormValues (const WizardPage& page, CuDataVarList& values) = 0;

    // The form is built anew, from the page's definition, before it is shown next.
    virtual void RefreshForm (const WizardPage& page) = 0;

    // An entry point of the page has ended: the page shows what has changed.
    virtual void UpdatePage (const WizardPage& page) = 0;

    // ---- The closing pages. A button id of 0 is none.

    virtual void ShowProgress (std::span<const std::string_view> steps, int current, // counted from 0
                               std::string_view description) = 0;
    virtual void SetProgressPageOptions (int buttonId, const WizardTexts& texts) = 0;
    virtual void SetLogPageOptions (int buttonId, bool showAlways) = 0;
    virtual void SetResultsPageOptions (int buttonId, bool showAlways, const WizardTexts& texts) = 0;

    // ---- Around entry points

    virtual void EnableInput (bool enabled) = 0; // off while an entry point runs

    // For the list of the debug dialog. It never holds a password.
    virtual void OnEntryPoint (std::string_view call) = 0;
    virtual void ShowDebugDlg (bool show) = 0;

    // The host's progress windows go with the entry point that has opened them.
    virtual void CloseScriptDialogs () = 0;

    // Reports what the thread has collected, as an error.
    virtual void ReportError (int id) = 0;

    // ---- The start

    // Asks for the login data, which `data` holds so far; false when the user does not want to. At the first time data
    // that were kept may be taken without asking.
    virtual bool AskLogin (WizardLogin& login, WizardLoginData& data, bool isFirst) = 0;
};

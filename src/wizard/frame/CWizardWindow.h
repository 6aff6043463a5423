// What the pages of a wizard know of the window that shows them: what the script has defined, how far the user is, and
// whom to tell when something happens on a page.
#pragma once

#include "plan/CWizardScript.h"
#include "wizard/frame/CmWizard.h"

#include <string>
#include <string_view>

class CWizardWindow : public CmWizard
{
public:
    virtual CWizardScript& Script () noexcept = 0;
    WizardModel& Model () noexcept { return Script ().Model (); }

    enum class Phase
    {
        Input,     // the user goes through the pages of the action
        Executing, // the script works, and tells how far it is
        Finished   // it has left messages or results
    };
    virtual Phase GetPhase () const noexcept = 0;

    // Forms keep their handlers back meanwhile.
    virtual bool IsScriptRunning () const noexcept = 0;

    // Whether the user chooses what to do, or there is only one thing.
    virtual bool AsksForAction () const = 0;

    // ---- What happens on pages

    // The user has chosen another action, or another entry of the box beside them.
    virtual void OnChoiceChanged () = 0;

    enum class Answer
    {
        ToPage,   // of an entry point that was asked whether a page may be left
        ToAction, // of the one that has done the action
        Other
    };

    // Does what a script has answered. True: the page may be left.
    virtual bool ApplyResult (const std::string& answer, Answer to, CmWizardPage* page = nullptr) = 0;

    // "(Next)", "(Prev)", "(Finish)", "(Cancel)", "(Reset)", or the id of an action: as soon as nothing else goes on.
    // False for any other. A page that is not shown presses no buttons: the timers of its form go on.
    virtual bool DoDialogAction (const CmWizardPage& page, std::string action) = 0;

    // ---- What is kept until the next time

    enum class Key
    {
        Main, // where the window stands
        Authentication,
        Action,
        Results,
        Templates
    };
    virtual std::string RegistryKey (Key key) const = 0;

    // The entry that keeps the answer to a question that the user may switch off.
    virtual std::string DontShowEntry (std::string_view question) const = 0;

    virtual void ReportUnsaved () = 0;
};

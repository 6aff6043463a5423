// Asks for the user and the proxy that a wizard wants to work with.
//
// The user can have his entries kept: all but the passwords, as a help for the next time; or, where the wizard offers
// it, everything, enciphered, so that he is asked no more.
#pragma once

#include "plan/WizardModel.h"

#include <string>

class QWidget;

class CuLoginPrompt
{
public:
    // The key is where the wizard keeps its logins.
    CuLoginPrompt (WizardLogin& login, std::string registryKey);

    // `data` holds what to propose, then what was entered. False when the user does not want to. At the first time what
    // was kept is looked at, and taken without a question where that is enough.
    bool Ask (QWidget* owner, WizardLoginData& data, bool isFirst);

    // The next wizard asks again.
    static void ForgetReuse (const std::string& registryKey);

private:
    struct Kept
    {
        bool isReused = false, isStored = false; // how the boxes begin
        bool isComplete = false;
    };
    Kept Propose (WizardLoginData& data) const;
    bool ReadReused (WizardLoginData& data) const;
    void ReadStored (WizardLoginData& data) const;
    bool IsComplete (const WizardLoginData& data) const;
    bool Show (QWidget* owner, CuDataVarList& values) const;
    void Take (const CuDataVarList& values, WizardLoginData& data) const;
    void Keep (const WizardLoginData& data, bool isReused, bool isStored) const;

    bool Has (int fields) const noexcept { return login_.fields & fields; }
    bool HasStoreBox () const noexcept;

    WizardLogin& login_;
    const std::string key_, reuseKey_;
};

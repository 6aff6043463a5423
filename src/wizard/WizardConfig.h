// What the configuration file of a wizard says.
#pragma once

#include <string>

struct WizardConfig
{
    enum class Remote
    {
        No,
        Simple, // other programs may only bring the window to the front
        Full
    };
    enum class ReturnKey
    {
        Default, // finishes
        Tab,
        NextPage
    };

    std::string script, resources; // paths
    std::string programId, windowTitle, programName, programDescription;
    bool showActionAlways = false;
    Remote remote = Remote::No;
    ReturnKey returnKey = ReturnKey::Default;

    // False after a message. The language that the file asks for holds from then on.
    bool Read (const std::string& file);
};

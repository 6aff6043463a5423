/*
 * Fills the members from the "Config" section of a wizard's configuration file. The language is
 * settled first, because the texts after it are fetched for the language then in force. Bare file
 * names are looked for beside the configuration file. A failure ends the reading at once: members
 * read before it keep their new values, and a language already set stays set.
 */
#include "wizard/WizardConfig.h"

#include "base/CuText.h"
#include "files/CuPath.h"
#include "platform/programs/process.h"
#include "settings/CwCfgFile.h"
#include "text/CuSplitPath.h"

#include <algorithm>

namespace
{
constexpr char section[] = "Config";

// A name without a directory is put beside `file`: with "/w/a.cfg", "x.qtz" becomes "/w/x.qtz". A
// name that has a directory keeps it.
std::string besides (const std::string& file, std::string name)
{
    name = CuPath::FromHostForm (name);
    return CuStuff::SplitDirFile (name).directory.empty () ? CuStuff::SplitDirFile (file).directory + name : name;
}

// The position in `choices` becomes the enumerator, so the list must keep the order of the enum:
// "Simple" has index 1 in "No|Simple|Full", and Remote::Simple is 1.
template <class Choice>
bool readChoice (const CwCfgFile& config, std::string_view name, std::string_view choices, Choice& choice)
{
    int index = 0;
    const bool ok = config.GetEntryOneOf (section, name, choices, index, 0);
    choice = static_cast<Choice> (index);
    return ok;
}
}

bool WizardConfig::Read (const std::string& file)
{
    CwCfgFile config;
    int language = 0;
    if (!config.OpenFile (file) || !config.GetEntryOneOf (section, "ForceLanguage", "German|English", language, -1))
        return false;
    // The default of -1 leaves the language as it is.
    if (language >= 0)
        CuSetLanguage (language == 0 ? CuGerman : CuEnglish);

    struct Entry
    {
        const char* name;
        std::string* value;
    };
    const Entry entries[] = {{"QtzFile", &script},
                             {"ProgramId", &programId},
                             {"WindowsTitle", &windowTitle},
                             {"ProgramName", &programName},
                             {"ProgramDescription", &programDescription}};
    for (const auto& [name, value] : entries)
    {
        if (!config.GetEntryChecked (section, name, CuGetLanguage ()))
            return false;
        *value = config.GetValueLang (CuGetLanguage (), section, name);
    }
    // The byte 0xFE marks the line breaks of the description.
    std::ranges::replace (programDescription, '\xFE', '\n');
    script = besides (file, script);

    // The program brings one that suits every wizard.
    resources = config.GetValueLang (CuGetLanguage (), section, "ResourceFile");
    resources = resources.empty ()
                    ? CuStuff::SplitDirFile (platform::ownProgram ().value_or ("")).directory + "velantis.res"
                    : besides (file, resources);
    return config.GetBool (section, "ShowActionAlways", showActionAlways, false) &&
           readChoice (config, "RemoteControl", "No|Simple|Full", remote) &&
           readChoice (config, "HandleReturn", "Default|Tab|NextPage", returnKey);
}

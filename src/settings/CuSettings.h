// The settings of the program: administrators set them for one user or for the whole machine, for this program or for
// all programs of the house, or in the environment. The first place with a value that is not empty wins.
#pragma once

#include <optional>
#include <string>
#include <string_view>

namespace CuStuff
{
enum ConfigPlaces : unsigned
{
    ConfigUser = 1,
    ConfigMachine = 2,
    ConfigEnvironment = 4,  // asked last
    ConfigVerbatim = 0x8000 // references between percent signs stay as they are
};

std::optional<std::string> GetConfigValue (std::string_view name, unsigned places);

// The environment as the current user sees it. Names count without regard to case.
std::optional<std::string> GetEnvironmentVar (std::string_view name);

// An empty value removes the variable. Programs started from now on see the change.
void SetEnvironmentVar (std::string_view name, std::string_view value);
}

// The keys that the program has built in. Each is a setting, for those who want one of their own.
enum class CuKey
{
    Text,       // texts, where no key is given
    Archive,    // archives
    Encrypt,    // the script function Encrypt
    Account,    // account data of connections and logins
    Service,    // requests to the administration service
    Remote,     // requests to a wizard under remote control
    Login,      // what a wizard's login keeps as a help for the next time
    LoginData,  // and what it keeps so that nobody is asked again
    Cabinet,    // cabinet containers
    Resource,   // the compiled resource file
    Script,     // enciphered script files
    Library,    // script libraries
    ItemFile,   // item files
    Stamp,      // approval stamps of form definitions
    DataConfig, // the data-configuration text
    Product     // the product key of forms
};

std::string CuBuiltinKey (CuKey key);

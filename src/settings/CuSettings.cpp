#include "settings/CuSettings.h"

#include "base/CuBytes.h"
#include "base/CuFormat.h"
#include "base/CuStr.h"
#include "base/CuText.h"
#include "platform/programs/environment.h"
#include "platform/registry/registry.h"
#include "settings/CuVariables.h"
#include "settings/CwReg.h"
#include "system/CwUserContext.h"

#include <array>
#include <charconv>

namespace
{
using platform::registry::Root;

constexpr std::size_t longest = 2600;

struct SettingPlace
{
    CuStuff::ConfigPlaces selectedBy;
    Root root;
    std::string_view key;
};

constexpr SettingPlace places[] = {
    {CuStuff::ConfigUser, Root::currentUser, "Software\\Morvane\\Control\\Velantis"},
    {CuStuff::ConfigUser, Root::currentUser, "Software\\Morvane\\Control"},
    {CuStuff::ConfigMachine, Root::localMachine, "Software\\Morvane\\Control\\Velantis"},
    {CuStuff::ConfigMachine, Root::localMachine, "Software\\Morvane\\Control"},
};

// Texts and numbers; other types, and texts that are too long, do not count. Empty when there is none.
std::string readSetting (const SettingPlace& place, std::string_view name)
{
    const auto value = platform::registry::readValue ({.root = place.root, .subkey = place.key}, name);
    if (!value || value->data.size () > longest)
        return {};
    CuByteReader data (value->data);
    switch (value->type)
    {
    case CwReg::Sz: return value->data.substr (0, value->data.find ('\0'));
    case CwReg::DWord: return data.Left () == 4 ? CuFormat ("[*]", data.Get<std::uint32_t> ()) : std::string ();
    case CwReg::QWord: return data.Left () == 8 ? CuFormat ("[*]", data.Get<std::uint64_t> ()) : std::string ();
    default: return {};
    }
}

std::string findSetting (std::string_view name, unsigned selected)
{
    for (const SettingPlace& place : places)
        if (selected & place.selectedBy)
            if (std::string value = readSetting (place, name); !value.empty ())
                return value;
    return selected & CuStuff::ConfigEnvironment ? CuStuff::GetEnvironmentVar (name).value_or ("") : std::string ();
}

struct KeySetting
{
    std::string_view name, value;
};

// In the order of CuKey.
constexpr KeySetting keySettings[] = {{"KeyText", "!% QXJ? ~^*&hK%$#@!"},
                                      {"KeyArchive", "!% QXJ? ~^*&hK%$#@!"},
                                      {"KeyEncrypt", "KYd)Jgxr2*J3qJbE7NA4"},
                                      {"KeyAccount", "xku$ttaaDEyyQTCD"},
                                      {"KeyService", "AC4RcZ8yvLjVRaWj"},
                                      {"KeyRemote", "w7!Kq2"},
                                      {"KeyLogin", "Tavonek*&^%$Lirbos"},
                                      {"KeyLoginData", "NZ]:@+K7vRsHg&\"d"},
                                      {"KeyCabinet", "SYS+TA+*zhKcY6c8"},
                                      {"KeyResource", "Z3b&fACs JX@YK)q"},
                                      {"KeyScript", "2Qe#nDW@ZvWNnSTS"},
                                      {"KeyLibrary", "zmwS+xgm6eHXK(8v"},
                                      {"KeyItemFile", "Tarovel"},
                                      {"KeyStamp", "he=VDtt7qy#2wh8Q"},
                                      {"KeyDataConfig", "v(y!(-T+NQ*6vr3z"},
                                      {"KeyProduct", "PKFCPILCLBJLIPIJKFAPIKIOJLLILNLFOLKEFGLPJCNFNJIA"}};

int languageSetting ()
{
    const std::string setting =
        CuStuff::GetConfigValue ("Language", CuStuff::ConfigUser | CuStuff::ConfigMachine).value_or ("");
    const std::string_view digits = CuSkipWhite (setting);
    int chosen = 0;
    std::from_chars (digits.data (), digits.data () + digits.size (), chosen);
    return chosen;
}
[[maybe_unused]] const bool isAsked = (CuLanguageSetting = languageSetting, true);

static_assert (std::size (keySettings) == static_cast<std::size_t> (CuKey::Product) + 1);
}

std::optional<std::string> CuStuff::GetConfigValue (std::string_view name, unsigned places)
{
    std::string value = findSetting (name, places);
    if (value.empty ())
        return std::nullopt;
    return places & ConfigVerbatim ? value : ExpandVariables (value, AllSources);
}

std::optional<std::string> CuStuff::GetEnvironmentVar (std::string_view name)
{
    return CwUserContext::GetEnv (name);
}

void CuStuff::SetEnvironmentVar (std::string_view name, std::string_view value)
{
    platform::setEnvironment (name, value.empty () ? std::nullopt : std::optional (value));
}

std::string CuBuiltinKey (CuKey key)
{
    const KeySetting& setting = keySettings[static_cast<std::size_t> (key)];
    constexpr unsigned where = CuStuff::ConfigUser | CuStuff::ConfigMachine | CuStuff::ConfigVerbatim;
    return CuStuff::GetConfigValue (setting.name, where).value_or (std::string (setting.value));
}

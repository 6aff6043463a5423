#include "settings/CuVariables.h"

#include "base/CuFail.h"
#include "files/CuPath.h"
#include "platform/files/folders.h"
#include "platform/users/accounts.h"
#include "settings/CuIni.h"
#include "settings/CuSettings.h"
#include "settings/CwReg.h"
#include "system/CwUserContext.h"
#include "time/CuDateText.h"

#include <algorithm>
#include <array>
#include <mutex>

namespace
{
enum class Source
{
    Computer,
    User,
    Date, // as FormatDate gives it
    Time, // as FormatTime gives it
    Folder
};

struct BuiltinName
{
    constexpr BuiltinName (std::string_view name, Source source, int mode = 0)
        : name (name), source (source), mode (mode)
    {
    }
    constexpr BuiltinName (std::string_view name, platform::Folder folder)
        : name (name), source (Source::Folder), folder (folder)
    {
    }

    std::string_view name;
    Source source;
    int mode = 0; // of the date or the time
    platform::Folder folder {};
};

constexpr BuiltinName builtinNames[] = {{"Computer", Source::Computer},
                                        {"User", Source::User},
                                        {"Date", Source::Date, CuDateMode::LongText},
                                        {"DateShort", Source::Date, CuDateMode::Digits},
                                        {"Day", Source::Date, CuDateMode::Day},
                                        {"DayShort", Source::Date, CuDateMode::DayShort},
                                        {"DayLong", Source::Date, CuDateMode::DayName},
                                        {"Month", Source::Date, CuDateMode::Month},
                                        {"MonthShort", Source::Date, CuDateMode::MonthShort},
                                        {"MonthLong", Source::Date, CuDateMode::MonthName},
                                        {"Year", Source::Date, CuDateMode::Year},
                                        {"Time", Source::Time, CuDateMode::LongText},
                                        {"TimeShort", Source::Time, CuDateMode::Digits},
                                        {"Hour", Source::Time, CuDateMode::Hour},
                                        {"Minute", Source::Time, CuDateMode::Minute},
                                        {"Second", Source::Time, CuDateMode::Second},
                                        {"Windows", platform::Folder::Windows},
                                        {"System", platform::Folder::System},
                                        {"Favorites", platform::Folder::Favorites},
                                        {"Desktop", platform::Folder::Desktop},
                                        {"Startmenu", platform::Folder::StartMenu},
                                        {"Profile", platform::Folder::Profile},
                                        {"Personal", platform::Folder::Documents},
                                        {"ProgramFiles", platform::Folder::ProgramFiles},
                                        {"ProgramFilesCommon", platform::Folder::CommonFiles},
                                        {"AppData", platform::Folder::AppData},
                                        {"CommonAppData", platform::Folder::CommonAppData},
                                        {"LocalAppData", platform::Folder::LocalAppData}};

std::string valueOf (const BuiltinName& builtin)
{
    switch (builtin.source)
    {
    case Source::Computer: return platform::computerName ();
    case Source::User: return CwUserContext::GetUserName ().value_or ("");
    case Source::Folder: return platform::specialFolder (builtin.folder).value_or ("");
    case Source::Date:
    {
        std::string date = CuStuff::FormatDate (0, builtin.mode);
        std::erase (date, ',');
        return date;
    }
    case Source::Time:
    {
        std::string time = CuStuff::FormatTime (0, builtin.mode);
        std::ranges::replace (time, ':', '_'); // so that it fits into file names
        return time;
    }
    }
    return {};
}

struct BuiltinValues
{
    std::recursive_mutex mutex; // a value can need a text, whose language is a setting, which may name a variable
    bool filled = false;
    std::array<std::string, std::size (builtinNames)> texts;
};
BuiltinValues& builtinValues ()
{
    static BuiltinValues& values = *new BuiltinValues; // for reports at exit
    return values;
}

std::optional<std::string> lookupBuiltin (std::string_view name)
{
    const auto found =
        std::ranges::find_if (builtinNames, [&] (const auto& builtin) { return CuStrIEqual (builtin.name, name); });
    if (found == std::end (builtinNames))
        return std::nullopt;
    const std::scoped_lock lock (builtinValues ().mutex);
    CuStuff::FillBuiltinVariables (false);
    return builtinValues ().texts[found - std::begin (builtinNames)];
}

std::optional<std::string> lookupRegistry (std::string_view path)
{
    const CuMsgSuppress quiet;
    const auto value = CwReg::QueryValue (path);
    if (!value)
        return std::nullopt;
    switch (value->Type ())
    {
    case CwReg::Sz: return value->Text ();
    case CwReg::ExpandSz: return CuStuff::ExpandVariables (value->Text (), CuStuff::FromEnvironment);
    case CwReg::DWord:
    case CwReg::DWordBigEndian:
    case CwReg::QWord: return CuFormat ("[*]", static_cast<std::int64_t> (value->Number ()));
    default: return std::nullopt;
    }
}

// The name is that of the file, the section and the key, with "|" between them.
std::optional<std::string> lookupIni (std::string_view name)
{
    const std::size_t section = name.find ('|'), key = name.rfind ('|');
    if (section == key) // also where there is none
        return std::nullopt;
    const CuMsgSuppress quiet;
    CuIni file;
    return file.Open (CuPath::FromHostForm (name.substr (0, section)), false)
               ? file.GetString (name.substr (section + 1, key - section - 1), name.substr (key + 1))
               : std::nullopt;
}
}

void CuStuff::FillBuiltinVariables (bool refresh)
{
    BuiltinValues& values = builtinValues ();
    const std::scoped_lock lock (values.mutex);
    if (values.filled && !refresh)
        return;
    values.filled = true;
    const CuMsgSuppress quiet;
    std::ranges::transform (builtinNames, values.texts.begin (), valueOf);
}

std::optional<std::string> CuStuff::LookupVariable (std::string_view name, unsigned sources,
                                                    const CuNameValueList* list)
{
    if (list && (sources & ListFirst))
        if (auto value = list->Get (name))
            return value;
    if (sources & FromEnvironment)
        if (auto value = GetEnvironmentVar (name))
            return value;
    if (sources & FromBuiltin)
        if (auto value = lookupBuiltin (name))
            return value;
    if (sources & FromRegistry)
        if (auto value = lookupRegistry (name))
            return value;
    if (sources & FromIni)
        if (auto value = lookupIni (name))
            return value;
    return list && !(sources & ListFirst) ? list->Get (name) : std::nullopt;
}

std::string CuStuff::ExpandVariables (std::string_view text, unsigned sources, const CuNameValueList* list,
                                      char delimiter)
{
    const auto lookup = [&] (std::string_view name) { return LookupVariable (name, sources, list); };
    return ExpandPercentVars (text, lookup, {.delimiter = delimiter, .escape = true}).value_or ("");
}

std::optional<std::string> CuStuff::ExpandNested (std::string_view text, bool strict, unsigned sources)
{
    const auto lookup = [&] (std::string_view name) { return LookupVariable (name, sources); };
    return ExpandPercentVars (text, lookup, {.strict = strict, .recursive = true});
}

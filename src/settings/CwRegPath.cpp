#include "settings/CwRegPath.h"

#include "base/CuFail.h"
#include "base/CuStr.h"
#include "platform/system.h"

#include <array>

std::atomic<int> CwReg::RedirectionOffDepth = 0;

namespace
{
namespace registry = platform::registry;
using CwReg::View;

struct RootRow
{
    std::string_view name, shortName; // with a backslash
    registry::Root root;
    bool hasViews;
};

constexpr std::array<RootRow, 5> roots = {{
    {"HKEY_LOCAL_MACHINE\\", "HKLM\\", registry::Root::localMachine, true},
    {"HKEY_CURRENT_USER\\", "HKCU\\", registry::Root::currentUser, true},
    {"HKEY_CLASSES_ROOT\\", "HKCR\\", registry::Root::classesRoot, true},
    {"HKEY_USERS\\", "HKU\\", registry::Root::users, false},
    {"HKEY_CURRENT_CONFIG\\", "HKCC\\", registry::Root::currentConfig, false},
}};

constexpr CuText unknownRoot {
    R"(Der Name des Registry-Schlüssels "[*]" ist unzulässig (der Root-Schlüssel wurde nicht erkannt).)",
    R"(Invalid registry key "[*]" (unknown root key).)"};

struct FoundRoot
{
    const RootRow* row;
    View view;
    std::string_view name; // the one of its names that the path uses
    std::string_view subkey;
    bool isBare; // no backslash behind the root
};

std::optional<FoundRoot> findRoot (std::string_view path)
{
    if (path.starts_with ('\\'))
        path.remove_prefix (1);
    const std::size_t end = path.find ('\\');
    const std::string_view written = path.substr (0, end);
    const View view = written.ends_with ("32") ? View::Bits32 : written.ends_with ("64") ? View::Bits64 : View::Plain;
    const std::string_view name = written.substr (0, written.size () - (view == View::Plain ? 0 : 2));
    const bool isBare = end == std::string_view::npos;
    for (const RootRow& row : roots)
        for (const std::string_view known : {row.name, row.shortName})
            if ((row.hasViews || view == View::Plain) && CuStrIEqual (name, known.substr (0, known.size () - 1)))
                return FoundRoot {&row, view, known, isBare ? "" : path.substr (end + 1), isBare};
    return std::nullopt;
}

// Cuts "\\computer\" off and returns "\\computer"; empty for this computer, nothing when no name is there.
std::optional<std::string_view> takeComputer (std::string_view& path)
{
    if (!path.starts_with ("\\\\"))
        return "";
    const std::size_t end = path.find ('\\', 2);
    if (end == std::string_view::npos || end == 2)
        return std::nullopt;
    const std::string_view computer = path.substr (0, end);
    path.remove_prefix (end + 1);
    return computer;
}

registry::View viewOf (View written)
{
    const platform::SystemTable& system = platform::systemTable ();
    if (system.major == 5 && system.minor == 0) // knows no views
        return registry::View::program;
    if (written == View::Plain)
        return CwReg::RedirectionOffDepth > 0 ? registry::View::bits64 : registry::View::program;
    return written == View::Bits64 ? registry::View::bits64 : registry::View::bits32;
}
}

std::vector<CwReg::RootName> CwReg::RootNames ()
{
    std::vector<RootName> names;
    for (const RootRow& row : roots)
        names.push_back (
            {row.name.substr (0, row.name.size () - 1), row.shortName.substr (0, row.shortName.size () - 1)});
    return names;
}

std::optional<CwReg::Key> CwReg::OpenRoot (std::string_view path)
{
    std::string_view rest = path;
    const auto computer = takeComputer (rest);
    const auto root = computer ? findRoot (rest) : std::nullopt;
    if (!root)
    {
        const bool isBare = rest.find ('\\') == std::string_view::npos;
        CuFail (computer ? 10501 : 10535, unknownRoot,
                computer ? std::string (rest).append (isBare, '\\') : std::string (path));
        return std::nullopt;
    }
    const Key key {{root->row->root, viewOf (root->view), root->subkey}, root->row->name};
    if (computer->empty ())
        return key;
    if (registry::connect (*computer))
        return Key {key.place, "\\\\UNC\\???\\"};
    const CuSysError reason ("RegConnectRegistry");
    CuFail (10539,
            {R"(Fehler beim Zugriff auf den Registry-Schlüssel "[*]" des Rechners "[*]": [*])",
             R"(Couldn't open registry key "[*]" on the remote computer "[*]": [*])"},
            root->row->hasViews ? root->row->name : root->name, *computer, reason);
    return std::nullopt;
}

std::optional<CwReg::KeyAndEntry> CwReg::SplitEntryPath (std::string_view path, Entry entry)
{
    const auto key = OpenRoot (path);
    if (!key)
        return std::nullopt;
    if (entry)
        return KeyAndEntry {*key, *entry};
    const std::string_view subkey = key->place.subkey;
    const std::size_t end = subkey.rfind ('\\');
    if (end == std::string_view::npos)
    {
        CuFail (10541,
                {R"(Der Registry-Pfad "[*]" ist ungültig (er enthält keinen Eintrags-Namen).)",
                 R"(Missing entry name in "[*]".)"},
                path);
        return std::nullopt;
    }
    KeyAndEntry split {*key, subkey.substr (end + 1)};
    split.place.subkey = subkey.substr (0, end);
    return split;
}

std::string CwReg::ParseKeyPath (std::string_view path, View wanted, View* view)
{
    if (view)
        *view = View::Plain;
    std::string_view rest = path;
    const auto root = takeComputer (rest) ? findRoot (rest) : std::nullopt;
    if (!root || root->isBare)
        return std::string (path);
    if (view)
        *view = root->view;
    std::string result (root->row->name);
    if (root->row->hasViews && wanted != View::Plain)
        result.insert (result.size () - 1, wanted == View::Bits32 ? "32" : "64");
    return result.append (root->subkey);
}

std::optional<std::string> CwReg::ValidateKeyPath (std::string_view path)
{
    if (path.empty ())
        return std::nullopt;
    if (!takeComputer (path))
        return CuFormat ({"Ungültige Angabe eines Remote-Rechners im Registry-Schlüssel.",
                          "The registry key's remote name is invalid."});
    const auto root = findRoot (path);
    if (!root || root->isBare)
        return CuFormat (
            {"Ungültiger Root-Schlüssel (HKEY_LOCAL_MACHINE, HKEY_CURRENT_USER, ...) im Registry-Schlüssel.",
             "The registry key's root key (HKEY_LOCAL_MACHINE, HKEY_CURRENT_USER, ...) is invalid."});
    const std::size_t doubled = root->subkey.find ("\\\\");
    if (doubled == std::string_view::npos)
        return std::nullopt;
    return CuFormat ({R"([*] ist kein gültiger Bestandteil eines Registry-Schlüssels: "[*]")",
                      R"([*] is not a valid part of a registry key: "[*]")"},
                     "\\\\", root->subkey.substr (doubled));
}

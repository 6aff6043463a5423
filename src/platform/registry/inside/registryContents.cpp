/*
 * Holds the keys and values that a registry starts with and searches them by folded path and name.
 * The list is built afresh for each call; fillWithStart writes the same one into a store, so both
 * agree.
 */
#include "platform/registry/inside/registryContents.h"

#include "platform/error.h"
#include "platform/system.h"

namespace platform::registry
{
std::vector<StartValue> startContents (bool machine)
{
    constexpr std::uint32_t text = 1, expandableText = 2;
    const std::string own = '\\' + std::string (ownHive);
    if (!machine)
        return {{"\\.DEFAULT\\Environment"}, {own + "\\Environment"}, {own + "\\Software"}};

    const std::string version = "\\SOFTWARE\\Microsoft\\Windows NT\\CurrentVersion";
    const std::string control = "\\SYSTEM\\CurrentControlSet\\Control";
    return {
        {"\\SOFTWARE\\Classes"},
        {"\\SOFTWARE\\Clients"},
        {"\\SOFTWARE\\Policies"},
        {"\\SOFTWARE\\WOW6432Node\\Microsoft\\Windows NT"},
        {version, "ProductName", text, "Windows 10 Pro"},
        {version, "CurrentVersion", text, "6.3"},
        {version, "ReleaseId", text, systemTable ().releaseId},
        {control + "\\Session Manager\\Environment", "Path", expandableText, "%SystemRoot%\\system32;%SystemRoot%"},
        {"\\SYSTEM\\CurrentControlSet\\Hardware Profiles\\Current"},
    };
}

bool isStartKey (const StoredPath& key)
{
    const std::string below = key.folded + '\\';
    for (const StartValue& start : startContents (key.machine))
        if ((foldName (start.key) + '\\').starts_with (below))
            return true;
    return fail (error::fileNotFound);
}

std::optional<StartValue> findStartValue (const StoredPath& key, std::string_view name)
{
    const std::string folded = foldName (name);
    // Entries of type 0 stand for a key alone; without that test an empty name would find them.
    // The list belongs to this call, so the entry can be moved out.
    for (StartValue& start : startContents (key.machine))
        if (start.type && foldName (start.key) == key.folded && foldName (start.name) == folded)
            return std::move (start);
    setLastError (error::fileNotFound);
    return std::nullopt;
}
}

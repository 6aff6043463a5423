#include "script/builtins/values/CwSWmiStore.h"

#include "platform/users/accounts.h"

#include <algorithm>

namespace
{
constexpr std::string_view onlyNamespace = "root\\cimv2";

// The text of a key between quotes, or a bare one.
std::optional<std::string> readKey (std::string_view text)
{
    if (text.empty () || (text[0] != '"' && text[0] != '\''))
        return std::string (text);
    const char quote = text[0];
    std::string key;
    for (std::size_t i = 1; i < text.size (); ++i)
    {
        if (text[i] == quote)
            return i + 1 == text.size () ? std::optional (key) : std::nullopt;
        if (text[i] == '\\' && i + 1 < text.size ())
            ++i;
        key += text[i];
    }
    return std::nullopt;
}
}

std::string CwSWmiStore::TextOf (const CwSVariant& value)
{
    if (const auto* const number = std::get_if<std::int64_t> (&value))
        return std::to_string (*number);
    const auto* const text = std::get_if<std::string> (&value);
    return text ? *text : std::string ();
}

std::optional<CwSVariant> CwSWmiStore::Object::Get (std::string_view name) const
{
    const std::string full = "\\\\" + platform::computerName () + '\\' + std::string (onlyNamespace);
    const std::pair<std::string_view, std::string> system[] {{"__CLASS", std::string (type->name)},
                                                             {"__RELPATH", path},
                                                             {"__PATH", full + ':' + path},
                                                             {"__NAMESPACE", std::string (onlyNamespace)},
                                                             {"__SERVER", platform::computerName ()}};
    for (const auto& [known, value] : system)
        if (CuStrIEqual (known, name))
            return value;
    return properties.Get (name);
}

const CwSWmiStore::Class* CwSWmiStore::FindClass (std::string_view name)
{
    const auto found =
        std::ranges::find_if (Classes (), [&] (const Class& type) { return CuStrIEqual (type.name, name); });
    return found == Classes ().end () ? nullptr : &*found;
}

CwSWmiStore::Status CwSWmiStore::Connect (std::string_view resource, bool withUser)
{
    if (resource.starts_with ("\\\\"))
    {
        const std::size_t end = std::min (resource.find ('\\', 2), resource.size ());
        if (!platform::isThisComputer (resource.substr (2, end - 2)))
            return Status::NoServer;
        resource.remove_prefix (std::min (end + 1, resource.size ()));
    }
    std::string path (resource);
    std::ranges::replace (path, '/', '\\');
    if (!CuStrIEqual (path, onlyNamespace))
        return Status::InvalidNamespace;
    return withUser ? Status::LocalCredentials : Status::Done;
}

CwSWmiStore::Status CwSWmiStore::GetObject (std::string_view path, Object& object)
{
    // The namespace may stand in front.
    const std::size_t end = path.find_first_of (".=");
    if (const std::size_t colon = path.find (':'); colon < end)
        path.remove_prefix (colon + 1);
    const std::size_t nameEnd = std::min (path.find_first_of (".="), path.size ());
    const Class* const type = FindClass (path.substr (0, nameEnd));
    if (!type)
        return Status::InvalidClass;
    if (nameEnd == path.size ())
    {
        object = {type, std::string (type->name), {}};
        for (const std::string_view name : type->properties)
            object.properties.Set (name, {});
        return Status::Done;
    }

    const std::size_t equal = path.find ('=', nameEnd);
    const std::string_view key =
        equal == path.npos || equal == nameEnd ? type->key : path.substr (nameEnd + 1, equal - nameEnd - 1);
    const auto wanted = equal == path.npos ? std::nullopt : readKey (path.substr (equal + 1));
    if (!wanted || !CuStrIEqual (key, type->key))
        return Status::InvalidObjectPath;
    for (Object& each : type->objects ())
        if (CuStrIEqual (TextOf (*each.Get (key)), *wanted))
        {
            object = std::move (each);
            return Status::Done;
        }
    return Status::NotFound;
}

CwSWmiStore::Status CwSWmiStore::Execute (const Method& method, const Object& object, const Values& parameters,
                                          Values& results)
{
    const bool isClass = object.path == object.type->name;
    return isClass == method.isStatic ? method.run (object, parameters, results) : Status::InvalidParameters;
}

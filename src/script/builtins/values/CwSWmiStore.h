// The machine as management data: classes of objects with properties, methods, and a language of queries.
//
// Definitions ask the management service of the system that they were written for. This store answers in its place,
// with the same classes and error codes, from what the host tells at that moment: a property that the host does not
// give is there, but null. It knows this machine only. Names count without regard to case.
#pragma once

#include "base/CuNamedList.h"

#include <cstdint>
#include <functional>
#include <string>
#include <string_view>
#include <variant>
#include <vector>

// What a property can hold; monostate is null.
using CwSVariant = std::variant<std::monostate, bool, std::int64_t, double, std::string, std::vector<std::string>>;

namespace CwSWmiStore
{
enum class Status : std::uint32_t
{
    Done = 0,
    Failed = 0x80041001,
    NotFound = 0x80041002,
    InvalidNamespace = 0x8004100E,
    InvalidClass = 0x80041010,
    InvalidQuery = 0x80041017,
    InvalidMethod = 0x8004102E,
    InvalidParameters = 0x8004102F,
    InvalidObjectPath = 0x8004103A,
    LocalCredentials = 0x80041064, // a user is named only for other computers
    NoServer = 0x800706BA
};

using Values = CuNamedList<CwSVariant>;
struct Class;

struct Object
{
    const Class* type = nullptr;
    std::string path; // within the namespace
    Values properties;

    // A property, or a system property such as __PATH.
    std::optional<CwSVariant> Get (std::string_view name) const;
};

struct Method
{
    std::string_view name;
    std::vector<std::string_view> parameters;
    std::function<Status (const Object& object, const Values& parameters, Values& results)> run;
    bool isStatic = false; // called on the class
};

struct Class
{
    std::string_view name;
    std::string_view key; // the property that tells its objects apart
    std::vector<std::string_view> properties;
    std::function<std::vector<Object> ()> objects;
    std::vector<Method> methods {};
};

const std::vector<Class>& Classes ();
const Class* FindClass (std::string_view name);

// Whether a resource such as \\computer\root\cimv2 can be reached.
Status Connect (std::string_view resource, bool withUser);

Status Query (std::string_view text, std::vector<Object>& found);

// The characters of a text or a number; empty for everything else.
std::string TextOf (const CwSVariant& value);

// A class, whose properties are null, or an object: Win32_Service.Name="cron".
Status GetObject (std::string_view path, Object& object);

// On an object, or on the class for a method that wants it.
Status Execute (const Method& method, const Object& object, const Values& parameters, Values& results);
}

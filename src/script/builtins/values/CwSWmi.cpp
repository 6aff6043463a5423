#include "script/builtins/values/CwSWmi.h"

#include "base/CuFail.h"
#include "platform/users/accounts.h"

#include <algorithm>

namespace
{
using CwSWmiStore::Status;

const CwSObjectKind kind (CwSType::Wmi, [] () -> CwSRefVar* { return new CwSWmi; });

constexpr CuSpec asCode {8, CuSpec::Hexadecimal | CuSpec::ZeroFill};

struct StatusText
{
    Status status;
    CuText text;
};
constexpr StatusText statusTexts[] {
    {Status::Failed, {"Allgemeiner Fehler", "Generic failure"}},
    {Status::NotFound, {"Nicht gefunden", "Not found"}},
    {Status::InvalidNamespace, {"Ungültiger Namespace", "Invalid namespace"}},
    {Status::InvalidClass, {"Ungültige Klasse", "Invalid class"}},
    {Status::InvalidQuery, {"Ungültige Abfrage", "Invalid query"}},
    {Status::InvalidMethod, {"Ungültige Methode", "Invalid method"}},
    {Status::InvalidParameters, {"Ungültige Methodenparameter", "Invalid method parameters"}},
    {Status::InvalidObjectPath, {"Ungültiger Objektpfad", "Invalid object path"}},
    {Status::NoServer, {"Der RPC-Server ist nicht verfügbar.", "The RPC server is unavailable."}}};

// Adds what a code of the store means.
void FormatWmiError (Status status)
{
    const auto known = std::ranges::find (statusTexts, status, &StatusText::status);
    if (known == std::end (statusTexts))
        return;
    CuFail (0, {"WMI-Fehler: [*] (Facility \"[*]\")", "WMI error: [*] (facility \"[*]\")"}, known->text,
            status == Status::NoServer ? "Win32" : "WMI");
}

// Reports a failure of the store: its meaning, then the line of the operation with the code behind the other arguments.
template <class... Arguments>
bool failStatus (int id, Status status, const CuText& pattern, const Arguments&... arguments)
{
    FormatWmiError (status);
    return CuFail (id, pattern, arguments..., asCode, static_cast<std::uint32_t> (status));
}

constexpr CuText searchError {"Fehler bei der Suche im WMI: [*]", "Error while searching WMI: [*]"};
constexpr CuText methodError {"Fehler beim Aufruf der Methode: [*]", "Error calling method: [*]"};
constexpr CuText noData {"Es liegen keine aktuellen Daten mehr vor.", "There are no more data available."};
}

CwSValue VariantToValue (const CwSVariant& variant)
{
    CwSValue value;
    if (const auto* const truth = std::get_if<bool> (&variant))
        value.SetBool (*truth);
    else if (const auto* const whole = std::get_if<std::int64_t> (&variant))
        value.SetInteger (*whole);
    else if (const auto* const fraction = std::get_if<double> (&variant))
        value.SetFloat (*fraction);
    else if (const auto* const text = std::get_if<std::string> (&variant))
        value.SetString (*text);
    else if (const auto* const texts = std::get_if<std::vector<std::string>> (&variant))
        for (CwSList& list = value.Create<CwSMultiSz> (); const std::string& each : *texts)
            list.AddString (each);
    return value;
}

bool ValueToVariant (const CwSValue& value, CwSVariant& variant)
{
    if (!value.Is (CwSType::String))
        return CuFail (15946,
                       {"Werte vom Typ [*] werden derzeit nicht unterstützt.",
                        "Values of type [*] are currently not supported."},
                       CwSTypeDesc::InitFromValue (value).GetName ());
    variant = std::string (value.GetString ());
    return true;
}

void CwSWmi::ReleaseQuery () noexcept
{
    found_.clear ();
    current_.reset ();
}

bool CwSWmi::CheckConnected (int id) const
{
    return isConnected_ || CuFail (id, {"Für dieses Objekt wurde noch keine Verbindung zu WMI hergestellt.",
                                        "This object has not been connected to WMI yet."});
}

bool CwSWmi::Connect (std::string_view resource, std::string_view user)
{
    ReleaseQuery ();
    isConnected_ = false;
    connection_.clear ();
    const std::string ownName = "\\\\" + platform::computerName () + '\\';
    const std::string_view local = resource.substr (CuStartsWith (resource, ownName) ? ownName.size () : 0);
    Status status = CwSWmiStore::Connect (local, !user.empty ());
    if (status == Status::LocalCredentials)
        status = CwSWmiStore::Connect (local, false);
    if (status != Status::Done)
        return failStatus (15920, status,
                           {"Fehler beim Herstellen der Verbindung zu \"[*]\": [*]",
                            "Could not establish a connection with \"[*]\": [*]"},
                           local);
    isConnected_ = true;
    connection_ = resource;
    return true;
}

bool CwSWmi::FindFirst (std::string_view query, bool& found)
{
    found = false;
    if (!CheckConnected (15967))
        return false;
    ReleaseQuery ();
    if (const Status status = CwSWmiStore::Query (query, found_); status != Status::Done)
        return failStatus (15921, status, searchError);
    std::ranges::reverse (found_);
    found = FindNext ();
    return true;
}

bool CwSWmi::FindNext ()
{
    if (found_.empty ())
    {
        ReleaseQuery ();
        return false;
    }
    current_ = std::move (found_.back ());
    found_.pop_back ();
    return true;
}

bool CwSWmi::Get (std::string_view name, CwSValue& value) const
{
    if (!current_)
        return CuFail (15924, noData);
    const std::optional<CwSVariant> variant = current_->Get (name);
    if (!variant)
        return failStatus (
            15924, Status::NotFound,
            {"Fehler bei der Abfrage des Attributes \"[*]\": [*]", "Error while retrieving attribute \"[*]\": [*]"},
            name);
    value = VariantToValue (*variant);
    return true;
}

bool CwSWmi::GetNames (CwSList& names) const
{
    if (!current_)
        return CuFail (15925, noData);
    for (const auto& property : current_->properties)
        names.AddString (property.name);
    return true;
}

bool CwSWmi::GetObject (std::string_view path)
{
    if (!CheckConnected (15943))
        return false;
    ReleaseQuery ();
    CwSWmiStore::Object object;
    if (const Status status = CwSWmiStore::GetObject (path, object); status != Status::Done)
        return failStatus (15943, status, searchError);
    current_ = std::move (object);
    return true;
}

bool CwSWmi::ReadParameters (const CwSWmiStore::Method& method, std::span<const CwSValue> items,
                             CwSWmiStore::Values& parameters) const
{
    if (method.parameters.empty () && !items.empty ())
        return CuFail (15944, {"Die WMI-Methode hat keine Eingabeparameter; beim Aufruf dürfen daher auch keine "
                               "Parameter angegeben werden.",
                               "The WMI method does ot specify any parameters."});
    for (std::size_t i = 0; i < items.size (); i += 3)
    {
        CwSValue name = items[i], kind = items[i + 1], value = items[i + 2];
        value.UnwrapAll ();
        CwSVariant variant;
        if (!CwSValue::ConvertToType (0, name, CwSType::String) ||
            !CwSValue::ConvertToType (0, kind, CwSType::Integer) || !ValueToVariant (value, variant))
            return CuFail (0, {"Fehler bei der Konvertierung von Parameter [*]:", "Error converting parameter [*]:"},
                           i / 3 + 1);
        if (std::ranges::none_of (method.parameters,
                                  [&] (std::string_view each) { return CuStrIEqual (each, name.GetString ()); }))
            return failStatus (15948, Status::NotFound, methodError);
        parameters.Set (name.GetString (), std::move (variant));
    }
    return true;
}

bool CwSWmi::CallMethod (std::string_view className, std::string_view methodName, std::string_view path,
                         std::span<const CwSValue> items, CwSDynStruct* results)
{
    if (items.size () % 3 != 0)
        return CuFail (15944,
                       {"Jeder Parameter der Methode muß durch drei Werte beschrieben werden (Name, Typ, Wert).",
                        "Each parameter of the method must be described by three items (name, type, value)."});
    if (!GetObject (className))
        return CuFail (0,
                       {"Fehler beim Zugriff auf die WMI-Klasse \"[*]\":", "Could not access the WMI class \"[*]\":"},
                       className);
    CwSWmiStore::Object object = *current_;
    if (!path.empty ())
        if (const Status status = CwSWmiStore::GetObject (path, object); status != Status::Done)
        {
            failStatus (0, status, searchError);
            return CuFail (
                15969,
                {"Fehler beim Zugriff auf das WMI-Objekt \"[*]\":", "Could not access the WMI object \"[*]\":"},
                path);
        }

    const auto& methods = current_->type->methods;
    const auto method = std::ranges::find_if (methods, [&] (const CwSWmiStore::Method& each)
                                              { return CuStrIEqual (each.name, methodName); });
    if (method == methods.end ())
        return failStatus (15944, Status::NotFound, methodError);
    CwSWmiStore::Values parameters, returned;
    if (!ReadParameters (*method, items, parameters))
        return false;
    if (const Status status = CwSWmiStore::Execute (*method, object, parameters, returned); status != Status::Done)
        return failStatus (15949, status, methodError);

    for (std::size_t i = 0; results && i < results->Values ().size (); ++i)
    {
        const std::string_view name = results->Layout ().members[i].name;
        const CwSVariant* const variant = returned.Find (name);
        if (!variant)
            failStatus (15950, Status::NotFound, methodError);
        CwSValue value = variant ? VariantToValue (*variant) : CwSValue ();
        if (!variant || (value.IsGiven () && !CwSValue::ConvertToType (0, value, results->Layout ().members[i].type)))
            return CuFail (
                0, {"Fehler beim Ermitteln des Rückgabewertes \"[*]\":", "Error retrieving resturn value \"[*]\":"},
                name);
        if (!value.IsGiven ())
            value.InitFromType (results->Layout ().members[i].type);
        results->Values ()[i] = std::move (value);
    }
    return true;
}

// WMI: a script's connection to the management data of the machine (CwSWmiStore), and the results of its latest query.
//
// Those operations that fail have reported why, with the code of the store and what it means. The current object is one
// that a query found, or what was asked for by its path.
#pragma once

#include "script/builtins/values/CwSWmiStore.h"
#include "script/value/CwSDynStruct.h"
#include "script/value/CwSList.h"

#include <optional>
#include <span>
#include <string>
#include <string_view>

// Between the data of the store and the values of scripts. Only texts go to the store.
CwSValue VariantToValue (const CwSVariant& variant);
bool ValueToVariant (const CwSValue& value, CwSVariant& variant); // false after a message

class CwSWmi : public CwSRefVar
{
public:
    static constexpr CwSType type = CwSType::Wmi;

    // On this machine a user and a password change nothing: the connection is that of the program's own user.
    bool Connect (std::string_view resource, std::string_view user);
    const std::string& GetConnection () const noexcept { return connection_; } // as the script named it

    // True in `found` when there is one more result; at the end, the query is over.
    bool FindFirst (std::string_view query, bool& found);
    bool FindNext ();

    bool Get (std::string_view name, CwSValue& value) const;
    bool GetNames (CwSList& names) const;
    bool GetObject (std::string_view path);

    // Items are the names, types and values of the parameters, three for each. The members of `results` are filled with
    // what the method returns under their names.
    bool CallMethod (std::string_view className, std::string_view method, std::string_view path,
                     std::span<const CwSValue> items, CwSDynStruct* results);

private:
    bool CheckConnected (int id) const;
    void ReleaseQuery () noexcept;
    bool ReadParameters (const CwSWmiStore::Method& method, std::span<const CwSValue> items,
                         CwSWmiStore::Values& parameters) const;

    std::string connection_;
    bool isConnected_ = false;
    std::vector<CwSWmiStore::Object> found_; // last one first
    std::optional<CwSWmiStore::Object> current_;
};

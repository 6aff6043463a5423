// RFIND: the subkeys or the entries of a registry key, one after the other; or those of a registry file.
//
// A file that was loaded takes the place of the registry until it is unloaded. In a file a search for keys goes through
// all keys from the given one on, not through its subkeys.
#pragma once

#include "base/CuStr.h"
#include "script/value/CwSValue.h"
#include "settings/CwRegFile.h"

#include <cstddef>
#include <cstdint>
#include <memory>
#include <optional>
#include <span>
#include <string>
#include <string_view>
#include <unordered_map>
#include <vector>

class CwSRFind : public CwSRefVar
{
public:
    static constexpr CwSType type = CwSType::RFind;

    // Whether there is one; nothing after a message, also for a key that is not in the registry.
    std::optional<bool> FindFirst (std::string_view key, bool keys);
    std::optional<bool> FindEntry (std::string_view key, std::string_view entry);
    std::optional<bool> FindNext ();

    // From now on searches the file of another object, which is at one of the file's keys, for the entries of that key.
    bool FindFirstEntryInKey (const CwSRFind& other);

    struct LoadOptions
    {
        bool withPlaceholders = false; // what is no value is kept as it stands there
        bool keepDeleteCommands = false;
        unsigned sources = 0; // where variables come from, see CuExpand.h; 0 for all
        CuNameValueList variables;
        CwReg::ShowProgress progress;
    };
    bool LoadFile (std::string_view path, const LoadOptions& options);
    void Unload ();

    // What the search is at. Each gives nothing after a message.
    std::optional<std::string> GetName () const;
    std::optional<std::int64_t> GetType () const;
    std::optional<CwRegValue> GetValue () const;
    std::optional<std::string> GetS () const;
    std::optional<std::int64_t> GetDW () const;
    std::optional<CwRegValue::Texts> GetMS () const;
    std::optional<std::string> GetPlaceHolder () const;
    std::optional<bool> DeleteCmd () const;

    bool IsAtPlaceHolder () const noexcept;

private:
    static constexpr std::size_t none = static_cast<std::size_t> (-1);

    struct File
    {
        File () = default;
        explicit File (CwRegTree tree);

        CwRegTree keys;
        std::unordered_map<std::string, std::vector<std::size_t>, CuNameHash, CuNameEqual> places; // by full path
    };

    void Reset () noexcept;
    bool HasCurrent () const noexcept;
    bool CheckActive (bool entriesOnly) const;
    const CwRegFileKey& Key () const noexcept { return file_->keys[key_]; }
    const CwRegFileEntry& Entry () const noexcept { return Key ().entries[entry_]; }
    bool SetEntry (std::size_t entry) noexcept;                          // false, and none, behind the last one
    std::span<const std::size_t> FindKeys (std::string_view path) const; // a file may name its root in several ways

    bool isKeySearch_ = false;

    // In the registry.
    CwRegEnum enumerator_;
    std::string path_;
    std::optional<std::string> name_;

    // In a file. Others may hold it as well.
    std::shared_ptr<const File> file_;
    bool withPlaceholders_ = false, withDeleteCommands_ = false;
    std::size_t key_ = none, entry_ = none;
};

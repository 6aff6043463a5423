// The program's way into the registry: keys and values named by paths such as HKLM64\Software\Morvane\Control\Language.
//
// A path is [\\computer\]ROOT\subkey. Roots have a long and a short name; the suffixes 32 and 64 choose the tree of
// the 32-bit or of the 64-bit programs. A value is named by its key and its entry name; without an entry, the last
// piece of the path is the entry name. The empty entry name stands for the key's default value.
//
// Failures are added to the thread's messages before a call returns false or nothing.
#pragma once

#include "platform/registry/registry.h"
#include "settings/CwRegValue.h"

#include <atomic>
#include <functional>
#include <initializer_list>
#include <optional>

namespace CwReg
{
using Entry = std::optional<std::string_view>;

// While above 0, paths without a suffix name the tree of the 64-bit programs. Scripts raise and lower it.
extern std::atomic<int> RedirectionOffDepth;

bool SetValue (std::string_view path, Entry entry, std::string_view data, std::uint32_t type);
bool WriteValue (std::string_view path, Entry entry, const CwRegValue& value);
bool SetUInt32 (std::string_view path, Entry entry, std::uint32_t number);
bool DeleteValue (std::string_view path, Entry entry = {});

// A value that is not there, or is not of an accepted type, is a failure. REG_SZ accepts REG_EXPAND_SZ as well; no
// types accept all but REG_NONE, which counts as missing unless it is named.
std::optional<CwRegValue> QueryValue (std::string_view path, Entry entry = {},
                                      std::initializer_list<std::uint32_t> accepted = {});

// A value of any type, REG_NONE included.
std::optional<CwRegValue> QueryAnyValue (std::string_view path, Entry entry = {});

// REG_SZ or REG_EXPAND_SZ, as stored.
std::optional<std::string> GetString (std::string_view path, Entry entry = {});
std::optional<std::uint32_t> GetUInt32 (std::string_view path, Entry entry = {});

// A number of any type.
std::optional<std::uint64_t> GetNumber (std::string_view path, Entry entry = {});
std::optional<std::vector<std::string>> GetMultiString (std::string_view path, Entry entry = {});

// Questions are answered through `exists` and `type`, and fail only where there is no answer. What is not there is no
// failure; a value that is not there has no type.
bool ValueInfo (std::string_view path, Entry entry, std::optional<std::uint32_t>& type);
bool ValueExists (std::string_view path, Entry entry, bool& exists, std::optional<std::uint32_t> type = {});
bool KeyExists (std::string_view path, bool& exists);

// Makes every level that is missing; `created` hears the full name of each, parents first.
bool CreateKey (std::string_view path, const std::function<void (std::string_view key)>& created = {});

// Adds all that the source holds, subkeys included, to the target.
bool CopyKey (std::string_view source, std::string_view target);

// With all its subkeys. A key that is not there counts as deleted; roots stay.
bool DeleteKey (std::string_view path);

// UTC, in units of 100 ns since 1601.
std::optional<std::uint64_t> GetKeyLastWrite (std::string_view path);

enum class View : std::uint8_t
{
    Plain,
    Bits32,
    Bits64
};

// The path with the long name of its root and without computer; the root gets the suffix of `wanted`, and `view` tells
// which one it had. A path without a known root comes back as it is.
std::string ParseKeyPath (std::string_view path, View wanted = View::Plain, View* view = nullptr);

// Why a text that somebody entered is no key path; nothing when it is one, or is empty.
std::optional<std::string> ValidateKeyPath (std::string_view path);
}

// Texts of type REG_SZ.
bool CuRegSetStr (std::string_view path, CwReg::Entry entry, std::string_view text);
bool CuRegSetStr (std::string_view entryPath, std::string_view text);
std::optional<std::string> CuRegGetStr (std::string_view entryPath);

// Walks the entries or the subkeys of one key.
class CwRegEnum
{
public:
    // Entries in the order of their creation. At the end the name is nothing, and the next call starts again.
    bool OpenValues (std::string_view path);
    bool NextValue (std::optional<std::string>& name);
    void CloseValues () noexcept { values_.reset (); }

    // Subkeys as they were when opened. Behind the last one comes nothing, then the first again.
    bool OpenSubkeys (std::string_view path);
    std::optional<std::string> NextSubkey ();
    void Close () noexcept { subkeys_.clear (); }

private:
    std::string path_;
    std::optional<platform::registry::ValueNames> values_;
    unsigned valueNumber_ = 0;
    std::vector<std::string> subkeys_;
    std::size_t nextSubkey_ = 0;
};

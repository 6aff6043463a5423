// The registry: keys that hold values and further keys, shared by all programs of this machine.
//
// Every call is a transaction of its own: other processes see its whole effect or nothing of it, and it stays whatever
// happens to the program. The disk has it 50 ms later at most, and before the program ends or starts another one: what
// a power failure takes are the latest writes. Names count without regard to case, which they keep; value data is kept
// byte for byte, with its type number. Calls that fail leave their number in lastError: 2 for a key or value that is
// not there, 5 where this user must not write, and for the roots, which cannot be deleted.
#pragma once

#include "platform/error.h"

#include <cstdint>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

namespace platform::registry
{
// Where nobody can lock the files, as on some network drives: they can be read there, but not written.
inline constexpr ErrorCode lockFailed = 167;

enum class Root : std::uint32_t
{
    classesRoot = 0x80000000,
    currentUser = 0x80000001,
    localMachine = 0x80000002,
    users = 0x80000003,
    currentConfig = 0x80000005
};

// 32-bit programs have a software tree of their own on the machine, and are the ones who see it without asking.
enum class View : std::uint8_t
{
    program,
    bits32,
    bits64
};

struct Place
{
    Root root = Root::currentUser;
    View view = View::program;
    std::string_view subkey;
};

struct Value
{
    std::uint32_t type = 0;
    std::string data;
};

enum class Access : std::uint8_t
{
    read,
    write
};

enum class Creation : std::uint8_t
{
    failed,
    opened,
    created
};

// Whether the key is there and may be used so.
bool canOpen (const Place& key, Access access = Access::read);

// Makes the last level of the path; the levels above it must be there.
Creation createKey (const Place& key);

// With everything below it.
bool deleteKey (const Place& key);

// Adds the values and subkeys of `source`, as they are now, to `target`, which is made where it is missing.
bool copyKey (const Place& source, const Place& target);

// In the order of their names.
std::optional<std::vector<std::string>> subkeys (const Place& key);

// The time of the last change to the key's values or to the list of its subkeys: units of 100 ns since 1601, UTC.
std::optional<std::uint64_t> lastWrite (const Place& key);

// The value without a name is the key's default value.
std::optional<Value> readValue (const Place& key, std::string_view name);
std::optional<std::uint32_t> valueType (const Place& key, std::string_view name);
bool writeValue (const Place& key, std::string_view name, std::uint32_t type, std::string_view data);
bool deleteValue (const Place& key, std::string_view name);

// Walks the value names of a key in the order in which the values were created. Values may come and go meanwhile; those
// that come belong to the next walk.
class ValueNames
{
public:
    static std::optional<ValueNames> of (const Place& key);

    // At the end nothing and error 259, and the walk starts again; error 1018 when the key has been deleted.
    std::optional<std::string> next ();

private:
    ValueNames (bool machine, std::int64_t key) : machine_ (machine), key_ (key) {}

    bool machine_;
    std::int64_t key_;
    std::int64_t last_ = 0, end_ = 0;
};

// Waits until the disk has all that was written.
void flush ();

// While one is alive, the writes of this thread are made together, at its end. For callers with many of them.
class WriteBurst
{
public:
    WriteBurst ();
    ~WriteBurst ();
    WriteBurst (const WriteBurst&) = delete;
    WriteBurst& operator= (const WriteBurst&) = delete;

    // From now on nobody else changes the part of the registry with that key: what is read is still true when it is
    // written.
    void hold (const Place& key);

    bool finish (); // tells whether all has been written; the destructor does the same in silence

private:
    bool isFinished_ = false;
};

// The host's path of the file that holds the key.
std::string fileOf (const Place& key);

// Whether a computer's registry can be reached. Only this computer's can, by any of its names; else error 53.
bool connect (std::string_view computer);
}

/*
 * Answers each registry call by turning a place into a stored path, opening the calling thread's
 * connection to the store that holds it, and running prepared queries there. Calls that change
 * keys or values do so inside a transaction, and any early return leaves it uncommitted, so a
 * half-done change is undone. Key and value names are folded before a lookup, while the spelling
 * given is what gets stored. Two of the reading calls first try an answer without a database. A
 * value walk keeps only numbers between its calls, and a write burst lets the transactions of many
 * calls end together.
 */
#include "platform/registry/registry.h"

#include "platform/error.h"
#include "platform/registry/inside/registryContents.h"
#include "platform/registry/inside/registryKeys.h"
#include "platform/registry/inside/registryPaths.h"
#include "platform/users/accounts.h"
#include "platform/users/rights.h"

#include <algorithm>
#include <unordered_map>

namespace platform::registry
{
namespace
{
// The folded path of a key with the bounds of everything below it: the next character behind "\" is "]".
struct Subtree
{
    // For "a\b" the bounds are "a\b\" and "a\b]". "a\b\c" lies between them, but the sibling
    // "a\bc" does not, since "c" sorts behind "]". The bounds are built from the member, so `path`
    // must stay declared first.
    explicit Subtree (std::string_view path) : path (path), from (this->path + '\\'), to (this->path + ']') {}

    std::string path, from, to;
};

// A key for one call: where it is kept, and the store, ready for what the call does.
struct Target
{
    // The members depend on each other in the order of their declaration: the path chooses the
    // store, and opening it gives `ready`. Callers test `ready` before they ask the store
    // anything.
    Target (const Place& place, Access access)
        : path (storedPath (place)),
          store (Store::of (path.machine)),
          ready (access == Access::write ? store.openForWriting () : store.openForReading ())
    {
    }

    // Declared first, so it is there before the store is opened and goes last, after any
    // transaction that the caller declared behind the target.
    ProgramRights rights; // also for a thread that works as another user
    StoredPath path;
    Store& store;
    bool ready;
};

// Most programs ask for some settings that nobody has made, and end. As long as there is no file, the answer takes no
// database: the key's path, for a look into what every registry starts with.
std::optional<StoredPath> untouchedPath (const Place& place)
{
    const ProgramRights rights;
    StoredPath path = storedPath (place);
    return Store::of (path.machine).isUntouched () ? std::optional (std::move (path)) : std::nullopt;
}
}

bool canOpen (const Place& key, Access access)
{
    // A question about writing skips this, because it can be answered only by opening the store.
    if (const auto path = access == Access::read ? untouchedPath (key) : std::nullopt)
        return isStartKey (*path);
    // The key is looked up through a reading connection even for write access, so a missing key
    // fails before the store is opened for writing.
    Target target (key, Access::read);
    return target.ready && findKey (target.store, target.path.folded) &&
           (access == Access::read || target.store.openForWriting ());
}

Creation createKey (const Place& key)
{
    // A key that is already there is answered without a write transaction. Another process may
    // still make it before the transaction below begins; then `created` stays false and the answer
    // is `opened`.
    if (canOpen (key))
        return Creation::opened;
    Target target (key, Access::write);
    if (!target.ready)
        return Creation::failed;
    Transaction transaction (target.store);
    bool created = false;
    if (!transaction || !makeKey (target.store, target.path.name, target.path.folded, created) ||
        !transaction.commit ())
        return Creation::failed;
    return created ? Creation::created : Creation::opened;
}

bool deleteKey (const Place& key)
{
    Target target (key, Access::write);
    if (!target.ready)
        return false;
    if (isRoot (target.path))
        return fail (error::accessDenied);
    const Subtree tree (target.path.folded);
    Transaction transaction (target.store);
    if (!transaction || !findKey (target.store, tree.path))
        return false;
    // The parent is needed because its list of subkeys changes, which counts as a write to it.
    const auto parent = findKey (target.store, tree.path.substr (0, target.path.parentLength ()));
    return parent && Query (target.store, Sql::deleteValues, tree.path, tree.from, tree.to).run () &&
           Query (target.store, Sql::deleteKeys, tree.path, tree.from, tree.to).run () &&
           touchKey (target.store, *parent) && transaction.commit ();
}

namespace
{
struct CopiedValue
{
    std::string name;
    Value value;
};

struct CopiedKey
{
    std::string name, folded; // from the copied key on
    std::vector<CopiedValue> values;
};

// The whole tree at one moment; parents stand before their subkeys.
std::optional<std::vector<CopiedKey>> readTree (const Place& key)
{
    Target source (key, Access::read);
    if (!source.ready)
        return std::nullopt;
    // Holds one view of the file over all the queries below, so values read late still belong to
    // the keys read early.
    Transaction transaction (source.store, Sql::beginReading);
    const Subtree tree (source.path.folded);
    std::vector<CopiedKey> keys;
    // Maps a key's number to its path relative to the copied key, from which its subkeys get
    // theirs.
    std::unordered_map<std::int64_t, std::string> names;
    Query query (source.store, Sql::keysWithin, tree.path, tree.from, tree.to);
    while (query.next ())
    {
        CopiedKey copy;
        // With "a" copied, "a\b\c" leaves "\b\c", ready to be appended to the target's path. The
        // copied key itself leaves an empty string.
        copy.folded = query.bytes (2).substr (tree.path.size ());
        if (!keys.empty ())
            copy.name = names[query.number (1)] + '\\' + query.bytes (3);
        names[query.number (0)] = copy.name;
        Query values (source.store, Sql::valuesOf, query.number (0));
        while (values.next ())
            copy.values.push_back (
                {values.bytes (0), {static_cast<std::uint32_t> (values.number (1)), values.bytes (2)}});
        // The loop ends in the same way at the last row and on an error; only `ok` tells them
        // apart, here and after the outer loop.
        if (!values.ok ())
            return std::nullopt;
        keys.push_back (std::move (copy));
    }
    return query.ok () && !keys.empty () ? std::optional (std::move (keys)) : std::nullopt;
}
}

bool copyKey (const Place& source, const Place& target)
{
    // The source is read completely before anything is written. So a key can be copied to a place
    // below itself without meeting its own copies, and source and target may lie in different
    // stores.
    const auto tree = readTree (source);
    if (!tree)
        return false;
    Target to (target, Access::write);
    if (!to.ready)
        return false;
    Transaction transaction (to.store);
    if (!transaction)
        return false;
    for (const CopiedKey& copy : *tree)
    {
        bool created;
        // Parents come first in the list, so the level above is there when a subkey is made. Keys
        // that the target already has are used as they are.
        const auto key = makeKey (to.store, to.path.name + copy.name, to.path.folded + copy.folded, created);
        if (!key || !touchKey (to.store, *key))
            return false;
        for (const auto& [name, value] : copy.values)
            if (!putValue (to.store, *key, name, value.type, value.data))
                return false;
    }
    return transaction.commit ();
}

std::optional<std::vector<std::string>> subkeys (const Place& key)
{
    Target target (key, Access::read);
    if (!target.ready)
        return std::nullopt;
    const auto id = findKey (target.store, target.path.folded);
    if (!id)
        return std::nullopt;
    std::vector<std::string> names;
    Query query (target.store, Sql::subkeys, *id);
    while (query.next ())
        names.push_back (query.bytes (0));
    if (!query.ok ())
        return std::nullopt;

    // At the top of the user's store, the hive's stored name gives way to the SID that programs
    // expect to see.
    if (!target.path.machine && target.path.folded.empty ())
        std::ranges::replace (names, std::string (ownHive), programSid ());
    for (const std::string& shared : sharedSubkeys (target.path))
    {
        // Shared names that have no key are left out; the others are inserted by folded name, so
        // "beta" lands between "Alpha" and "Gamma".
        Query name (target.store, Sql::keyName, shared);
        if (name.next ())
            names.insert (std::ranges::upper_bound (names, foldName (name.bytes (0)), {}, foldName), name.bytes (0));
    }
    return names;
}

std::optional<std::uint64_t> lastWrite (const Place& key)
{
    Target target (key, Access::read);
    if (!target.ready)
        return std::nullopt;
    Query query (target.store, Sql::lastWrite, target.path.folded);
    return query.next () ? std::optional<std::uint64_t> (query.number (0)) : std::nullopt;
}

std::optional<Value> readValue (const Place& key, std::string_view name)
{
    if (const auto path = untouchedPath (key))
    {
        const auto start = findStartValue (*path, name);
        // Start texts are kept without their end mark, which counts as data: "ab" is returned as
        // three bytes.
        return start ? std::optional (Value {start->type, start->text + '\0'}) : std::nullopt;
    }
    Target target (key, Access::read);
    if (!target.ready)
        return std::nullopt;
    // Kept in a variable because the query needs what is bound to it for as long as it lives.
    const std::string folded = foldName (name);
    Query query (target.store, Sql::readValue, target.path.folded, folded);
    if (!query.next ())
        return std::nullopt;
    return Value {static_cast<std::uint32_t> (query.number (0)), query.bytes (1)};
}

std::optional<std::uint32_t> valueType (const Place& key, std::string_view name)
{
    Target target (key, Access::read);
    if (!target.ready)
        return std::nullopt;
    const std::string folded = foldName (name);
    Query query (target.store, Sql::valueType, target.path.folded, folded);
    return query.next () ? std::optional (static_cast<std::uint32_t> (query.number (0))) : std::nullopt;
}

bool writeValue (const Place& key, std::string_view name, std::uint32_t type, std::string_view data)
{
    constexpr std::size_t longestName = 16383;
    // Counted in bytes: 16383 still pass, 16384 fail before the store is opened.
    if (name.size () > longestName)
        return fail (error::invalidParameter);
    Target target (key, Access::write);
    if (!target.ready)
        return false;
    Transaction transaction (target.store);
    const auto id = transaction ? findKey (target.store, target.path.folded) : std::nullopt;
    return id && putValue (target.store, *id, name, type, data) && touchKey (target.store, *id) &&
           transaction.commit ();
}

bool deleteValue (const Place& key, std::string_view name)
{
    Target target (key, Access::write);
    if (!target.ready)
        return false;
    const std::string folded = foldName (name);
    Transaction transaction (target.store);
    const auto id = transaction ? findKey (target.store, target.path.folded) : std::nullopt;
    // Deleting a row that is not there succeeds in SQLite, so the value is looked for first;
    // otherwise a missing one would count as deleted and touch the key.
    return id && Query (target.store, Sql::valueType, target.path.folded, folded).next () &&
           Query (target.store, Sql::deleteValue, *id, folded).run () && touchKey (target.store, *id) &&
           transaction.commit ();
}

std::optional<ValueNames> ValueNames::of (const Place& key)
{
    Target target (key, Access::read);
    const auto id = target.ready ? findKey (target.store, target.path.folded) : std::nullopt;
    return id ? std::optional (ValueNames (target.path.machine, *id)) : std::nullopt;
}

std::optional<std::string> ValueNames::next ()
{
    const ProgramRights rights;
    // Fetched anew on each call, since a connection belongs to one thread and the walk may go on
    // in another.
    Store& store = Store::of (machine_);
    if (!store.openForReading ())
        return std::nullopt;
    if (last_ == 0) // whoever renames what the walk meets would never come to its end
    {
        Query latest (store, Sql::latestValue, key_);
        // If the latest value has number 8 now, one that gets number 9 during the walk lies behind
        // the end and is not met.
        end_ = latest.next () ? latest.number (0) : 0;
    }
    Query query (store, Sql::nextValue, key_, last_, end_);
    if (query.next (error::noMoreItems))
    {
        last_ = query.number (0);
        return query.bytes (1);
    }
    // Zero marks a walk that has not begun, so the next call starts over, also after an error.
    last_ = 0;
    // An empty result may also mean that the key has gone, so its number is looked up before the
    // end is reported.
    if (query.ok () && Query (store, Sql::keyById, key_).next (error::keyDeleted))
        setLastError (error::noMoreItems);
    return std::nullopt;
}

void flush ()
{
    const ProgramRights rights;
    Store::flushLogs ();
}

WriteBurst::WriteBurst ()
{
    const ProgramRights rights;
    Store::beginBurst ();
}

WriteBurst::~WriteBurst ()
{
    // Ending the burst may change the latest error, which the caller may not have read yet.
    const ErrorCode latest = lastError ();
    finish ();
    setLastError (latest);
}

void WriteBurst::hold (const Place& key)
{
    // The key is not looked up and need not exist; it only chooses the store whose transaction is
    // opened.
    Target target (key, Access::write);
    if (target.ready)
        target.store.joinBurst ();
}

bool WriteBurst::finish ()
{
    const ProgramRights rights;
    // Marked as finished before the burst ends, so the destructor does not end it a second time. A
    // repeated call returns true, whatever the first one returned.
    return std::exchange (isFinished_, true) || Store::endBurst ();
}

std::string fileOf (const Place& key)
{
    return Store::of (storedPath (key).machine).path ();
}

bool connect (std::string_view computer)
{
    return isThisComputer (computer) || fail (error::badNetworkPath);
}
}

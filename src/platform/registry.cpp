// The registry lies in two SQLite files: the machine's and the user's.
//
// What a write needs depends on what may happen to it. A killed program loses nothing as soon as the system has the
// data; a power failure takes all that has not reached the disk. So the files work with a write-ahead log that is
// flushed at every commit (synchronous = FULL): one flush for a write, where a rollback journal needs three or four,
// and readers never wait for writers. The log needs memory that all programs share, which ends at the machine: a home
// on a network drive gets a rollback journal instead.
//
// Each thread has connections of its own, with its statements prepared once; SQLite sees by one number in shared
// memory whether the pages that it keeps are still the current ones. A file is made by the first write, complete
// before it gets its name. Until then, and for users who cannot make it, reads see the contents that it starts with,
// from memory: a program that only asks leaves nothing behind and starts at once.
#include "platform/registry.h"

#include "platform/accounts.h"
#include "platform/content.h"
#include "platform/error.h"
#include "platform/home.h"
#include "platform/lateLibrary.h"
#include "platform/registryContents.h"
#include "platform/registryPaths.h"
#include "platform/rights.h"
#include "platform/time.h"

#include <fcntl.h>
#include <linux/magic.h>
#include <sqlite3.h>
#include <sys/stat.h>
#include <sys/vfs.h>
#include <unistd.h>

#include <algorithm>
#include <array>
#include <cerrno>
#include <chrono>
#include <memory>
#include <thread>
#include <unordered_map>

namespace platform::registry
{
namespace
{
constinit const LateLibrary sqlite ("libsqlite3.so.0");
LATE_FUNCTION (sqlite, sqlite3_bind_blob64);
LATE_FUNCTION (sqlite, sqlite3_bind_int64);
LATE_FUNCTION (sqlite, sqlite3_busy_handler);
LATE_FUNCTION (sqlite, sqlite3_close_v2);
LATE_FUNCTION (sqlite, sqlite3_column_blob);
LATE_FUNCTION (sqlite, sqlite3_column_bytes);
LATE_FUNCTION (sqlite, sqlite3_column_int64);
LATE_FUNCTION (sqlite, sqlite3_db_readonly);
LATE_FUNCTION (sqlite, sqlite3_errcode);
LATE_FUNCTION (sqlite, sqlite3_exec);
LATE_FUNCTION (sqlite, sqlite3_file_control);
LATE_FUNCTION (sqlite, sqlite3_finalize);
LATE_FUNCTION (sqlite, sqlite3_open_v2);
LATE_FUNCTION (sqlite, sqlite3_prepare_v3);
LATE_FUNCTION (sqlite, sqlite3_reset);
LATE_FUNCTION (sqlite, sqlite3_step);
LATE_FUNCTION (sqlite, sqlite3_system_errno);
LATE_FUNCTION (sqlite, sqlite3_wal_checkpoint_v2);
LATE_FUNCTION (sqlite, sqlite3_wal_hook);

constexpr std::size_t longestKeyName = 255, longestValueName = 16383;
constexpr std::ptrdiff_t deepestKey = 512;
constexpr std::chrono::seconds longestWait {5};

// `path` is the folded path of a key, `folded` the folded name of a value; `position` keeps the order of creation.
constexpr const char* schema = R"(
    CREATE TABLE key (id INTEGER PRIMARY KEY AUTOINCREMENT, parent INTEGER NOT NULL, path BLOB NOT NULL UNIQUE,
                      name BLOB NOT NULL, written INTEGER NOT NULL);
    CREATE INDEX subkeys ON key (parent);
    CREATE TABLE value (key INTEGER NOT NULL, folded BLOB NOT NULL, position INTEGER NOT NULL, name BLOB NOT NULL,
                        type INTEGER NOT NULL, data BLOB NOT NULL, PRIMARY KEY (key, folded)) WITHOUT ROWID;
    CREATE UNIQUE INDEX positions ON value (key, position);
)";

enum class Sql
{
    begin,
    beginReading,
    commit,
    rollback,
    save,
    release,
    undo,
    findKey,
    keyById,
    keyName,
    lastWrite,
    subkeys,
    addKey,
    touchKey,
    deleteValues,
    deleteKeys,
    keysWithin,
    readValue,
    valueType,
    writeValue,
    deleteValue,
    nextValue,
    valuesOf,
    count
};

constexpr std::array<const char*, static_cast<std::size_t> (Sql::count)> sqlTexts = {
    "BEGIN IMMEDIATE",
    "BEGIN",
    "COMMIT",
    "ROLLBACK",
    "SAVEPOINT part",
    "RELEASE part",
    "ROLLBACK TO part",
    "SELECT id FROM key WHERE path = ?1",
    "SELECT 1 FROM key WHERE id = ?1",
    "SELECT name FROM key WHERE path = ?1",
    "SELECT written FROM key WHERE path = ?1",
    "SELECT name FROM key WHERE parent = ?1 ORDER BY path",
    "INSERT INTO key (parent, path, name, written) VALUES (?1, ?2, ?3, ?4)",
    "UPDATE key SET written = ?2 WHERE id = ?1",
    "DELETE FROM value WHERE key IN (SELECT id FROM key WHERE path = ?1 OR (path > ?2 AND path < ?3))",
    "DELETE FROM key WHERE path = ?1 OR (path > ?2 AND path < ?3)",
    "SELECT id, parent, path, name FROM key WHERE path = ?1 OR (path > ?2 AND path < ?3) ORDER BY path",
    "SELECT type, data FROM value WHERE key = (SELECT id FROM key WHERE path = ?1) AND folded = ?2",
    "SELECT type FROM value WHERE key = (SELECT id FROM key WHERE path = ?1) AND folded = ?2",
    "INSERT INTO value (key, folded, position, name, type, data)"
    " VALUES (?1, ?2, (SELECT coalesce (max (position), 0) + 1 FROM value WHERE key = ?1), ?3, ?4, ?5)"
    " ON CONFLICT (key, folded) DO UPDATE SET type = excluded.type, data = excluded.data",
    "DELETE FROM value WHERE key = ?1 AND folded = ?2",
    "SELECT position, name FROM value WHERE key = ?1 AND position > ?2 ORDER BY position LIMIT 1",
    "SELECT name, type, data FROM value WHERE key = ?1 ORDER BY position",
};

ErrorCode errorOfStore (int result, int hostError)
{
    switch (result & 0xFF)
    {
    case SQLITE_PERM:
    case SQLITE_READONLY:
    case SQLITE_AUTH:
    case SQLITE_CANTOPEN: return error::accessDenied;
    case SQLITE_BUSY:
    case SQLITE_LOCKED: return error::timeout;
    case SQLITE_NOMEM: return error::notEnoughMemory;
    case SQLITE_FULL: return error::diskFull;
    case SQLITE_ERROR: // an empty file, which has no tables
    case SQLITE_CORRUPT:
    case SQLITE_NOTADB: return error::registryDamaged;
    case SQLITE_TOOBIG: return error::invalidParameter;
    case SQLITE_IOERR: return hostError ? errorOf (hostError) : error::ioDevice;
    default: return error::generalFailure;
    }
}

// Writers take turns. Their times are short, and the gaps between them shorter still: whoever waits looks often, and at
// odd moments, so that no other writer keeps him out.
int waitForTurn (void*, int attempt)
{
    using Clock = std::chrono::steady_clock;
    thread_local Clock::time_point start;
    const Clock::time_point now = Clock::now ();
    if (attempt == 0)
        start = now;
    else if (now - start > longestWait)
        return 0;
    std::this_thread::sleep_for (std::chrono::microseconds (50 + now.time_since_epoch ().count () / 100 % 400));
    return 1;
}

bool isOnNetwork (const std::string& directory)
{
    constexpr std::array<std::uint32_t, 4> kinds = {NFS_SUPER_MAGIC, SMB_SUPER_MAGIC, CIFS_SUPER_MAGIC,
                                                    SMB2_SUPER_MAGIC};
    struct statfs info;
    return statfs (directory.c_str (), &info) == 0 &&
           std::ranges::find (kinds, static_cast<std::uint32_t> (info.f_type)) != kinds.end ();
}

void flush (const std::string& path)
{
    if (const int file = open (path.c_str (), O_RDONLY | O_CLOEXEC); file >= 0)
    {
        fsync (file);
        close (file);
    }
}

struct CloseDatabase
{
    void operator() (sqlite3* database) const { sqlite3_close_v2 (database); }
};

struct CloseStatement
{
    void operator() (sqlite3_stmt* statement) const { sqlite3_finalize (statement); }
};

thread_local int burstDepth = 0;

// One thread's connection to one of the two files.
class Store
{
public:
    static Store& of (bool machine)
    {
        thread_local Store user (false), machineWide (true);
        return machine ? machineWide : user;
    }

    bool isUntouched () const { return !database_ && !exists (); } // holds what it starts with
    bool openForReading ();
    bool openForWriting ();

    // For the start and the end of a burst. Its writes come together in few transactions, of which theirs are parts.
    bool chooseFlushing ();
    void flushLog ();
    bool joinBurst (Sql begin);
    bool endPart ();
    bool finishBurst ();

    sqlite3_stmt* statement (Sql sql);
    void noteFailure (int result);

private:
    using Database = std::unique_ptr<sqlite3, CloseDatabase>;

    // Changes with whatever a connection that knows no log would miss.
    struct State
    {
        ino_t file = 0;
        std::int64_t seconds = 0, nanoseconds = 0, logSize = 0;

        bool operator== (const State&) const = default;
    };

    explicit Store (bool machine)
        : machine_ (machine),
          directory_ (machine ? machineDirectory () : homeDirectory ()),
          path_ (directory_ + (machine ? "/machine.registry" : "/user.registry"))
    {
    }

    bool exists () const { return access (path_.c_str (), F_OK) == 0; }
    bool open (const std::string& path, int flags);
    bool execute (const char* sql);
    bool openFile ();
    bool openWithoutLog ();
    bool isShared () const { return machine_ && directory_ != homeDirectory (); } // by all users of the machine
    State state () const;
    bool openDraft (const std::string& path);
    int emptyLog (int pages);
    bool fillDraft ();
    bool createFile ();

    bool machine_;
    std::string directory_, path_;
    Database database_;
    bool isDraft_ = false;
    std::optional<State> stateWithoutLog_;
    int emptiedAt_ = 0; // pages in the log
    int partCount_ = 0; // of the transaction that a burst has open
    bool isInBurst_ = false;
    std::array<std::unique_ptr<sqlite3_stmt, CloseStatement>, sqlTexts.size ()> statements_;
};

// One run of a prepared statement. What is bound must live as long.
class Query
{
public:
    template <class... Arguments>
    Query (Store& store, Sql sql, const Arguments&... arguments) : store_ (store), statement_ (store.statement (sql))
    {
        int place = 0;
        (bind (++place, arguments), ...);
    }
    ~Query () { sqlite3_reset (statement_); }
    Query (const Query&) = delete;
    Query& operator= (const Query&) = delete;

    // Whether there is a further row. At the end the latest error tells `nothing`, unless something went wrong.
    bool next (ErrorCode nothing = error::fileNotFound)
    {
        const int result = sqlite3_step (statement_);
        if (result == SQLITE_ROW)
            return true;
        ok_ = result == SQLITE_DONE;
        if (ok_)
            setLastError (nothing);
        else
            store_.noteFailure (result);
        return false;
    }

    bool run ()
    {
        while (next (lastError ()))
            ;
        return ok_;
    }

    bool ok () const noexcept { return ok_; }
    std::int64_t number (int column) { return sqlite3_column_int64 (statement_, column); }
    std::string bytes (int column)
    {
        const auto* const data = static_cast<const char*> (sqlite3_column_blob (statement_, column));
        return data ? std::string (data, sqlite3_column_bytes (statement_, column)) : std::string ();
    }

private:
    void bind (int place, std::int64_t number) { sqlite3_bind_int64 (statement_, place, number); }
    void bind (int place, std::string_view bytes)
    {
        sqlite3_bind_blob64 (statement_, place, bytes.data () ? bytes.data () : "", bytes.size (), SQLITE_STATIC);
    }

    Store& store_;
    sqlite3_stmt* statement_;
    bool ok_ = true;
};

bool Store::joinBurst (Sql begin)
{
    if (burstDepth > 0 && !isDraft_ && !isInBurst_ && begin == Sql::begin)
        isInBurst_ = Query (*this, begin).run ();
    return isInBurst_;
}

// Others wait meanwhile, so a transaction does not become long.
bool Store::endPart ()
{
    constexpr int most = 1000;
    return Query (*this, Sql::release).run () && (++partCount_ < most || finishBurst ());
}

bool Store::finishBurst ()
{
    partCount_ = 0;
    if (!std::exchange (isInBurst_, false) || Query (*this, Sql::commit).run ())
        return true;
    const ErrorCode reason = lastError ();
    Query (*this, Sql::rollback).run ();
    return fail (reason);
}

// Undone unless it is committed.
class Transaction
{
public:
    explicit Transaction (Store& store, Sql begin = Sql::begin)
        : store_ (store),
          isPart_ (store.joinBurst (begin)),
          isOpen_ (Query (store, isPart_ ? Sql::save : begin).run ())
    {
    }
    ~Transaction ()
    {
        if (!isOpen_)
            return;
        const ErrorCode reason = lastError ();
        Query (store_, isPart_ ? Sql::undo : Sql::rollback).run ();
        if (isPart_)
            Query (store_, Sql::release).run ();
        setLastError (reason);
    }
    Transaction (const Transaction&) = delete;
    Transaction& operator= (const Transaction&) = delete;

    explicit operator bool () const noexcept { return isOpen_; }

    bool commit ()
    {
        isOpen_ = !(isPart_ ? store_.endPart () : Query (store_, Sql::commit).run ());
        return !isOpen_;
    }

private:
    Store& store_;
    const bool isPart_;
    bool isOpen_;
};

// The folded path of a key with the bounds of everything below it: the next character behind "\" is "]".
struct Subtree
{
    explicit Subtree (std::string_view path) : path (path), from (this->path + '\\'), to (this->path + ']') {}

    std::string path, from, to;
};

std::int64_t now ()
{
    return static_cast<std::int64_t> (systemTime ());
}

std::optional<std::int64_t> findKey (Store& store, std::string_view folded)
{
    Query query (store, Sql::findKey, folded);
    return query.next () ? std::optional (query.number (0)) : std::nullopt;
}

bool touchKey (Store& store, std::int64_t key)
{
    return Query (store, Sql::touchKey, key, now ()).run ();
}

bool mayBeNamed (std::string_view path)
{
    const std::string_view name = path.substr (path.rfind ('\\') + 1);
    return (name.size () <= longestKeyName && std::ranges::count (path, '\\') <= deepestKey &&
            std::ranges::none_of (name, [] (char c) { return c < ' '; })) ||
           fail (error::invalidParameter);
}

// The key of this path, with every level that is missing.
std::optional<std::int64_t> makeKey (Store& store, std::string_view name, std::string_view folded, bool& created)
{
    created = false;
    if (const auto known = findKey (store, folded); known || lastError () != error::fileNotFound)
        return known;
    if (!mayBeNamed (name))
        return std::nullopt;
    std::int64_t parent = 0;
    if (!folded.empty ())
    {
        const std::size_t above = folded.rfind ('\\');
        bool ignored;
        const auto madeAbove = makeKey (store, name.substr (0, above), folded.substr (0, above), ignored);
        if (!madeAbove || !touchKey (store, *madeAbove))
            return std::nullopt;
        parent = *madeAbove;
        name.remove_prefix (above + 1);
    }
    if (!Query (store, Sql::addKey, parent, folded, name, now ()).run ())
        return std::nullopt;
    created = true;
    return findKey (store, folded);
}

bool putValue (Store& store, std::int64_t key, std::string_view name, std::uint32_t type, std::string_view data)
{
    const std::string folded = foldName (name);
    return Query (store, Sql::writeValue, key, folded, name, std::int64_t {type}, data).run ();
}

bool Store::open (const std::string& path, int flags)
{
    statements_ = {};
    sqlite3* database = nullptr;
    const int result =
        sqlite3_open_v2 (path.c_str (), &database, flags | SQLITE_OPEN_NOMUTEX | SQLITE_OPEN_PRIVATECACHE, nullptr);
    database_.reset (database);
    if (result != SQLITE_OK)
    {
        noteFailure (result);
        database_.reset ();
        return false;
    }
    sqlite3_busy_handler (database, waitForTurn, nullptr);
    return true;
}

bool Store::execute (const char* sql)
{
    const int result = sqlite3_exec (database_.get (), sql, nullptr, nullptr, nullptr);
    if (result != SQLITE_OK)
        noteFailure (result);
    return result == SQLITE_OK;
}

bool Store::openFile ()
{
    isDraft_ = false;
    stateWithoutLog_.reset ();
    if (!open (path_, SQLITE_OPEN_READWRITE))
        return false;
    if (sqlite3_db_readonly (database_.get (), "main") == 1 && !execute ("PRAGMA schema_version"))
        return lastError () == error::accessDenied && openWithoutLog ();
    // Users who may only read the machine's registry could not make the files of the log: they stay, emptied by the
    // last program that leaves. Until then the log keeps its size, since a flush is faster where a file does not grow.
    int keepLog = 1;
    sqlite3_file_control (database_.get (), "main", SQLITE_FCNTL_PERSIST_WAL, &keepLog);
    if (!execute ("PRAGMA journal_size_limit = 16777216") || !chooseFlushing ())
        return false;
    // Whoever may read the log could lock it, and hold up everybody. Others read the file alone.
    if (isShared ())
        for (const char* const part : {"-wal", "-shm"})
            chmod ((path_ + part).c_str (), 0600);
    const auto empty = [] (void* store, sqlite3*, const char*, int pages)
    { return static_cast<Store*> (store)->emptyLog (pages); };
    sqlite3_wal_hook (database_.get (), empty, this);
    return true;
}

// A file that was copied to its place, or that another program has closed, has no log, and who may not write there
// cannot make one. Until somebody does, the file holds everything.
bool Store::openWithoutLog ()
{
    const State now = state ();
    if (now.logSize > 0 && access ((path_ + "-wal").c_str (), R_OK) == 0)
        return fail (error::accessDenied);
    std::string name = "file:";
    for (const char c : path_)
        if (c == '%' || c == '?' || c == '#')
            name += c == '%' ? "%25" : c == '?' ? "%3F" : "%23";
        else
            name += c;
    stateWithoutLog_ = now;
    return open (name + "?immutable=1", SQLITE_OPEN_READONLY | SQLITE_OPEN_URI);
}

Store::State Store::state () const
{
    struct stat file, log;
    if (stat (path_.c_str (), &file) != 0)
        return {};
    const bool hasLog = stat ((path_ + "-wal").c_str (), &log) == 0;
    return {file.st_ino, file.st_mtim.tv_sec, file.st_mtim.tv_nsec, hasLog ? log.st_size : 0};
}

bool Store::chooseFlushing ()
{
    return !database_ || isDraft_ ||
           execute (burstDepth > 0 ? "PRAGMA synchronous = NORMAL" : "PRAGMA synchronous = FULL");
}

void Store::flushLog ()
{
    if (database_ && !isDraft_)
        flush (path_ + "-wal");
}

// Moves the log's pages into the file now and then. The log can start afresh only when nobody reads from it; while
// somebody does, SQLite itself would try again, with two flushes, after every single write.
int Store::emptyLog (int pages)
{
    constexpr int enough = 1000;
    if (isShared ()) // for those who read the file alone
        return sqlite3_wal_checkpoint_v2 (database_.get (), "main", SQLITE_CHECKPOINT_TRUNCATE, nullptr, nullptr),
               SQLITE_OK;
    emptiedAt_ = std::min (emptiedAt_, pages);
    if (pages - emptiedAt_ >= enough)
    {
        emptiedAt_ = pages;
        sqlite3_wal_checkpoint_v2 (database_.get (), "main", SQLITE_CHECKPOINT_PASSIVE, nullptr, nullptr);
    }
    return SQLITE_OK;
}

bool Store::openDraft (const std::string& path)
{
    isDraft_ = true;
    return open (path, SQLITE_OPEN_READWRITE | SQLITE_OPEN_CREATE) &&
           execute ("PRAGMA journal_mode = MEMORY; PRAGMA synchronous = OFF") && fillDraft ();
}

bool Store::fillDraft ()
{
    if (!execute (schema))
        return false;
    Transaction transaction (*this);
    for (const StartValue& start : startContents (machine_))
    {
        bool created;
        const auto key = makeKey (*this, start.key, foldName (start.key), created);
        if (!key || (start.type && !putValue (*this, *key, start.name, start.type, start.text + '\0')))
            return false;
    }
    return transaction && transaction.commit ();
}

// Another program may be doing the same: the first to give its file the name wins.
bool Store::createFile ()
{
    std::string draft = path_ + ".XXXXXX";
    const int file = mkostemp (draft.data (), O_CLOEXEC);
    if (file < 0)
        return errno == ENOENT ? fail (error::accessDenied) : failHost ();
    fchmod (file, isShared () ? 0644 : 0600);
    close (file);

    bool ok = openDraft (draft) &&
              execute (isOnNetwork (directory_) ? "PRAGMA journal_mode = DELETE" : "PRAGMA journal_mode = WAL");
    statements_ = {};
    database_.reset ();
    if (ok)
    {
        flush (draft);
        ok = link (draft.c_str (), path_.c_str ()) == 0 || errno == EEXIST ||
             renameToNew (draft, path_) || // some network volumes know no second names
             errno == EEXIST || failHost ();
        flush (directory_);
    }
    unlink (draft.c_str ());
    return ok;
}

bool Store::openForReading ()
{
    if (database_ && !isDraft_ && (!stateWithoutLog_ || stateWithoutLog_ == state ()))
        return true;
    if (exists ())
        return openFile ();
    return database_ || openDraft (":memory:");
}

bool Store::openForWriting ()
{
    if (!database_ || isDraft_)
        if ((!exists () && !createFile ()) || !openFile ())
            return false;
    return sqlite3_db_readonly (database_.get (), "main") == 0 || fail (error::accessDenied);
}

sqlite3_stmt* Store::statement (Sql sql)
{
    auto& statement = statements_[static_cast<std::size_t> (sql)];
    if (!statement && database_)
    {
        sqlite3_stmt* prepared = nullptr;
        sqlite3_prepare_v3 (database_.get (), sqlTexts[static_cast<std::size_t> (sql)], -1, SQLITE_PREPARE_PERSISTENT,
                            &prepared, nullptr);
        statement.reset (prepared);
    }
    return statement.get ();
}

void Store::noteFailure (int result)
{
    // A statement that could not be prepared fails when it runs; the reason is the connection's latest.
    if (result == SQLITE_MISUSE && database_)
        result = sqlite3_errcode (database_.get ());
    setLastError (errorOfStore (result, database_ ? sqlite3_system_errno (database_.get ()) : 0));
}

// A key for one call: where it is kept, and the store, ready for what the call does.
struct Target
{
    Target (const Place& place, Access access)
        : path (storedPath (place)),
          store (Store::of (path.machine)),
          ready (access == Access::write ? store.openForWriting () : store.openForReading ())
    {
    }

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
    if (const auto path = access == Access::read ? untouchedPath (key) : std::nullopt)
        return isStartKey (*path);
    Target target (key, Access::read);
    return target.ready && findKey (target.store, target.path.folded) &&
           (access == Access::read || target.store.openForWriting ());
}

Creation createKey (const Place& key)
{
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
    Transaction transaction (source.store, Sql::beginReading);
    const Subtree tree (source.path.folded);
    std::vector<CopiedKey> keys;
    std::unordered_map<std::int64_t, std::string> names;
    Query query (source.store, Sql::keysWithin, tree.path, tree.from, tree.to);
    while (query.next ())
    {
        CopiedKey copy;
        copy.folded = query.bytes (2).substr (tree.path.size ());
        if (!keys.empty ())
            copy.name = names[query.number (1)] + '\\' + query.bytes (3);
        names[query.number (0)] = copy.name;
        Query values (source.store, Sql::valuesOf, query.number (0));
        while (values.next ())
            copy.values.push_back (
                {values.bytes (0), {static_cast<std::uint32_t> (values.number (1)), values.bytes (2)}});
        if (!values.ok ())
            return std::nullopt;
        keys.push_back (std::move (copy));
    }
    return query.ok () && !keys.empty () ? std::optional (std::move (keys)) : std::nullopt;
}
}

bool copyKey (const Place& source, const Place& target)
{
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

    if (!target.path.machine && target.path.folded.empty ())
        std::ranges::replace (names, std::string (ownHive), programSid ());
    for (const std::string& shared : sharedSubkeys (target.path))
    {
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
        return start ? std::optional (Value {start->type, start->text + '\0'}) : std::nullopt;
    }
    Target target (key, Access::read);
    if (!target.ready)
        return std::nullopt;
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
    if (name.size () > longestValueName)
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
    Store& store = Store::of (machine_);
    if (!store.openForReading ())
        return std::nullopt;
    Query query (store, Sql::nextValue, key_, last_);
    if (query.next (error::noMoreItems))
    {
        last_ = query.number (0);
        return query.bytes (1);
    }
    last_ = 0;
    if (query.ok () && Query (store, Sql::keyById, key_).next (error::keyDeleted))
        setLastError (error::noMoreItems);
    return std::nullopt;
}

WriteBurst::WriteBurst ()
{
    const ProgramRights rights;
    if (++burstDepth == 1)
        for (const bool machine : {false, true})
            Store::of (machine).chooseFlushing ();
}

WriteBurst::~WriteBurst ()
{
    const ErrorCode latest = lastError ();
    finish ();
    setLastError (latest);
}

void WriteBurst::hold (const Place& key)
{
    Target target (key, Access::write);
    if (target.ready)
        target.store.joinBurst (Sql::begin);
}

bool WriteBurst::finish ()
{
    if (std::exchange (isFinished_, true) || --burstDepth > 0)
        return true;
    const ProgramRights rights;
    bool ok = true;
    for (const bool machine : {false, true})
    {
        Store& store = Store::of (machine);
        ok = store.finishBurst () && ok;
        store.chooseFlushing ();
        store.flushLog ();
    }
    return ok;
}

bool connect (std::string_view computer)
{
    return isThisComputer (computer) || fail (error::badNetworkPath);
}
}

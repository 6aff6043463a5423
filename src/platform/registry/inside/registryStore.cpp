// The registry lies in two SQLite files: the machine's and the user's.
//
// What a write needs depends on what may happen to it. A killed program loses nothing as soon as the system has the
// data; a power failure takes all that has not reached the disk. To wait for that takes a hundred times as long as the
// write. So the files work with a write-ahead log, of which a power failure can only cut off the end, and one thread
// waits for all writes together, a moment after the first. Readers never wait for writers. The log needs memory that
// all programs share, which ends at the machine: a home on a network drive gets a rollback journal instead, and each of
// its writes waits.
//
// Each thread has connections of its own, with its statements prepared once; SQLite sees by one number in shared
// memory whether the pages that it keeps are still the current ones. A file is made by the first write, complete
// before it gets its name. Until then, and for users who cannot make it, reads see the contents that it starts with,
// from memory: a program that only asks leaves nothing behind and starts at once.
#include "platform/registry/inside/registryStore.h"

#include "platform/atExit.h"
#include "platform/files/home.h"
#include "platform/files/inside/content.h"
#include "platform/files/leftovers.h"
#include "platform/inside/descriptor.h"
#include "platform/inside/lateLibrary.h"
#include "platform/inside/turnWait.h"
#include "platform/registry/inside/registryKeys.h"
#include "platform/registry/registry.h"

#include <fcntl.h>
#include <linux/magic.h>
#include <sqlite3.h>
#include <sys/stat.h>
#include <sys/vfs.h>
#include <unistd.h>

#include <algorithm>
#include <array>
#include <atomic>
#include <cerrno>
#include <chrono>
#include <mutex>
#include <system_error>
#include <thread>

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
LATE_FUNCTION (sqlite, sqlite3_exec);
LATE_FUNCTION (sqlite, sqlite3_extended_errcode);
LATE_FUNCTION (sqlite, sqlite3_file_control);
LATE_FUNCTION (sqlite, sqlite3_finalize);
LATE_FUNCTION (sqlite, sqlite3_open_v2);
LATE_FUNCTION (sqlite, sqlite3_prepare_v3);
LATE_FUNCTION (sqlite, sqlite3_reset);
LATE_FUNCTION (sqlite, sqlite3_step);
LATE_FUNCTION (sqlite, sqlite3_system_errno);
LATE_FUNCTION (sqlite, sqlite3_wal_checkpoint_v2);
LATE_FUNCTION (sqlite, sqlite3_wal_hook);

// `path` is the folded path of a key, `folded` the folded name of a value; `position` keeps the order of creation.
constexpr const char* schema = R"(
    CREATE TABLE key (id INTEGER PRIMARY KEY AUTOINCREMENT, parent INTEGER NOT NULL, path BLOB NOT NULL UNIQUE,
                      name BLOB NOT NULL, written INTEGER NOT NULL);
    CREATE INDEX subkeys ON key (parent);
    CREATE TABLE value (key INTEGER NOT NULL, folded BLOB NOT NULL, position INTEGER NOT NULL, name BLOB NOT NULL,
                        type INTEGER NOT NULL, data BLOB NOT NULL, PRIMARY KEY (key, folded)) WITHOUT ROWID;
    CREATE UNIQUE INDEX positions ON value (key, position);
)";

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
    "SELECT coalesce (max (position), 0) FROM value WHERE key = ?1",
    "SELECT position, name FROM value WHERE key = ?1 AND position > ?2 AND position <= ?3 ORDER BY position LIMIT 1",
    "SELECT name, type, data FROM value WHERE key = ?1 ORDER BY position",
};

ErrorCode errorOfStore (int result, int hostError)
{
    if (result == SQLITE_IOERR_LOCK || result == SQLITE_IOERR_RDLOCK)
        return lockFailed;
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

// To SQLite, a lock that the volume refuses to everybody is one that somebody else has; errno knows better.
int waitForTurn (void* lacksLocks, int attempt)
{
    if (errno == ENOLCK)
        return *static_cast<bool*> (lacksLocks) = true, 0;
    thread_local TurnWait wait;
    if (attempt == 0)
        wait = {};
    return wait.again ();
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

struct CloseStatement
{
    void operator() (sqlite3_stmt* statement) const { sqlite3_finalize (statement); }
};

thread_local int burstDepth = 0;

// Counts the writes to the logs of the user's and of the machine's file, and those of them that the disk has.
struct Progress
{
    std::atomic<unsigned> written = 0, flushed = 0;

    bool isFlushed () const noexcept { return flushed == written; }
};
constinit std::array<Progress, 2> progress;
constinit std::atomic<bool> isFlusherThere = false;

void flushLater ()
{
    constexpr std::chrono::milliseconds pause (50);
    do
    {
        std::this_thread::sleep_for (pause);
        Store::flushLogs ();
        isFlusherThere = false;
    } while (!std::ranges::all_of (progress, &Progress::isFlushed) && !isFlusherThere.exchange (true));
}
}

struct Database
{
    Database () = default;
    ~Database ()
    {
        statements = {};
        sqlite3_close_v2 (handle);
    }
    Database (const Database&) = delete;
    Database& operator= (const Database&) = delete;

    sqlite3_stmt* statement (Sql sql)
    {
        auto& statement = statements[static_cast<std::size_t> (sql)];
        if (!statement)
        {
            sqlite3_stmt* prepared = nullptr;
            sqlite3_prepare_v3 (handle, sqlTexts[static_cast<std::size_t> (sql)], -1, SQLITE_PREPARE_PERSISTENT,
                                &prepared, nullptr);
            statement.reset (prepared);
        }
        return statement.get ();
    }

    // Of the connection's latest call. A statement that could not be prepared fails when it runs.
    void noteFailure ()
    {
        const int result = std::exchange (lacksLocks, false) ? SQLITE_IOERR_LOCK : sqlite3_extended_errcode (handle);
        setLastError (errorOfStore (result, sqlite3_system_errno (handle)));
    }

    sqlite3* handle = nullptr;
    bool lacksLocks = false;
    std::array<std::unique_ptr<sqlite3_stmt, CloseStatement>, sqlTexts.size ()> statements;
};

Store::Store (bool machine)
    : machine_ (machine),
      directory_ (machine ? machineDirectory () : homeDirectory ()),
      path_ (directory_ + (machine ? "/machine.registry" : "/user.registry"))
{
}

Store::~Store () = default;

Store& Store::of (bool machine)
{
    thread_local Store user (false), machineWide (true);
    return machine ? machineWide : user;
}

bool Store::exists () const
{
    return access (path_.c_str (), F_OK) == 0;
}

bool Store::isShared () const
{
    return machine_ && directory_ != homeDirectory ();
}

bool Store::open (const std::string& path, int flags)
{
    database_ = std::make_unique<Database> ();
    const int result = sqlite3_open_v2 (path.c_str (), &database_->handle,
                                        flags | SQLITE_OPEN_NOMUTEX | SQLITE_OPEN_PRIVATECACHE, nullptr);
    if (result != SQLITE_OK)
    {
        database_->noteFailure ();
        database_.reset ();
        return false;
    }
    sqlite3_busy_handler (database_->handle, waitForTurn, &database_->lacksLocks);
    return true;
}

bool Store::execute (const char* sql, int (*takeRow) (void*, int, char**, char**), void* result)
{
    const int code = sqlite3_exec (database_->handle, sql, takeRow, result, nullptr);
    if (code != SQLITE_OK)
        database_->noteFailure ();
    return code == SQLITE_OK;
}

bool Store::openFile ()
{
    isDraft_ = false;
    stateWithoutLog_.reset ();
    refusalToWrite_ = error::accessDenied;
    if (isShared ())
        makeMemory ();
    if (!open (path_, SQLITE_OPEN_READWRITE))
        return false;
    if (!execute ("PRAGMA schema_version") || !startLog ())
    {
        const ErrorCode reason = lastError ();
        const bool isReadable = reason == lockFailed || reason == error::diskFull ||
                                (reason == error::accessDenied && sqlite3_db_readonly (database_->handle, "main") == 1);
        return isReadable && openWithoutLog (reason);
    }
    if (isShared ()) // others read the file alone
        for (const char* const part : {"-wal", "-shm"})
            chmod ((path_ + part).c_str (), 0600);
    const auto note = [] (void* store, sqlite3*, const char*, int pages)
    { return static_cast<Store*> (store)->noteWrite (pages), SQLITE_OK; };
    sqlite3_wal_hook (database_->handle, note, this);
    return true;
}

// Whoever may read the log's memory could lock it, and hold up everybody. SQLite would give it the rights of the file
// for a moment, but leaves one alone that is there and not empty.
void Store::makeMemory () const
{
    const std::string memory = path_ + "-shm";
    if (access (memory.c_str (), F_OK) == 0)
        return;
    std::string draft = directory_ + '/' + passingName () + "XXXXXX";
    const Descriptor file (mkostemp (draft.data (), O_CLOEXEC));
    if (file && write (file.get (), "", 1) == 1)
        link (draft.c_str (), memory.c_str ()); // another program may have been faster
    if (file)
        unlink (draft.c_str ());
}

// A file that was copied to its place, or that another program has closed, has no log, and who may not write there
// cannot make one, nor can anybody on a full disk. Until somebody does, the file holds everything. So it does where
// nobody can lock it, as on some network drives: nobody can write there either.
bool Store::openWithoutLog (ErrorCode reason)
{
    const State now = state ();
    if (!isShared () && now.logSize > 0 && access ((path_ + "-wal").c_str (), R_OK) == 0)
        return fail (reason);
    refusalToWrite_ = reason;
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

// Users who may only read the machine's registry could not make the files of the log: they stay, emptied by the last
// program that leaves. Until then the log keeps its size, since a flush is faster where a file does not grow.
bool Store::startLog ()
{
    int keepLog = 1;
    sqlite3_file_control (database_->handle, "main", SQLITE_FCNTL_PERSIST_WAL, &keepLog);
    const auto compare = [] (void* isLog, int, char** values, char**)
    { return *static_cast<bool*> (isLog) = std::string_view (values[0]) == "wal", 0; };
    bool hasLog = false; // on a network drive there is none
    return execute ("PRAGMA journal_size_limit = 16777216") && execute ("PRAGMA journal_mode", compare, &hasLog) &&
           (!hasLog || execute ("PRAGMA synchronous = NORMAL"));
}

void Store::noteWrite (int pages)
{
    ++progress[machine_].written;
    if (!isFlusherThere.exchange (true))
        try
        {
            static std::once_flag isRegistered;
            std::call_once (isRegistered, callAtExit, flushLogs);
            std::thread (flushLater).detach ();
        }
        catch (const std::system_error&) // the host allows no further thread
        {
            isFlusherThere = false;
            flushLogs ();
        }
    if (!isShared ())
        emptyLog (pages);
}

// Moves the log's pages into the file now and then. The log can start afresh only when nobody reads from it; while
// somebody does, SQLite itself would try again, with two flushes, after every single write.
void Store::emptyLog (int pages)
{
    constexpr int enough = 4000;
    emptiedAt_ = std::min (emptiedAt_, pages);
    if (pages - emptiedAt_ < enough)
        return;
    emptiedAt_ = pages;
    sqlite3_wal_checkpoint_v2 (database_->handle, "main", SQLITE_CHECKPOINT_PASSIVE, nullptr, nullptr);
}

// With connections of its own: at the exit those of the thread have gone. Who was the last has emptied the log.
void Store::flushLogs ()
{
    for (const bool machine : {false, true})
    {
        Progress& here = progress[machine];
        const unsigned written = here.written;
        if (here.flushed == written)
            continue;
        Store store (machine);
        if (store.state ().logSize > 0)
            store.flushLog ();
        here.flushed = written;
    }
}

void Store::flushLog ()
{
    if (!isShared ())
        flush (path_ + "-wal");
    else if (openForReading ()) // others read the file alone
        sqlite3_wal_checkpoint_v2 (database_->handle, "main", SQLITE_CHECKPOINT_TRUNCATE, nullptr, nullptr);
}

bool Store::openDraft (const std::string& path)
{
    isDraft_ = true;
    return open (path, SQLITE_OPEN_READWRITE | SQLITE_OPEN_CREATE) &&
           execute ("PRAGMA journal_mode = MEMORY; PRAGMA synchronous = OFF") && execute (schema) &&
           fillWithStart (*this, machine_);
}

// Another program may be doing the same: the first to give its file the name wins.
bool Store::createFile ()
{
    std::string draft = directory_ + '/' + passingName () + "XXXXXX";
    const int file = mkostemp (draft.data (), O_CLOEXEC);
    if (file < 0)
        return errno == ENOENT ? fail (error::accessDenied) : failHost ();
    close (file);

    bool ok = openDraft (draft) &&
              execute (isOnNetwork (directory_) ? "PRAGMA journal_mode = DELETE" : "PRAGMA journal_mode = WAL");
    database_.reset ();
    if (ok)
    {
        if (isShared ())
            chmod (draft.c_str (), 0644);
        flush (draft);
        // The log of a file that somebody has deleted would count for the new one.
        const Descriptor oldLog (::open ((path_ + "-wal").c_str (), O_RDWR | O_CLOEXEC));
        if (oldLog && lockInTurn (oldLog.get ()) && !exists ())
            ftruncate (oldLog.get (), 0);
        ok = link (draft.c_str (), path_.c_str ()) == 0 || errno == EEXIST ||
             renameToNew (AT_FDCWD, draft.c_str (), AT_FDCWD,
                          path_.c_str ()) || // some network volumes know no second names
             errno == EEXIST ||
             failHost ();
        flush (directory_);
        if (const Descriptor place (::open (directory_.c_str (), O_PATH | O_CLOEXEC)); place)
            removeLeftFiles (place.get ());
    }
    unlink (draft.c_str ());
    return ok;
}

bool Store::openForReading ()
{
    const bool isTrue =
        database_ && !isDraft_ && (stateWithoutLog_ ? stateWithoutLog_ == state () : isInBurst_ || !hasGone ());
    if (isTrue)
        return true;
    if (exists ())
        return openFile ();
    return database_ || openDraft (":memory:");
}

// Somebody has deleted the file or put another in its place: what is written to the old one would be lost, and what
// others write would never be seen. In a run of calls, the question would cost a tenth of each.
bool Store::hasGone ()
{
    constexpr std::chrono::milliseconds pause (5);
    const auto now = std::chrono::steady_clock::now ();
    if (now - lookedAt_ < pause)
        return false;
    int hasMoved = 0;
    sqlite3_file_control (database_->handle, "main", SQLITE_FCNTL_HAS_MOVED, &hasMoved);
    if (hasMoved == 0)
        lookedAt_ = now;
    return hasMoved != 0;
}

bool Store::openForWriting ()
{
    const bool mayWorkByNow = refusalToWrite_ != error::accessDenied;
    if (!database_ || isDraft_ || mayWorkByNow || (!isInBurst_ && hasGone ()))
        if ((!exists () && !createFile ()) || !openFile ())
            return false;
    return sqlite3_db_readonly (database_->handle, "main") == 0 || fail (refusalToWrite_);
}

void Store::beginBurst ()
{
    ++burstDepth;
}

bool Store::endBurst ()
{
    if (--burstDepth > 0)
        return true;
    bool ok = true;
    for (const bool machine : {false, true})
        ok = of (machine).finishBurst () && ok;
    return ok;
}

// Once somebody else has kept a burst out, the rest of it fails too: what it has read may no longer be true.
bool Store::joinBurst (Sql begin)
{
    if (burstDepth > 0 && !isDraft_ && !isInBurst_ && begin == Sql::begin && refusal_ == error::none)
    {
        isInBurst_ = Query (*this, begin).run ();
        refusal_ = isInBurst_ ? error::none : lastError ();
    }
    return isInBurst_;
}

bool Store::isRefused () const
{
    return refusal_ != error::none && !fail (refusal_);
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
    refusal_ = error::none;
    if (!std::exchange (isInBurst_, false) || Query (*this, Sql::commit).run ())
        return true;
    const ErrorCode reason = lastError ();
    Query (*this, Sql::rollback).run ();
    return fail (reason);
}

Query::~Query ()
{
    sqlite3_reset (database_->statement (sql_));
}

void Query::bind (int place, std::int64_t number)
{
    sqlite3_bind_int64 (database_->statement (sql_), place, number);
}

void Query::bind (int place, std::string_view bytes)
{
    sqlite3_bind_blob64 (database_->statement (sql_), place, bytes.data () ? bytes.data () : "", bytes.size (),
                         SQLITE_STATIC);
}

bool Query::next (ErrorCode nothing)
{
    errno = 0; // waitForTurn looks at it, also where SQLite has not asked the host
    const int result = sqlite3_step (database_->statement (sql_));
    if (result == SQLITE_ROW)
        return true;
    ok_ = result == SQLITE_DONE;
    if (ok_)
        setLastError (nothing);
    else
        database_->noteFailure ();
    return false;
}

bool Query::run ()
{
    while (next (lastError ()))
        ;
    return ok_;
}

std::int64_t Query::number (int column)
{
    return sqlite3_column_int64 (database_->statement (sql_), column);
}

std::string Query::bytes (int column)
{
    sqlite3_stmt* const statement = database_->statement (sql_);
    const auto* const data = static_cast<const char*> (sqlite3_column_blob (statement, column));
    return data ? std::string (data, sqlite3_column_bytes (statement, column)) : std::string ();
}

Transaction::Transaction (Store& store, Sql begin)
    : store_ (store),
      isPart_ (store.joinBurst (begin)),
      isOpen_ (!store.isRefused () && Query (store, isPart_ ? Sql::save : begin).run ())
{
}

Transaction::~Transaction ()
{
    if (!isOpen_)
        return;
    const ErrorCode reason = lastError ();
    Query (store_, isPart_ ? Sql::undo : Sql::rollback).run ();
    if (isPart_)
        Query (store_, Sql::release).run ();
    setLastError (reason);
}

bool Transaction::commit ()
{
    isOpen_ = !(isPart_ ? store_.endPart () : Query (store_, Sql::commit).run ());
    return !isOpen_;
}
}

// The two SQLite files that the registry lies in: opening them, asking them, and changing them.
#pragma once

#include "platform/error.h"

#include <chrono>
#include <cstdint>
#include <memory>
#include <optional>
#include <string>
#include <string_view>

namespace platform::registry
{
// Their texts stand in registryStore.cpp, in this order.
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
    latestValue,
    nextValue,
    valuesOf,
    count
};

struct Database;

// One thread's connection to one of the two files.
class Store
{
public:
    static Store& of (bool machine);
    ~Store ();

    const std::string& path () const noexcept { return path_; }
    bool isUntouched () const { return !database_ && !exists (); } // holds what it starts with
    bool openForReading ();
    bool openForWriting ();

    // The writes of a burst come together in few transactions, of which theirs are parts.
    static void beginBurst ();
    static bool endBurst ();
    bool joinBurst (Sql begin = Sql::begin);
    bool isRefused () const;
    bool endPart ();

    // Waits until the disk has all that was written so far, by any thread.
    static void flushLogs ();

private:
    friend class Query;

    // Changes with whatever a connection that knows no log would miss.
    struct State
    {
        std::uint64_t file = 0;
        std::int64_t seconds = 0, nanoseconds = 0, logSize = 0;

        bool operator== (const State&) const = default;
    };

    explicit Store (bool machine);

    bool exists () const;
    bool open (const std::string& path, int flags);
    bool execute (const char* sql, int (*takeRow) (void*, int, char**, char**) = nullptr, void* result = nullptr);
    bool openFile ();
    void makeMemory () const;
    bool openWithoutLog (ErrorCode reason);
    bool isShared () const; // by all users of the machine
    State state () const;
    bool hasGone ();
    bool openDraft (const std::string& path);
    bool createFile ();
    bool startLog ();
    void noteWrite (int pages);
    void emptyLog (int pages);
    void flushLog ();
    bool finishBurst ();

    bool machine_;
    std::string directory_, path_;
    std::unique_ptr<Database> database_;
    bool isDraft_ = false;
    std::optional<State> stateWithoutLog_;
    ErrorCode refusalToWrite_ = error::accessDenied; // where the file can only be read
    std::chrono::steady_clock::time_point lookedAt_; // whether the file is still there
    int emptiedAt_ = 0;                              // pages in the log
    int partCount_ = 0;                              // of the transaction that a burst has open
    bool isInBurst_ = false;
    ErrorCode refusal_ = error::none; // of the burst's transaction
};

// One run of a prepared statement. What is bound must live as long.
class Query
{
public:
    template <class... Arguments>
    Query (Store& store, Sql sql, const Arguments&... arguments) : database_ (store.database_.get ()), sql_ (sql)
    {
        int place = 0;
        (bind (++place, arguments), ...);
    }
    ~Query ();
    Query (const Query&) = delete;
    Query& operator= (const Query&) = delete;

    // Whether there is a further row. At the end the latest error tells `nothing`, unless something went wrong.
    bool next (ErrorCode nothing = error::fileNotFound);
    bool run ();

    bool ok () const noexcept { return ok_; }
    std::int64_t number (int column);
    std::string bytes (int column);

private:
    void bind (int place, std::int64_t number);
    void bind (int place, std::string_view bytes);

    Database* const database_;
    const Sql sql_;
    bool ok_ = true;
};

// Undone unless it is committed.
class Transaction
{
public:
    explicit Transaction (Store& store, Sql begin = Sql::begin);
    ~Transaction ();
    Transaction (const Transaction&) = delete;
    Transaction& operator= (const Transaction&) = delete;

    explicit operator bool () const noexcept { return isOpen_; }

    bool commit ();

private:
    Store& store_;
    const bool isPart_;
    bool isOpen_;
};
}

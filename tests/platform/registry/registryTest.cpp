/*
 * Checks a registry that is kept in `user.registry` with a log beside it: its names, views and
 * trees, and what callers see when the file is damaged, deleted, read-only, unlockable, out of
 * room or written by a process that gets killed. `put` and `get` do most of the reading and
 * writing. A short-lived thread serves where fresh connections are needed, and `Helper` where
 * another program is; its reports over a pipe also keep the two processes in step.
 */
#include "platform/registry/registry.h"

#include "platform/error.h"
#include "platform/files/home.h"
#include "platform/users/accounts.h"

#include "fileSizeLimit.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <fcntl.h>
#include <linux/filter.h>
#include <linux/seccomp.h>
#include <signal.h>
#include <sys/prctl.h>
#include <sys/syscall.h>
#include <sys/wait.h>
#include <unistd.h>

#include <chrono>
#include <cstddef>
#include <cstdlib>
#include <filesystem>
#include <fstream>
#include <functional>
#include <future>
#include <optional>
#include <thread>

namespace
{
using namespace platform::registry;
using testing::ElementsAre;

// The key is made first because `writeValue` makes none and fails with 2 if it is missing. The
// result of `createKey` may be ignored for the same reason: a failure shows in the write.
bool put (std::string_view key, std::string_view name, std::string_view data)
{
    createKey ({.subkey = key});
    return writeValue ({.subkey = key}, name, 3, data);
}

// A failure becomes text, such as "error 2" for a missing key, so one comparison covers both the
// value and the error.
std::string get (std::string_view key, std::string_view name)
{
    const auto value = readValue ({.subkey = key}, name);
    return value ? value->data : "error " + std::to_string (platform::lastError ());
}

// The walk stops at an empty result, which also stands for an error, so a short list alone does
// not prove that the key was read to its end.
std::vector<std::string> valueNames (const Place& key)
{
    std::vector<std::string> names;
    for (auto walk = ValueNames::of (key); auto name = walk->next ();)
        names.push_back (*name);
    return names;
}

// Runs in a process of its own, as another program would; `report` tells this one a number.
struct Helper
{
    explicit Helper (const std::function<void (const std::function<void (int)>& report)>& work)
    {
        int ends[2];
        EXPECT_EQ (pipe (ends), 0);
        process = fork ();
        if (process == 0)
        {
            work ([out = ends[1]] (int number) { write (out, &number, sizeof number); });
            // Leaves without returning into the test framework, which would go on with the
            // remaining tests in this copy too.
            _exit (0);
        }
        // As long as this process held the writing end, `next` would block after the helper's end
        // and not give -1.
        close (ends[1]);
        reports = ends[0];
    }

    // The next number, or -1 when the process has ended.
    int next () const
    {
        // Blocks until a whole number has arrived, so it also serves to wait for the helper.
        // Reports must not be negative, or they look like the end.
        int number;
        return read (reports, &number, sizeof number) == sizeof number ? number : -1;
    }

    // Copies share the process and the pipe, and nothing is ended or collected on destruction.
    // Tests that need the process gone call `kill` and `waitpid` themselves.
    pid_t process;
    int reports;
};

// From now on no file can be locked by this thread.
bool refuseLocks ()
{
    // Loads the number of the system call, then the command of `fcntl`, and refuses just F_SETLK
    // with ENOLCK. Jumps count from the following step: the 3 in step 1 and the 1 in step 3 both
    // lead to step 5, which allows the call. Adding a step means adapting them.
    sock_filter steps[] = {
        BPF_STMT (BPF_LD | BPF_W | BPF_ABS, offsetof (seccomp_data, nr)),
        BPF_JUMP (BPF_JMP | BPF_JEQ | BPF_K, SYS_fcntl, 0, 3),
        BPF_STMT (BPF_LD | BPF_W | BPF_ABS, offsetof (seccomp_data, args[1])),
        BPF_JUMP (BPF_JMP | BPF_JEQ | BPF_K, F_SETLK, 0, 1),
        BPF_STMT (BPF_RET | BPF_K, SECCOMP_RET_ERRNO | ENOLCK),
        BPF_STMT (BPF_RET | BPF_K, SECCOMP_RET_ALLOW),
    };
    const sock_fprog program {std::size (steps), steps};
    // Without the first call an ordinary user may not install a filter. It cannot be removed
    // again, so this belongs in a thread that ends soon.
    return prctl (PR_SET_NO_NEW_PRIVS, 1, 0, 0, 0) == 0 && prctl (PR_SET_SECCOMP, SECCOMP_MODE_FILTER, &program) == 0;
}
}

TEST (Registry, keepsNamesAndBytes)
{
    // The length is given because the text holds zero bytes.
    const std::string bytes ("a\0\xFF\0", 4);
    EXPECT_TRUE (put ("Software\\\\Größe\\", "Élan", bytes));
    // Case is ignored letter by letter: `ß` does not equal `SS`. The doubled backslash and the one
    // at the end, used above, do not count.
    EXPECT_EQ (get ("SOFTWARE\\GRÖSSE", "élan"), "error 2");
    EXPECT_EQ (get ("\\SOFTWARE\\GRÖßE", "éLAN"), bytes);
    EXPECT_TRUE (put ("Software\\Größe", "", ""));
    EXPECT_TRUE (put ("Software\\Größe", "b", "1"));
    EXPECT_TRUE (put ("Software\\größe", "ÉLAN", "2"));
    // Writing to "ÉLAN" replaced the data but kept the first spelling and the place in the order.
    // The empty name is a value like others.
    EXPECT_THAT (valueNames ({.subkey = "Software\\Größe"}), ElementsAre ("Élan", "", "b"));
    EXPECT_THAT (*subkeys ({.subkey = "Software"}), ElementsAre ("Größe"));
    EXPECT_FALSE (writeValue ({.subkey = "none"}, "a", 1, ""));
    EXPECT_EQ (platform::lastError (), 2u);
}

TEST (Registry, programsOf32BitsHaveATreeOfTheirOwn)
{
    const auto place = [] (View view, std::string_view key) { return Place {Root::localMachine, view, key}; };
    // Lands in the tree for 32 bits, so the view for 64 bits sees it only below `wow6432node`, a
    // path that the view for 32 bits accepts as well.
    EXPECT_EQ (createKey (place (View::program, "Software\\Own")), Creation::created);
    EXPECT_FALSE (canOpen (place (View::bits64, "Software\\Own")));
    EXPECT_TRUE (canOpen (place (View::bits64, "software\\wow6432node\\own")));
    EXPECT_TRUE (canOpen (place (View::bits32, "software\\wow6432node\\own")));
    // Classes are common to both views, unlike the key above.
    EXPECT_EQ (createKey (place (View::bits64, "Software\\Classes\\.x")), Creation::created);
    EXPECT_TRUE (canOpen ({.root = Root::classesRoot, .subkey = ".x"}));
    EXPECT_TRUE (canOpen (place (View::bits32, "Software\\Classes\\.x")));
    EXPECT_THAT (*subkeys (place (View::program, "Software")),
                 ElementsAre ("Classes", "Clients", "Microsoft", "Own", "Policies"));
    EXPECT_THAT (*subkeys (place (View::program, "Software\\Microsoft\\Windows NT")), ElementsAre ("CurrentVersion"));
    EXPECT_TRUE (readValue (place (View::program, "Software\\Microsoft\\Windows NT\\CurrentVersion"), "ReleaseId"));
}

TEST (Registry, usersAreNamedByTheirIdentifiers)
{
    ASSERT_TRUE (put ("Environment", "a", "1"));
    const std::string own = platform::programSid ();
    EXPECT_THAT (*subkeys ({.root = Root::users}), ElementsAre (".DEFAULT", own));
    // The default root is that of the current user, so the value written to `Environment` is also
    // found below the user's identifier.
    EXPECT_TRUE (readValue ({.root = Root::users, .subkey = own + "\\Environment"}, "a"));
    EXPECT_FALSE (canOpen ({.root = Root::users, .subkey = "S-1-5-21-9-9-9-9"}));
}

TEST (Registry, deletesTreesButNoRoots)
{
    put ("A\\B\\C", "v", "1");
    // A blank (0x20) sorts before the backslash (0x5C) and `]` (0x5D) directly after it, so these
    // keys are neighbours of everything below `A\`. Deleting by a range or a prefix that is
    // slightly too wide would take them along.
    put ("A]", "v", "1");
    put ("A 2", "v", "1");
    auto walk = ValueNames::of ({.subkey = "A\\B\\C"});
    EXPECT_TRUE (deleteKey ({.subkey = "a\\b"}));
    EXPECT_EQ (get ("A\\B\\C", "v"), "error 2");
    // An empty result with 1018 tells a deleted key from the end of the list.
    EXPECT_FALSE (walk->next ());
    EXPECT_EQ (platform::lastError (), 1018u);
    EXPECT_TRUE (deleteKey ({.subkey = "A"}));
    EXPECT_EQ (get ("A]", "v") + get ("A 2", "v"), "11");
    const std::string own = platform::programSid ();
    // The first and the last place are the same root under two names; both have to be refused.
    for (const Place& root : {Place {}, Place {.root = Root::localMachine}, Place {.root = Root::classesRoot},
                              Place {.root = Root::users}, Place {.root = Root::users, .subkey = own}})
    {
        EXPECT_FALSE (deleteKey (root));
        EXPECT_EQ (platform::lastError (), 5u);
    }
    EXPECT_EQ (get ("A]", "v"), "1");
}

TEST (Registry, copiesATreeIntoItself)
{
    put ("A", "top", "1");
    put ("A\\Sub 2", "v", "3");
    put ("A\\Sub", "v", "2");
    // The target lies inside the source, so the copy must hold the tree as it was before, or it
    // would go on copying itself.
    EXPECT_TRUE (copyKey ({.subkey = "A"}, {.subkey = "A\\Sub\\Copy"}));
    EXPECT_EQ (get ("A\\Sub\\Copy", "top"), "1");
    EXPECT_EQ (get ("A\\Sub\\Copy\\Sub", "v"), "2");
    EXPECT_EQ (get ("A\\Sub\\Copy\\Sub 2", "v"), "3");
    // No `Copy` in here, since it did not exist when the copying began. The next copy, into
    // `Software\X`, does contain it.
    EXPECT_THAT (*subkeys ({.subkey = "A\\Sub\\Copy\\Sub"}), ElementsAre ());
    EXPECT_TRUE (copyKey ({.subkey = "A"}, {.root = Root::localMachine, .subkey = "Software\\X"}));
    EXPECT_TRUE (readValue ({.root = Root::localMachine, .subkey = "Software\\X\\Sub\\Copy\\Sub"}, "v"));
}

TEST (Registry, refusesWhatNoKeyCanBe)
{
    std::string deep;
    for (int i = 0; i < 100000; ++i)
        deep += "a\\";
    // A single name one character above the limit of 255, and a path of 100000 levels.
    for (const std::string& key : {std::string (256, 'a'), deep})
    {
        EXPECT_EQ (createKey ({.subkey = key}), Creation::failed);
        EXPECT_EQ (platform::lastError (), 87u);
    }
    EXPECT_FALSE (connect ("\\\\ELSEWHERE"));
    EXPECT_EQ (platform::lastError (), 53u);
    EXPECT_TRUE (connect ("\\\\" + platform::computerName ()));
}

TEST (Registry, saysThatItIsDamaged)
{
    // SQLite takes an empty file for a new database, so that case has to be recognised separately.
    for (const char* const content : {"", "no registry at all"})
    {
        std::ofstream (platform::homeDirectory () + "/user.registry") << content;
        std::thread (
            []
            {
                EXPECT_FALSE (readValue ({.subkey = "A"}, "v"));
                EXPECT_EQ (platform::lastError (), platform::error::registryDamaged);
            })
            .join (); // with connections of its own
    }
    std::filesystem::remove (platform::homeDirectory () + "/user.registry");
}

TEST (Registry, beginsAnewWhenItsFileIsDeleted)
{
    // `pause` keeps the connection open until the kill, so the helper has no chance to move its
    // log into the file.
    const Helper killed (
        [] (const std::function<void (int)>& report)
        {
            put ("A", "v", "old");
            report (1);
            pause ();
        });
    ASSERT_EQ (killed.next (), 1);
    kill (killed.process, SIGKILL); // what it wrote is still in the log
    waitpid (killed.process, nullptr, 0);
    std::filesystem::remove (platform::homeDirectory () + "/user.registry");
    EXPECT_TRUE (put ("B", "v", "new"));
    // The log of the deleted file is still there and must not be applied to the new one.
    EXPECT_EQ (get ("A", "v"), "error 2");
    EXPECT_EQ (get ("B", "v"), "new");

    std::filesystem::remove (platform::homeDirectory () + "/user.registry"); // now while it is open here
    std::this_thread::sleep_for (std::chrono::milliseconds (10));
    EXPECT_TRUE (put ("C", "v", "newer"));
    // Another thread opens the file by its name. It would not find the value if the write had gone
    // to the deleted file that this thread still had open.
    EXPECT_EQ (std::async (std::launch::async, [] { return get ("C", "v"); }).get (), "newer");

    std::filesystem::remove (platform::homeDirectory () + "/user.registry");
    std::this_thread::sleep_for (std::chrono::milliseconds (10));
    EXPECT_TRUE (std::async (std::launch::async, [] { return put ("C", "v", "newest"); }).get ());
    EXPECT_EQ (get ("C", "v"), "newest") << "to who only reads";
}

// As the machine's is when an administrator has copied the file alone to its place.
TEST (Registry, isReadByThoseWhoCannotMakeItsLog)
{
    const std::filesystem::path home = platform::homeDirectory (), file = home / "user.registry";
    // Writes in a thread of its own, so this one holds no connection when the files are changed
    // and the helper is forked.
    const auto set = [] (const char* value) { std::thread ([=] { put ("A", "v", value); }).join (); };
    set ("old");
    std::filesystem::remove (file.string () + "-wal");
    std::filesystem::remove (file.string () + "-shm");
    std::filesystem::permissions (file, static_cast<std::filesystem::perms> (0444));
    std::filesystem::permissions (home, static_cast<std::filesystem::perms> (0555));
    const Helper reader (
        [] (const std::function<void (int)>& report)
        {
            constexpr uid_t nobody = 65534;
            // Root may write whatever the permissions say, so the helper gives up that identity
            // first.
            report (geteuid () != 0 || setuid (nobody) == 0);
            report (get ("A", "v") == "old");
            report (!put ("A", "v", "mine"));
            for (int left = 5000; left > 0 && get ("A", "v") != "new"; --left)
                usleep (1000);
            report (get ("A", "v") == "new");
        });
    // The first three reports have to be in before the permissions return, or the helper might
    // read and write under the wrong ones.
    for (int i = 0; i < 3; ++i)
        EXPECT_EQ (reader.next (), 1) << i;
    std::filesystem::permissions (home, static_cast<std::filesystem::perms> (0755));
    std::filesystem::permissions (file, static_cast<std::filesystem::perms> (0644));
    set ("new");
    // The helper began without a log and must still notice what others write later, within about
    // 5000 tries.
    EXPECT_EQ (reader.next (), 1);
}

// As on network drives without a lock service: SQLite takes such locks for those of others, and waits for them.
TEST (Registry, isReadAtOnceWhereNothingCanBeLocked)
{
    std::thread ([] { put ("A", "v", "old"); }).join ();
    std::thread (
        []
        {
            ASSERT_TRUE (refuseLocks ());
            EXPECT_EQ (get ("A", "v"), "old");
            EXPECT_FALSE (put ("A", "v", "new"));
            EXPECT_EQ (platform::lastError (), lockFailed);
            EXPECT_EQ (get ("A", "v"), "old");
        })
        .join ();

    // Another thread has the lock here, whatever the host has said before.
    std::optional<WriteBurst> burst (std::in_place);
    // The thread that holds the burst can go on writing.
    EXPECT_TRUE (put ("A", "v", "mine"));
    std::thread waiting (
        []
        {
            get ("A", "v");
            // A leftover `errno` must not be taken for a refused lock: this write has to wait for
            // the burst and then succeed. The read before it has already opened the file.
            errno = ENOLCK;
            EXPECT_TRUE (put ("A", "v", "new"));
        });
    // Gives the other thread time to run into the lock before it is released.
    std::this_thread::sleep_for (std::chrono::milliseconds (100));
    burst.reset ();
    waiting.join ();
}

// Else no script could start there, not even one that makes room.
TEST (Registry, isReadWhereTheDiskHasNoRoomForItsLog)
{
    const std::string file = platform::homeDirectory () + "/user.registry";
    std::filesystem::remove (file);
    std::thread ([] { put ("A", "v", "old"); }).join ();
    // This file would have to be made again for ordinary reading, which needs room.
    std::filesystem::remove (file + "-shm");
    const Helper reader (
        [] (const std::function<void (int)>& report)
        {
            {
                // Plays the full disk until the end of the block; the write after it has to
                // succeed.
                const FileSizeLimit limit (10);
                report (get ("A", "v") == "old");
                report (!put ("A", "v", "new") && platform::lastError () == platform::error::diskFull);
            }
            report (put ("A", "v", "new") && get ("A", "v") == "new");
            const FileSizeLimit limit (10); // while it is open
            report (!put ("A", "v", "newer"));
            WriteBurst burst;
            // Inside a burst the write itself succeeds, and the lack of room shows when the burst
            // is finished.
            report (put ("A", "v", "newer") && !burst.finish ());
        });
    for (int i = 0; i < 5; ++i)
        EXPECT_EQ (reader.next (), 1) << i;
    waitpid (reader.process, nullptr, 0);

    // What only the log holds is not passed over.
    const Helper killed (
        [] (const std::function<void (int)>& report)
        {
            report (put ("A", "v", "newest"));
            pause ();
        });
    EXPECT_EQ (killed.next (), 1);
    kill (killed.process, SIGKILL);
    waitpid (killed.process, nullptr, 0);
    std::filesystem::remove (file + "-shm");
    const FileSizeLimit limit (10);
    // An error and not "new": the file alone would give the older value, while "newest" is in the
    // log that cannot be read now.
    EXPECT_EQ (get ("A", "v"), "error 112");
}

TEST (Registry, isMadeOnceByProgramsThatStartTogether)
{
    std::vector<Helper> programs;
    for (int i = 0; i < 30; ++i)
        programs.emplace_back ([i] (const std::function<void (int)>& report)
                               { std::thread ([&] { report (put ("A", std::to_string (i), "")); }).join (); });
    for (const Helper& program : programs)
        EXPECT_EQ (program.next (), 1);
    EXPECT_EQ (valueNames ({.subkey = "A"}).size (), programs.size ());
}

// A written value survives whatever happens to its writer.
TEST (Registry, survivesKilledWriters)
{
    constexpr int count = 5000;
    const auto writer = [] (const char* key)
    {
        return [key] (const std::function<void (int)>& report)
        {
            for (int i = 0; i < count; ++i)
                if (put (key, std::to_string (i), std::to_string (i)))
                    report (i);
        };
    };
    const Helper steady (writer ("Steady")), killed (writer ("Killed"));
    const Helper reader (
        [] (const std::function<void (int)>& report)
        {
            std::size_t seen = 0;
            while (seen < count)
            {
                const std::size_t now =
                    canOpen ({.subkey = "Steady"}) ? valueNames ({.subkey = "Steady"}).size () : 0;
                // Values are only added, so a falling count means that one vanished. Otherwise the
                // reader says nothing, and its first `next` gives -1.
                if (now < seen)
                    report (0);
                seen = now;
            }
        });

    int written = -1;
    while (written < count / 2)
        written = killed.next ();
    kill (killed.process, SIGKILL);
    // Numbers sent before the kill are still in the pipe; the last of them is the last write known
    // to have succeeded.
    for (int number; (number = killed.next ()) >= 0;)
        written = number;
    int steadyCount = 0;
    while (steady.next () >= 0)
        ++steadyCount;
    EXPECT_EQ (steadyCount, count);
    if (steadyCount < count)
        kill (reader.process, SIGKILL); // it would wait for the rest
    EXPECT_EQ (reader.next (), -1) << "a value vanished";
    for (const Helper& helper : {steady, killed, reader})
        waitpid (helper.process, nullptr, 0);

    // The kill has to strike before the writer is done, or this would prove nothing about
    // interrupted writing.
    ASSERT_LT (written, count - 1);
    for (int i = 0; i <= written; ++i)
        ASSERT_EQ (get ("Killed", std::to_string (i)), std::to_string (i));
    for (int i = 0; i < count; ++i)
        ASSERT_EQ (get ("Steady", std::to_string (i)), std::to_string (i));
    // A killed writer must not leave a lock behind that stops others.
    EXPECT_TRUE (put ("Killed", "after", "1"));
}

/*
 * Looks up functions in libraries by name and checks which failures are reported. The platform
 * layer lets the tests provide a library that exists only in memory, and messages are read from
 * the thread's context and through takeMessages.
 */
#include "base/CwDynDll.h"

#include "messages.h"

#include <gtest/gtest.h>

TEST (CwDynDll, findsOurFunctionsAndThoseOfTheHost)
{
    // The plus sign turns the lambda into a plain function pointer, which reinterpret_cast needs.
    platform::provideFunction ("Sample.dll", "Twice",
                               reinterpret_cast<platform::LibraryFunction> (+[] (int value) { return 2 * value; }));
    CwDynDll own ("SAMPLE.DLL");
    EXPECT_EQ (own.GetProc<int (int)> ("Twice") (21), 42);
    own.Unload ();
    // Unload doesn't end the object's use; the next GetProc finds the function again.
    EXPECT_EQ (own.GetProc<int (int)> ("Twice") (21), 42);

    CwDynDll host ("libsqlite3.dll"); // the host's ending is .so
    EXPECT_NE (host.GetProc<const char*()> ("sqlite3_libversion"), nullptr);
}

TEST (CwDynDll, tellsWhatIsMissingOnlyWhenAsked)
{
    platform::provideFunction ("Sample.dll", "Something", [] {});
    CwDynDll missing ("NoSuch.dll"), system ("Sample.dll"), companion ("Sample.dll", CwDynDll::Kind::Companion);

    EXPECT_EQ (missing.GetProc<void ()> ("Any"), nullptr);
    // The library is there and only the function is missing, so a report limited to the library
    // stays silent.
    EXPECT_EQ (system.GetProc<void ()> ("Any", 0, CwDynDll::Report::Library), nullptr);
    EXPECT_EQ (takeMessages (), "");

    EXPECT_EQ (missing.GetProc<void ()> ("Any", 10622, CwDynDll::Report::Both), nullptr);
    EXPECT_EQ (CuThreadContext::Get ().messageId, 10622);
    EXPECT_TRUE (takeMessages ().starts_with ("Couldn't access the library \"NoSuch.dll\": system error code 126"));

    // With 0 for the message number, 18102 is recorded instead of a number of the caller's own.
    EXPECT_EQ (system.GetProc<void ()> ("Any", 0, CwDynDll::Report::Both), nullptr);
    EXPECT_EQ (CuThreadContext::Get ().messageId, 18102);
    EXPECT_EQ (takeMessages (),
               "Could not find the function \"Any\" in DLL \"Sample.dll\"; the required functionality "
               "is not available on your operating system's version.");
    EXPECT_EQ (companion.GetProc<void ()> ("Any", 0, CwDynDll::Report::Both), nullptr);
    EXPECT_EQ (takeMessages (), "Could not find the function \"Any\" in DLL \"Sample.dll\".");
}

#include "system/CwImp.h"

#include "base/CwThread.h"
#include "messages.h"
#include "platform/files/drives.h"
#include "platform/files/files.h"
#include "platform/registry/registry.h"
#include "programs/CuProcess.h"
#include "system/CwSecurity.h"
#include "system/CwUserContext.h"
#include "testUser.h"

#include <filesystem>
#include <future>
#include <thread>

using CwImp::Context;
using CwImp::Mode;

namespace
{
// What a program that is started on this thread says, as the host's shell sees it.
std::string answerOf (const std::string& command, const std::string& file)
{
    EXPECT_TRUE (CuStuff::StartProcess ("Z:\\bin\\sh",
                                        std::vector<std::string> {"-c", "{ " + command + "; } >" + file},
                                        CuStuff::StartWait | CuStuff::StartCheckExitCode))
        << takeMessages ();
    return platform::readFile ({platform::programPath (file)}).value_or ("nothing");
}

// Names may be those of earlier users with the same number.
std::string ownSid ()
{
    return platform::currentAccount ().sid;
}

std::string sidOf (const TestUser& user)
{
    return platform::findAccount (user.name)->sid;
}
}

TEST (RunAsUser, withoutUserDoesNothing)
{
    CuMsgSink::ClearError ();
    Context context;
    EXPECT_TRUE (CwImp::RunAsUser ("somewhere", "", "secret", context, Mode::Full));
    EXPECT_FALSE (context.IsActive ());
    EXPECT_TRUE (context.Release ());
    EXPECT_EQ (takeMessages (), "");
}

TEST (RunAsUser, programsAreTheUsersToo)
{
    const TestUser user;
    NEEDS_TEST_USER (user);
    CuMsgSink::ClearError ();
    platform::RecordingHost host;
    const platform::HostOverride inPlaceOfTheMachine (host);
    const std::string self = platform::currentAccount ().name, file = "/home/" + user.name + "/answer";
    const std::string secret = std::getenv ("VELANTIS_HOME") + std::string ("/secret");
    ASSERT_TRUE (platform::replaceFile ({platform::programPath (secret)}, "x"));
    {
        Context context;
        ASSERT_TRUE (CwImp::RunAsUser ("", user.name, user.password, context, Mode::Full)) << takeMessages ();
        EXPECT_EQ (ownSid (), sidOf (user));
        EXPECT_EQ (CwUserContext::GetUserName (), self);
        EXPECT_FALSE (platform::readFile ({platform::programPath (secret)}));
        EXPECT_EQ (
            answerOf (
                "echo $(id -un) $(id -run) $(id -gn) $HOME $USER; grep -E '^(Uid|Gid|Groups)' /proc/self/status "
                "| tr -s '\\t ' '\\n' | grep '^[0-9]' | grep -cvx -e $(id -u) -e $(id -g); "
                "[ -z \"$VELANTIS_HOME\" ] && echo clean",
                file),
            user.name + ' ' + user.name + ' ' + user.name + " /home/" + user.name + ' ' + user.name + "\n0\nclean\n");
        // What the program keeps for itself stays within reach.
        const platform::registry::Place key {.subkey = "Software\\Test"};
        EXPECT_NE (platform::registry::createKey (key), platform::registry::Creation::failed);
        EXPECT_EQ (ownSid (), sidOf (user));
    }
    EXPECT_EQ (ownSid (), platform::programSid ());
    EXPECT_TRUE (platform::readFile ({platform::programPath (secret)}));
    EXPECT_EQ (answerOf ("id -un", secret), self + '\n');
    EXPECT_EQ (host.calls, (std::vector<std::string> {"allowOnScreen " + user.name, "forbidOnScreen " + user.name}));
}

TEST (RunAsUser, refusesAWrongPassword)
{
    const TestUser user;
    NEEDS_TEST_USER (user);
    CuMsgSink::ClearError ();
    EXPECT_TRUE (CwSecurity::CheckCredentials (user.name, user.password));
    EXPECT_TRUE (CwSecurity::CheckCredentials (user.name, user.password, platform::computerName ()));
    EXPECT_FALSE (CwSecurity::CheckCredentials (user.name, user.password, "ELSEWHERE"));
    EXPECT_FALSE (CwSecurity::CheckCredentials (user.name, user.password + std::string (1, '\0') + "x"));
    EXPECT_EQ (takeMessages (), "");

    Context context;
    EXPECT_FALSE (CwImp::RunAsUser ("localhost", user.name, "wrong", context, Mode::ThreadOnly));
    EXPECT_FALSE (context.IsActive ());
    EXPECT_EQ (ownSid (), platform::programSid ());
    const std::string messages = takeMessages ();
    EXPECT_TRUE (messages.starts_with ("Invalid account \"localhost/" + user.name + "\": ")) << messages;
    EXPECT_NE (messages.find ("1326"), messages.npos) << messages;
    EXPECT_EQ (messages.find ("wrong"), messages.npos) << messages;

    ASSERT_EQ (std::system (("usermod --expiredate 1 " + user.name).c_str ()), 0);
    EXPECT_FALSE (CwImp::RunAsUser ("", user.name, user.password, context, Mode::ThreadOnly));
    EXPECT_EQ (takeMessages ().find ("1326"), messages.npos);
}

TEST (RunAsUser, threadsDoNotMix)
{
    const TestUser one, other;
    NEEDS_TEST_USER (one && other);
    const auto work = [] (const TestUser& user)
    {
        Context context;
        if (!CwImp::RunAsUser ("", user.name, user.password, context, Mode::ThreadOnly))
            return takeMessages ();
        for (int i = 0; i < 200; ++i)
        {
            platform::driveMask (); // with the program's rights in between
            if (ownSid () != sidOf (user))
                return "was " + ownSid ();
        }
        // A worker works for the same user.
        std::string worker;
        CwThread thread ([&worker] (const CwStopSignal&) { return worker = ownSid (), true; });
        thread.Start ();
        thread.Stop (0);
        return worker == sidOf (user) ? std::string () : "worker was " + worker;
    };
    auto first = std::async (std::launch::async, work, std::cref (one));
    auto second = std::async (std::launch::async, work, std::cref (other));
    EXPECT_EQ (first.get (), "");
    EXPECT_EQ (second.get (), "");
    EXPECT_EQ (ownSid (), platform::programSid ());
}

// The test itself has no way back from this, so a thread does it.
TEST (RunAsUser, failsWithoutTheRight)
{
    const TestUser user;
    NEEDS_TEST_USER (user);
    const auto self = platform::logOn ("", user.name, user.password);
    ASSERT_TRUE (self);
    std::string messages;
    std::thread (
        [&]
        {
            ASSERT_TRUE (platform::becomeUser (self->rights));
            Context context;
            EXPECT_TRUE (CwImp::RunAsUser ("", user.name, user.password, context, Mode::ThreadOnly))
                << takeMessages ();
            EXPECT_TRUE (context.Release ());
            EXPECT_FALSE (CwImp::RunAsUser ("", "root", "any", context, Mode::ThreadOnly));
            messages = takeMessages ();
        })
        .join ();
    EXPECT_NE (messages.find ("1314"), messages.npos) << messages;
}

TEST (RunAsUser, givesBackWhoWorkedBefore)
{
    const TestUser outer ("a"), inner ("b");
    NEEDS_TEST_USER (outer && inner);
    Context first;
    ASSERT_TRUE (CwImp::RunAsUser ("", outer.name, outer.password, first, Mode::ThreadOnly)) << takeMessages ();
    {
        Context second;
        ASSERT_TRUE (CwImp::RunAsUser ("", inner.name, inner.password, second, Mode::ThreadOnly)) << takeMessages ();
        EXPECT_EQ (ownSid (), sidOf (inner));
    }
    EXPECT_EQ (ownSid (), sidOf (outer));
    EXPECT_TRUE (first.Release ());
    EXPECT_EQ (ownSid (), platform::programSid ());
}

TEST (RunAsUser, canBeForTheNetworkOnly)
{
    Context context;
    ASSERT_TRUE (CwImp::RunAsUser ("OFFICE", "anna", "secret", context, Mode::NetworkOnly));
    EXPECT_EQ (ownSid (), platform::programSid ());
    EXPECT_EQ (CwImp::ConnectionAccount ().user, "anna");
    EXPECT_TRUE (context.Release ());
    EXPECT_EQ (CwImp::ConnectionAccount ().user, "");
}

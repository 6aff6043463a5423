#include "report/CuMsgSink.h"
#include "platform/files/drives.h"
#include "platform/files/files.h"
#include "platform/memory.h"
#include "platform/names.h"
#include "platform/users/rights.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <cstdlib>
#include <fstream>
#include <new>
#include <sstream>
#include <sys/wait.h>
#include <thread>
#include <unistd.h>

namespace
{
using testing::HasSubstr;

std::string logName (const char* name)
{
    return std::string (std::getenv ("VELANTIS_HOME")) + '/' + name;
}

std::string contentOf (const std::string& file)
{
    std::ifstream stream (file, std::ios::binary);
    return (std::ostringstream () << stream.rdbuf ()).str ();
}

// The wizard's own switches.
void setUp ()
{
    CuMsgSink::SetProgram ("Velantis", 0x01031400);
    CuMsgSink::SetContactLine ({"Fragen Sie uns.", "Ask us."});
    CuMsgSink::SetDisplayAll (false);
    for (CuMsgKind kind : {CuMsgKind::Information, CuMsgKind::Warning, CuMsgKind::Error, CuMsgKind::Terminated})
        CuMsgSink::SetDisplay (kind, true);
}

bool failSomewhere ()
{
    return CuFail (10501, {"Schlüssel \"[*]\" fehlt:", "Key \"[*]\" is missing:"}, "Größe");
}
}

TEST (Messages, reportOfAWorkerReachesBothLogsAndTheExitCode)
{
    setUp ();
    CuSetLanguage (CuGerman);
    const std::string second = std::getenv ("VELANTIS_HOME") + std::string ("\\2.log"); // as from "%HOME%\2.log"
    const std::string mark = "\xEF\xBB\xBF"; // somebody has begun the second log in UTF-8
    std::ofstream (logName ("2.log")) << mark;
    ASSERT_TRUE (platform::setCurrentDirectory ("C:\\"));
    ASSERT_TRUE (CuMsgSink::OpenLogs ("1.log", second));
    ASSERT_TRUE (platform::setCurrentDirectory ("C:\\Windows")); // the log stays where it is
    CuThreadHandover handover = CuThreadHandover::Create ();
    std::thread (
        [&]
        {
            CuThreadHandover::Install (handover);
            platform::takeRights ({.user = 65534, .group = 65534, .groups = {}}); // where this is the administrator
            failSomewhere ();
            CuThreadContext::Get ().message.Append ("Übertragung abgebrochen.");
            CuMsgSink::Report (0, CuMsgKind::Error, 12222, 3);
            CuMsgSink::Report (0, CuMsgKind::Information, 0, 0); // changes nothing about the exit code
            CuFail (10502, "später");
        })
        .join ();
    EXPECT_EQ (CuThreadContext::Get ().exitCode, 0u);
    CuThreadHandover::MergeAndFree (handover);
    EXPECT_EQ (CuThreadContext::Get ().exitCode, 3u);
    EXPECT_EQ (CuThreadContext::Get ().details.Peek (), "später");
    EXPECT_EQ (CuThreadContext::Get ().messageId, 10502);

    const std::string log = contentOf (logName ("drive_c/1.log"));
    EXPECT_THAT (log, HasSubstr ("\r\n>>> Velantis 1.3.20 - Fehler (Code 12222.10501) ("));
    EXPECT_THAT (log, HasSubstr ("\r\n\xDC"
                                 "bertragung abgebrochen.\r\n\r\nSchl\xFCssel \"Gr\xF6\xDF"
                                 "e\" fehlt.\r\n\r\nFragen Sie uns.\r\n"));
    EXPECT_EQ (contentOf (logName ("2.log")), mark + platform::toHostText (log));
}

TEST (Messages, headersAndBodies)
{
    setUp ();
    std::string shown;
    CuMsgSink::SetDisplayCallback (
        [&] (CuWindowId, std::string_view header, std::string_view body, CuMsgKind)
        {
            shown = std::string (header) + '|' + std::string (body);
            return true;
        });
    const auto report = [&] (CuMsgKind kind, int code, bool withDetails)
    {
        shown.clear ();
        CuThreadContext::Get ().message.Append ("Sum \n");
        if (withDetails)
            failSomewhere ();
        CuMsgSink::Report (0, kind, code, 0);
        return shown;
    };
    EXPECT_EQ (report (CuMsgKind::Information, 5, false), "Velantis 1.3.20 - Information:|Sum\n");
    EXPECT_EQ (report (CuMsgKind::Debug, 5, false), "");
    EXPECT_EQ (report (CuMsgKind::Warning, 5, false), "Velantis 1.3.20 - Warning (Code 5):|Sum\n\nAsk us.");
    EXPECT_EQ (report (CuMsgKind::Error, 0, true),
               "Velantis 1.3.20 - Error (Code 10501):|Sum\n\nKey \"Größe\" is missing.\n\nAsk us.");
}

// Who sees an error may end the program or the computer instead of answering.
TEST (Messages, areInTheLogBeforeTheyAreShown)
{
    setUp ();
    std::string log;
    ASSERT_TRUE (CuMsgSink::OpenLogs (logName ("shown.log")));
    CuMsgSink::SetDisplayCallback (
        [&] (CuWindowId, std::string_view, std::string_view, CuMsgKind)
        {
            log = contentOf (logName ("shown.log"));
            return true;
        });
    failSomewhere ();
    CuMsgSink::Report (0, CuMsgKind::Error, 0, 0);
    CuMsgSink::OpenLogs ("");
    EXPECT_THAT (log, HasSubstr ("10501"));
}

TEST (Messages, quietFailuresLeaveNothingBehind)
{
    {
        const CuMsgSuppress outer;
        failSomewhere ();
        {
            const CuMsgSuppress inner;
            CuMsgSink::Report (0, CuMsgKind::Debug, 0, 0);
        }
        failSomewhere ();
        EXPECT_TRUE (CuThreadContext::Get ().details.IsEmpty ());
    }
    EXPECT_EQ (CuThreadContext::Get ().quietDepth, 0);
    EXPECT_TRUE (CuThreadContext::Get ().nested.IsEmpty ());
    EXPECT_EQ (CuThreadContext::Get ().messageId, 0);
}

TEST (Messages, terminatedEndsTheProgram)
{
    setUp ();
    const std::string log = logName ("end.log");
    const auto end = [&] (std::uint32_t code)
    {
        CuMsgSink::OpenLogs (log, {});
        std::thread ([&] { CuMsgSink::Report (0, CuMsgKind::Terminated, 1, code); }).join ();
    };
    EXPECT_EXIT (end (7), testing::ExitedWithCode (7), "");
    EXPECT_THAT (contentOf (log), HasSubstr ("\r\n*** Due to the error the program is terminated (Code 7) ***\r\n"));
    EXPECT_THAT (contentOf (log), testing::EndsWith ("\r\n--- Terminating Velantis (Code 7)\r\n\r\n"));
    EXPECT_EXIT (end (0), testing::ExitedWithCode (0), "");
    EXPECT_EXIT (end (0x4D6F7200), testing::ExitedWithCode (255), "");
    EXPECT_EXIT (CuMsgSink::Report (0, CuMsgKind::Terminated, 1, 9), testing::ExitedWithCode (9),
                 ">>> Velantis 1.3.20 - Terminated .Code 1.:");
}

#ifndef __SANITIZE_ADDRESS__
TEST (Messages, withoutMemoryTheProgramEnds)
{
    const std::string log = logName ("memory.log");
    const auto exhaust = [&]
    {
        setUp ();
        CuMsgSink::OpenLogs (log, {});
        const volatile std::size_t size = std::size_t {1} << 62;
        static void* volatile block = ::operator new (size);
        (void)block;
    };
    EXPECT_EXIT (std::thread (exhaust).join (), testing::ExitedWithCode (200),
                 "Out of memory .4611686018427387904.!");
    EXPECT_EQ (contentOf (log), "Out of memory (4611686018427387904)!\r\n");

    const platform::LargeBlocksMayFail inScripts;
    EXPECT_THROW (exhaust (), std::bad_alloc);
}
#endif

TEST (Messages, programsThatLogAtOnceLoseNothing)
{
    constexpr int programs = 4, reports = 500;
    const std::string log = logName ("shared.log"), filler (3000, 'x');
    for (int program = 0; program < programs; ++program)
        if (fork () == 0)
        {
            CuMsgSink::OpenLogs (log, {});
            CuThreadContext::Get ().wrapBody = false;
            for (int i = 0; i < reports; ++i)
            {
                CuThreadContext::Get ().message.AppendFormat ("<[*].[*][*]>", program, i, filler);
                CuMsgSink::Report (0, CuMsgKind::Message, 0, 0);
            }
            _exit (0);
        }
    while (wait (nullptr) > 0)
    {
    }

    std::istringstream lines (contentOf (log));
    int count = 0, next[programs] = {};
    for (std::string line; std::getline (lines, line); ++count)
    {
        const int program = line[1] - '0';
        ASSERT_LT (program, programs);
        ASSERT_EQ (line, CuFormat ("<[*].[*][*]>\r", program, next[program]++, filler));
    }
    EXPECT_EQ (count, programs * reports);
}

// Built-in functions whose work shows outside of the script: on a server, in a window, or in whose name it is done.
#include "fileSizeLimit.h"
#include "messages.h"
#include "platform/files/files.h"
#include "platform/users/accounts.h"
#include "script/engine/CwScript.h"
#include "script/loading/CwSProgram.h"
#include "testUser.h"
#include "webServer.h"
#include "windowsHost.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <algorithm>

namespace
{
using testing::Contains;
using testing::HasSubstr;
using testing::Not;

class Calls : public testing::Test
{
protected:
    struct Host : WindowsHost
    {
        CuWindowId GetProgressWnd (int) override { return 1; }
        bool ProgressDlgText (std::optional<std::string_view>, std::optional<std::string_view> line,
                              bool isSkippable) override
        {
            if (!isSkippable) // else nobody sees it when the script has just written there itself
                lines.emplace_back (line.value_or (""));
            return true;
        }
        bool ProgressDlgBarScaled (std::uint64_t position, std::uint64_t, std::uint64_t maximum) override
        {
            atEnd = position == maximum;
            return true;
        }

        std::vector<std::string> lines;
        bool atEnd = false;
    };

    Calls ()
    {
        CuMsgSink::ClearError ();
        EXPECT_TRUE (engine.PrepareProgram (program));
    }

    bool Call (const std::string& text)
    {
        const CwSExpr* const call = engine.ParseExpr (text);
        return call && engine.EvalCall (*call, nullptr);
    }

    Host host;
    CwScript engine {CwScript::Globals::Lasting, &host};
    const CwSProgram program;
};

void answer (const std::string& request, const std::function<bool (std::string_view)>& send)
{
    const std::string head = "HTTP/1.1 200 OK\r\nConnection: close\r\n";
    if (request.starts_with ("GET /endless "))
        send (head + "\r\nall of it");
    else if (request.starts_with ("GET /cut "))
        send (head + "Content-Length: 100\r\n\r\na part");
    else if (request.starts_with ("GET /secret ") &&
             request.find ("Authorization: Basic YW5uYTpwdw==") == request.npos)
        send ("HTTP/1.1 401 Unauthorized\r\nWWW-Authenticate: Basic realm=\"x\"\r\nContent-Length: 0\r\n\r\n");
    else if (request.starts_with ("GET /away "))
        send ("HTTP/1.1 302 Found\r\nLocation: ftp://x/\r\nContent-Length: 0\r\n\r\n");
    else if (request.starts_with ("GET /missing "))
        send ("HTTP/1.1 404 Not Found\r\nContent-Length: 5\r\n\r\nsorry");
    else
        send (head + "Content-Length: 5\r\n\r\nwhole");
}
}

TEST_F (Calls, downloadFilesWhole)
{
    WebServer server (answer);
    const std::string file = "C:\\new\\file";
    const auto download = [&] (const std::string& path, const char* flags)
    {
        takeMessages ();
        const bool done = Call ("DownloadFile (\"" + server.Url (path) + "\", \"" + file + "\", " + flags + ")");
        return (done ? "+" : "-") + platform::readFile ({file}).value_or ("");
    };
    for (const auto& [flags, function] :
         {std::pair ("0", "URLDownloadToFile"), std::pair ("ccDownloadWinInet", "InternetReadFile")})
    {
        EXPECT_EQ (download ("/cut", flags), "-");
        EXPECT_THAT (takeMessages (), HasSubstr (function));
    }
    EXPECT_EQ (download ("/endless", "ccDownloadWinInet"), "+all of it");
    EXPECT_THAT (host.lines, Contains ("Downloading file (unknown size)\n" + server.Url ("/endless")));
    for (const char* const flags : {"0", "ccDownloadWinInet", "ccDownloadWinHttp"})
    {
        EXPECT_EQ (download ("/whole", flags), "+whole") << takeMessages ();
        EXPECT_TRUE (host.atEnd);
        {
            const FileSizeLimit limit (3);
            EXPECT_EQ (download ("/whole", flags), "-whole") << flags;
        }
        EXPECT_EQ (download ("/missing", flags), "-whole") << flags;
        EXPECT_EQ (download ("/away", flags), "-whole") << flags;
        EXPECT_THAT (takeMessages (), HasSubstr ("302"));
    }

    std::string url = server.Url ("/secret");
    url.insert (7, "anna:pw@");
    const std::string hostFile = std::string (std::getenv ("VELANTIS_HOME")) + "/drive_c/new/file";
    server.TakeRequests ();
    EXPECT_TRUE (Call ("DownloadFile (\"" + url + "\", \"" + hostFile + "\")")) << takeMessages ();
    EXPECT_THAT (server.TakeRequests ().front (), Not (HasSubstr ("Authorization"))); // until the server asks
    url.replace (url.find ("pw@"), 2, "wrong");
    EXPECT_FALSE (Call ("DownloadFile (\"" + url + "\", \"" + file + "\")"));
    EXPECT_THAT (takeMessages (), Not (HasSubstr ("wrong")));
    EXPECT_THAT (host.lines, Not (Contains (HasSubstr ("anna:pw"))));
}

TEST_F (Calls, copyBigFilesToAHundredPercent)
{
    platform::replaceFile ({"C:\\big"}, std::string (5'000'001, 'x'));
    ASSERT_TRUE (Call ("Copy (\"C:\\big\", \"C:\\copy\")")) << takeMessages ();
    ASSERT_FALSE (host.lines.empty ());
    EXPECT_EQ (host.lines.back (), "File \"C:\\copy\"...\n100%");
}

TEST_F (Calls, workAsAnotherUserUntilTheRunEnds)
{
    const TestUser user ("plain");
    NEEDS_TEST_USER (user);
    const auto sid = [] { return platform::currentAccount ().sid; };
    const std::string account = "\"\", \"" + user.name + "\", \"plain\"";
    ASSERT_TRUE (Call ("ImpersonateUser (" + account + ")")) << takeMessages ();
    EXPECT_EQ (sid (), platform::findAccount (user.name)->sid);
    EXPECT_FALSE (Call ("ImpersonateUser (\"\", \"" + user.name + "\", \"wrong\")"));
    EXPECT_EQ (sid (), platform::programSid ());
    ASSERT_TRUE (Call ("ImpersonateUser (" + account + ", True)")) << takeMessages ();
    EXPECT_NE (sid (), platform::programSid ());
    engine.logFile = "C:\\log.txt";
    EXPECT_TRUE (Call ("LogMsg (\"still here\")")) << takeMessages ();
    EXPECT_TRUE (engine.FinishRun (true));
    EXPECT_EQ (sid (), platform::programSid ());
}

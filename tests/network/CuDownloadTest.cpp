/*
 * Downloads files from a local web server and checks what was written, what was asked for and what
 * was reported. The server hands its requests to answer, which picks the reply by the target, so
 * the address in a test decides what happens. Within a test download_ keeps its settings from one
 * call to the next: an account, proxy or progress function applies until it is changed. Requests
 * gather until TakeRequests fetches them, and takeMessages forgets what it returns, so the order
 * of these calls matters.
 */
#include "network/CuDownload.h"

#include "base/CuCrc.h"
#include "fileSizeLimit.h"
#include "messages.h"
#include "platform/files/files.h"
#include "platform/programs/environment.h"
#include "webServer.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <cstdio>
#include <cstdlib>
#include <filesystem>
#include <fstream>

namespace
{
using testing::ElementsAre;
using testing::HasSubstr;
using testing::Not;
using testing::Optional;
using testing::StrCaseEq;
using namespace std::string_literals;

const char* const path = "C:\\new\\file.bin";

// Numbers with a zero byte after each, so that code which takes the content for a C string would
// cut it short, and lost or swapped blocks would show. The loop ends after 35184 with exactly
// 200,000 bytes.
std::string body ()
{
    std::string text;
    for (int i = 0; text.size () < 200'000; ++i)
        text += std::to_string (i) + '\0';
    return text;
}

// The lines in rest must bring their own line ends; the empty line that closes the header is added
// here.
std::string header (std::string_view status, std::string_view rest = "Content-Length: 0\r\n")
{
    return "HTTP/1.1 " + std::string (status) + "\r\nConnection: close\r\n" + std::string (rest) + "\r\n";
}

std::string whole (const std::string& text)
{
    return header ("200 OK", "Content-Length: " + std::to_string (text.size ()) + "\r\n") + text;
}

// What the server has for each path.
void answer (const std::string& request, const std::function<bool (std::string_view)>& send)
{
    // The target stands between the first two spaces: "GET /cut HTTP/1.1" gives "/cut". A request
    // to a proxy has the full address there, or host and port for a tunnel.
    const std::size_t start = request.find (' ') + 1;
    const std::string target = request.substr (start, request.find (' ', start) - start);
    const auto has = [&] (std::string_view text) { return request.find (text) != std::string::npos; };
    // Where this is looked for, a line break or "Proxy-" is put before it, since the header for a
    // proxy ends in the same words as the one for a server.
    const std::string basic = "Authorization: Basic dXNlcjpwd8O2cmQ="; // user:pwörd
    if (target == "/cut")
        send (whole (body ()).substr (0, 150'000));
    else if (target == "/endless")
        send (header ("200 OK", "") + body ());
    else if (target == "/moved")
        send (header ("302 Found", "Location: /a%3Fb%20%e4?x=%231\r\nContent-Length: 3\r\n") + "...");
    else if (target == "/file")
        send (header ("302 Found", "Location: file:///etc/passwd\r\nContent-Length: 0\r\n"));
    else if (target == "/circle")
        send (header ("301 Moved", "Location: /circle\r\nContent-Length: 0\r\n"));
    else if (target == "/basic")
        send (has ("\r\n" + basic)
                  ? whole ("secret")
                  : header ("401 No", "WWW-Authenticate: Basic realm=\"r\"\r\nContent-Length: 0\r\n"));
    else if (target == "/digest")
        send (has ("Authorization: Digest username=\"user\"") && has ("response=\"") &&
                      !has ("username=\"user\", realm=\"r\", nonce=\"2\"")
                  ? whole ("secret")
                  : header ("401 No", "WWW-Authenticate: Digest realm=\"r\", nonce=\"1\"\r\nContent-Length: 0\r\n"));
    else if (target.starts_with ("http://far.example/") || target == "far.example:443") // as a proxy
        send (has ("\r\nProxy-" + basic)
                  ? whole (target)
                  : header ("407 No", "Proxy-Authenticate: Basic realm=\"r\"\r\nContent-Length: 0\r\n"));
    else if (target == "/greeting")
        send ("220 mail server\r\n");
    else if (target == "/none")
        send (header ("404 Not Found", "Content-Length: 5\r\n") + "error");
    else
        send (whole (target == "/" ? body () : target));
}

class Download : public testing::Test
{
protected:
    // Changes only the address and the file; whatever else a test has set in download_ stays in
    // force.
    bool Get (const std::string& url)
    {
        download_.url = url;
        download_.file = path;
        return CuStuff::DownloadUrl (download_);
    }
    // Expects the download to fail and to leave no trace: the old file keeps its content, and the
    // folder has as many entries as before, so no partial file remains. Returns the messages for
    // the test to examine.
    std::string Failure (const std::string& url)
    {
        EXPECT_TRUE (platform::replaceFile ({"C:\\old.bin"}, "old"));
        // Counted after the old file was written, so that this file is part of both counts.
        const std::size_t entries = platform::listDirectory ({"C:\\"})->size ();
        download_.url = url;
        download_.file = "C:\\old.bin";
        EXPECT_FALSE (CuStuff::DownloadUrl (download_));
        EXPECT_THAT (platform::readFile ({"C:\\old.bin"}), Optional ("old"s));
        EXPECT_EQ (platform::listDirectory ({"C:\\"})->size (), entries);
        return takeMessages ();
    }

    WebServer server_ {answer};
    CuDownload download_;
};

TEST_F (Download, completeFile)
{
    std::vector<std::uint64_t> steps;
    download_.crc32 = 0;
    download_.progress = [&] (CuDownloadProgress& progress) { steps.push_back (progress.done); };
    ASSERT_TRUE (Get (server_.Url ("/"))) << takeMessages ();
    EXPECT_EQ (platform::readFile ({path}), body ());
    EXPECT_EQ (download_.size, body ().size ());
    EXPECT_EQ (download_.crc32, CuCrc32 (0, body ()));
    // Progress comes in blocks of 65536 bytes: three of them make 196608, and the remaining 3392
    // lead to 200,000.
    EXPECT_THAT (steps, ElementsAre (65536, 131072, 196608, body ().size ()));
    // A compressed reply would differ from the file in bytes and length, so none may be asked for.
    EXPECT_THAT (server_.TakeRequests (), ElementsAre (Not (HasSubstr ("Accept-Encoding"))));
}

TEST_F (Download, asksForWhatWasWritten)
{
    // Escapes already written stay as they are, while a lone percent sign, a space, a line break
    // and letters outside ASCII are escaped, the last as UTF-8. The part after # is not sent, ".."
    // is kept, and a missing slash is put before the query.
    const std::pair<std::string, std::string> cases[] = {{"/a%3Fb%23?x=%26y&ä b#c", "/a%3Fb%23?x=%26y&%C3%A4%20b"},
                                                         {"/100%/../x\r\ny", "/100%25/../x%0D%0Ay"},
                                                         {"?q", "/?q"}};
    // For these targets the server sends the target back as the content, so the file shows what
    // was asked for.
    for (const auto& [written, asked] : cases)
    {
        ASSERT_TRUE (Get (server_.Url (written))) << takeMessages ();
        EXPECT_THAT (platform::readFile ({path}), Optional (asked));
    }
    // Replaces the first four letters by "HTTP", as the case of the scheme must not matter. The
    // escapes in the new location may change their case too, hence the comparison without it.
    ASSERT_TRUE (Get ("HTTP" + server_.Url ("/moved").substr (4))) << takeMessages ();
    EXPECT_THAT (platform::readFile ({path}), Optional (StrCaseEq ("/a%3Fb%20%e4?x=%231")));
}

TEST_F (Download, failuresLeaveTheOldFile)
{
    // Here the reply announces the full length but ends early; the next one announces none, and
    // that alone is refused, though the content is complete.
    EXPECT_THAT (Failure (server_.Url ("/cut")), HasSubstr ("WinHttpReadData"));
    EXPECT_THAT (Failure (server_.Url ("/endless")), HasSubstr ("(target: ContentLength)"));
    EXPECT_THAT (Failure (server_.Url ("/none")), HasSubstr ("(HTTP code 404)"));
    EXPECT_THAT (Failure (server_.Url ("/file")), HasSubstr ("(HTTP code 302)"));
    EXPECT_THAT (Failure (server_.Url ("/circle")), HasSubstr ("12156"));
    EXPECT_THAT (Failure (server_.Url ("/greeting")), HasSubstr ("12152"));
    EXPECT_THAT (Failure ("http://127.0.0.1:1/"), HasSubstr ("12029"));
    EXPECT_THAT (Failure ("file:///etc/passwd"), HasSubstr ("12006"));
    // The slash in the password ends the host part of the address, so the rest of the password
    // looks like a path. It must not turn up in the message even then.
    EXPECT_THAT (Failure ("http://user:pass/word@127.0.0.1:1/x"), Not (HasSubstr ("word")));
    {
        // The limit holds only within this block. It is half the size of the content, so writing
        // fails midway.
        const FileSizeLimit fullDisk (100'000);
        EXPECT_THAT (Failure (server_.Url ("/")), HasSubstr ("old.bin"));
    }
    int calls = 0;
    // Only the first call cancels, and the count must stay at 1: after that, progress is not
    // reported again.
    download_.progress = [&] (CuDownloadProgress& progress) { progress.cancel = ++calls == 1; };
    EXPECT_THAT (Failure (server_.Url ("/")), HasSubstr ("Action cancelled by the user."));
    EXPECT_EQ (calls, 1);
    // A directory takes the name of the target while the data is still coming in, so the finished
    // file cannot be put there. This uses Get, because Failure would write to another name.
    download_.progress = [] (CuDownloadProgress&) { platform::createDirectory ({path}); };
    EXPECT_FALSE (Get (server_.Url ("/"))) << "what has the name by now stays";
}

TEST_F (Download, logsOnToServersAndProxies)
{
    EXPECT_THAT (Failure (server_.Url ("/basic")), HasSubstr ("The Server requires authentification, but not"));
    download_.account = {"user", "pwörd"};
    // An account without a scheme does not answer a demand for Basic, which would send the
    // password readably; Digest works with the same account.
    EXPECT_THAT (Failure (server_.Url ("/basic")), HasSubstr ("method of authentification (1) is not supported"));
    EXPECT_TRUE (Get (server_.Url ("/digest"))) << takeMessages ();
    // Drops the requests made so far, so that the count below covers one download only. It must be
    // 1: with Basic chosen, the account goes along at once and not only after a refusal.
    server_.TakeRequests ();
    download_.account->scheme = CuLogonScheme::Basic;
    EXPECT_TRUE (Get (server_.Url ("/basic"))) << takeMessages ();
    EXPECT_EQ (server_.TakeRequests ().size (), 1u);
    download_.account->password = "wrong";
    EXPECT_THAT (Failure (server_.Url ("/basic")), HasSubstr ("(multiple authentification request, code 401)"));

    download_.account.reset ();
    // The test server now plays the proxy, so far.example is never looked up. For https it sees
    // only the request for a tunnel to far.example:443.
    platform::setEnvironment ("http_proxy", server_.Url (""));
    EXPECT_THAT (Failure ("http://far.example/x"), HasSubstr ("The Proxy requires authentification, but not"));
    platform::setEnvironment ("https_proxy", server_.Url (""));
    EXPECT_THAT (Failure ("https://far.example/x"), HasSubstr ("The Proxy requires authentification, but not"));
    // Nothing is expected to answer at this proxy, so the download succeeds only if no_proxy makes
    // it go straight to the server.
    platform::setEnvironment ("http_proxy", "http://127.0.0.1:1");
    platform::setEnvironment ("no_proxy", "127.0.0.1");
    EXPECT_TRUE (Get (server_.Url ("/near"))) << takeMessages ();
    // The environment still names the dead proxy, so success shows that the proxy set here comes
    // first. Its account answers a demand for Basic without naming a scheme, unlike the server's
    // account above.
    download_.proxyHost = "127.0.0.1";
    download_.proxyPort = server_.Port ();
    download_.proxyAccount = {"user", "pwörd"};
    EXPECT_TRUE (Get ("http://far.example/x")) << takeMessages ();
    EXPECT_THAT (platform::readFile ({path}), Optional ("http://far.example/x"s));
}

// An account is for one server: another one, to which the first leads, does not get it. One in an address is not sent.
TEST_F (Download, keepsAccountsFromOtherServers)
{
    // Both servers have the same host and differ only in their port, which is enough to make them
    // different servers for an account.
    WebServer other (
        [&] (const std::string&, const auto& send)
        { send (header ("302 Found", "Location: " + server_.Url ("/x") + "\r\nContent-Length: 0\r\n")); });
    EXPECT_TRUE (Get ("http://user:word@" + server_.Url ("/").substr (7))) << takeMessages ();
    EXPECT_THAT (server_.TakeRequests (), ElementsAre (Not (HasSubstr ("Authorization"))));
    // With Basic the account goes out with the first request, so the first server sees it without
    // having to ask.
    download_.account = {"user", "pwörd", CuLogonScheme::Basic};
    EXPECT_TRUE (Get (other.Url ("/"))) << takeMessages ();
    EXPECT_THAT (other.TakeRequests (), ElementsAre (HasSubstr ("Authorization")));
    EXPECT_THAT (server_.TakeRequests (), ElementsAre (Not (HasSubstr ("Authorization"))));
}

// Servers have to prove who they are, and a secret way does not lead to an open one.
TEST_F (Download, trustsOnlyKnownCertificates)
{
    const std::filesystem::path folder = std::filesystem::path (std::getenv ("VELANTIS_HOME")) / "web";
    std::filesystem::create_directories (folder);
    // With -HTTP, openssl sends a file as it is, so the files have to contain the header of the
    // reply as well.
    std::ofstream (folder / "x") << whole ("secret");
    std::ofstream (folder / "open") << header ("302 Found",
                                               "Location: " + server_.Url ("/") + "\r\nContent-Length: 0\r\n");
    const std::string command =
        "cd '" + folder.string () +
        "' && openssl req -x509 -newkey rsa:2048 -nodes -keyout key -out certificate -subj /CN=test"
        " -addext subjectAltName=IP:127.0.0.1 2>/dev/null"
        " && exec timeout 60 openssl s_server -accept 127.0.0.1:0 -naccept 4 -HTTP -key key -cert certificate 2>&1";
    FILE* const pipe = popen (command.c_str (), "r");
    std::string line;
    // Reads single characters and stops right after "ACCEPT", so that the address is still there
    // for fscanf. If openssl fails, the output ends, no address is read and the assertion stops
    // the test.
    for (int c; !line.starts_with ("ACCEPT") && (c = std::getc (pipe)) != EOF;)
        c == '\n' ? line.clear () : line.push_back (static_cast<char> (c));
    char address[100] = "";
    ASSERT_EQ (std::fscanf (pipe, " %99s", address), 1);
    const std::string server = "https://"s + address;

    EXPECT_THAT (Failure (server + "/x"), HasSubstr ("certificate authority"));
    platform::setEnvironment ("SSL_CERT_FILE", (folder / "certificate").string ());
    // The certificate is known by now, but localhost is not among its names. The last colon is
    // searched for, because the first one belongs to "https:".
    EXPECT_THAT (Failure ("https://localhost" + server.substr (server.rfind (':')) + "/x"), HasSubstr ("12038"));
    EXPECT_TRUE (Get (server + "/x")) << takeMessages ();
    EXPECT_THAT (platform::readFile ({path}), Optional ("secret"s));
    EXPECT_THAT (Failure (server + "/open"), HasSubstr ("(HTTP code 302)"));
    // Waits until the server has ended, which it does after the fourth connection.
    pclose (pipe);
}
}

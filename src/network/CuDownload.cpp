#include "network/CuDownload.h"

#include "base/CuCrc.h"
#include "base/CuFail.h"
#include "files/CuReplaceFile.h"
#include "network/CuHttpUrl.h"
#include "platform/network/http.h"
#include "platform/time.h"

#include <algorithm>
#include <array>
#include <utility>

namespace
{
using platform::http::Answer;
namespace logon = platform::http::logon;

constexpr int failed = 10687;
constexpr int ok = 200, serverAsks = 401, proxyAsks = 407;
constexpr CuText because = {"Beim Herunterladen einer Datei ist ein Fehler aufgetreten: [*]",
                            "An error occurred during download of a file: [*]"};

constexpr std::array<unsigned, 6> logonOfScheme = {logon::negotiate, logon::ntlm, 0, logon::digest, logon::basic, 0};

std::optional<platform::http::Account> toAccount (const std::optional<CuDownload::Account>& account)
{
    if (!account)
        return std::nullopt;
    return platform::http::Account {account->user, account->password,
                                    logonOfScheme[static_cast<std::size_t> (account->scheme)]};
}

// The best way to log on among those that are offered. The host's own Negotiate takes tickets and no passwords, so it
// comes behind the one that it would end in.
unsigned chooseLogon (unsigned offered, bool mayBeBasic)
{
    for (const unsigned logon : {logon::ntlm, logon::negotiate, logon::digest})
        if (offered & logon)
            return logon;
    return mayBeBasic ? offered & logon::basic : 0;
}

class Job
{
public:
    explicit Job (CuDownload& download) : download_ (download) {}

    bool Run ();
    bool HasFailedHere () const noexcept { return hasFailed_; } // and not on the way to the server

private:
    bool LogOn (const Answer& answer, std::optional<platform::http::Account>& account, bool mayBeBasic);
    bool Begin (const Answer& answer);
    bool Take (std::string_view piece);
    bool Continue (); // unless the user cancels

    CuDownload& download_;
    CuFileReplacement file_;
    std::uint64_t done_ = 0, start_ = 0;
    bool hasFailed_ = false; // and has said why
};

bool Job::Run ()
{
    platform::http::Request request {.url = CuStuff::RemoveUrlAccount (download_.url),
                                     .agent = "DownloadUrl",
                                     .account = toAccount (download_.account),
                                     .proxyAccount = toAccount (download_.proxyAccount)};
    if (!download_.proxyHost.empty ())
        request.proxy = {download_.proxyHost, download_.proxyPort};
    const platform::http::Receiver receiver {[&] (const Answer& answer) { return Begin (answer); },
                                             [&] (std::string_view piece) { return Take (piece); }};
    const bool mayBeBasic = download_.account && download_.account->scheme == CuLogonScheme::Basic;
    for (bool hasAsked = false, hasProxyAsked = false;;)
    {
        const auto answer = platform::http::get (request, receiver);
        if (hasFailed_)
            return false;
        if (!answer)
            return CuFail (failed, because, CuSysError (start_ ? "WinHttpReadData" : "WinHttpSendRequest"));
        if (answer->status == ok)
        {
            hasFailed_ = !file_.Complete ();
            return !hasFailed_;
        }
        if (answer->status != serverAsks && answer->status != proxyAsks)
            return CuFail (failed,
                           {"Beim Herunterladen einer Datei ist ein Fehler aufgetreten (HTTP-Code [*]).",
                            "An error occurred during download of a file (HTTP code [*])."},
                           answer->status);
        const bool isProxy = answer->status == proxyAsks;
        if (std::exchange (isProxy ? hasProxyAsked : hasAsked, true))
            return CuFail (
                failed,
                {"Fehler beim Herunterladen einer Datei (mehrfache Authentifizierungs-Anforderung, Code [*]).",
                 "An error occurred during download of a file (multiple authentification request, code "
                 "[*])."},
                answer->status);
        if (!LogOn (*answer, isProxy ? request.proxyAccount : request.account, isProxy || mayBeBasic))
            return false;
    }
}

// Chooses how the next request logs on.
bool Job::LogOn (const Answer& answer, std::optional<platform::http::Account>& account, bool mayBeBasic)
{
    const std::string_view who = answer.status == proxyAsks ? "Proxy" : "Server";
    if (!account)
        return CuFail (
            failed,
            {"Der [*] benötigt eine Authentifizierung, es wurde jedoch kein Benutzername für die Anmeldung "
             "angegeben.",
             "The [*] requires authentification, but not account data were provided."},
            who);
    account->logon = chooseLogon (answer.logons, mayBeBasic);
    return account->logon != 0 ||
           CuFail (
               failed,
               {"Der [*] benötigt eine Authentifizierung, die angebotene Authentifizierungs-Methode ([*]) wird aber "
                "vom Programm nicht unterstützt.",
                "The [*] requires authentification, but the required method of authentification ([*]) is not "
                "supported by this program."},
               who, answer.logons);
}

bool Job::Begin (const Answer& answer)
{
    if (answer.status != ok)
        return false;
    constexpr platform::ErrorCode noHeader = 12150;
    if (answer.length)
        hasFailed_ = !file_.Open (download_.file);
    else
        hasFailed_ = !CuFail (failed,
                              {"Beim Herunterladen einer Datei ist ein Fehler aufgetreten: [*] (Ziel: [*])",
                               "An error occurred during download of a file: [*] (target: [*])"},
                              CuSysError (noHeader, "WinHttpQueryHeaders"), "ContentLength");
    download_.size = answer.length.value_or (0);
    start_ = platform::tickCount64 ();
    return !hasFailed_;
}

bool Job::Take (std::string_view piece)
{
    done_ += piece.size ();
    if (download_.crc32)
        download_.crc32 = CuCrc32 (*download_.crc32, piece);
    hasFailed_ = !Continue () || !file_.Write (piece);
    return !hasFailed_;
}

bool Job::Continue ()
{
    if (!download_.progress)
        return true;
    constexpr std::uint64_t settled = 5, highest = 0xFFFFFFFF;
    const std::uint64_t total = download_.size, seconds = (platform::tickCount64 () - start_) / 1000;
    const std::uint64_t rate = seconds < settled ? 0 : done_ / seconds;
    CuDownloadProgress progress {
        .done = done_,
        .total = total,
        .percent = static_cast<std::uint32_t> (total ? done_ * 100 / total : 0),
        .rate = static_cast<std::uint32_t> (std::min (rate, highest)),
        .secondsLeft = static_cast<std::uint32_t> (rate ? std::min ((total - done_) / rate, highest) : 0)};
    download_.progress (progress);
    return !progress.cancel ||
           CuFail (failed, {"Der Vorgang wurde vom Benutzer abgebrochen.", "Action cancelled by the user."});
}
}

bool CuStuff::DownloadUrl (CuDownload& download)
{
    Job job (download);
    if (job.Run ())
        return true;
    CuFail (0, {"Fehler beim Herunterladen einer Datei von \"[*]\".", "Could not download a file from \"[*]\"."},
            HideUrlPassword (download.url));
    return !job.HasFailedHere () &&
           CuFail (0, {"Bitte stellen Sie auch sicher, daß Ihre Firewall nicht den Zugriff auf diese URL blockiert.",
                       "Please make sure that your firewall does not block access to this URL."});
}

#include "platform/network/http.h"

#include "platform/error.h"
#include "platform/inside/lateLibrary.h"
#include "platform/names.h"
#include "platform/programs/environment.h"
#include "platform/signals.h"
#include "platform/text.h"

#include <curl/curl.h>

#include <algorithm>
#include <array>
#include <memory>

namespace platform::http
{
namespace
{
#undef curl_easy_getinfo // macros that only count the arguments
#undef curl_easy_setopt
constinit const LateLibrary curl ("libcurl.so.4");
LATE_FUNCTION (curl, curl_easy_cleanup);
LATE_FUNCTION (curl, curl_easy_getinfo);
LATE_FUNCTION (curl, curl_easy_init);
LATE_FUNCTION (curl, curl_easy_perform);
LATE_FUNCTION (curl, curl_easy_setopt);
LATE_FUNCTION (curl, curl_free);
LATE_FUNCTION (curl, curl_global_init);
LATE_FUNCTION (curl, curl_url);
LATE_FUNCTION (curl, curl_url_cleanup);
LATE_FUNCTION (curl, curl_url_get);
LATE_FUNCTION (curl, curl_url_set);

constexpr std::size_t blockSize = 1 << 16;
constexpr int longestWay = 10; // of one address to the next
constexpr long connectSeconds = 60, silentSeconds = 30;

constexpr ErrorCode badAnswer = 12152, badRedirect = 12156;

struct LogonBit
{
    unsigned logon;
    unsigned long bit;
};
constexpr LogonBit logonBits[] = {{logon::basic, CURLAUTH_BASIC},
                                  {logon::ntlm, CURLAUTH_NTLM},
                                  {logon::digest, CURLAUTH_DIGEST},
                                  {logon::negotiate, CURLAUTH_NEGOTIATE}};

struct FailureCode
{
    CURLcode failure;
    ErrorCode code;
};
constexpr FailureCode failureCodes[] = {{CURLE_UNSUPPORTED_PROTOCOL, 12006},
                                        {CURLE_URL_MALFORMAT, 12005},
                                        {CURLE_COULDNT_RESOLVE_PROXY, 12007},
                                        {CURLE_COULDNT_RESOLVE_HOST, 12007},
                                        {CURLE_COULDNT_CONNECT, 12029},
                                        {CURLE_OPERATION_TIMEDOUT, 12002},
                                        {CURLE_SSL_CONNECT_ERROR, 12157},
                                        {CURLE_OUT_OF_MEMORY, error::notEnoughMemory},
                                        {CURLE_WEIRD_SERVER_REPLY, badAnswer},
                                        {CURLE_PARTIAL_FILE, 12030},
                                        {CURLE_GOT_NOTHING, 12030},
                                        {CURLE_SEND_ERROR, 12030},
                                        {CURLE_RECV_ERROR, 12030}};

// What is wrong with a certificate, by the numbers of the library that checks it. A wrong name is found before, while
// the number is still its first one, 1.
struct CertificateCode
{
    long verdict;
    ErrorCode code;
};
constexpr CertificateCode certificateCodes[] = {{1, 12038},  {9, 12037},  {10, 12037}, {18, 12045}, {19, 12045},
                                                {20, 12045}, {21, 12045}, {23, 12170}, {62, 12038}};

constexpr bool isPlainInPath (unsigned char c) noexcept
{
    return c > ' ' && c < 0x7F &&
           std::string_view ("\"<>\\^`{|}").find (static_cast<char> (c)) == std::string_view::npos;
}

// The address as the server is asked for it: as it was written, except for what a request cannot hold.
std::string escapeAddress (std::string_view text)
{
    constexpr std::string_view digits = "0123456789ABCDEF", hexDigits = "0123456789ABCDEFabcdef";
    const std::string url = toUtf8 (text);
    const std::size_t host = url.find ("://"),
                      path = url.find_first_of ("/?#", host == std::string::npos ? 0 : host + 3);
    std::string result = url.substr (0, path);
    for (std::size_t at = result.size (); at < url.size (); ++at)
    {
        const auto c = static_cast<unsigned char> (url[at]);
        const bool isEscape = c == '%' && url.find_first_not_of (hexDigits, at + 1) > at + 2 && url.size () > at + 2;
        if (isEscape || (c != '%' && isPlainInPath (c)))
            result += url[at];
        else
            ((result += '%') += digits[c >> 4]) += digits[c & 15];
    }
    return result;
}

// Scheme, host and port: an account is meant for one server only.
std::string serverOf (const std::string& url)
{
    const std::unique_ptr<CURLU, void (*) (CURLU*)> parsed (curl_url (), curl_url_cleanup);
    curl_url_set (parsed.get (), CURLUPART_URL, url.c_str (), 0);
    std::string server;
    for (const CURLUPart part : {CURLUPART_SCHEME, CURLUPART_HOST, CURLUPART_PORT})
    {
        char* text = nullptr;
        if (curl_url_get (parsed.get (), part, &text, CURLU_DEFAULT_PORT) == CURLUE_OK)
            (server += text) += '|';
        curl_free (text);
    }
    return server;
}

bool isHttp (const std::string& url)
{
    return foldHostName (url.substr (0, 7)) == foldHostName ("http://");
}

class Transfer
{
public:
    Transfer (const Request& request, const Receiver& receiver)
        : request_ (request), receiver_ (receiver), handle_ (curl_easy_init (), curl_easy_cleanup)
    {
    }

    std::optional<Answer> Run ();

private:
    template <class Value>
    void Set (CURLoption option, Value value)
    {
        curl_easy_setopt (handle_.get (), option, value);
    }
    void Set (CURLoption option, const std::string& text) { Set (option, text.c_str ()); }

    template <class Value>
    Value Get (CURLINFO info) const
    {
        Value value {};
        curl_easy_getinfo (handle_.get (), info, &value);
        return value;
    }

    void Prepare ();
    void SetAccount (const Account& account, CURLoption user, CURLoption password, CURLoption logon);
    void SetProxy ();

    bool Ask (); // false when there is no answer
    std::string Redirection () const;
    bool IsLeading () const // to another address, as far as the status tells
    {
        constexpr std::array<int, 5> statuses = {301, 302, 303, 307, 308};
        return std::ranges::count (statuses, answer_.status) > 0;
    }

    static std::size_t Write (const char* data, std::size_t, std::size_t size, void* transfer)
    {
        return static_cast<Transfer*> (transfer)->Take ({data, size}) ? size : 0;
    }
    // Asked about once a second, also while nothing comes.
    static int Watch (void* transfer, curl_off_t, curl_off_t, curl_off_t, curl_off_t)
    {
        return static_cast<Transfer*> (transfer)->isCancelled_ |= stopRequest ().isSet ();
    }
    void Begin ();
    bool Take (std::string_view data);
    bool Flush ();
    ErrorCode FailureOf (CURLcode result) const;

    const Request& request_;
    const Receiver& receiver_;
    std::unique_ptr<CURL, void (*) (CURL*)> handle_;
    std::string url_, buffer_;
    Answer answer_;
    bool hasBegun_ = false, isWanted_ = false, isCancelled_ = false;
};

void Transfer::Prepare ()
{
    Set (CURLOPT_NOSIGNAL, 1L);
    Set (CURLOPT_PROTOCOLS_STR, "http,https");
    Set (CURLOPT_HTTP_VERSION, long {CURL_HTTP_VERSION_1_1});
    Set (CURLOPT_PATH_AS_IS, 1L);
    Set (CURLOPT_FRESH_CONNECT, 1L); // servers may close the old one at any moment
    Set (CURLOPT_COOKIEFILE, "");    // kept for this download; some servers lead to the file only with them
    Set (CURLOPT_BUFFERSIZE, 4 * long {blockSize});
    Set (CURLOPT_CONNECTTIMEOUT, connectSeconds);
    Set (CURLOPT_QUICK_EXIT, 1L); // waits for no name server when the program is asked to end
    Set (CURLOPT_LOW_SPEED_LIMIT, 1L);
    Set (CURLOPT_LOW_SPEED_TIME, silentSeconds);
    Set (CURLOPT_USERAGENT, toUtf8 (request_.agent));
    Set (CURLOPT_WRITEFUNCTION, &Write);
    Set (CURLOPT_WRITEDATA, static_cast<void*> (this));
    Set (CURLOPT_NOPROGRESS, 0L);
    Set (CURLOPT_XFERINFOFUNCTION, &Watch);
    Set (CURLOPT_XFERINFODATA, static_cast<void*> (this));
    // Where administrators name the certificates that the host trusts, instead of the usual place.
    if (const auto certificates = environment ("SSL_CERT_FILE"))
        Set (CURLOPT_CAINFO, toUtf8 (*certificates));
}

void Transfer::SetAccount (const Account& account, CURLoption user, CURLoption password, CURLoption logon)
{
    unsigned long bits = 0;
    for (const LogonBit& known : logonBits)
        if (account.logon & known.logon)
            bits |= known.bit;
    if (bits == 0)
        return;
    Set (user, toUtf8 (account.user));
    Set (password, toUtf8 (account.password));
    Set (logon, bits);
}

void Transfer::SetProxy ()
{
    const auto value = [] (std::string_view name) { return toUtf8 (environment (name).value_or ("")); };
    std::string proxy;
    if (request_.usesProxy)
        proxy = value (isHttp (url_) ? "http_proxy" : "https_proxy");
    if (request_.usesProxy && proxy.empty ())
        proxy = value ("all_proxy");
    if (request_.proxy)
        proxy = "http://" + toUtf8 (request_.proxy->host) + ':' + std::to_string (request_.proxy->port);
    Set (CURLOPT_PROXY, proxy); // an empty one is none
    Set (CURLOPT_NOPROXY, request_.proxy ? std::string () : value ("no_proxy"));
    if (request_.proxyAccount)
        SetAccount (*request_.proxyAccount, CURLOPT_PROXYUSERNAME, CURLOPT_PROXYPASSWORD, CURLOPT_PROXYAUTH);
}

std::optional<Answer> Transfer::Run ()
{
    Prepare ();
    url_ = escapeAddress (request_.url);
    const std::string server = serverOf (url_);
    for (int i = 0; i <= longestWay; ++i)
    {
        SetProxy ();
        for (const CURLoption option : {CURLOPT_USERNAME, CURLOPT_PASSWORD})
            Set (option, static_cast<const char*> (nullptr));
        if (request_.account && serverOf (url_) == server)
            SetAccount (*request_.account, CURLOPT_USERNAME, CURLOPT_PASSWORD, CURLOPT_HTTPAUTH);
        if (!Ask ())
            return std::nullopt;
        std::string next = Redirection ();
        if (next.empty ())
            return answer_;
        url_ = std::move (next);
    }
    fail (badRedirect);
    return std::nullopt;
}

bool Transfer::Ask ()
{
    hasBegun_ = isWanted_ = isCancelled_ = false;
    answer_ = {};
    buffer_.clear ();
    Set (CURLOPT_URL, url_);
    const CURLcode result = curl_easy_perform (handle_.get ());
    if (isCancelled_)
        return fail (error::cancelled);
    if (hasBegun_ && !isWanted_)
        return true;
    // A proxy that refuses the way to a server has not answered the request itself.
    const bool isRefused = Get<long> (CURLINFO_HTTP_CONNECTCODE) / 100 > 2;
    if (result != CURLE_OK && !isRefused)
        return fail (FailureOf (result));
    if (!hasBegun_)
        Begin ();
    return !isWanted_ || Flush () || fail (error::cancelled);
}

// Where the answer leads to; empty where it does not, or must not.
std::string Transfer::Redirection () const
{
    const char* const next = IsLeading () ? Get<const char*> (CURLINFO_REDIRECT_URL) : nullptr;
    const std::string url = next ? next : "";
    return url.starts_with ("https://") || (isHttp (url) && isHttp (url_)) ? url : std::string ();
}

void Transfer::Begin ()
{
    hasBegun_ = true;
    const auto status = static_cast<int> (Get<long> (CURLINFO_RESPONSE_CODE)),
               refused = static_cast<int> (Get<long> (CURLINFO_HTTP_CONNECTCODE));
    answer_.status = status ? status : refused;
    const auto length = Get<curl_off_t> (CURLINFO_CONTENT_LENGTH_DOWNLOAD_T);
    answer_.length = length < 0 ? std::nullopt : std::optional<std::uint64_t> (length);
    const auto offered = static_cast<unsigned long> (
        Get<long> (answer_.status == 407 ? CURLINFO_PROXYAUTH_AVAIL : CURLINFO_HTTPAUTH_AVAIL));
    answer_.logons = 0;
    for (const LogonBit& known : logonBits)
        if (offered & known.bit)
            answer_.logons |= known.logon;
    isWanted_ = !IsLeading () && receiver_.begin (answer_);
}

bool Transfer::Take (std::string_view data)
{
    if (!hasBegun_)
        Begin ();
    while (isWanted_ && !data.empty ())
    {
        const std::string_view piece = data.substr (0, blockSize - buffer_.size ());
        buffer_ += piece;
        data.remove_prefix (piece.size ());
        if (buffer_.size () == blockSize && !Flush ())
            return false;
    }
    return isWanted_ || IsLeading (); // the library looks where that leads when it has read all of it
}

bool Transfer::Flush ()
{
    isCancelled_ = !buffer_.empty () && !receiver_.take (buffer_);
    buffer_.clear ();
    return !isCancelled_;
}

ErrorCode Transfer::FailureOf (CURLcode result) const
{
    if (result == CURLE_PEER_FAILED_VERIFICATION)
    {
        constexpr ErrorCode badCertificate = 12169;
        const auto found =
            std::ranges::find (certificateCodes, Get<long> (CURLINFO_SSL_VERIFYRESULT), &CertificateCode::verdict);
        return found == std::end (certificateCodes) ? badCertificate : found->code;
    }
    // So the library also calls what is no answer of a web server, but that of a service with another protocol.
    if (result == CURLE_UNSUPPORTED_PROTOCOL && Get<long> (CURLINFO_NUM_CONNECTS) > 0)
        return badAnswer;
    constexpr ErrorCode internalError = 12004;
    const auto found = std::ranges::find (failureCodes, result, &FailureCode::failure);
    return found == std::end (failureCodes) ? internalError : found->code;
}
}

std::optional<Answer> get (const Request& request, const Receiver& receiver)
{
    if (!curl.isThere ())
        return fail (error::moduleNotFound), std::nullopt;
    static const CURLcode ready = curl_global_init (CURL_GLOBAL_DEFAULT);
    static_cast<void> (ready);
    return Transfer (request, receiver).Run ();
}
}

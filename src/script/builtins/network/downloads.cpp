// Addresses of the web, and files from there.
#include "files/CuReplaceFile.h"
#include "network/CuDownload.h"
#include "network/CuHttpUrl.h"
#include "platform/network/http.h"
#include "script/builtins/common.h"
#include "script/builtins/network/DownloadProgress.h"

namespace
{
// For servers that do not say how much they send. What is missing at the end is an error all the same.
class PlainDownload
{
public:
    PlainDownload (std::string_view url, std::string_view file, bool usesProxy, DownloadProgress& progress)
        : url_ (url),
          file_ (file),
          usesProxy_ (usesProxy),
          progress_ (progress),
          shown_ (CuStuff::HideUrlPassword (url))
    {
    }

    bool Run ()
    {
        platform::http::Request request {.url = CuStuff::RemoveUrlAccount (url_), .agent = "Morvane_Client"};
        request.usesProxy = usesProxy_;
        std::optional<CuHttpUrl> parts;
        {
            const CuMsgSuppress quiet;
            parts = CuStuff::SplitHttpUrl (url_, true);
        }
        if (!parts)
            return Fail (badUrl);
        const platform::http::Receiver receiver {[this] (const platform::http::Answer& answer)
                                                 {
                                                     total_ = answer.length.value_or (0);
                                                     isWanted_ = answer.status < firstFailure;
                                                     hasFailed_ = isWanted_ && !target_.Open (file_);
                                                     return isWanted_ && !hasFailed_;
                                                 },
                                                 [this] (std::string_view piece)
                                                 {
                                                     hasFailed_ = !target_.Write (piece);
                                                     done_ += piece.size ();
                                                     progress_.ShowProgress (done_, total_, shown_);
                                                     return !hasFailed_;
                                                 }};
        auto answer = platform::http::get (request, receiver);
        if (answer && answer->status == serverAsks && !parts->user.empty ())
        {
            request.account = {parts->user, parts->password, answer->logons};
            answer = platform::http::get (request, receiver);
        }
        if (hasFailed_)
            return false;
        if (!answer)
            return Fail (platform::lastError ());
        // An answer that leads to where no request follows has no content.
        return isWanted_ ? target_.Complete () : Fail (CuFormat ("HTTP [*]", answer->status));
    }

private:
    static constexpr int firstFailure = 400, serverAsks = 401;
    static constexpr platform::ErrorCode badUrl = 12005;

    bool Fail (platform::ErrorCode code) const
    {
        return Fail (CuSysErrorText (code, usesProxy_  ? "URLDownloadToFile"
                                           : isWanted_ ? "InternetReadFile"
                                                       : "InternetOpenUrl"));
    }

    bool Fail (std::string_view reason) const
    {
        return CuFail (14756,
                       {"Beim Herunterladen einer Datei von der URL \"[*]\" ist ein Fehler aufgetreten: [*]",
                        "An error occurred while downloading a file from the URL \"[*]\": [*]"},
                       shown_, reason);
    }

    const std::string_view url_, file_;
    const bool usesProxy_;
    DownloadProgress& progress_;
    const std::string shown_;
    CuFileReplacement target_;
    std::uint64_t done_ = 0, total_ = 0;
    bool isWanted_ = false, hasFailed_ = false; // which has said why
};

bool downloadWithClient (std::string_view url, std::string_view file, DownloadProgress& progress)
{
    CuDownload download {.url = url, .file = file};
    download.progress = [&progress, shown = CuStuff::HideUrlPassword (url)] (const CuDownloadProgress& now)
    { progress.ShowProgress (now.done, now.total, shown); };
    return CuStuff::DownloadUrl (download);
}
}

bool Func_DownloadFile (CwSCall& call)
{
    constexpr std::int64_t direct = 2, client = 4, silent = 0x80000000;
    const auto flags = call.UInt32 (2);
    if (!flags || call.checkOnly)
        return flags.has_value ();
    const std::string file = CwSPathOf (call.Text (1));
    DownloadProgress progress (*flags & silent ? nullptr : call.engine->Host ().WindowsSoFar ());
    const bool done = *flags & client ? downloadWithClient (call.Text (0), file, progress)
                                      : PlainDownload (call.Text (0), file, !(*flags & direct), progress).Run ();
    if (done)
        progress.Finish ();
    return done;
}

bool Func_SplitHttpUrl (CwSCall& call)
{
    call.result = CwSMakeStruct ("ccHttpUrl");
    if (call.checkOnly)
        return true;
    const auto url = CuStuff::SplitHttpUrl (call.Text (0));
    if (url)
        call.result = CwSMakeStruct ("ccHttpUrl", {CwSValue::Bool (url->isHttps), CwSValue::String (url->host),
                                                   CwSValue::Integer (url->port), CwSValue::String (url->path),
                                                   CwSValue::String (url->extra)});
    return url.has_value ();
}

bool Func_JoinHttpUrl (CwSCall& call)
{
    call.result.SetString ("");
    if (call.checkOnly)
        return true;
    const auto members = CwSReadStruct (call[0], "ccHttpUrl");
    if (members)
        call.result.SetString (CuStuff::JoinHttpUrl ({.isHttps = (*members)[0].GetBool (),
                                                      .host = std::string ((*members)[1].GetString ()),
                                                      .port = static_cast<std::int32_t> ((*members)[2].GetInteger ()),
                                                      .path = std::string ((*members)[3].GetString ()),
                                                      .extra = std::string ((*members)[4].GetString ())}));
    return members.has_value ();
}

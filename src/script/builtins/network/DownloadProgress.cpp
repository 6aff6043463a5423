#include "script/builtins/network/DownloadProgress.h"

#include "platform/time.h"
#include "text/CuByteSizeText.h"

#include <algorithm>

void DownloadProgress::ShowProgress (std::uint64_t done, std::uint64_t total, std::string_view text)
{
    constexpr std::uint64_t pause = 250, highest = 0xFFFFFFFF;
    if (!windows_)
        return;
    total_ = std::max (total_, total);
    text_ = text;
    const std::uint64_t now = platform::tickCount64 ();
    if (shownAt_ != 0 && now - shownAt_ < pause)
        return;
    shownAt_ = now;

    const CuMsgSuppress quiet;
    std::string shown;
    if (total_ == 0)
        shown =
            CuFormat ({"Lade Datei herunter (unbekannte Größe)\n[*]", "Downloading file (unknown size)\n[*]"}, text_);
    else
    {
        shown =
            CuFormat ({"Lade [*] herunter\n[*]", "Downloading [*]\n[*]"}, CuStuff::FormatByteSize (total_), text_);
        for (total = total_; std::max (done, total) > highest; total /= 2)
            done /= 2;
        windows_->ProgressDlgBarScaled (done, 0, total);
    }
    if (shown != shown_)
        windows_->ProgressDlgText (std::nullopt, shown, false);
    shown_ = std::move (shown);
}

void DownloadProgress::Finish ()
{
    if (total_ == 0)
        return;
    shownAt_ = 0;
    shown_.clear ();
    ShowProgress (total_, total_, std::string (text_));
}

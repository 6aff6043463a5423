// What the progress dialog shows while a file is downloaded.
#pragma once

#include "script/engine/CwScriptAdd.h"

#include <cstdint>
#include <string>
#include <string_view>

class DownloadProgress
{
public:
    // Without a host nothing is shown.
    explicit DownloadProgress (CwScriptAdd* host) noexcept : host_ (host) {}

    // At most four times in a second. Failures of the host do not disturb the download.
    void ShowProgress (std::uint64_t done, std::uint64_t total, std::string_view text);

    // Leaves the bar at its end.
    void Finish ();

private:
    CwScriptAdd* host_;
    std::uint64_t shownAt_ = 0, total_ = 0; // the total never shrinks; 0 is unknown
    std::string text_, shown_;
};

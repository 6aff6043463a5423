// What the progress dialog shows while a file is downloaded.
#pragma once

#include "script/engine/CwSWindows.h"

#include <cstdint>
#include <string>
#include <string_view>

class DownloadProgress
{
public:
    // Without windows nothing is shown.
    explicit DownloadProgress (CwSWindows* windows) noexcept : windows_ (windows) {}

    // At most four times in a second. Failures to show it do not disturb the download.
    void ShowProgress (std::uint64_t done, std::uint64_t total, std::string_view text);

    // Leaves the bar at its end.
    void Finish ();

private:
    CwSWindows* windows_;
    std::uint64_t shownAt_ = 0, total_ = 0; // the total never shrinks; 0 is unknown
    std::string text_, shown_;
};

// The log files: up to two, which several programs write at the same time.
//
// An entry is written at once to the end of the file, which is open for that moment only; so entries of other programs
// stand before or behind it, never inside. Lines end with CR LF.
#pragma once

#include "platform/users/rights.h"

#include <atomic>
#include <mutex>
#include <string>
#include <string_view>

class CuLogFiles
{
public:
    // Without a name, or when the first file cannot be written, there is no log. Names are paths of the program or of
    // the host.
    bool Open (std::string_view name, std::string_view secondName);

    bool IsOpen () const noexcept { return isOpen_; }

    // When the first file cannot be written the entry is lost; the second one does not matter.
    void Write (std::string_view entry);

private:
    std::atomic<bool> isOpen_ = false;
    std::string name_, secondName_;
    std::optional<platform::Rights> rights_; // of the thread that named them
    std::mutex mutex_;                       // keeps the entries in the same order in both files
};

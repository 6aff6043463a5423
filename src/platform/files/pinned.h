// Working in directories that belong to somebody else. He can put a link in the place of a directory at any moment, and
// the administrator would delete or write where that leads.
#pragma once

#include "platform/files/path.h"
#include "platform/inside/descriptor.h"

#include <deque>
#include <optional>
#include <string>
#include <string_view>

namespace platform
{
// While it lives, the administrator's calls from this thread reach what lies in a directory through its open handle,
// and through no link that leads out of it; and wherever he reads, he follows no trap, since what he reads goes into
// that directory. Others need no such care: a link gets them nothing that they could not do.
class PinnedDirectory
{
public:
    enum class Links
    {
        Followed, // unless it is a trap
        OnTheWay, // followed as well, but none stands for the directory itself
        Refused
    };

    // False, with the error, where the path is no directory any more.
    explicit PinnedDirectory (const Path& path, Links links = Links::Followed);
    ~PinnedDirectory ();
    PinnedDirectory (const PinnedDirectory&) = delete;
    PinnedDirectory& operator= (const PinnedDirectory&) = delete;

    explicit operator bool () const noexcept { return isReached_; }

    // For paths of the host, on their way to a call, also for those that are too long for one. Nothing, with errno,
    // when a link leads out of the directory.
    static std::optional<std::string> reach (const std::string& hostPath);
    static bool isReached (std::string_view hostPath) noexcept; // whether it comes from there
    static bool isThere () noexcept;                            // one lives

private:
    std::optional<std::string> below (std::string_view names);

    PinnedDirectory* const outer_;
    Descriptor directory_;
    std::string host_;
    std::deque<std::pair<std::string, Descriptor>> parents_; // those that were asked for last
    bool isReached_ = true;
};
}

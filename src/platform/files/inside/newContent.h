// A new file that is meant for a place in an open directory. Nobody finds half of it under that name, whatever happens
// to the program meanwhile.
#pragma once

#include <cstdint>
#include <string>

namespace platform
{
class NewContent
{
public:
    // The name lives longer. False, with errno, where no file can be made. Of one that is small and replaces another,
    // the host has less to do when it `hasName` from the start.
    NewContent (int directory, const char* name, std::uint32_t mode = 0666, bool hasName = false);
    ~NewContent (); // it goes away unless it has taken its place
    NewContent (const NewContent&) = delete;
    NewContent& operator= (const NewContent&) = delete;

    explicit operator bool () const noexcept { return handle_ >= 0; }
    int handle () const noexcept { return handle_; }
    bool hasName () const noexcept { return !name_.empty (); } // some volumes know no file without one

    // In place of a file of that name, or only if there is none.
    bool take (bool mayReplace);

private:
    template <class Call>
    bool chooseName (Call call);
    int link (const char* name) const;

    const int directory_;
    const char* const target_;
    std::string name_; // until it has that of the target
    int handle_;
    bool isTaken_ = false;
};
}

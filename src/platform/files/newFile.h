// A file that something becomes which comes from elsewhere and takes its time: a copy, a download, what is in an
// archive.
#pragma once

#include "platform/files/files.h"

#include <memory>
#include <optional>
#include <string>

namespace platform
{
class Place;
class NewContent;

// Whatever happens to the program, the whole file is there under its name, or what was there before.
class NewFile
{
public:
    NewFile () noexcept;
    ~NewFile (); // it goes away unless it is complete
    NewFile (NewFile&& other) noexcept;
    NewFile& operator= (NewFile&& other) noexcept;

    // The directory must exist; behind a link, that of the file there. With `isPrivate`, a file that is new keeps the
    // rights that it has been given by then, at first those for its owner alone; else it gets the usual ones. One that
    // replaces another gets those of the old one.
    explicit NewFile (const Path& path, bool isPrivate = false);

    // False with the error.
    explicit operator bool () const noexcept;
    bool isNew () const noexcept { return isNew_; } // nothing has that name yet

    // To be written, and closed before it is complete. Afterwards it is the file in its place, unless the old one had
    // to stay.
    File open () const;
    bool complete ();

    // For a library that writes to nothing but a name: the host's path of the file until then.
    std::string passingPath () const;

private:
    Path path_;
    bool isPrivate_ = false, isNew_ = false;
    std::optional<Path> leftover_; // where the file has a name already
    std::unique_ptr<Place> place_;
    std::unique_ptr<NewContent> content_;
};
}

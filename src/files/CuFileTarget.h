// The file that something becomes which is copied or unpacked. It has its name once it is complete, and an old file
// stays as it is until then, or comes back.
#pragma once

#include "files/CuReplaceFile.h"

#include <optional>
#include <string>
#include <string_view>

// What is in a file that must be written itself, as its directory takes no further one. It comes back unless the new
// content is complete. So much of a large one as would crowd the memory is not kept.
class CuOldContent
{
public:
    CuOldContent () = default;
    explicit CuOldContent (std::string_view path);

    void Forget () noexcept { content_.reset (); }
    void PutBack (); // once the file is closed

private:
    std::string path_;
    std::optional<std::string> content_;
};

class CuFileTarget
{
public:
    CuFileTarget () = default;
    ~CuFileTarget ();
    CuFileTarget (const CuFileTarget&) = delete;
    CuFileTarget& operator= (const CuFileTarget&) = delete;

    // `isNew`: nothing has that name. With `isPrivate`, such a file is its owner's alone until takeRights is called.
    // With `waits`, it may be a pipe, which takes until somebody reads from it.
    bool Open (std::string_view path, bool isNew, bool isPrivate, bool waits);
    bool IsNew () const noexcept { return !isItself_ && file_.IsNew (); } // also behind a link that led nowhere
    bool Complete ();

    CuFileB& File () noexcept { return file_.File (); }
    platform::File Completed () const { return file_.Completed (); }

private:
    CuFileReplacement file_;
    CuOldContent old_;
    bool isItself_ = false;
};

namespace CuDrive
{
// Whether the host may refuse only to make a file beside an old one, which can be written all the same.
bool MayWriteItself (platform::ErrorCode refusal);

// What has that name, be it a link. Empty, without a message, where there is nothing.
platform::FileInfo InfoOf (std::string_view path);

// Whether what is written there is read meanwhile: a pipe or a device, also behind a link.
bool IsStream (std::string_view path);
}

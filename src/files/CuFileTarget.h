// The file that something becomes which is copied or unpacked. It has its name once it is complete, and an old file
// stays as it is until then.
#pragma once

#include "files/CuReplaceFile.h"

#include <string_view>

class CuFileTarget
{
public:
    // `isNew`: nothing has that name. With `isPrivate`, such a file is its owner's alone until takeRights is called.
    // With `waits`, it may be a pipe, which takes until somebody reads from it.
    bool Open (std::string_view path, bool isNew, bool isPrivate, bool waits);
    bool IsNew () const noexcept { return !isItself_ && file_.IsNew (); } // also behind a link that led nowhere
    bool Complete () { return isItself_ ? File ().Close () : file_.Complete (); }

    CuFileB& File () noexcept { return file_.File (); }
    platform::File Completed () const { return file_.Completed (); }

private:
    CuFileReplacement file_;
    bool isItself_ = false;
};

namespace CuDrive
{
// What has that name, be it a link. Empty, without a message, where there is nothing.
platform::FileInfo InfoOf (std::string_view path);

// Whether what is written there is read meanwhile: a pipe or a device, also behind a link.
bool IsStream (std::string_view path);
}

// The file that something becomes which is copied or unpacked. An old file of that name stays as it is until the new one is
// complete; what is unfinished goes away.
#pragma once

#include "files/CuFileB.h"

#include <string>
#include <string_view>

class CuFileTarget
{
public:
    CuFileTarget () = default;
    ~CuFileTarget ();
    CuFileTarget (const CuFileTarget&) = delete;
    CuFileTarget& operator= (const CuFileTarget&) = delete;

    // `isNew`: nothing has that name. With `isPrivate`, such a file is its owner's alone until takeRights is called.
    bool Open (std::string_view path, bool isNew, bool isPrivate = false);
    bool Complete ();

    CuFileB& File () noexcept { return file_; }

private:
    bool OpenBeside ();

    CuFileB file_;
    std::string path_, fresh_; // where it shall stand; where it is written while an old file stands there
    bool isUnfinished_ = false;
};

namespace CuDrive
{
// What has that name, be it a link. Empty, without a message, where there is nothing.
platform::FileInfo InfoOf (std::string_view path);

// Whether what is written there is read meanwhile: a pipe or a device, also behind a link.
bool IsStream (std::string_view path);
}

// Taking turns with other running copies of the program at changing a file: who reads it, changes what he has read and
// puts the result in its place must not lose what another does meanwhile.
#pragma once

#include "platform/files/path.h"
#include "platform/inside/descriptor.h"

#include <string>

namespace platform
{
// Holds the others off for as long as it lives. Who may not write the file gets no turn, and the change itself tells
// why. Nor does he whom another one keeps waiting for five seconds: he must not change the file.
class FileTurn
{
public:
    // With `makesFile`, an empty file is made where there is none. It goes again if nothing has been written by the end
    // of the turn.
    explicit FileTurn (const Path& path, bool makesFile = false);
    ~FileTurn ();
    FileTurn (const FileTurn&) = delete;
    FileTurn& operator= (const FileTurn&) = delete;

    // Whether another one has the turn; lastError () has told how the wait ended.
    bool isTaken () const noexcept { return isTaken_; }

private:
    bool openFile (const std::string& host, bool makesFile);

    Descriptor file_, ofRoot_;
    std::string made_; // the host's path of a file that was not there
    bool isTaken_ = false;
};
}

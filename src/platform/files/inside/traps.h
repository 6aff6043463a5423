// Links by which another user could lead the administrator to files that he may not touch himself: he makes them in a
// directory of his, and waits for somebody who works there. That is a link to somebody else's file, or to none that is
// there; the administrator's own links are good. Others need no such care.
#pragma once

#include <cstdint>
#include <string>

namespace platform
{
// Opens a file as the host does it, but through no trap, wherever on the way it is. Leaves errno.
int openUnlessTrap (const std::string& host, int flags, std::uint32_t mode = 0);

// For reading, also behind links that others have made to what is on a disk. Devices and the host's files about itself
// may never end, or begin something as soon as they are opened.
int openToRead (const std::string& host, int flags);

// The path that an open link, which lies in the directory `place`, leads to. Empty for what is no link.
std::string linkTarget (int link, const std::string& place);
}

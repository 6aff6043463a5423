// Links by which another user could lead the administrator to files that he may not touch himself: he makes them in a
// directory of his, and waits for somebody who works there. Others need no such care.
#pragma once

#include <cstdint>
#include <string>

namespace platform
{
// Whether a path is that of a link to somebody else's file, or to none that is there. The administrator's own links are good.
bool isTrap (const std::string& host);

// Opens a file as the host does it, but through no trap, wherever on the way it is. Leaves errno.
int openUnlessTrap (const std::string& host, int flags, std::uint32_t mode = 0);
}

// Taking turns with other running copies of the program at changing a file: who reads it, changes what he has read and puts
// the result in its place must not lose what another does meanwhile.
#pragma once

#include "platform/descriptor.h"

#include <string_view>

namespace platform
{
// Holds the others off for as long as it lives. Who may not write the file, or waits for more than ten seconds, gets no
// turn: the change itself tells why.
class FileTurn
{
public:
    explicit FileTurn (std::string_view path, bool makesFile = false);

private:
    Descriptor file_;
};
}

#include "platform/plainDeletion.h"

#include "platform/content.h"
#include "platform/names.h"
#include "platform/sharing.h"

#include <unistd.h>

platform::PlainDeletion::PlainDeletion (std::string_view directory) : directory_ (openPlace (directory)) {}

bool platform::PlainDeletion::remove (std::string_view name)
{
    const auto host = directory_ ? toHostName (name) : std::nullopt;
    return host && !isOpenElsewhere (directory_.get (), *host) &&
           unlinkat (directory_.get (), host->c_str (), 0) == 0;
}

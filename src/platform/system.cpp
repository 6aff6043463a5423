#include "platform/system.h"

#include <cstdlib>
#include <sstream>

namespace platform
{
namespace
{
SystemTable readTable ()
{
    SystemTable table;
    const char* const setting = std::getenv ("VELANTIS_SYSTEM");
    if (!setting)
        return table;
    std::istringstream fields (setting);
    char dot;
    if (SystemTable changed = table; fields >> changed.major >> dot >> changed.minor >> dot >> changed.build)
        table = changed;
    if (std::uint32_t type; fields >> type && type >= 1 && type <= 3)
        table.productType = static_cast<ProductType> (type);
    if (std::uint32_t edition; fields >> edition)
        table.edition = edition;
    if (std::string releaseId; fields >> releaseId)
        table.releaseId = releaseId;
    return table;
}
}

const SystemTable& systemTable ()
{
    static const SystemTable table = readTable ();
    return table;
}
}

#include "platform/locale.h"

#include <cstdlib>
#include <string_view>

namespace platform
{
int uiLanguage ()
{
    for (const char* name : {"LC_ALL", "LC_MESSAGES", "LANG"})
        if (const char* value = std::getenv (name); value && *value)
            return std::string_view (value).substr (0, 2) == "de" ? 0x0407 : 0x0409;
    return 0x0409;
}
}

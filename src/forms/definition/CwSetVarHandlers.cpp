// What hosts need of a definition before they show a form: its handlers and the names of its variables.
#include "base/CuFail.h"
#include "base/CuStr.h"
#include "forms/definition/CwSetVarDefinition.h"
#include "settings/CwCfgFile.h"

#include <algorithm>

namespace
{
// As those who read the definition find the section.
bool isHandlerSection (std::string_view header)
{
    header = CuTrimRight (header);
    if (!header.ends_with (']'))
        return false;
    const std::string_view name = CuTrim (header.substr (1, header.size () - 2));
    return CuStartsWith (name, "Handler|") && name.ends_with ('@');
}
}

// Lines that are no part of it are empty, so that errors in the script name lines of the definition.
std::string CwSetVarDefinition::CollectHandlers (std::string_view definition)
{
    std::string script;
    bool isInHandlers = false, isEmpty = true;
    while (!definition.empty ())
    {
        const std::size_t end = std::min (definition.find ('\n'), definition.size ());
        const std::string_view line = definition.substr (0, end), text = CuSkipWhite (line);
        definition.remove_prefix (std::min (end + 1, definition.size ()));
        if (text.starts_with ('['))
            isInHandlers = isHandlerSection (text);
        else if (isInHandlers && !text.starts_with (';'))
        {
            script += line;
            isEmpty = isEmpty && text.empty ();
        }
        script += '\n';
    }
    return isEmpty ? std::string () : script;
}

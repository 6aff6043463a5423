// What hosts need of a definition before they show a form: its handlers and the names of its variables.
#include "base/CuFail.h"
#include "base/CuListText.h"
#include "base/CuStr.h"
#include "files/CuFile.h"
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

std::vector<std::string> filledLines (std::string_view script)
{
    std::vector<std::string> lines = CuSplit (script, '\n');
    std::erase_if (lines, [] (std::string_view line) { return CuTrim (line).empty (); });
    return lines;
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

// An object writes itself without the empty lines of its file. What has been added to it since follows behind them.
std::string CwSetVarDefinition::CollectHandlers (const CwSetVarSource& source)
{
    std::string script = CollectHandlers (source.Text ());
    if (!source.IsObject () || script.empty ())
        return script;
    const CuMsgSuppress quiet;
    std::string inFile = CollectHandlers (CuFile::ReadAllLines (source.FileName ()).value_or (""));
    const std::vector<std::string> lines = filledLines (script), known = filledLines (inFile);
    const auto isSame = [] (std::string_view one, std::string_view other) { return CuTrim (one) == CuTrim (other); };
    const auto [added, missing] = std::ranges::mismatch (lines, known, isSame);
    if (known.empty () || missing != known.end ())
        return script;
    for (const std::string& line : std::ranges::subrange (added, lines.end ()))
        (inFile += line) += '\n';
    return inFile;
}

/*
 * Gathers named values from the command line, or else from one section of a file, and keeps them
 * in values_ for the caller.
 */
#include "script/loading/CuNameValueParser.h"

#include "base/CuListText.h"
#include "settings/CwCfgFile.h"
#include "text/CuSplitPath.h"

bool CuNameValueParser::Parse (const Parameters& parameters, std::string_view definition)
{
    const auto& [config, configPath, configFile, configSec] = parameters;
    if (config)
        for (const std::string& pair : CuSplitEscaped (*config, '|', '\\'))
            Add (pair);
    if (configPath)
        for (const std::string& pair : CuSplit (*configPath, '|'))
            Add (pair);
    // Values on the command line shut the file out; with no parameter at all there is nothing to
    // read, which counts as success.
    if (config || configPath || (!configFile && !configSec))
        return true;

    const std::string section = configSec.value_or ("Config");
    CwCfgFile file;
    if (!file.OpenFile (configFile ? *configFile : CuStuff::SetExtension (definition, "qxr", true)) ||
        !file.GetSectionChecked (section, true, false))
        return false;
    for (const std::string& name : file.EntryNames (section))
        values_.Set (name, file.GetValue (section, name));
    return true;
}

void CuNameValueParser::Add (std::string_view pair)
{
    // Only the first "=" separates: "a=b=c" gives "a" the value "b=c", and "a" alone gets an empty
    // value.
    const std::size_t equal = pair.find ('=');
    values_.Set (pair.substr (0, equal), std::string (equal == pair.npos ? "" : pair.substr (equal + 1)));
}

// Configuration values: whoever starts a script can hand it named texts, on the command line or in a file.
#pragma once

#include "base/CuNamedList.h"

#include <optional>
#include <string>
#include <string_view>

class CuNameValueParser
{
public:
    // What the command line gives; nothing for a parameter that does not stand there.
    struct Parameters
    {
        std::optional<std::string> config;     // CONFIG: name=value, several with "|" between them
        std::optional<std::string> configPath; // CONFIGPATH: the same for paths, where "\" is nothing special
        std::optional<std::string> configFile; // CONFIGFILE, unless there are values on the command line
        std::optional<std::string> configSec;  // CONFIGSEC: its section
    };

    // Takes the values over. Without a file's name, that of the script or wizard leads to the file. False after a
    // message.
    bool Parse (const Parameters& parameters, std::string_view definition);

    const CuNameValueList& Values () const noexcept { return values_; }

private:
    void Add (std::string_view pair);

    CuNameValueList values_;
};

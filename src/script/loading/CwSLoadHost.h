// What loading asks of the program around it. This base reads files.
#pragma once

#include <optional>
#include <string>
#include <string_view>

class CwSLoadHost
{
public:
    virtual ~CwSLoadHost () = default;

    // The text of a script, in lines that end with LF. Nothing after a message.
    virtual std::optional<std::string> OpenSource (std::string_view path, bool& enciphered);

    // The cabinet that the script came from, beside which its libraries lie; empty for none.
    virtual std::string GetCabinetPath () { return {}; }
};

// Loading: from the name of a script to a program that can run.
//
// A script names further files (USES) and libraries (LIB), these name more. Each is read once, however often it is
// named and in whatever letter case. Messages tell the file and the line; for a file that was reached through others,
// the file that named it as well.
#pragma once

#include "base/CuMemPool.h"
#include "script/loading/CwSProgram.h"

#include <optional>
#include <string>
#include <string_view>

// What loading asks of the program around it. This base reads files.
class CwSLoadHost
{
public:
    virtual ~CwSLoadHost () = default;

    // The text of a script, in lines that end with LF. Nothing after a message.
    virtual std::optional<std::string> OpenSource (std::string_view path, bool& enciphered);

    // The cabinet that the script came from, beside which its libraries lie; empty for none.
    virtual std::string GetCabinetPath () { return {}; }
};

// A script file, plain or enciphered. Nothing after a message.
std::optional<std::string> ReadScriptFile (std::string_view path, bool& enciphered);

class CwSLoader
{
public:
    // The syntax trees go into the pool.
    CwSLoader (CuMemPool& pool, CwSLoadHost& host) : pool_ (pool), host_ (host) {}

    // After a failure, the program holds the files that were read so far.
    bool LoadScriptFile (std::string_view path, CwSProgram& program);

private:
    bool ParseFile (CwSLoadedFile& file, std::string_view text);
    bool AddUsedFiles (CwSProgram& program, const CwSLoadedFile& user);

    CuMemPool& pool_;
    CwSLoadHost& host_;
};

/*
 * Brings paths from scripts into the program's own form. CwSPathOf splits only a text that begins
 * with a slash, because a pattern in its last name must go through CwSNameOf.
 */
#include "script/value/CwSPathOf.h"

#include "files/CuFileMask.h"
#include "files/CuFindFile.h"
#include "files/CuPath.h"
#include "platform/names.h"

std::string CwSPathOf (std::string_view text)
{
    if (!text.starts_with ('/'))
        return CuPath::FromHostForm (text);
    const std::size_t name = text.find_last_of ("/\\") + 1;
    if (name == text.size ()) // a directory, also where there is none yet
    {
        std::string directory = CuPath::FromHostForm (text);
        return directory.append (directory.ends_with ('\\') ? "" : "\\");
    }
    if (!CuHasWildcards (text.substr (name)))
        return CuPath::FromHostForm (text);
    return CuJoinPath (CuPath::FromHostForm (text.substr (0, name)), CwSNameOf (text.substr (name)));
}

std::string CwSNameOf (std::string_view text)
{
    std::string name;
    // An encoded colon cannot be read as the end of a drive.
    for (const char c : text)
        if (c == ':')
            platform::appendEncodedUnit (name, u':');
        else
            name += c == '/' ? '\\' : c;
    return name;
}

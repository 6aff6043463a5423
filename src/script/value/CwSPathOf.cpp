#include "script/value/CwSPathOf.h"

#include "files/CuFileMask.h"
#include "files/CuFindFile.h"
#include "files/CuPath.h"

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
    return CuJoinPath (CuPath::FromHostForm (text.substr (0, name)), text.substr (name));
}

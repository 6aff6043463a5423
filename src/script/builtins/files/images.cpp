// Whether a file is a picture that windows can show.
#include "script/builtins/common.h"

#include "base/CuFail.h"
#include "files/CuDrive.h"
#include "files/CuFileB.h"
#include "platform/desktop/graphics.h"

namespace
{
// A picture of this format, not just any that can be shown. Where nothing can be drawn, its first bytes must do.
bool isPicture (std::string_view path, std::string_view start)
{
    const CuMsgSuppress quiet;
    CuFileB file;
    const auto found = file.Open (path) ? file.ReadAlloc (start.size ()) : std::nullopt;
    if (found != start)
        return false;
    const platform::Pictures* const pictures = platform::Pictures::get ();
    return !pictures || pictures->load (path);
}
}

bool Func_IsImageFile (CwSCall& call)
{
    using namespace std::string_view_literals;
    const std::string path = CwSPath (call, 0);
    if (call.checkOnly)
        return call.ReturnBool (false);
    if (!CuDrive::FileExists (path))
        return CuFail (14761, {"Die Datei \"[*]\" wurde nicht gefunden.", "Couldn't find file \"[*]\"."}, path);
    return call.ReturnBool (isPicture (path, "\0\0\1\0"sv));
}

bool Func_TestImageFile (CwSCall& call)
{
    const std::string path = CwSPath (call, 0);
    return call.ReturnBool (call.checkOnly || isPicture (path, "BM"));
}

// INI files, read and changed in the file itself by one call at a time. Scripts that keep a file open use an INIFILE.
#include "script/builtins/common.h"
#include "settings/CuIni.h"

namespace
{
// Opens the file that the first argument names, and lets `use` work on it. A file that is changed need not be there if
// the change is to add something.
template <class Use>
bool withFile (CwSCall& call, bool mustExist, Use use)
{
    const std::string path = CwSPath (call, 0);
    CuIni file;
    return call.checkOnly || (file.Open (path, mustExist) && use (file) && !file.HasFailed ());
}
}

bool Func_AddIniLine (CwSCall& call)
{
    return withFile (call, false, [&] (CuIni& file) { return file.WriteValue (call.Text (1), call.Text (2), {}); });
}

bool Func_CreateIniSection (CwSCall& call)
{
    return withFile (call, false, [&] (CuIni& file) { return file.WriteValue (call.Text (1), {}, {}); });
}

bool Func_SetIniEntry (CwSCall& call)
{
    return withFile (call, false,
                     [&] (CuIni& file) { return file.WriteValue (call.Text (1), call.Text (2), call.Text (3)); });
}

bool Func_DeleteIniEntry (CwSCall& call)
{
    return withFile (call, true, [&] (CuIni& file) { return file.DeleteEntry (call.Text (1), call.Text (2)); });
}

bool Func_DeleteIniLine (CwSCall& call)
{
    return withFile (call, true, [&] (CuIni& file) { return file.DeleteEntry (call.Text (1), call.Text (2), true); });
}

bool Func_DeleteIniSection (CwSCall& call)
{
    return withFile (call, true, [&] (CuIni& file) { return file.DeleteEntry (call.Text (1)); });
}

bool Func_ExistsIniEntry (CwSCall& call)
{
    return withFile (call, true,
                     [&] (CuIni& file) { return call.ReturnBool (file.Exists (call.Text (1), call.Text (2))); });
}

bool Func_ExistsIniSection (CwSCall& call)
{
    return withFile (call, true, [&] (CuIni& file) { return call.ReturnBool (file.Exists (call.Text (1))); });
}

bool Func_GetIniEntry (CwSCall& call)
{
    return withFile (call, true,
                     [&] (CuIni& file)
                     { return call.Return (file.GetString (call.Text (1), call.Text (2), call.Text (3))); });
}

bool Func_GetIniSections (CwSCall& call)
{
    return withFile (call, true, [&] (CuIni& file) { return CwSReturnTexts (call, file.GetSections ()); });
}

bool Func_GetIniEntries (CwSCall& call)
{
    return withFile (call, true,
                     [&] (CuIni& file)
                     {
                         CwSMultiSz& names = call.result.Create<CwSMultiSz> ();
                         while (file.NextLine (call.Text (1)))
                             if (const auto entry = file.SplitLine ())
                                 names.AddString (entry->name);
                         return true;
                     });
}

bool Func_GetIniLines (CwSCall& call)
{
    return withFile (call, true,
                     [&] (CuIni& file)
                     {
                         CwSMultiSz& lines = call.result.Create<CwSMultiSz> ();
                         while (file.NextLine (call.Text (1)))
                             lines.AddString (file.GetLine (true));
                         return true;
                     });
}

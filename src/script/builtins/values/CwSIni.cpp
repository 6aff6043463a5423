#include "script/builtins/values/CwSIni.h"

#include "script/catalogue/CwSFuncDef.h"
#include "script/value/CwSPathOf.h"
#include "script/value/CwSTable.h"

#include <algorithm>

namespace
{
const CwSObjectKind kind (
    CwSType::Ini, [] () -> CwSRefVar* { return new CwSIni; },
    [] (std::string_view text) -> CwSRefVar*
    {
        CwSValue lines = CwSValue::String (text);
        auto ini = std::make_unique<CwSIni> ();
        const bool isRead = CwSValue::ConvertToType (ConvParseText, lines, CwSTypeDesc::InitList (CwSType::String)) &&
                            ini->FromList (lines.Get<CwSList> ());
        return isRead ? ini.release () : nullptr;
    });

CwCfgFile& receiver (CwSCall& call)
{
    return call.receiver->Get<CwSIni> ().File ();
}

// Scripts see names and lines up to the first empty one.
bool returnList (CwSCall& call, const std::vector<std::string>& texts)
{
    CwSMultiSz& list = call.result.Create<CwSMultiSz> ();
    for (const std::string& text : texts)
    {
        if (text.empty ())
            break;
        list.AddString (text);
    }
    return true;
}
}

bool CwSIni::ToList (CwSList& lines) const
{
    lines.Clear ();
    if (!file_.CheckWritable ("INIFILE"))
        return false;
    for (const std::string& line : file_.GetLines ())
        lines.AddString (line);
    return true;
}

bool CwSIni::FromList (const CwSList& lines)
{
    std::vector<std::string> texts;
    for (const CwSValue& line : lines.Values ())
        texts.emplace_back (line.GetString ());
    return file_.OpenLines (texts);
}

std::optional<std::string> CwSIni::GetText () const
{
    CwSMultiSz lines;
    return ToList (lines) ? lines.Format (0) : std::nullopt;
}

std::optional<std::string> CwSIni::PlainString () const
{
    if (!file_.CheckWritable ("INIFILE"))
        return std::nullopt;
    std::string text;
    for (const std::string& line : file_.GetLines ())
        (text += line) += '\n';
    return text;
}

bool Func_IniFile_AddLine (CwSCall& call)
{
    const std::optional<std::int64_t> position = call.Int32 (2, -1);
    if (position)
        receiver (call).AddListItem (call.Text (0), static_cast<int> (*position - (*position > 0)), call.Text (1));
    return position.has_value ();
}

bool Func_IniFile_Clear (CwSCall& call)
{
    receiver (call).Clear ();
    return true;
}

bool Func_IniFile_CreateSection (CwSCall& call)
{
    receiver (call).AddSection (call.Text (0));
    return true;
}

bool Func_IniFile_DataAddQuicksearch (CwSCall& call)
{
    const CwSTable& table = call[2].Get<CwSTable> ();
    std::vector<CwCfgFile::QuickSearchField> fields;
    for (std::int64_t row = 0; row < table.GetRowCount (); ++row)
    {
        const std::span<const CwSValue> cells = table.Row (row);
        CwSValue column = cells[2];
        if (!CwSValue::ConvertToType (ConvParseText, column, CwSType::Integer))
            return false;
        const std::optional<std::int64_t> number = CheckInt32Range (column.GetInteger ());
        if (!number)
            return false;
        fields.push_back ({std::string (cells[0].GetString ()), std::string (cells[1].GetString ()),
                           static_cast<int> (*number) - 1});
    }
    const std::string_view control = call.Text (1);
    receiver (call).AddQuickSearch (call.Text (0), control, call.GivenText (3), fields, control);
    return true;
}

bool Func_IniFile_DeleteEntry (CwSCall& call)
{
    receiver (call).RemoveEntry (call.Text (0), call.Text (1));
    return true;
}

bool Func_IniFile_DeleteLine (CwSCall& call)
{
    receiver (call).RemoveListItem (call.Text (0), call.Text (1));
    return true;
}

bool Func_IniFile_DeleteSection (CwSCall& call)
{
    receiver (call).RemoveSection (call.Text (0));
    return true;
}

bool Func_IniFile_ExistsEntry (CwSCall& call)
{
    return call.ReturnBool (receiver (call).HasEntry (call.Text (0), call.Text (1)));
}

bool Func_IniFile_ExistsSection (CwSCall& call)
{
    return call.ReturnBool (receiver (call).HasSection (call.Text (0)));
}

bool Func_IniFile_FromList (CwSCall& call)
{
    return call.receiver->Get<CwSIni> ().FromList (call[0].Get<CwSList> ());
}

bool Func_IniFile_ToList (CwSCall& call)
{
    return call.receiver->Get<CwSIni> ().ToList (call.result.Create<CwSMultiSz> ());
}

bool Func_IniFile_GetEntries (CwSCall& call)
{
    return returnList (call, receiver (call).EntryNames (call.Text (0)));
}

bool Func_IniFile_GetLines (CwSCall& call)
{
    return returnList (call, receiver (call).ListItems (call.Text (0)));
}

bool Func_IniFile_GetSections (CwSCall& call)
{
    return returnList (call, receiver (call).SectionNames ());
}

bool Func_IniFile_GetEntry (CwSCall& call)
{
    return call.Return (receiver (call).GetValue (call.Text (0), call.Text (1), call.Text (2)));
}

bool Func_IniFile_GetEntryComment (CwSCall& call)
{
    return call.Return (receiver (call).GetEntryComment (call.Text (0), call.Text (1)));
}

bool Func_IniFile_GetLineComment (CwSCall& call)
{
    return call.Return (receiver (call).GetListItemComment (call.Text (0), call.Text (1)));
}

bool Func_IniFile_GetSectionComment (CwSCall& call)
{
    return call.Return (receiver (call).GetSectionComment (call.Text (0)));
}

bool Func_IniFile_PlainString (CwSCall& call)
{
    return call.Return (call.receiver->Get<CwSIni> ().PlainString ());
}

bool Func_IniFile_ReadFile (CwSCall& call)
{
    return receiver (call).OpenFile (CwSPathOf (call.Text (0)));
}

bool Func_IniFile_WriteFile (CwSCall& call)
{
    return receiver (call).SaveFile (CwSPathOf (call.Text (0)));
}

bool Func_IniFile_SetEntry (CwSCall& call)
{
    receiver (call).SetValue (call.Text (0), call.Text (1), call.Text (2));
    return true;
}

bool Func_IniFile_SetEntryComment (CwSCall& call)
{
    receiver (call).SetEntryComment (call.Text (0), call.Text (1), call.Text (2));
    return true;
}

bool Func_IniFile_SetLineComment (CwSCall& call)
{
    receiver (call).SetListItemComment (call.Text (0), call.Text (1), call.Text (2));
    return true;
}

bool Func_IniFile_SetSectionComment (CwSCall& call)
{
    receiver (call).SetSectionComment (call.Text (0), call.Text (1));
    return true;
}

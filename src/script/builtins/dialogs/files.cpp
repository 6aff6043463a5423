// Choosing files, directories and fonts.
#include "base/CuStr.h"
#include "script/builtins/dialogs/dialogs.h"

namespace
{
constexpr std::string_view fontType = "ccSelectedFont";

// The members in their order: face, points, height, weight, width, italic, underlined, struck out, colour.
CwSFontDlgArgs::Font readFont (const std::vector<CwSValue>& members)
{
    const auto number = [&] (std::size_t i) { return static_cast<int> (members[i].GetInteger ()); };
    constexpr std::size_t longestFace = 31;
    return {.face = std::string (members[0].GetString ().substr (0, longestFace)),
            .height = number (1) != 0 ? CwSFontDlgArgs::HeightOf (number (1)) : number (2),
            .weight = number (3),
            .width = number (4),
            .italic = members[5].GetBool (),
            .underline = members[6].GetBool (),
            .strikeOut = members[7].GetBool (),
            .color = static_cast<std::uint32_t> (members[8].GetInteger ())};
}
}

bool Func_FileDlg (CwSCall& call)
{
    constexpr std::int64_t forOpen = 0x11004, forSave = 0x10806; // names that are there, and no silent overwriting
    CwSList& files = call.result.Create<CwSMultiSz> ();
    const bool isOpen = call.Bool (0);
    const auto flags = call.UInt32 (4, isOpen ? forOpen : forSave);
    if (!flags || call.checkOnly)
        return flags.has_value ();
    CwSWindows* const windows = call.engine->Host ().Windows ();
    return windows && windows->FileDlg ({.open = isOpen,
                                         .path = CwSPath (call, 1),
                                         .title = call.Text (2),
                                         .filter = call.Given<CwSMap> (3),
                                         .flags = static_cast<std::uint32_t> (*flags),
                                         .registryKey = call.Text (5)},
                                        files);
}

bool Func_DirDlg (CwSCall& call)
{
    constexpr std::int64_t drivesOnly = 1;
    call.result.SetString ("");
    const auto flags = call.UInt32 (2);
    if (!flags || call.checkOnly)
        return flags.has_value ();
    std::string path;
    CwSWindows* const windows = call.engine->Host ().Windows ();
    if (!windows || !windows->DirDlg (call.Text (0), call.Text (1), *flags & drivesOnly, path))
        return false;
    call.result.SetString (path);
    return true;
}

bool Func_SelectFontDlg (CwSCall& call)
{
    call.result = CwSMakeStruct (fontType);
    if (call.checkOnly)
        return true;
    CwSFontDlgArgs arguments;
    if (call.Has (0))
    {
        const auto members = CwSReadStruct (call[0], fontType);
        if (!members)
            return false;
        arguments.start = readFont (*members);
    }
    CwSWindows* const windows = call.engine->Host ().Windows ();
    const auto isChosen = windows ? windows->FontDlg (arguments) : std::nullopt;
    if (isChosen == true)
    {
        const CwSFontDlgArgs::Font& font = arguments.chosen;
        call.result = CwSMakeStruct (
            fontType, {CwSValue::String (font.face), CwSValue::Integer (CwSFontDlgArgs::PointsOf (font.height)),
                       CwSValue::Integer (font.height), CwSValue::Integer (font.weight),
                       CwSValue::Integer (font.width), CwSValue::Bool (font.italic), CwSValue::Bool (font.underline),
                       CwSValue::Bool (font.strikeOut), CwSValue::Integer (font.color)});
    }
    return isChosen.has_value ();
}

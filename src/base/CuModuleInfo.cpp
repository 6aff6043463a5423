#include "base/CuModuleInfo.h"

#include "base/CuFormat.h"
#include "base/CuListText.h"
#include "base/CuStr.h"

#include <algorithm>
#include <array>
#include <vector>

namespace
{
constexpr CuModuleInfo modules[] = {
    // clang-format off
    {"CmCompoData", 1, 2, 75},
    {"CmDragBar", 1, 0, 2},
    {"CmEmbeddedData", 1, 0, 4},
    {"CmLib", 1, 0, 2},
    {"CmLunaCtrl", 1, 0, 8},
    {"CmOsLangDlg", 1, 0, 6},
    {"CmRegDlg", 1, 0, 5},
    {"CmScript", 1, 1, 77},
    {"CmScriptCtrl", 1, 0, 54},
    {"CmTreeDragDrop", 1, 0, 3},
    {"CmUrlHelp", 1, 0, 1},
    {"CmVEdit", 1, 0, 2},
    {"CmWizard", 1, 2, 4},
    {"CuArc", 1, 0, 38},
    {"CuBlowFish", 1, 0, 5},
    {"CuBytePrint", 1, 0, 4},
    {"CuChunkFile", 1, 0, 6},
    {"CuCmdLine", 1, 0, 19},
    {"CuCmdLineL", 1, 0, 2},
    {"CuCrypt", 1, 0, 4},
    {"CuCsv", 1, 0, 0},
    {"CuDrive", 1, 0, 34},
    {"CuError", 1, 0, 15},
    {"CuExpr", 1, 0, 6},
    {"CuFile", 1, 1, 14},
    {"CuFileB", 1, 0, 18},
    {"CuIni", 2, 0, 10},
    {"CuMemFmt", 1, 0, 4},
    {"CuMemPool", 1, 0, 2},
    {"CuParser", 1, 0, 2},
    {"CuStrFmt", 1, 2, 19},
    {"CuStrLst", 1, 0, 0},
    {"CuStuff", 1, 0, 128},
    {"CuStuffL", 1, 0, 53},
    {"CuTxt", 1, 0, 3},
    {"CuTypes", 1, 0, 13},
    {"CuVar", 2, 1, 2},
    {"CwAboutDlg", 1, 0, 15},
    {"CwAdmService", 2, 1, 14},
    {"CwAutoEvent", 1, 0, 2},
    {"CwCfgFile", 2, 1, 11},
    {"CwCompRes", 1, 0, 6},
    {"CwCrypt", 1, 0, 0},
    {"CwDontShowDlg", 1, 0, 4},
    {"CwDynDll", 1, 0, 2},
    {"CwEventLog", 1, 0, 5},
    {"CwExclude", 1, 0, 1},
    {"CwFind", 1, 0, 11},
    {"CwIdentWin", 1, 0, 2},
    {"CwImp", 1, 0, 1},
    {"CwMsgBox", 1, 0, 12},
    {"CwNet", 1, 0, 13},
    {"CwQtk", 1, 1, 31},
    {"CwQtw", 1, 0, 7},
    {"CwQtzDll", 1, 2, 13},
    {"CwReg", 1, 0, 59},
    {"CwSValue", 1, 3, 35},
    {"CwScript", 2, 7, 76},
    {"CwSecurity", 1, 1, 5},
    {"CwSendkeys", 1, 0, 1},
    {"CwService", 1, 1, 12},
    {"CwSetVarDlgLayout", 1, 2, 70},
    {"CwSync", 1, 0, 14},
    {"CwText", 1, 0, 5},
    {"CwUaf", 1, 0, 10},
    {"CwUserContext", 1, 0, 0},
    {"CwVuxDeployService", 1, 2, 55},
    {"CwWorkingDlg", 1, 0, 13},
    {"CwWua", 1, 0, 5},
    {"CwXml", 1, 1, 17},
    // clang-format on
};

static_assert (std::ranges::is_sorted (modules, {}, &CuModuleInfo::name));

// Module ids have always been made like this; it is no CRC-32, though the numbers come from its table.
std::uint32_t moduleHash (std::string_view text)
{
    constexpr std::array<std::uint32_t, 8> table {0x00000000, 0x77073096, 0xEE0E612C, 0x990951BA,
                                                  0x076DC419, 0x706AF48F, 0xE963A535, 0x9E6495A3};
    std::uint32_t hash = 0xFFFFFFFF;
    for (const char c : text)
        hash = hash >> 8 ^ table[(hash ^ static_cast<unsigned char> (c)) & 7];
    return ~hash;
}
}

std::string CuModuleInfo::VersionText () const
{
    return CuFormat ("[*].[*].[*]", major, minor, build);
}

CuModuleInfo CuModuleInfo::Find (std::string_view name)
{
    const auto* const found =
        std::ranges::find_if (modules, [&] (const CuModuleInfo& module) { return CuStrIEqual (module.name, name); });
    return found != std::end (modules) ? *found : CuModuleInfo ();
}

CuModuleInfo::List CuModuleInfo::BuildList ()
{
    std::vector<std::string> entries;
    for (const CuModuleInfo& module : modules)
        entries.push_back (CuFormat ("[*] [*]", module.name, module.VersionText ()));

    List list {.text = CuJoinEscaped (entries, '|', '\\')};
    const std::uint32_t hash = moduleHash (list.text), id = hash ^ hash >> 16;
    list.idHigh = static_cast<std::uint8_t> (id >> 8);
    list.idLow = static_cast<std::uint8_t> (id);
    return list;
}

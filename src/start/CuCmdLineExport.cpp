// What other programs learn about this one: its options as the definition of a form, and its versions.
#include "base/CuFail.h"
#include "base/CuListText.h"
#include "base/CuModuleInfo.h"
#include "base/CuStr.h"
#include "files/CuPath.h"
#include "files/CuReplaceFile.h"
#include "platform/error.h"
#include "platform/files/files.h"
#include "report/CuMsgSink.h"
#include "settings/CwCfgFile.h"
#include "start/CuCmdLine.h"
#include "text/CuSplitPath.h"

#include <algorithm>

namespace
{
using Kind = CuCmdLineParam::Kind;

struct FieldType
{
    std::string_view type;
    std::string_view detail {}, detailValue {}; // a second entry
};

// In the order of the kinds.
constexpr FieldType fieldTypes[] = {{"Radio"},
                                    {"Bool"},
                                    {"Number"},
                                    {"Text"},
                                    {"Path", "PathType", "File"},
                                    {"Path", "PathType", "Directory"},
                                    {"Path"},
                                    {"IP"},
                                    {"Registry", "RegistryType", "Key"},
                                    {"Registry", "RegistryType", "Entry"},
                                    {"Registry"}};

constexpr std::size_t mostRadioButtons = 3;

// How definitions mark the end of a line.
std::string inOneLine (std::string_view text)
{
    std::string result (text);
    std::ranges::replace (result, '\n', '\xFE');
    return result;
}

std::string moduleId (const CuModuleInfo::List& modules)
{
    return CuFormat ("[*]-[*]", modules.idHigh, modules.idLow);
}
}

void CuCmdLine::ExportDataDefinition (CwCfgFile& file) const
{
    file.Clear ();
    std::string name = ProgramName ();
    std::transform (name.begin () + !name.empty (), name.end (), name.begin () + !name.empty (), CuToLower);
    file.SetValue ("Info", "Name", name);
    file.SetValue ("Info", "DispName", CuProgramVersion.name);
    file.SetValue ("Info", "DispVersion", CuProgramVersion.VersionText ());
    file.SetValue ("Info", "DispModuleId", moduleId (CuModuleInfo::BuildList ()));
    file.SetValue ("Info", "DispDesc", inOneLine (CuPickText (description_)));
    for (const std::string_view section : {"DataDefinition", "Data", "DataTabs"})
        file.AddSection (section);

    for (const CuCmdLineParam& param : params_)
    {
        if (!param.isExported)
            continue;
        const std::string key = "0_" + param.name, section = "Data|" + key;
        file.AddListItem ("DataDefinition", -1, key);
        file.SetValue (section, "Config", key);
        file.SetValue (section, "Description", inOneLine (CuPickText (param.help)));
        file.SetValue (section, "Title", std::string (ParamKindName (param)) + ':');
        file.SetBool (section, "Required", param.isMandatory);

        FieldType type = fieldTypes[static_cast<int> (param.kind)];
        std::string value = param.value;
        if (param.kind == Kind::Select)
        {
            file.SetValue (section, "Display", param.value);
            file.SetValue (section, "Values", param.value);
            if (CuSplit (param.value, '|').size () > mostRadioButtons)
                type.type = "Combo";
            value = param.selected >= 0 ? param.GetChoice (param.selected) : std::string ();
        }
        else if (param.kind == Kind::Number)
            value = std::to_string (param.number);
        if (param.kind != Kind::Switch && !value.empty ())
            file.SetValue ("Data", key, value);
        file.SetValue (section, "Type", type.type);
        if (!type.detail.empty ())
            file.SetValue (section, type.detail, type.detailValue);
    }
}

bool CuCmdLine::ExportOptions (std::string_view path) const
{
    CwCfgFile file;
    ExportDataDefinition (file);
    if (!file.SaveFile (path))
        return false;
    CuMsgSink::SetExitCode (OptionsExported, true);
    return true;
}

bool CuCmdLine::WriteVersionInfoFile (std::string_view path) const
{
    // Whoever asks has made the directory: a path without one is a slip, and nobody would look there for the answer.
    const std::optional<std::string> full = CuPath::FullPathWide (path);
    if (!full)
        return false;
    if (!platform::fileInfo ({*full}) && platform::lastError () == platform::error::pathNotFound)
        return CuFail (10301, CuCannotCreate, path, CuSysError ());
    const CuModuleInfo::List modules = CuModuleInfo::BuildList ();
    std::string text = CuFormat ("[*]\n[*]\n[*]\n[*]\n[*]\n[*]\n", CuProgramVersion.name, CuProgramVersion.major,
                                 CuProgramVersion.minor, CuProgramVersion.build, modules.idHigh, modules.idLow);
    for (const std::string& module : CuSplitEscaped (modules.text, '|', '\\'))
        (text += module) += '\n';
    (text += "==========\n") += PrintHelp (false);
    text += '\n';
    return CuFile::ReplaceContent (path, text);
}

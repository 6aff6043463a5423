// Dialogs with a form: the definition comes from the script, or is made here.
#include "base/CuCrc.h"
#include "base/CuFail.h"
#include "base/CuListText.h"
#include "base/CuStrBuf.h"
#include "dialogs/CmScriptAdd.h"
#include "platform/desktop/guiThread.h"
#include "platform/ui/metrics.h"
#include "script/builtins/dialogs/DialogArguments.h"
#include "script/value/CwSTable.h"
#include "settings/CuCrypt.h"
#include "settings/CwCfgFile.h"
#include "settings/CwReg.h"
#include "ui/dialogs/UiFrameDialog.h"
#include "ui/windows/CuDataDialog.h"

#include <algorithm>
#include <array>

namespace
{
constexpr char explorerValue[] = "__Config";

// What the user has entered is kept for the next time, enciphered. Older versions made the checksum in the key in
// another way and wrote another value.
class StoredValues
{
public:
    StoredValues (CwSOptionalText registryKey, std::string_view valueKey)
        : registryKey_ (registryKey.value_or ("")), valueKey_ (valueKey)
    {
    }

    explicit operator bool () const noexcept { return !registryKey_.empty () && !valueKey_.empty (); }

    // Adds those that the script has not set.
    void Load (CuDataVarList& variables) const
    {
        const CuMsgSuppress quiet;
        const auto wide = CwReg::GetString (registryKey_, olderName),
                   plain = wide ? std::nullopt : CwReg::GetString (registryKey_, valueName);
        const auto text = wide    ? CuCrypt::DecryptString (*wide, CipherKey (CuCrc32Wide (0, valueKey_)))
                          : plain ? CuCrypt::DecryptString (*plain, CipherKey (CuCrc32 (0, valueKey_)))
                                  : std::nullopt;
        if (!text)
            return;
        const std::vector<std::string> items = CuSplitEscaped (*text, '|', '\\');
        if (items.size () % 4 != 0)
            return;
        for (std::size_t i = 0; i < items.size (); i += 4)
            if (!variables.Find (items[i]))
                variables.Set (items[i], {items[i + 1], items[i + 2] == "1",
                                          items[i + 3].empty () ? std::nullopt : std::optional (items[i + 3])});
    }

    void Save (const CuDataVarList& variables) const
    {
        std::vector<std::string> items;
        for (const auto& [name, variable] : variables)
            items.insert (items.end (),
                          {name, variable.value, variable.isNull ? "1" : "0", variable.extended.value_or ("")});
        const CuMsgSuppress quiet;
        if (CuRegSetStr (registryKey_, valueName,
                         CuCrypt::EncryptString (CuJoinEscaped (items, '|', '\\'), CipherKey (CuCrc32 (0, valueKey_)),
                                                 CuEnvelope::With)))
            CwReg::DeleteValue (registryKey_, olderName); // which would be read first
    }

private:
    static constexpr char valueName[] = "DataValues", olderName[] = "DataValuesEx";

    std::string CipherKey (std::uint32_t checksum) const
    {
        return valueKey_ + std::to_string (checksum) + std::string (checksum % 10, '/');
    }

    const std::string registryKey_, valueKey_;
};

std::uint32_t optionsOf (std::uint32_t flags)
{
    using Request = CuDataRequest;
    constexpr std::array<std::pair<std::uint32_t, std::uint32_t>, 11> table {{{0x1, Request::NoDefaults},
                                                                              {0x2, Request::NoClear},
                                                                              {0x4, Request::NoRequiredMarks},
                                                                              {0x8, Request::FixedSize},
                                                                              {0x10, Request::NoOk},
                                                                              {0x20, Request::NoCancel},
                                                                              {0x40, Request::RestoreTab},
                                                                              {0x80, Request::RestoreControl},
                                                                              {0x200, Request::NoEscape},
                                                                              {0x400, Request::OneLabelWidth},
                                                                              {0x800, Request::MinimizeOnly}}};
    std::uint32_t options = 0;
    for (const auto& [flag, option] : table)
        options |= flags & flag ? option : 0;
    return options;
}

// Entries of definitions have one line; `lineEnd` stands for the end of another one.
std::string entryText (std::string_view text, char lineEnd = ' ')
{
    CuStrVar line (text);
    line.ToLf ();
    line.ReplaceChar ('\n', lineEnd);
    return line.Detach ();
}

std::optional<std::string> valueText (const CwSValue* value)
{
    CwSValue text = value ? *value : CwSValue::String ("");
    if (!CwSValue::ConvertToType (0, text, CwSType::String))
        return std::nullopt;
    return std::string (text.GetString ());
}
}

// Nothing after a message.
std::optional<bool> CmScriptAdd::RunData (CuDataRequest& request, int& pressed)
{
    request.host = &front_;
    request.helpText = setup_.helpText;
    if (setup_.isHelpRich)
        request.options |= CuDataRequest::RichHelp;
    if (front_.entryDepth > 0 && front_.MayUseSystem ())
        request.options |= CuDataRequest::Trusted;
    const CuDataAnswer answer = platform::askGui (
        [&]
        {
            request.owner = GetHostCWnd ();
            return CuDataDialog::Run (request);
        });
    pressed = answer.button;
    if (answer.code == UiDialog::NotShown || answer.code == UiDialog::Abort)
    {
        CuFail (12215,
                {"Bei der Initialisierung des Dialogs ist ein Fehler aufgetreten: [*]",
                 "An error occurred during initialization of the dialog: [*]"},
                answer.code);
        return std::nullopt;
    }
    return answer.hasFailed ? std::nullopt : std::optional (answer.code == UiDialog::Ok);
}

std::optional<bool> CmScriptAdd::DataDlg (CwSDataDlgArgs& arguments)
{
    CuDataVarList& variables = front_.dataVariables;
    const StoredValues stored (arguments.registryKey, arguments.valueKey);
    if (stored)
        stored.Load (variables);
    CuDataRequest request {.options = optionsOf (arguments.options),
                           .values = variables,
                           .file = arguments.file,
                           .useTemplateFile = arguments.useTemplateFile,
                           .templates = arguments.templates,
                           .section = std::string (arguments.section),
                           .picture = std::string (arguments.bitmap),
                           .stateKey = UiFrameDialog::StateKey (arguments.registryKey, {}),
                           .width = arguments.desiredWidth,
                           .buttons = arguments.buttons};
    const auto answer = RunData (request, arguments.pressed);
    if (answer == true && stored)
        stored.Save (variables);
    return answer;
}

// A form with nothing but the explorer, whose choice is the value of a variable.
bool CmScriptAdd::ExplorerDlg (CwSExplorerDlgArgs& arguments)
{
    const auto tree = valueText (&arguments.tree), columns = tree ? valueText (arguments.columns) : std::nullopt,
               preset = columns ? valueText (arguments.preset) : std::nullopt;
    if (!preset)
        return false;

    constexpr int pixelsPerLine = 32; // of the screen: there are the frame, the header and the buttons too
    const int screen = platform::askGui ([] { return platform::workArea ().height (); });
    const std::string lines = std::to_string (std::clamp (screen / pixelsPerLine, 10, 20));
    CwCfgFile definition;
    const std::string state (arguments.registryKey && arguments.registryKey->empty ()
                                 ? "HKCU\\Software\\Morvane\\QTZ\\ExplorerDlg"
                                 : arguments.registryKey.value_or (""));
    definition.AddListItem ("Base", -1, "Explorer");
    definition.SetValue ("Base", "Title", entryText (arguments.title));
    const std::pair<const char*, std::string> entries[] = {{"Type", "Explorer"},
                                                           {"Config", explorerValue},
                                                           {"FullRow", "Y"},
                                                           {"Lines", lines},
                                                           {"Tree", entryText (*tree)},
                                                           {"TableColumns", entryText (*columns)},
                                                           {"Description", entryText (arguments.header, '\xFE')},
                                                           {"Flags", std::to_string (arguments.flags)},
                                                           {"Store", entryText (state)},
                                                           {"DescLines", std::to_string (arguments.descriptionLines)},
                                                           {"MinSelect", std::to_string (arguments.minSelect)},
                                                           {"TreeWidth", std::to_string (arguments.treeWidth)},
                                                           {"Icon", entryText (arguments.icon)},
                                                           {"IconFolderOpen", entryText (arguments.openIcon)},
                                                           {"IconFolderClosed", entryText (arguments.closedIcon)}};
    for (const auto& [name, value] : entries)
        definition.SetValue ("Data|Explorer", name, value);

    // The script may use a variable of this name itself.
    CuDataVarList& variables = front_.dataVariables;
    const auto before = variables.Get (explorerValue);
    variables.Set (explorerValue, {*preset, false, std::nullopt});
    CuDataRequest request {.options = CuDataRequest::NoDefaults | CuDataRequest::NoClear,
                           .values = variables,
                           .definition = &definition,
                           .section = "Base",
                           .picture = std::string (arguments.bitmap),
                           .stateKey = UiFrameDialog::StateKey (arguments.registryKey, {}),
                           .width = 800};
    int pressed = 0;
    const auto answer = RunData (request, pressed);
    const std::string chosen = variables.Get (explorerValue).value_or (CwDataVar ()).value;
    if (before)
        variables.Set (explorerValue, *before);
    else
        variables.Remove (explorerValue);
    if (answer != true)
    {
        const std::array<CwSValue, 3> nothing {CwSValue::String (""), CwSValue::String (""), CwSValue::String ("")};
        return answer.has_value () && arguments.result.AddRow (nothing);
    }
    CwSValue table = CwSValue::String (chosen);
    return CwSValue::ConvertToType (ConvParseText, table, arguments.result.GetValueType ()) &&
           arguments.result.CopyFrom (table.Get<CwSTable> ());
}

bool CmScriptAdd::CheckDataFile (std::string_view file, bool useTemplateFile, std::string_view section,
                                 std::vector<CwSMsg>& messages)
{
    return platform::askGui ([&] { return CuDataDialog::Check (file, useTemplateFile, section, messages); });
}

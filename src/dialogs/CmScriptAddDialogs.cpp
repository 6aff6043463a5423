// Dialogs in which a script asks something.
#include "base/CuFormat.h"
#include "base/CuInteger.h"
#include "dialogs/CmFontDlg.h"
#include "dialogs/CmOsLangDlg.h"
#include "dialogs/CmRegDlg.h"
#include "dialogs/CmScriptAdd.h"
#include "dialogs/CmScriptMszDlg.h"
#include "dialogs/CmScriptProcDlg.h"
#include "dialogs/CmScriptTableInputDlg.h"
#include "dialogs/CmScriptTreeDlg.h"
#include "platform/desktop/guiThread.h"
#include "script/builtins/dialogs/DialogArguments.h"
#include "script/value/CwSList.h"
#include "script/value/CwSMap.h"
#include "script/value/CwSTable.h"
#include "settings/CwReg.h"
#include "ui/dialogs/CuBrowseForFolder.h"
#include "ui/dialogs/CuFileDialog.h"
#include "ui/messages/CwDontShowDlg.h"
#include "ui/messages/CwMsgBox.h"
#include "ui/windows/CuDataDialog.h"

namespace
{
// What a dialog has answered; nothing, after a message, where it could not start.
std::optional<bool> checkRun (int answer, int id)
{
    if (answer != UiDialog::NotShown && answer != UiDialog::Abort)
        return answer == UiDialog::Ok;
    CuFail (id,
            {"Bei der Initialisierung des Dialogs ist ein Fehler aufgetreten: [*]",
             "An error occurred during initialization of the dialog: [*]"},
            answer);
    return std::nullopt;
}
constexpr int cannotStart = 12216;
}

std::optional<int> CmScriptAdd::ShowMessage (const Message& message)
{
    CwMsgBox::Options options;
    options.dontShowEntry = message.dontShowEntry;
    options.dontShowAnswer = message.dontShowResult;
    options.buttons = message.buttons;
    options.timeout = message.timeout;
    options.longCountdown = message.timeoutText;
    options.sidePicture = message.bitmap;
    return platform::askGui (
        [&] { return CwMsgBox::Show (GetHostCWnd (), message.title, message.text, message.flags, options); });
}

bool CmScriptAdd::DontShowDlg (std::string_view title, std::string_view entries)
{
    platform::callGui ([&] { CwDontShowDlg::Show (GetHostCWnd (), title, entries); });
    return true;
}

std::optional<bool> CmScriptAdd::FileDlg (const FileChoice& choice, CwSList& result)
{
    constexpr char filterIndex[] = "FilterIndex";
    CuStuff::FileChoice wanted {.toSave = !choice.open,
                                .flags = choice.flags,
                                .title = std::string (choice.title),
                                .initial = std::string (choice.path)};
    if (choice.filter)
        for (const CwSMap::Entry& entry : *choice.filter)
            wanted.filters.push_back ({std::string (entry.key.GetString ()), std::string (entry.value.GetString ())});
    if (!choice.registryKey.empty ())
    {
        const CuMsgSuppress quiet;
        wanted.filter = static_cast<int> (CwReg::GetUInt32 (choice.registryKey, filterIndex).value_or (1));
    }
    const auto files = platform::askGui ([&] { return CuStuff::FileDialog (GetHostCWnd (), wanted); });
    for (const std::string& file : files)
        result.AddString (file);
    if (!files.empty () && !choice.registryKey.empty ())
    {
        const CuMsgSuppress quiet;
        CwReg::SetUInt32 (choice.registryKey, filterIndex, wanted.filter);
    }
    return !files.empty ();
}

std::optional<bool> CmScriptAdd::DirDlg (std::string_view path, std::string_view title, bool drivesOnly,
                                         std::string& result)
{
    const auto chosen = platform::askGui (
        [&]
        {
            return CuStuff::BrowseForFolder (
                GetHostCWnd (),
                {.title = std::string (title), .initial = std::string (path), .drivesOnly = drivesOnly});
        });
    result = chosen.value_or ("");
    return chosen.has_value ();
}

std::optional<bool> CmScriptAdd::FontDlg (CwSFontDlgArgs& arguments)
{
    return platform::askGui ([&] { return CmFontDlg (GetHostCWnd (), arguments).run () == UiDialog::Ok; });
}

bool CmScriptAdd::RegDlg (CwSRegDlgArgs& arguments)
{
    constexpr int cannotStartRegistry = 12257;
    CmRegDlg::Choice choice {
        .mode = static_cast<CmRegDlg::Mode> (arguments.mode),
        .title = std::string (arguments.title),
        .prompt = std::string (arguments.header),
        .key = std::string (arguments.key),
        .entry = {},
        .excludedRoots = {},
        .stateKey = UiFrameDialog::StateKey (arguments.registryKey, "HKCU\\Software\\Morvane\\QTZ\\RegDlg")};
    if (arguments.entry)
        choice.entry = *arguments.entry;
    if (arguments.excluded)
        for (const CwSValue& root : arguments.excluded->Values ())
            choice.excludedRoots.emplace_back (root.GetString ());
    return platform::askGui (
        [&]
        {
            CmRegDlg dialog (GetHostCWnd (), choice);
            const std::optional<bool> isConfirmed = checkRun (dialog.run (), cannotStartRegistry);
            if (isConfirmed == true)
                for (int place = 0; const auto* const text : {&dialog.Key (), &dialog.Entry ()})
                    arguments.result.SetAt (place++, CwSValue::String (text->value_or ("")));
            return isConfirmed.has_value ();
        });
}

bool CmScriptAdd::ListDlg (const CwSList& entries, const ListChoice& choice, CwSList& result)
{
    return platform::askGui (
        [&]
        {
            return checkRun (CmScriptMszDlg (GetHostCWnd (), &entries, nullptr, choice, result).run (), cannotStart)
                .has_value ();
        });
}

bool CmScriptAdd::TableDlg (const CwSTable& rows, const ListChoice& choice, CwSList& result)
{
    return platform::askGui (
        [&]
        {
            return checkRun (CmScriptMszDlg (GetHostCWnd (), nullptr, &rows, choice, result).run (), cannotStart)
                .has_value ();
        });
}

bool CmScriptAdd::TableInputDlg (CwSTableInputDlgArgs& arguments)
{
    return platform::askGui (
        [&]
        {
            const CuSealedForms sealed (!front_.MayUseSystem ());
            return checkRun (CmScriptTableInputDlg (GetHostCWnd (), arguments, nullptr).run (), cannotStart)
                .has_value ();
        });
}

bool CmScriptAdd::TableStateDlg (CwSTableStateDlgArgs& arguments)
{
    return platform::askGui (
        [&]
        {
            const CuSealedForms sealed (!front_.MayUseSystem ());
            return checkRun (CmScriptTableInputDlg (GetHostCWnd (), arguments, &arguments).run (), cannotStart)
                .has_value ();
        });
}

std::optional<bool> CmScriptAdd::TreeDlg (const CwSTable& catalogue, const ListChoice& choice, CwSList& result)
{
    return platform::askGui (
        [&] { return checkRun (CmScriptTreeDlg (GetHostCWnd (), catalogue, choice, result).run (), cannotStart); });
}

std::optional<bool> CmScriptAdd::TreeListDlg (CwSTreeListDlgArgs& arguments)
{
    return platform::askGui ([&]
                             { return checkRun (CmScriptTreeDlg (GetHostCWnd (), arguments).run (), cannotStart); });
}

bool CmScriptAdd::OsLangDlg (CwSOsLangDlgArgs& arguments)
{
    constexpr std::int64_t separator = -1;
    constexpr int cannotStartOsLang = 12258;
    CmOsLangDlg::Choice choice {.systems = {}, .architectures = static_cast<int> (arguments.architecture)};
    for (const std::int64_t system : arguments.systems)
    {
        if (system == separator)
            break; // languages follow
        choice.systems.push_back ({static_cast<std::uint16_t> (system), static_cast<std::uint16_t> (system >> 16)});
    }
    if (arguments.languages)
    {
        choice.languages.emplace ();
        for (const CwSValue& language : arguments.languages->Values ())
            choice.languages->push_back (static_cast<int> (language.GetInteger ()));
    }
    const auto chosen = platform::askGui (
        [&] () -> std::optional<CmOsLangDlg::Choice>
        {
            CmOsLangDlg dialog (
                GetHostCWnd (),
                {std::string (arguments.title),
                 std::string (arguments.header),
                 {},
                 UiFrameDialog::StateKey (arguments.registryKey, "HKCU\\Software\\Morvane\\QTZ\\OsLangDlg")},
                arguments.mode, arguments.withOldSystems, choice);
            const auto isConfirmed = checkRun (dialog.run (), cannotStartOsLang);
            if (!isConfirmed)
                return std::nullopt;
            return *isConfirmed ? dialog.Chosen () : CmOsLangDlg::Choice {.architectures = CuArchitecture::None};
        });
    if (!chosen || chosen->architectures == CuArchitecture::None) // failed, or cancelled
        return chosen.has_value ();

    const auto add = [&] (std::int64_t number) { arguments.result.Add (CwSValue::Integer (number)); };
    if (chosen->architectures != CuArchitecture::Any)
    {
        add (CwSOsLangDlgArgs::architectureMark);
        add (chosen->architectures);
    }
    for (const CuOsRange& range : chosen->systems)
        add (range.first | static_cast<std::int64_t> (range.last) << 16);
    add (separator);
    for (const int language : chosen->languages.value_or (std::vector<int> ()))
        add (language);
    return true;
}

std::optional<bool> CmScriptAdd::ProcessDlg (CwSProcessDlgArgs& arguments)
{
    constexpr std::uint32_t hideCancel = 1;
    CmScriptProcDlg::Options options {.timeout = arguments.timeout,
                                      .delay = arguments.delay,
                                      .lastSecondText = std::string (arguments.lastSecondText),
                                      .secondsText = std::string (arguments.secondsText),
                                      .canCancel = !(arguments.flags & hideCancel)};
    const platform::Account user {std::string (arguments.domain), std::string (arguments.user),
                                  std::string (arguments.sid)};
    for (std::int64_t row = 0; row < arguments.programs.GetRowCount (); ++row)
    {
        const std::span<const CwSValue> cells = arguments.programs.Row (row);
        bool hasFailed = false;
        const auto kind = CuParseInt64 (cells[2].GetString (), hasFailed);
        if (hasFailed)
        {
            CuFail (12243, {"Ungültiger Wert in Zeile [*] der Tabelle.", "Invalid value in table line [*]."},
                    row + 1);
            return std::nullopt;
        }
        options.programs.push_back ({std::string (cells[0].GetString ()),
                                     {static_cast<std::uint32_t> (kind), std::string (cells[1].GetString ()),
                                      std::string (cells[3].GetString ()), user}});
    }
    return platform::askGui (
        [&] () -> std::optional<bool>
        {
            CmScriptProcDlg dialog (
                GetHostCWnd (),
                {std::string (arguments.title), std::string (arguments.header), std::string (arguments.bitmap),
                 UiFrameDialog::StateKey (arguments.registryKey, "HKCU\\Software\\Morvane\\QTZ\\ProcessDlg")},
                std::move (options));
            const bool hasRun = checkRun (dialog.run (), cannotStart).has_value ();
            return hasRun ? std::optional (dialog.HaveAllEnded ()) : std::nullopt;
        });
}

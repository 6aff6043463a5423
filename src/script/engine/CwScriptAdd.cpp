#include "script/engine/CwScriptAdd.h"

#include "script/engine/CwSExtCall.h"

namespace
{
bool NotSupported ()
{
    return CuFail (14703, {"Diese Funktion wird von diesem Programm nicht unterstützt.",
                           "This function is not supported by this program."});
}

std::nullopt_t NoValue ()
{
    NotSupported ();
    return std::nullopt;
}
}

CwScriptAdd::~CwScriptAdd () = default;

// ---- Finishing. The types are those that scripts name: ccLogOff, ccPowerOff; all others restart the machine.

std::string CwSFinishParam::GetTitle () const
{
    return !title.empty () ? title
           : type == 0     ? CuFormat ({"Benutzer abmelden", "Logoff user"})
           : type == 8     ? CuFormat ({"Computer ausschalten", "Power off computer"})
                           : CuFormat ({"Neustart", "Reboot"});
}

std::string CwSFinishParam::GetText () const
{
    if (!text.empty ())
        return text;
    if (type == 0)
        return CuFormat ({"Der aktuelle Benutzer muss abgemeldet werden, um die ausstehenden Änderungen "
                          "durchzuführen.\n\nBitte schließen Sie alle laufenden Anwendungen.",
                          "The current user has to be logged off to process the pending changes.\n\nPlease close all "
                          "running applications."});
    if (type == 8)
        return CuFormat ({"Der Computer muss ausgeschaltet werden, um die ausstehenden Änderungen "
                          "durchzuführen.\n\nBitte schließen Sie alle laufenden Anwendungen.",
                          "The computer has to be switched off to process the pending changes.\n\nPlease close all "
                          "running applications."});
    return CuFormat ({"Der Computer muss neu gestartet werden, um alle notwendigen Änderungen durchzuführen.\n\nBitte "
                      "schließen Sie alle laufenden Anwendungen, um den Computer neu zu starten.",
                      "The machine must be rebooted to process all necessary changes.\n\nPlease close all running "
                      "applications to reboot the machine."});
}

bool CwScriptAdd::CallFunction (const CwSFuncDef& record, CwSCall& call)
{
    return record.flags & CwSFuncDef::InLibrary ? CallExtensionFunction (record, call) : CallBuiltin (record, call);
}

std::optional<CwScriptAdd::QtkFile> CwScriptAdd::GetQtkFile (int)
{
    CuFail (0, {"Bitte geben Sie den Pfad der QTK-Datei an, die Sie analysieren möchten.",
                "Please specify the path of the QTK file that you want to analyze."});
    return NoValue ();
}

bool CwScriptAdd::FailSystemAccess (std::string_view function)
{
    return CuFail (14752,
                   {"Die Funktion \"[*]\" kann in diesem Zusammenhang nicht aufgerufen werden, da hier kein "
                    "Systemzugriff erlaubt ist.",
                    "The function \"[*]\" cannot be called in this context, since system access is denied here."},
                   function);
}

bool CwScriptAdd::SetDataGlobal (std::string_view name, const CwSValue& value)
{
    CwSValue copy;
    if (!copy.CopyFrom (value))
        return false;
    copy.UnwrapAll ();
    copy.UnshareTypes ();
    if (const auto known = dataGlobals_.find (name); known != dataGlobals_.end ())
        known->second = std::move (copy);
    else
        dataGlobals_.emplace (name, std::move (copy));
    return true;
}

const CwSValue* CwScriptAdd::GetDataGlobal (std::string_view name) const
{
    const auto known = dataGlobals_.find (name);
    return known == dataGlobals_.end () ? nullptr : &known->second;
}

// ---- Dialogs, one a line: the host that has the windows opens them
// clang-format off

CwScriptAdd* CwScriptAdd::Windows ()
{
    NotSupported ();
    return nullptr;
}

template <class Answer, class... Parameters>
Answer CwScriptAdd::Ask (Answer (CwScriptAdd::*dialog) (Parameters...), std::type_identity_t<Parameters>... arguments)
{
    CwScriptAdd* const windows = Windows ();
    return windows ? (windows->*dialog) (arguments...) : Answer ();
}

using Host = CwScriptAdd;

std::optional<int> Host::ShowMessage (const Message& message) { return Ask (&Host::ShowMessage, message); }
bool Host::DontShowDlg (std::string_view title, std::string_view entries) { return Ask (&Host::DontShowDlg, title, entries); }
std::optional<bool> Host::FileDlg (const FileChoice& choice, CwSList& result) { return Ask (&Host::FileDlg, choice, result); }
std::optional<bool> Host::DirDlg (std::string_view path, std::string_view title, bool drivesOnly, std::string& result)
{
    return Ask (&Host::DirDlg, path, title, drivesOnly, result);
}
std::optional<bool> Host::DataDlg (CwSDataDlgArgs& arguments) { return Ask (&Host::DataDlg, arguments); }
bool Host::ListDlg (const CwSList& entries, const ListChoice& choice, CwSList& result) { return Ask (&Host::ListDlg, entries, choice, result); }
bool Host::TableDlg (const CwSTable& rows, const ListChoice& choice, CwSList& result) { return Ask (&Host::TableDlg, rows, choice, result); }
std::optional<bool> Host::TreeDlg (const CwSTable& tree, const ListChoice& choice, CwSList& result) { return Ask (&Host::TreeDlg, tree, choice, result); }
std::optional<bool> Host::TreeListDlg (CwSTreeListDlgArgs& arguments) { return Ask (&Host::TreeListDlg, arguments); }
std::optional<bool> Host::ProcessDlg (CwSProcessDlgArgs& arguments) { return Ask (&Host::ProcessDlg, arguments); }
bool Host::TableInputDlg (CwSTableInputDlgArgs& arguments) { return Ask (&Host::TableInputDlg, arguments); }
bool Host::TableStateDlg (CwSTableStateDlgArgs& arguments) { return Ask (&Host::TableStateDlg, arguments); }
bool Host::ExplorerDlg (CwSExplorerDlgArgs& arguments) { return Ask (&Host::ExplorerDlg, arguments); }
bool Host::RegDlg (CwSRegDlgArgs& arguments) { return Ask (&Host::RegDlg, arguments); }
bool Host::OsLangDlg (CwSOsLangDlgArgs& arguments) { return Ask (&Host::OsLangDlg, arguments); }
std::optional<bool> Host::FontDlg (CwSFontDlgArgs& arguments) { return Ask (&Host::FontDlg, arguments); }
bool Host::CheckDataFile (std::string_view file, bool flag, std::string_view section, std::vector<CwSMsg>& messages)
{
    return Ask (&Host::CheckDataFile, file, flag, section, messages);
}

// ---- What this host does not have, one operation a line

CuWindowId CwScriptAdd::GetHostWnd () { return 0; }
CuWindowId CwScriptAdd::GetProgressWnd (int) { return 0; }
CuWindowId CwScriptAdd::GetProgressResult () { return 0; }
std::function<void ()> CwScriptAdd::GetMessagePump () { return {}; }
std::string CwScriptAdd::GetExtensionDllDir () { return {}; }
bool CwScriptAdd::IsSystemAccessDenied () { return false; }
bool CwScriptAdd::NeedsFinish (const CwSFinishParam&) { return true; }
void CwScriptAdd::OnStatementDone () {}
void CwScriptAdd::OnFunctionDone (CwScript&) {}
void CwScriptAdd::OnEndAll () {}

bool CwScriptAdd::SetDefaultData () { return NotSupported (); }
std::optional<bool> CwScriptAdd::ConfigDlg (std::string_view, int, int) { return NoValue (); }
std::optional<std::string> CwScriptAdd::GetConfigVar (std::string_view) { return NoValue (); }
bool CwScriptAdd::GetConfigList (CwSMap&, std::uint32_t) { return NotSupported (); }

bool CwScriptAdd::ExecuteQtk (std::string_view, const CwSMap*, std::uint32_t, CwScript&) { return NotSupported (); }
std::optional<bool> CwScriptAdd::IsSubQtk () { return NoValue (); }
bool CwScriptAdd::CopyComponentFiles (std::string_view, int) { return NotSupported (); }
bool CwScriptAdd::QtkRegister (int) { return NotSupported (); }
bool CwScriptAdd::QtkDeregister (int, std::string_view) { return NotSupported (); }
std::optional<bool> CwScriptAdd::QtkIsRegistered (int, std::int64_t, std::int64_t, std::string_view)
{
    return NoValue ();
}
bool CwScriptAdd::QtkRegistrySet (int, std::string_view, const CwSValue&, std::string_view) { return NotSupported (); }
std::optional<CwSValue> CwScriptAdd::QtkRegistryGet (int, std::string_view, const CwSValue&, std::string_view)
{
    return NoValue ();
}
std::optional<std::string> CwScriptAdd::QtkRegistryPath (int, std::string_view) { return NoValue (); }

bool CwScriptAdd::ProgressDlgShow (OptionalText, bool, OptionalText) { return NotSupported (); }
bool CwScriptAdd::ProgressDlgText (OptionalText, OptionalText, bool) { return NotSupported (); }
bool CwScriptAdd::ProgressDlgBarScaled (std::uint64_t, std::uint64_t, std::uint64_t) { return NotSupported (); }
bool CwScriptAdd::ProgressDlgBar (int, int, int) { return NotSupported (); }
std::optional<bool> CwScriptAdd::ProgressDlgCancel () { return NoValue (); }
bool CwScriptAdd::ProgressDlgShowEx (OptionalText, std::string_view, int, int, int) { return NotSupported (); }
bool CwScriptAdd::ProgressDlgTextEx (OptionalText, OptionalText) { return NotSupported (); }
bool CwScriptAdd::ProgressDlgWaitEx () { return NotSupported (); }
bool CwScriptAdd::ProgressDlgStreamFileEx (std::string_view, std::uint32_t) { return NotSupported (); }
bool CwScriptAdd::BackgroundDlgShow (const Background&) { return NotSupported (); }
bool CwScriptAdd::BackgroundDlgText (OptionalText, OptionalText, OptionalText) { return NotSupported (); }
bool CwScriptAdd::BackgroundDlgHide () { return NotSupported (); }
// clang-format on

#include "script/engine/CwScriptAdd.h"

#include "script/engine/CwSExtCall.h"

namespace
{
std::nullopt_t NoValue ()
{
    CwScriptAdd::FailUnsupported ();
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

bool CwScriptAdd::FailSystemAccess (std::string_view function)
{
    return CuFail (14752,
                   {"Die Funktion \"[*]\" kann in diesem Zusammenhang nicht aufgerufen werden, da hier kein "
                    "Systemzugriff erlaubt ist.",
                    "The function \"[*]\" cannot be called in this context, since system access is denied here."},
                   function);
}

bool CwScriptAdd::FailUnsupported ()
{
    return CuFail (14703, {"Diese Funktion wird von diesem Programm nicht unterstützt.",
                           "This function is not supported by this program."});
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
    FailUnsupported ();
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

std::optional<std::string> CwScriptAdd::GetConfigVar (std::string_view) { return NoValue (); }
bool CwScriptAdd::GetConfigList (CwSMap&, std::uint32_t) { return FailUnsupported (); }

bool CwScriptAdd::ProgressDlgShow (OptionalText, bool, OptionalText) { return FailUnsupported (); }
bool CwScriptAdd::ProgressDlgText (OptionalText, OptionalText, bool) { return FailUnsupported (); }
bool CwScriptAdd::ProgressDlgBarScaled (std::uint64_t, std::uint64_t, std::uint64_t) { return FailUnsupported (); }
bool CwScriptAdd::ProgressDlgBar (int, int, int) { return FailUnsupported (); }
std::optional<bool> CwScriptAdd::ProgressDlgCancel () { return NoValue (); }
bool CwScriptAdd::ProgressDlgShowEx (OptionalText, std::string_view, int, int, int) { return FailUnsupported (); }
bool CwScriptAdd::ProgressDlgTextEx (OptionalText, OptionalText) { return FailUnsupported (); }
bool CwScriptAdd::ProgressDlgWaitEx () { return FailUnsupported (); }
bool CwScriptAdd::ProgressDlgStreamFileEx (std::string_view, std::uint32_t) { return FailUnsupported (); }
bool CwScriptAdd::BackgroundDlgShow (const Background&) { return FailUnsupported (); }
bool CwScriptAdd::BackgroundDlgText (OptionalText, OptionalText, OptionalText) { return FailUnsupported (); }
bool CwScriptAdd::BackgroundDlgHide () { return FailUnsupported (); }
// clang-format on

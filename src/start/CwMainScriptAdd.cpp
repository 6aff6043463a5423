#include "start/CwMainScriptAdd.h"

#include "report/CuScreenPart.h"
#include "script/builtins/dialogs/dialogs.h"

CwScriptAdd* CwMainScriptAdd::Windows ()
{
    if (!windows_)
        if (const CuScreenPart* const screen = CuScreenPart::Get ())
            windows_ = screen->makeScriptHost (*this);
    return windows_.get ();
}

// For what needs an answer.
template <class Operation>
auto CwMainScriptAdd::Ask (Operation operation)
{
    using Answer = decltype (operation (*windows_));
    if (CwScriptAdd* const windows = Windows ())
        return operation (*windows);
    CwSFailSilent ();
    return Answer ();
}

// For what is only shown: nothing happens without a display, nor while no window is open that could show it.
template <class Operation>
bool CwMainScriptAdd::Tell (bool opensWindow, Operation operation)
{
    CwScriptAdd* const windows = opensWindow ? Windows () : windows_.get ();
    return !windows || operation (*windows);
}

// ---- Configuration

std::optional<std::string> CwMainScriptAdd::GetConfigVar (std::string_view name)
{
    auto value = configuration_.Get (name);
    if (!value)
        CuFail (14761, {"Undefinierte Variable \"[*]\"", "Undefined variable \"[*]\""}, name);
    return value;
}

bool CwMainScriptAdd::GetConfigList (CwSMap& result, std::uint32_t flags)
{
    constexpr std::uint32_t fromCommandLine = 2;
    result.Clear ();
    if (flags & fromCommandLine)
        for (const auto& [name, value] : configuration_)
            result.SetString (name, value);
    return true;
}

// ---- Dialogs, one operation a line
// clang-format off

using Host = CwScriptAdd;

std::optional<int> CwMainScriptAdd::ShowMessage (const Message& message)
{
    // What only tells something is read on the terminal too.
    constexpr std::uint32_t buttonSet = 0xF;
    if (!(message.flags & buttonSet) && message.buttons.empty () && !Windows ())
    {
        CuThreadContext::Get ().message.Assign (message.text);
        CuMsgSink::Report (0, CuMsgKind::Information, 0, 0);
        return 0;
    }
    return Ask ([&] (Host& host) { return host.ShowMessage (message); });
}
bool CwMainScriptAdd::DontShowDlg (std::string_view title, std::string_view entries)
{
    return Ask ([&] (Host& host) { return host.DontShowDlg (title, entries); });
}
std::optional<bool> CwMainScriptAdd::FileDlg (const FileChoice& choice, CwSList& result)
{
    return Ask ([&] (Host& host) { return host.FileDlg (choice, result); });
}
std::optional<bool> CwMainScriptAdd::DirDlg (std::string_view path, std::string_view title, bool drivesOnly,
                                             std::string& result)
{
    return Ask ([&] (Host& host) { return host.DirDlg (path, title, drivesOnly, result); });
}
bool CwMainScriptAdd::ListDlg (const CwSList& entries, const ListChoice& choice, CwSList& result)
{
    return Ask ([&] (Host& host) { return host.ListDlg (entries, choice, result); });
}
bool CwMainScriptAdd::TableDlg (const CwSTable& rows, const ListChoice& choice, CwSList& result)
{
    return Ask ([&] (Host& host) { return host.TableDlg (rows, choice, result); });
}
std::optional<bool> CwMainScriptAdd::TreeDlg (const CwSTable& tree, const ListChoice& choice, CwSList& result)
{
    return Ask ([&] (Host& host) { return host.TreeDlg (tree, choice, result); });
}
std::optional<bool> CwMainScriptAdd::ProcessDlg (CwSProcessDlgArgs& arguments)
{
    if (arguments.programs.GetRowCount () == 0)
        return true;
    return Ask ([&] (Host& host) { return host.ProcessDlg (arguments); });
}
bool CwMainScriptAdd::CheckDataFile (std::string_view file, bool flag, std::string_view section,
                                     std::vector<CwSMsg>& messages)
{
    return Ask ([&] (Host& host) { return host.CheckDataFile (file, flag, section, messages); });
}
std::optional<bool> CwMainScriptAdd::FontDlg (CwSFontDlgArgs& a) { return Ask ([&] (Host& host) { return host.FontDlg (a); }); }
std::optional<bool> CwMainScriptAdd::DataDlg (CwSDataDlgArgs& a) { return Ask ([&] (Host& host) { return host.DataDlg (a); }); }
std::optional<bool> CwMainScriptAdd::TreeListDlg (CwSTreeListDlgArgs& a) { return Ask ([&] (Host& host) { return host.TreeListDlg (a); }); }
bool CwMainScriptAdd::TableInputDlg (CwSTableInputDlgArgs& a) { return Ask ([&] (Host& host) { return host.TableInputDlg (a); }); }
bool CwMainScriptAdd::TableStateDlg (CwSTableStateDlgArgs& a) { return Ask ([&] (Host& host) { return host.TableStateDlg (a); }); }
bool CwMainScriptAdd::ExplorerDlg (CwSExplorerDlgArgs& a) { return Ask ([&] (Host& host) { return host.ExplorerDlg (a); }); }
bool CwMainScriptAdd::RegDlg (CwSRegDlgArgs& a) { return Ask ([&] (Host& host) { return host.RegDlg (a); }); }
bool CwMainScriptAdd::OsLangDlg (CwSOsLangDlgArgs& a) { return Ask ([&] (Host& host) { return host.OsLangDlg (a); }); }
// clang-format on

// ---- Progress

bool CwMainScriptAdd::ProgressDlgShow (OptionalText title, bool showBar, OptionalText cancelQuestion)
{
    return Tell (title.has_value (),
                 [&] (Host& host) { return host.ProgressDlgShow (title, showBar, cancelQuestion); });
}

bool CwMainScriptAdd::ProgressDlgText (OptionalText line1, OptionalText line2, bool skippable)
{
    return Tell (false, [&] (Host& host) { return host.ProgressDlgText (line1, line2, skippable); });
}

bool CwMainScriptAdd::ProgressDlgBarScaled (std::uint64_t position, std::uint64_t minimum, std::uint64_t maximum)
{
    return Tell (false, [&] (Host& host) { return host.ProgressDlgBarScaled (position, minimum, maximum); });
}

bool CwMainScriptAdd::ProgressDlgBar (int position, int minimum, int maximum)
{
    return Tell (false, [&] (Host& host) { return host.ProgressDlgBar (position, minimum, maximum); });
}

std::optional<bool> CwMainScriptAdd::ProgressDlgCancel ()
{
    return windows_ ? windows_->ProgressDlgCancel () : false;
}

bool CwMainScriptAdd::ProgressDlgShowEx (OptionalText title, std::string_view bitmap, int bitmapPosition, int width,
                                         int height)
{
    return Tell (title.has_value (),
                 [&] (Host& host) { return host.ProgressDlgShowEx (title, bitmap, bitmapPosition, width, height); });
}

bool CwMainScriptAdd::ProgressDlgTextEx (OptionalText status, OptionalText line)
{
    return Tell (false, [&] (Host& host) { return host.ProgressDlgTextEx (status, line); });
}

bool CwMainScriptAdd::ProgressDlgWaitEx ()
{
    return Tell (false, [] (Host& host) { return host.ProgressDlgWaitEx (); });
}

bool CwMainScriptAdd::ProgressDlgStreamFileEx (std::string_view file, std::uint32_t delay)
{
    return Tell (!file.empty (), [&] (Host& host) { return host.ProgressDlgStreamFileEx (file, delay); });
}

bool CwMainScriptAdd::BackgroundDlgShow (const Background& background)
{
    return Tell (true, [&] (Host& host) { return host.BackgroundDlgShow (background); });
}

bool CwMainScriptAdd::BackgroundDlgText (OptionalText line1, OptionalText line2, OptionalText line3)
{
    return Tell (false, [&] (Host& host) { return host.BackgroundDlgText (line1, line2, line3); });
}

bool CwMainScriptAdd::BackgroundDlgHide ()
{
    return Tell (false, [] (Host& host) { return host.BackgroundDlgHide (); });
}

CuWindowId CwMainScriptAdd::GetHostWnd ()
{
    return windows_ ? windows_->GetHostWnd () : 0;
}

CuWindowId CwMainScriptAdd::GetProgressWnd (int selector)
{
    return windows_ ? windows_->GetProgressWnd (selector) : 0;
}

CuWindowId CwMainScriptAdd::GetProgressResult ()
{
    return windows_ ? windows_->GetProgressResult () : 0;
}

// ---- Calls

std::function<void ()> CwMainScriptAdd::GetMessagePump ()
{
    return windows_ ? windows_->GetMessagePump () : nullptr;
}

bool CwMainScriptAdd::CallFunction (const CwSFuncDef& record, CwSCall& call)
{
    return windows_ ? windows_->CallFunction (record, call) : CwScriptAdd::CallFunction (record, call);
}

void CwMainScriptAdd::OnStatementDone ()
{
    if (windows_)
        windows_->OnStatementDone ();
}

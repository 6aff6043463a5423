#include "start/CwMainScriptAdd.h"

#include "report/CuScreenPart.h"
#include "script/builtins/dialogs/DialogArguments.h"
#include "script/value/CwSMap.h"
#include "script/value/CwSTable.h"

CwScriptAdd* CwMainScriptAdd::Open ()
{
    if (!windows_)
        if (const CuScreenPart* const screen = CuScreenPart::Get ())
            windows_ = screen->makeScriptHost (*this);
    return windows_.get ();
}

CwScriptAdd* CwMainScriptAdd::Windows ()
{
    if (!Open ())
        CuScreenPart::TellFailure ();
    return windows_.get ();
}

// For what is only shown: nothing happens without a display, nor while no window is open that could show it.
template <class Operation>
bool CwMainScriptAdd::Tell (bool opensWindow, Operation operation)
{
    CwScriptAdd* const windows = opensWindow ? Open () : windows_.get ();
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

// ---- Dialogs

std::optional<int> CwMainScriptAdd::ShowMessage (const Message& message)
{
    // What only tells something is read on the terminal too.
    constexpr std::uint32_t buttonSet = 0xF;
    if (!(message.flags & buttonSet) && message.buttons.empty () && !Open ())
    {
        CuThreadContext::Get ().message.Assign (message.text);
        CuMsgSink::Report (0, CuMsgKind::Information, 0, 0);
        return 0;
    }
    return CwScriptAdd::ShowMessage (message);
}

std::optional<bool> CwMainScriptAdd::ProcessDlg (CwSProcessDlgArgs& arguments)
{
    return arguments.programs.GetRowCount () == 0 ? true : CwScriptAdd::ProcessDlg (arguments);
}

// ---- Progress

bool CwMainScriptAdd::ProgressDlgShow (OptionalText title, bool showBar, OptionalText cancelQuestion)
{
    return Tell (title.has_value (),
                 [&] (CwScriptAdd& host) { return host.ProgressDlgShow (title, showBar, cancelQuestion); });
}

bool CwMainScriptAdd::ProgressDlgText (OptionalText line1, OptionalText line2, bool skippable)
{
    return Tell (false, [&] (CwScriptAdd& host) { return host.ProgressDlgText (line1, line2, skippable); });
}

bool CwMainScriptAdd::ProgressDlgBarScaled (std::uint64_t position, std::uint64_t minimum, std::uint64_t maximum)
{
    return Tell (false, [&] (CwScriptAdd& host) { return host.ProgressDlgBarScaled (position, minimum, maximum); });
}

bool CwMainScriptAdd::ProgressDlgBar (int position, int minimum, int maximum)
{
    return Tell (false, [&] (CwScriptAdd& host) { return host.ProgressDlgBar (position, minimum, maximum); });
}

std::optional<bool> CwMainScriptAdd::ProgressDlgCancel ()
{
    return windows_ ? windows_->ProgressDlgCancel () : false;
}

bool CwMainScriptAdd::ProgressDlgShowEx (OptionalText title, std::string_view bitmap, int bitmapPosition, int width,
                                         int height)
{
    return Tell (title.has_value (), [&] (CwScriptAdd& host)
                 { return host.ProgressDlgShowEx (title, bitmap, bitmapPosition, width, height); });
}

bool CwMainScriptAdd::ProgressDlgTextEx (OptionalText status, OptionalText line)
{
    return Tell (false, [&] (CwScriptAdd& host) { return host.ProgressDlgTextEx (status, line); });
}

bool CwMainScriptAdd::ProgressDlgWaitEx ()
{
    return Tell (false, [] (CwScriptAdd& host) { return host.ProgressDlgWaitEx (); });
}

bool CwMainScriptAdd::ProgressDlgStreamFileEx (std::string_view file, std::uint32_t delay)
{
    return Tell (!file.empty (), [&] (CwScriptAdd& host) { return host.ProgressDlgStreamFileEx (file, delay); });
}

bool CwMainScriptAdd::BackgroundDlgShow (const Background& background)
{
    return Tell (true, [&] (CwScriptAdd& host) { return host.BackgroundDlgShow (background); });
}

bool CwMainScriptAdd::BackgroundDlgText (OptionalText line1, OptionalText line2, OptionalText line3)
{
    return Tell (false, [&] (CwScriptAdd& host) { return host.BackgroundDlgText (line1, line2, line3); });
}

bool CwMainScriptAdd::BackgroundDlgHide ()
{
    return Tell (false, [] (CwScriptAdd& host) { return host.BackgroundDlgHide (); });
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
    if (windows_)
        return windows_->CallFunction (record, call);
    const bool isDone = CwScriptAdd::CallFunction (record, call);
    if (windows_ && call.engine) // it has opened the first window
        windows_->OnFunctionDone (*call.engine);
    return isDone;
}

void CwMainScriptAdd::OnStatementDone ()
{
    if (windows_)
        windows_->OnStatementDone ();
}

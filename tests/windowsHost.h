// The host of a script with windows that do nothing. Tests replace those that their script asks for.
#pragma once

#include "script/engine/CwSWindows.h"
#include "script/engine/CwScriptAdd.h"

// Host and windows in one object, so a test derives from this one type and overrides just the
// calls it is interested in. Nothing here keeps any state or opens a window.
struct WindowsHost : CwScriptAdd, CwSWindows
{
    // Both ways to the windows lead to this same object, so an override in a derived type is found
    // through either.
    CwSWindows* Windows () override { return this; }
    CwSWindows* WindowsSoFar () override { return this; }

    // Where the result is optional, the default is no value, which a caller can tell from a false
    // that was answered. The parameters for results are left untouched throughout.
    std::optional<int> ShowMessage (const Message&) override { return {}; }
    bool DontShowDlg (std::string_view, std::string_view) override { return false; }
    std::optional<bool> FileDlg (const FileChoice&, CwSList&) override { return {}; }
    std::optional<bool> DirDlg (std::string_view, std::string_view, bool, std::string&) override { return {}; }
    std::optional<bool> DataDlg (CwSDataDlgArgs&) override { return {}; }
    bool ListDlg (const CwSList&, const ListChoice&, CwSList&) override { return false; }
    bool TableDlg (const CwSTable&, const ListChoice&, CwSList&) override { return false; }
    std::optional<bool> TreeDlg (const CwSTable&, const ListChoice&, CwSList&) override { return {}; }
    std::optional<bool> TreeListDlg (CwSTreeListDlgArgs&) override { return {}; }
    std::optional<bool> ProcessDlg (CwSProcessDlgArgs&) override { return {}; }
    bool TableInputDlg (CwSTableInputDlgArgs&) override { return false; }
    bool TableStateDlg (CwSTableStateDlgArgs&) override { return false; }
    bool ExplorerDlg (CwSExplorerDlgArgs&) override { return false; }
    bool RegDlg (CwSRegDlgArgs&) override { return false; }
    bool OsLangDlg (CwSOsLangDlgArgs&) override { return false; }
    std::optional<bool> FontDlg (CwSFontDlgArgs&) override { return {}; }
    bool CheckDataFile (std::string_view, bool, std::string_view, std::vector<CwSMsg>&) override { return false; }

    // The progress calls report false without remembering anything, so showing first and setting a
    // text later makes no difference.
    bool ProgressDlgShow (OptionalText, bool, OptionalText) override { return false; }
    bool ProgressDlgText (OptionalText, OptionalText, bool) override { return false; }
    bool ProgressDlgBarScaled (std::uint64_t, std::uint64_t, std::uint64_t) override { return false; }
    bool ProgressDlgBar (int, int, int) override { return false; }
    // No value here, rather than the false of the calls around it: neither "cancelled" nor "not
    // cancelled" is claimed.
    std::optional<bool> ProgressDlgCancel () override { return {}; }
    bool ProgressDlgShowEx (OptionalText, std::string_view, int, int, int) override { return false; }
    bool ProgressDlgTextEx (OptionalText, OptionalText) override { return false; }
    bool ProgressDlgWaitEx () override { return false; }
    bool ProgressDlgStreamFileEx (std::string_view, std::uint32_t) override { return false; }
    // Zero stands for no window, whichever number is asked for.
    CuWindowId GetProgressWnd (int) override { return 0; }
    CuWindowId GetProgressResult () override { return 0; }
    bool BackgroundDlgShow (const Background&) override { return false; }
    bool BackgroundDlgText (OptionalText, OptionalText, OptionalText) override { return false; }
    bool BackgroundDlgHide () override { return false; }

    CuWindowId GetHostWnd () override { return 0; }
    // An empty function: it has to be tested before it is called, as calling it would throw
    // std::bad_function_call.
    std::function<void ()> GetMessagePump () override { return {}; }
};

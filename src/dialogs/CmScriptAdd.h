// The host of scripts that have windows: it turns what a script asks for into a dialog, keeps the windows open that
// tell how far the script is, and runs built-in functions that take long on a thread of their own, so that these
// windows live.
//
// Other threads may call the operations for progress; a call for a dialog is carried out by the GUI thread. Hosts of
// wizards and forms derive from it.
#pragma once

#include "script/engine/CwSWindows.h"
#include "script/engine/CwScriptAdd.h"
#include "ui/dialogs/CwWorkingDlg.h"

#include <QPointer>
#include <QWidget>

#include <atomic>
#include <cstdint>
#include <memory>
#include <optional>
#include <string>
#include <string_view>

namespace platform
{
class Event;
}

class CmScriptBackDlg;
class CuCallThread;
class CmScriptWorkDlg;
class CuTextStream;
struct CuDataRequest;

class CmScriptAdd : public CwScriptAdd, public CwSWindows
{
public:
    // When functions that take long get a thread.
    enum class Threads
    {
        WithWindows, // while a window shows progress
        Always,
        AlwaysAndPump, // and after the others, the windows are served
        Alone          // nobody works in the window meanwhile
    };

    struct Setup
    {
        QWidget* parent = nullptr;
        std::string helpText; // of data dialogs; empty: their own
        bool isHelpRich = false;
        Threads threads = Threads::WithWindows;
        CwScriptAdd* front = nullptr; // the host that the scripts see, where this one only has its windows
    };

    explicit CmScriptAdd (Setup setup);
    ~CmScriptAdd () override;

    CwSWindows* Windows () override { return this; }
    CwSWindows* WindowsSoFar () override { return this; }

    CuWindowId GetHostWnd () override;
    QWidget* GetHostCWnd () const;

    // False where one of them cannot be closed now.
    bool CloseAllDialogs ();
    bool HasOpenWindow () const noexcept;

    // ---- Dialogs: CmScriptAddDialogs.cpp

    std::optional<int> ShowMessage (const Message& message) override;
    bool DontShowDlg (std::string_view title, std::string_view entries) override;
    std::optional<bool> FileDlg (const FileChoice& choice, CwSList& result) override;
    std::optional<bool> DirDlg (std::string_view path, std::string_view title, bool drivesOnly,
                                std::string& result) override;
    std::optional<bool> FontDlg (CwSFontDlgArgs& arguments) override;
    bool RegDlg (CwSRegDlgArgs& arguments) override;
    bool ListDlg (const CwSList& entries, const ListChoice& choice, CwSList& result) override;
    bool TableDlg (const CwSTable& rows, const ListChoice& choice, CwSList& result) override;
    std::optional<bool> TreeDlg (const CwSTable& catalogue, const ListChoice& choice, CwSList& result) override;
    std::optional<bool> TreeListDlg (CwSTreeListDlgArgs& arguments) override;
    bool OsLangDlg (CwSOsLangDlgArgs& arguments) override;
    std::optional<bool> ProcessDlg (CwSProcessDlgArgs& arguments) override;
    bool TableInputDlg (CwSTableInputDlgArgs& arguments) override;
    bool TableStateDlg (CwSTableStateDlgArgs& arguments) override;

    // ---- Dialogs with a form: CmScriptAddData.cpp

    std::optional<bool> DataDlg (CwSDataDlgArgs& arguments) override;
    bool ExplorerDlg (CwSExplorerDlgArgs& arguments) override;
    bool CheckDataFile (std::string_view file, bool useTemplateFile, std::string_view section,
                        std::vector<CwSMsg>& messages) override;

    // ---- Progress: CmScriptAddProgress.cpp

    bool ProgressDlgShow (OptionalText title, bool showBar, OptionalText cancelQuestion) override;
    bool ProgressDlgText (OptionalText line1, OptionalText line2, bool skippable) override;
    bool ProgressDlgBarScaled (std::uint64_t position, std::uint64_t minimum, std::uint64_t maximum) override;
    bool ProgressDlgBar (int position, int minimum, int maximum) override;
    std::optional<bool> ProgressDlgCancel () override;
    bool ProgressDlgShowEx (OptionalText title, std::string_view bitmap, int bitmapPosition, int width,
                            int height) override;
    bool ProgressDlgTextEx (OptionalText status, OptionalText line) override;
    bool ProgressDlgWaitEx () override;
    bool ProgressDlgStreamFileEx (std::string_view file, std::uint32_t delay) override;
    CuWindowId GetProgressWnd (int selector) override;
    CuWindowId GetProgressResult () override { return working_.GetBarWnd (); }
    bool BackgroundDlgShow (const Background& background) override;
    bool BackgroundDlgText (OptionalText line1, OptionalText line2, OptionalText line3) override;
    bool BackgroundDlgHide () override;

    // ---- Calls: CmScriptAdd.cpp

    std::function<void ()> GetMessagePump () override;
    bool CallFunction (const CwSFuncDef& record, CwSCall& call) override;
    void OnStatementDone () override;
    void OnFunctionDone (CwScript& engine) override;

private:
    // Asks, if there is a question, before it takes a cancel for one.
    class MyWorkingDlg : public CwWorkingDlg
    {
    public:
        std::optional<std::string> question;
        std::atomic<bool> isCancelled = false;

    protected:
        void OnCancel (QWidget& dialog) override;

    private:
        bool isAsking_ = false;
    };

    std::optional<bool> RunData (CuDataRequest& request, int& pressed);
    bool IsOnScreen () const noexcept;
    bool NeedsThread (const CwSFuncDef& record, const CwSCall& call) const noexcept;
    bool CallOnThread (const CwSFuncDef& record, CwSCall& call);
    void ServeAlone (const platform::Event& end);
    void PumpAndStream ();
    void ReadStream (bool isEnd);
    void EndStream ();

    const Setup setup_;
    QPointer<QWidget> parent_;
    CwScriptAdd& front_;
    MyWorkingDlg working_;
    std::unique_ptr<CmScriptWorkDlg> log_;
    std::unique_ptr<CmScriptBackDlg> background_;
    std::unique_ptr<CuTextStream> stream_; // shown in the log
    bool isReminding_ = false;
    std::unique_ptr<CuCallThread> idleWorker_; // for the next function that takes long
};

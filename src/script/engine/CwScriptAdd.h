// The host of a script: all that depends on the program which runs it.
//
// The engine never talks to a window or to the program around it. It asks its host, and hosts differ: this base knows
// no windows and answers what it cannot do with "This function is not supported by this program." (14703). Hosts with
// windows derive from it and replace what they support; a host may also leave its dialogs to such a one. An operation
// that fails leaves its message on the calling thread and gives false or nothing.
//
// Engines that start each other share their host, so it also holds what they have in common.
#pragma once

#include "base/CuDataVarList.h"
#include "report/CuMsgSink.h"
#include "script/catalogue/CwSFuncDef.h"
#include "script/extension/CwSExtensions.h"
#include "script/loading/CwSLoadHost.h"

#include <cstdint>
#include <functional>
#include <memory>
#include <optional>
#include <string>
#include <string_view>
#include <type_traits>
#include <unordered_map>
#include <vector>

class CwSDebugger;
class CwSList;
class CwSMap;
class CwSTable;
class CwScript;
struct CwSMsg;

// How the program ends when a script has asked for it (NEEDSFINISH).
struct CwSFinishParam
{
    std::string title, text;
    bool canCancel = false;
    int delay = 0;
    int type = 2;
    int mode = 0;

    // What people read: the script's own texts, else those that go with the type.
    std::string GetTitle () const;
    std::string GetText () const;
};

// What the dialog built-ins prepare for their dialog: script/builtins/dialogs/DialogArguments.h.
struct CwSDataDlgArgs;
struct CwSProcessDlgArgs;
struct CwSTableInputDlgArgs;
struct CwSTableStateDlgArgs;
struct CwSTreeListDlgArgs;
struct CwSExplorerDlgArgs;
struct CwSRegDlgArgs;
struct CwSOsLangDlgArgs;
struct CwSFontDlgArgs;

class CwScriptAdd : public CwSLoadHost
{
public:
    CwScriptAdd () = default;
    CwScriptAdd (const CwScriptAdd&) = delete;
    CwScriptAdd& operator= (const CwScriptAdd&) = delete;
    ~CwScriptAdd () override;

    virtual CuWindowId GetHostWnd ();

    // ---- Dialogs: those of the host that has the windows

    struct Message
    {
        std::string_view text, title;
        std::uint32_t flags = 0;
        int timeout = 0;
        std::string_view timeoutText;
        std::string_view buttons; // all in one text
        std::string_view dontShowEntry;
        int dontShowResult = 0;
        std::string_view bitmap;
    };
    virtual std::optional<int> ShowMessage (const Message& message); // the button that was pressed
    virtual bool DontShowDlg (std::string_view title, std::string_view entries);

    struct FileChoice
    {
        bool open = true;
        std::string_view path, title;
        const CwSMap* filter = nullptr; // texts to patterns
        std::uint32_t flags = 0;
        std::string_view registryKey;
    };
    virtual std::optional<bool> FileDlg (const FileChoice& choice, CwSList& result);
    virtual std::optional<bool> DirDlg (std::string_view path, std::string_view title, bool drivesOnly,
                                        std::string& result);
    virtual std::optional<bool> DataDlg (CwSDataDlgArgs& arguments);

    struct ListChoice
    {
        std::string_view title, header, bitmap;
        std::uint64_t options = 0;
        int minSelect = 0;
        std::optional<std::string_view> registryKey; // none: the dialog forgets its state; empty: its usual place
        const CwSList* selected = nullptr;
        int descriptionLines = 0; // only for trees
    };
    virtual bool ListDlg (const CwSList& entries, const ListChoice& choice, CwSList& result);
    virtual bool TableDlg (const CwSTable& rows, const ListChoice& choice, CwSList& result);
    virtual std::optional<bool> TreeDlg (const CwSTable& tree, const ListChoice& choice, CwSList& result);
    virtual std::optional<bool> TreeListDlg (CwSTreeListDlgArgs& arguments);
    virtual std::optional<bool> ProcessDlg (CwSProcessDlgArgs& arguments);
    virtual bool TableInputDlg (CwSTableInputDlgArgs& arguments);
    virtual bool TableStateDlg (CwSTableStateDlgArgs& arguments);
    virtual bool ExplorerDlg (CwSExplorerDlgArgs& arguments);
    virtual bool RegDlg (CwSRegDlgArgs& arguments);
    virtual bool OsLangDlg (CwSOsLangDlgArgs& arguments);
    virtual std::optional<bool> FontDlg (CwSFontDlgArgs& arguments);

    // ---- Configuration: what whoever started the script has set for it

    virtual std::optional<std::string> GetConfigVar (std::string_view name);
    virtual bool GetConfigList (CwSMap& result, std::uint32_t flags);

    // ---- Progress: windows that stay open while the script works

    using OptionalText = std::optional<std::string_view>; // none: stays as it is

    // Without a title the window is closed. Without a question nobody can cancel; an empty one is not asked.
    virtual bool ProgressDlgShow (OptionalText title, bool showBar, OptionalText cancelQuestion);
    virtual bool ProgressDlgText (OptionalText line1, OptionalText line2, bool skippable);
    virtual bool ProgressDlgBarScaled (std::uint64_t position, std::uint64_t minimum, std::uint64_t maximum);
    virtual bool ProgressDlgBar (int position, int minimum, int maximum); // -1: not given
    virtual std::optional<bool> ProgressDlgCancel ();                     // whether the user has cancelled

    virtual bool ProgressDlgShowEx (OptionalText title, std::string_view bitmap, int bitmapPosition, int width,
                                    int height);
    virtual bool ProgressDlgTextEx (OptionalText status, OptionalText line);
    virtual bool ProgressDlgWaitEx ();
    virtual bool ProgressDlgStreamFileEx (std::string_view file, std::uint32_t delay); // an empty name ends it

    // Where extensions show their own progress; 0 when none is open. -1 the window, 0 and 1 its texts; and its bar.
    virtual CuWindowId GetProgressWnd (int selector);
    virtual CuWindowId GetProgressResult ();

    struct Background
    {
        std::string_view bitmap;
        std::uint32_t transparentColor = 0; // red in the lowest byte, as all of these
        std::string_view font;
        std::uint32_t heights[3] {}; // points
        std::uint32_t colorStart = 0, colorEnd = 0, colorTop = 0, colorBottom = 0;
    };
    virtual bool BackgroundDlgShow (const Background& background);
    virtual bool BackgroundDlgText (OptionalText line1, OptionalText line2, OptionalText line3);
    virtual bool BackgroundDlgHide ();

    // ---- Around the script

    virtual bool CheckDataFile (std::string_view file, bool flag, std::string_view section,
                                std::vector<CwSMsg>& messages);

    // Serves the waiting messages of the host's windows; empty without windows.
    virtual std::function<void ()> GetMessagePump ();

    // The only way from a script into a built-in function or method. Returns when the work is done, wherever it is
    // done.
    virtual bool CallFunction (const CwSFuncDef& record, CwSCall& call);

    // For hosts that refresh their windows while a script runs: called as soon as nothing else goes on there, whenever
    // RequestRefresh of the engine has been called.
    virtual void OnStatementDone ();

    // A built-in function has returned, which may have opened or closed windows of this host.
    virtual void OnFunctionDone (CwScript& engine);

    virtual bool NeedsFinish (const CwSFinishParam& param); // whether the host accepts
    virtual void OnEndAll ();

    virtual bool IsSystemAccessDenied ();

    // With its final backslash; empty for none.
    virtual std::string GetExtensionDllDir ();

    // ---- What engines of one host share

    // Gives the old state back, for the caller to restore.
    bool SetSystemAccessDenied (bool denied) noexcept { return std::exchange (systemAccessDenied_, denied); }

    // A text from outside may neither learn nor change anything of the system.
    bool MayUseSystem () { return !systemAccessDenied_ && !IsSystemAccessDenied (); }

    // Built-ins that such a text may call are marked "unrestricted" in their table. False after a message for others.
    bool CheckSystemAccess (bool isUnrestricted, const char* function)
    {
        return isUnrestricted || MayUseSystem () || FailSystemAccess (function);
    }
    static bool FailSystemAccess (std::string_view function);

    // For what neither the host nor this program can do.
    static bool FailUnsupported ();

    // The data globals: values that every engine of this host sees. They are copied on their way in.
    bool SetDataGlobal (std::string_view name, const CwSValue& value);
    const CwSValue* GetDataGlobal (std::string_view name) const; // null when there is none

    // What forms begin with: scripts set them, data dialogs read them and leave there what the user has entered.
    CuDataVarList dataVariables;

    // What the scripts can use beyond the language itself.
    CwSExtensions extensions;

    // The debugger that watches these scripts: nothing before it was looked for, null where there is none.
    std::optional<std::shared_ptr<CwSDebugger>> debugger;

    // Counts the entry points that a form is running.
    int entryDepth = 0;

protected:
    // The host that has the windows for this one. Null, with the reason as message, where there is none.
    virtual CwScriptAdd* Windows ();

private:
    template <class Answer, class... Parameters>
    Answer Ask (Answer (CwScriptAdd::*dialog) (Parameters...), std::type_identity_t<Parameters>... arguments);

    bool systemAccessDenied_ = false;
    std::unordered_map<std::string, CwSValue, CuNameHash, CuNameEqual> dataGlobals_;
};

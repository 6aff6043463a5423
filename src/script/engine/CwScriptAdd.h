// The host of a script: all that depends on the program which runs it.
//
// The engine never talks to a window or to the program around it. It asks its host, and hosts differ: this base has
// neither windows (CwSWindows.h) nor a configuration. An operation that fails leaves its message on the calling thread
// and gives false or nothing.
//
// Engines that start each other share their host, so it also holds what they have in common.
#pragma once

#include "base/CuDataVarList.h"
#include "report/CuMsgSink.h"
#include "script/catalogue/CwSFuncDef.h"
#include "script/extension/CwSExtensions.h"
#include "script/loading/CwSLoadHost.h"

#include <cstdint>
#include <memory>
#include <optional>
#include <string>
#include <string_view>
#include <unordered_map>

class CwSDebugger;
class CwSMap;
class CwSWindows;
class CwScript;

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

class CwScriptAdd : public CwSLoadHost
{
public:
    CwScriptAdd () = default;
    CwScriptAdd (const CwScriptAdd&) = delete;
    CwScriptAdd& operator= (const CwScriptAdd&) = delete;
    ~CwScriptAdd () override;

    // ---- Windows

    // Opened at the first call. Null, after a message that says why, where this host has none.
    virtual CwSWindows* Windows ();

    // For what only belongs into a window that is there: null as long as no script has needed one.
    virtual CwSWindows* WindowsSoFar () { return nullptr; }

    // ---- Configuration: what whoever started the script has set for it

    virtual std::optional<std::string> GetConfigVar (std::string_view name);
    virtual bool GetConfigList (CwSMap& result, std::uint32_t flags);

    // ---- Around the script

    // The only way from a script into a built-in function or method. Returns when the work is done, wherever it is
    // done.
    virtual bool CallFunction (const CwSFuncDef& record, CwSCall& call);

    // For hosts that refresh their windows while a script runs: called as soon as nothing else goes on there, whenever
    // RequestRefresh of the engine has been called.
    virtual void OnStatementDone () {}

    // A built-in function has returned, which may have opened or closed windows of this host.
    virtual void OnFunctionDone (CwScript&) {}

    virtual bool NeedsFinish (const CwSFinishParam&) { return true; } // whether the host accepts
    virtual void OnEndAll () {}

    virtual bool IsSystemAccessDenied () { return false; }

    // With its final backslash; empty for none.
    virtual std::string GetExtensionDllDir () { return {}; }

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

    // Whether a script has set an icon, which wants to be served like a window.
    bool hasTrayIcon = false;

    // Counts the entry points that a form is running.
    int entryDepth = 0;

private:
    bool systemAccessDenied_ = false;
    std::unordered_map<std::string, CwSValue, CuNameHash, CuNameEqual> dataGlobals_;
};

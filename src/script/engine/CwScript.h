// The script engine: runs one loaded program, and is what built-ins see of the script that calls them.
//
// A run has three steps: PrepareProgram links the loaded files, EvalCall makes one call into them, FinishRun lets go of
// what belongs to the run. RunFunction does all three. A host that makes several calls prepares once and finishes at
// the end. Failures are reported as everywhere: false, and a message on the thread.
//
// An engine belongs to one thread at a time. What built-ins want to keep with it between two calls, they keep in a
// class of their own (State).
#pragma once

#include "platform/users/rights.h"
#include "script/engine/CwScriptAdd.h"

#include <concepts>
#include <cstdint>
#include <memory>
#include <optional>
#include <span>
#include <string>
#include <string_view>
#include <utility>
#include <vector>

class CuMemPool;
class CwSList;
class CwSMachine;
class CwSStructMan;
class CwScriptProfiler;
struct CwSExpr;
struct CwSFuncCall;
struct CwSProgram;
struct CwSScriptFunction;

// What happened to a tray icon or a hotkey.
struct CwSEvent
{
    std::int64_t type = 0, id = 0;
    std::uint64_t time = 0;
};

// The base of what built-ins keep with an engine.
struct CwSState
{
    virtual ~CwSState () = default;
};

class CwScript
{
public:
    enum class Globals
    {
        Lasting, // live as long as the engine
        PerRun   // made for each run, and gone after it
    };

    // Without a host the engine brings a base host of its own. The pool takes the syntax trees.
    explicit CwScript (Globals globals = Globals::Lasting, CwScriptAdd* host = nullptr, CuMemPool* pool = nullptr);

    // An engine for another script that a running one calls: it shares the host, the settings and the limit of nested
    // calls.
    CwScript (Globals globals, CwScript& parent);
    ~CwScript ();

    // ---- Loading and running

    // The named file and all that it uses.
    bool LoadScriptFile (std::string_view path, CwSProgram& program);

    // Texts that the program or a script makes; null after a message. Nothing may follow the construct.
    const CwSFuncCall* ParseFuncCall (std::string_view text);
    const CwSExpr* ParseExpr (std::string_view text);

    // The program must live until FinishRun. The script may have ended itself (HasEnded): that is no failure.
    bool RunFunction (const CwSProgram& program, const CwSFuncCall& call, CwSValue* result = nullptr);
    bool PrepareProgram (const CwSProgram& program);
    bool EvalCall (const CwSExpr& call, CwSValue* result); // any expression, in fact
    bool FinishRun (bool succeeded);                       // gives false when anything failed

    bool HasEnded () const noexcept { return endRequested_; }
    void RequestEnd () noexcept { endRequested_ = true; }
    bool TakeEnd () noexcept { return std::exchange (endRequested_, false); } // for what it is still asked
    void ForbidEnd () noexcept { endForbidden_ = true; } // END is an error in the scripts of this engine

    // Takes over what the script of a child engine has decided: that the program shall finish, or end.
    void TakeOverChildState (const CwScript& child);

    // ---- For built-ins

    CwScriptAdd& Host () noexcept { return *host_; }
    CuMemPool& Pool () noexcept { return *pool_; }
    const CwSStructMan& Structs () const noexcept { return *structs_; }
    const CwSProgram* Program () const noexcept { return program_; } // null between two runs

    // What a family of built-ins keeps with this engine, made when first asked for and destroyed with the engine, the
    // newest first: engine.State<CwSWindowWatch> ().
    template <std::derived_from<CwSState> Type>
    Type& State ()
    {
        static constexpr char key = 0;
        if (CwSState* const known = FindState (&key))
            return static_cast<Type&> (*known);
        auto made = std::make_unique<Type> ();
        Type& state = *made;
        states_.emplace_back (&key, std::move (made));
        return state;
    }

    // Nobody can see or answer a dialog: the script says so (SILENT), or there is no interactive session.
    bool IsSilent () const;
    void SetSilent (bool silent) noexcept { silent_ = silent; }

    bool NeedsFinish () const noexcept { return needsFinish_; }
    void SetNeedsFinish (bool needed); // the host may refuse
    const CwSFinishParam& FinishParam () const noexcept { return finishParam_; }
    void SetFinishParam (const CwSFinishParam& param); // for a finish that the running function asks for
    CwSFinishParam OwnFinishParam () const;            // that the running function would ask for

    std::string logFile;                       // LOGFILE; empty: no log
    std::optional<platform::Rights> logRights; // of the user that the script worked as when it named the log
    std::uint32_t logFilter = 3010;            // LOGFILTER
    bool WriteScriptLog (std::string_view text, std::uint32_t kind);

    // One bit for each drive letter that file functions have touched since the last call began.
    std::uint32_t usedDriveMask = 0;

    // The message of the error that is about to be reported stands alone, without file, line and source.
    void ReportShort () noexcept { reportShort_ = true; }

    // The directories that the running function has pushed. They go with the function.
    std::vector<std::string>& Directories ();

    // Whether a parameter of the running function was left out; nothing, after a message, when there is none.
    std::optional<bool> ParamIsDefault (std::string_view name);

    // The path of the file whose code runs now.
    std::string_view CurrentFile () const noexcept;

    // What the script measures of itself; null while it does not. ProfileStep records, for the running line, what has
    // passed since a reading of the performance counter.
    std::unique_ptr<CwScriptProfiler> profiler;
    void ProfileStep (std::int64_t start, int kind, std::string_view name);

    // How many scripts have called into each other to get here.
    int ExternalDepth () const noexcept { return externalDepth_; }

    // Calls a function of the program by its name, with values that never stand in a text. Between PrepareProgram and
    // FinishRun, as EvalCall.
    bool CallByName (std::string_view name, std::span<const CwSValue> arguments, CwSValue& result);

    // The host has changed what scripts can name, and none of them is running: they look anew when they run next.
    void ForgetNames ();

    // A function or callback of the loaded files, null when there is none; and a call of it from inside a built-in.
    const CwSScriptFunction* FindFunction (std::string_view name);
    bool CallScriptFunction (const CwSScriptFunction& function, std::span<const CwSValue> arguments,
                             CwSValue& result);
    bool SortList (CwSList& list, bool ascending, std::string_view callback); // which gives the order

    // Hotkeys and tray icons: the function that gets their events between two statements, null for none. Any thread may
    // post.
    void SetEventHandler (const CwSScriptFunction* function) noexcept { eventHandler_ = function; }
    const CwSScriptFunction* EventHandler () const noexcept { return eventHandler_; }
    void PostEvent (const CwSEvent& event);

    // Soon calls OnStatementDone of the host, or does not after all. Any thread may ask.
    void RequestRefresh (bool isWanted = true);

    // Ends all running scripts as an error does that nobody can catch: clean-up parts still run. Safe in the handler of
    // a signal.
    static void Interrupt () noexcept;
    static bool WasInterrupted () noexcept;

private:
    friend class CwSMachine;
    friend class CwSCheck;
    friend class CwSOuterCall;
    CwSState* FindState (const void* key) const noexcept;

    std::unique_ptr<CwScriptAdd> ownHost_;
    std::unique_ptr<CuMemPool> ownPool_;
    CwScriptAdd* host_;
    CuMemPool* pool_;
    std::unique_ptr<CwSStructMan> structs_;
    const CwSProgram* program_ = nullptr;
    Globals globals_;
    bool endRequested_ = false, endForbidden_ = false;
    bool silent_ = false;
    bool needsFinish_ = false;
    bool reportShort_ = false;
    bool errorsCatchable_ = true;
    bool inCallback_ = false;
    int externalDepth_ = 0;
    CwSFinishParam finishParam_;
    const CwSScriptFunction* eventHandler_ = nullptr;
    std::unique_ptr<CwSMachine> machine_;
    std::vector<std::pair<const void*, std::unique_ptr<CwSState>>> states_;
};

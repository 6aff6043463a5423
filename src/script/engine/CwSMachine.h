// The running part of the engine: tables of functions and globals, the stacks, and what the instructions need.
//
// Built-ins know only CwScript. This class is shared by lowering, which asks it for names, the loop, which runs on its
// stacks, and the unwinder.
#pragma once

#include "base/CuFormat.h"
#include "script/engine/CwSBody.h"
#include "script/engine/CwSDebugger.h"
#include "script/engine/CwScript.h"
#include "script/value/CwSStruct.h"

#include <array>
#include <atomic>
#include <deque>
#include <memory>
#include <mutex>
#include <optional>
#include <span>
#include <string>
#include <string_view>
#include <unordered_map>
#include <vector>

// How many things wait to be served between two statements, in all engines: the one word that running code looks at.
inline constinit std::atomic<int> CwSPending = 0;

// What a thread has to say about an error, taken off it for a while.
struct CwSMessage
{
    int id = 0;
    std::string text; // the outermost line first

    static CwSMessage Take ();
    void Put () &&; // behind what the thread has collected meanwhile
};

// What belongs to one call of a function besides its variables. Made when a built-in first asks for it.
struct CwSScope : CwSRefVar
{
    static constexpr CwSType type = CwSType::Hidden;

    std::vector<std::string> directories;
    std::optional<CwSFinishParam> finishParam;
};

// Why a frame is left before its end. The numbers stand in the cell that a clean-up part reads when it is done; those
// above 0 are places in the code to go on at.
enum class CwSReason : std::int64_t
{
    None = 0,
    Error = -1,
    End = -2, // only FINALLY parts run
    Stop = -3 // as for an error, but nobody can catch it
};

inline constexpr CuText CwSNotAssigned {
    "Fehler bei der Zuweisung eines Wertes an eine Variable, einen Funktionsparameter oder einen Container-Index: ",
    "Error assigning a value to a variable, a function parameter or a container index: "};

class CwSCheck;
class CwSMachine;

// Calls a script's function from outside of running code: for a built-in, or for an event. All calls that follow each
// other are one run of the loop, which asks after each of them whether there is another one.
class CwSOuterCall
{
public:
    CwSOuterCall (const CwSOuterCall&) = delete;
    CwSOuterCall& operator= (const CwSOuterCall&) = delete;

protected:
    CwSOuterCall (CwSMachine& machine, const CwSScriptFunction& function, std::size_t arguments);
    ~CwSOuterCall () = default;

    // False after an error in the function. END ends the run too, and is none.
    bool Run ();

    // At the start, and each time that the function has returned: puts the next arguments into the frame. False when
    // there is no further call.
    virtual bool Next (CwSCell* frame) = 0;

    bool Put (CwSCell* frame, std::size_t argument, const CwSValue& value); // false after a message
    CwSValue Result (CwSCell* frame) const;
    bool Convert (CwSValue& value, CwSTypeDesc type);

    CwSMachine& machine_;
    const CwSScriptFunction& function_;

private:
    friend class CwSMachine;
    bool GoOn (CwSCell* frame)
    {
        if (!Next (frame))
            return false;
        if (function_.given != CwSNowhere) [[unlikely]]
            PutRest (frame);
        return true;
    }
    bool PutConverted (CwSCell* frame, std::size_t argument, CwSValue value);
    void PutRest (CwSCell* frame) noexcept;
    [[gnu::cold]] bool FailCount ();

    const std::size_t count_;
    std::vector<std::size_t> leftOut_; // between other arguments
};

class CwSMachine
{
public:
    CwSMachine (CwScript& engine, CwSMachine* parent);
    ~CwSMachine ();

    bool Link (const CwSProgram& program);
    void Unlink ();
    void UnlinkGlobals () noexcept;
    bool Evaluate (const CwSExpr& expression, CwSValue* result);
    bool Call (const CwSScriptFunction& function, std::span<const CwSValue> arguments, CwSValue& result);

    // A function of the program or of a library that it has loaded.
    bool CallOwn (std::string_view name, std::span<const CwSValue> arguments, CwSValue& result);

    // Functions are lowered anew before they run next. None may be running.
    void DropCode ();

    // ---- Names, for lowering

    CwScript& Engine () const noexcept { return engine_; }
    CwSScriptFunction* FindFunction (std::string_view name) const;
    CwSGlobal* FindGlobal (std::string_view name) const;

    // The program starts the profiler somewhere: only then does code measure itself.
    bool IsMeasured () const noexcept { return isMeasured_; }
    bool IsDebugged () const noexcept { return isDebugged_; }

    // What to say behind the message about a name that is not known: libraries are missing. Empty otherwise.
    const std::string& MissingLibraries () const noexcept { return missingLibraries_; }
    // The same for a global variable, which may be declared later.
    std::string WhyUnknown (std::string_view variable) const;

    // The same object for equal texts in functions.
    CwSValue ShareText (CwSValue text) { return sharedTexts_.try_emplace (text.GetString (), text).first->second; }

    // What looks at a program without running it; null while scripts run.
    CwSCheck* check = nullptr;

    // ---- The running function, for built-ins

    bool IsRunning () const noexcept { return stack_->run; }

    std::string_view CurrentFile () const noexcept;
    CwSScope& Scope ();
    CwSFinishParam FinishParam () const;
    std::optional<bool> ParamIsDefault (std::string_view name) const;

    // From any thread.
    void Post (const CwSEvent& event);
    void RequestRefresh (bool isWanted) noexcept;

    // ---- Errors: CwSError.cpp

    // The error of a script: adds file, line and source of the node, and gives false. One that is not catchable is
    // left to CATCHALL.
    bool Report (int id, std::string_view text, const CwSObject* node, bool isCatchable);
    template <class... Arguments>
    bool Fail (int id, const CuText& pattern,
               Arguments&&... arguments) // at the running instruction; for CATCHALL only
    {
        return Report (id, CuFormat (pattern, arguments...), Here (), false);
    }

    // The same for an operation whose message the thread has already.
    bool ReportNested (const CwSObject* node, const CuText& prefix = "");
    const CwSObject* Here () const noexcept;

private:
    friend class CwSCheck;
    friend class CwSOuterCall;
    bool IsLinking () const noexcept;
    std::string Source (const CwSObject& node) const;
    const CwSStmnt* RunningStatement () const noexcept;
    std::string Line (std::string_view text, const CwSObject* node);
    const std::string& Context (const CwSObject& node);

    struct Run // of the loop: built-ins can start another one inside
    {
        const CwSBody& body;         // the few instructions that it begins with
        const CwSInstruction** base; // of its calls
        CwSCell* frame;
        Run* outer;
        const CwSInstruction** outerTop; // where the outer one stands
        CwSCell* outerFrame;
        const CwSInstruction* outerPc;
        CwSMachine* machine = nullptr;
        CwSOuterCall* caller = nullptr; // who has the arguments
        bool hasFailed = false;
    };
    struct Stack
    {
        static constexpr std::size_t cellCount = 8 << 20; // 64 MB, of which only what is used costs anything
        static constexpr std::size_t callCount = 1000;

        std::unique_ptr<CwSCell[]> cells = std::make_unique_for_overwrite<CwSCell[]> (cellCount);
        CwSCell* cellsEnd = cells.get () + cellCount;
        std::array<const CwSInstruction*, callCount> calls;

        // Where the innermost loop stands while other code runs.
        const CwSInstruction** top = calls.data ();
        CwSCell* frame = cells.get ();
        const CwSInstruction* pc = nullptr;
        Run* run = nullptr;
        bool hasFailedAtEnd = false; // the script ends by END, but an error on the way is to be reported

        void Leave () noexcept // the innermost run
        {
            const Run& left = *run;
            run = left.outer;
            top = left.outerTop;
            frame = left.outerFrame;
            pc = left.outerPc;
        }
    };

    // ---- The loop: CwSRun.cpp
    bool Execute (const CwSBody& entry, CwSCell* frame, CwSValue* result, CwSOuterCall* caller = nullptr);
    bool Loop (Run& run, const CwSInstruction* pc, CwSValue* result);
    static bool Give (CwSCell* place, CwSType number, CwSValue* result);
    bool Begin (Run& run);
    CwSCell* FreePlace () const noexcept;
    const CwSInstruction* Prepare ();
    bool IsServiceDue () const noexcept
    {
        return engine_.endRequested_ || CwSPending.load (std::memory_order_relaxed) != 0 ||
               CwSRefVar::IsTimeToFree ();
    }
    bool Serve (bool isBetweenStatements);
    template <class Visitor>
    void VisitFrames (Visitor visit) const;
    CwSReason Reason ();
    const CwSBody& RunningBody () const noexcept;
    static const CwSScriptFunction& Callee (const CwSInstruction* call) noexcept;

    // ---- After an error: CwSUnwind.cpp
    const CwSInstruction* Unwind (Run& run, CwSReason reason);
    const CwSInstruction* Handle (const CwSBody& body, std::int32_t place, CwSReason reason, CwSCell* frame);
    CwSReason Resume (CwSReason reason, CwSValue& kept);
    bool PutBack (CwSValue& kept);
    void KeepFailure (const CwSKnownError* explanation, std::int64_t& state, CwSValue& kept);
    void PassFailure (CwSValue& kept);
    void SetLastError (CwSCell* frame, CwSMessage message);
    bool Raise (const CwSKnownError& error);

    // ---- General operations, for what has no instruction of its own: CwSGeneral.cpp. False after a reported error.
    bool Convert (CwSValue& value, const CwSConversion& conversion, unsigned flags = 0);
    bool Operate (const CwSInstruction& instruction, CwSCell* frame);
    bool Compare (const CwSInstruction& instruction, CwSCell* frame);
    bool ApplyOperator (CwSOperator op, CwSValue& left, CwSValue right);
    bool MatchOperands (CwSOperator op, CwSValue& left, CwSValue& right);
    bool Join (const CwSOperands& pieces, CwSCell* frame, CwSPlace target);
    bool Append (const CwSOperands& pieces, CwSCell* frame, CwSValue& target);
    bool AppendToAny (const CwSOperands& pieces, CwSCell* frame, CwSValue& target);
    bool Lengthen (CwSValue& old, const CwSOperands& pieces, CwSCell* frame, CwSValue& target);
    bool JoinPieces (const CwSOperands& pieces, CwSCell* frame, bool isStart = false);
    void MakeValueList (const CwSOperands& items, CwSCell* frame, CwSPlace target);
    bool StoreConverted (CwSValue& target, CwSValue& value, bool isOwned);
    bool GetConverted (const CwSValue& source, const CwSConversion& conversion, CwSCell* place, bool isNumber);
    bool AssignConverted (const CwSValue& source, const CwSConversion& conversion, CwSValue& variable);
    void GetSystem (int which, CwSValue& result) const;
    bool SetSystem (int which, const CwSValue& value);
    bool GetConstant (const CwSConstDef& constant, CwSCell* place);
    void RequestEnd (bool isAll);

    // ---- The way to a value: CwSReach.cpp. Null after a reported error.
    CwSValue* ReachMember (CwSValue& base, const CwSStep& step);
    CwSValue* ReachEntry (CwSMap& map, const CwSStep& step, const CwSValue& key);
    CwSValue* ReachEntry (CwSMap& map, const CwSStep& step, CwSCell number);
    CwSValue* ReachIndex (CwSValue& base, const CwSStep& step, CwSValue* keys, std::size_t count);
    CwSValue* ReachNumbers (CwSValue& base, const CwSStep& step, const CwSCell* numbers, std::size_t count);
    CwSValue* ReachPair (CwSValue& base, const CwSStep& step, CwSCell row, CwSCell column);

    // ---- Built-ins and containers: CwSCall.cpp
    bool CallBuiltin (const CwSBuiltinCall& call, CwSCell* frame, CwSPlace place, const CwSFuncDef* record,
                      CwSValue* receiver);
    static bool CutPiece (const CwSBuiltinCall& call, CwSCell* frame, CwSPlace result);
    static bool RemoveElement (const CwSBuiltinCall& call, const CwSCell* frame, CwSValue& list);
    bool CallMethod (const CwSBuiltinCall& call, CwSCell* frame, CwSPlace place, CwSValue& receiver);
    bool CallRecord (const CwSFuncDef& record, CwSCall& call);
    bool CallConverted (const CwSFuncDef& record, CwSCall& call, std::span<const std::string_view> names = {});
    bool PlaceArguments (const CwSFuncDef& record, std::span<const std::string_view> names,
                         std::vector<CwSValue>& arguments);
    static void FitResult (CwSValue& result, CwSTypeDesc type);
    static void DropResult (const CwSBuiltinCall& call, CwSCell* frame, CwSPlace place) noexcept;
    bool EachStart (const CwSEach& each, CwSValue& container, CwSCell* position);
    enum class EachResult
    {
        Found,
        End,
        Failed
    };
    EachResult EachNext (CwSValue& container, CwSCell* position, CwSCell* target, CwSEachTo to);

    // ---- Functions of other files: CwSOtherFile.cpp; those that the administration service carries out:
    // CwSPrivileged.cpp
    bool CallInFile (const CwSFuncCall& call, std::span<CwSValue> values, std::int64_t breakOnFinish);
    bool RunFile (std::string_view file, std::string_view name, std::span<const CwSValue> arguments,
                  CwSValue& result);
    bool CallPrivileged (const CwSFuncDef& record, CwSCall& call);
    bool CallAgainByService (const CwSFuncDef& record, CwSCall& call);
    bool CallByService (const CwSFuncDef& record, CwSCall& call);

    // ---- For a debugger: CwSDebug.cpp
    bool FindDebugger (std::string_view file);
    bool Debug ();
    bool IsPassing (CwSDebugger& debugger) const;
    bool Obey (CwSDebugger& debugger);
    std::optional<CwSValue> Watch (std::string_view text);
    void ListVariables (CwSDebugger::Message& reply) const;
    void ListCalls (CwSDebugger::Message& reply) const;

    // Linking: CwSLink.cpp
    class ResolvesTypes;
    void AddFunction (const CwSLoadedFile& file, const CwSFunc& node);
    bool LinkStruct (CwSStructDecl& declaration);
    bool LinkGlobal (const CwSVarDecl& declaration);
    bool ResolveType (CwSTypeDesc& type, const CwSObject& node);

    CwScript& engine_;
    std::shared_ptr<Stack> stack_;
    std::deque<CwSScriptFunction> functions_;
    std::unordered_map<std::string_view, CwSScriptFunction*, CuNameHash, CuNameEqual> functionNames_;
    std::deque<CwSGlobal> globals_;
    std::unordered_map<std::string_view, CwSGlobal*, CuNameHash, CuNameEqual> globalNames_;
    std::vector<std::unique_ptr<CwSBody>> dropped_; // may still be running
    std::unordered_map<std::string_view, CwSValue> sharedTexts_;
    std::string missingLibraries_;
    const CwSProgram* program_ = nullptr; // from linking to unlinking
    std::string linkedFile_;              // whose globals are being set up
    const CwSObject* linked_ = nullptr;   // the declaration that is being set up
    std::unordered_map<const CwSObject*, std::string>
        printed_; // where errors have happened before, as messages say it
    CwSRef<CwSScope> ownScope_;
    std::string joined_; // for texts that are being put together

    std::mutex eventsMutex_;
    std::deque<CwSEvent> events_;
    std::atomic<bool> refresh_ = false;
    bool isStopping_;
    bool isMeasured_ = false;
    bool isDebugged_ = false;
};

// Turns a function into code: CwSLower.cpp. What is wrong with it is raised when it runs.
std::unique_ptr<CwSBody> CwSLowerFunction (CwSMachine& machine, CwSScriptFunction& function);
void CwSPlaceParameters (CwSScriptFunction& function);

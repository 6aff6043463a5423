/*
 * Holds the settings and the state of one engine and hands the work itself to others: loading to
 * CwSLoader, parsing to CwSParser, running to the machine. PrepareProgram, EvalCall and FinishRun
 * share program_ and endRequested_; once an end is requested, further calls are skipped and count
 * as success. FinishRun cleans up after failed runs too, and writes their message to the script's
 * log. Much of what built-ins ask for is passed on to the machine, which knows the running
 * function.
 */
#include "script/engine/CwScript.h"

#include "files/CuFileOut.h"
#include "platform/time.h"
#include "platform/users/rights.h"
#include "script/engine/CwSImpersonation.h"
#include "script/engine/CwSMachine.h"
#include "script/engine/CwScriptProfiler.h"
#include "script/loading/CwSLoader.h"
#include "script/parser/CwSParser.h"
#include "script/value/CwSStructMan.h"
#include "system/CuIdentity.h"
#include "system/CwUserContext.h"
#include "time/CuDateText.h"

#include <algorithm>

namespace
{
// Structures of the engine, those that its host adds, then those of the engine that has called this one.
class KnownStructs : public CwSStructMan
{
public:
    KnownStructs (const CwSExtensions& extensions, const CwSStructMan* parent)
        : extensions_ (extensions), parent_ (parent)
    {
    }

    // The nearest definition wins: a name known here or to the host hides one of the parent. If
    // the parent is a KnownStructs too, the search climbs on through its own parent.
    std::optional<CwSTypeDesc> FindStruct (std::string_view name) const override
    {
        std::optional<CwSTypeDesc> own = CwSStructMan::FindStruct (name);
        if (!own)
            own = extensions_.FindStruct (name);
        return own || !parent_ ? own : parent_->FindStruct (name);
    }

private:
    const CwSExtensions& extensions_;
    const CwSStructMan* parent_;
};
}

// A host or pool that is passed in stays the caller's and must outlive the engine. The
// initialisers lean on the order of the members in the class: ownHost_ before host_, host_ before
// structs_. The machine gets *this while states_ is not yet made, so its constructor must not ask
// for a State.
CwScript::CwScript (Globals globals, CwScriptAdd* host, CuMemPool* pool)
    : ownHost_ (host ? nullptr : std::make_unique<CwScriptAdd> ()),
      ownPool_ (pool ? nullptr : std::make_unique<CuMemPool> ()),
      host_ (host ? host : ownHost_.get ()),
      pool_ (pool ? pool : ownPool_.get ()),
      structs_ (std::make_unique<KnownStructs> (host_->extensions, nullptr)),
      globals_ (globals),
      machine_ (std::make_unique<CwSMachine> (*this, nullptr))
{
}

// Settings are copied, so what the parent changes later does not reach the child. The host and the
// parent's structures are only pointed to: the parent has to live longer. The pool is the child's
// own, and its trees go with it.
CwScript::CwScript (Globals globals, CwScript& parent)
    : logFile (parent.logFile),
      logRights (parent.logRights),
      logFilter (parent.logFilter),
      ownPool_ (std::make_unique<CuMemPool> ()),
      host_ (parent.host_),
      pool_ (ownPool_.get ()),
      structs_ (std::make_unique<KnownStructs> (host_->extensions, parent.structs_.get ())),
      globals_ (globals),
      endForbidden_ (parent.endForbidden_),
      silent_ (parent.silent_),
      needsFinish_ (parent.needsFinish_),
      externalDepth_ (parent.externalDepth_),
      machine_ (std::make_unique<CwSMachine> (*this, parent.machine_.get ()))
{
}

CwScript::~CwScript ()
{
    // One by one from the back, as a vector does not promise in which order it destroys its
    // elements. The machine and the pool still exist meanwhile.
    while (!states_.empty ())
        states_.pop_back ();
}

CwSState* CwScript::FindState (const void* key) const noexcept
{
    const auto found = std::ranges::find (states_, key, [] (const auto& state) { return state.first; });
    return found == states_.end () ? nullptr : found->second.get ();
}

// ---- Loading and running

bool CwScript::LoadScriptFile (std::string_view path, CwSProgram& program)
{
    return CwSLoader (*pool_, *host_).LoadScriptFile (path, program);
}

const CwSFuncCall* CwScript::ParseFuncCall (std::string_view text)
{
    // The copy in the pool lets the tree point into the text after the caller's own has gone.
    CwSParser parser (*pool_, pool_->StrDup (text));
    return parser.ParseFuncCall ();
}

const CwSExpr* CwScript::ParseExpr (std::string_view text)
{
    CwSParser parser (*pool_, pool_->StrDup (text));
    return parser.ParseWholeExpr ();
}

// FinishRun comes even when linking has failed, since it also undoes a link that was left halfway.
bool CwScript::RunFunction (const CwSProgram& program, const CwSFuncCall& call, CwSValue* result)
{
    bool ok = PrepareProgram (program);
    if (ok && !endRequested_)
        ok = EvalCall (call, result);
    return FinishRun (ok);
}

bool CwScript::PrepareProgram (const CwSProgram& program)
{
    program_ = &program;
    return machine_->Link (program);
}

bool CwScript::EvalCall (const CwSExpr& call, CwSValue* result)
{
    return endRequested_ || machine_->Evaluate (call, result);
}

bool CwScript::FinishRun (bool succeeded)
{
    program_ = nullptr;
    machine_->Unlink ();
    if (globals_ == Globals::PerRun)
        machine_->UnlinkGlobals ();
    // After the globals of the run have been let go, so that cycles which only they still reached
    // can be freed as well.
    if (!machine_->IsRunning ())
        CwSRefVar::FreeCycles ();
    // With &= the release happens after a failed run too; && would skip it. If it fails, a run
    // that went well becomes a failure.
    succeeded &= State<CwSImpersonation> ().context.Release ();
    if (succeeded)
        return true;
    // Taken before the log is written, because a log that cannot be opened may leave an error of
    // its own.
    const int error = CuThreadContext::Get ().LinesId ();
    WriteScriptLog (CuFormat ({"Bei der Ausführung des Skripts ist der Fehler [*] aufgetreten:\n[*]",
                               "Error [*] occured while processing the script:\n[*]"},
                              error, CuMsgLines::Buffer (0).Peek ()),
                    0x42);
    CuMsgLines::Buffer (error); // the number to report, also when the log could not be written
    return false;
}

void CwScript::TakeOverChildState (const CwScript& child)
{
    // Assigned, not joined: the child began with this engine's value and may have withdrawn it. An
    // end can only be added, as a child starts without one.
    needsFinish_ = child.needsFinish_;
    endRequested_ |= child.endRequested_;
    if (needsFinish_)
        finishParam_ = child.finishParam_;
}

// ---- For built-ins

bool CwScript::IsSilent () const
{
    return silent_ || !CuStuff::HasInteractiveDesktop ();
}

void CwScript::SetNeedsFinish (bool needed)
{
    if (!needed)
    {
        needsFinish_ = false;
        return;
    }
    // The host sees the parameters before anything is stored, so a refusal leaves an earlier
    // request as it was. Withdrawing does not ask the host.
    CwSFinishParam param = machine_->FinishParam ();
    if (!host_->NeedsFinish (param))
        return;
    needsFinish_ = true;
    finishParam_ = std::move (param);
}

void CwScript::SetFinishParam (const CwSFinishParam& param)
{
    // Kept in the scope of the running function. It does not touch finishParam_, which
    // SetNeedsFinish fills.
    machine_->Scope ().finishParam = param;
}

CwSFinishParam CwScript::OwnFinishParam () const
{
    return machine_->FinishParam ();
}

std::vector<std::string>& CwScript::Directories ()
{
    return machine_->Scope ().directories;
}

std::optional<bool> CwScript::ParamIsDefault (std::string_view name)
{
    return machine_->ParamIsDefault (name);
}

std::string_view CwScript::CurrentFile () const noexcept
{
    return machine_->CurrentFile ();
}

void CwScript::ProfileStep (std::int64_t start, int kind, std::string_view name)
{
    // A start of 0 stands for no reading, so a step that began before profiling was switched on is
    // not recorded.
    if (!profiler || start == 0)
        return;
    const std::int64_t now = platform::performanceCounter ();
    const CwSObject* const node = machine_->Here ();
    profiler->Add (CurrentFile (), node ? node->line : 0, kind, name, static_cast<std::uint64_t> (now - start));
}

const CwSScriptFunction* CwScript::FindFunction (std::string_view name)
{
    return machine_->FindFunction (name);
}

bool CwScript::CallScriptFunction (const CwSScriptFunction& function, std::span<const CwSValue> arguments,
                                   CwSValue& result)
{
    // Unlike EvalCall and CallByName, this gives false after END, so that the built-in in between
    // stops. HasEnded tells this from an error.
    return machine_->Call (function, arguments, result) && !endRequested_;
}

bool CwScript::CallByName (std::string_view name, std::span<const CwSValue> arguments, CwSValue& result)
{
    return endRequested_ || machine_->CallOwn (name, arguments, result);
}

void CwScript::ForgetNames ()
{
    machine_->DropCode ();
}

void CwScript::PostEvent (const CwSEvent& event)
{
    machine_->Post (event);
}

void CwScript::RequestRefresh (bool isWanted)
{
    machine_->RequestRefresh (isWanted);
}

// ---- The log that a script names in LOGFILE

bool CwScript::WriteScriptLog (std::string_view text, std::uint32_t kind)
{
    constexpr std::uint32_t none = 1, addInfo = 0x400, end = 0x40000000, start = 0x80000000;
    // A record that is not wanted is no failure, hence true.
    if (logFile.empty () || logFilter & none || kind == 0 || !host_->MayUseSystem ())
        return true;
    // All remaining bits must be in the filter, not just one. The default 3010 is 0xBC2, which
    // holds both bits of 0x42, so errors of FinishRun are logged; debug records with 0x20 are not.
    // A bare start or end leaves 0 and passes.
    const std::uint32_t others = kind & ~(kind & start ? start : end);
    if ((others & logFilter) != others)
        return true;

    std::string record;
    if (kind & start)
        CuAppendFormat (record, {"\n+++ Starte [*]\n", "\n+++ Starting [*]\n"}, text);
    else if (kind & end)
        CuAppendFormat (record, {"\n--- Beende [*]\n", "\n--- Terminating [*]\n"}, text);
    else
    {
        static const std::pair<std::uint32_t, CuText> labels[] = {{0x100, {"Information", "Information"}},
                                                                  {0x80, {"Warnung", "Warning"}},
                                                                  {0x40, {"Fehler", "Error"}},
                                                                  {0x20, {"Debug", "Debug"}}};
        // The first match in the table counts: 0x140 is labelled as information, not as error.
        // Without a match the text stands alone.
        const auto label = std::ranges::find_if (labels, [&] (const auto& one) { return kind & one.first; });
        if (label != std::end (labels))
        {
            CuAppendFormat (record, "\n>>> [*]", label->second);
            if (logFilter & addInfo)
                CuAppendFormat (record, " ([*] [*], \"[*]\")", CuStuff::FormatDateTime (0, CuDateMode::Points),
                                CuStuff::FormatTimeZone (true), CwUserContext::GetUserName ().value_or (""));
            record += '\n';
        }
        record += text;
        if (!record.ends_with ('\n'))
            record += '\n';
    }

    const platform::ProgramRights rights (logRights); // the log goes on whoever the script works as now
    CuFileOut file;
    file.SetSharedLog (true);
    if (!file.Open (logFile, true))
        return false;
    file.Pending ().Assign (record);
    // Closing counts as well, since a write may fail as late as that.
    return file.Flush () && file.Close ();
}

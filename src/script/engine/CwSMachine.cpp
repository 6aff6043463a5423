#include "script/engine/CwSMachine.h"

#include "base/CuStr.h"
#include "platform/memory.h"
#include "platform/signals.h"
#include "script/engine/CwSLower.h"
#include "script/value/CwSStructMan.h"

namespace
{
std::atomic<bool> interrupted = false;
}

void CwScript::Interrupt () noexcept
{
    if (!interrupted.exchange (true))
        CwSPending.fetch_add (1);
}

bool CwScript::WasInterrupted () noexcept
{
    return interrupted;
}

CwSMachine::CwSMachine (CwScript& engine, CwSMachine* parent)
    : engine_ (engine),
      stack_ (parent ? parent->stack_ : std::make_shared<Stack> ()),
      isStopping_ (parent && parent->isStopping_) // clean-up parts may use other files
{
}

CwSMachine::~CwSMachine ()
{
    const std::lock_guard lock (eventsMutex_);
    CwSPending.fetch_sub (static_cast<int> (events_.size ()) + refresh_);
}

// ---- Runs of the loop

// Behind the frame of the running function.
CwSCell* CwSMachine::FreePlace () const noexcept
{
    return stack_->run ? stack_->frame + RunningBody ().cells : stack_->cells.get ();
}

// An inner run counts as one more call.
bool CwSMachine::Begin (Run& run)
{
    Stack& stack = *stack_;
    if (run.outer)
    {
        if (stack.top == stack.calls.data () + stack.calls.size () || run.frame + run.body.cells > stack.cellsEnd)
            return Fail (14644, {"Stapelüberlauf", "Stack overflow"});
        *stack.top++ = stack.pc;
        run.base = stack.top;
    }
    stack.run = &run;
    stack.frame = run.frame;
    stack.pc = run.body.code.data ();
    return true;
}

// The result of a run: a number of the given type, or a value.
bool CwSMachine::Give (CwSCell* place, CwSType number, CwSValue* result)
{
    if (number == CwSType::Void)
    {
        CwSValue& value = reinterpret_cast<CwSValue&> (*place);
        if (result)
            *result = std::move (value);
        value.~CwSValue ();
    }
    else if (result)
        *result = number == CwSType::Integer ? CwSValue::Integer (place->i)
                  : number == CwSType::Float ? CwSValue::Float (place->f)
                                             : CwSValue::Bool (place->i);
    return true;
}

// False after an error that nobody has caught. An END comes to its end here as well, and is no error.
bool CwSMachine::Execute (const CwSBody& entry, CwSCell* place, CwSValue* result, CwSOuterCall* caller)
{
    Stack& stack = *stack_;
    Run run {entry, stack.top, place, stack.run, stack.top, stack.frame, stack.pc, this, caller};
    if (!Begin (run))
        return false;
    const platform::LargeBlocksMayFail errorsOfTheScript;
    const CwSInstruction* pc = entry.code.data () + entry.start;
    bool isTooLarge = false;
    while (pc)
        try
        {
            if (!std::exchange (isTooLarge, false))
                return Loop (run, pc, result);
            Report (14761, CuFormat ({"Der Speicher reicht nicht aus", "There is not enough memory"}), Here (), true);
            pc = Unwind (run, CwSReason::Error);
        }
        catch (const std::exception&)
        {
            // A text or an array has become too large: an error of the script like others. The way to who takes it can
            // meet the same, and goes on from there.
            isTooLarge = true;
        }
    stack.Leave ();
    return !run.hasFailed;
}

// The function that has just been called is turned into code. Null when there is no room for its frame.
const CwSInstruction* CwSMachine::Prepare ()
{
    Stack& stack = *stack_;
    CwSScriptFunction& function = const_cast<CwSScriptFunction&> (Callee (stack.top[-1]));
    if (!function.body)
    {
        function.body = CwSLowerFunction (*this, function);
        function.cells = function.body->cells;
        function.start = function.body->code.data () + function.body->start;
    }
    return stack.frame + function.cells <= stack.cellsEnd ? function.start : nullptr;
}

CwSReason CwSMachine::Reason ()
{
    // What was given up for the sake of a request to end has not failed: no part of the script shall take it for that.
    if (interrupted && !isStopping_ && !engine_.endRequested_ && !Serve (false))
        CwSMessage::Take ();
    return !engine_.endRequested_ ? CwSReason::Error : interrupted ? CwSReason::Stop : CwSReason::End;
}

// Does what waits. Events are for the time between two statements. False after an error, and when the script shall end.
bool CwSMachine::Serve (bool isBetweenStatements)
{
    if (interrupted && !isStopping_)
    {
        isStopping_ = true; // the clean-up parts run on undisturbed
        platform::actOnStopRequest ();
        engine_.endRequested_ = true;
    }
    if (engine_.endRequested_)
        return false;
    if (CwSRefVar::IsTimeToFree ())
        CwSRefVar::FreeCycles ();
    if (refresh_.exchange (false)) // also in the middle of a statement: functions that call each other may take long
    {
        CwSPending.fetch_sub (1);
        engine_.Host ().OnStatementDone ();
    }
    if (!isBetweenStatements)
        return true;
    while (engine_.eventHandler_ && !engine_.inCallback_)
    {
        CwSEvent event;
        {
            const std::lock_guard lock (eventsMutex_);
            if (events_.empty ())
                break;
            event = events_.front ();
            events_.pop_front ();
            CwSPending.fetch_sub (1);
        }
        CwSValue argument, result;
        CwSStruct& structure =
            argument.Create<CwSStruct> (engine_.structs_->FindStruct ("ccEvent").value_or (CwSTypeDesc ()));
        structure.SetMember ("iType", CwSValue::Integer (event.type));
        structure.SetMember ("iId", CwSValue::Integer (event.id));
        structure.SetMember ("dtTime", CwSValue::DateTime (event.time));
        if (!Call (*engine_.eventHandler_, {&argument, 1}, result) || engine_.endRequested_)
            return false;
    }
    return true;
}

void CwSMachine::Post (const CwSEvent& event)
{
    const std::lock_guard lock (eventsMutex_);
    events_.push_back (event);
    CwSPending.fetch_add (1);
}

void CwSMachine::RequestRefresh (bool isWanted) noexcept
{
    if (refresh_.exchange (isWanted) != isWanted)
        CwSPending.fetch_add (isWanted ? 1 : -1);
}

bool CwSMachine::Evaluate (const CwSExpr& expression, CwSValue* result)
{
    const std::unique_ptr<CwSBody> body = CwSLowerer (*this, nullptr).Expression (expression);
    return Execute (*body, FreePlace (), result);
}

// ---- The running function

// Each frame from the innermost to the outermost of this engine, until the visitor is content.
template <class Visitor>
void CwSMachine::VisitFrames (Visitor visit) const
{
    const Stack& stack = *stack_;
    const Run* run = stack.run;
    const CwSInstruction* const* top = stack.top;
    CwSCell* frame = stack.frame;
    while (run)
    {
        for (; top != run->base; frame -= (*--top)->a)
            if (run->machine == this && visit (Callee (top[-1]), frame))
                return;
        top = run->outerTop;
        frame = run->outerFrame;
        run = run->outer;
    }
}

CwSScope& CwSMachine::Scope ()
{
    CwSScope* scope = nullptr;
    VisitFrames (
        [&] (const CwSScriptFunction& function, CwSCell* frame)
        {
            if (function.body->scope == CwSNowhere)
                return true;
            CwSValue& value = reinterpret_cast<CwSValue&> (frame[function.body->scope]);
            if (value.GetEffectiveType () != CwSType::Hidden)
                value.Create<CwSScope> ();
            scope = &value.Get<CwSScope> ();
            return true;
        });
    if (scope)
        return *scope;
    if (!ownScope_)
        ownScope_ = new CwSScope;
    return *ownScope_;
}

CwSFinishParam CwSMachine::FinishParam () const
{
    std::optional<CwSFinishParam> found;
    VisitFrames (
        [&] (const CwSScriptFunction& function, CwSCell* frame)
        {
            if (function.body->scope == CwSNowhere)
                return false;
            const CwSValue& value = reinterpret_cast<const CwSValue&> (frame[function.body->scope]);
            if (value.GetEffectiveType () == CwSType::Hidden)
                found = value.Get<CwSScope> ().finishParam;
            return found.has_value ();
        });
    if (!found && ownScope_)
        found = ownScope_->finishParam;
    return found.value_or (CwSFinishParam ());
}

std::optional<bool> CwSMachine::ParamIsDefault (std::string_view name) const
{
    bool isInside = false;
    std::optional<bool> result;
    VisitFrames (
        [&] (const CwSScriptFunction& function, const CwSCell* frame)
        {
            isInside = true;
            const auto parameters = function.node->parameters;
            for (std::size_t i = 0; i < parameters.size () && !result; ++i)
                if (CuStrIEqual (StripStructNameSuffix (parameters[i]->name), name))
                    result = function.given != CwSNowhere && !(frame[function.given + i / 64].i >> i % 64 & 1);
            return true;
        });
    if (!isInside)
        CuFail (14758, {"Die Funktion ist im aktuellen Kontext nicht verfügbar.",
                        "The function is not available within the current context."});
    else if (!result)
        CuFail (14758,
                {"Die aktuelle Funktion besitzt keinen Parameter mit dem Namen \"[*]\".",
                 "The current function does not have a parameter called \"[*]\"."},
                name);
    return result;
}

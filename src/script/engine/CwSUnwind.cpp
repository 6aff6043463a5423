// Finds the way on after an error or END: from the tables beside the code, frame by frame.
#include "script/engine/CwSMachine.h"

#include <utility>

namespace
{
// A message that waits in a value of the frame while a clean-up part runs.
struct Waiting : CwSRefVar
{
    static constexpr CwSType type = CwSType::Hidden;

    CwSMessage message;
    bool isCatchable = true;
};

bool contains (const auto& range, std::int32_t place) noexcept
{
    return place >= range.from && place < range.to;
}

template <class Range>
const Range* innermostStatement (const std::vector<Range>& statements, std::int32_t place) noexcept
{
    for (std::size_t i = statements.size (); i-- > 0;)
        if (contains (statements[i], place))
            return &statements[i];
    return nullptr;
}

// Whether BREAKONERROR is off there.
bool passesErrors (const CwSBody& body, const CwSCell* frame) noexcept
{
    return body.breakOnError != CwSNowhere && !frame[body.breakOnError].i;
}
}

// What waits for the end of a clean-up part, or null.
const CwSInstruction* CwSMachine::Handle (const CwSBody& body, std::int32_t place, CwSReason reason, CwSCell* frame)
{
    using Kind = CwSBody::RegionKind;
    const bool isError = reason == CwSReason::Error;
    const CwSBody::Statement* const skipped =
        isError && passesErrors (body, frame) ? innermostStatement (body.statements, place) : nullptr;
    for (const CwSBody::Region& region : body.regions)
    {
        if (!contains (region, place) || (skipped && region.from <= skipped->from && region.to >= skipped->to))
            continue;
        switch (region.kind)
        {
        case Kind::Pass:
        {
            CwSValue* const global = region.handler < 0
                                         ? nullptr
                                         : static_cast<CwSValue*> (const_cast<void*> (body.code[region.handler].p));
            const std::uint64_t number = global ? global->GetInteger () : frame[region.state].i,
                                step = region.kept == CwSNowhere ? 1 : frame[region.kept].i;
            if (global)
                global->PutInteger (static_cast<std::int64_t> (number + step));
            else
                frame[region.state].i = static_cast<std::int64_t> (number + step);
            continue;
        }
        case Kind::Catch:
            if (!isError || !engine_.errorsCatchable_)
                continue;
            break;
        case Kind::CatchAll:
            if (!isError)
                continue;
            engine_.errorsCatchable_ = true;
            break;
        case Kind::InCleanup:
            if (!isError)
            {
                // END in a clean-up part ends the script, but does not hide what has brought us there.
                stack_->hasFailedAtEnd |= PutBack (reinterpret_cast<CwSValue&> (frame[region.kept]));
                continue;
            }
            break;
        case Kind::Release:
            if (reason == CwSReason::End)
                continue;
            [[fallthrough]];
        case Kind::Finally:
            frame[region.state].i = static_cast<std::int64_t> (reason);
            engine_.endRequested_ = false;
            if (std::exchange (stack_->hasFailedAtEnd, false) || isError)
            {
                CwSValue waiting;
                Waiting& kept = waiting.Create<Waiting> ();
                kept.message = CwSMessage::Take ();
                kept.isCatchable = engine_.errorsCatchable_;
                reinterpret_cast<CwSValue&> (frame[region.kept]) = std::move (waiting);
            }
            break;
        }
        return body.code.data () + region.handler;
    }
    if (!skipped)
        return nullptr;
    SetLastError (frame, CwSMessage::Take ());
    return body.code.data () + skipped->to;
}

// Leaves frames until somebody takes the error, runs a clean-up part, or this run of the loop is left too: then null.
const CwSInstruction* CwSMachine::Unwind (Run& run, CwSReason reason)
{
    Stack& stack = *stack_;
    while (true)
    {
        const CwSBody& body = RunningBody ();
        const auto place = static_cast<std::int32_t> (stack.pc - body.code.data ());
        const CwSInstruction* const target = Handle (body, place, reason, stack.frame);

        // The caller still lists the arguments that it has handed over: what is released here says so.
        const auto release = [&] (CwSPlace value)
        {
            reinterpret_cast<CwSValue*> (stack.frame + value)->~CwSValue ();
            stack.frame[value].i = 0;
        };
        for (std::int32_t held = body.held[place]; held >= 0; held = body.holders[held].older)
            release (body.holders[held].place);
        if (target)
            return target;
        if (stack.top == run.base)
        {
            run.hasFailed = reason == CwSReason::Error || (reason == CwSReason::End && stack.hasFailedAtEnd);
            engine_.endRequested_ |= reason != CwSReason::Error;
            return nullptr;
        }
        for (CwSPlace value = body.valuesFrom; value < body.valuesTo; value += 2)
            release (value);
        if (Callee (stack.top[-1]).node->isCallback)
            engine_.inCallback_ = false;
        stack.pc = *--stack.top;
        stack.frame -= stack.pc->a;
    }
}

// The end of a clean-up part: what brought us there goes on.
CwSReason CwSMachine::Resume (CwSReason reason, CwSValue& kept)
{
    const bool isFailure = PutBack (kept);
    if (reason != CwSReason::Error)
    {
        engine_.endRequested_ = true;
        stack_->hasFailedAtEnd |= isFailure;
    }
    return reason;
}

// Gives the thread the message that waits, if there is one.
bool CwSMachine::PutBack (CwSValue& kept)
{
    if (kept.GetEffectiveType () != CwSType::Hidden)
        return false;
    Waiting& waiting = kept.Get<Waiting> ();
    std::move (waiting.message).Put ();
    engine_.errorsCatchable_ = engine_.errorsCatchable_ && waiting.isCatchable;
    kept.SetVoid ();
    return true;
}

// A clean-up part has failed itself. Its message joins the one that waits, and the whole is an error from now on,
// unless the way leads out of the body and errors are to be passed over.
void CwSMachine::KeepFailure (const CwSKnownError* explanation, std::int64_t& state, CwSValue& kept)
{
    if (explanation)
        CuMsgLines::Buffer (0).AddLine ("[*]", explanation->text);
    if (kept.GetEffectiveType () == CwSType::Hidden)
        std::move (kept.Get<Waiting> ().message).Put ();
    else
        kept.Create<Waiting> ();
    Waiting& waiting = kept.Get<Waiting> ();
    waiting.message = CwSMessage::Take ();
    waiting.isCatchable = waiting.isCatchable && engine_.errorsCatchable_;
    if (state == 0 || (state > 0 && !passesErrors (RunningBody (), stack_->frame)))
        state = static_cast<std::int64_t> (CwSReason::Error);
}

void CwSMachine::PassFailure (CwSValue& kept)
{
    if (PutBack (kept))
        SetLastError (stack_->frame, CwSMessage::Take ());
}

void CwSMachine::SetLastError (CwSCell* frame, CwSMessage message)
{
    const CwSBody& body = RunningBody ();
    if (body.lastErrorNumber != CwSNowhere)
        frame[body.lastErrorNumber].i = message.id;
    if (body.lastErrorText != CwSNowhere)
        reinterpret_cast<CwSValue&> (frame[body.lastErrorText]).SetString (message.text);
}

const CwSBody& CwSMachine::RunningBody () const noexcept
{
    return stack_->top == stack_->run->base ? stack_->run->body : *Callee (stack_->top[-1]).body;
}

const CwSScriptFunction& CwSMachine::Callee (const CwSInstruction* call) noexcept
{
    return *static_cast<const CwSScriptFunction*> (call->p);
}

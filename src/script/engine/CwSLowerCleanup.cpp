// Errors and clean-up parts.
//
// A clean-up part (FINALLY, the releases of USING) stands in the code once. Whoever leaves the part before it, notes
// why in a cell and goes there; behind the clean-up part, the way goes on by that note: a place in the code, or the
// error that brought us here.
#include "script/engine/CwSLower.h"
#include "script/engine/CwScriptProfiler.h"

#include <algorithm>

void CwSLowerer::LowerTry (const CwSTry& node)
{
    if (known_ != 0)
        code_.Emit (CwSOp::Try);
    if (node.body.empty ())
        return;

    Label end;
    Cleanup success; // it also runs when the body is left by RETURN or the end of a loop
    const bool hasSuccess = !node.successPart.empty ();
    if (hasSuccess)
    {
        success.state = code_.LastingNumber ();
        code_.EmitK (CwSOp::LoadK, 0, success.state);
        cleanups_.push_back (&success);
    }
    const std::int32_t from = code_.Here ();
    const std::size_t found = machine_.check ? machine_.check->messages.size () : 0;
    Lower (node.body);
    if (machine_.check && node.handler == CwSCatch::CatchAll)
        machine_.check->Suppress (found);
    const std::int32_t to = code_.Here ();
    if (hasSuccess)
        cleanups_.pop_back ();
    code_.Bind (success.start);
    Lower (node.successPart);
    GoOn (success);
    code_.EmitJump (CwSOp::Jump, end);
    code_.Body ().regions.push_back (
        {from, to, code_.Here (),
         node.handler == CwSCatch::CatchAll ? CwSBody::RegionKind::CatchAll : CwSBody::RegionKind::Catch});
    code_.Emit (CwSOp::Catch);
    Lower (node.catchPart);
    code_.Bind (end);
}

void CwSLowerer::LowerUsing (const CwSUsing& node)
{
    Cleanup cleanup;
    cleanup.state = code_.LastingNumber ();
    const CwSPlace count = code_.LastingNumber (), kept = code_.LastingValue ();
    code_.EmitK (CwSOp::LoadK, 0, cleanup.state);
    code_.EmitK (CwSOp::LoadK, 0, count);

    const std::int32_t from = code_.Here ();
    std::size_t declared = 0;
    for (std::size_t i = 0; i < node.items.size (); ++i)
    {
        const Temporaries used (code_);
        if (const CwSVarDecl* const declaration = node.items[i].declaration)
        {
            const At at (code_, *declaration);
            Declare (*declaration);
            ++declared;
            Store (Lower (*declaration->value), *FindLocal (declaration->name));
        }
        else
            Discard (*node.items[i].acquire);
        code_.EmitK (CwSOp::LoadK, static_cast<std::int64_t> (i + 1), count);
    }
    cleanups_.push_back (&cleanup);
    Lower (node.body);
    cleanups_.pop_back ();
    code_.Bind (cleanup.start);
    code_.Body ().regions.push_back (
        {from, code_.Here (), code_.Here (), CwSBody::RegionKind::Release, cleanup.state, kept});

    struct Failure
    {
        std::size_t region;
        Label next;
        std::string_view name;
    };
    std::vector<Failure> failures (node.items.size ());
    for (std::size_t i = node.items.size (); i-- > 0;)
    {
        const CwSUsingItem& item = node.items[i];
        code_.EmitJump (CwSOp::JumpLessK, failures[i].next, count, 0, static_cast<std::int32_t> (i + 1));
        const std::int32_t start = code_.Here ();
        {
            const At at (code_, item.cleanup);
            Discard (item.cleanup.node->As<CwSFuncCall> ());
        }
        failures[i].region = code_.Body ().regions.size ();
        failures[i].name = StripStructNameSuffix (item.declaration ? item.declaration->name : item.acquire->name);
        code_.Body ().regions.push_back (
            {start, code_.Here (), 0, CwSBody::RegionKind::InCleanup, cleanup.state, kept});
        code_.Bind (failures[i].next);
    }
    EndCleanup (cleanup, kept);

    Label end;
    code_.EmitJump (CwSOp::Jump, end);
    for (Failure& failure : failures)
    {
        code_.Body ().regions[failure.region].handler = code_.Here ();
        code_.EmitP (CwSOp::CleanupFailed,
                     &code_.Keep (CwSKnownError {
                         0, CuFormat ({"Bei der automatischen Freigabe von \"[*]\" ist ein Fehler aufgetreten:",
                                       "An error occurred during automatic release of \"[*]\":"},
                                      failure.name)}),
                     cleanup.state, kept);
        code_.EmitJump (CwSOp::Jump, failure.next);
    }
    code_.Bind (end);
    Forget (declared);
}

void CwSLowerer::FinallyPart (Cleanup& cleanup, std::int32_t from)
{
    const CwSPlace kept = code_.LastingValue ();
    cleanups_.pop_back ();
    code_.Bind (cleanup.start);
    code_.Body ().regions.push_back (
        {from, code_.Here (), code_.Here (), CwSBody::RegionKind::Finally, cleanup.state, kept});

    // A RETURN here takes the place of that of the body, but an error or END of the body stays what it was.
    Label end, returned, failed;
    const std::int32_t start = code_.Here ();
    finallyEnd_ = &end;
    finallyReturn_ = &returned;
    Lower (function_->node->finallyPart);
    finallyEnd_ = finallyReturn_ = nullptr;
    code_.EmitJump (CwSOp::Jump, end);
    if (!returned.jumps.empty ())
    {
        code_.Bind (returned);
        code_.EmitJump (CwSOp::JumpLessK, end, cleanup.state);
        const std::int64_t id = static_cast<std::int64_t> (cleanup.exits.size ()) + 1;
        cleanup.exits.push_back ({id, &functionReturn_, 0});
        code_.EmitK (CwSOp::LoadK, id, cleanup.state);
        code_.EmitJump (CwSOp::Jump, end);
    }
    code_.Body ().regions.push_back (
        {start, code_.Here (), code_.Here (), CwSBody::RegionKind::InCleanup, cleanup.state, kept});
    code_.EmitP (CwSOp::CleanupFailed, nullptr, cleanup.state, kept);
    code_.Bind (end);
    EndCleanup (cleanup, kept);
}

void CwSLowerer::EndCleanup (Cleanup& cleanup, CwSPlace kept)
{
    code_.Emit (CwSOp::EndCleanup, cleanup.state, kept);
    GoOn (cleanup);
}

// To where its body was left for.
void CwSLowerer::GoOn (Cleanup& cleanup)
{
    for (const Cleanup::Exit& exit : cleanup.exits)
    {
        Label next;
        code_.EmitJump (CwSOp::JumpNotEqualK, next, cleanup.state, 0, static_cast<std::int32_t> (exit.id));
        Exit (*exit.target, exit.depth);
        code_.Bind (next);
    }
}

// Goes to a place with `depth` clean-up parts around it, through those that lie between.
void CwSLowerer::Exit (Label& target, std::size_t depth)
{
    if (cleanups_.size () <= depth)
        return code_.EmitJump (CwSOp::Jump, target);
    Cleanup& cleanup = *cleanups_.back ();
    auto exit = std::ranges::find (cleanup.exits, &target, &Cleanup::Exit::target);
    if (exit == cleanup.exits.end ())
    {
        cleanup.exits.push_back ({static_cast<std::int64_t> (cleanup.exits.size ()) + 1, &target, depth});
        exit = cleanup.exits.end () - 1;
    }
    code_.EmitK (CwSOp::LoadK, exit->id, cleanup.state);
    code_.EmitJump (CwSOp::Jump, cleanup.start);
}

void CwSLowerer::LowerReturn (const CwSStmnt& statement)
{
    const CwSTypeDesc type = function_->node->result;
    const std::string_view name = StripStructNameSuffix (function_->node->name);
    const bool givesValue = type.Type () != CwSType::Void;
    if (givesValue != (statement.node != nullptr))
    {
        if (givesValue)
            Raise (14651,
                   {"Die Funktion \"[*]\" muss einen Wert zurückgeben", "The function \"[*]\" must return a value"},
                   name);
        else
            Raise (14651,
                   {"Die Funktion \"[*]\" darf keinen Wert zurückgeben (Hinweis: Wenn Sie einen Wert zurückgeben "
                    "müssen, ergänzen Sie den entsprechenden Datentyp in der Funktionsdefinition)",
                    "The function \"[*]\" may not return a value (Note: If you need to return a value add the "
                    "according data type to the function definition)"},
                   name);
        return;
    }

    const bool isNumber = CwSIsNumber (type.Type ());
    const CwSPlace started = StartStep ();
    if (!cleanups_.empty () || finallyReturn_)
    {
        if (givesValue && resultPlace_ == CwSNowhere)
            resultPlace_ = isNumber ? code_.LastingNumber () : code_.LastingValue ();
        if (givesValue)
            Store (Lower (static_cast<const CwSExpr&> (*statement.node)), {{}, type, resultPlace_});
        EndStep (started, CwSProfiled::Return);
        return Exit (finallyReturn_ ? *finallyReturn_ : functionReturn_, 0);
    }

    CwSPlace place = 0;
    if (givesValue)
    {
        // The variables go anyway: a value that fits is taken from where it is.
        const Value value = Lower (static_cast<const CwSExpr&> (*statement.node));
        const bool isReady = IsSame (value.type, type) && !value.literal;
        place = isReady ? value.place : code_.Reserve (isNumber ? 1 : 2);
        if (!isReady)
            Put (value, type, place);
    }
    EndStep (started, CwSProfiled::Return);
    EmitReturn (place);
}

// Gives back what lies there, if the function gives anything. FitValues adds which values go with the frame.
void CwSLowerer::EmitReturn (CwSPlace place)
{
    const CwSType type = function_->node->result.Type ();
    code_.Emit (type == CwSType::Void ? CwSOp::ReturnNothing
                : CwSIsNumber (type)  ? CwSOp::ReturnNumber
                                      : CwSOp::ReturnValue,
                place);
}

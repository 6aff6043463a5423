// What a debugger sees of a running script, and what it makes the script do.
#include "base/CuModuleInfo.h"
#include "base/CuStr.h"
#include "script/catalogue/CwSCatalogue.h"
#include "script/engine/CwSDebugger.h"
#include "script/engine/CwSLower.h"
#include "script/value/CwSArray.h"
#include "script/value/CwSList.h"
#include "script/value/CwSMap.h"
#include "script/value/CwSTable.h"

#include <algorithm>

namespace
{
using Message = CwSDebugger::Message;

constexpr std::string_view pipeName = "Morvane.QtzDebug";
constexpr std::uint32_t patience = 5000; // with a debugger that is busy

struct Variable
{
    // Only a view of the name, so a list of these is used up while the reply is built.
    std::string_view name;
    CwSValue value;
    bool isConst = false, isGlobal = false;
};

// A message has one line for each value, in characters that every peer has.
std::string escape (std::string_view text)
{
    constexpr std::string_view digits = "0123456789abcdef";
    std::string escaped;
    for (const char c : text)
    {
        // Where char is signed, bytes above 127 are negative; without the cast they would index
        // the digits wrongly.
        const auto code = static_cast<unsigned char> (c);
        // The '<' is escaped too, since it opens every escape: a line feed, 10, becomes "<0a>" and
        // '<' itself, 60, becomes "<3c>". A line feed left as it is would begin a new line of the
        // message.
        if (c == '<' || code < 32 || code > 127)
            ((escaped += '<') += {digits[code >> 4], digits[code & 15]}) += '>';
        else
            escaped += c;
    }
    return escaped;
}

// Containers get line feeds as separators, which escape later turns into "<0a>", so that the value
// still fits on one line.
std::optional<std::string> textOf (const CwSValue& value)
{
    switch (value.GetEffectiveType ())
    {
    case CwSType::DynStruct:
    case CwSType::Struct: return value.Get<CwSDynStruct> ().PlainString ("=", "\n");
    case CwSType::Array: return value.Get<CwSArray> ().PlainString ("\n");
    case CwSType::List: return value.Get<CwSList> ().PlainString ("\n");
    case CwSType::Map: return value.Get<CwSMap> ().PlainString ("=", "\n");
    case CwSType::Table: return value.Get<CwSTable> ().PlainString ("\n", "|");
    default: return value.FormatPlain ();
    }
}

// Adds two lines whatever the value is, so the peer can count on both. A value that is not given
// is Unknown, one without a text is NoString, and in both cases the Value line stays empty.
void addValue (Message& message, const CwSValue& value)
{
    const CuMsgSuppress quiet;
    const auto text = value.IsGiven () ? textOf (value) : std::string ();
    message.Add ("ValueSuccess", !value.IsGiven () ? "Unknown" : text ? "Yes" : "NoString");
    message.Add ("Value", escape (text.value_or ("")));
}

// A number lies in its cell without a tag, so the declared type has to say which member to read.
// Everything else is a tagged value that begins at this cell and is read in place.
CwSValue valueOf (const CwSBody::Name& name, const CwSCell* frame)
{
    const CwSCell& cell = frame[name.place];
    switch (name.type.Type ())
    {
    case CwSType::Integer: return CwSValue::Integer (cell.i);
    case CwSType::Float: return CwSValue::Float (cell.f);
    case CwSType::Bool: return CwSValue::Bool (cell.i);
    default: return reinterpret_cast<const CwSValue&> (cell);
    }
}

// In the order of their declaration, without those that every function has.
std::vector<Variable> variablesOf (const CwSBody& body, std::int32_t place, const CwSCell* frame)
{
    // A name is visible from its first place up to, but not including, its last: with from 10 and
    // to 20, the places 10 to 19 see it.
    std::vector<const CwSBody::Name*> names;
    for (const CwSBody::Name& name : body.names)
        if (place >= name.from && place < name.to && !IsReservedName (name.name, ReservedSystemVariables))
            names.push_back (&name);
    std::ranges::reverse (names); // they were noted when their blocks ended
    // The sort must be stable: names that begin at the same place keep the reversed order.
    std::ranges::stable_sort (names, {}, &CwSBody::Name::from);
    std::vector<Variable> variables;
    for (const CwSBody::Name* const name : names)
        variables.push_back ({StripStructNameSuffix (name->name), valueOf (*name, frame)});
    return variables;
}

// The outer statement is left out by its address. Its own range would otherwise count as a nested
// one, and IsPassing would stop in the functions that it calls.
std::vector<CwSDebugger::Range> rangesInside (const CwSBody& body, const CwSBody::Statement& outer)
{
    std::vector<CwSDebugger::Range> ranges;
    for (const CwSBody::Statement& one : body.statements)
        if (&one != &outer && one.from >= outer.from && one.to <= outer.to)
            ranges.push_back ({body.code.data () + one.from, body.code.data () + one.to});
    return ranges;
}

// Only these kinds get an entry in `over` when they are stepped over. After any other statement
// the next one stops, unless an older entry covers it.
bool isStep (CwSStmntKind kind)
{
    using enum CwSStmntKind;
    return kind == If || kind == Select || kind == Loop || kind == For || kind == Assign || kind == Call;
}
}

// Whether a debugger watches the scripts of this host. The first program of a host looks for one.
bool CwSMachine::FindDebugger (std::string_view file)
{
    CwScriptAdd& host = engine_.Host ();
    // The optional is filled with a null pointer before the pipe is tried. So a failed search is
    // remembered too, and later programs of this host do not wait for the pipe again.
    if (!host.debugger)
    {
        host.debugger.emplace ();
        if (auto stream = platform::openPipe (pipeName, patience))
        {
            *host.debugger = std::make_shared<CwSDebugger> (std::move (*stream));
            (*host.debugger)
                ->Send (Message ()
                            .Add ("Action", "Login")
                            .Add ("Program", CuProgramVersion.name)
                            .Add ("Version", CuProgramVersion.VersionText ())
                            .Add ("QtzCabinet", host.GetCabinetPath ())
                            .Add ("File", file));
        }
    }
    // The link may have closed since it was found, so the pointer alone does not answer the
    // question.
    return *host.debugger && (*host.debugger)->IsOpen ();
}

// Before each statement. False when the debugger has ended the script.
bool CwSMachine::Debug ()
{
    // Needs a debugger that FindDebugger has found: neither the optional nor the pointer is
    // checked here.
    CwSDebugger& debugger = **engine_.Host ().debugger;
    // While Watch computes a value, the debugger is waiting for that reply, and a question about a
    // statement must not come between.
    if (!debugger.IsOpen () || debugger.isAsking)
        return true;
    const auto place = [&] (std::string_view action)
    {
        return Message ()
            .Add ("Action", action)
            .Add ("File", CurrentFile ())
            .Add ("Line", CuFormat ("[*]", Here ()->line));
    };
    if (IsPassing (debugger))
    {
        // Even a script that is passing asks at each statement whether to break there. The answer
        // has to begin with a Break line; without one the link is closed, and with anything but
        // Yes the script goes on.
        auto answer = debugger.Send (place ("CurrentLine")) ? debugger.Receive () : std::nullopt;
        const auto isBreak = answer ? answer->Take ("Break") : std::nullopt;
        if (!isBreak)
            debugger.Close ();
        if (!isBreak || !CuStrIEqual (*isBreak, "Yes"))
            return true;
        // A break ends all steps that were under way; their entries would otherwise let later
        // statements pass.
        debugger.over.clear ();
    }
    // Set before Obey, which changes it for Run and StepOut but leaves it alone for StepIn.
    debugger.going = CwSDebugger::Going::Step;
    return !debugger.Send (place ("Debug")) || Obey (debugger);
}

// Whether the statement belongs to a step that the debugger has not stopped yet.
bool CwSMachine::IsPassing (CwSDebugger& debugger) const
{
    using Going = CwSDebugger::Going;
    const Stack& stack = *stack_;
    // The number of calls under way. The entry calls[n] is the call instruction that was reached
    // at depth n, so top[-1] is the one that started the running function.
    const auto depth = static_cast<std::size_t> (stack.top - stack.calls.data ());
    if (debugger.going == Going::Run)
        return true;
    // With outDepth 3, a statement at depth 4 passes and one at depth 2 stops. At depth 3 it
    // passes only while the same call is still running.
    if (debugger.going == Going::Out)
    {
        // A function that begins has been called anew.
        const CwSBody& body = RunningBody ();
        const bool isBegin = stack.pc == body.code.data () + body.statements.front ().from;
        return depth > debugger.outDepth ||
               (depth == debugger.outDepth && !isBegin && stack.top[-1] == debugger.outCall);
    }
    // The newest entry decides first, and those that no longer apply are dropped. After a step
    // over a call at depth 2, the callee runs at depth 3 with calls[2] inside `all`, and passes.
    // The next statement at depth 2 drops the entry and stops.
    for (; !debugger.over.empty (); debugger.over.pop_back ())
    {
        const CwSDebugger::Over& over = debugger.over.back ();
        // Where the function of the stepped statement stands now: at pc if it is running itself,
        // at its call if something deeper runs. If it has been left there is no such place, and
        // the entry goes.
        const CwSInstruction* const at = over.depth == depth  ? stack.pc
                                         : over.depth < depth ? stack.calls[over.depth]
                                                              : nullptr;
        // Nested statements are tested first because `all` covers them as well. The entry is kept,
        // for what the outer statement still has to do.
        const bool isInside = std::ranges::any_of (over.inner, [&] (const auto& range) { return range.Holds (at); });
        if (isInside)
            return false;
        if (over.depth < depth && over.all.Holds (at))
            return true;
    }
    return false;
}

// Answers the debugger until it lets the script go on.
bool CwSMachine::Obey (CwSDebugger& debugger)
{
    using Going = CwSDebugger::Going;
    while (auto command = debugger.Receive ())
    {
        // Take reads the lines in order, so Action must come first. Without it the empty string
        // matches no command and the link is closed below.
        const std::string action = command->Take ("Action").value_or ("");
        const auto is = [&] (std::string_view name) { return CuStrIEqual (action, name); };
        Message reply;
        if (is ("StepIn"))
            return true;
        if (is ("Run") || is ("StepOut") || is ("StepOver"))
        {
            const Stack& stack = *stack_;
            const auto depth = static_cast<std::size_t> (stack.top - stack.calls.data ());
            const CwSBody& body = RunningBody ();
            // Debug runs where a statement begins, so the offset of pc is the `from` of that
            // statement.
            const auto statement =
                std::ranges::find (body.statements, stack.pc - body.code.data (), &CwSBody::Statement::from);
            // StepOver goes on as Step: what holds back the stops is the entry in `over`, not this
            // state.
            debugger.going = is ("Run") ? Going::Run : is ("StepOut") ? Going::Out : Going::Step;
            debugger.outDepth = depth;
            debugger.outCall = stack.top[-1];
            if (!is ("StepOver"))
                debugger.over.clear ();
            else if (isStep (statement->node->type))
                debugger.over.push_back (
                    {depth, {stack.pc, body.code.data () + statement->to}, rangesInside (body, *statement)});
            return true;
        }
        if (is ("End"))
        {
            // The false goes back through Debug as its own answer.
            engine_.endRequested_ = true;
            return false;
        }
        if (is ("GetFiles"))
            for (const CwSLoadedFile& file : engine_.program_->files)
                reply.Add ("File", file.path);
        else if (is ("GetAllValues"))
            ListVariables (reply);
        else if (is ("GetStack"))
            ListCalls (reply);
        else if (const auto name = is ("GetValue") ? command->Take ("Name") : std::nullopt)
        {
            debugger.isAsking = true;
            const auto value = Watch (*name);
            debugger.isAsking = false;
            if (value)
                addValue (reply, *value);
            else
                reply.Add ("ValueSuccess", "Invalid").Add ("Value", "");
        }
        else
            break;
        // An unknown action, or GetValue without a Name line, does not get here but ends the link,
        // as a failed reply does.
        if (!debugger.Send (reply))
            break;
    }
    // Reached when a command could not be read, understood or answered. The result is still true,
    // since losing the debugger must not end the script.
    debugger.Close ();
    return true;
}

// A variable or a part of one, as the running statement would see it.
std::optional<CwSValue> CwSMachine::Watch (std::string_view text)
{
    const CuMsgSuppress quiet;
    const CwSExpr* const expression = engine_.ParseExpr (text);
    // The text as a whole must be an access to a variable; a bare call or calculation is answered
    // with Invalid.
    if (!expression || expression->kind != CwSNodeKind::VarAccess)
        return std::nullopt;
    // Running the watched code may change both flags, and the interrupted script needs its own
    // back.
    const bool areCatchable = engine_.errorsCatchable_, isInCallback = engine_.inCallback_;
    const CwSBody& around = RunningBody ();
    // Lowered as if it stood at the running statement, so that it finds the names visible there,
    // and then run on the frame of that function.
    const auto body = CwSLowerer (*this, nullptr)
                          .Watch (*expression, around, static_cast<std::int32_t> (stack_->pc - around.code.data ()));
    CwSValue value;
    const bool isKnown = Execute (*body, stack_->frame, &value);
    engine_.errorsCatchable_ = areCatchable;
    engine_.inCallback_ = isInCallback;
    return isKnown ? std::optional (value) : std::nullopt;
}

// Locals come first, then globals, with five lines for each: Name, ValueSuccess, Value, Const and
// Global.
void CwSMachine::ListVariables (Message& reply) const
{
    const CwSBody& body = RunningBody ();
    std::vector<Variable> variables =
        variablesOf (body, static_cast<std::int32_t> (stack_->pc - body.code.data ()), stack_->frame);
    for (const CwSGlobal& global : globals_)
        variables.push_back ({StripStructNameSuffix (global.name), global.value, global.isConst, true});
    for (const Variable& variable : variables)
    {
        reply.Add ("Name", variable.name);
        addValue (reply, variable.value);
        reply.Add ("Const", variable.isConst ? "Yes" : "No").Add ("Global", variable.isGlobal ? "Yes" : "No");
    }
}

// From the outermost call to the running function.
void CwSMachine::ListCalls (Message& reply) const
{
    struct Call
    {
        const CwSScriptFunction* function;
        const CwSInstruction* pc;
        const CwSCell* frame;
    };
    std::vector<Call> calls;
    const Stack& stack = *stack_;
    const CwSInstruction* const* top = stack.top;
    const CwSInstruction* pc = stack.pc;
    const CwSCell* frame = stack.frame;
    // Goes from the innermost run outwards. Where the calls of one run end, the walk continues
    // with the top, pc and frame that it saved from the outer one.
    for (const Run* run = stack.run; run; run = run->outer)
    {
        // The frame steps back after pc has become the call instruction, whose `a` is the distance
        // that the call moved it: with 12 there, a callee's frame at cell 40 leads to its caller's
        // at 28.
        for (; top != run->base; frame -= pc->a)
        {
            // Calls of other machines are walked through, to keep pc and frame right, but not
            // reported.
            if (run->machine == this)
                calls.push_back ({&Callee (top[-1]), pc, frame});
            pc = *--top;
        }
        top = run->outerTop;
        pc = run->outerPc;
        frame = run->outerFrame;
    }
    for (auto call = calls.rbegin (); call != calls.rend (); ++call)
    {
        const CwSBody& body = *call->function->body;
        const auto variables =
            variablesOf (body, static_cast<std::int32_t> (call->pc - body.code.data ()), call->frame);
        // Count must precede the variables, since each of them begins with Name just as the next
        // call does. Line belongs to the function's node, not to the statement it has reached.
        reply.Add ("Name", StripStructNameSuffix (call->function->node->name))
            .Add ("File", call->function->file->path)
            .Add ("Line", CuFormat ("[*]", call->function->node->line))
            .Add ("Count", CuFormat ("[*]", variables.size ()));
        for (const Variable& variable : variables)
        {
            reply.Add ("Name", variable.name);
            addValue (reply, variable.value);
        }
    }
}

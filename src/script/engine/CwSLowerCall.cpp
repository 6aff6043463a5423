// Calls. Built-ins come before functions of the script; a method is chosen by the type of its receiver. Arguments of a
// script's function are computed straight into its frame; those of a built-in stay where they are, and the instruction
// lists their places.
#include "script/catalogue/CwSCatalogue.h"
#include "script/catalogue/CwSSignature.h"
#include "script/engine/CwSCalculation.h"
#include "script/engine/CwSLower.h"
#include "script/engine/CwScriptProfiler.h"

#include <algorithm>
#include <numeric>

namespace
{
// Lowers calls of functions and methods and tells the type of their results beforehand. LowerCall
// sorts out the kind of call, and TypeOfCall has to search in the same order, or code would count
// on the wrong type. A built-in first tries Calculate and CallDirectly, which emit special
// instructions; otherwise LowerArguments, AddOperands and EmitCall build the full call. For a
// script's function, MatchArguments assigns the parameters, CallFunction fills the frame, and
// CheckGiven and EmitGiven deal with what was left out. When an error is raised, helpers return
// false or an empty optional and the caller stops lowering that call.
std::string badParameter (std::size_t position, std::string_view function)
{
    return CuFormat (CwSBadParameter, position + 1, function);
}

bool fits (const std::optional<CwSTypeDesc>& type, CwSTypeDesc parameter)
{
    // An unknown type fits nothing, so its value gets converted when the script runs.
    if (!type || type->Type () != parameter.Type ())
        return false;
    // Containers need more than the same kind: a LIST of STRING does not fit a parameter that
    // wants a LIST of INTEGER. A generic parameter and TREE take any of their kind.
    return !IsContainerTypeCode (parameter.Type ()) || parameter.IsGenericContainer () ||
           parameter.Type () == CwSType::Tree || type->IsIdentical (parameter);
}

// Without a record the method is chosen when the script runs: it may take anything.
const CwSSignature& signatureOf (const CwSFuncDef* record)
{
    // Static because a reference to it is returned. It has no parameters and is open, so
    // LowerArguments accepts any number of arguments.
    static const CwSSignature open {{}, {}, {}, true};
    return record ? CwSSignature::Of (*record) : open;
}

// What does the same as the call for most texts and lists; Nop where there is nothing.
CwSOp shortFormOf (const CwSBuiltinCall& call)
{
    using Kind = CwSOperand::Kind;
    const std::string_view name = call.record->name;
    const CwSOperands& operands = call.operands;
    // Chosen by the name alone. EmitCall puts the full call behind each short form, so what the
    // short form does not handle still has its call.
    if (name == "Remove") // li.Remove (i): how scripts work off a list
        return CwSOp::ListRemove;
    if (name != "Left" && name != "Mid")
        return CwSOp::Nop;
    // Mid (s, i, 1): how scripts go through a text.
    if (name == "Mid" && operands.size () == 3 && (operands[0].kind == Kind::Value || operands[0].literal) &&
        operands[1].kind == Kind::Integer && operands[2].literal && operands[2].literal->GetInteger () == 1)
        return CwSOp::Letter;
    // Left (s, n), Mid (s, i) and Mid (s, i, n): how scripts take texts apart.
    const auto isPosition = [&] (std::size_t i) {
        // A position must be a known INTEGER, either computed or constant. Anything else is left
        // to the full call.
        return operands[i].kind == Kind::Integer ||
               (operands[i].literal && operands[i].literal->Is (CwSType::Integer));
    };
    // The comparison relies on the order of the enumerators in Kind. AddOperands makes an operand
    // for each parameter, also for one left out, so Mid (s, i) arrives with three operands of
    // which the last is None.
    return operands[0].kind >= Kind::Value && isPosition (1) &&
                   (operands.size () == 2 || operands[2].kind == Kind::None || isPosition (2))
               ? CwSOp::Piece
               : CwSOp::Nop;
}
}

// The method for a receiver: one for exactly its type, else one for any of its kind.
const CwSFuncDef* CwSFindMethod (std::string_view name, CwSTypeDesc receiver)
{
    const CwSFuncDef* generic = nullptr;
    for (const CwSFuncDef* record = FindBuiltinMethod (name); record; record = FindBuiltinMethod (name, record))
    {
        const CwSTypeDesc own = CwSSignature::Of (*record).receiver;
        // A generic method would fit as well, but it must not win while one for exactly this type
        // may still follow among the records.
        if (fits (receiver, own) && !own.IsGenericContainer ())
            return record;
        // Keeps the first generic match and goes on searching. For a LIST of STRING, a method for
        // any LIST is remembered, and a later one for LIST of STRING still takes precedence.
        if (!generic && own.Compare (receiver) != CwSTypeDesc::Match::Different)
            generic = record;
    }
    return generic;
}

const CwSFuncDef* CwSLowerer::FindRecord (std::string_view name) const
{
    const CwSFuncDef* const record = FindBuiltinFunction (name);
    // Null means neither the engine nor an extension has the name. Library functions are
    // deliberately not searched here, because functions of the script come before them.
    return record ? record : machine_.Engine ().Host ().extensions.FindFunction (name);
}

CwSLowerer::Type CwSLowerer::TypeOfCall (const CwSFuncCall& call)
{
    // The other file is not known yet, so nothing can be said about its result.
    if (call.inFile)
        return std::nullopt;
    const CwSFuncDef* record = nullptr;
    if (call.receiver)
    {
        const Type receiver = TypeOfAccess (*call.receiver);
        // With an unknown receiver there is no record and hence no type; LowerCall leaves that
        // choice to the running script.
        record = receiver ? CwSFindMethod (call.name, *receiver) : nullptr;
    }
    else
        record = FindRecord (call.name);
    // The script's own function is looked up only when no built-in took the name and the call is
    // no method.
    const CwSScriptFunction* const function = record || call.receiver ? nullptr : machine_.FindFunction (call.name);
    if (function)
        return function->node->result;
    // Last in the order, as in LowerCall: a library function counts only if neither a built-in nor
    // the script has the name.
    if (!record && !call.receiver)
        record = machine_.Engine ().Host ().extensions.FindLibraryFunction (call.name);
    return record ? ResultOf (*record) : std::nullopt;
}

// What code can count on. ANY says nothing, and neither does a container whose elements the table leaves open, nor a
// TABLE of a library that tells the number of columns only with each result.
CwSLowerer::Type CwSLowerer::ResultOf (const CwSFuncDef& record)
{
    const CwSTypeDesc type = CwSSignature::Of (record).result;
    const bool isOpen = type.Type () == CwSType::Any || type.IsGenericContainer () ||
                        (type.Type () == CwSType::Table && type.Detail ().sizes[0] == 0);
    // An empty type makes callers treat the result as a tagged value instead of relying on a form
    // it may not have.
    return isOpen ? std::nullopt : Type (type);
}

// The wanted place is an offer, passed on to built-ins only. The result of a script's function
// stays at the start of its frame, and that of another file in the first of its values.
CwSLowerer::Value CwSLowerer::LowerCall (const CwSFuncCall& call, CwSPlace wanted)
{
    if (call.inFile)
        return CallInFile (call);
    if (call.receiver)
    {
        if (IsConstant (call.receiver->elements[0].name))
            return Raise (14644,
                          {"Für einen konstanten Wert kann keine Methode aufgerufen werden; bitte weisen Sie den "
                           "konstanten Wert einer Variablen zu, und rufen Sie die Methode für diese Variable auf",
                           "Cannot call a method of a constant value; please assign the constant value to a "
                           "variable and call the method for this variable"});
        const Type receiver = TypeOfAccess (*call.receiver);
        // A null record stands for a method that is chosen at run time by the value found there.
        if (!receiver)
            return CallBuiltin (call, nullptr, wanted);
        if (const CwSFuncDef* const record = CwSFindMethod (call.name, *receiver))
            return CallBuiltin (call, record, wanted);
        // The type is known here and has no such method, so the error is certain before the script
        // runs.
        return Raise (14644, CwSUndefinedMethod, call.name, receiver->GetName ());
    }
    if (const CwSFuncDef* const record = FindRecord (call.name))
    {
        // Names are compared without regard to case, and only calls inside a function leave this
        // mark.
        if (function_ && (CuStrIEqual (call.name, "CdPush") || CuStrIEqual (call.name, "SetFinishParam")))
            named_ |= Scope;
        return CallBuiltin (call, record, wanted);
    }

    // Stands behind the search for built-ins, which therefore remain callable in a callback, and
    // before the other searches, so the ban also comes first for a name that does not exist.
    ForbidInCallback (14644, {"Andere Funktionen desselben Skripts oder einer DLL können innerhalb von "
                              "Callback-Funktionen nicht aufgerufen werden.",
                              "Other functions of the same script or a DLL cannot be called in callback functions."});
    // A function of the script hides a library function of the same name.
    if (const CwSScriptFunction* const function = machine_.FindFunction (call.name))
        return CallFunction (call, *function);
    if (const CwSFuncDef* const record = machine_.Engine ().Host ().extensions.FindLibraryFunction (call.name))
        return CallBuiltin (call, record, wanted);
    return RaiseText (14644, CuFormat (CwSUndefinedFunction, StripStructNameSuffix (call.name)) +
                                 machine_.MissingLibraries ());
}

// A call that gives nothing is no argument. False when the error is raised.
bool CwSLowerer::CheckArgument (const CwSFuncCall& call, std::size_t argument)
{
    // The argument must be there: callers skip those left out between commas before they ask.
    const CwSExpr& expression = *call.arguments[argument].expr;
    if (expression.kind != CwSNodeKind::FuncCall || !IsSame (TypeOf (expression), CwSType::Void))
        return true;
    const At at (code_, expression);
    // The call is still lowered, so its effects take place before the error is raised.
    Discard (expression);
    RaiseText (14647,
               CuFormat ({"Eine Funktion ohne Rückgabewert kann nicht als Parameter eines anderen Funktionsaufrufs "
                          "verwendet werden.",
                          "A function without return value may not be used as parameter within another function "
                          "call."}),
               badParameter (argument, StripStructNameSuffix (call.name)));
    return false;
}

// Whether the argument is ccNoArg, which leaves an optional parameter out as if nothing stood there.
bool CwSLowerer::IsNoArgument (const CwSExpr& argument)
{
    // Tells the constant from a call by its kind, since both have the type VOID. A call that gives
    // nothing is an error, which CheckArgument reports.
    return argument.kind != CwSNodeKind::FuncCall && IsSame (TypeOf (argument), CwSType::Void);
}

// "c ? ccNoArg : x" leaves the parameter out at times only.
const CwSCondExpr* CwSLowerer::FindChoice (const CwSExpr& argument)
{
    // Looks through brackets, but not through a negation, which makes a value of its own.
    if (argument.kind == CwSNodeKind::Prim && !argument.As<CwSPrim> ().isNot)
        return FindChoice (*argument.As<CwSPrim> ().operand);
    if (argument.kind != CwSNodeKind::CondExpr)
        return nullptr;
    const CwSCondExpr& choice = argument.As<CwSCondExpr> ();
    const auto leavesOut = [this] (const CwSExpr& part) { return IsNoArgument (part) || FindChoice (part); };
    // Gives the outermost choice, also when only a nested one leaves the parameter out, as in c ?
    // (d ? ccNoArg : 1) : 2. A choice between two real values, c ? 1 : 2, gives null and is
    // lowered like any expression.
    return leavesOut (*choice.thenPart) || leavesOut (*choice.elsePart) ? &choice : nullptr;
}

// Takes each value that can be chosen, and null where the parameter is left out.
void CwSLowerer::LowerChoice (const CwSExpr& argument, const std::function<void (const CwSExpr*)>& take)
{
    // Each level gives back its temporaries, so what one branch used does not pile up under the
    // other.
    const Temporaries used (code_);
    if (const CwSCondExpr* const choice = FindChoice (argument))
    {
        Label otherwise, end;
        // For c ? ccNoArg : x this emits a jump to otherwise if c is false, then what take makes
        // of null, a jump to end, and at otherwise what take makes of x. So take is called for
        // each branch while lowering, but only one branch runs. It must leave its result in the
        // same place each time.
        JumpOn (*choice->condition, false, otherwise);
        LowerChoice (*choice->thenPart, take);
        code_.EmitJump (CwSOp::Jump, end);
        code_.Bind (otherwise);
        LowerChoice (*choice->elsePart, take);
        code_.Bind (end);
    }
    else
        take (IsNoArgument (argument) ? nullptr : &argument);
}

CwSLowerer::Value CwSLowerer::LowerOptional (const CwSExpr& argument, const CwSParam& parameter,
                                             std::string_view explanation)
{
    const CwSTypeDesc type = parameter.type;
    // Reserved once, before the branches, so that whichever runs leaves its tagged value in the
    // same two slots.
    const CwSPlace place = code_.ReserveValue ();
    LowerChoice (argument,
                 [&] (const CwSExpr* chosen)
                 {
                     // Raised inside the branch, so a mandatory parameter fails only when the
                     // script really chooses to leave it out.
                     if (!chosen && parameter.isMandatory)
                         RaiseText (14647, CuFormat (CwSNeededParameter), std::string (explanation));
                     else if (!chosen)
                         code_.PutTagged (code_.Literal ({}), place);
                     else if (const Value value = Lower (*chosen); fits (value.type, type))
                         code_.PutTagged (value, place);
                     else if (CwSIsNumber (type.Type ()))
                         code_.PutTagged (Converted (value, type, explanation), place);
                     else
                         Put (value, type, place, explanation);
                 });
    // Which branch ran is unknown, so the value carries its type with it. LowerArgument marks it
    // as Ready, which keeps AddOperands from converting it again.
    return code_.Temporary (std::nullopt, place);
}

// Gives each argument the number of its parameter. Positions behind a name count on.
template <class NameOf>
std::optional<std::vector<std::size_t>> CwSLowerer::MatchArguments (const CwSFuncCall& call, std::size_t parameters,
                                                                    NameOf nameOf)
{
    // Indexed by argument, with the parameter's number as content. An empty result means the error
    // has been raised already.
    std::vector<std::size_t> places (call.arguments.size ());
    // As long as the longer of the two lists, because surplus arguments are marked as well. With
    // two parameters and three arguments the third gets place 2, and the caller reports the
    // surplus.
    std::vector<bool> taken (std::max (parameters, call.arguments.size ()));
    std::unordered_map<std::string_view, std::size_t, CuNameHash, CuNameEqual> named;
    bool isAnyNamed = false;
    for (std::size_t i = 0; i < call.arguments.size (); ++i)
    {
        const std::string_view name = call.arguments[i].name;
        std::size_t place = i;
        isAnyNamed = isAnyNamed || !name.empty ();
        // An argument without a name behind a named one is only reported to a check; otherwise it
        // keeps its position in the call.
        if (CwSCheck* const check = isAnyNamed && name.empty () ? Check () : nullptr)
            check->Unnamed (i + 1);
        if (!name.empty ())
        {
            // Most calls name their parameters in the order in which they are declared.
            if (place >= parameters || !CuStrIEqual (nameOf (place), name))
            {
                // Filled at the first name that is out of order, and then reused for the rest of
                // the call. For a name that occurs twice, emplace keeps the first position.
                if (named.empty ())
                    for (std::size_t k = 0; k < parameters; ++k)
                        named.emplace (nameOf (k), k);
                const auto found = named.find (name);
                place = found == named.end () ? parameters : found->second;
            }
            // The number of parameters serves as "not found". A named argument cannot keep such a
            // place, since a position at or beyond the end also goes through the search.
            if (place == parameters)
            {
                Raise (14647, CwSNoSuchParameter, StripStructNameSuffix (call.name), name);
                return std::nullopt;
            }
        }
        // With parameters a and b, f (b := 1, 5) puts the first argument at place 1. The second
        // keeps its position, also 1, and the message speaks of parameter 2.
        if (taken[place])
        {
            Raise (14647, CwSTakenParameter, place + 1);
            return std::nullopt;
        }
        // An argument left out between commas does not occupy its parameter, so a later name can
        // still give it.
        taken[place] = call.arguments[i].expr;
        places[i] = place;
    }
    return places;
}

// ---- Functions of the script

// Whether the call gives all that the function needs, and no more.
bool CwSLowerer::CheckGiven (const CwSFuncCall& call, const CwSFunc& callee, const Bits& given, bool isTooMany)
{
    const std::string_view name = StripStructNameSuffix (call.name);
    const std::size_t count = callee.parameters.size ();
    std::size_t missing = 0;
    // Finds the first parameter that is neither given nor has a default. Each word of given holds
    // 64 bits: parameter 70 is bit 6 of word 1.
    while (missing < count && (given[missing / 64] >> missing % 64 & 1 || callee.parameters[missing]->value))
        ++missing;
    // Decides between two messages. For three parameters without defaults, f (1, 2) misses number
    // 2, which is past its two arguments, so the count is wrong. In f (1, , 3) number 1 is missing
    // between the others and is named in the message.
    const bool isShort = !call.hasNamedArguments && missing >= call.arguments.size ();
    const bool isWrongCount = isTooMany || call.arguments.size () > count || (missing < count && isShort);
    if (!isWrongCount && missing == count)
        return true;
    if (!isWrongCount)
        RaiseText (14648, CuFormat (CwSNeededParameter), badParameter (missing, name));
    else if (count == 1)
        Raise (14648, CwSOneParameter, name);
    else
        Raise (14648, CwSManyParameters, name, count);
    return false;
}

// Tells the function which of its parameters the call gives.
void CwSLowerer::EmitGiven (CwSPlace place, Bits given, const ChosenBits& chosen)
{
    // Bits that depend on a choice are cleared in the constant, because only the running script
    // knows them.
    for (const auto& [parameter, bit] : chosen)
        given[parameter / 64] &= ~(std::uint64_t (1) << parameter % 64);
    for (std::size_t i = 0; i < given.size (); ++i)
        code_.EmitK (CwSOp::LoadK, static_cast<std::int64_t> (given[i]), place + i);
    for (const auto& [parameter, bit] : chosen)
    {
        const CwSPlace bits = place + parameter / 64;
        // Adding works like setting the bit, as it was cleared before. With parameter 0 given and
        // parameter 2 chosen, 1 is loaded, and then 4 or 0 is added.
        code_.Emit (CwSOp::AddI, bits, bits, bit);
    }
}

// An argument that leaves its parameter out at times only. Gives the place that tells, with the parameter's bit or 0.
CwSPlace CwSLowerer::PutChoice (const CwSExpr& argument, const CwSScriptFunction& function, std::size_t number,
                                CwSPlace frame, const std::string& explanation)
{
    const CwSVarDecl& parameter = *function.node->parameters[number];
    const bool isNumber = CwSIsNumber (parameter.type.Type ());
    // The bit gets a place outside the callee's frame and is read by EmitGiven once all arguments
    // are done.
    const CwSPlace target = frame + function.parameters[number], bit = code_.ReserveNumber ();
    // Both branches must settle the parameter and its bit. If it is left out, a parameter that is
    // no number gets an empty value; a number is left as it is, and the bit 0 tells that nothing
    // was given.
    LowerChoice (argument,
                 [&] (const CwSExpr* chosen)
                 {
                     if (chosen)
                         Put (Lower (*chosen), parameter.type, target, explanation);
                     else if (!parameter.value)
                         RaiseText (14648, CuFormat (CwSNeededParameter), explanation);
                     else if (!isNumber)
                         code_.EmitP (CwSOp::CopyK, code_.Literal ({}).literal, target);
                     code_.EmitK (CwSOp::LoadK, chosen ? std::int64_t (1) << number % 64 : 0, bit);
                 });
    // Held once, behind the point where the branches meet, since the value stands there whichever
    // of them ran.
    if (!isNumber)
        code_.Hold (target);
    return bit;
}

CwSLowerer::Value CwSLowerer::CallFunction (const CwSFuncCall& call, const CwSScriptFunction& function)
{
    const CwSFunc& callee = *function.node;
    const std::string_view name = StripStructNameSuffix (call.name);
    const std::size_t count = callee.parameters.size ();
    // Matching comes before anything is reserved or emitted for the call, so a wrong name or a
    // parameter given twice ends it here.
    const auto places = MatchArguments (
        call, count, [&] (std::size_t i) { return StripStructNameSuffix (callee.parameters[i]->name); });
    if (!places)
        return code_.Nothing ();

    const CwSPlace note = breakOnFinish_ != CwSNowhere ? code_.ReserveNumber () : CwSNowhere; // outlives the call
    const CwSPlace started = StartStep ();
    Temporaries used (code_);
    // At least two slots even without parameters, because the result is left at the start of the
    // frame and a tagged value needs two.
    const CwSPlace frame = code_.Reserve (std::max<CwSPlace> (function.parametersEnd, 2));
    CwSPlace mark = code_.Top ();
    // Rounds up to whole words: 64 parameters need one, 65 need two.
    Bits given ((count + 63) / 64);
    // Puts a computed value into its parameter and notes it as given. The position is set to the
    // call, so a failing conversion is reported there and not at the argument. Only slots that are
    // no bare numbers are held.
    const auto take = [&] (std::size_t parameter, const Value& value)
    {
        const At at (code_, call);
        const CwSPlace target = frame + function.parameters[parameter];
        const CwSTypeDesc type = callee.parameters[parameter]->type;
        Put (value, type, target, badParameter (parameter, name));
        if (!CwSIsNumber (type.Type ()))
            code_.Hold (target);
        given[parameter / 64] |= std::uint64_t (1) << parameter % 64;
    };
    // Arguments of another type than their parameter wait here, because converting them can fail
    // and that must not happen before the later arguments have run.
    std::vector<std::pair<std::size_t, Value>> converted;
    ChosenBits chosenBits;
    bool isTooMany = false;
    CwSPlace filled = frame;
    for (std::size_t i = 0; i < call.arguments.size (); ++i)
    {
        const CwSExpr* const argument = call.arguments[i].expr;
        if (!argument)
            continue;
        const std::size_t place = (*places)[i];
        const At at (code_, *argument);
        if (!CheckArgument (call, i))
            return code_.Nothing ();
        if (place >= count)
        {
            // A surplus argument is still computed for its effects; CheckGiven raises the error
            // afterwards.
            Discard (*argument);
            isTooMany = true;
            continue;
        }
        // Its bit stays 0, exactly as if nothing stood there, so the default or the error for a
        // missing parameter applies.
        if (IsNoArgument (*argument))
            continue;
        if (FindChoice (*argument))
        {
            chosenBits.push_back ({place, PutChoice (*argument, function, place, frame, badParameter (place, name))});
            // Counts as given for CheckGiven, since PutChoice has dealt with a missing default
            // itself. EmitGiven later replaces the bit with the one found at run time.
            given[place / 64] |= std::uint64_t (1) << place % 64;
            // The place of the bit lies above the frame and must survive the remaining arguments,
            // so the mark moves past it.
            mark = code_.Top ();
            continue;
        }
        const CwSTypeDesc type = callee.parameters[place]->type;
        if (!IsSame (TypeOf (*argument), type))
        {
            converted.push_back ({place, Lower (*argument)});
            // The value waits above the frame until the loop is over, so later temporaries have to
            // start behind it.
            mark = code_.Top ();
            continue;
        }
        // A call leaves its result where its frame has begun: at the argument's own place, if nothing is behind that
        // yet.
        const CwSPlace own = frame + function.parameters[place];
        if (own >= filled && converted.empty () && chosenBits.empty ())
            code_.GoOnAt (own);
        filled = std::max<CwSPlace> (filled, own + 1);
        // Only a number is offered its slot directly; other values are brought there by take.
        take (place, Lower (*argument, CwSIsNumber (type.Type ()) ? own : CwSNowhere));
        code_.GoOnAt (mark);
    }
    // What can fail here comes after all arguments have been computed.
    for (const auto& [place, value] : converted)
        take (place, value);

    // Comes after all arguments and conversions, so errors from these are met before one about
    // missing or surplus parameters.
    if (!CheckGiven (call, callee, given, isTooMany))
        return code_.Nothing ();
    if (function.given != CwSNowhere)
        EmitGiven (frame + function.given, given, chosenBits);
    // A slot that is no bare number must hold a proper empty value, not whatever an earlier use
    // left there. Parameters with a choice have their bit set here and were filled by PutChoice.
    for (std::size_t i = 0; i < count; ++i)
        if (!(given[i / 64] >> i % 64 & 1) && !CwSIsNumber (callee.parameters[i]->type.Type ()))
            code_.EmitP (CwSOp::CopyK, code_.Literal ({}).literal, frame + function.parameters[i]);

    if (note != CwSNowhere)
        code_.Emit (CwSOp::FinishNote, note);
    // The step is closed and started again, so the time for the arguments is not counted as time
    // in the function.
    EndStep (started, CwSProfiled::FuncArg, name);
    RestartStep (started);
    code_.EmitP (CwSOp::Call, &function, frame);
    // The result stands at the start of the frame. Leave gives back the other places but keeps
    // this one; a function without a result gives back everything.
    const Value result = callee.result.Type () == CwSType::Void ? (used.GiveBack (), code_.Literal ({}))
                                                                : used.Leave (callee.result, frame);
    if (callee.isCallback)
        code_.Emit (CwSOp::SetCallback, false);
    EndStep (started, CwSProfiled::CallScript, name);
    if (note != CwSNowhere)
        code_.Emit (CwSOp::FinishCheck, note, breakOnFinish_, 2);
    return result;
}

// What the function takes and gives is only known when its file has been read, so everything goes there as a value.
CwSLowerer::Value CwSLowerer::CallInFile (const CwSFuncCall& call)
{
    ForbidInCallback (14644, {"Innerhalb von Callback-Funktionen können keine externen Skripte aufgerufen werden.",
                              "External scripts cannot be called in callback functions."});
    // While checking, the arguments are lowered only to learn what is known about them, and no
    // call is emitted. One that is left out is passed as an empty operand, so positions still
    // agree.
    if (CwSCheck* const check = Check ())
    {
        std::vector<CwSCheck::Operand> arguments;
        for (const CwSNamedExpr& argument : call.arguments)
            arguments.push_back (argument.expr ? Seen (Lower (*argument.expr)) : CwSCheck::Operand {});
        check->node = &call;
        check->CallInFile (call, arguments);
        return code_.Nothing ();
    }
    // One more than the arguments, because the file's name takes index 0.
    const std::size_t count = call.arguments.size () + 1;
    Temporaries used (code_);
    // Two slots for each value: with two arguments there are six, the name in slots 0 and 1 and
    // the second argument in 4 and 5. All are reserved first, as the call expects them side by
    // side.
    const CwSPlace values = code_.Reserve (static_cast<CwSPlace> (2 * count)), mark = code_.Top ();
    const auto put = [&] (const Value& value, std::size_t i)
    {
        const auto place = static_cast<CwSPlace> (values + 2 * i);
        code_.PutTagged (value, place);
        code_.Hold (place);
        // Drops what computing this value needed, so the next one starts right behind the block
        // again.
        code_.GoOnAt (mark);
    };
    for (std::size_t i = 1; i < count; ++i)
    {
        const CwSNamedExpr& argument = call.arguments[i - 1];
        // The cast gives both sides of the choice their common base. An argument that is left out
        // has no position of its own and uses that of the call.
        const At at (code_, argument.expr ? static_cast<const CwSObject&> (*argument.expr) : call);
        if (argument.expr && !CheckArgument (call, i - 1))
            return code_.Literal ({});
        put (argument.expr ? Lower (*argument.expr) : code_.Literal ({}), i);
        if (!argument.name.empty ())
            return Raise (14647,
                          {"In dieser Art von Aufruf können keine benannten Funktionsparameter verwendet werden.",
                           "Named function parameters cannot be used in this sort of call."});
    }
    {
        const At at (code_, *call.inFile);
        // The name of the file is computed last, after all arguments, although it comes first in
        // the block.
        put (Converted (Lower (*call.inFile), CwSType::String, {}), 0);
    }
    code_.EmitP (CwSOp::CallInFile, &call, values, static_cast<CwSPlace> (count), breakOnFinish_);
    return used.Leave (std::nullopt, values);
}

// ---- Built-ins

// With the type that a method belongs to.
std::string CwSLowerer::MeasuredName (const CwSFuncCall& call)
{
    const Type receiver = call.receiver ? TypeOfAccess (*call.receiver) : std::nullopt;
    // An unknown receiver leaves the bare name of the method.
    return (receiver ? receiver->GetName () + '.' : std::string ()) + std::string (call.name);
}

// Built-ins that only calculate take numbers where they stand.
std::optional<CwSLowerer::Value> CwSLowerer::Calculate (const CwSFuncCall& call, const CwSFuncDef& record,
                                                        CwSPlace wanted)
{
    // VOID stands both for an argument left out and for a type that is not known.
    const auto typeOf = [&] (const CwSNamedExpr& argument)
    {
        const Type type = argument.expr ? TypeOf (*argument.expr) : Type ();
        return type ? type->Type () : CwSType::Void;
    };
    const CwSCalculation* const calculation =
        call.arguments.empty () ? nullptr : CwSCalculation::Find (record, typeOf (call.arguments[0]));
    // There are at most two arguments: the first type has chosen the entry, and the last is tested
    // here. With only one argument both are the same. No instruction has been emitted yet, so the
    // caller can still take another way.
    if (!calculation || call.hasNamedArguments || call.arguments.size () != calculation->count ||
        !calculation->Takes (typeOf (call.arguments[calculation->count - 1])))
        return std::nullopt;

    const bool isFloat = calculation->argument == CwSType::Float;
    Temporaries used (code_);
    const Value first = Lower (*call.arguments[0].expr);
    // The first argument becomes a number before the code of the second begins, which keeps the
    // order in which the script states them.
    const CwSPlace a = isFloat ? code_.AsFloat (first) : code_.AsNumber (first);
    const Value second = calculation->count > 1 ? Lower (*call.arguments[1].expr) : Value ();
    // A constant goes into the instruction itself if there is a form for it, and then needs no
    // place; b stays 0 and is not used.
    const bool isConstant = second.literal && calculation->withConstant != CwSOp::Nop;
    const CwSPlace b = calculation->count == 1 || isConstant ? 0
                       : isFloat                             ? code_.AsFloat (second)
                                                             : code_.AsNumber (second);
    const CwSPlace place = code_.ResultPlace (used, wanted);
    if (isConstant)
        code_.EmitK (calculation->withConstant, second.literal->GetInteger (), place, a);
    else
        code_.EmitP (calculation->op, calculation, place, a, b);
    return Value {.type = calculation->result, .place = place, .isAny = calculation->givesAny};
}

// The few built-ins that inner loops are made of have instructions of their own, for arguments of just the right type.
std::optional<CwSLowerer::Value> CwSLowerer::CallDirectly (const CwSFuncCall& call, const CwSFuncDef& record)
{
    const std::string_view name = record.name;
    // Reads the receiver's type without a test. That holds because a method has a record only when
    // the type of its receiver is known.
    if (name == "Get")
        return GetOrDefault (call);
    Temporaries used (code_);
    const CwSPlace place = code_.ReserveNumber ();
    // Null unless there is exactly one argument, without a name. The forms below for one argument
    // need no further test of the count.
    const CwSExpr* const argument =
        call.arguments.size () == 1 && !call.hasNamedArguments ? call.arguments[0].expr : nullptr;
    // The operand has been computed before this is called; only then is the receiver reached, so
    // arguments run first. The keys are released once the instruction is done with the way.
    const auto finishAt = [&] (CwSOp op, CwSPlace operand, const Value& value)
    {
        const Way way = call.receiver ? Reach (*call.receiver, false) : Way ();
        if (op == CwSOp::Count)
            code_.EmitCount (place);
        else
            code_.Emit (op, place, operand, value.isOwned);
        FreeKeys (way);
        return used.Leave (CwSType::Integer, place);
    };
    const auto finish = [&] (CwSOp op, const Value& value) { return finishAt (op, value.place, value); };
    const auto isText = [&] (const CwSExpr* one) { return one && IsSame (TypeOf (*one), CwSType::String); };
    if (name == "InStr" && call.arguments.size () == 2 && !call.hasNamedArguments &&
        isText (call.arguments[0].expr) && isText (call.arguments[1].expr))
    {
        const Value text = code_.AsValue (Lower (*call.arguments[0].expr)),
                    part = code_.AsValue (Lower (*call.arguments[1].expr));
        // Tells the instruction which operands are temporaries: 1 for the text, 2 for the part, 3
        // for both.
        code_.Emit (CwSOp::Find, place, text.place, part.place).jump.small = text.isOwned + 2 * part.isOwned;
        return used.Leave (CwSType::Integer, place);
    }
    // Scripts ask for the type of what may be anything. It stays where it is.
    if (name == "GetType" && argument && argument->kind == CwSNodeKind::VarAccess)
    {
        const CwSVarAccess& access = argument->As<CwSVarAccess> ();
        // Only a local variable whose type is ANY or unknown is looked at in place. The rest takes
        // the ordinary call.
        if (const Type type = TypeOfAccess (access);
            !FindLocal (access.elements[0].name) || (type && type->Type () != CwSType::Any))
            return std::nullopt;
        const Way way = Reach (access, false);
        if (way.failed)
            return code_.Nothing ();
        code_.Emit (CwSOp::TypeAt, place);
        FreeKeys (way);
        return used.Leave (CwSType::Integer, place);
    }
    if (!call.receiver)
    {
        const bool isLength = name == "Len";
        if ((!isLength && name != "GetCharCode") || !isText (argument))
            return std::nullopt;
        return finish (isLength ? CwSOp::Length : CwSOp::CharCode, code_.AsValue (Lower (*argument)));
    }

    const Type receiver = TypeOfAccess (*call.receiver);
    // A generic container becomes VOID here and so drops out below, as the types of its elements
    // are unknown.
    const CwSType container = receiver->IsGenericContainer () ? CwSType::Void : receiver->Type ();
    const bool isMap = container == CwSType::Map;
    if (!isMap && container != CwSType::List)
        return std::nullopt;
    if (name == "GetNum" && call.arguments.empty ())
        return finish (CwSOp::Count, {});
    // A map is asked for a key, a list is given an element; the argument must have exactly that
    // type, as no conversion is emitted on this path.
    const CwSTypeDesc wanted = isMap ? receiver->GetKeyType () : receiver->GetElementType ();
    if (!argument || wanted.Type () == CwSType::Any || !IsSame (TypeOf (*argument), wanted) ||
        name != (isMap ? "HasKey" : "Add"))
        return std::nullopt;
    if (!isMap)
        return finish (CwSOp::ListAdd, code_.AsValue (Lower (*argument)));
    const Key key = LowerKey (*argument, wanted.Type ());
    // The kind of the key selects the matching variant of HasText. The answer is left as an
    // INTEGER, and the next line only changes the type that later code sees.
    Value result = finishAt (CwSFormOf (CwSOp::HasText, int (key.kind)), key.place, key.value);
    result.type = CwSType::Bool;
    return result;
}

// m.Get (k, x), where x has the type of the values: the value of the key takes its place.
std::optional<CwSLowerer::Value> CwSLowerer::GetOrDefault (const CwSFuncCall& call)
{
    const CwSTypeDesc map = *TypeOfAccess (*call.receiver);
    if (map.IsGenericContainer () || call.arguments.size () != 2 || call.hasNamedArguments)
        return std::nullopt;
    const CwSExpr *const keyPart = call.arguments[0].expr, *const otherwise = call.arguments[1].expr;
    const CwSType keyType = map.GetKeyType ().Type (), type = map.GetElementType ().Type ();
    const bool isNumber = CwSIsNumber (type);
    // Values must be numbers or STRING, and both arguments must match the map exactly. All tests
    // come before the first instruction, so the ordinary call is still possible afterwards.
    if (!keyPart || !otherwise || KindOf (keyType) == KeyKind::Value || !IsSame (TypeOf (*keyPart), keyType) ||
        (!isNumber && type != CwSType::String) || !IsSame (TypeOf (*otherwise), type))
        return std::nullopt;

    Temporaries used (code_);
    const CwSPlace place = code_.Reserve (isNumber ? 1 : 2);
    const Key key = LowerKey (*keyPart, keyType);
    // The default goes into the result's place first and is always computed, whether the key
    // exists or not.
    Into (*otherwise, type, place);
    if (!isNumber)
        code_.Hold (place);
    const Way way = Reach (*call.receiver, false);
    if (!way.failed)
    {
        Label end;
        // Without the key the code jumps to end and the default stays: m.Get ("a", 0) gives 0 if
        // there is no "a". With the key the next instruction overwrites it.
        code_.JumpToKey (key.kind, key.place, false, end);
        code_.Emit (isNumber ? CwSOp::GetNumber : CwSOp::AssignAt, place);
        code_.Bind (end);
        // Stands behind the label, because the default and the value found must both end up as a
        // tagged value.
        if (!isNumber)
            code_.Emit (CwSOp::Wrap, place);
    }
    FreeKeys (way);
    code_.Free (key.value);
    // A STRING result has been wrapped and carries its own type, so none is promised here. A
    // number stays bare and keeps its known type.
    Value result = used.Leave (isNumber ? Type (type) : Type (), place);
    result.isAny = isNumber;
    return result;
}

// All arguments in the places of their parameters, the further ones behind them. Nothing after an error that is raised.
std::optional<std::vector<CwSLowerer::Argument>> CwSLowerer::LowerArguments (const CwSFuncCall& call,
                                                                             const CwSFuncDef* record)
{
    const CwSSignature& signature = signatureOf (record);
    const std::size_t parameters = signature.params.size ();
    const auto nameOf = [&] (std::size_t i) -> std::string_view { return signature.params[i].name; };
    auto places = record ? MatchArguments (call, parameters, nameOf)
                         : std::optional (std::vector<std::size_t> (call.arguments.size ()));
    if (!places)
        return std::nullopt;
    // Without a record the arguments keep their order in the call, and CallBuiltin adds their
    // names for the choice at run time.
    if (!record) // which names there are shows when the script runs
        std::iota (places->begin (), places->end (), 0);

    // Starts with an entry for each parameter, so one that the call does not mention is still
    // there as not given.
    std::vector<Argument> arguments (parameters);
    for (std::size_t i = 0; i < call.arguments.size (); ++i)
    {
        const std::size_t place = (*places)[i];
        if (place >= arguments.size ())
            arguments.resize (place + 1);
        if (call.arguments[i].expr && !LowerArgument (call, i, signature, place, arguments[place]))
            return std::nullopt;
    }
    // The count is judged after all arguments have been lowered, so a surplus one still runs
    // before the error.
    if (arguments.size () == parameters || signature.isOpen)
        return arguments;
    if (parameters == 1)
        Raise (14647, CwSOneParameter, call.name);
    else
        Raise (14647, CwSManyParameters, call.name, parameters);
    return std::nullopt;
}

// One of them, at its place. False after an error that is raised.
bool CwSLowerer::LowerArgument (const CwSFuncCall& call, std::size_t number, const CwSSignature& signature,
                                std::size_t place, Argument& argument)
{
    const CwSExpr& expression = *call.arguments[number].expr;
    if (!CheckArgument (call, number))
        return false;
    const CwSParam* const parameter = place < signature.params.size () ? &signature.params[place] : nullptr;
    // A mandatory parameter of type ANY is the exception: there ccNoArg is passed on as a value
    // like any other.
    const bool canLack = parameter && !(parameter->isMandatory && parameter->type.Type () == CwSType::Any);
    if (canLack && IsNoArgument (expression))
    {
        if (parameter->isMandatory)
            RaiseText (14647, CuFormat (CwSNeededParameter), badParameter (place, call.name));
        // For an optional parameter the argument stays untouched, that is not given, and lowering
        // goes on.
        return !parameter->isMandatory;
    }
    // For a surplus argument or a mandatory ANY parameter, a choice with ccNoArg is lowered as an
    // ordinary expression.
    if (canLack && FindChoice (expression))
        argument = {LowerOptional (expression, *parameter, badParameter (place, call.name)), Given::Ready};
    else
        argument = {Lower (expression), Given::Yes};
    return true;
}

// What the built-in gets for them. False after an error that is raised. The call has a place for each argument, also
// for one that is left out between commas, and with names for all.
bool CwSLowerer::AddOperands (CwSBuiltinCall& builtin, const CwSFuncCall& call, std::span<Argument> arguments)
{
    const std::size_t places = call.hasNamedArguments ? arguments.size () : call.arguments.size ();
    const std::vector<CwSParam>& parameters = signatureOf (builtin.record).params;
    for (std::size_t i = 0; i < arguments.size (); ++i)
    {
        auto& [value, given] = arguments[i];
        const CwSParam* const parameter = i < parameters.size () ? &parameters[i] : nullptr;
        // Added before anything is tested, so operand i belongs to parameter i even if it stays
        // empty.
        CwSOperand& operand = builtin.operands.emplace_back ();
        if (given == Given::No && parameter && parameter->isMandatory)
        {
            // The message depends on whether the call shows a place for it. With two mandatory
            // parameters, f (, 1) leaves the first out between commas, while f (1) ends before the
            // second.
            RaiseText (14647, CuFormat (i < places ? CwSNeededParameter : CwSMissingParameter),
                       badParameter (i, call.name));
            return false;
        }
        if (given == Given::No)
            continue;
        bool isWrapped = false;
        if (parameter && given != Given::Ready)
        {
            // A value for an ANY parameter is not converted. It is only marked as wrapped, unless
            // its type is ANY already.
            isWrapped = parameter->type.Type () == CwSType::Any && !value.Is (CwSType::Any);
            if (!isWrapped && !fits (value.type, parameter->type))
                value = Converted (value, parameter->type, badParameter (i, call.name));
            value.isAny = false; // the parameter says what it is
        }
        operand = code_.Operand (value);
        operand.isWrapped |= isWrapped;
    }
    return true;
}

// The call, and in front of it what does the same for most texts and goes past it.
void CwSLowerer::EmitCall (CwSOp op, const CwSBuiltinCall& call, CwSPlace place)
{
    // The test for the engine comes first, because shortFormOf reads the name from the record and
    // there may be none.
    const CwSOp form = IsInEngine (call.record) && !call.isPrivileged ? shortFormOf (call) : CwSOp::Nop;
    // Letter takes text and position straight from the operands, so it needs no list of them; the
    // other forms get the whole call. Only Piece is told where the result goes.
    if (form == CwSOp::Letter)
        code_.EmitP (form, call.operands[0].literal, place, call.operands[0].place, call.operands[1].place);
    else if (form != CwSOp::Nop)
        code_.EmitP (form, &call, form == CwSOp::Piece ? place : 0);
    code_.EmitP (op, &call, place);
    // Marks where a short form that has done the work goes on, just behind the full call.
    if (form != CwSOp::Nop)
        code_.Land ();
}

CwSLowerer::Value CwSLowerer::CallBuiltin (const CwSFuncCall& call, const CwSFuncDef* record, CwSPlace wanted)
{
    if (CwSCheck* const check = record ? Check () : nullptr)
        check->Call (*record);
    // A null record must not get past this test, since both short ways dereference it.
    if (IsInEngine (record) && !call.isZrp)
    {
        if (const auto result = Calculate (call, *record, wanted))
            return *result;
        if (const auto result = CallDirectly (call, *record))
            return *result;
    }
    code_.KeepApart (wanted);
    const CwSPlace started = StartStep ();
    Temporaries used (code_);
    // Nested calls among the arguments keep records of their own while this one is still being
    // filled, so the reference from Keep has to stay valid.
    CwSBuiltinCall& builtin = code_.Keep (CwSBuiltinCall {.record = record, .name = call.name});
    builtin.isPrivileged = call.isZrp;
    const bool takesTime = record && record->flags & CwSFuncDef::LongRunning;
    builtin.servesEvents = takesTime && !isAssigning_;
    takesTime_ |= takesTime;
    // One name for each argument, empty for those without, so the positions agree when the method
    // is finally chosen.
    if (!record && call.hasNamedArguments)
        for (const CwSNamedExpr& argument : call.arguments)
            builtin.names.push_back (argument.name);
    auto arguments = LowerArguments (call, record);
    if (!arguments || !AddOperands (builtin, call, *arguments))
        return code_.Nothing ();

    // The receiver is reached after the arguments have been lowered, so they run before its
    // indexes.
    const Way way = call.receiver ? Reach (*call.receiver, false) : Way ();
    const Type result = record ? ResultOf (*record) : std::nullopt;
    builtin.result = result.value_or (CwSTypeDesc ());
    builtin.resultCode = builtin.result.Type ();
    const bool isVoid = IsSame (result, CwSType::Void), isNumber = result && CwSIsNumber (result->Type ());
    // Without keys the result can take the first of the places used here, over the operands. Keys
    // are released only after the call, so with them the result needs a place behind them.
    const CwSPlace place = isVoid                             ? CwSNowhere
                           : isNumber && wanted != CwSNowhere ? wanted
                           : way.keys.empty ()                ? used.First ()
                                                              : code_.ReserveValue (); // they live a little longer

    // The name is built only if a measurement was started.
    const std::string measuredAs = started == CwSNowhere ? std::string () : MeasuredName (call);
    EndStep (started, CwSProfiled::FuncArg, measuredAs);
    RestartStep (started);
    EmitCall (call.receiver ? CwSOp::CallMethod : CwSOp::CallBuiltin, builtin, place);
    FreeKeys (way);
    const bool isInLibrary = record && record->flags & CwSFuncDef::InLibrary;
    EndStep (started, isInLibrary ? CwSProfiled::CallLibrary : CwSProfiled::CallBuiltin, measuredAs);
    return isVoid ? code_.Literal ({}) : used.Leave (result, place);
}

// The value in another type, as an operand: a constant at once, anything else when the script runs.
CwSLowerer::Value CwSLowerer::Converted (const Value& value, CwSTypeDesc type, std::string_view explanation)
{
    // A constant that cannot be converted now is not rejected here. It goes to Put like any other
    // value, and the explanation goes with it.
    if (auto constant = ConvertedLiteral (value, type))
        return code_.Literal (std::move (*constant));
    const bool isNumber = CwSIsNumber (type.Type ());
    // A number is left bare in one slot; every other type takes two.
    const CwSPlace place = code_.Reserve (isNumber ? 1 : 2);
    Put (value, type, place, explanation);
    return code_.Temporary (type, place);
}

#include "script/engine/CwSLower.h"

#include "base/CuStr.h"
#include "script/engine/CwSCalculation.h"
#include "script/parser/CwSWalkTree.h"

#include <algorithm>

namespace
{
// In the order of SystemVariable.
constexpr std::pair<std::string_view, CwSType> functionVariables[] {{"BREAKONERROR", CwSType::Bool},
                                                                    {"LASTERRORNUM", CwSType::Integer},
                                                                    {"LASTERRORTEXT", CwSType::String},
                                                                    {"BREAKONFINISH", CwSType::Integer}};

// How many places the statements of a function can need, for variables and for the engine's own notes.
class PlaceCount : public CwSWalkTree
{
public:
    std::uint32_t values = 0, numbers = 0;

    void VisitVarDecl (CwSVarDecl& node) override { ++(CwSIsNumber (node.type.Type ()) ? numbers : values); }

private:
    void VisitAssign (CwSAssign&) override {}
    void VisitExpr (CwSExpr&) override {}
    void VisitFuncCall (CwSFuncCall&) override {}

    void VisitTry (CwSTry& node) override
    {
        if (!node.successPart.empty ()) // whence it comes, and what is to be returned
            ++values, numbers += 2;
        CwSWalkTree::VisitTry (node);
    }
    void VisitUsing (CwSUsing& node) override
    {
        values += 2, numbers += 3;
        CwSWalkTree::VisitUsing (node);
    }
    void VisitFor (CwSFor& node) override
    {
        values += node.type != CwSForKind::Count, numbers += 2;
        CwSWalkTree::VisitFor (node);
    }
};

constexpr CuText localCollision {
    "Die Variable \"[*]\" ist bereits als lokale Variable oder Funktionsparameter definiert",
    "Variable \"[*]\" is already defined as a local variable or function parameter"};
constexpr CuText parameterCollision {"Die Variable \"[*]\" ist bereits als Funktionsparameter definiert",
                                     "Variable \"[*]\" is already defined as a function parameter"};
}

void CwSPlaceParameters (CwSScriptFunction& function)
{
    const auto parameters = function.node->parameters;
    CwSPlace next = 0;
    function.parameters.assign (parameters.size (), 0);
    for (std::size_t i = 0; i < parameters.size (); ++i)
        if (CwSIsNumber (parameters[i]->type.Type ()))
            function.parameters[i] = next++;
    if (std::any_of (parameters.begin (), parameters.end (), [] (const CwSVarDecl* one) { return one->value; }))
    {
        function.given = next;
        next += (parameters.size () + 63) / 64;
    }
    function.valuesFrom = next;
    for (std::size_t i = 0; i < parameters.size (); ++i)
        if (!CwSIsNumber (parameters[i]->type.Type ()))
            function.parameters[i] = std::exchange (next, next + 2);
    function.parametersEnd = next;
    function.cells = next + 2u;
}

std::unique_ptr<CwSBody> CwSLowerFunction (CwSMachine& machine, CwSScriptFunction& function)
{
    return CwSLowerer (machine, &function).Function ();
}

std::unique_ptr<CwSBody> CwSLowerExpression (CwSMachine& machine, const CwSExpr& expression)
{
    return CwSLowerer (machine, nullptr).Expression (expression);
}

void CwSLowerValue (CwSMachine& machine, const CwSExpr& expression, CwSTypeDesc type)
{
    CwSLowerer (machine, nullptr).FirstValue (expression, type);
}

CwSLowerer::CwSLowerer (CwSMachine& machine, CwSScriptFunction* function) : machine_ (machine), function_ (function)
{
}

std::unique_ptr<CwSBody> CwSLowerer::Expression (const CwSExpr& expression)
{
    body_ = std::make_unique<CwSBody> ();
    const At at (*this, expression);
    const CwSPlace result = ReserveValue ();
    PutTagged (Lower (expression), result);
    Emit (CwSOp::Exit, result);
    if (isTooLarge_)
    {
        body_ = std::make_unique<CwSBody> ();
        held_ = -1;
        Raise (14644, {"Der Ausdruck ist zu groß", "The expression is too large"});
    }
    return std::move (body_);
}

void CwSLowerer::FirstValue (const CwSExpr& expression, CwSTypeDesc type)
{
    body_ = std::make_unique<CwSBody> ();
    const At at (*this, expression);
    Into (expression, type, ReserveValue ());
}

std::unique_ptr<CwSBody> CwSLowerer::Watch (const CwSExpr& expression, const CwSBody& around, std::int32_t place)
{
    for (const CwSBody::Name& name : around.names)
        if (place >= name.from && place < name.to)
            variables_.push_back ({name.name, name.type, name.place, nullptr, nullptr, 0});
    top_ = static_cast<CwSPlace> (around.cells);
    return Expression (expression);
}

std::unique_ptr<CwSBody> CwSLowerer::Function ()
{
    const std::size_t found = machine_.check ? machine_.check->messages.size () : 0;
    // The first pass may find system variables that the function names.
    do
    {
        known_ = named_;
        if (machine_.check)
            machine_.check->messages.resize (found);
        if (!Setup ())
            break;
        Prologue ();
        const CwSFunc& node = *function_->node;

        Cleanup cleanup;
        const std::int32_t from = Here ();
        if (!node.finallyPart.empty ())
        {
            cleanup.state = LastingNumber ();
            EmitK (CwSOp::LoadK, 0, cleanup.state);
            cleanups_.push_back (&cleanup);
        }
        Lower (node.body);
        Bind (functionEnd_);
        if (!node.finallyPart.empty ())
            FinallyPart (cleanup, from);

        const At at (*this, node);
        if (node.result.Type () != CwSType::Void && !machine_.check)
            Raise (14648, CwSNoResult, StripStructNameSuffix (node.name), node.result.GetName ());
        Emit (CwSOp::ReturnNothing, 0, body_->valuesFrom);
        if (!functionReturn_.jumps.empty ())
        {
            Bind (functionReturn_);
            EmitReturn (resultPlace_ == CwSNowhere ? 0 : resultPlace_);
        }
        Undeclare (variables_.size ());
        FitValues ();
    } while (named_ & ~known_);

    if (isTooLarge_)
    {
        body_ = std::make_unique<CwSBody> ();
        body_->valuesFrom = function_->valuesFrom;
        body_->valuesTo = function_->parametersEnd;
        body_->cells = function_->cells;
        const At at (*this, *function_->node);
        Raise (14644, {"Die Funktion \"[*]\" ist zu groß", "The function \"[*]\" is too large"},
               StripStructNameSuffix (function_->node->name));
    }
    return std::move (body_);
}

bool CwSLowerer::Setup ()
{
    const CwSFunc& node = *function_->node;
    body_ = std::make_unique<CwSBody> ();
    held_ = landed_ = quick_ = quickEnd_ = -1;
    variables_.clear ();
    places_.clear ();
    indexed_ = 0;
    loops_.clear ();
    cleanups_.clear ();
    functionEnd_ = {};
    functionReturn_ = {};
    resultPlace_ = breakOnFinish_ = CwSNowhere;
    finallyEnd_ = finallyReturn_ = nullptr;

    // What the function names, what clean-up parts keep; then what the declarations and statements need.
    const bool hasFinally = !node.finallyPart.empty ();
    PlaceCount count;
    count.values = bool (known_ & LastErrorText) + bool (known_ & Scope) + 2 * hasFinally;
    count.numbers = std::popcount (known_ & (BreakOnError | LastErrorNum | BreakOnFinish)) + 2 * hasFinally;
    count.VisitVarDeclList (node.locals);
    count.VisitStmntList (node.body);
    count.VisitStmntList (node.finallyPart);

    const std::uint32_t end = function_->parametersEnd + 2 * count.values + count.numbers;
    isTooLarge_ = end > 50000;
    if (isTooLarge_)
        return false;
    nextValue_ = function_->parametersEnd;
    nextNumber_ = nextValue_ + 2 * count.values;
    body_->valuesFrom = function_->valuesFrom;
    body_->valuesTo = nextNumber_;
    top_ = firstTemporary_ = end;
    body_->cells = end + 2;
    return true;
}

// Now it is known how many lasting values there are: a function without any neither prepares nor releases them.
void CwSLowerer::FitValues ()
{
    body_->valuesTo = nextValue_;
    body_->code[0].b = nextValue_ - function_->parametersEnd;
    body_->start = nextValue_ == function_->parametersEnd;
    const bool hasValues = body_->valuesFrom != body_->valuesTo;
    CwSInstruction* last = nullptr;
    for (CwSInstruction& instruction : body_->code)
    {
        if (instruction.op == CwSOp::ReturnNothing || instruction.op == CwSOp::ReturnNumber ||
            instruction.op == CwSOp::ReturnValue)
            instruction.c = body_->valuesTo;
        if (instruction.op == CwSOp::ReturnNumber && !hasValues)
        {
            instruction.op = CwSOp::ReturnCell;
            if (last->op == CwSOp::LoadK && last->a == instruction.a)
                last->op = CwSOp::ReturnK;
        }
        last = &instruction;
    }
}

void CwSLowerer::Prologue ()
{
    const CwSFunc& node = *function_->node;
    const At at (*this, node);
    Emit (CwSOp::Enter, function_->parametersEnd);
    if (node.isCallback)
        Emit (CwSOp::SetCallback, true);
    SystemVariables ();

    for (std::size_t i = 0; i < node.parameters.size (); ++i)
    {
        const CwSVarDecl& parameter = *node.parameters[i];
        const At here (*this, parameter);
        CheckCollision (parameter, parameterCollision,
                        CuFormat (CwSBadParameter, i + 1, StripStructNameSuffix (node.name)));
        if (parameter.value)
            Default (parameter, i);
        variables_.push_back ({parameter.name, parameter.type, function_->parameters[i], nullptr, &parameter, 0});
    }
    for (const CwSVarDecl* local : node.locals)
    {
        const At here (*this, *local);
        Declare (*local, IsSetFirst (*local));
    }
}

// For a parameter that the call may have left out. Its first value can name the parameters before it, which have
// theirs.
void CwSLowerer::Default (const CwSVarDecl& parameter, std::size_t number)
{
    const Temporaries used (*this);
    Label given;
    EmitJump (CwSOp::JumpGiven, given, function_->given + number / 64, number % 64);
    Into (*parameter.value, parameter.type, function_->parameters[number],
          CuFormat (CwSBadParameter, number + 1, StripStructNameSuffix (function_->node->name)) + '\n' +
              CuFormat ({"Der Funktionsparameter hat einen ungültigen Standardwert:",
                         "The function parameter has an invalid default value:"}));
    Bind (given);
}

void CwSLowerer::SystemVariables ()
{
    const auto add = [&] (SystemVariable which)
    {
        if (!(known_ & which))
            return CwSNowhere;
        const auto& [name, type] = functionVariables[std::countr_zero (unsigned (which))];
        const CwSPlace place = CwSIsNumber (type) ? LastingNumber () : LastingValue ();
        variables_.push_back ({name, type, place, nullptr, nullptr, 0});
        return place;
    };
    body_->breakOnError = add (BreakOnError);
    body_->lastErrorNumber = add (LastErrorNum);
    body_->lastErrorText = add (LastErrorText);
    breakOnFinish_ = add (BreakOnFinish);
    if (known_ & Scope)
        body_->scope = LastingValue ();
    if (body_->breakOnError != CwSNowhere)
        EmitK (CwSOp::LoadK, 1, body_->breakOnError);
    if (body_->lastErrorNumber != CwSNowhere)
        EmitK (CwSOp::LoadK, 0, body_->lastErrorNumber);
    if (body_->lastErrorText != CwSNowhere)
        EmitP (CwSOp::Init, Keep (CwSType::String), body_->lastErrorText);
    if (breakOnFinish_ != CwSNowhere)
        EmitK (CwSOp::LoadK, 1, breakOnFinish_);
}

// ---- Names

CwSLowerer::Variable* CwSLowerer::FindLocal (std::string_view name)
{
    constexpr std::size_t worthAnIndex = 50;
    if (variables_.size () < worthAnIndex)
    {
        for (std::size_t i = variables_.size (); i-- > 0;)
            if (CuStrIEqual (variables_[i].name, name))
                return &variables_[i];
        return nullptr;
    }
    for (; indexed_ < variables_.size (); ++indexed_)
        places_[variables_[indexed_].name].push_back (indexed_);
    const auto found = places_.find (name);
    return found == places_.end () || found->second.empty () ? nullptr : &variables_[found->second.back ()];
}

std::optional<CwSLowerer::Variable> CwSLowerer::FindVariable (std::string_view name)
{
    if (const Variable* const local = FindLocal (name))
        return *local;
    if (function_)
        for (std::size_t i = 0; i < std::size (functionVariables); ++i)
            if (const auto& [known, type] = functionVariables[i]; CuStrIEqual (known, name))
            {
                named_ |= 1u << i;
                return Variable {known, type, 0};
            }
    if (CwSGlobal* const global = machine_.FindGlobal (name))
        return Variable {global->name, global->type, CwSNowhere, global};
    return std::nullopt;
}

const CwSLowerer::EngineVariable* CwSLowerer::FindEngineVariable (const CwSVarAccess& access) noexcept
{
    static constexpr EngineVariable variables[] {{"NEEDSFINISH", 0, CwSType::Bool},
                                                 {"SILENT", 1, CwSType::Bool},
                                                 {"LOGFILE", 2, CwSType::String},
                                                 {"LOGFILTER", 3, CwSType::Integer}};
    if (access.IsPlain ())
        for (const EngineVariable& one : variables)
            if (CuStrIEqual (one.name, access.elements[0].name))
                return &one;
    return nullptr;
}

// A name that is taken is an error when the script gets here.
void CwSLowerer::CheckCollision (const CwSVarDecl& declaration, const CuText& collision,
                                 const std::string& explanation)
{
    const auto otherPlace = [] (const std::string& file, std::uint32_t line) -> std::string
    {
        if (line == 0)
            return {};
        if (file.empty ())
            return CuFormat ({". Andere Definition in Zeile [*]", ". Other definition in line [*]"}, line);
        return CuFormat (
            {". Andere Definition in der Datei \"[*]\", Zeile [*]", ". Other definition in file \"[*]\", line [*]"},
            file, line);
    };
    if (CwSCheck* const check = Check ())
        check->Declaration (declaration.name);
    const std::string_view name = StripStructNameSuffix (declaration.name);
    if (const Variable* const local = FindLocal (declaration.name))
        RaiseText (14638,
                   CuFormat (collision, name) + otherPlace ({}, local->declaration ? local->declaration->line : 0),
                   explanation);
    else if (const CwSGlobal* const global = machine_.FindGlobal (declaration.name))
        RaiseText (14638,
                   CuFormat ({"Die Variable \"[*]\" ist bereits als globale Variable definiert",
                              "Variable \"[*]\" is already defined at global scope"},
                             name) +
                       otherPlace (global->file, global->line),
                   explanation);
}

// A debugger shows variables that have no value yet, and BREAKONERROR lets the code go on behind a failed assignment.
bool CwSLowerer::IsSetFirst (const CwSVarDecl& declaration)
{
    if (machine_.IsDebugged () || known_ & BreakOnError)
        return false;
    if (!firstUses_)
        firstUses_.emplace (*function_->node);
    return firstUses_->IsAssignment (declaration.name);
}

// Makes a variable, with the first value of its type, unless it is set before anybody looks at it.
void CwSLowerer::Declare (const CwSVarDecl& declaration, bool isSetLater)
{
    CheckCollision (declaration, localCollision);
    const bool isNumber = CwSIsNumber (declaration.type.Type ());
    const CwSPlace place = isNumber ? LastingNumber () : LastingValue ();
    if (isNumber && !isSetLater)
        EmitK (CwSOp::LoadK, 0, place);
    else if (!isSetLater)
        EmitP (CwSOp::Init, Keep (declaration.type), place);
    variables_.push_back ({declaration.name, declaration.type, place, nullptr, &declaration, Here ()});
}

void CwSLowerer::Undeclare (std::size_t count)
{
    for (; count > 0; --count)
    {
        const Variable& variable = variables_.back ();
        if (variable.declaration)
            body_->names.push_back ({variable.name, variable.type, variable.place, variable.from, Here ()});
        if (indexed_ == variables_.size ())
        {
            places_[variable.name].pop_back ();
            --indexed_;
        }
        variables_.pop_back ();
    }
}

// ---- Code

std::int32_t CwSLowerer::Emit (CwSOp op, CwSPlace a, CwSPlace b, CwSPlace c)
{
    body_->code.push_back ({op, a, b, c, {}});
    body_->nodes.push_back (node_);
    body_->held.push_back (held_);
    return Here () - 1;
}

CwSInstruction& CwSLowerer::EmitK (CwSOp op, std::int64_t k, CwSPlace a, CwSPlace b, CwSPlace c)
{
    CwSInstruction& instruction = body_->code[Emit (op, a, b, c)];
    instruction.k = k;
    return instruction;
}

CwSInstruction& CwSLowerer::EmitP (CwSOp op, const void* p, CwSPlace a, CwSPlace b, CwSPlace c)
{
    CwSInstruction& instruction = body_->code[Emit (op, a, b, c)];
    instruction.p = p;
    return instruction;
}

void CwSLowerer::EmitJump (CwSOp op, Label& target, CwSPlace a, CwSPlace b, std::int32_t small, CwSPlace c)
{
    if (op == CwSOp::JumpTrue || op == CwSOp::JumpFalse)
        JumpAtOnce (a, op == CwSOp::JumpTrue);
    const std::int32_t at = Emit (op, a, b, c);
    body_->code[at].jump = {target.target - at, small};
    if (target.target < 0)
        target.jumps.push_back (at);
}

// The comparison that has just been made does the work of the jump that comes now.
void CwSLowerer::JumpAtOnce (CwSPlace tested, bool when)
{
    const auto isOneOf = [] (const CwSInstruction& one, CwSOp first, CwSOp last)
    { return one.op >= first && one.op <= last; };
    CwSInstruction* const last = Newest ();
    if (last && last->a == tested && isOneOf (*last, CwSOp::SameText, CwSOp::LessText))
    {
        if (last->op == CwSOp::SameTextK)
            last->c ^= when ? 0 : 4;
        else
            last->jump.small ^= when ? 0 : 4;
        last->op = CwSFormOf (last->op, CwSJumping);
    }
    if (quickEnd_ != Here () || body_->code[quick_].a != tested ||
        !isOneOf (body_->code[quick_], CwSOp::CompareAnyIK, CwSOp::CompareAnyValue))
        return;
    CwSInstruction& quick = body_->code[quick_];
    const unsigned other = when ? 0 : CwSBefore | CwSSame | CwSBehind;
    if (quick.op == CwSOp::CompareAnyValue)
        quick.jump.small ^= other;
    else
        quick.c ^= other;
    quick.op = CwSFormOf (quick.op, CwSJumping);
}

void CwSLowerer::Bind (Label& label)
{
    label.target = Here ();
    for (const std::int32_t at : label.jumps)
        body_->code[at].jump.distance = label.target - at;
    landed_ = label.target;
}

CwSInstruction* CwSLowerer::Newest () noexcept
{
    return body_->code.empty () || landed_ == Here () ? nullptr : &body_->code.back ();
}

// Takes the newest instruction back, for one that does its work as well.
void CwSLowerer::Withdraw ()
{
    body_->code.pop_back ();
    body_->nodes.pop_back ();
    body_->held.pop_back ();
}

CwSPlace CwSLowerer::Reserve (CwSPlace cells)
{
    if (top_ + cells > 65000)
    {
        isTooLarge_ = true;
        return top_;
    }
    const CwSPlace place = top_;
    top_ += cells;
    body_->cells = std::max<std::uint32_t> (body_->cells, top_ + 2u);
    return place;
}

void CwSLowerer::Hold (CwSPlace place)
{
    body_->holders.push_back ({place, held_});
    held_ = static_cast<std::int32_t> (body_->holders.size () - 1);
}

void CwSLowerer::Unhold (CwSPlace place)
{
    std::vector<CwSPlace> newer;
    while (held_ >= 0)
    {
        const CwSBody::Held holder = body_->holders[held_];
        held_ = holder.older;
        if (holder.place == place)
            break;
        newer.push_back (holder.place);
    }
    for (; !newer.empty (); newer.pop_back ())
        Hold (newer.back ());
}

void CwSLowerer::Discard (const CwSExpr& expression)
{
    const Temporaries used (*this);
    Free (Lower (expression));
}

CwSLowerer::Value CwSLowerer::Temporaries::Leave (const Type& type, CwSPlace place)
{
    const bool isFirst = place == first_;
    const CwSPlace top = lowerer_.top_;
    GiveBack ();
    if (isFirst)
        lowerer_.Reserve (type && CwSIsNumber (type->Type ()) ? 1 : 2);
    else if (place > first_)
        lowerer_.top_ = top;
    return lowerer_.Temporary (type, place);
}

CwSLowerer::Value CwSLowerer::Literal (CwSValue value)
{
    const CwSTypeDesc type = CwSTypeDesc::InitFromValue (value);
    return {type, CwSNowhere, false, &body_->literals.emplace_back (std::move (value))};
}

CwSLowerer::Value CwSLowerer::Temporary (const Type& type, CwSPlace place)
{
    const bool isNumber = type && CwSIsNumber (type->Type ());
    if (!isNumber)
        Hold (place);
    return {type, place, !isNumber, nullptr};
}

CwSLowerer::Value CwSLowerer::RaiseText (int id, std::string text, std::string explanation)
{
    if (CwSCheck* const check = Check ())
        check->Raised (id, text, explanation);
    EmitP (CwSOp::Raise,
           &body_->errors.emplace_back (CwSKnownError {id, std::move (text), false, std::move (explanation)}));
    return Nothing ();
}

// What comes next is an error in a callback, as long as no other one has run inside of it.
void CwSLowerer::ForbidInCallback (int id, const CuText& text)
{
    if (!function_ || !function_->node->isCallback)
        return;
    std::string line (CuPickText (text));
    if (CwSCheck* const check = Check ())
        check->Raised (id, line, {});
    EmitP (CwSOp::CheckCallback, &body_->errors.emplace_back (CwSKnownError {id, std::move (line)}));
}

CwSLowerer::Value CwSLowerer::Nothing ()
{
    Value nothing = Literal ({});
    nothing.type.reset ();
    return nothing;
}

const void* CwSLowerer::Keep (const CwSTypeDesc& type)
{
    return &body_->types.emplace_back (type);
}

// ---- Measuring

CwSPlace CwSLowerer::StartStep ()
{
    const CwSPlace start = machine_.IsMeasured () ? ReserveNumber () : CwSNowhere;
    RestartStep (start);
    return start;
}

void CwSLowerer::RestartStep (CwSPlace start)
{
    if (start != CwSNowhere)
        Emit (CwSOp::Mark, start);
}

void CwSLowerer::EndStep (CwSPlace start, int kind, std::string_view name)
{
    if (start != CwSNowhere)
        EmitP (CwSOp::Measure, &body_->measured.emplace_back (CwSMeasured {kind, std::string (name)}), start);
}

#include "script/engine/CwSLower.h"

#include "base/CuStr.h"
#include "script/parser/CwSWalkTree.h"

#include <algorithm>
#include <bit>
#include <limits>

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

CwSLowerer::CwSLowerer (CwSMachine& machine, CwSScriptFunction* function) : machine_ (machine), function_ (function)
{
    if (function && machine.IsDebugged ()) // a debugger may ask for them
        named_ = known_ = BreakOnError | LastErrorNum | LastErrorText | BreakOnFinish;
}

CwSLowerer::CwSLowerer (CwSLowerer&& before)
    : machine_ (before.machine_),
      function_ (before.function_),
      firstUses_ (std::move (before.firstUses_)),
      named_ (before.named_),
      known_ (before.named_)
{
}

std::unique_ptr<CwSBody> CwSLowerer::Expression (const CwSExpr& expression, CwSPlace top)
{
    code_ = CwSEmitter (top);
    const At at (code_, expression);
    const CwSPlace result = code_.ReserveValue ();
    code_.PutTagged (Lower (expression), result);
    code_.Emit (CwSOp::Exit, result);
    if (code_.IsTooLarge ())
    {
        code_ = CwSEmitter (top);
        const At again (code_, expression);
        Raise (14644, {"Der Ausdruck ist zu groß", "The expression is too large"});
    }
    return code_.Take ();
}

void CwSLowerer::FirstValue (const CwSExpr& expression, CwSTypeDesc type)
{
    code_ = CwSEmitter (0);
    const At at (code_, expression);
    Into (expression, type, code_.ReserveValue ());
}

std::unique_ptr<CwSBody> CwSLowerer::Watch (const CwSExpr& expression, const CwSBody& around, std::int32_t place)
{
    for (const CwSBody::Name& name : around.names)
        if (place >= name.from && place < name.to)
            variables_.push_back ({name.name, name.type, name.place, nullptr, nullptr, 0});
    return Expression (expression, static_cast<CwSPlace> (around.cells));
}

std::unique_ptr<CwSBody> CwSLowerer::Function ()
{
    const std::size_t found = machine_.check ? machine_.check->messages.size () : 0;
    // What the function names, what clean-up parts keep; then what the declarations and statements need.
    const CwSFunc& node = *function_->node;
    const bool hasFinally = !node.finallyPart.empty ();
    PlaceCount count;
    count.values = bool (known_ & LastErrorText) + bool (known_ & Scope) + 2 * hasFinally;
    count.numbers = std::popcount (known_ & (BreakOnError | LastErrorNum | BreakOnFinish)) + 2 * hasFinally;
    count.VisitVarDeclList (node.locals);
    count.VisitStmntList (node.body);
    count.VisitStmntList (node.finallyPart);

    code_ = CwSEmitter (*function_, count.values, count.numbers);
    if (!code_.IsTooLarge ())
        LowerWhole (node);
    if (code_.IsTooLarge ())
    {
        code_ = CwSEmitter (*function_, 0, 0);
        const At at (code_, node);
        Raise (14644, {"Die Funktion \"[*]\" ist zu groß", "The function \"[*]\" is too large"},
               StripStructNameSuffix (node.name));
    }
    if (named_ == known_)
        return code_.Take ();
    if (machine_.check)
        machine_.check->messages.resize (found);
    return CwSLowerer (std::move (*this)).Function ();
}

void CwSLowerer::LowerWhole (const CwSFunc& node)
{
    Prologue ();
    Cleanup cleanup;
    const std::int32_t from = code_.Here ();
    if (!node.finallyPart.empty ())
    {
        cleanup.state = code_.LastingNumber ();
        code_.EmitK (CwSOp::LoadK, 0, cleanup.state);
        cleanups_.push_back (&cleanup);
    }
    Lower (node.body);
    code_.Bind (functionEnd_);
    if (!node.finallyPart.empty ())
        FinallyPart (cleanup, from);

    const At at (code_, node);
    if (node.result.Type () != CwSType::Void && !machine_.check)
        Raise (14648, CwSNoResult, StripStructNameSuffix (node.name), node.result.GetName ());
    code_.Emit (CwSOp::ReturnNothing);
    if (!functionReturn_.jumps.empty ())
    {
        code_.Bind (functionReturn_);
        EmitReturn (resultPlace_ == CwSNowhere ? 0 : resultPlace_);
    }
    Undeclare (variables_.size ());
    code_.FitValues ();
}

void CwSLowerer::Prologue ()
{
    const CwSFunc& node = *function_->node;
    const At at (code_, node);
    code_.Emit (CwSOp::Enter, function_->parametersEnd);
    if (node.isCallback)
        code_.Emit (CwSOp::SetCallback, true);
    SystemVariables ();

    for (std::size_t i = 0; i < node.parameters.size (); ++i)
    {
        const CwSVarDecl& parameter = *node.parameters[i];
        const At here (code_, parameter);
        CheckCollision (parameter, parameterCollision,
                        CuFormat (CwSBadParameter, i + 1, StripStructNameSuffix (node.name)));
        if (parameter.value)
            Default (parameter, i);
        variables_.push_back ({parameter.name, parameter.type, function_->parameters[i], nullptr, &parameter, 0});
    }
    Declare (node.locals);
}

// For a parameter that the call may have left out. Its first value can name the parameters before it, which have
// theirs.
void CwSLowerer::Default (const CwSVarDecl& parameter, std::size_t number)
{
    const Temporaries used (code_);
    Label given;
    code_.EmitJump (CwSOp::JumpGiven, given, function_->given + number / 64, number % 64);
    Into (*parameter.value, parameter.type, function_->parameters[number],
          CuFormat (CwSBadParameter, number + 1, StripStructNameSuffix (function_->node->name)) + '\n' +
              CuFormat ({"Der Funktionsparameter hat einen ungültigen Standardwert:",
                         "The function parameter has an invalid default value:"}));
    code_.Bind (given);
}

void CwSLowerer::SystemVariables ()
{
    const auto add = [&] (SystemVariable which, std::int64_t first)
    {
        if (!(known_ & which))
            return CwSNowhere;
        const auto& [name, type] = functionVariables[std::countr_zero (unsigned (which))];
        const bool isNumber = CwSIsNumber (type);
        const CwSPlace place = isNumber ? code_.LastingNumber () : code_.LastingValue ();
        variables_.push_back ({name, type, place, nullptr, nullptr, 0});
        code_.Body ().names.push_back ({name, type, place, code_.Here (), std::numeric_limits<std::int32_t>::max ()});
        if (isNumber)
            code_.EmitK (CwSOp::LoadK, first, place);
        else
            code_.EmitP (CwSOp::Init, &code_.Keep (CwSTypeDesc (type)), place);
        return place;
    };
    CwSBody& body = code_.Body ();
    body.breakOnError = add (BreakOnError, 1);
    body.lastErrorNumber = add (LastErrorNum, 0);
    body.lastErrorText = add (LastErrorText, 0);
    breakOnFinish_ = add (BreakOnFinish, 1);
    if (known_ & Scope)
        body.scope = code_.LastingValue ();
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
    const CwSPlace place = isNumber ? code_.LastingNumber () : code_.LastingValue ();
    if (isNumber && !isSetLater)
        code_.EmitK (CwSOp::LoadK, 0, place);
    else if (!isSetLater)
        code_.EmitP (CwSOp::Init, &code_.Keep (declaration.type), place);
    variables_.push_back ({declaration.name, declaration.type, place, nullptr, &declaration, code_.Here ()});
}

void CwSLowerer::Declare (std::span<CwSVarDecl* const> locals)
{
    for (const CwSVarDecl* const local : locals)
    {
        const At at (code_, *local);
        Declare (*local, IsSetFirst (*local));
    }
}

// Variables whose part of the function has ended give up what they hold.
void CwSLowerer::Forget (std::size_t count)
{
    for (; count > 0; --count)
    {
        if (const Variable& variable = variables_.back (); !CwSIsNumber (variable.type.Type ()))
            code_.EmitP (CwSOp::AssignK, code_.Literal ({}).literal, variable.place);
        Undeclare (1);
    }
}

void CwSLowerer::Undeclare (std::size_t count)
{
    for (; count > 0; --count)
    {
        const Variable& variable = variables_.back ();
        if (variable.declaration)
            code_.Body ().names.push_back (
                {variable.name, variable.type, variable.place, variable.from, code_.Here ()});
        if (indexed_ == variables_.size ())
        {
            places_[variable.name].pop_back ();
            --indexed_;
        }
        variables_.pop_back ();
    }
}

// ---- Code

void CwSLowerer::Discard (const CwSExpr& expression)
{
    const Temporaries used (code_);
    code_.Free (Lower (expression));
}

CwSLowerer::Value CwSLowerer::RaiseText (int id, std::string text, std::string explanation)
{
    if (CwSCheck* const check = Check ())
        check->Raised (id, text, explanation);
    code_.EmitP (CwSOp::Raise, &code_.Keep (CwSKnownError {id, std::move (text), false, std::move (explanation)}));
    return code_.Nothing ();
}

// What comes next is an error in a callback, as long as no other one has run inside of it.
void CwSLowerer::ForbidInCallback (int id, const CuText& text)
{
    if (!function_ || !function_->node->isCallback)
        return;
    std::string line (CuPickText (text));
    if (CwSCheck* const check = Check ())
        check->Raised (id, line, {});
    code_.EmitP (CwSOp::CheckCallback, &code_.Keep (CwSKnownError {id, std::move (line)}));
}

// ---- Measuring

CwSPlace CwSLowerer::StartStep ()
{
    const CwSPlace start = machine_.IsMeasured () ? code_.ReserveNumber () : CwSNowhere;
    RestartStep (start);
    return start;
}

void CwSLowerer::RestartStep (CwSPlace start)
{
    if (start != CwSNowhere)
        code_.Emit (CwSOp::Mark, start);
}

void CwSLowerer::EndStep (CwSPlace start, int kind, std::string_view name)
{
    if (start != CwSNowhere)
        code_.EmitP (CwSOp::Measure, &code_.Keep (CwSMeasured {kind, std::string (name)}), start);
}

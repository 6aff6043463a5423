// Statements, choices and loops.
#include "script/engine/CwSLower.h"
#include "script/engine/CwScriptProfiler.h"

#include <algorithm>

// Turns the statements of a script into instructions that are appended to code_ in script order.
// One switch sends a statement to the method for its kind, and bodies come back through the same
// entry, so nesting in the script becomes recursion here. Choices and loops are built from labels:
// jumps are emitted towards a label that is bound once its place is reached. While a loop's body
// is lowered, loops_ holds its end label and the depth of cleanups_, which the statements that
// leave a loop look up. Temporary places are given back before a body is lowered, so whatever must
// outlive a pass needs a lasting place.
void CwSLowerer::Lower (CwSStmnts statements)
{
    for (const CwSStmnt& statement : statements)
        Lower (statement);
}

void CwSLowerer::Lower (const CwSStmnt& statement)
{
    const At at (code_, statement);
    const Temporaries used (code_);
    std::vector<CwSBody::Statement>& statements = code_.Body ().statements;
    // The entry is found again by index, since nested statements are appended to the same vector
    // and may move its elements.
    const std::size_t number = statements.size ();
    // The end of the range stays 0 until the statement has been lowered.
    statements.push_back ({code_.Here (), 0, &statement});
    if (machine_.IsDebugged ())
        code_.Emit (CwSOp::Debug);

    // Stays CwSNowhere unless breakOnFinish_ is set. The same place then links the FinishNote in
    // front of the statement with the FinishCheck behind it.
    CwSPlace note = CwSNowhere;
    if (breakOnFinish_ != CwSNowhere)
        code_.Emit (CwSOp::FinishNote, note = code_.ReserveNumber ());

    switch (statement.type)
    {
    case CwSStmntKind::Try: LowerTry (statement.node->As<CwSTry> ()); break;
    case CwSStmntKind::Using: LowerUsing (statement.node->As<CwSUsing> ()); break;
    case CwSStmntKind::If: LowerIf (statement.node->As<CwSIf> ()); break;
    case CwSStmntKind::Select: LowerSelect (statement.node->As<CwSSelect> ()); break;
    case CwSStmntKind::Block: LowerBlock (statement.node->As<CwSBlock> ()); break;
    case CwSStmntKind::Loop: LowerLoop (statement.node->As<CwSLoop> ()); break;
    case CwSStmntKind::For: LowerFor (statement.node->As<CwSFor> ()); break;
    case CwSStmntKind::Assign:
    {
        const CwSPlace start = StartStep ();
        isAssigning_ = true;
        // Cleared beforehand, so that the flag read after LowerAssign tells about this assignment
        // and not about an earlier one.
        takesTime_ = false;
        LowerAssign (statement.node->As<CwSAssign> ());
        isAssigning_ = false;
        EndStep (start, CwSProfiled::Assign);
        if (takesTime_)
            code_.Emit (CwSOp::Events);
        break;
    }
    case CwSStmntKind::Call: Discard (statement.node->As<CwSFuncCall> ()); break;
    case CwSStmntKind::Return: LowerReturn (statement); break;
    case CwSStmntKind::EndLoop:
    case CwSStmntKind::EndFor:
    {
        const bool isFor = statement.type == CwSStmntKind::EndFor;
        // Searches from the innermost loop outwards for one of the same kind. An EndLoop inside a
        // For that itself stands in a Loop therefore skips the For and leaves the Loop, with the
        // cleanup depth noted when that Loop began.
        const auto loop =
            std::find_if (loops_.rbegin (), loops_.rend (), [&] (const Loop& one) { return one.isFor == isFor; });
        if (loop != loops_.rend ())
            Exit (*loop->end, loop->depth);
        else if (finallyEnd_)
            Exit (*finallyEnd_, 0);
        else
            Exit (functionEnd_, !function_->node->finallyPart.empty ());
        break;
    }
    case CwSStmntKind::End:
    case CwSStmntKind::EndAll:
        ForbidInCallback (14709, {"Die Anweisung END kann nicht innerhalb von Callbacks verwendet werden.",
                                  "Statement END cannot be used within callbacks."});
        code_.Emit (CwSOp::End, statement.type == CwSStmntKind::EndAll);
        break;
    }

    if (note != CwSNowhere)
        code_.Emit (CwSOp::FinishCheck, note, breakOnFinish_, 0);
    // A statement that emitted nothing, such as an empty block without locals, gets a Nop so that
    // its range from..to is not empty.
    if (statements[number].from == code_.Here ())
        code_.Emit (CwSOp::Nop);
    statements[number].to = code_.Here ();
}

// ---- Choices and loops

void CwSLowerer::LowerIf (const CwSIf& node)
{
    Label end;
    for (const CwSExprStmnts& part : node.parts)
    {
        Label next;
        // Comparing addresses tells the first part from the later ones, which the profiler counts
        // as ElseIf.
        JumpOnStep (*part.condition, false, next,
                    &part == node.parts.data () ? CwSProfiled::If : CwSProfiled::ElseIf);
        Lower (part.statements);
        // The last part needs no jump when no else follows, because it runs straight into the end.
        if (&part != &node.parts.back () || !node.elsePart.empty ())
            code_.EmitJump (CwSOp::Jump, end);
        code_.Bind (next);
    }
    Lower (node.elsePart);
    code_.Bind (end);
}

// The selector is calculated once, then come the jumps for the cases, then the default part, then
// the bodies of the cases. The default needs no jump of its own: it is reached when none of the
// comparisons has jumped.
void CwSLowerer::LowerSelect (const CwSSelect& node)
{
    const CwSPlace started = StartStep ();
    Temporaries used (code_);
    const Value selector = Lower (*node.selector);
    EndStep (started, CwSProfiled::Select);
    RestartStep (started);
    std::vector<Label> labels (node.cases.size ());
    std::vector<const CwSValue*> values (node.cases.size ()); // those that are known
    // Entries stay null for a case whose value is not known here, and the check receives them that
    // way.
    for (std::size_t i = 0; i < node.cases.size (); ++i)
        values[i] = JumpOnCase (selector, *node.cases[i].condition, labels[i], i == 0);
    if (CwSCheck* const check = Check ())
        check->Cases (node, values);

    Label end;
    // The parts are entered by different ways, of which one is taken at run time. Ending the step
    // and freeing the selector are therefore emitted in front of each part, and before its
    // statements, so that the selector is not held while they run.
    const auto lowerPart = [&] (CwSStmnts statements)
    {
        used.GiveBack ();
        EndStep (started, CwSProfiled::Case);
        code_.Free (selector);
        Lower (statements);
    };
    lowerPart (node.defaultPart);
    for (std::size_t i = 0; i < node.cases.size (); ++i)
    {
        // Keeps the part before, at first the default, from running into this case. The last case
        // falls through to the end.
        code_.EmitJump (CwSOp::Jump, end);
        code_.Bind (labels[i]);
        lowerPart (node.cases[i].statements);
    }
    code_.Bind (end);
}

// What a CASE stands for: a constant. Nothing after an error that is raised.
std::optional<CwSLowerer::Value> CwSLowerer::CaseValue (const CwSExpr& condition)
{
    // A list of values is a literal too, but is no single value to compare with, so it ends in the
    // error below.
    if (condition.kind == CwSNodeKind::Lit && condition.As<CwSLit> ().type != CwSLitKind::ValueList)
        return code_.Literal (CwSLiteralValue (condition.As<CwSLit> ()));
    // A name is accepted if it is plain and stands for a constant. Its value may have no literal,
    // which JumpOnCase has to allow for.
    if (condition.kind == CwSNodeKind::VarAccess && condition.As<CwSVarAccess> ().IsPlain () &&
        IsConstant (condition.As<CwSVarAccess> ().elements[0].name))
        return Lower (condition);
    Raise (14716, {"Innerhalb der CASE-Anweisung muss ein konstanter Wert angegeben werden; Ausdrücke, "
                   "Funktionsaufrufe, Variablen usw. sind an dieser Position nicht erlaubt",
                   "Within the CASE statement a constant value must be provided; expressions, function calls, "
                   "variables etc. are not allowed at this position"});
    return std::nullopt;
}

// Gives the value to compare with, if it is known.
const CwSValue* CwSLowerer::JumpOnCase (const Value& selector, const CwSExpr& condition, Label& target, bool isFirst)
{
    const At at (code_, condition);
    Temporaries compared (code_);
    const auto value = CaseValue (condition);
    // The error has been raised already, so no jump is emitted for this case and its value counts
    // as unknown.
    if (!value)
        return nullptr;
    const std::int64_t number = value->literal && value->Is (CwSType::Integer) ? value->literal->GetInteger () : 0;
    if (selector.Is (CwSType::Integer) && value->Is (CwSType::Integer) && number == std::int32_t (number))
        code_.EmitJump (CwSOp::JumpEqualK, target, code_.AsNumber (selector), 0, static_cast<std::int32_t> (number));
    else if (selector.Is (CwSType::String) && !selector.literal && value->literal &&
             value->literal->Is (CwSType::String)) // a check knows no constant that is calculated
        code_.JumpOnText (selector.place, value->literal->GetText (), target, isFirst);
    else
    {
        // The selector is used again, so the comparison only looks at it.
        Value left = selector;
        left.isOwned = false;
        const Value result = General (CwSOp::Compare, CwSOperator::Equal, left, *value, compared, CwSType::Bool);
        code_.EmitJump (CwSOp::JumpTrue, target, result.place);
    }
    // Null for a constant without a literal, although the comparison for it has been emitted.
    return value->literal;
}

// The condition stands at the end, wherever the script has it: one instruction tests it and goes back. One that comes
// first also stands in front of the loop.
void CwSLowerer::LowerLoop (const CwSLoop& node)
{
    const bool isWhile = node.type == CwSLoopKind::WhileFirst || node.type == CwSLoopKind::WhileLast;
    const bool isFirst = node.type == CwSLoopKind::WhileFirst || node.type == CwSLoopKind::UntilFirst;
    Label start, end;
    // The front test leaves the loop and the one at the end goes back, so their senses are
    // opposite. With UNTIL the front jumps to the end on true and the back jumps to the start on
    // false. When there is a check, the front test is left out and the condition is lowered just
    // once.
    if (isFirst && !Check ())
        JumpOnStep (*node.body.condition, !isWhile, end, CwSProfiled::Loop);
    else
        code_.Emit (CwSOp::Nop); // the statement's own: the loop does not come back to it
    code_.Bind (start);
    // The pointer to the local label holds good because the entry is removed before this method
    // returns.
    loops_.push_back ({false, &end, cleanups_.size ()});
    Lower (node.body.statements);
    if (node.type == CwSLoopKind::Endless)
        code_.EmitJump (CwSOp::Jump, start);
    else
        JumpOnStep (*node.body.condition, isWhile, start, CwSProfiled::Loop);
    code_.Bind (end);
    loops_.pop_back ();
}

void CwSLowerer::LowerFor (const CwSFor& node)
{
    const At at (code_, node);
    // The flag is true for a counting loop whose start is a literal, since such a start cannot
    // read the variable.
    if (node.declaration) // a first value that is no constant could ask for it
        Declare (*node.declaration, node.type == CwSForKind::Count && SingleLiteral (*node.start));
    const std::string_view name = StripStructNameSuffix (node.variable);
    const auto variable = FindVariable (node.variable);
    // Void means that the type of the variable is not restricted at this point, which applies to
    // loops over the elements of a container.
    const CwSType needed = node.type == CwSForKind::Count        ? CwSType::Integer
                           : node.type == CwSForKind::Repository ? CwSType::RepoLink
                                                                 : CwSType::Void;
    if (!variable)
        Raise (14649, {"Undefinierte Variable \"[*]\"", "Undefined variable \"[*]\""}, name);
    else if (variable->global && variable->global->isConst)
        Raise (14649, {"Der Wert einer Konstanten kann nicht geändert werden", "Cannot change a constant value"});
    else if (needed != CwSType::Void && variable->type.Type () != needed)
        Raise (
            14649,
            {"Die Schleifenvariable \"[*]\" ist nicht vom Typ [*]", "The loop variable \"[*]\" is not of type [*]"},
            name, GetTypeCodeName (needed));
    else if (node.type == CwSForKind::Count)
        LowerCount (node, *variable);
    else
        LowerEach (node, *variable);

    // Comes after the error branches as well, so that a variable declared by the loop is forgotten
    // in those cases too.
    Forget (node.declaration ? 1 : 0);
}

void CwSLowerer::LowerForCondition (const CwSFor& node, Label& end)
{
    // A WHILE condition leaves on false and an UNTIL condition on true. Without a condition
    // nothing is emitted.
    if (node.condition)
        JumpOn (*node.condition, !node.isWhile, end);
}

void CwSLowerer::LowerPasses (const CwSFor& node, const Count& count, std::int32_t global, Label& end)
{
    const auto from = code_.Here ();
    loops_.push_back ({true, &end, cleanups_.size ()});
    Lower (node.body);
    loops_.pop_back ();
    // The region covers the body alone and names the places of counter and step. For a step of one
    // CwSNowhere stands in, as count.step need not have been loaded. `global` is -1 for a local
    // variable.
    if (!node.declaration) // nobody sees the others afterwards
        code_.Body ().regions.push_back ({from, code_.Here (), global, CwSBody::RegionKind::Pass, count.counter,
                                          count.isOne ? CwSNowhere : count.step});
}

// Most loops have a local variable and an end that only has to be calculated, by the code since `from`. Doing that once
// more and the step to the next pass are all that stands between two passes.
void CwSLowerer::LowerPlainCount (const CwSFor& node, const Count& count, const Value& last, CwSPlace lastPlace,
                                  std::int32_t from, Label& end)
{
    // Taken before the LoadK below, so that the repeated stretch holds the calculation of the end
    // and not the loading of a constant.
    const std::int32_t to = code_.Here ();
    const std::int64_t number = last.literal ? last.literal->GetInteger () : 0;
    const auto small = static_cast<std::int32_t> (number);
    // A literal end that fits in 32 bits, with a step of one, goes into the instructions
    // themselves and needs no place.
    const bool isSmall = last.literal && count.isOne && number == small;
    const CwSPlace bound = last.literal && !isSmall ? lastPlace : last.place;
    if (last.literal && !isSmall)
        code_.EmitK (CwSOp::LoadK, number, bound);
    const CwSLit* const first = SingleLiteral (*node.start);
    // FOR 1 to 10 is known to run at least once and gets no test in front. FOR 5 to 3 gets the
    // JumpGreaterK, which leaves at once because 5 is greater than 3.
    const bool isEntered = isSmall && first && first->type == CwSLitKind::Integer && first->integer <= small;
    if (isSmall && !isEntered)
        code_.EmitJump (CwSOp::JumpGreaterK, end, count.counter, 0, small);
    else if (!isSmall && count.isOne)
        code_.EmitJump (CwSOp::JumpLess, end, bound, count.counter);
    else if (!isSmall)
        code_.EmitJump (CwSOp::ForTest, end, count.counter, bound, 0, count.step);

    Label start;
    code_.Bind (start);
    LowerPasses (node, count, -1, end);
    // The end may be left uncalculated only if it stands in its lasting place, its code is fixed
    // and nobody debugs. Otherwise the body may have reused the temporary place or changed what
    // the end depends on.
    if (last.place != lastPlace || machine_.IsDebugged () || !code_.IsFixed (from, to))
        code_.Repeat (from, to);
    if (isSmall)
        code_.EmitJump (CwSOp::ForNextK, start, count.counter, 0, small);
    else if (count.isOne)
        code_.EmitJump (CwSOp::ForNext, start, count.counter, bound);
    else
        code_.EmitJump (CwSOp::ForNextStep, start, count.counter, bound, 0, count.step);
    code_.Bind (end);
}

void CwSLowerer::LowerCount (const CwSFor& node, const Variable& variable)
{
    // A global variable is read and written around each test.
    const CwSPlace counter = variable.global ? code_.LastingNumber () : variable.place;
    const auto reach = [&] (CwSOp end)
    {
        if (!variable.global)
            return;
        code_.EmitP (CwSOp::AtGlobal, &variable.global->value);
        code_.EmitEnd (end, counter);
    };

    const CwSPlace started = StartStep ();
    Temporaries used (code_);
    Into (*node.start, CwSType::Integer, counter);
    used.GiveBack ();
    // The start value is stored before step and end are calculated, so expressions there that read
    // the global variable see it.
    reach (CwSOp::SetNumber);
    const CwSLit* const step = node.step ? SingleLiteral (*node.step) : nullptr;
    // A step that is an expression is not taken for one, even if it would yield 1 at run time.
    const bool isOne = !node.step || (step && step->type == CwSLitKind::Integer && step->integer == 1);
    const Count count {counter, code_.LastingNumber (), isOne};
    if (!isOne)
        Into (*node.step, CwSType::Integer, count.step);
    used.GiveBack ();
    EndStep (started, CwSProfiled::ForStart);

    // The end is read anew for each pass.
    Label test, end;
    // With a global variable the end is used up by the test of the same pass, so a temporary place
    // will do. The plain loop may keep it across passes and needs a lasting one.
    const CwSPlace lastPlace = variable.global ? code_.ReserveNumber () : code_.LastingNumber ();
    code_.Bind (test);
    RestartStep (started);
    const std::int32_t from = code_.Here ();
    const Value last = Lower (*node.end, lastPlace);
    // The short form needs a local variable, no extra condition, no profiled step and an integer
    // end whose code can be repeated. The code for the end is already emitted and serves both
    // forms.
    if (!variable.global && !node.condition && started == CwSNowhere && last.Is (CwSType::Integer) &&
        code_.IsRepeatable (from, code_.Here (), counter))
    {
        used.GiveBack ();
        return LowerPlainCount (node, count, last, lastPlace, from, end);
    }

    Put (last, CwSType::Integer, lastPlace);
    // Loaded this late because the short form with a step of one does not read the place.
    if (isOne)
        code_.EmitK (CwSOp::LoadK, 1, count.step);
    const auto global = code_.Here (); // where the code gets at the variable
    reach (CwSOp::GetNumber);
    code_.EmitJump (CwSOp::ForTest, end, counter, lastPlace, 0, count.step);
    used.GiveBack ();
    LowerForCondition (node, end);
    EndStep (started, CwSProfiled::For);
    LowerPasses (node, count, variable.global ? global : -1, end);
    // The body may have assigned to the global variable, so it is read again before the step. If
    // ForStep jumps to the end, the SetNumber behind it is skipped and the variable keeps its
    // value.
    reach (CwSOp::GetNumber);
    code_.EmitJump (CwSOp::ForStep, end, counter, count.step);
    reach (CwSOp::SetNumber);
    code_.EmitJump (CwSOp::Jump, test);
    code_.Bind (end);
}

void CwSLowerer::LowerEach (const CwSFor& node, const Variable& variable)
{
    const CwSPlace container = code_.LastingValue ();
    const CwSPlace position = code_.LastingNumber ();
    // Must directly follow the position: the test further down addresses it as position + 1.
    code_.LastingNumber (); // the count, beside the position
    const CwSPlace started = StartStep ();
    Temporaries used (code_);
    const bool isRepository = node.type == CwSForKind::Repository;

    const Value value = isRepository ? Value {variable.type, variable.place} : Lower (*node.container);
    // Stays empty if the container's type is unknown or generic. For a map the loop yields the
    // keys. An empty type rules out fetching straight into the variable unless that has no type
    // either.
    const Type elements = !value.type                           ? Type ()
                          : value.type->Type () == CwSType::Map ? Type (value.type->GetKeyType ())
                          : value.type->IsGenericContainer ()   ? Type ()
                                                                : Type (value.type->GetElementType ());
    const CwSPlace taken = code_.ReserveValue ();
    if (isRepository && variable.global)
    {
        code_.EmitP (CwSOp::AtGlobal, &variable.global->value);
        code_.Emit (CwSOp::GetValue, taken);
    }
    else
        code_.PutTagged (value, taken);
    // The loop works on its own place from here on, so the container expression is calculated once
    // and not for each pass.
    code_.Emit (CwSOp::AssignTaken, container, taken);
    if (node.startNode)
        Into (*node.startNode, CwSType::Integer, position);
    // The instruction refers to this description by pointer, so code_ has to keep it beyond this
    // method.
    const CwSEach& each = code_.Keep (CwSEach {variable.type, node.startNode != nullptr, isRepository});
    code_.EmitP (CwSOp::EachStart, &each, container, position);
    if (CwSCheck* const check = isRepository ? nullptr : Check ())
        check->Each (Seen (value), each);
    used.GiveBack ();
    EndStep (started, CwSProfiled::ForStart);

    Label start, body, end;
    code_.Bind (start);
    RestartStep (started);
    if (isRepository) // whose condition looks at the line of the pass
    {
        code_.EmitJump (CwSOp::EachNext, end, container, position);
        LowerForCondition (node, end);
    }
    else
    {
        // A condition sees the variable of the pass before, but is only looked at when there is a further element. It
        // comes before that is fetched, since the body may have removed it.
        const CwSType type = value.type ? value.type->Type () : CwSType::Void;
        const bool isCounted = type == CwSType::List || type == CwSType::Array || type == CwSType::Table;
        if (node.condition && isCounted)
        {
            Label more;
            // Leaves without looking at the condition once the position has reached the count:
            // with 3 elements, position 2 goes on and position 3 ends the loop.
            code_.EmitJump (CwSOp::JumpLess, more, position, position + 1);
            code_.EmitJump (CwSOp::Jump, end);
            code_.Bind (more);
            LowerForCondition (node, end);
        }
        // Without a count, as with a map, a further element can only be found by fetching it. It
        // waits in a temporary while the condition still sees the old value of the variable.
        const bool isAsked = node.condition && !isCounted;
        // Fetching straight into the variable needs the same type, a local variable and no
        // condition that must see the old value first.
        const bool isDirect = !isAsked && IsSame (elements, variable.type) && !variable.global;
        const CwSPlace element = isDirect ? variable.place : code_.ReserveValue ();
        const CwSEachTo to = !isDirect                             ? CwSEachTo::Temporary
                             : CwSIsNumber (variable.type.Type ()) ? CwSEachTo::Number
                                                                   : CwSEachTo::Variable;
        code_.EmitJump (CwSOp::EachNext, end, container, position, static_cast<std::int32_t> (to), element);
        code_.Bind (body);
        if (!isDirect)
        {
            const Value found = code_.Temporary (std::nullopt, element);
            if (isAsked)
            {
                Label pass;
                JumpOn (*node.condition, node.isWhile, pass);
                // The element was fetched but will not be stored, so it has to be freed before the
                // loop is left.
                code_.Emit (CwSOp::Free, element);
                code_.EmitJump (CwSOp::Jump, end);
                code_.Bind (pass);
            }
            if (variable.global)
            {
                code_.EmitP (CwSOp::AtGlobal, &variable.global->value);
                code_.Emit (CwSOp::SetAny, element, true);
            }
            else
                Store (found, variable);
        }
    }
    used.GiveBack ();
    EndStep (started, CwSProfiled::For);
    loops_.push_back ({true, &end, cleanups_.size ()});
    Lower (node.body);
    loops_.pop_back ();
    // The label `body` is not bound for a repository, so that loop goes back with a plain jump.
    if (isRepository)
        code_.EmitJump (CwSOp::Jump, start);
    else
        code_.EmitAgain (start, body);
    code_.Bind (end);
    // Overwrites the container so that its lasting place does not hold on to it. Standing behind
    // the label, this also runs when the body leaves through the end of the loop.
    code_.EmitP (CwSOp::AssignK, code_.Literal ({}).literal, container);
}

void CwSLowerer::LowerBlock (const CwSBlock& node)
{
    Declare (node.locals);
    Lower (node.statements);
    // Must match the number declared above, or names of an outer block would be forgotten or
    // locals of this one stay visible.
    Forget (node.locals.size ());
}

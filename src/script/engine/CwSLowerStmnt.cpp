// Statements, choices and loops.
#include "script/engine/CwSLower.h"
#include "script/engine/CwScriptProfiler.h"

#include <algorithm>

void CwSLowerer::Lower (CwSStmnts statements)
{
    for (const CwSStmnt& statement : statements)
        Lower (statement);
}

void CwSLowerer::Lower (const CwSStmnt& statement)
{
    const At at (*this, statement);
    const Temporaries used (*this);
    const std::size_t number = body_->statements.size ();
    body_->statements.push_back ({Here (), 0, &statement});
    if (machine_.IsDebugged ())
        Emit (CwSOp::Debug);

    CwSPlace note = CwSNowhere;
    if (breakOnFinish_ != CwSNowhere)
        Emit (CwSOp::FinishNote, note = ReserveNumber ());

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
        LowerAssign (statement.node->As<CwSAssign> ());
        EndStep (start, CwSProfiled::Assign);
        break;
    }
    case CwSStmntKind::Call: Discard (statement.node->As<CwSFuncCall> ()); break;
    case CwSStmntKind::Return: LowerReturn (statement); break;
    case CwSStmntKind::EndLoop:
    case CwSStmntKind::EndFor:
    {
        const bool isFor = statement.type == CwSStmntKind::EndFor;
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
        Emit (CwSOp::End, statement.type == CwSStmntKind::EndAll);
        break;
    }

    if (note != CwSNowhere)
        Emit (CwSOp::FinishCheck, note, breakOnFinish_, 0);
    if (body_->statements[number].from == Here ())
        Emit (CwSOp::Nop);
    body_->statements[number].to = Here ();
}

// ---- Choices and loops

void CwSLowerer::LowerIf (const CwSIf& node)
{
    Label end;
    for (const CwSExprStmnts& part : node.parts)
    {
        Label next;
        JumpOnStep (*part.condition, false, next,
                    &part == node.parts.data () ? CwSProfiled::If : CwSProfiled::ElseIf);
        Lower (part.statements);
        if (&part != &node.parts.back () || !node.elsePart.empty ())
            EmitJump (CwSOp::Jump, end);
        Bind (next);
    }
    Lower (node.elsePart);
    Bind (end);
}

void CwSLowerer::LowerSelect (const CwSSelect& node)
{
    const CwSPlace started = StartStep ();
    Temporaries used (*this);
    const Value selector = Lower (*node.selector);
    EndStep (started, CwSProfiled::Select);
    RestartStep (started);
    std::vector<Label> labels (node.cases.size ());
    std::vector<const CwSValue*> values (node.cases.size ()); // those that are known
    struct TextCase
    {
        CwSTextChoices* choices;
        std::size_t position, label;
        std::int32_t at;
    };
    std::vector<TextCase> texts;
    for (std::size_t i = 0; i < node.cases.size (); ++i)
    {
        const CwSExpr& condition = *node.cases[i].condition;
        const At at (*this, condition);
        Temporaries compared (*this);
        Value value;
        if (condition.kind == CwSNodeKind::Lit && condition.As<CwSLit> ().type != CwSLitKind::ValueList)
            value = Literal (CwSLiteralValue (condition.As<CwSLit> ()));
        else if (condition.kind == CwSNodeKind::VarAccess && condition.As<CwSVarAccess> ().IsPlain () &&
                 IsConstant (condition.As<CwSVarAccess> ().elements[0].name))
            value = Lower (condition);
        else
        {
            Raise (14716,
                   {"Innerhalb der CASE-Anweisung muss ein konstanter Wert angegeben werden; Ausdrücke, "
                    "Funktionsaufrufe, Variablen usw. sind an dieser Position nicht erlaubt",
                    "Within the CASE statement a constant value must be provided; expressions, function calls, "
                    "variables etc. are not allowed at this position"});
            continue;
        }
        values[i] = value.literal;
        const std::int64_t number = value.literal && value.Is (CwSType::Integer) ? value.literal->GetInteger () : 0;
        if (selector.Is (CwSType::Integer) && value.Is (CwSType::Integer) && number == std::int32_t (number))
        {
            EmitJump (CwSOp::JumpEqualK, labels[i], AsNumber (selector), 0, static_cast<std::int32_t> (number));
            continue;
        }
        if (selector.Is (CwSType::String) && !selector.literal && value.literal && value.Is (CwSType::String))
        {
            if (texts.empty () || texts.back ().at + 1 != Here ())
                EmitP (CwSOp::SelectText, &body_->choices.emplace_back (), selector.place);
            CwSTextChoices& choices = body_->choices.back ();
            const CwSText& text = value.literal->GetText ();
            texts.push_back ({&choices, choices.size (), i, Here () - 1});
            choices.push_back ({&text, text.Hash (), 0});
            continue;
        }
        // The selector is used again, so the comparison only looks at it.
        Value left = selector;
        left.isOwned = false;
        const Value result = General (CwSOp::Compare, CwSOperator::Equal, left, value, compared, CwSType::Bool);
        EmitJump (CwSOp::JumpTrue, labels[i], result.place);
    }

    if (CwSCheck* const check = Check ())
        check->Cases (node, values);

    Label end;
    const auto lowerPart = [&] (CwSStmnts statements)
    {
        used.GiveBack ();
        EndStep (started, CwSProfiled::Case);
        Free (selector);
        Lower (statements);
    };
    lowerPart (node.defaultPart);
    for (std::size_t i = 0; i < node.cases.size (); ++i)
    {
        EmitJump (CwSOp::Jump, end);
        Bind (labels[i]);
        lowerPart (node.cases[i].statements);
    }
    Bind (end);
    for (const TextCase& text : texts)
        (*text.choices)[text.position].distance = labels[text.label].target - text.at;
}

// The condition stands at the end, wherever the script has it: one instruction tests it and goes back. One that comes
// first also stands in front of the loop.
void CwSLowerer::LowerLoop (const CwSLoop& node)
{
    const bool isWhile = node.type == CwSLoopKind::WhileFirst || node.type == CwSLoopKind::WhileLast;
    const bool isFirst = node.type == CwSLoopKind::WhileFirst || node.type == CwSLoopKind::UntilFirst;
    Label start, end;
    if (isFirst && !Check ())
        JumpOnStep (*node.body.condition, !isWhile, end, CwSProfiled::Loop);
    else
        Emit (CwSOp::Nop); // the statement's own: the loop does not come back to it
    Bind (start);
    loops_.push_back ({false, &end, cleanups_.size ()});
    Lower (node.body.statements);
    if (node.type == CwSLoopKind::Endless)
        EmitJump (CwSOp::Jump, start);
    else
        JumpOnStep (*node.body.condition, isWhile, start, CwSProfiled::Loop);
    Bind (end);
    loops_.pop_back ();
}

void CwSLowerer::LowerFor (const CwSFor& node)
{
    const At at (*this, node);
    if (node.declaration) // a first value that is no constant could ask for it
        Declare (*node.declaration, node.type == CwSForKind::Count && SingleLiteral (*node.start));
    const std::string_view name = StripStructNameSuffix (node.variable);
    const auto variable = FindVariable (node.variable);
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

    if (!node.declaration)
        return;
    Forget (variables_.back ());
    Undeclare (1);
}

// A variable whose part of the function has ended gives up what it holds.
void CwSLowerer::Forget (const Variable& variable)
{
    if (!CwSIsNumber (variable.type.Type ()))
        EmitP (CwSOp::AssignK, Literal ({}).literal, variable.place);
}

void CwSLowerer::LowerForCondition (const CwSFor& node, Label& end)
{
    if (node.condition)
        JumpOn (*node.condition, !node.isWhile, end);
}

namespace
{
// How many places a calculation reads that nothing can stop, from b on; -1 for all other instructions.
int readPlaces (CwSOp op) noexcept
{
    switch (op)
    {
    case CwSOp::LoadK: return 0;
    case CwSOp::AddIK:
    case CwSOp::SubIK:
    case CwSOp::MulIK:
    case CwSOp::DivIK:
    case CwSOp::ModIK:
    case CwSOp::ShareIK:
    case CwSOp::RestIK:
    case CwSOp::MulAddKK: return 1;
    case CwSOp::AddI:
    case CwSOp::SubI:
    case CwSOp::MulI:
    case CwSOp::MulAddIK: return 2;
    default: return -1;
    }
}
}

// Whether the code only calculates, and gives the same before and after the counter has gone on.
bool CwSLowerer::IsRepeatable (std::int32_t from, std::int32_t to, CwSPlace counter) const
{
    return std::all_of (body_->code.begin () + from, body_->code.begin () + to,
                        [&] (const CwSInstruction& one)
                        {
                            switch (one.op)
                            {
                            case CwSOp::Length: return !one.c; // of a variable
                            case CwSOp::CountIn:
                            case CwSOp::AtGlobal:
                            case CwSOp::Count:
                            case CwSOp::GetGlobal: return true;
                            default: break;
                            }
                            const int read = readPlaces (one.op);
                            return read >= 0 && !(read > 0 && one.b == counter) && !(read > 1 && one.c == counter);
                        });
}

// Whether it gives the same behind the body of the loop too, since nothing there changes the variables that it reads.
bool CwSLowerer::IsFixed (std::int32_t from, std::int32_t to) const
{
    const auto isChanged = [&] (CwSPlace place)
    {
        const auto changes = [&] (const CwSInstruction& one)
        {
            const bool isJump = one.op >= CwSOp::Jump && one.op <= CwSOp::JumpGreaterEqualFK;
            return (one.a == place && !isJump) || (one.op == CwSOp::EachNext && one.c == place);
        };
        return place < firstTemporary_ && (place == body_->lastErrorNumber ||
                                           std::any_of (body_->code.begin () + to, body_->code.end (), changes));
    };
    return !machine_.IsDebugged () && std::all_of (body_->code.begin () + from, body_->code.begin () + to,
                                                   [&] (const CwSInstruction& one)
                                                   {
                                                       const int read = readPlaces (one.op);
                                                       return read >= 0 && !(read > 0 && isChanged (one.b)) &&
                                                              !(read > 1 && isChanged (one.c));
                                                   });
}

void CwSLowerer::Repeat (std::int32_t from, std::int32_t to)
{
    for (std::int32_t i = from; i < to; ++i)
    {
        const At at (*this, *body_->nodes[i]);
        const CwSInstruction instruction = body_->code[i];
        body_->code[Emit (instruction.op)] = instruction;
    }
}

void CwSLowerer::LowerPasses (const CwSFor& node, const Count& count, std::int32_t global, Label& end)
{
    const auto from = Here ();
    loops_.push_back ({true, &end, cleanups_.size ()});
    Lower (node.body);
    loops_.pop_back ();
    if (!node.declaration) // nobody sees the others afterwards
        body_->regions.push_back (
            {from, Here (), global, CwSBody::RegionKind::Pass, count.counter, count.isOne ? CwSNowhere : count.step});
}

// Most loops have a local variable and an end that only has to be calculated, by the code since `from`. Doing that once
// more and the step to the next pass are all that stands between two passes.
void CwSLowerer::LowerPlainCount (const CwSFor& node, const Count& count, const Value& last, CwSPlace lastPlace,
                                  std::int32_t from, Label& end)
{
    const std::int32_t to = Here ();
    const std::int64_t number = last.literal ? last.literal->GetInteger () : 0;
    const auto small = static_cast<std::int32_t> (number);
    const bool isSmall = last.literal && count.isOne && number == small;
    const CwSPlace bound = last.literal && !isSmall ? lastPlace : last.place;
    if (last.literal && !isSmall)
        EmitK (CwSOp::LoadK, number, bound);
    const CwSLit* const first = SingleLiteral (*node.start);
    const bool isEntered = isSmall && first && first->type == CwSLitKind::Integer && first->integer <= small;
    if (isSmall && !isEntered)
        EmitJump (CwSOp::JumpGreaterK, end, count.counter, 0, small);
    else if (!isSmall && count.isOne)
        EmitJump (CwSOp::JumpLess, end, bound, count.counter);
    else if (!isSmall)
        EmitJump (CwSOp::ForTest, end, count.counter, bound, 0, count.step);

    Label start;
    Bind (start);
    LowerPasses (node, count, -1, end);
    if (last.place != lastPlace || !IsFixed (from, to))
        Repeat (from, to);
    if (isSmall)
        EmitJump (CwSOp::ForNextK, start, count.counter, 0, small);
    else if (count.isOne)
        EmitJump (CwSOp::ForNext, start, count.counter, bound);
    else
        EmitJump (CwSOp::ForNextStep, start, count.counter, bound, 0, count.step);
    Bind (end);
}

void CwSLowerer::LowerCount (const CwSFor& node, const Variable& variable)
{
    // A global variable is read and written around each test.
    const CwSPlace counter = variable.global ? LastingNumber () : variable.place;
    const auto load = [&]
    {
        if (!variable.global)
            return;
        EmitP (CwSOp::AtGlobal, &variable.global->value);
        EmitEnd (CwSOp::GetNumber, counter);
    };
    const auto store = [&]
    {
        if (!variable.global)
            return;
        EmitP (CwSOp::AtGlobal, &variable.global->value);
        EmitEnd (CwSOp::SetNumber, counter);
    };

    const CwSPlace started = StartStep ();
    Temporaries used (*this);
    Into (*node.start, CwSType::Integer, counter);
    used.GiveBack ();
    store ();
    const CwSLit* const step = node.step ? SingleLiteral (*node.step) : nullptr;
    const bool isOne = !node.step || (step && step->type == CwSLitKind::Integer && step->integer == 1);
    const Count count {counter, LastingNumber (), isOne};
    if (!isOne)
        Into (*node.step, CwSType::Integer, count.step);
    used.GiveBack ();
    EndStep (started, CwSProfiled::ForStart);

    // The end is read anew for each pass.
    Label test, end;
    const CwSPlace lastPlace = variable.global ? ReserveNumber () : LastingNumber ();
    Bind (test);
    RestartStep (started);
    const std::int32_t from = Here ();
    const Value last = Lower (*node.end, lastPlace);
    if (!variable.global && !node.condition && started == CwSNowhere && last.Is (CwSType::Integer) &&
        IsRepeatable (from, Here (), counter))
    {
        used.GiveBack ();
        return LowerPlainCount (node, count, last, lastPlace, from, end);
    }

    Put (last, CwSType::Integer, lastPlace);
    if (isOne)
        EmitK (CwSOp::LoadK, 1, count.step);
    const auto global = Here (); // where the code gets at the variable
    load ();
    EmitJump (CwSOp::ForTest, end, counter, lastPlace, 0, count.step);
    used.GiveBack ();
    LowerForCondition (node, end);
    EndStep (started, CwSProfiled::For);
    LowerPasses (node, count, variable.global ? global : -1, end);
    load ();
    EmitJump (CwSOp::ForStep, end, counter, count.step);
    store ();
    EmitJump (CwSOp::Jump, test);
    Bind (end);
}

void CwSLowerer::LowerEach (const CwSFor& node, const Variable& variable)
{
    const CwSPlace container = LastingValue ();
    const CwSPlace position = LastingNumber ();
    LastingNumber (); // the count, beside the position
    const CwSPlace started = StartStep ();
    Temporaries used (*this);
    const bool isRepository = node.type == CwSForKind::Repository;

    const Value value = isRepository ? Value {variable.type, variable.place} : Lower (*node.container);
    const Type elements = !value.type                           ? Type ()
                          : value.type->Type () == CwSType::Map ? Type (value.type->GetKeyType ())
                          : value.type->IsGenericContainer ()   ? Type ()
                                                                : Type (value.type->GetElementType ());
    const CwSPlace taken = ReserveValue ();
    if (isRepository && variable.global)
    {
        EmitP (CwSOp::AtGlobal, &variable.global->value);
        Emit (CwSOp::GetValue, taken);
    }
    else
        PutTagged (value, taken);
    Emit (CwSOp::AssignTaken, container, taken);
    if (node.startNode)
        Into (*node.startNode, CwSType::Integer, position);
    const CwSEach& each =
        body_->loops.emplace_back (CwSEach {variable.type, node.startNode != nullptr, isRepository});
    EmitP (CwSOp::EachStart, &each, container, position);
    if (CwSCheck* const check = isRepository ? nullptr : Check ())
        check->Each (Seen (value), each);
    used.GiveBack ();
    EndStep (started, CwSProfiled::ForStart);

    Label start, body, end;
    Bind (start);
    RestartStep (started);
    if (isRepository) // whose condition looks at the line of the pass
    {
        EmitJump (CwSOp::EachNext, end, container, position);
        LowerForCondition (node, end);
    }
    else
    {
        // A condition sees the variable of the pass before, but is only looked at when there is a further element.
        const bool isDirect = !node.condition && IsSame (elements, variable.type) && !variable.global;
        const CwSPlace element = isDirect ? variable.place : ReserveValue ();
        const CwSEachTo to = !isDirect                             ? CwSEachTo::Temporary
                             : CwSIsNumber (variable.type.Type ()) ? CwSEachTo::Number
                                                                   : CwSEachTo::Variable;
        EmitJump (CwSOp::EachNext, end, container, position, static_cast<std::int32_t> (to), element);
        Bind (body);
        if (!isDirect)
        {
            const Value found = Temporary (std::nullopt, element);
            if (node.condition)
            {
                Label pass;
                JumpOn (*node.condition, node.isWhile, pass);
                Emit (CwSOp::Free, element);
                EmitJump (CwSOp::Jump, end);
                Bind (pass);
            }
            if (variable.global)
            {
                EmitP (CwSOp::AtGlobal, &variable.global->value);
                Emit (CwSOp::SetAny, element, true);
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
    if (const CwSInstruction first = body_->code[start.target]; first.op == CwSOp::EachNext && !isRepository)
        EmitJump (CwSOp::EachAgain, body, first.a, first.b, first.jump.small, first.c);
    else
        EmitJump (CwSOp::Jump, start);
    Bind (end);
    EmitP (CwSOp::AssignK, Literal ({}).literal, container);
}

void CwSLowerer::LowerBlock (const CwSBlock& node)
{
    for (const CwSVarDecl* local : node.locals)
    {
        const At at (*this, *local);
        Declare (*local, IsSetFirst (*local));
    }
    Lower (node.statements);
    for (std::size_t i = 0; i < node.locals.size (); ++i)
    {
        Forget (variables_.back ());
        Undeclare (1);
    }
}

// Statements, loops and clean-up parts.
//
// A clean-up part (FINALLY, the releases of USING) stands in the code once. Whoever leaves the part before it, notes why
// in a cell and goes there; behind the clean-up part, the way goes on by that note: a place in the code, or the error
// that brought us here.
#include "base/CuStr.h"
#include "script/catalogue/CwSCatalogue.h"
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
    const CwSPlace mark = top_;
    const std::size_t number = body_->statements.size ();
    const auto here = [&] { return static_cast<std::int32_t> (body_->code.size ()); };
    body_->statements.push_back ({here (), 0, &statement});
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
    case CwSStmntKind::Call: Release (Lower (statement.node->As<CwSFuncCall> ())); break;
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
    if (body_->statements[number].from == here ())
        Emit (CwSOp::Nop);
    body_->statements[number].to = here ();
    top_ = mark;
}

// ---- Assignments

void CwSLowerer::LowerAssign (const CwSAssign& node)
{
    const At at (*this, node);
    const CwSAccessElem& first = node.target->elements[0];
    const bool isPlain = node.target->elements.size () == 1 && first.indices.empty ();
    if (int which; isPlain && IsSystemName (first.name, which))
        return AssignSystem (which, node);
    if (Lengthens (node))
        return LowerLengthen (node);
    if (isPlain && !FindConstant (first.name))
        if (const auto variable = FindVariable (first.name); variable && !variable->global)
            return AssignLocal (node, *variable);
    AssignElement (node);
}

void CwSLowerer::AssignSystem (int which, const CwSAssign& node)
{
    const CwSType type = which < 2 ? CwSType::Bool : which == 2 ? CwSType::String : CwSType::Integer;
    const CwSPlace place = ReserveValue ();
    const Value value = node.value ? Lower (*node.value) : Literal (CwSValue::Integer (1));
    if (node.op == CwSOperator::Assign)
        PutTagged (Converted (value, type, {}), place);
    else
    {
        const CwSPlace current = ReserveValue ();
        Emit (CwSOp::SystemGet, current, which);
        const CwSOperator op = node.op == CwSOperator::Increment   ? CwSOperator::Add
                               : node.op == CwSOperator::Decrement ? CwSOperator::Subtract
                                                                   : node.op;
        const Value result =
            General (CwSOp::Operate, op, Temporary (std::nullopt, current), value, top_, std::nullopt);
        PutTagged (Converted (result, type, {}), place);
    }
    Hold (place);
    Emit (CwSOp::SystemSet, place, which);
    Emit (CwSOp::Free, place);
    Unhold (place);
}

// s = s & x, where s is any variable, element or member. Which element it is shows when the code runs.
bool CwSLowerer::Lengthens (const CwSAssign& node)
{
    if (node.op != CwSOperator::Assign || WithoutBrackets (*node.value).kind != CwSNodeKind::MulExpr)
        return false;
    const std::span<const CwSTerm> terms = WithoutBrackets (*node.value).As<CwSMulExpr> ().terms;
    const std::span<const CwSAccessElem> target = node.target->elements;
    if (terms[0].operand->kind != CwSNodeKind::VarAccess ||
        !std::ranges::all_of (terms.subspan (1), [] (const CwSTerm& term) { return term.op == CwSOperator::Join; }) ||
        JoinsInSteps (terms))
        return false;
    const CwSVarAccess& old = terms[0].operand->As<CwSVarAccess> ();
    const CwSGlobal* const global = machine_.FindGlobal (target[0].name);
    return old.elements.size () == target.size () && CuStrIEqual (old.elements[0].name, target[0].name) &&
           (FindLocal (target[0].name) || (global && !global->isConst)) &&
           ((IsSame (TypeOfAccess (old), CwSType::String) && IsSame (TypeOfAccess (*node.target), CwSType::String)) ||
            (IsSame (TypeOfAccess (old), CwSType::Any) && IsSame (TypeOfAccess (*node.target), CwSType::Any) &&
             IsSame (TypeOf (*terms[1].operand), CwSType::String)));
}

void CwSLowerer::LowerLengthen (const CwSAssign& node)
{
    const At at (*this, *node.value);
    std::vector<Value> pieces;
    for (const CwSTerm& term : WithoutBrackets (*node.value).As<CwSMulExpr> ().terms)
        pieces.push_back (Lower (*term.operand));
    CheckPieces (pieces);
    Way way = Reach (*node.target, true);
    CwSOperands& operands = body_->operands.emplace_back ();
    for (const Value& piece : std::span (pieces).subspan (1))
        operands.push_back (Operand (piece));
    if (!way.failed)
        EmitP (CwSOp::LengthenAt, &operands, pieces[0].place);
    for (std::size_t i = pieces.size (); i-- > 0;)
        Drop (pieces[i]);
    if (!way.failed)
        ReleaseKeys (way);
}

// Any piece can join a text, but what is no text yet, or nobody knows, needs a text beside it.
bool CwSLowerer::Appends (const Type& target, const Type& piece)
{
    return IsSame (target, CwSType::String) ||
           ((!target || target->Type () == CwSType::Any) && IsSame (piece, CwSType::String));
}

// s &= x
void CwSLowerer::LowerAppend (const CwSAssign& node, CwSPlace place)
{
    const CwSPlace mark = top_;
    std::vector<Value> pieces;
    const bool isChain = node.value->kind == CwSNodeKind::MulExpr;
    const std::span<const CwSTerm> terms = isChain ? node.value->As<CwSMulExpr> ().terms : std::span<CwSTerm> ();

    // "s &= a & b" appends both, unless one of them is the text itself, or they would not join without it.
    bool isSplit = isChain && IsJoin (CwSOperator::Join, TypeOf (*terms[0].operand), TypeOf (*terms[1].operand));
    for (const CwSTerm& term : terms)
        isSplit = isSplit && (&term == terms.data () || term.op == CwSOperator::Join);
    if (isSplit && !JoinsInSteps (terms))
        for (const CwSTerm& term : terms)
            pieces.push_back (Lower (*term.operand));
    else
        pieces.push_back (Lower (*node.value));
    const bool isInside =
        pieces.size () > 1 &&
        std::ranges::any_of (pieces, [&] (const Value& piece) { return !piece.literal && piece.place == place; });

    CwSOperands& operands = body_->operands.emplace_back ();
    for (const Value& piece : pieces)
        operands.push_back (Operand (piece));
    CheckPieces (pieces);
    const CwSPlace joined = isInside ? ReserveValue () : CwSNowhere;
    if (isInside)
        EmitP (CwSOp::Join, &operands, joined);
    else
        EmitP (CwSOp::Append, &operands, place);
    for (std::size_t i = pieces.size (); i-- > 0;)
        Drop (pieces[i]);
    if (isInside)
    {
        Hold (joined);
        EmitP (CwSOp::Append, &body_->operands.emplace_back (CwSOperands {{CwSOperand::Kind::Owned, false, joined}}),
               place);
        Unhold (joined);
    }
    top_ = mark;
}

void CwSLowerer::AssignLocal (const CwSAssign& node, const Variable& variable)
{
    if (node.op == CwSOperator::Assign)
        Store (Lower (*node.value, PlaceFor (TypeOf (*node.value), variable.type, variable.place)), variable);
    else if (node.op == CwSOperator::Join && Appends (variable.type, TypeOf (*node.value)))
        LowerAppend (node, variable.place);
    else
    {
        const bool isStep = node.op == CwSOperator::Increment || node.op == CwSOperator::Decrement;
        const CwSOperator op = !isStep                             ? node.op
                               : node.op == CwSOperator::Increment ? CwSOperator::Add
                                                                   : CwSOperator::Subtract;
        const CwSPlace mark = top_;
        const Value value = isStep ? Literal (CwSValue::Integer (1)) : Lower (*node.value);
        Store (Arithmetic (op, {variable.type, variable.place}, value, mark,
                           PlaceFor (Combine (op, variable.type, value.type), variable.type, variable.place)),
               variable);
    }

    if (variable.place == body_->breakOnError && body_->breakOnError != CwSNowhere)
    {
        Label isOn;
        EmitJump (CwSOp::JumpTrue, isOn, variable.place);
        Emit (CwSOp::Try);
        Bind (isOn);
    }
}

// A number at the end of the way plus or minus one of the same type.
bool CwSLowerer::AddInPlace (CwSOperator op, const Value& value, const Type& target)
{
    const bool isSum = op == CwSOperator::Add;
    if ((!isSum && op != CwSOperator::Subtract) || !target || !IsSame (value.type, *target))
        return false;
    if (value.Is (CwSType::Integer) && value.literal)
    {
        const std::uint64_t number = value.literal->GetInteger ();
        EmitK (CwSOp::AddAtIK, static_cast<std::int64_t> (isSum ? number : 0 - number));
        return true;
    }
    if (value.literal || (!value.Is (CwSType::Float) && !(value.Is (CwSType::Integer) && isSum)))
        return false;
    Emit (value.Is (CwSType::Integer) ? CwSOp::AddAtI : isSum ? CwSOp::AddAtF : CwSOp::SubAtF, value.place);
    return true;
}

// Everything that is no local variable. The right side comes first, then the indexes, then the way to the target.
void CwSLowerer::AssignElement (const CwSAssign& node)
{
    Value value = node.value ? Lower (*node.value) : Literal (CwSValue::Integer (1));
    const CwSAccessElem& first = node.target->elements[0];
    const bool isLocal = FindLocal (first.name);
    const CwSGlobal* const global = isLocal ? nullptr : machine_.FindGlobal (first.name);
    if (!isLocal && (FindConstant (first.name) || (global && global->isConst)))
    {
        Raise (14650, {"Der Wert einer Konstanten kann nicht geändert werden", "Cannot change a constant value"});
        return Drop (value);
    }

    const Type target = TypeOfAccess (*node.target);
    const bool isNumber = target && CwSIsNumber (target->Type ());
    const auto checkFit = [&]
    {
        if (CwSCheck* const check = target && !IsSame (value.type, *target) ? Check () : nullptr)
            check->Conversion (Seen (value), *target, {});
    };
    if (node.op == CwSOperator::Assign && isNumber && !IsSame (value.type, *target))
        value = Converted (value, *target, {});
    else if (node.op == CwSOperator::Assign)
        checkFit ();
    if (value.literal && node.op == CwSOperator::Assign)
    {
        const CwSPlace place = Reserve (isNumber ? 1 : 2);
        if (isNumber)
            Put (value, *target, place);
        else
            PutTagged (value, place);
        value = Temporary (!isNumber && value.IsNumber () ? Type () : value.type, place);
    }

    Way way = Reach (*node.target, true);
    if (way.failed)
        return Drop (value);
    if (node.op != CwSOperator::Assign)
    {
        const bool isStep = node.op == CwSOperator::Increment || node.op == CwSOperator::Decrement;
        const CwSOperator op = !isStep                             ? node.op
                               : node.op == CwSOperator::Increment ? CwSOperator::Add
                                                                   : CwSOperator::Subtract;
        if (op == CwSOperator::Join && Appends (target, value.type))
        {
            CheckPieces ({&value, 1});
            EmitP (CwSOp::AppendAt, &body_->operands.emplace_back (CwSOperands {Operand (value)}));
            Drop (value);
            return ReleaseKeys (way);
        }
        if (AddInPlace (op, value, target))
            return ReleaseKeys (way);
        const CwSPlace current = Reserve (isNumber ? 1 : 2);
        Emit (isNumber ? CwSOp::GetNumber : CwSOp::GetValue, current);
        value = Arithmetic (op, Temporary (target, current), value, top_, CwSNowhere);
        checkFit ();
    }
    if (isNumber && IsSame (value.type, *target) && !value.literal)
        EmitEnd (CwSOp::SetNumber, value.place);
    else
    {
        value = AsValue (value);
        const bool isSame = target && IsSame (value.type, *target);
        Emit (!isSame         ? CwSOp::SetAny
              : value.isOwned ? CwSOp::SetTaken
                              : CwSOp::SetValue,
              value.place, value.isOwned);
        Drop (value);
    }
    ReleaseKeys (way);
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
    Value selector = Lower (*node.selector);
    EndStep (started, CwSProfiled::Select);
    RestartStep (started);
    std::vector<Label> labels (node.cases.size ());
    std::vector<const CwSValue*> values (node.cases.size ()); // those that are known
    const CwSPlace mark = top_;
    for (std::size_t i = 0; i < node.cases.size (); ++i)
    {
        const CwSExpr& condition = *node.cases[i].condition;
        const At at (*this, condition);
        Value value;
        if (const CwSLit* const literal = SingleLiteral (condition);
            literal && literal->type != CwSLitKind::ValueList)
            value = Literal (CwSLiteralValue (*literal));
        else if (condition.kind == CwSNodeKind::VarAccess && IsConstant (condition.As<CwSVarAccess> ()))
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
            selector = {selector.type, AsNumber (selector)};
            EmitJump (CwSOp::JumpEqualK, labels[i], selector.place, 0, static_cast<std::int32_t> (number));
            continue;
        }
        // The selector is used again, so the comparison only looks at it.
        Value left = selector;
        left.isOwned = false;
        const Value result = General (CwSOp::Compare, CwSOperator::Equal, left, value, top_, CwSType::Bool);
        EmitJump (CwSOp::JumpTrue, labels[i], result.place);
        top_ = std::max (mark, selector.place == CwSNowhere ? mark : static_cast<CwSPlace> (selector.place + 2));
    }

    if (CwSCheck* const check = Check ())
        check->Cases (node, values);

    const std::int32_t held = held_;
    Label end;
    EndStep (started, CwSProfiled::Case);
    Release (selector);
    Lower (node.defaultPart);
    for (std::size_t i = 0; i < node.cases.size (); ++i)
    {
        EmitJump (CwSOp::Jump, end);
        Bind (labels[i]);
        held_ = held;
        EndStep (started, CwSProfiled::Case);
        Release (selector);
        Lower (node.cases[i].statements);
    }
    Bind (end);
}

bool CwSLowerer::IsConstant (const CwSVarAccess& access)
{
    if (access.elements.size () != 1 || !access.elements[0].indices.empty () || FindLocal (access.elements[0].name))
        return false;
    const CwSGlobal* const global = machine_.FindGlobal (access.elements[0].name);
    return FindConstant (access.elements[0].name) || (global && global->isConst);
}

void CwSLowerer::LowerLoop (const CwSLoop& node)
{
    Emit (CwSOp::Nop); // the statement's own: the loop does not come back to it
    Label start, end;
    Bind (start);
    loops_.push_back ({false, &end, cleanups_.size ()});
    const auto test = [&] (bool isWhile) { JumpOnStep (*node.body.condition, !isWhile, end, CwSProfiled::Loop); };
    if (node.type == CwSLoopKind::WhileFirst || node.type == CwSLoopKind::UntilFirst)
        test (node.type == CwSLoopKind::WhileFirst);
    Lower (node.body.statements);
    if (node.type == CwSLoopKind::WhileLast || node.type == CwSLoopKind::UntilLast)
        test (node.type == CwSLoopKind::WhileLast);
    EmitJump (CwSOp::Loop, start);
    Bind (end);
    loops_.pop_back ();
}

void CwSLowerer::LowerFor (const CwSFor& node)
{
    const At at (*this, node);
    if (node.declaration)
        Declare (*node.declaration);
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

void CwSLowerer::LowerCount (const CwSFor& node, const Variable& variable)
{
    // A global variable is read and written around each test.
    const CwSPlace counter = variable.global ? LastingNumber () : variable.place;
    const auto load = [&]
    {
        if (!variable.global)
            return;
        EmitP (CwSOp::AtGlobal, &variable.global->value);
        Emit (CwSOp::GetNumber, counter);
    };
    const auto store = [&]
    {
        if (!variable.global)
            return;
        EmitP (CwSOp::AtGlobal, &variable.global->value);
        Emit (CwSOp::SetNumber, counter);
    };

    Label start, test, end;
    const CwSPlace started = StartStep ();
    const CwSPlace mark = top_;
    Into (*node.start, CwSType::Integer, counter);
    top_ = mark;
    store ();
    const CwSLit* const step = node.step ? SingleLiteral (*node.step) : nullptr;
    const bool isOne = !node.step || (step && step->type == CwSLitKind::Integer && step->integer == 1);
    const CwSPlace stepPlace = isOne ? CwSNowhere : LastingNumber ();
    if (!isOne)
    {
        Into (*node.step, CwSType::Integer, stepPlace);
        top_ = mark;
    }

    EndStep (started, CwSProfiled::ForStart);

    std::int32_t global = -1; // where the code gets at the variable
    const auto loop = [&]
    {
        const auto from = static_cast<std::int32_t> (body_->code.size ());
        loops_.push_back ({true, &end, cleanups_.size ()});
        Lower (node.body);
        loops_.pop_back ();
        if (!node.declaration) // nobody sees the others afterwards
            body_->regions.push_back ({from, static_cast<std::int32_t> (body_->code.size ()), global,
                                       CwSBody::RegionKind::Pass, counter, stepPlace});
    };

    // The end is read anew for each pass. Where it is a constant or a local variable, one instruction does it all.
    const CwSLit* const last = SingleLiteral (*node.end);
    const bool isConstant =
        last && last->type == CwSLitKind::Integer && last->integer == std::int32_t (last->integer);
    const Variable* const local = node.end->kind == CwSNodeKind::VarAccess &&
                                          node.end->As<CwSVarAccess> ().elements.size () == 1 &&
                                          node.end->As<CwSVarAccess> ().elements[0].indices.empty ()
                                      ? FindLocal (node.end->As<CwSVarAccess> ().elements[0].name)
                                      : nullptr;
    const bool isLocal = local && local->type.Type () == CwSType::Integer;
    const CwSPlace bound = isLocal ? local->place : CwSNowhere; // the body may declare more, and move them all
    const bool isMeasured = started != CwSNowhere;
    if (!variable.global && !node.condition && !isMeasured && (isLocal || (isConstant && isOne)))
    {
        if (!isOne)
            EmitJump (CwSOp::ForTest, end, counter, bound, 0, stepPlace);
        else if (isConstant)
            EmitJump (CwSOp::JumpGreaterK, end, counter, 0, static_cast<std::int32_t> (last->integer));
        else
            EmitJump (CwSOp::JumpLess, end, bound, counter);
        Bind (start);
        loop ();
        if (!isOne)
            EmitJump (CwSOp::ForNextStep, start, counter, bound, 0, stepPlace);
        else if (isConstant)
            EmitJump (CwSOp::ForNextK, start, counter, 0, static_cast<std::int32_t> (last->integer));
        else
            EmitJump (CwSOp::ForNext, start, counter, bound);
        Bind (end);
        return;
    }

    const CwSPlace lastPlace = ReserveNumber ();
    const CwSPlace stepOf = isOne ? ReserveNumber () : stepPlace;
    Bind (test);
    RestartStep (started);
    Into (*node.end, CwSType::Integer, lastPlace);
    if (variable.global)
        global = static_cast<std::int32_t> (body_->code.size ());
    load ();
    if (isOne)
        EmitK (CwSOp::LoadK, 1, stepOf);
    EmitJump (CwSOp::ForTest, end, counter, lastPlace, 0, stepOf);
    top_ = mark;
    LowerForCondition (node, end);
    EndStep (started, CwSProfiled::For);
    loop ();
    load ();
    const CwSPlace again = isOne ? ReserveNumber () : stepPlace;
    if (isOne)
        EmitK (CwSOp::LoadK, 1, again);
    Label over;
    EmitJump (CwSOp::ForStep, over, counter, again);
    store ();
    EmitJump (CwSOp::Loop, test);
    Bind (over);
    Bind (end);
    top_ = mark;
}

void CwSLowerer::LowerEach (const CwSFor& node, const Variable& variable)
{
    const CwSPlace container = LastingValue ();
    const CwSPlace position = LastingNumber ();
    LastingNumber (); // the count, beside the position
    const CwSPlace started = StartStep ();
    const CwSPlace mark = top_;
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
    top_ = mark;
    EndStep (started, CwSProfiled::ForStart);

    Label start, end;
    Bind (start);
    RestartStep (started);
    if (isRepository) // whose condition looks at the line of the pass
        EmitJump (CwSOp::EachNext, end, container, position);
    LowerForCondition (node, end);
    if (!isRepository)
    {
        const bool isDirect = IsSame (elements, variable.type) && !variable.global;
        const CwSPlace element = isDirect ? variable.place : ReserveValue ();
        const CwSEachTo to = !isDirect                             ? CwSEachTo::Temporary
                             : CwSIsNumber (variable.type.Type ()) ? CwSEachTo::Number
                                                                   : CwSEachTo::Variable;
        EmitJump (CwSOp::EachNext, end, container, position, static_cast<std::int32_t> (to), element);
        if (!isDirect)
        {
            const Value found = Temporary (std::nullopt, element);
            if (variable.global)
            {
                EmitP (CwSOp::AtGlobal, &variable.global->value);
                Emit (CwSOp::SetAny, element, true);
                Drop (found);
            }
            else
                Store (found, variable);
        }
    }
    top_ = mark;
    EndStep (started, CwSProfiled::For);
    loops_.push_back ({true, &end, cleanups_.size ()});
    Lower (node.body);
    loops_.pop_back ();
    EmitJump (CwSOp::Loop, start);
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

// ---- Errors and clean-up parts

void CwSLowerer::LowerTry (const CwSTry& node)
{
    const auto here = [&] { return static_cast<std::int32_t> (body_->code.size ()); };
    if (known_ != 0)
        Emit (CwSOp::Try);
    if (node.body.empty ())
        return;

    Label end;
    Cleanup success; // it also runs when the body is left by RETURN or the end of a loop
    const bool hasSuccess = !node.successPart.empty ();
    if (hasSuccess)
    {
        success.state = LastingNumber ();
        EmitK (CwSOp::LoadK, 0, success.state);
        cleanups_.push_back (&success);
    }
    const std::int32_t from = here ();
    const std::size_t found = machine_.check ? machine_.check->messages.size () : 0;
    Lower (node.body);
    if (machine_.check && node.handler == CwSCatch::CatchAll)
        machine_.check->Suppress (found);
    const std::int32_t to = here ();
    if (hasSuccess)
        cleanups_.pop_back ();
    Bind (success.start);
    Lower (node.successPart);
    GoOn (success);
    EmitJump (CwSOp::Jump, end);
    body_->regions.push_back (
        {from, to, here (),
         node.handler == CwSCatch::CatchAll ? CwSBody::RegionKind::CatchAll : CwSBody::RegionKind::Catch});
    Emit (CwSOp::Catch);
    Lower (node.catchPart);
    Bind (end);
}

void CwSLowerer::LowerUsing (const CwSUsing& node)
{
    const auto here = [&] { return static_cast<std::int32_t> (body_->code.size ()); };
    Cleanup cleanup;
    cleanup.state = LastingNumber ();
    const CwSPlace count = LastingNumber (), kept = LastingValue ();
    EmitK (CwSOp::LoadK, 0, cleanup.state);
    EmitK (CwSOp::LoadK, 0, count);

    const std::int32_t from = here ();
    std::size_t declared = 0;
    for (std::size_t i = 0; i < node.items.size (); ++i)
    {
        const CwSPlace mark = top_;
        if (const CwSVarDecl* const declaration = node.items[i].declaration)
        {
            const At at (*this, *declaration);
            Declare (*declaration);
            ++declared;
            Store (Lower (*declaration->value), *FindLocal (declaration->name));
        }
        else
            Release (Lower (*node.items[i].acquire));
        EmitK (CwSOp::LoadK, static_cast<std::int64_t> (i + 1), count);
        top_ = mark;
    }
    cleanups_.push_back (&cleanup);
    Lower (node.body);
    cleanups_.pop_back ();
    Bind (cleanup.start);
    body_->regions.push_back ({from, here (), here (), CwSBody::RegionKind::Release, cleanup.state, kept});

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
        const CwSPlace mark = top_;
        EmitJump (CwSOp::JumpLessK, failures[i].next, count, 0, static_cast<std::int32_t> (i + 1));
        const std::int32_t start = here ();
        {
            const At at (*this, item.cleanup);
            Release (Lower (item.cleanup.node->As<CwSFuncCall> ()));
        }
        failures[i].region = body_->regions.size ();
        failures[i].name = StripStructNameSuffix (item.declaration ? item.declaration->name : item.acquire->name);
        body_->regions.push_back ({start, here (), 0, CwSBody::RegionKind::InCleanup, cleanup.state, kept});
        Bind (failures[i].next);
        top_ = mark;
    }
    EndCleanup (cleanup, kept);

    Label end;
    EmitJump (CwSOp::Jump, end);
    for (Failure& failure : failures)
    {
        body_->regions[failure.region].handler = here ();
        EmitP (CwSOp::CleanupFailed,
               &body_->errors.emplace_back (CwSKnownError {
                   0, CuFormat ({"Bei der automatischen Freigabe von \"[*]\" ist ein Fehler aufgetreten:",
                                 "An error occurred during automatic release of \"[*]\":"},
                                failure.name)}),
               cleanup.state, kept);
        EmitJump (CwSOp::Jump, failure.next);
    }
    Bind (end);
    for (; declared > 0; --declared)
    {
        Forget (variables_.back ());
        Undeclare (1);
    }
}

void CwSLowerer::FinallyPart (Cleanup& cleanup, std::int32_t from)
{
    const auto here = [&] { return static_cast<std::int32_t> (body_->code.size ()); };
    const CwSPlace kept = LastingValue ();
    cleanups_.pop_back ();
    Bind (cleanup.start);
    body_->regions.push_back ({from, here (), here (), CwSBody::RegionKind::Finally, cleanup.state, kept});

    // A RETURN here takes the place of that of the body, but an error or END of the body stays what it was.
    Label end, returned, failed;
    const std::int32_t start = here ();
    finallyEnd_ = &end;
    finallyReturn_ = &returned;
    Lower (function_->node->finallyPart);
    finallyEnd_ = finallyReturn_ = nullptr;
    EmitJump (CwSOp::Jump, end);
    if (!returned.jumps.empty ())
    {
        Bind (returned);
        EmitJump (CwSOp::JumpLessK, end, cleanup.state);
        const std::int64_t id = static_cast<std::int64_t> (cleanup.exits.size ()) + 1;
        cleanup.exits.push_back ({id, &functionReturn_, 0});
        EmitK (CwSOp::LoadK, id, cleanup.state);
        EmitJump (CwSOp::Jump, end);
    }
    body_->regions.push_back ({start, here (), here (), CwSBody::RegionKind::InCleanup, cleanup.state, kept});
    EmitP (CwSOp::CleanupFailed, nullptr, cleanup.state, kept);
    Bind (end);
    EndCleanup (cleanup, kept);
}

void CwSLowerer::EndCleanup (Cleanup& cleanup, CwSPlace kept)
{
    Emit (CwSOp::EndCleanup, cleanup.state, kept);
    GoOn (cleanup);
}

// To where its body was left for.
void CwSLowerer::GoOn (Cleanup& cleanup)
{
    for (const Cleanup::Exit& exit : cleanup.exits)
    {
        Label next;
        EmitJump (CwSOp::JumpNotEqualK, next, cleanup.state, 0, static_cast<std::int32_t> (exit.id));
        Exit (*exit.target, exit.depth);
        Bind (next);
    }
}

// Goes to a place with `depth` clean-up parts around it, through those that lie between.
void CwSLowerer::Exit (Label& target, std::size_t depth)
{
    if (cleanups_.size () <= depth)
        return EmitJump (CwSOp::Jump, target);
    Cleanup& cleanup = *cleanups_.back ();
    auto exit = std::ranges::find (cleanup.exits, &target, &Cleanup::Exit::target);
    if (exit == cleanup.exits.end ())
    {
        cleanup.exits.push_back ({static_cast<std::int64_t> (cleanup.exits.size ()) + 1, &target, depth});
        exit = cleanup.exits.end () - 1;
    }
    EmitK (CwSOp::LoadK, exit->id, cleanup.state);
    EmitJump (CwSOp::Jump, cleanup.start);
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

    const bool isDirect = cleanups_.empty () && !finallyReturn_;
    const bool isNumber = CwSIsNumber (type.Type ());
    const CwSPlace started = StartStep ();
    if (givesValue && !isDirect && resultPlace_ == CwSNowhere)
        resultPlace_ = isNumber ? LastingNumber () : LastingValue ();
    if (isDirect && !givesValue)
    {
        EndStep (started, CwSProfiled::Return);
        Emit (CwSOp::ReturnNothing, 0, body_->valuesFrom, body_->valuesTo);
        return;
    }
    if (givesValue)
    {
        const Value value = Lower (static_cast<const CwSExpr&> (*statement.node));
        if (!isDirect)
            Store (value, {{}, type, resultPlace_});
        else if (IsSame (value.type, type) && !value.literal)
        {
            // The variables go anyway: the value is taken from where it is.
            EndStep (started, CwSProfiled::Return);
            Emit (isNumber ? CwSOp::ReturnNumber : CwSOp::ReturnValue, value.place, body_->valuesFrom,
                  body_->valuesTo);
            return Drop (value);
        }
        else
        {
            const CwSPlace place = Reserve (isNumber ? 1 : 2);
            Put (value, type, place);
            EndStep (started, CwSProfiled::Return);
            Emit (isNumber ? CwSOp::ReturnNumber : CwSOp::ReturnValue, place, body_->valuesFrom, body_->valuesTo);
            return;
        }
    }
    EndStep (started, CwSProfiled::Return);
    Exit (finallyReturn_ ? *finallyReturn_ : functionReturn_, 0);
}

// What a RETURN has left for the time after the clean-up parts.
void CwSLowerer::ReturnResult ()
{
    const CwSType type = function_->node->result.Type ();
    Emit (type == CwSType::Void ? CwSOp::ReturnNothing
          : CwSIsNumber (type)  ? CwSOp::ReturnNumber
                                : CwSOp::ReturnValue,
          resultPlace_ == CwSNowhere ? 0 : resultPlace_, body_->valuesFrom, body_->valuesTo);
}

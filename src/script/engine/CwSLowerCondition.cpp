// Comparisons, AND, OR and NOT: as values, and as jumps, where nobody needs the value.
#include "script/engine/CwSLower.h"

#include <algorithm>

namespace
{
// For whole numbers not (x < y) is x >= y.
CwSOperator negated (CwSOperator op) noexcept
{
    switch (op)
    {
    case CwSOperator::Less: return CwSOperator::GreaterEqual;
    case CwSOperator::Greater: return CwSOperator::LessEqual;
    case CwSOperator::LessEqual: return CwSOperator::Greater;
    case CwSOperator::GreaterEqual: return CwSOperator::Less;
    case CwSOperator::Equal: return CwSOperator::NotEqual;
    default: return CwSOperator::Equal;
    }
}
}

// ---- Values

bool CwSLowerer::AreBools (std::span<const CwSTerm> terms)
{
    return std::ranges::all_of (terms, [&] (const CwSTerm& term)
                                { return IsSame (TypeOf (*term.operand), CwSType::Bool); });
}

// AND and OR stop as soon as a BOOL decides.
CwSLowerer::Value CwSLowerer::LowerLogic (std::span<const CwSTerm> terms, const CwSExpr& node, CwSPlace wanted)
{
    const bool isOr = node.kind == CwSNodeKind::OrExpr;
    Label end;
    if (AreBools (terms))
    {
        Label isFalse;
        JumpOn (node, false, isFalse);
        const CwSPlace place = wanted != CwSNowhere ? wanted : code_.ReserveNumber ();
        code_.EmitK (CwSOp::LoadK, true, place);
        code_.EmitJump (CwSOp::Jump, end);
        code_.Bind (isFalse);
        code_.EmitK (CwSOp::LoadK, false, place);
        code_.Bind (end);
        return {CwSType::Bool, place};
    }

    Temporaries used (code_);
    const CwSPlace place = code_.ReserveValue ();
    Type left = TypeOf (*terms[0].operand);
    code_.PutTagged (Lower (*terms[0].operand), place);
    code_.Hold (place);
    for (const CwSTerm& term : terms.subspan (1))
    {
        const Temporaries operand (code_);
        code_.EmitJump (CwSOp::JumpBool, end, place, isOr);
        const Value right = code_.AsValue (Lower (*term.operand));
        if (CwSCheck* const check = Check ())
            check->Operator (term.op, {left}, {right.type});
        left = CwSType::Bool;
        code_.Emit (CwSOp::Operate, place, place, right.place).jump = {1 + 2 * right.isOwned,
                                                                       static_cast<std::int32_t> (term.op)};
    }
    code_.Bind (end);
    used.GiveBack ();
    return code_.FromTagged (CwSType::Bool, code_.ReserveValue ());
}

CwSLowerer::Value CwSLowerer::LowerNot (const CwSPrim& node, CwSPlace wanted)
{
    Temporaries used (code_);
    const Value value = Lower (*node.operand);
    if (value.Is (CwSType::Bool))
    {
        const CwSPlace place = code_.AsNumber (value), result = code_.ResultPlace (used, wanted);
        code_.Emit (CwSOp::Not, result, place);
        return {CwSType::Bool, result};
    }
    if (CwSCheck* const check = Check ())
        check->Operator (CwSOperator::None, Seen (value), {});
    const Value operand = code_.AsValue (value);
    code_.Emit (CwSOp::Operate, used.First (), operand.place, operand.place).jump = {
        operand.isOwned, static_cast<std::int32_t> (CwSOperator::None)};
    used.GiveBack ();
    return code_.FromTagged (CwSType::Bool, code_.ReserveValue ());
}

// The type in which two numbers are compared.
CwSLowerer::Type CwSLowerer::NumberType (const Value& left, const Value& right)
{
    if (!left.IsNumber () || !right.IsNumber () || (left.isAny && right.isAny))
        return std::nullopt;
    return Combine (CwSOperator::Add, left.type, right.type);
}

CwSLowerer::Value CwSLowerer::LowerRelation (const CwSRelExpr& node, CwSPlace wanted)
{
    Temporaries used (code_);
    const Value left = Lower (*node.left), right = Lower (*node.right);
    return Relation (node.op, left, right, used, wanted);
}

CwSLowerer::Value CwSLowerer::Relation (CwSOperator op, Value left, Value right, Temporaries& used, CwSPlace wanted)
{
    if (left.Is (CwSType::String) && right.Is (CwSType::String))
        return code_.CompareTexts (op, left, right, used);
    const Type both = NumberType (left, right);
    return both ? code_.Compare (op, left, right, IsSame (both, CwSType::Float), used, wanted)
                : General (CwSOp::Compare, op, left, right, used, CwSType::Bool);
}

// ---- Jumps

// A condition that is a step of its own, whichever way it goes.
void CwSLowerer::JumpOnStep (const CwSExpr& condition, bool when, Label& target, int kind)
{
    const CwSPlace start = StartStep ();
    if (start == CwSNowhere)
        return JumpOn (condition, when, target);
    Label decided, past;
    JumpOn (condition, when, decided);
    EndStep (start, kind);
    code_.EmitJump (CwSOp::Jump, past);
    code_.Bind (decided);
    EndStep (start, kind);
    code_.EmitJump (CwSOp::Jump, target);
    code_.Bind (past);
}

void CwSLowerer::JumpOn (const CwSExpr& condition, bool when, Label& target)
{
    const At at (code_, condition);
    const Temporaries used (code_);
    if (condition.kind == CwSNodeKind::Prim)
    {
        const CwSPrim& node = condition.As<CwSPrim> ();
        if (!node.isNot || IsSame (TypeOf (*node.operand), CwSType::Bool))
            return JumpOn (*node.operand, when != node.isNot, target);
    }
    if (condition.kind == CwSNodeKind::RelExpr)
        return JumpOnRelation (condition.As<CwSRelExpr> (), when, target);
    if (condition.kind == CwSNodeKind::AndExpr || condition.kind == CwSNodeKind::OrExpr)
    {
        const bool isOr = condition.kind == CwSNodeKind::OrExpr;
        const std::span<const CwSTerm> terms =
            isOr ? condition.As<CwSOrExpr> ().terms : condition.As<CwSAndExpr> ().terms;
        if (AreBools (terms))
        {
            // The value that decides at once either jumps to the target or past the others.
            Label past;
            for (const CwSTerm& term : terms)
                if (isOr == when || &term == &terms.back ())
                    JumpOn (*term.operand, when, target);
                else
                    JumpOn (*term.operand, isOr, past);
            code_.Bind (past);
            return;
        }
    }
    const CwSPlace place = code_.ReserveNumber ();
    const Value value = Lower (condition, place);
    CwSPlace tested = place;
    if (value.Is (CwSType::Bool) && !value.literal)
        tested = value.place;
    else
        Put (value, CwSType::Bool, place);
    code_.JumpOnAnswer (tested, when, target);
}

void CwSLowerer::JumpOnRelation (const CwSRelExpr& node, bool when, Label& target)
{
    using Operator = CwSOperator;
    Temporaries used (code_);
    Value left = Lower (*node.left), right = Lower (*node.right);
    const Type both = NumberType (left, right);
    const bool isFloat = IsSame (both, CwSType::Float);
    if (!both || (isFloat && (node.op == Operator::Equal || node.op == Operator::NotEqual)))
    {
        const bool isOpposite = both && node.op == Operator::NotEqual;
        const Value result = Relation (isOpposite ? Operator::Equal : node.op, left, right, used, CwSNowhere);
        return code_.EmitJump (when != isOpposite ? CwSOp::JumpTrue : CwSOp::JumpFalse, target, result.place);
    }

    code_.JumpOnNumbers (when ? node.op : negated (node.op), left, right, isFloat, target);
}

// Comparisons, AND, OR and NOT: as values, and as jumps, where nobody needs the value.
#include "script/engine/CwSLower.h"

#include <algorithm>
#include <bit>

namespace
{
bool fitsSmall (std::int64_t value) noexcept
{
    return value == static_cast<std::int32_t> (value);
}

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

CwSOperator CwSMirrored (CwSOperator op) noexcept
{
    switch (op)
    {
    case CwSOperator::Less: return CwSOperator::Greater;
    case CwSOperator::Greater: return CwSOperator::Less;
    case CwSOperator::LessEqual: return CwSOperator::GreaterEqual;
    case CwSOperator::GreaterEqual: return CwSOperator::LessEqual;
    default: return op;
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
        const CwSPlace place = wanted != CwSNowhere ? wanted : ReserveNumber ();
        EmitK (CwSOp::LoadK, true, place);
        EmitJump (CwSOp::Jump, end);
        Bind (isFalse);
        EmitK (CwSOp::LoadK, false, place);
        Bind (end);
        return {CwSType::Bool, place};
    }

    Temporaries used (*this);
    const CwSPlace place = ReserveValue ();
    Type left = TypeOf (*terms[0].operand);
    PutTagged (Lower (*terms[0].operand), place);
    Hold (place);
    for (const CwSTerm& term : terms.subspan (1))
    {
        const Temporaries operand (*this);
        EmitJump (CwSOp::JumpBool, end, place, isOr);
        const Value right = AsValue (Lower (*term.operand));
        if (CwSCheck* const check = Check ())
            check->Operator (term.op, {left}, {right.type});
        left = CwSType::Bool;
        const std::int32_t at = Emit (CwSOp::Operate, place, place, right.place);
        body_->code[at].jump = {1 + 2 * right.isOwned, static_cast<std::int32_t> (term.op)};
    }
    Bind (end);
    used.GiveBack ();
    return FromTagged (CwSType::Bool, ReserveValue ());
}

CwSLowerer::Value CwSLowerer::LowerNot (const CwSPrim& node, CwSPlace wanted)
{
    Temporaries used (*this);
    const Value value = Lower (*node.operand);
    if (value.Is (CwSType::Bool))
    {
        const CwSPlace place = AsNumber (value), result = ResultPlace (used, wanted);
        Emit (CwSOp::Not, result, place);
        return {CwSType::Bool, result};
    }
    if (CwSCheck* const check = Check ())
        check->Operator (CwSOperator::None, Seen (value), {});
    const Value operand = AsValue (value);
    const std::int32_t at = Emit (CwSOp::Operate, used.First (), operand.place, operand.place);
    body_->code[at].jump = {operand.isOwned, static_cast<std::int32_t> (CwSOperator::None)};
    used.GiveBack ();
    return FromTagged (CwSType::Bool, ReserveValue ());
}

CwSLowerer::Value CwSLowerer::CompareTexts (CwSOperator op, Value left, Value right, Temporaries& used)
{
    using Operator = CwSOperator;
    const bool isOrder = op != Operator::Equal && op != Operator::NotEqual;
    if (isOrder ? op == Operator::Greater || op == Operator::LessEqual : left.literal != nullptr)
    {
        std::swap (left, right);
        op = CwSMirrored (op);
    }
    left = AsValue (left);
    const int flags = left.isOwned + 4 * (op == Operator::NotEqual || op == Operator::GreaterEqual);
    if (right.literal && !isOrder)
        EmitP (CwSOp::SameTextK, right.literal, used.First (), left.place, static_cast<CwSPlace> (flags));
    else
    {
        right = AsValue (right);
        const std::int32_t at =
            Emit (isOrder ? CwSOp::LessText : CwSOp::SameText, used.First (), left.place, right.place);
        body_->code[at].jump.small = flags + 2 * right.isOwned;
    }
    return used.Leave (CwSType::Bool, used.First ());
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
    Temporaries used (*this);
    const Value left = Lower (*node.left), right = Lower (*node.right);
    return Relation (node.op, left, right, used, wanted);
}

CwSLowerer::Value CwSLowerer::Relation (CwSOperator op, Value left, Value right, Temporaries& used, CwSPlace wanted)
{
    using Operator = CwSOperator;
    const Type both = NumberType (left, right);
    const bool isFloat = IsSame (both, CwSType::Float);
    if (left.Is (CwSType::String) && right.Is (CwSType::String))
        return CompareTexts (op, left, right, used);
    if (!both)
        return General (CwSOp::Compare, op, left, right, used, CwSType::Bool);

    const bool isOrder = op != Operator::Equal && op != Operator::NotEqual;
    if (op == Operator::Greater || op == Operator::LessEqual || (left.literal && !isOrder))
    {
        std::swap (left, right);
        op = CwSMirrored (op);
    }
    const bool isConstant = right.literal && !isFloat && !isOrder,
               isOpposite = op != Operator::Less && op != Operator::Equal;
    const auto numberOf = [&] (const Value& value) { return isFloat ? AsFloat (value) : AsNumber (value); };
    const CwSPlace a = numberOf (left), b = isConstant ? 0 : numberOf (right), place = ResultPlace (used, wanted);
    if (isConstant)
        EmitK (CwSOp::EqualIK, right.literal->GetInteger (), place, a);
    else
        Emit (isOrder   ? (isFloat ? CwSOp::LessF : CwSOp::LessI)
              : isFloat ? CwSOp::EqualF
                        : CwSOp::EqualI,
              place, a, b);
    if (isOpposite)
        Emit (CwSOp::Not, place, place);
    return {CwSType::Bool, place};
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
    EmitJump (CwSOp::Jump, past);
    Bind (decided);
    EndStep (start, kind);
    EmitJump (CwSOp::Jump, target);
    Bind (past);
}

void CwSLowerer::JumpOn (const CwSExpr& condition, bool when, Label& target)
{
    const At at (*this, condition);
    const Temporaries used (*this);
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
            Bind (past);
            return;
        }
    }
    const CwSPlace place = ReserveNumber ();
    const Value value = Lower (condition, place);
    CwSPlace tested = place;
    if (value.Is (CwSType::Bool) && !value.literal)
        tested = value.place;
    else
        Put (value, CwSType::Bool, place);
    if (!JumpOnKey (tested, when, target))
        EmitJump (when ? CwSOp::JumpTrue : CwSOp::JumpFalse, target, tested);
}

// The jump looks for the key itself, and what comes next can go on from the entry that it has found.
bool CwSLowerer::JumpOnKey (CwSPlace answer, bool when, Label& target)
{
    const CwSInstruction* const last = Newest ();
    if (!last || last->op < CwSOp::HasText || last->op > CwSOp::HasFloat || last->c || last->a != answer)
        return false;
    const CwSPlace key = last->b;
    const int kind = CwSDistance (CwSOp::HasText, last->op);
    Withdraw ();
    JumpToKey (static_cast<KeyKind> (kind), key, when, target);
    return true;
}

// Jumps when the map that has been reached has the key, or when it lacks it.
void CwSLowerer::JumpToKey (KeyKind kind, CwSPlace key, bool when, Label& target)
{
    const auto jump = [&] (CwSOp first) { return CwSFormOf (first, int (kind)); };
    const CwSInstruction* const last = Newest ();
    if (!last || last->op != CwSOp::AtPlace)
        return EmitJump (jump (CwSOp::JumpText), target, key, 0, 0, when);
    const CwSPlace map = last->a;
    Withdraw ();
    EmitJump (jump (CwSOp::JumpTextIn), target, key, map, 0, when);
}

void CwSLowerer::JumpOnRelation (const CwSRelExpr& node, bool when, Label& target)
{
    using Operator = CwSOperator;
    Temporaries used (*this);
    Value left = Lower (*node.left), right = Lower (*node.right);
    const Type both = NumberType (left, right);
    const bool isFloat = IsSame (both, CwSType::Float);
    if (!both || (isFloat && (node.op == Operator::Equal || node.op == Operator::NotEqual)))
    {
        const bool isOpposite = both && node.op == Operator::NotEqual;
        const Value result = Relation (isOpposite ? Operator::Equal : node.op, left, right, used, CwSNowhere);
        return EmitJump (when != isOpposite ? CwSOp::JumpTrue : CwSOp::JumpFalse, target, result.place);
    }

    Operator op = when ? node.op : negated (node.op);
    if (left.literal && !right.literal)
    {
        std::swap (left, right);
        op = CwSMirrored (op);
    }
    if (isFloat)
        JumpOnFloats (left, right, op, target);
    else if (right.literal && fitsSmall (right.literal->GetInteger ()))
    {
        const auto number = static_cast<std::int32_t> (right.literal->GetInteger ());
        if ((op == Operator::Equal || op == Operator::NotEqual) &&
            JumpOnRest (left, op == Operator::Equal, number, target))
            return;
        const CwSOp jumps[] = {CwSOp::JumpLessEqualK, CwSOp::JumpGreaterEqualK, CwSOp::JumpNotEqualK,
                               CwSOp::JumpLessK,      CwSOp::JumpGreaterK,      CwSOp::JumpEqualK};
        EmitJump (jumps[static_cast<int> (op) - static_cast<int> (Operator::LessEqual)], target, AsNumber (left), 0,
                  number);
    }
    else
    {
        if (op == Operator::Greater || op == Operator::GreaterEqual)
        {
            std::swap (left, right);
            op = CwSMirrored (op);
        }
        const CwSPlace a = AsNumber (left), b = AsNumber (right);
        EmitJump (op == Operator::Less        ? CwSOp::JumpLess
                  : op == Operator::LessEqual ? CwSOp::JumpLessEqual
                  : op == Operator::Equal     ? CwSOp::JumpEqual
                                              : CwSOp::JumpNotEqual,
                  target, a, b);
    }
}

// Whether a constant divides a number, and whether some bits are set: the jump looks itself.
bool CwSLowerer::JumpOnRest (const Value& value, bool isEqual, std::int32_t number, Label& target)
{
    constexpr std::int64_t end = CwSNowhere;
    const CwSInstruction* const last = Newest ();
    if (!last || last->a != value.place || value.place < firstTemporary_)
        return false;
    const CwSInstruction rest = *last;
    if (number == 0 && (rest.op == CwSOp::AndIK || rest.op == CwSOp::RestIK) && fitsSmall (rest.k))
    {
        Withdraw ();
        EmitJump (isEqual ? CwSOp::JumpNoBits : CwSOp::JumpBits, target, rest.b, 0,
                  static_cast<std::int32_t> (rest.k));
    }
    else if (rest.op == CwSOp::ModIK && rest.k > 0 && rest.k < end)
    {
        Withdraw ();
        EmitJump (isEqual ? CwSOp::JumpModEqualK : CwSOp::JumpModNotEqualK, target, rest.b,
                  static_cast<CwSPlace> (rest.k), number);
    }
    else
        return false;
    return true;
}

// "Not a number" counts as equal, which is why "not less" is "greater or equal" here as well.
void CwSLowerer::JumpOnFloats (Value left, Value right, CwSOperator op, Label& target)
{
    using Operator = CwSOperator;
    if (right.literal)
    {
        const auto bits = std::bit_cast<std::uint64_t> (right.Real ()); // in b, c and `small`
        EmitJump (op == Operator::Less        ? CwSOp::JumpLessFK
                  : op == Operator::LessEqual ? CwSOp::JumpLessEqualFK
                  : op == Operator::Greater   ? CwSOp::JumpGreaterFK
                                              : CwSOp::JumpGreaterEqualFK,
                  target, AsFloat (left), static_cast<CwSPlace> (bits >> 32), static_cast<std::int32_t> (bits),
                  static_cast<CwSPlace> (bits >> 48));
        return;
    }
    if (op == Operator::Greater || op == Operator::GreaterEqual)
    {
        std::swap (left, right);
        op = CwSMirrored (op);
    }
    const CwSPlace a = AsFloat (left), b = AsFloat (right);
    EmitJump (op == Operator::Less ? CwSOp::JumpLessF : CwSOp::JumpLessEqualF, target, a, b);
}

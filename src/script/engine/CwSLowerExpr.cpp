// Expressions. Operators whose types are known get instructions of their own; all others go to the general operator,
// which also knows what is wrong with operands that do not fit.
#include "base/CuFail.h"
#include "script/engine/CwSCalculation.h"
#include "script/engine/CwSLower.h"
#include "script/parser/CwSWalkTree.h"

#include <algorithm>
#include <bit>
#include <limits>

namespace
{
bool hasCall (CwSExpr& expression)
{
    struct Finder : CwSWalkTree
    {
        bool hasFound = false;

        void VisitFuncCall (CwSFuncCall&) override { hasFound = true; }
    };
    Finder finder;
    finder.VisitExpr (expression);
    return finder.hasFound;
}

// Whether others may hold the same object.
bool isShared (const std::optional<CwSTypeDesc>& type) noexcept
{
    return !type || type->Type () == CwSType::Any || IsRefTypeCode (type->Type ());
}

CwSOp offset (CwSOp first, CwSOperator op, int forms = 1) noexcept
{
    return CwSFormOf (first, forms * (static_cast<int> (op) - static_cast<int> (CwSOperator::Add)));
}

constexpr int realForms = 3, constantForms = 2;
}

// ---- Types

bool CwSLowerer::IsSame (const Type& type, CwSTypeDesc wanted)
{
    return type && type->Type () == wanted.Type () &&
           (!IsContainerTypeCode (wanted.Type ()) || type->IsIdentical (wanted) || wanted.Type () == CwSType::Tree);
}

bool CwSLowerer::IsJoin (CwSOperator op, const Type& left, const Type& right)
{
    return op == CwSOperator::Join && (IsSame (left, CwSType::String) || IsSame (right, CwSType::String));
}

// The pieces of a text are joined at once, unless a call could change what stands in one that has its turn before it:
// an element that has been added meanwhile would show too.
bool CwSLowerer::JoinsInSteps (std::span<const CwSTerm> terms)
{
    bool isOpen = false;
    for (std::size_t i = 0; i < terms.size (); ++i)
    {
        if (i > 1 && isOpen && hasCall (*terms[i].operand))
            return true;
        isOpen = isOpen || isShared (TypeOf (*terms[i].operand));
    }
    return false;
}

CwSLowerer::Type CwSLowerer::Combine (CwSOperator op, const Type& left, const Type& right)
{
    if (op == CwSOperator::Join || op == CwSOperator::JoinPath)
        return CwSType::String;
    if (!left || !right)
        return std::nullopt;
    const CwSType a = left->Type (), b = right->Type ();
    if (a == b && a != CwSType::Any)
        return left;
    const auto isNumeric = [] (CwSType type) { return type == CwSType::Integer || type == CwSType::Float; };
    if (isNumeric (a) && isNumeric (b))
        return CwSType::Float;
    if ((a == CwSType::Any && b == CwSType::Float) || (a == CwSType::Float && b == CwSType::Any))
        return CwSType::Float;
    return std::nullopt; // beside an INTEGER, an ANY can hold a FLOAT
}

CwSLowerer::Type CwSLowerer::TypeOf (const CwSExpr& expression)
{
    switch (expression.kind)
    {
    case CwSNodeKind::OrExpr:
    case CwSNodeKind::AndExpr:
    case CwSNodeKind::RelExpr: return CwSType::Bool;
    case CwSNodeKind::CondExpr:
    {
        const CwSCondExpr& node = expression.As<CwSCondExpr> ();
        const Type first = TypeOf (*node.thenPart), second = TypeOf (*node.elsePart);
        return second && IsSame (first, *second) ? first : std::nullopt;
    }
    case CwSNodeKind::AddExpr:
    case CwSNodeKind::MulExpr:
    {
        const std::span<const CwSTerm> terms = expression.kind == CwSNodeKind::AddExpr
                                                   ? expression.As<CwSAddExpr> ().terms
                                                   : expression.As<CwSMulExpr> ().terms;
        Type type = TypeOf (*terms[0].operand);
        for (const CwSTerm& term : terms.subspan (1))
            type = Combine (term.op, type, TypeOf (*term.operand));
        return type;
    }
    case CwSNodeKind::Prim:
        return expression.As<CwSPrim> ().isNot ? CwSType::Bool : TypeOf (*expression.As<CwSPrim> ().operand);
    case CwSNodeKind::Lit:
        switch (expression.As<CwSLit> ().type)
        {
        case CwSLitKind::Integer: return CwSType::Integer;
        case CwSLitKind::Float: return CwSType::Float;
        case CwSLitKind::String:
        case CwSLitKind::MultiLang: return CwSType::String;
        case CwSLitKind::Date: return CwSType::Date;
        case CwSLitKind::Time: return CwSType::Time;
        case CwSLitKind::DateTime: return CwSType::DateTime;
        case CwSLitKind::Version: return CwSType::Version;
        case CwSLitKind::IpAddress: return CwSType::IpAddress;
        case CwSLitKind::IpAddress6: return CwSType::IpAddress6;
        case CwSLitKind::ValueList: return CwSTypeDesc::InitValueList ();
        }
        return std::nullopt;
    case CwSNodeKind::VarAccess: return TypeOfAccess (expression.As<CwSVarAccess> ());
    case CwSNodeKind::FuncCall: return TypeOfCall (expression.As<CwSFuncCall> ());
    default: return std::nullopt;
    }
}

// ---- Getting values to places

CwSPlace CwSLowerer::AsNumber (const Value& value)
{
    if (!value.literal)
        return value.place;
    const CwSPlace place = ReserveNumber ();
    EmitK (CwSOp::LoadK, value.literal->GetInteger (), place);
    return place;
}

CwSPlace CwSLowerer::AsFloat (const Value& value)
{
    const CwSPlace place = value.Is (CwSType::Float) && !value.literal ? value.place : ReserveNumber ();
    if (value.literal)
        EmitK (CwSOp::LoadK, 0, place).f = value.Real ();
    else if (value.Is (CwSType::Integer))
        Emit (CwSOp::ToFloat, place, value.place);
    return place;
}

void CwSLowerer::PutTagged (const Value& value, CwSPlace place)
{
    if (value.literal)
        EmitP (CwSOp::CopyK, value.literal, place);
    else if (value.IsNumber ())
    {
        Emit (value.Is (CwSType::Integer) ? CwSOp::BoxI
              : value.Is (CwSType::Float) ? CwSOp::BoxF
                                          : CwSOp::BoxB,
              place, value.place);
        if (value.isAny)
            Emit (CwSOp::Wrap, place);
    }
    else if (CwSInstruction* const last = value.isOwned ? Newest () : nullptr;
             last && last->op == CwSOp::GetValue && last->a == value.place)
        last->a = place;
    else if (value.place != place)
        Emit (value.isOwned ? CwSOp::Take : CwSOp::Copy, place, value.place);
    Drop (value);
}

// A general operation has left its result with a tag, in the newest temporary. Code for numbers wants it without.
CwSLowerer::Value CwSLowerer::FromTagged (const Type& type, CwSPlace place)
{
    if (!type || !CwSIsNumber (type->Type ()))
        return Temporary (type, place);
    Emit (CwSOp::Unbox, place, place);
    top_ = place + 1;
    return {type, place};
}

CwSLowerer::Value CwSLowerer::AsValue (const Value& value)
{
    if (!value.literal && !value.IsNumber ())
        return value;
    const CwSPlace place = ReserveValue ();
    PutTagged (value, place);
    if (value.IsNumber ())
        return {value.type, place}; // owns nothing
    Hold (place);
    return {value.type, place, true};
}

void CwSLowerer::Put (Value value, CwSTypeDesc type, CwSPlace place, std::string_view explanation)
{
    const bool isNumber = CwSIsNumber (type.Type ());
    if (value.literal && !IsRefTypeCode (type.Type ()) && !IsRefTypeCode (value.literal->GetType ()))
    {
        const CuMsgSuppress quiet;
        CwSValue converted = *value.literal;
        if (value.literal->GetType () != CwSType::Void && CwSValue::ConvertToType (0, converted, type))
        {
            if (isNumber)
                EmitK (CwSOp::LoadK, converted.GetInteger (), place);
            else
                EmitP (CwSOp::CopyK, Literal (std::move (converted)).literal, place);
            return;
        }
    }
    if (isNumber && IsSame (value.type, type))
    {
        if (value.place != place)
            Emit (CwSOp::Move, place, value.place);
        return;
    }
    if (type.Type () == CwSType::Float && value.Is (CwSType::Integer))
    {
        Emit (CwSOp::ToFloat, place, value.place);
        return;
    }

    const bool isSame = IsSame (value.type, type);
    if (CwSCheck* const check = isSame ? nullptr : Check ())
        check->Conversion (Seen (value), type, explanation);
    // What an ANY holds goes to its place at once.
    if (CwSInstruction* const last = value.Is (CwSType::Any) && value.isOwned && !isSame ? Newest () : nullptr;
        last && last->op == CwSOp::GetValue && last->a == value.place)
    {
        *last = {CwSOp::GetHeld, place, isNumber, 0, {}};
        last->p = &body_->conversions.emplace_back (CwSConversion {type, std::string (explanation)});
        body_->nodes.back () = node_;
        return Drop (value);
    }
    const CwSPlace target = !isNumber ? place : value.isOwned ? value.place : ReserveValue ();
    PutTagged (value, target);
    if (isSame)
        return;
    Hold (target);
    EmitP (CwSOp::Convert, &body_->conversions.emplace_back (CwSConversion {type, std::string (explanation)}),
           target);
    Unhold (target);
    if (isNumber)
        Emit (CwSOp::Unbox, place, target);
}

void CwSLowerer::Into (const CwSExpr& expression, CwSTypeDesc type, CwSPlace place, std::string_view explanation)
{
    Put (Lower (expression, PlaceFor (TypeOf (expression), type, place)), type, place, explanation);
}

// Where an operator may leave its result at once: not in a number that has to stay as it is when the result does not
// fit.
CwSPlace CwSLowerer::PlaceFor (const Type& value, CwSTypeDesc type, CwSPlace place)
{
    const bool fits = IsSame (value, type) || (type.Type () == CwSType::Float && IsSame (value, CwSType::Integer));
    return fits && CwSIsNumber (type.Type ()) ? place : CwSNowhere;
}

void CwSLowerer::Store (Value value, const Variable& variable)
{
    if (CwSIsNumber (variable.type.Type ()))
        return Put (value, variable.type, variable.place);
    if (!IsSame (value.type, variable.type))
    {
        const std::int32_t quick = variable.type.Type () == CwSType::Any ? QuickResult (value) : -1;
        const CwSPlace place = value.isOwned ? value.place : ReserveValue ();
        Put (value, variable.type, place);
        if (CwSInstruction* const last = Newest (); last && last->op == CwSOp::GetHeld && last->a == place)
        {
            last->op = CwSOp::AssignHeld;
            last->a = variable.place;
        }
        else
            Emit (CwSOp::AssignTaken, variable.place, place);
        if (quick >= 0)
        {
            CwSInstruction& instruction = body_->code[quick];
            instruction.op = CwSFormOf (instruction.op, CwSInto);
            instruction.a = variable.place;
            EndQuick (quick);
        }
        return;
    }
    CwSInstruction* const last = Newest ();
    if (value.literal)
        EmitP (CwSOp::AssignK, value.literal, variable.place);
    else if (value.isOwned && last && last->op == CwSOp::GetValue && last->a == value.place)
        *last = {CwSOp::AssignAt, variable.place, 0, 0, {}};
    else
        Emit (value.isOwned ? CwSOp::AssignTaken : CwSOp::Assign, variable.place, value.place);
    Drop (value);
}

// ---- Operators

// The result goes to `wanted`, if somebody wants it there: the last instruction writes it, and only that.
CwSLowerer::Value CwSLowerer::Lower (const CwSExpr& expression, CwSPlace wanted)
{
    const At at (*this, expression);
    switch (expression.kind)
    {
    case CwSNodeKind::CondExpr: return LowerCond (expression.As<CwSCondExpr> (), wanted);
    case CwSNodeKind::OrExpr: return LowerLogic (expression.As<CwSOrExpr> ().terms, expression, wanted);
    case CwSNodeKind::AndExpr: return LowerLogic (expression.As<CwSAndExpr> ().terms, expression, wanted);
    case CwSNodeKind::RelExpr: return LowerRelation (expression.As<CwSRelExpr> (), wanted);
    case CwSNodeKind::AddExpr: return LowerTerms (expression.As<CwSAddExpr> ().terms, wanted);
    case CwSNodeKind::MulExpr: return LowerTerms (expression.As<CwSMulExpr> ().terms, wanted);
    case CwSNodeKind::Prim:
        return expression.As<CwSPrim> ().isNot ? LowerNot (expression.As<CwSPrim> (), wanted)
                                               : Lower (*expression.As<CwSPrim> ().operand, wanted);
    case CwSNodeKind::Lit: return LowerLiteral (expression.As<CwSLit> ());
    case CwSNodeKind::VarAccess: return LowerAccess (expression.As<CwSVarAccess> (), wanted);
    default: return LowerCall (expression.As<CwSFuncCall> (), wanted);
    }
}

CwSLowerer::Value CwSLowerer::LowerCond (const CwSCondExpr& node, CwSPlace wanted)
{
    const Type first = TypeOf (*node.thenPart), second = TypeOf (*node.elsePart);
    const Type type = second && IsSame (first, *second) ? first : std::nullopt;
    const bool isNumber = type && CwSIsNumber (type->Type ());
    const CwSPlace place = isNumber && wanted != CwSNowhere ? wanted : Reserve (isNumber ? 1 : 2);

    Label otherwise, end;
    JumpOn (*node.condition, false, otherwise);
    const auto branch = [&] (const CwSExpr& expression)
    {
        const Temporaries used (*this);
        if (place != wanted)
            top_ = place; // where a call leaves its result at once
        if (isNumber)
            Into (expression, *type, place);
        else
            PutTagged (Lower (expression), place);
    };
    branch (*node.thenPart);
    EmitJump (CwSOp::Jump, end);
    Bind (otherwise);
    branch (*node.elsePart);
    Bind (end);
    // A run takes what it gets; people who mix types here hardly mean it.
    const auto isKnown = [] (const Type& one)
    { return one && one->Type () != CwSType::Any && one->Type () != CwSType::Void; };
    if (CwSCheck* const check = Check ();
        check && isKnown (first) && isKnown (second) && first->Type () != second->Type ())
        check->Raised (
            14643,
            CuPickText ({"Bei der Verwendung der Operatoren ?: müssen beide Werte denselben Datentyp haben",
                         "When using the operators ?: both values must have the same data type"}),
            {});
    return Temporary (type, place);
}

CwSOperand CwSLowerer::Operand (const Value& value) const
{
    using Kind = CwSOperand::Kind;
    if (value.literal)
        return {Kind::Literal, false, 0, value.literal};
    if (!value.IsNumber ())
        return {value.isOwned ? Kind::Owned : Kind::Value, false, value.place};
    return {value.Is (CwSType::Integer) ? Kind::Integer
            : value.Is (CwSType::Float) ? Kind::Float
                                        : Kind::Bool,
            value.isAny, value.place};
}

CwSLowerer::Value CwSLowerer::LowerTerms (std::span<const CwSTerm> terms, CwSPlace wanted)
{
    if (terms.size () == 1)
        return Lower (*terms[0].operand, wanted);
    Temporaries used (*this);
    Value value = Lower (*terms[0].operand);
    for (std::size_t i = 1; i < terms.size (); ++i)
    {
        if (!IsJoin (terms[i].op, value.type, TypeOf (*terms[i].operand)))
        {
            const Value right = Lower (*terms[i].operand);
            value = Arithmetic (terms[i].op, value, right, used, i + 1 == terms.size () ? wanted : CwSNowhere);
            continue;
        }
        // All pieces of a text at once.
        std::vector<Value> pieces {value};
        bool isOpen = isShared (value.type);
        do
        {
            pieces.push_back (Lower (*terms[i++].operand));
            isOpen = isOpen || isShared (pieces.back ().type);
        } while (i < terms.size () && terms[i].op == CwSOperator::Join && !(isOpen && hasCall (*terms[i].operand)));
        --i;
        value = JoinPieces (pieces, used);
    }
    return value;
}

CwSLowerer::Value CwSLowerer::JoinPieces (std::span<const Value> pieces, Temporaries& used)
{
    CwSOperands& operands = body_->operands.emplace_back ();
    for (const Value& piece : pieces)
        operands.push_back (Operand (piece));
    CheckPieces (pieces);
    EmitP (CwSOp::Join, &operands, used.First ());
    return used.Leave (CwSType::String, used.First ());
}

void CwSLowerer::CheckPieces (std::span<const Value> pieces) const
{
    if (CwSCheck* const check = Check ())
        for (const Value& piece : pieces)
            check->Operator (CwSOperator::Join, {CwSType::String}, Seen (piece));
}

// For the number that an operator gives: its operands are read before it is written.
CwSPlace CwSLowerer::ResultPlace (Temporaries& used, CwSPlace wanted)
{
    used.GiveBack ();
    return wanted != CwSNowhere ? wanted : ReserveNumber ();
}

CwSLowerer::Value CwSLowerer::Arithmetic (CwSOperator op, Value left, Value right, Temporaries& used, CwSPlace wanted)
{
    const Type type = Combine (op, left.type, right.type);
    const bool isNumeric = CwSIsArithmetic (op) && type && left.IsNumber () && right.IsNumber () &&
                           !(left.isAny && right.isAny) &&
                           (type->Type () == CwSType::Integer || type->Type () == CwSType::Float);
    if (!isNumeric)
        return General (CwSOp::Operate, op, left, right, used, type);
    if (left.literal && right.literal)
        if (CwSValue constant; CwSCalculate (op, *left.literal, *right.literal, &constant))
            return Literal (std::move (constant));

    const auto result = [&] { return ResultPlace (used, wanted); };
    if (const auto sum = AddToProduct (op, left, right, used, wanted))
        return {type, *sum};
    if (type->Type () == CwSType::Integer)
    {
        if (left.literal && !right.literal && (op == CwSOperator::Add || op == CwSOperator::Multiply))
            std::swap (left, right);
        const CwSPlace a = AsNumber (left);
        if (right.literal)
        {
            const std::int64_t k = right.literal->GetInteger ();
            const bool needsTest = op == CwSOperator::Divide || op == CwSOperator::Mod;
            if (!needsTest || (k != 0 && k != -1))
            {
                const CwSPlace place = result ();
                if (needsTest && k > 1 && std::has_single_bit (static_cast<std::uint64_t> (k)))
                    EmitK (op == CwSOperator::Divide ? CwSOp::ShareIK : CwSOp::RestIK, k - 1, place, a,
                           static_cast<CwSPlace> (std::countr_zero (static_cast<std::uint64_t> (k))));
                else
                    EmitK (offset (CwSOp::AddIK, op), k, place, a);
                return {type, place};
            }
        }
        const CwSPlace b = AsNumber (right), place = result ();
        Emit (offset (CwSOp::AddI, op), place, a, b);
        return {type, place};
    }
    if (left.literal && !right.literal && (op == CwSOperator::Add || op == CwSOperator::Multiply))
        std::swap (left, right);
    if (left.literal && !right.literal && op == CwSOperator::Divide)
    {
        const CwSPlace b = AsFloat (right), place = result ();
        EmitK (CwSOp::IntoKF, 0, place, b).f = left.Real ();
        TakeReal ();
        return {type, place};
    }
    const CwSPlace a = AsFloat (left);
    if (right.literal && op != CwSOperator::Mod)
    {
        const double k = right.Real ();
        if (op != CwSOperator::Divide || k != 0)
        {
            const CwSPlace place = result ();
            EmitK (offset (CwSOp::AddFK, op, constantForms), 0, place, a).f = k;
            TakeReal ();
            return {type, place};
        }
    }
    const CwSPlace b = AsFloat (right), place = result ();
    Emit (offset (CwSOp::AddF, op, realForms), place, a, b);
    TakeReal ();
    return {type, place};
}

// The newest instruction takes an operand from where the one before has left its result, unless some way leads past
// that.
void CwSLowerer::TakeReal ()
{
    const std::int32_t at = Here () - 1;
    if (at == 0 || landed_ == at || known_ & BreakOnError || body_->code[at].op == CwSOp::ModF)
        return;
    const CwSInstruction& before = body_->code[at - 1];
    if (!(before.op >= CwSOp::ToFloat && before.op <= CwSOp::SubMulFR) && before.op != CwSOp::Calculate)
        return;
    const CwSPlace result = before.a;
    CwSInstruction& now = body_->code[at];
    const bool isProduct = now.op >= CwSOp::MulAddF, hasConstant = now.op >= CwSOp::AddFK && !isProduct;
    if (isProduct && now.c == result)
        std::swap (now.b, now.c);
    const bool isRight = isProduct ? now.jump.small == result : !hasConstant && now.c == result;
    if (now.b == result)
        now.op = CwSFormOf (now.op, CwSTakesLeft);
    else if (isRight)
        now.op = CwSFormOf (now.op, CwSTakesRight);
}

// Where one side has just been multiplied, a single instruction does both. Gives the place of the result.
std::optional<CwSPlace> CwSLowerer::AddToProduct (CwSOperator op, const Value& left, const Value& right,
                                                  Temporaries& used, CwSPlace wanted)
{
    const CwSInstruction* const last = Newest ();
    const bool isLeft = !left.literal && last && left.place == last->a;
    const Value& other = isLeft ? right : left;
    if (!last || last->a < firstTemporary_ || (!isLeft && (right.literal || right.place != last->a)) ||
        (op != CwSOperator::Add && (op != CwSOperator::Subtract || isLeft)))
        return std::nullopt;
    const CwSInstruction product = *last;
    const auto isSmall = [] (std::int64_t value) { return value == static_cast<std::int32_t> (value); };
    CwSOp both;
    if (product.op >= CwSOp::MulF && product.op <= CwSOp::MulFR && other.Is (CwSType::Float) && !other.literal)
        both = op == CwSOperator::Add ? CwSOp::MulAddF : CwSOp::SubMulF;
    else if (op == CwSOperator::Subtract || !other.Is (CwSType::Integer))
        return std::nullopt;
    else if (product.op == CwSOp::MulI && !other.literal)
        both = CwSOp::MulAddI;
    else if (product.op == CwSOp::MulIK && isSmall (product.k) &&
             (!other.literal || isSmall (other.literal->GetInteger ())))
        both = other.literal ? CwSOp::MulAddKK : CwSOp::MulAddIK;
    else
        return std::nullopt;

    Withdraw ();
    const CwSPlace place = ResultPlace (used, wanted);
    const std::int32_t at = Emit (both, place, product.b, both == CwSOp::MulAddIK ? other.place : product.c);
    body_->code[at].jump = {other.literal ? static_cast<std::int32_t> (other.literal->GetInteger ()) : 0,
                            product.op == CwSOp::MulIK ? static_cast<std::int32_t> (product.k) : other.place};
    if (both >= CwSOp::MulAddF)
        TakeReal ();
    return place;
}

// `result` is the type that a success must have; the general operators leave a value with its tag.
CwSLowerer::Value CwSLowerer::General (CwSOp op, CwSOperator code, Value left, Value right, Temporaries& used,
                                       const Type& result)
{
    if (CwSCheck* const check = Check ())
        check->Operator (code, Seen (left), Seen (right));
    const std::int32_t quick = EmitQuick (op, code, left, right, used.First ());
    left = AsValue (left);
    right = AsValue (right);
    const std::int32_t at = Emit (op, used.First (), left.place, right.place);
    body_->code[at].jump = {left.isOwned + 2 * right.isOwned, static_cast<std::int32_t> (code)};
    used.GiveBack ();
    if (quick >= 0)
        EndQuick (quick);
    if (op == CwSOp::Compare)
        return {CwSType::Bool, ReserveNumber ()};
    return FromTagged (result, ReserveValue ());
}

// What an ANY holds is mostly a number, and then the general operation with it can be left out. Gives the place of the
// instruction that does so, or -1.
std::int32_t CwSLowerer::EmitQuick (CwSOp op, CwSOperator code, Value left, Value right, CwSPlace place)
{
    enum Kind // in the order of the instructions: those that calculate, then those that compare
    {
        Whole,
        Real,
        RealK,
        WholeK,
        TextK,
        Open,
        Other
    };
    const auto kindOf = [] (const Value& value)
    {
        const bool isText = value.Is (CwSType::String);
        if (value.isAny || value.Is (CwSType::Bool))
            return Other;
        if (value.IsNumber ())
            return value.Is (CwSType::Integer) ? (value.literal ? WholeK : Whole) : value.literal ? RealK : Real;
        if (value.literal)
            return isText ? TextK : Other;
        return isText || !value.type || value.Is (CwSType::Any) ? Open : Other;
    };
    const bool isRelation = op == CwSOp::Compare;
    if (kindOf (left) < Open && (isRelation || code == CwSOperator::Add || code == CwSOperator::Multiply))
    {
        std::swap (left, right);
        code = CwSMirrored (code);
    }
    const Kind kind = kindOf (right);
    const bool isThere = isRelation ? kind >= WholeK && kind <= Open : CwSIsArithmetic (code) && kind <= WholeK;
    if (!isThere || kindOf (left) != Open)
        return -1;

    const CwSOp form =
        isRelation ? CwSFormOf (CwSOp::CompareAnyIK, kind - WholeK) : CwSFormOf (CwSOp::OperateAnyI, kind);
    const std::int32_t at = Emit (form, place, left.place, right.place);
    CwSInstruction& instruction = body_->code[at];
    const unsigned what =
        isRelation ? CwSOrdersOf (code) | (left.isOwned || right.isOwned) * CwSOwned : static_cast<unsigned> (code);
    if (right.literal)
        instruction.c = static_cast<CwSPlace> (what);
    else
        instruction.jump.small = static_cast<std::int32_t> (what);
    if (kind == TextK)
        instruction.p = right.literal;
    else if (right.literal)
        instruction.k = right.literal->GetInteger (); // or the bits of a FLOAT
    return at;
}

// The quick instruction that has just calculated the value, or -1. Then the value has its type with it.
std::int32_t CwSLowerer::QuickResult (Value& value)
{
    const std::int32_t size = Here ();
    if (quick_ < 0 || quickEnd_ < size - 1 || body_->code[quick_].op >= CwSOp::CompareAnyIK ||
        body_->code[quick_].a != value.place)
        return -1;
    if (quickEnd_ == size - 1 && landed_ == quickEnd_ && body_->code.back ().op == CwSOp::Unbox)
    {
        Withdraw ();
        value = Temporary (std::nullopt, value.place);
        return quick_;
    }
    return quickEnd_ == size && value.isOwned ? quick_ : -1;
}

// Where the quick instruction goes on: it knows how many it has left out.
void CwSLowerer::EndQuick (std::int32_t at)
{
    quick_ = at;
    landed_ = quickEnd_ = Here ();
}

// ---- Literals

CwSLowerer::Value CwSLowerer::LowerLiteral (const CwSLit& node)
{
    if (node.type != CwSLitKind::ValueList)
    {
        // Functions share equal texts, so that keys are found where they lie. Callbacks may run on another thread.
        CwSValue value = CwSLiteralValue (node);
        const bool isShared = value.Is (CwSType::String) && function_ && !function_->node->isCallback;
        return Literal (isShared ? machine_.ShareText (std::move (value)) : std::move (value));
    }

    Temporaries used (*this);
    std::vector<Value> items;
    for (const CwSExpr* item : node.items)
        items.push_back (Lower (*item));
    if (const CwSCheck* const check = Check ())
    {
        std::vector<CwSCheck::Operand> seen (items.size ());
        std::ranges::transform (items, seen.begin (), Seen);
        return Literal (check->ValueList (seen));
    }
    CwSOperands& operands = body_->operands.emplace_back ();
    for (const Value& item : items)
        operands.push_back (Operand (item));
    EmitP (CwSOp::ValueList, &operands, used.First ());
    return used.Leave (CwSTypeDesc::InitValueList (), used.First ());
}

const CwSExpr& CwSLowerer::WithoutBrackets (const CwSExpr& expression)
{
    const CwSExpr* node = &expression;
    while (node->kind == CwSNodeKind::Prim && !node->As<CwSPrim> ().isNot)
        node = node->As<CwSPrim> ().operand;
    return *node;
}

const CwSLit* CwSLowerer::SingleLiteral (const CwSExpr& expression)
{
    const CwSExpr& node = WithoutBrackets (expression);
    return node.kind == CwSNodeKind::Lit ? &node.As<CwSLit> () : nullptr;
}

CwSValue CwSLiteralValue (const CwSLit& node)
{
    switch (node.type)
    {
    case CwSLitKind::Integer: return CwSValue::Integer (node.integer);
    case CwSLitKind::Float: return CwSValue::Float (node.number);
    case CwSLitKind::String: return CwSValue::String (node.text);
    case CwSLitKind::MultiLang:
    {
        const auto found =
            std::find_if (node.texts.begin (), node.texts.end (),
                          [] (const CwSLangText& text) { return text.language == CuGetUserLanguage (); });
        return CwSValue::String (found == node.texts.end () ? node.texts[0].text : found->text);
    }
    case CwSLitKind::Date: return CwSValue::Date (node.time);
    case CwSLitKind::Time: return CwSValue::Time (node.time);
    case CwSLitKind::DateTime: return CwSValue::DateTime (node.time);
    default: break;
    }
    CwSValue value;
    if (node.type == CwSLitKind::Version)
        value.SetVersion (*node.version);
    else if (node.type == CwSLitKind::IpAddress)
        value.SetIpAddress (node.address);
    else if (node.type == CwSLitKind::IpAddress6)
        value.SetIpAddress6 (*node.address6);
    return value;
}

// Expressions. Operators whose types are known get instructions of their own; all others go to the general operator,
// which also knows what is wrong with operands that do not fit.
#include "base/CuFail.h"
#include "script/engine/CwSLower.h"
#include "script/parser/CwSWalkTree.h"

#include <algorithm>
#include <bit>
#include <limits>

namespace
{
bool fitsSmall (std::int64_t value) noexcept
{
    return value == static_cast<std::int32_t> (value);
}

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

// x < y is y > x, and for whole numbers not (x < y) is x >= y.
CwSOperator mirrored (CwSOperator op) noexcept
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

bool isMultiplicative (CwSOperator op) noexcept
{
    return op >= CwSOperator::Add && op <= CwSOperator::Mod;
}

CwSOp offset (CwSOp first, CwSOperator op) noexcept
{
    return static_cast<CwSOp> (static_cast<int> (first) + static_cast<int> (op) -
                               static_cast<int> (CwSOperator::Add));
}
static_assert (static_cast<int> (CwSOp::ModI) - static_cast<int> (CwSOp::AddI) ==
               static_cast<int> (CwSOperator::Mod) - static_cast<int> (CwSOperator::Add));
}

// ---- Types

bool CwSLowerer::IsSame (const Type& type, CwSTypeDesc wanted)
{
    return type && type->Type () == wanted.Type () &&
           (!IsContainerTypeCode (wanted.Type ()) || type->IsIdentical (wanted) || wanted.Type () == CwSType::Tree);
}

bool CwSLowerer::IsJoin (CwSOperator op, const Type& left, const Type& right)
{
    const auto isText = [] (const Type& type) { return type && type->Type () == CwSType::String; };
    return op == CwSOperator::Join && (isText (left) || isText (right));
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
    {
        Drop (value); // no number, behind an error: nothing may be left in the list of what is held
        return value.place;
    }
    const CwSPlace place = ReserveNumber ();
    EmitK (CwSOp::LoadK, value.literal->GetInteger (), place);
    return place;
}

CwSPlace CwSLowerer::AsFloat (const Value& value)
{
    const CwSPlace place = value.Is (CwSType::Float) && !value.literal ? value.place : ReserveNumber ();
    if (value.literal)
        EmitK (CwSOp::LoadK, 0, place).f = value.Is (CwSType::Float)
                                               ? value.literal->GetFloat ()
                                               : static_cast<double> (value.literal->GetInteger ());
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

    const CwSPlace target = !isNumber ? place : value.isOwned ? value.place : ReserveValue ();
    const bool isSame = IsSame (value.type, type);
    if (CwSCheck* const check = isSame ? nullptr : Check ())
        check->Conversion (Seen (value), type, explanation);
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
        const CwSPlace place = value.isOwned ? value.place : ReserveValue ();
        Put (value, variable.type, place);
        Emit (CwSOp::AssignTaken, variable.place, place);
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
    const CwSPlace inner = top_;

    Label otherwise, end;
    JumpUnless (*node.condition, otherwise);
    const auto branch = [&] (const CwSExpr& expression)
    {
        if (place != wanted)
            top_ = place; // where a call leaves its result at once
        if (isNumber)
            Into (expression, *type, place);
        else
            PutTagged (Lower (expression), place);
        top_ = inner;
    };
    branch (*node.thenPart);
    EmitJump (CwSOp::Jump, end);
    Bind (otherwise);
    branch (*node.elsePart);
    Bind (end);
    top_ = inner;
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

// AND and OR stop as soon as a BOOL decides.
CwSLowerer::Value CwSLowerer::LowerLogic (std::span<const CwSTerm> terms, const CwSExpr& node, CwSPlace wanted)
{
    const bool isOr = node.kind == CwSNodeKind::OrExpr;
    const bool isPlain = std::all_of (terms.begin (), terms.end (),
                                      [&] (const CwSTerm& term)
                                      {
                                          const Type type = TypeOf (*term.operand);
                                          return type && type->Type () == CwSType::Bool;
                                      });
    Label end;
    if (isPlain)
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

    const CwSPlace place = ReserveValue (), inner = top_;
    Type left = TypeOf (*terms[0].operand);
    PutTagged (Lower (*terms[0].operand), place);
    Hold (place);
    for (const CwSTerm& term : terms.subspan (1))
    {
        EmitJump (CwSOp::JumpBool, end, place, isOr);
        const Value right = AsValue (Lower (*term.operand));
        if (CwSCheck* const check = Check ())
            check->Operator (term.op, {left}, {right.type});
        left = CwSType::Bool;
        const std::int32_t at = Emit (CwSOp::Operate, place, place, right.place);
        body_->code[at].jump = {1 + 2 * right.isOwned, static_cast<std::int32_t> (term.op)};
        Drop (right);
        top_ = inner;
    }
    Bind (end);
    Unhold (place);
    return FromTagged (CwSType::Bool, place);
}

CwSLowerer::Value CwSLowerer::LowerNot (const CwSPrim& node, CwSPlace wanted)
{
    const CwSPlace mark = top_;
    const Value value = Lower (*node.operand);
    if (value.Is (CwSType::Bool))
    {
        const CwSPlace place = AsNumber (value);
        top_ = mark;
        const CwSPlace result = wanted != CwSNowhere ? wanted : ReserveNumber ();
        Emit (CwSOp::Not, result, place);
        return {CwSType::Bool, result};
    }
    if (CwSCheck* const check = Check ())
        check->Operator (CwSOperator::None, Seen (value), {});
    const Value operand = AsValue (value);
    const std::int32_t at = Emit (CwSOp::Operate, mark, operand.place, operand.place);
    body_->code[at].jump = {operand.isOwned, static_cast<std::int32_t> (CwSOperator::None)};
    Drop (operand);
    top_ = mark;
    return FromTagged (CwSType::Bool, ReserveValue ());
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
    const CwSPlace mark = top_;
    Value value = Lower (*terms[0].operand, terms.size () == 1 ? wanted : CwSNowhere);
    for (std::size_t i = 1; i < terms.size (); ++i)
    {
        if (!IsJoin (terms[i].op, value.type, TypeOf (*terms[i].operand)))
        {
            const Value right = Lower (*terms[i].operand);
            value = Arithmetic (terms[i].op, value, right, mark, i + 1 == terms.size () ? wanted : CwSNowhere);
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
        CwSOperands& operands = body_->operands.emplace_back ();
        for (const Value& piece : pieces)
            operands.push_back (Operand (piece));
        CheckPieces (pieces);
        EmitP (CwSOp::Join, &operands, mark);
        for (std::size_t p = pieces.size (); p-- > 0;)
            Drop (pieces[p]);
        top_ = mark;
        value = Temporary (CwSType::String, ReserveValue ());
    }
    return value;
}

void CwSLowerer::CheckPieces (std::span<const Value> pieces) const
{
    if (CwSCheck* const check = Check ())
        for (const Value& piece : pieces)
            check->Operator (CwSOperator::Join, {CwSType::String}, Seen (piece));
}

CwSLowerer::Value CwSLowerer::Arithmetic (CwSOperator op, Value left, Value right, CwSPlace mark, CwSPlace wanted)
{
    const Type type = Combine (op, left.type, right.type);
    const bool isNumeric = isMultiplicative (op) && type && left.IsNumber () && right.IsNumber () &&
                           !(left.isAny && right.isAny) &&
                           (type->Type () == CwSType::Integer || type->Type () == CwSType::Float);
    if (!isNumeric)
        return General (CwSOp::Operate, op, left, right, mark, type);

    const auto result = [&]
    {
        top_ = mark;
        return wanted != CwSNowhere ? wanted : ReserveNumber ();
    };
    if (type->Type () == CwSType::Integer)
    {
        if (left.literal && !right.literal && (op == CwSOperator::Add || op == CwSOperator::Multiply))
            std::swap (left, right);
        if (left.literal && !right.literal && op == CwSOperator::Subtract)
        {
            const CwSPlace b = AsNumber (right), place = result ();
            EmitK (CwSOp::FromKI, left.literal->GetInteger (), place, b);
            return {type, place};
        }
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
    const auto number = [] (const Value& literal)
    {
        return literal.Is (CwSType::Float) ? literal.literal->GetFloat ()
                                           : static_cast<double> (literal.literal->GetInteger ());
    };
    if (left.literal && !right.literal && op != CwSOperator::Mod)
    {
        const CwSPlace b = AsFloat (right), place = result ();
        EmitK (op == CwSOperator::Subtract ? CwSOp::FromKF : CwSOp::IntoKF, 0, place, b).f = number (left);
        return {type, place};
    }
    const CwSPlace a = AsFloat (left);
    if (right.literal && op != CwSOperator::Mod)
    {
        const double k = number (right);
        if (op != CwSOperator::Divide || k != 0)
        {
            const CwSPlace place = result ();
            EmitK (offset (CwSOp::AddFK, op), 0, place, a).f = k;
            return {type, place};
        }
    }
    const CwSPlace b = AsFloat (right), place = result ();
    Emit (offset (CwSOp::AddF, op), place, a, b);
    return {type, place};
}

// `result` is the type that a success must have; the general operators leave a value with its tag.
CwSLowerer::Value CwSLowerer::General (CwSOp op, CwSOperator code, Value left, Value right, CwSPlace mark,
                                       const Type& result)
{
    if (CwSCheck* const check = Check ())
        check->Operator (code, Seen (left), Seen (right));
    left = AsValue (left);
    right = AsValue (right);
    const std::int32_t at = Emit (op, mark, left.place, right.place);
    body_->code[at].jump = {left.isOwned + 2 * right.isOwned, static_cast<std::int32_t> (code)};
    Drop (right);
    Drop (left);
    top_ = mark;
    if (op == CwSOp::Compare)
        return {CwSType::Bool, ReserveNumber ()};
    return FromTagged (result, ReserveValue ());
}

CwSLowerer::Value CwSLowerer::CompareTexts (CwSOperator op, Value left, Value right, CwSPlace mark)
{
    using Operator = CwSOperator;
    if (left.literal)
    {
        std::swap (left, right);
        op = mirrored (op);
    }
    left = AsValue (left);
    const bool isNegated = op == Operator::NotEqual || op == Operator::LessEqual || op == Operator::GreaterEqual;
    const int flags = left.isOwned + 4 * isNegated;
    const CwSOp compare = op == Operator::Equal || op == Operator::NotEqual      ? CwSOp::SameText
                          : op == Operator::Less || op == Operator::GreaterEqual ? CwSOp::LessText
                                                                                 : CwSOp::GreaterText;
    if (right.literal)
        EmitP (static_cast<CwSOp> (static_cast<int> (compare) + 1), right.literal, mark, left.place,
               static_cast<CwSPlace> (flags));
    else
        body_->code[Emit (compare, mark, left.place, right.place)].jump.small = flags + 2 * right.isOwned;
    Drop (right);
    Drop (left);
    top_ = mark;
    return {CwSType::Bool, ReserveNumber ()};
}

CwSLowerer::Value CwSLowerer::LowerRelation (const CwSRelExpr& node, CwSPlace wanted)
{
    using Operator = CwSOperator;
    const CwSPlace mark = top_;
    Value left = Lower (*node.left), right = Lower (*node.right);
    const bool isWhole =
        left.IsNumber () && !left.Is (CwSType::Float) && IsSame (left.type, right.type.value_or (CwSType::Void));
    const Type both = Combine (Operator::Add, left.type, right.type);
    const bool isFloat = left.IsNumber () && right.IsNumber () && both && both->Type () == CwSType::Float;
    if (left.Is (CwSType::String) && right.Is (CwSType::String))
        return CompareTexts (node.op, left, right, mark);
    if ((!isWhole && !isFloat) || (left.isAny && right.isAny))
        return General (CwSOp::Compare, node.op, left, right, mark, CwSType::Bool);

    Operator op = node.op;
    const auto result = [&]
    {
        top_ = mark;
        return wanted != CwSNowhere ? wanted : ReserveNumber ();
    };
    if (right.literal && !isFloat)
    {
        const CwSPlace a = AsNumber (left), place = result ();
        EmitK (static_cast<CwSOp> (static_cast<int> (CwSOp::LessEqualIK) + static_cast<int> (op) -
                                   static_cast<int> (Operator::LessEqual)),
               right.literal->GetInteger (), place, a);
        return {CwSType::Bool, place};
    }
    if (op == Operator::Greater || op == Operator::GreaterEqual)
    {
        std::swap (left, right);
        op = mirrored (op);
    }
    const CwSPlace a = isFloat ? AsFloat (left) : AsNumber (left), b = isFloat ? AsFloat (right) : AsNumber (right);
    const CwSPlace place = result ();
    const int which = op == Operator::Less ? 0 : op == Operator::LessEqual ? 1 : op == Operator::Equal ? 2 : 3;
    Emit (static_cast<CwSOp> (static_cast<int> (isFloat ? CwSOp::LessF : CwSOp::LessI) + which), place, a, b);
    return {CwSType::Bool, place};
}

// ---- Conditions

void CwSLowerer::JumpUnless (const CwSExpr& condition, Label& target)
{
    JumpOn (condition, false, target);
}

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
    const CwSPlace mark = top_;
    const At at (*this, condition);
    const auto isBool = [&] (const CwSExpr& expression)
    {
        const Type type = TypeOf (expression);
        return type && type->Type () == CwSType::Bool;
    };
    if (condition.kind == CwSNodeKind::Prim)
    {
        const CwSPrim& node = condition.As<CwSPrim> ();
        if (!node.isNot || isBool (*node.operand))
            return JumpOn (*node.operand, when != node.isNot, target);
    }
    if (condition.kind == CwSNodeKind::RelExpr && JumpOnRelation (condition.As<CwSRelExpr> (), when, target))
        return;
    if (condition.kind == CwSNodeKind::AndExpr || condition.kind == CwSNodeKind::OrExpr)
    {
        const bool isOr = condition.kind == CwSNodeKind::OrExpr;
        const std::span<const CwSTerm> terms =
            isOr ? condition.As<CwSOrExpr> ().terms : condition.As<CwSAndExpr> ().terms;
        if (std::all_of (terms.begin (), terms.end (), [&] (const CwSTerm& term) { return isBool (*term.operand); }))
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
    EmitJump (when ? CwSOp::JumpTrue : CwSOp::JumpFalse, target, tested);
    top_ = mark;
}

bool CwSLowerer::JumpOnRelation (const CwSRelExpr& node, bool when, Label& target)
{
    using Operator = CwSOperator;
    const Type leftType = TypeOf (*node.left), rightType = TypeOf (*node.right);
    const auto isNumber = [] (const Type& type) { return type && CwSIsNumber (type->Type ()); };
    const Type both =
        isNumber (leftType) && isNumber (rightType) ? Combine (Operator::Add, leftType, rightType) : std::nullopt;
    const bool isFloat = IsSame (both, CwSType::Float);
    if (!both || (isFloat && (node.op == Operator::Equal || node.op == Operator::NotEqual)))
        return false;

    const CwSPlace mark = top_;
    Value left = Lower (*node.left), right = Lower (*node.right);
    Operator op = when ? node.op : negated (node.op);
    if (left.literal && !right.literal)
    {
        std::swap (left, right);
        op = mirrored (op);
    }
    if (isFloat)
        JumpOnFloats (left, right, op, target);
    else if (right.literal && fitsSmall (right.literal->GetInteger ()))
    {
        const CwSOp jumps[] = {CwSOp::JumpLessEqualK, CwSOp::JumpGreaterEqualK, CwSOp::JumpNotEqualK,
                               CwSOp::JumpLessK,      CwSOp::JumpGreaterK,      CwSOp::JumpEqualK};
        EmitJump (jumps[static_cast<int> (op) - static_cast<int> (Operator::LessEqual)], target, AsNumber (left), 0,
                  static_cast<std::int32_t> (right.literal->GetInteger ()));
    }
    else
    {
        if (op == Operator::Greater || op == Operator::GreaterEqual)
        {
            std::swap (left, right);
            op = mirrored (op);
        }
        const CwSPlace a = AsNumber (left), b = AsNumber (right);
        EmitJump (op == Operator::Less        ? CwSOp::JumpLess
                  : op == Operator::LessEqual ? CwSOp::JumpLessEqual
                  : op == Operator::Equal     ? CwSOp::JumpEqual
                                              : CwSOp::JumpNotEqual,
                  target, a, b);
    }
    top_ = mark;
    return true;
}

// "Not a number" counts as equal, which is why "not less" is "greater or equal" here as well.
void CwSLowerer::JumpOnFloats (Value left, Value right, CwSOperator op, Label& target)
{
    using Operator = CwSOperator;
    const double number = !right.literal                ? 0
                          : right.Is (CwSType::Integer) ? static_cast<double> (right.literal->GetInteger ())
                                                        : right.literal->GetFloat ();
    if (const auto single = static_cast<float> (number); right.literal && single == number)
    {
        EmitJump (op == Operator::Less        ? CwSOp::JumpLessFK
                  : op == Operator::LessEqual ? CwSOp::JumpLessEqualFK
                  : op == Operator::Greater   ? CwSOp::JumpGreaterFK
                                              : CwSOp::JumpGreaterEqualFK,
                  target, AsFloat (left), 0, std::bit_cast<std::int32_t> (single));
        return;
    }
    if (op == Operator::Greater || op == Operator::GreaterEqual)
    {
        std::swap (left, right);
        op = mirrored (op);
    }
    const CwSPlace a = AsFloat (left), b = AsFloat (right);
    EmitJump (op == Operator::Less ? CwSOp::JumpLessF : CwSOp::JumpLessEqualF, target, a, b);
}

// ---- Literals

CwSLowerer::Value CwSLowerer::LowerLiteral (const CwSLit& node)
{
    if (node.type != CwSLitKind::ValueList)
        return Literal (CwSLiteralValue (node));

    const CwSPlace mark = top_;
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
    EmitP (CwSOp::ValueList, &operands, mark);
    for (std::size_t i = items.size (); i-- > 0;)
        Drop (items[i]);
    top_ = mark;
    return Temporary (CwSTypeDesc::InitValueList (), ReserveValue ());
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

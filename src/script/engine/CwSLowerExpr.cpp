// Expressions. Operators whose types are known get instructions of their own; all others go to the general operator,
// which also knows what is wrong with operands that do not fit.
#include "base/CuFail.h"
#include "script/engine/CwSCalculation.h"
#include "script/engine/CwSLower.h"
#include "script/parser/CwSWalkTree.h"

#include <algorithm>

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

// A constant in another type, as far as that is known before the code runs.
std::optional<CwSValue> CwSLowerer::ConvertedLiteral (const Value& value, CwSTypeDesc type)
{
    if (!value.literal || value.literal->GetType () == CwSType::Void || IsRefTypeCode (type.Type ()) ||
        IsRefTypeCode (value.literal->GetType ()))
        return std::nullopt;
    const CuMsgSuppress quiet;
    CwSValue converted = *value.literal;
    return CwSValue::ConvertToType (0, converted, type) ? std::optional (std::move (converted)) : std::nullopt;
}

void CwSLowerer::Put (Value value, CwSTypeDesc type, CwSPlace place, std::string_view explanation)
{
    const bool isNumber = CwSIsNumber (type.Type ()), isSame = IsSame (value.type, type);
    if (auto constant = ConvertedLiteral (value, type))
    {
        if (isNumber)
            code_.EmitK (CwSOp::LoadK, constant->GetInteger (), place);
        else
            code_.EmitP (CwSOp::CopyK, &code_.Keep (std::move (*constant)), place);
    }
    else if (isNumber && isSame)
    {
        if (value.place != place)
            code_.Emit (CwSOp::Move, place, value.place);
    }
    else if (type.Type () == CwSType::Float && value.Is (CwSType::Integer))
        code_.Emit (CwSOp::ToFloat, place, value.place);
    else if (isSame)
        code_.PutTagged (value, place);
    else
    {
        if (CwSCheck* const check = Check ())
            check->Conversion (Seen (value), type, explanation);
        code_.Convert (value, type, place, explanation);
    }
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
    if (IsSame (value.type, variable.type))
        return code_.Assign (value, variable.place);
    const std::int32_t quick = variable.type.Type () == CwSType::Any ? code_.QuickResult (value) : -1;
    const CwSPlace place = value.isOwned ? value.place : code_.ReserveValue ();
    Put (value, variable.type, place);
    code_.AssignTaken (variable.place, place);
    if (quick >= 0)
        code_.QuickInto (quick, variable.place);
}

// ---- Operators

// The result goes to `wanted`, if somebody wants it there: the last instruction writes it, and only that.
CwSLowerer::Value CwSLowerer::Lower (const CwSExpr& expression, CwSPlace wanted)
{
    const At at (code_, expression);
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
    const CwSPlace place = isNumber && wanted != CwSNowhere ? wanted : code_.Reserve (isNumber ? 1 : 2);

    Label otherwise, end;
    JumpOn (*node.condition, false, otherwise);
    const auto branch = [&] (const CwSExpr& expression)
    {
        const Temporaries used (code_);
        if (place != wanted)
            code_.GoOnAt (place); // where a call leaves its result at once
        if (isNumber)
            Into (expression, *type, place);
        else
            code_.PutTagged (Lower (expression), place);
    };
    branch (*node.thenPart);
    code_.EmitJump (CwSOp::Jump, end);
    code_.Bind (otherwise);
    branch (*node.elsePart);
    code_.Bind (end);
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
    return code_.Temporary (type, place);
}

CwSLowerer::Value CwSLowerer::LowerTerms (std::span<const CwSTerm> terms, CwSPlace wanted)
{
    if (terms.size () == 1)
        return Lower (*terms[0].operand, wanted);
    Temporaries used (code_);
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
    CheckPieces (pieces);
    code_.EmitP (CwSOp::Join, code_.Operands (pieces), used.First ());
    return used.Leave (CwSType::String, used.First ());
}

void CwSLowerer::CheckPieces (std::span<const Value> pieces) const
{
    if (CwSCheck* const check = Check ())
        for (const Value& piece : pieces)
            check->Operator (CwSOperator::Join, {CwSType::String}, Seen (piece));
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
            return code_.Literal (std::move (constant));
    return code_.Calculate (op, type->Type (), left, right, used, wanted);
}

CwSLowerer::Value CwSLowerer::General (CwSOp op, CwSOperator code, Value left, Value right, Temporaries& used,
                                       const Type& result)
{
    if (CwSCheck* const check = Check ())
        check->Operator (code, Seen (left), Seen (right));
    return code_.Operate (op, code, left, right, used, result);
}

// ---- Literals

CwSLowerer::Value CwSLowerer::LowerLiteral (const CwSLit& node)
{
    if (node.type != CwSLitKind::ValueList)
    {
        // Functions share equal texts, so that keys are found where they lie. Callbacks may run on another thread.
        CwSValue value = CwSLiteralValue (node);
        const bool isShared = value.Is (CwSType::String) && function_ && !function_->node->isCallback;
        return code_.Literal (isShared ? machine_.ShareText (std::move (value)) : std::move (value));
    }

    Temporaries used (code_);
    std::vector<Value> items;
    for (const CwSExpr* item : node.items)
        items.push_back (Lower (*item));
    if (const CwSCheck* const check = Check ())
    {
        std::vector<CwSCheck::Operand> seen (items.size ());
        std::ranges::transform (items, seen.begin (), Seen);
        return code_.Literal (check->ValueList (seen));
    }
    code_.EmitP (CwSOp::ValueList, code_.Operands (items), used.First ());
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

// Assignments: to names, to what lies in them, and those that go on in place.
#include "script/engine/CwSLower.h"

#include <algorithm>

// Lowers assignments, and the first test that fits in LowerAssign decides how. An engine variable
// is read and written by its number, a text joined to its own old value is lengthened where it
// stands, a plain local works on its own place, and the rest goes to AssignElement, which walks to
// the target with Reach. The code for the right side comes before the code that changes the
// target. Temporaries objects bound how long helper places live, and the keys of a way that was
// reached are released with FreeKeys after the last instruction that needs the way.
void CwSLowerer::LowerAssign (const CwSAssign& node)
{
    const At at (code_, node);
    const Temporaries used (code_);
    if (const EngineVariable* const variable = FindEngineVariable (*node.target))
        return AssignSystem (*variable, node);
    if (Lengthens (node))
        return LowerLengthen (node);
    if (node.target->IsPlain ())
        if (const auto variable = FindVariable (node.target->elements[0].name); variable && !variable->global)
            return AssignLocal (node, *variable);
    AssignElement (node);
}

void CwSLowerer::AssignSystem (const EngineVariable& variable, const CwSAssign& node)
{
    const CwSPlace place = code_.ReserveValue ();
    Temporaries operands (code_);
    // An assignment without a right side counts as one with INTEGER 1, so a step by one needs no
    // path of its own.
    const Value value = node.value ? Lower (*node.value) : code_.Literal (CwSValue::Integer (1));
    if (node.op == CwSOperator::Assign)
        code_.PutTagged (Converted (value, variable.type, {}), place);
    else
    {
        // The old value is read only after the right side has run. A call on the right that
        // changes this variable is therefore seen by the calculation.
        const CwSPlace current = code_.ReserveValue ();
        code_.Emit (CwSOp::SystemGet, current, variable.number);
        const Value result =
            General (CwSOp::Operate, node.op, code_.Temporary (std::nullopt, current), value, operands, std::nullopt);
        code_.PutTagged (Converted (result, variable.type, {}), place);
    }
    // PutTagged has left a tagged value at this place. Wrapping it as a temporary lets Free
    // release it, which must wait until SystemSet has read it.
    const Value ready = code_.Temporary (std::nullopt, place);
    code_.Emit (CwSOp::SystemSet, place, variable.number);
    code_.Free (ready);
}

// s = s & x, where s is any variable, element or member. Which element it is shows when the code runs.
bool CwSLowerer::Lengthens (const CwSAssign& node)
{
    // The operator is tested first because the right side is dereferenced next, and only a plain
    // assignment is taken to have one here.
    if (node.op != CwSOperator::Assign || WithoutBrackets (*node.value).kind != CwSNodeKind::MulExpr)
        return false;
    const std::span<const CwSTerm> terms = WithoutBrackets (*node.value).As<CwSMulExpr> ().terms;
    const std::span<const CwSAccessElem> target = node.target->elements;
    // The operator of the first term is not looked at, since nothing stands in front of it. A
    // chain such as s & a + b, with another operator among the further terms, is no case for
    // lengthening.
    if (terms[0].operand->kind != CwSNodeKind::VarAccess ||
        !std::ranges::all_of (terms.subspan (1), [] (const CwSTerm& term) { return term.op == CwSOperator::Join; }) ||
        JoinsInSteps (terms))
        return false;
    const CwSVarAccess& old = terms[0].operand->As<CwSVarAccess> ();
    const CwSGlobal* const global = machine_.FindGlobal (target[0].name);
    // Only the number of elements and the first name are compared. a[1] = a[2] & x passes too,
    // which is why LowerLengthen hands over the old text as an operand of its own. A constant or
    // an unknown name fails here and ends up in AssignElement. With ANY on both sides the second
    // term must be a known STRING, or the operator might not join at all.
    return old.elements.size () == target.size () && CuStrIEqual (old.elements[0].name, target[0].name) &&
           (FindLocal (target[0].name) || (global && !global->isConst)) &&
           ((IsSame (TypeOfAccess (old), CwSType::String) && IsSame (TypeOfAccess (*node.target), CwSType::String)) ||
            (IsSame (TypeOfAccess (old), CwSType::Any) && IsSame (TypeOfAccess (*node.target), CwSType::Any) &&
             IsSame (TypeOf (*terms[1].operand), CwSType::String)));
}

void CwSLowerer::LowerLengthen (const CwSAssign& node)
{
    const At at (code_, *node.value);
    std::vector<Value> pieces;
    // The old text is lowered as the first piece, like the others and in their order, before any
    // index of the target is computed.
    for (const CwSTerm& term : WithoutBrackets (*node.value).As<CwSMulExpr> ().terms)
        pieces.push_back (Lower (*term.operand));
    CheckPieces (pieces);
    const Way way = Reach (*node.target, true);
    if (way.failed)
        return;
    // The old text travels apart from the pieces to be added: for s = s & a & b the operands are a
    // and b, and the place of s comes last.
    code_.EmitP (CwSOp::LengthenAt, code_.Operands (std::span (pieces).subspan (1)), pieces[0].place);
    FreeKeys (way);
}

// Any piece can join a text, but what is no text yet, or nobody knows, needs a text beside it.
bool CwSLowerer::Appends (const Type& target, const Type& piece)
{
    // A STRING target takes an INTEGER piece, but an ANY target takes only a STRING one. ANY with
    // an INTEGER goes through Arithmetic instead.
    return IsSame (target, CwSType::String) ||
           ((!target || target->Type () == CwSType::Any) && IsSame (piece, CwSType::String));
}

// s &= x
void CwSLowerer::LowerAppend (const CwSAssign& node, CwSPlace place)
{
    Temporaries used (code_);
    std::vector<Value> pieces;
    const bool isChain = node.value->kind == CwSNodeKind::MulExpr;
    const std::span<const CwSTerm> terms = isChain ? node.value->As<CwSMulExpr> ().terms : std::span<CwSTerm> ();

    // "s &= a & b" appends both, unless one of them is the text itself, or they would not join without it.
    bool isSplit = isChain && IsJoin (CwSOperator::Join, TypeOf (*terms[0].operand), TypeOf (*terms[1].operand));
    // The first term is exempt because its operator joins it to nothing. One further term with
    // another operator keeps the whole right side a single value.
    for (const CwSTerm& term : terms)
        isSplit = isSplit && (&term == terms.data () || term.op == CwSOperator::Join);
    if (isSplit && !JoinsInSteps (terms))
        for (const CwSTerm& term : terms)
            pieces.push_back (Lower (*term.operand));
    else
        pieces.push_back (Lower (*node.value));
    // With s at place 5, "s &= a & s" yields a piece whose place is 5. A literal has no place to
    // compare, and a single piece may be the text itself.
    const bool isInside =
        pieces.size () > 1 &&
        std::ranges::any_of (pieces, [&] (const Value& piece) { return !piece.literal && piece.place == place; });
    // The pieces become one new value before Append runs, so the text is not both target and one
    // of several pieces. The result lives until the temporaries of this method end.
    if (isInside)
        pieces = {JoinPieces (pieces, used)};
    else
        CheckPieces (pieces);
    code_.EmitP (CwSOp::Append, code_.Operands (pieces), place);
}

void CwSLowerer::AssignLocal (const CwSAssign& node, const Variable& variable)
{
    // PlaceFor may offer the variable's own place, so that the result is computed there directly;
    // Store then settles what remains to be done.
    if (node.op == CwSOperator::Assign)
        Store (Lower (*node.value, PlaceFor (TypeOf (*node.value), variable.type, variable.place)), variable);
    else if (node.op == CwSOperator::Join && Appends (variable.type, TypeOf (*node.value)))
        LowerAppend (node, variable.place);
    else
    {
        Temporaries used (code_);
        const Value value = node.value ? Lower (*node.value) : code_.Literal (CwSValue::Integer (1));
        // PlaceFor is asked with the type that Combine gives for the whole operation, not with
        // that of the right side, because it is the result that would land in the variable.
        Store (Arithmetic (node.op, {variable.type, variable.place}, value, used,
                           PlaceFor (Combine (node.op, variable.type, value.type), variable.type, variable.place)),
               variable);
    }

    // Stands behind all three ways of assigning, so no change of this variable escapes it. While
    // the variable is true the code jumps past Try; when it is false, Try runs. The test against
    // CwSNowhere keeps bodies without such a variable out.
    if (const CwSPlace breakOnError = code_.Body ().breakOnError;
        variable.place == breakOnError && breakOnError != CwSNowhere)
    {
        Label isOn;
        code_.EmitJump (CwSOp::JumpTrue, isOn, variable.place);
        code_.Emit (CwSOp::Try);
        code_.Bind (isOn);
    }
}

// A number at the end of the way plus or minus one of the same type.
bool CwSLowerer::AddInPlace (CwSOperator op, const Value& value, const Type& target)
{
    const bool isSum = op == CwSOperator::Add;
    // An unknown target or two different number types need a conversion, so false sends the caller
    // to Arithmetic. Nothing has been emitted by then.
    if ((!isSum && op != CwSOperator::Subtract) || !target || !IsSame (value.type, *target))
        return false;
    if (value.Is (CwSType::Integer) && value.literal)
    {
        // Subtracting a constant becomes adding its negative: 5 turns into 0 - 5, which is -5
        // after the cast. The unsigned type matters for the smallest integer, whose signed
        // negation would overflow.
        const std::uint64_t number = value.literal->GetInteger ();
        code_.EmitK (CwSOp::AddAtIK, static_cast<std::int64_t> (isSum ? number : 0 - number));
        return true;
    }
    const bool isWhole = value.Is (CwSType::Integer);
    // A FLOAT constant has no form of its own here and takes the general path.
    if (value.literal || (!isWhole && !value.Is (CwSType::Float)))
        return false;
    code_.Emit (isSum     ? (isWhole ? CwSOp::AddAtI : CwSOp::AddAtF)
                : isWhole ? CwSOp::SubAtI
                          : CwSOp::SubAtF,
                value.place);
    return true;
}

// Everything that is no local variable. The right side comes first, then the indexes, then the way to the target. What
// may not fit the target is converted at the end: a wrong index is told first, and a new entry of a map stays.
void CwSLowerer::AssignElement (const CwSAssign& node)
{
    Value value = node.value ? Lower (*node.value) : code_.Literal (CwSValue::Integer (1));
    // The right side has been lowered by now, so its code stands in front of this error.
    if (IsConstant (node.target->elements[0].name))
    {
        Raise (14650, {"Der Wert einer Konstanten kann nicht geändert werden", "Cannot change a constant value"});
        return;
    }

    const Type target = TypeOfAccess (*node.target);
    const bool isNumber = target && CwSIsNumber (target->Type ());
    // Says whether converting early can hide a wrong index. It cannot if INTEGER goes to FLOAT,
    // which does not fail, or if the target has no index at all.
    const bool isSure = (value.Is (CwSType::Integer) && isNumber && target->Type () == CwSType::Float) ||
                        std::ranges::all_of (node.target->elements, [] (const CwSAccessElem& element)
                                             { return element.indices.empty (); });
    // Only reports to the check, if one is running; it emits no conversion.
    const auto checkFit = [&]
    {
        if (CwSCheck* const check = target && !IsSame (value.type, *target) ? Check () : nullptr)
            check->Conversion (Seen (value), *target, {});
    };
    if (node.op == CwSOperator::Assign && isNumber && isSure && !IsSame (value.type, *target))
        value = Converted (value, *target, {});
    else if (node.op == CwSOperator::Assign)
        checkFit ();
    // A constant needs a place before the set instructions can read it. A number of exactly the
    // target's type takes one slot, anything else two slots with its tag.
    if (value.literal && node.op == CwSOperator::Assign)
    {
        const bool isReady = isNumber && IsSame (value.type, *target);
        const CwSPlace place = code_.Reserve (isReady ? 1 : 2);
        if (isReady)
            Put (value, *target, place);
        else
            code_.PutTagged (value, place);
        // A tagged number is given an unknown type, because a known number type would mean a bare
        // number in one slot. The store then goes through SetAny.
        value = code_.Temporary (!isReady && value.IsNumber () ? Type () : value.type, place);
    }

    const Way way = Reach (*node.target, true);
    if (way.failed)
        return;
    Value operand;
    if (node.op != CwSOperator::Assign)
    {
        if (node.op == CwSOperator::Join && Appends (target, value.type))
        {
            CheckPieces ({&value, 1});
            code_.EmitP (CwSOp::AppendAt, code_.Operands ({&value, 1}));
            return FreeKeys (way);
        }
        if (AddInPlace (node.op, value, target))
            return FreeKeys (way);
        // The keys lie between the operand and the result, so it stays held as long as they are.
        operand = value;
        // From here operand alone owns the right side, so it is released once, by the Free at the
        // end.
        value.isOwned = false;
        Temporaries used (code_);
        const CwSPlace current = code_.Reserve (isNumber ? 1 : 2);
        // Reads through the way already reached, so the index expressions run once for both
        // reading and writing.
        code_.Emit (isNumber ? CwSOp::GetNumber : CwSOp::GetValue, current);
        value = Arithmetic (node.op, code_.Temporary (target, current), value, used, CwSNowhere);
        checkFit ();
    }
    if (isNumber && IsSame (value.type, *target) && !value.literal)
        code_.EmitEnd (CwSOp::SetNumber, value.place);
    else
    {
        value = code_.AsValue (value);
        const bool isSame = target && IsSame (value.type, *target);
        // SetAny also covers a target of unknown type. Where the types agree, ownership decides: a
        // temporary is handed over with SetTaken, a value that belongs to something else goes
        // through SetValue.
        code_.Emit (!isSame         ? CwSOp::SetAny
                    : value.isOwned ? CwSOp::SetTaken
                                    : CwSOp::SetValue,
                    value.place, value.isOwned);
    }
    FreeKeys (way);
    code_.Free (operand);
}

// Operators whose types are known, as values and as jumps; and the quick instructions in front of the general ones.
#include "script/engine/CwSCalculation.h"
#include "script/engine/CwSEmit.h"

#include <bit>

using Operator = CwSOperator;

namespace
{
bool fitsSmall (std::int64_t value) noexcept
{
    // A number whose upper half is lost comes back different: 2147483648 turns into -2147483648
    // and fails, while -2147483648 itself passes.
    return value == static_cast<std::int32_t> (value);
}

// x < y is y > x
Operator mirrored (Operator op) noexcept
{
    switch (op)
    {
    case Operator::Less: return Operator::Greater;
    case Operator::Greater: return Operator::Less;
    case Operator::LessEqual: return Operator::GreaterEqual;
    case Operator::GreaterEqual: return Operator::LessEqual;
    default: return op;
    }
}

// Keeps the meaning while the sides change places. Operators that `mirrored` doesn't list stay as
// they are, so this also suits Equal, NotEqual, Add and Multiply, but not Subtract or Divide. Both
// values have been worked out already; only their roles in the instruction change.
void mirror (CwSEmitter::Value& left, CwSEmitter::Value& right, Operator& op) noexcept
{
    std::swap (left, right);
    op = mirrored (op);
}

// Whatever isn't Equal or NotEqual counts as an order, so this may only be asked about relations.
bool isOrder (Operator op) noexcept
{
    return op != Operator::Equal && op != Operator::NotEqual;
}

// The instruction for an operator, from the one for Add. Those for FLOAT have several forms each.
CwSOp instructionFor (Operator op, CwSOp add, int forms = 1) noexcept
{
    // Relies on the instructions following the order of CwSOperator from Add on, with `forms`
    // entries for each operator: one that stands two behind Add gets form 6 of AddF, which has
    // three forms, and form 4 of AddFK, which has two.
    return CwSFormOf (add, forms * (static_cast<int> (op) - static_cast<int> (Operator::Add)));
}
}

// ---- Calculating

CwSEmitter::Value CwSEmitter::Calculate (CwSOperator op, CwSType type, Value left, Value right, Temporaries& used,
                                         CwSPlace wanted)
{
    // Has to come first: placing an operand may write an instruction, and then the product would
    // no longer be the newest one.
    if (const auto sum = AddToProduct (op, left, right, used, wanted))
        return {type, *sum};
    // The constant forms take their constant on the right, so 3 + x is written as x + 3. Subtract,
    // Divide and Mod can't be turned round like this. With two literals nothing is gained, since
    // one of them needs a place anyway.
    if (left.literal && !right.literal && (op == Operator::Add || op == Operator::Multiply))
        std::swap (left, right);
    return {type, type == CwSType::Integer ? CalculateWhole (op, left, right, used, wanted)
                                           : CalculateReal (op, left, right, used, wanted)};
}

CwSPlace CwSEmitter::CalculateWhole (CwSOperator op, const Value& left, const Value& right, Temporaries& used,
                                     CwSPlace wanted)
{
    const CwSPlace a = AsNumber (left);
    const std::int64_t k = right.literal ? right.literal->GetInteger () : 0;
    const bool needsTest = op == Operator::Divide || op == Operator::Mod;
    // 0 and -1 are the divisors with which a 64-bit division can fail: by zero, or by overflow
    // when the smallest number is divided by -1. They go to the instruction with two places, so
    // the constant forms never meet them.
    if (!right.literal || (needsTest && (k == 0 || k == -1)))
    {
        // The operands get their places before the result does, because the result may then take
        // the place of one of them.
        const CwSPlace b = AsNumber (right), place = ResultPlace (used, wanted);
        Emit (instructionFor (op, CwSOp::AddI), place, a, b);
        return place;
    }
    const CwSPlace place = ResultPlace (used, wanted);
    // For a power of two, k holds the mask and c the number of bits: 8 gives 7 and 3. Asking for k
    // > 1 leaves out 1, and also the smallest negative number, which has a single bit too when
    // read as unsigned.
    if (needsTest && k > 1 && std::has_single_bit (static_cast<std::uint64_t> (k)))
        EmitK (op == Operator::Divide ? CwSOp::ShareIK : CwSOp::RestIK, k - 1, place, a,
               static_cast<CwSPlace> (std::countr_zero (static_cast<std::uint64_t> (k))));
    else
        EmitK (instructionFor (op, CwSOp::AddIK), k, place, a);
    return place;
}

CwSPlace CwSEmitter::CalculateReal (CwSOperator op, const Value& left, const Value& right, Temporaries& used,
                                    CwSPlace wanted)
{
    // Only a division has a form with the constant in front, as in 1.0 / x. In 1.0 - x the
    // constant is put into a place like any other operand.
    const bool isInto = left.literal && !right.literal && op == Operator::Divide;
    const CwSPlace a = isInto ? 0 : AsFloat (left);
    // Mod has no constant form here, and a constant divisor of zero, -0.0 included, goes to the
    // general instruction.
    const bool hasConstant = right.literal && op != Operator::Mod && (op != Operator::Divide || right.Real () != 0);
    const CwSPlace b = hasConstant ? 0 : AsFloat (right), place = ResultPlace (used, wanted);
    if (isInto)
        Emit (CwSOp::IntoKF, place, b).f = left.Real ();
    else if (hasConstant)
        Emit (instructionFor (op, CwSOp::AddFK, 2), place, a).f = right.Real ();
    else
        Emit (instructionFor (op, CwSOp::AddF, 3), place, a, b);
    // Must follow the Emit directly, since it changes the newest instruction according to the one
    // before it.
    TakeReal ();
    return place;
}

// The newest instruction takes an operand from where the one before has left its result, unless some way leads past
// that.
void CwSEmitter::TakeReal ()
{
    const std::int32_t at = Here () - 1;
    // If a jump leads to the newest instruction, the one before may not have run, and its result
    // can't be counted on.
    if (at == 0 || landed_ == at || body_->breakOnError != CwSNowhere || body_->code[at].op == CwSOp::ModF)
        return;
    const CwSInstruction& before = body_->code[at - 1];
    // The range depends on the order of CwSOp: whatever is put between ToFloat and SubMulFR is
    // taken for an instruction that leaves a FLOAT in `a`.
    if (!(before.op >= CwSOp::ToFloat && before.op <= CwSOp::SubMulFR) && before.op != CwSOp::Calculate)
        return;
    const CwSPlace result = before.a;
    CwSInstruction& now = body_->code[at];
    const bool isProduct = now.op >= CwSOp::MulAddF, hasConstant = now.op >= CwSOp::AddFK && !isProduct;
    // Factors may change places, so a product needs only the left form for both. With factors in 5
    // and 7 and the last result in 7, they become 7 and 5.
    if (isProduct && now.c == result)
        std::swap (now.b, now.c);
    // The addend of a product lies in `small`. With a constant, c is no operand but 0, which could
    // be mistaken for the place of the result.
    const bool isRight = isProduct ? now.jump.small == result : !hasConstant && now.c == result;
    if (now.b == result)
        now.op = CwSFormOf (now.op, CwSTakesLeft);
    else if (isRight)
        now.op = CwSFormOf (now.op, CwSTakesRight);
}

// Where one side has just been multiplied, a single instruction does both. Gives the place of the result.
std::optional<CwSPlace> CwSEmitter::AddToProduct (CwSOperator op, const Value& left, const Value& right,
                                                  Temporaries& used, CwSPlace wanted)
{
    const CwSInstruction* const last = Newest ();
    const bool isLeft = !left.literal && last && left.place == last->a;
    const Value& other = isLeft ? right : left;
    // A product in a variable has to stay, since it may be read again later; only one in a
    // temporary can be absorbed. Add takes the product on either side, Subtract only on the right:
    // z - x * y fits, x * y - z doesn't.
    if (!last || last->a < firstTemporary_ || (!isLeft && (right.literal || right.place != last->a)) ||
        (op != Operator::Add && (op != Operator::Subtract || isLeft)))
        return std::nullopt;
    // A copy, because the instruction is withdrawn below while its operands are still needed.
    const CwSInstruction product = *last;
    CwSOp both;
    if (product.op >= CwSOp::MulF && product.op <= CwSOp::MulFR && other.Is (CwSType::Float) && !other.literal)
        both = op == Operator::Add ? CwSOp::MulAddF : CwSOp::SubMulF;
    else if (op == Operator::Subtract || !other.Is (CwSType::Integer))
        return std::nullopt;
    else if (product.op == CwSOp::MulI && !other.literal)
        both = CwSOp::MulAddI;
    else if (product.op == CwSOp::MulIK && fitsSmall (product.k) &&
             (!other.literal || fitsSmall (other.literal->GetInteger ())))
        both = other.literal ? CwSOp::MulAddKK : CwSOp::MulAddIK;
    else
        return std::nullopt;

    // Without the product its operands are intact, even one whose place the result was to take.
    // The new instruction reads them itself.
    Withdraw ();
    const CwSPlace place = ResultPlace (used, wanted);
    // For i * 3 + 4 the fields of `jump` are 4 and 3; for i * 3 + n, c is the place of n and
    // `small` is 3; for i * j + n, c is the place of j and `small` that of n. Both constants must
    // therefore fit into 32 bits.
    Emit (both, place, product.b, both == CwSOp::MulAddIK ? other.place : product.c).jump = {
        other.literal ? static_cast<std::int32_t> (other.literal->GetInteger ()) : 0,
        product.op == CwSOp::MulIK ? static_cast<std::int32_t> (product.k) : other.place};
    // The product may have taken a factor straight from the instruction before it. The combined
    // one starts in its plain form, so this is worked out afresh.
    if (both >= CwSOp::MulAddF)
        TakeReal ();
    return place;
}

// ---- Comparing

CwSEmitter::Value CwSEmitter::Compare (CwSOperator op, Value left, Value right, bool isFloat, Temporaries& used,
                                       CwSPlace wanted)
{
    // Only "less" and "equal" have instructions, so the rest is traced back to them: a > b becomes
    // b < a, and a <= b becomes b >= a, which is "not b < a". For equality, a literal moves to the
    // right, where EqualIK expects it.
    if (op == Operator::Greater || op == Operator::LessEqual || (left.literal && !isOrder (op)))
        mirror (left, right, op);
    const bool isConstant = right.literal && !isFloat && !isOrder (op),
               isOpposite = op != Operator::Less && op != Operator::Equal;
    const auto numberOf = [&] (const Value& value) { return isFloat ? AsFloat (value) : AsNumber (value); };
    const CwSPlace a = numberOf (left), b = isConstant ? 0 : numberOf (right), place = ResultPlace (used, wanted);
    if (isConstant)
        EmitK (CwSOp::EqualIK, right.literal->GetInteger (), place, a);
    else
        Emit (isOrder (op) ? (isFloat ? CwSOp::LessF : CwSOp::LessI)
              : isFloat    ? CwSOp::EqualF
                           : CwSOp::EqualI,
              place, a, b);
    if (isOpposite)
        Emit (CwSOp::Not, place, place);
    return {CwSType::Bool, place};
}

CwSEmitter::Value CwSEmitter::CompareTexts (CwSOperator op, Value left, Value right, Temporaries& used)
{
    if (isOrder (op) ? op == Operator::Greater || op == Operator::LessEqual : left.literal != nullptr)
        mirror (left, right, op);
    left = AsValue (left);
    // 1 releases the left text, 2 the right one, and 4 turns the answer round. A temporary text
    // compared by NotEqual with a literal gives 5. Read only after AsValue, which may have changed
    // who owns the value.
    const int flags = left.isOwned + 4 * (op == Operator::NotEqual || op == Operator::GreaterEqual);
    if (right.literal && !isOrder (op))
        EmitP (CwSOp::SameTextK, right.literal, used.First (), left.place, static_cast<CwSPlace> (flags));
    else
    {
        right = AsValue (right);
        Emit (isOrder (op) ? CwSOp::LessText : CwSOp::SameText, used.First (), left.place, right.place).jump.small =
            flags + 2 * right.isOwned;
    }
    return used.Leave (CwSType::Bool, used.First ());
}

// The comparison that has just been made does the work of the jump that comes now.
void CwSEmitter::JumpAtOnce (CwSPlace tested, bool when)
{
    const auto isOneOf = [] (const CwSInstruction& one, CwSOp first, CwSOp last)
    { return one.op >= first && one.op <= last; };
    CwSInstruction* const last = Newest ();
    // For a jump on false, the bit that turns the answer round is flipped, so that the comparison
    // itself always jumps when its answer is true.
    if (last && last->a == tested && isOneOf (*last, CwSOp::SameText, CwSOp::LessText))
    {
        if (last->op == CwSOp::SameTextK)
            last->c ^= when ? 0 : 4;
        else
            last->jump.small ^= when ? 0 : 4;
        last->op = CwSFormOf (last->op, CwSJumping);
    }
    // The quick comparison counts only if it goes on exactly here. This also protects the index:
    // as long as there is none, quickEnd_ is -1 and never equals Here.
    if (quickEnd_ != Here () || body_->code[quick_].a != tested ||
        !isOneOf (body_->code[quick_], CwSOp::CompareAnyIK, CwSOp::CompareAnyValue))
        return;
    CwSInstruction& quick = body_->code[quick_];
    // Flipping all three orders gives the opposite relation: CwSBefore alone becomes CwSSame |
    // CwSBehind. CwSOwned isn't touched. CompareAnyValue needs c for its right operand and so has
    // these bits in `small`.
    const unsigned other = when ? 0 : CwSBefore | CwSSame | CwSBehind;
    if (quick.op == CwSOp::CompareAnyValue)
        quick.jump.small ^= other;
    else
        quick.c ^= other;
    quick.op = CwSFormOf (quick.op, CwSJumping);
}

void CwSEmitter::JumpOnNumbers (CwSOperator op, Value left, Value right, bool isFloat, Label& target)
{
    if (left.literal && !right.literal)
        mirror (left, right, op);
    if (isFloat)
        return JumpOnFloats (left, right, op, target);
    if (right.literal && fitsSmall (right.literal->GetInteger ()))
    {
        const auto number = static_cast<std::int32_t> (right.literal->GetInteger ());
        // Tried before AsNumber, which could write something behind the remainder that is to be
        // absorbed.
        if (!isOrder (op) && JumpOnRest (left, op == Operator::Equal, number, target))
            return;
        // Indexed by the operator, counted from LessEqual, so the table has to follow the order of
        // CwSOperator.
        const CwSOp jumps[] = {CwSOp::JumpLessEqualK, CwSOp::JumpGreaterEqualK, CwSOp::JumpNotEqualK,
                               CwSOp::JumpLessK,      CwSOp::JumpGreaterK,      CwSOp::JumpEqualK};
        return EmitJump (jumps[static_cast<int> (op) - static_cast<int> (Operator::LessEqual)], target,
                         AsNumber (left), 0, number);
    }
    // Between two places there are only jumps for less, less or equal, equal and not equal. A
    // literal too large for `small` comes here as well and gets a place.
    if (op == Operator::Greater || op == Operator::GreaterEqual)
        mirror (left, right, op);
    const CwSPlace a = AsNumber (left), b = AsNumber (right);
    EmitJump (op == Operator::Less        ? CwSOp::JumpLess
              : op == Operator::LessEqual ? CwSOp::JumpLessEqual
              : op == Operator::Equal     ? CwSOp::JumpEqual
                                          : CwSOp::JumpNotEqual,
              target, a, b);
}

// Whether a constant divides a number, and whether some bits are set: the jump looks itself.
bool CwSEmitter::JumpOnRest (const Value& value, bool isEqual, std::int32_t number, Label& target)
{
    constexpr std::int64_t end = CwSNowhere;
    const CwSInstruction* const last = Newest ();
    // As with products, a remainder in a variable must still be written, so only a temporary one
    // is withdrawn.
    if (!last || last->a != value.place || value.place < firstTemporary_)
        return false;
    const CwSInstruction rest = *last;
    // For i % 8 == 0, RestIK has the mask 7, and the jump tests those bits of i. That holds for
    // negative numbers too, but only when comparing with 0, where the sign of the remainder
    // doesn't matter.
    if (number == 0 && (rest.op == CwSOp::AndIK || rest.op == CwSOp::RestIK) && fitsSmall (rest.k))
    {
        Withdraw ();
        EmitJump (isEqual ? CwSOp::JumpNoBits : CwSOp::JumpBits, target, rest.b, 0,
                  static_cast<std::int32_t> (rest.k));
    }
    else if (rest.op == CwSOp::ModIK && rest.k > 0 && rest.k < end)
    {
        // For i % 10 == 3 the jump gets the place of i, then 10 in the field for a place, and 3 in
        // `small`. Hence the divisor must be positive and below CwSNowhere.
        Withdraw ();
        EmitJump (isEqual ? CwSOp::JumpModEqualK : CwSOp::JumpModNotEqualK, target, rest.b,
                  static_cast<CwSPlace> (rest.k), number);
    }
    else
        return false;
    return true;
}

// "Not a number" counts as equal, which is why "not less" is "greater or equal" here as well.
void CwSEmitter::JumpOnFloats (Value left, Value right, CwSOperator op, Label& target)
{
    // Only orders may come here, as Equal and NotEqual have no case of their own. The constant is
    // cut into 16, 16 and 32 bits: 0.1, which is 3FB999999999999A, gives 3FB9 in c, 9999 in b and
    // 9999999A in `small`.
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
        mirror (left, right, op);
    const CwSPlace a = AsFloat (left), b = AsFloat (right);
    EmitJump (op == Operator::Less ? CwSOp::JumpLessF : CwSOp::JumpLessEqualF, target, a, b);
}

// ---- What an ANY holds

// `result` is the type that a success must have; the general operators leave a value with its tag.
CwSEmitter::Value CwSEmitter::Operate (CwSOp op, CwSOperator code, Value left, Value right, Temporaries& used,
                                       const Type& result)
{
    // Stands in front of everything the general way needs, including what AsValue writes to box an
    // operand, so that all of it can be left out. Both ways put their result into used.First ().
    const std::int32_t quick = EmitQuick (op, code, left, right, used.First ());
    left = AsValue (left);
    right = AsValue (right);
    Emit (op, used.First (), left.place, right.place).jump = {left.isOwned + 2 * right.isOwned,
                                                              static_cast<std::int32_t> (code)};
    used.GiveBack ();
    // Ends behind the general operation but before FromTagged, so that an Unbox written there runs
    // for both ways.
    if (quick >= 0)
        EndQuick (quick);
    if (op == CwSOp::Compare)
        return {CwSType::Bool, ReserveNumber ()};
    return FromTagged (result, ReserveValue ());
}

// What an ANY holds is mostly a number, and then the general operation with it can be left out. Gives the place of the
// instruction that does so, or -1.
std::int32_t CwSEmitter::EmitQuick (CwSOp op, CwSOperator code, Value left, Value right, CwSPlace place)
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
    // The quick forms want the open value on the left: 5 < x becomes x > 5, but 5 - x stays and
    // gets no quick form. The operands are copies, so the general operation still sees them in
    // their own order.
    if (kindOf (left) < Open && (isRelation || code == Operator::Add || code == Operator::Multiply))
        mirror (left, right, code);
    const Kind kind = kindOf (right);
    // Calculating covers Whole to WholeK, comparing WholeK to Open. WholeK belongs to both, which
    // is why it stands in the middle of the enum.
    const bool isThere = isRelation ? kind >= WholeK && kind <= Open : CwSIsArithmetic (code) && kind <= WholeK;
    if (!isThere || kindOf (left) != Open)
        return -1;

    const CwSOp form =
        isRelation ? CwSFormOf (CwSOp::CompareAnyIK, kind - WholeK) : CwSFormOf (CwSOp::OperateAnyI, kind);
    CwSInstruction& instruction = Emit (form, place, left.place, right.place);
    const unsigned what =
        isRelation ? CwSOrdersOf (code) | (left.isOwned || right.isOwned) * CwSOwned : static_cast<unsigned> (code);
    // A constant lies in k or p and leaves c free for the flags; otherwise c is the place of the
    // right operand.
    if (right.literal)
        instruction.c = static_cast<CwSPlace> (what);
    else
        instruction.jump.small = static_cast<std::int32_t> (what);
    if (kind == TextK)
        instruction.p = right.literal;
    else if (right.literal)
        instruction.k = right.literal->GetInteger (); // or the bits of a FLOAT
    return Here () - 1;
}

// The quick instruction that has just calculated the value, or -1. Then the value has its type with it.
std::int32_t CwSEmitter::QuickResult (Value& value)
{
    const std::int32_t size = Here ();
    // Comparisons are excluded by their position in CwSOp, as their result is a BOOL and not a
    // tagged value.
    if (quick_ < 0 || quickEnd_ < size - 1 || body_->code[quick_].op >= CwSOp::CompareAnyIK ||
        body_->code[quick_].a != value.place)
        return -1;
    // Both ways meet at this Unbox, and no later jump leads behind it. Once it is withdrawn, the
    // value lies at the same place with its tag, and is held again as a temporary of unknown type.
    if (quickEnd_ == size - 1 && landed_ == quickEnd_ && body_->code.back ().op == CwSOp::Unbox)
    {
        Withdraw ();
        value = Temporary (std::nullopt, value.place);
        return quick_;
    }
    return quickEnd_ == size && value.isOwned ? quick_ : -1;
}

// It assigns its result to the variable as well, and leaves that out too.
void CwSEmitter::QuickInto (std::int32_t at, CwSPlace variable)
{
    // To be called once the assignment for the general way has been written: the quick instruction
    // then writes to the variable itself, and its end moves from before that assignment to behind
    // it.
    CwSInstruction& instruction = body_->code[at];
    instruction.op = CwSFormOf (instruction.op, CwSInto);
    instruction.a = variable;
    EndQuick (at);
}

// Where the quick instruction goes on: it knows how many it has left out.
void CwSEmitter::EndQuick (std::int32_t at)
{
    // Landing here also keeps the next instruction from merging with the newest one, which the
    // quick way never runs.
    quick_ = at;
    Land ();
    quickEnd_ = landed_;
}

#include "script/engine/CwSEmit.h"

#include <algorithm>

CwSEmitter::CwSEmitter (const CwSScriptFunction& function, std::uint32_t values, std::uint32_t numbers)
    : CwSEmitter (CwSPlace (0))
{
    const std::uint32_t end = function.parametersEnd + 2 * values + numbers;
    isTooLarge_ = end > 50000;
    nextValue_ = function.parametersEnd;
    nextNumber_ = nextValue_ + 2 * values;
    body_->valuesFrom = function.valuesFrom;
    body_->valuesTo = nextNumber_;
    top_ = firstTemporary_ = end;
    body_->cells = end + 2;
}

// Now it is known how many lasting values there are: a function without any neither prepares nor releases them.
void CwSEmitter::FitValues ()
{
    CwSInstruction& enter = body_->code[0];
    body_->valuesTo = nextValue_;
    enter.b = nextValue_ - enter.a;
    body_->start = enter.b == 0;
    const bool hasValues = body_->valuesFrom != body_->valuesTo;
    CwSInstruction* last = nullptr;
    for (CwSInstruction& instruction : body_->code)
    {
        if (instruction.op == CwSOp::ReturnNothing || instruction.op == CwSOp::ReturnNumber ||
            instruction.op == CwSOp::ReturnValue)
        {
            instruction.b = body_->valuesFrom;
            instruction.c = body_->valuesTo;
        }
        if (instruction.op == CwSOp::ReturnNumber && !hasValues)
        {
            instruction.op = CwSOp::ReturnCell;
            if (last->op == CwSOp::LoadK && last->a == instruction.a)
                last->op = CwSOp::ReturnK;
        }
        last = &instruction;
    }
}

// ---- Instructions

CwSInstruction& CwSEmitter::Emit (CwSOp op, CwSPlace a, CwSPlace b, CwSPlace c)
{
    body_->nodes.push_back (node_);
    body_->held.push_back (held_);
    return body_->code.emplace_back (CwSInstruction {op, a, b, c, {}});
}

void CwSEmitter::EmitJump (CwSOp op, Label& target, CwSPlace a, CwSPlace b, std::int32_t small, CwSPlace c)
{
    if (op == CwSOp::JumpTrue || op == CwSOp::JumpFalse)
        JumpAtOnce (a, op == CwSOp::JumpTrue);
    const std::int32_t at = Here ();
    Emit (op, a, b, c).jump = {target.target - at, small};
    if (target.target < 0)
        target.jumps.push_back (at);
}

// Where a value is compared with several texts, one instruction looks for all that follow each other.
void CwSEmitter::JumpOnText (CwSPlace value, const CwSText& text, Label& target, bool isFirst)
{
    if (isFirst || body_->code.back ().op != CwSOp::SelectText)
        EmitP (CwSOp::SelectText, &Keep (CwSTextChoices ()), value);
    CwSTextChoices& choices = std::get<std::list<CwSTextChoices>> (body_->kept).back ();
    target.choices.push_back ({&choices, choices.size (), Here () - 1});
    choices.push_back ({&text, text.Hash (), 0});
}

// Back to where a loop over a container begins. What looks for the next element there is done here as well, and leads
// to the body at once.
void CwSEmitter::EmitAgain (Label& start, Label& body)
{
    const CwSInstruction first = body_->code[start.target];
    if (first.op == CwSOp::EachNext)
        EmitJump (CwSOp::EachAgain, body, first.a, first.b, first.jump.small, first.c);
    else
        EmitJump (CwSOp::Jump, start);
}

void CwSEmitter::Bind (Label& label)
{
    label.target = Here ();
    for (const std::int32_t at : label.jumps)
        body_->code[at].jump.distance = label.target - at;
    for (const auto& [choices, number, at] : label.choices)
        (*choices)[number].distance = label.target - at;
    Land ();
}

// The last instruction, for one that can do its work as well; null where a jump leads to behind it.
CwSInstruction* CwSEmitter::Newest () noexcept
{
    return body_->code.empty () || landed_ == Here () ? nullptr : &body_->code.back ();
}

CwSInstruction* CwSEmitter::Newest (CwSOp op, CwSPlace a) noexcept
{
    CwSInstruction* const last = Newest ();
    return last && last->op == op && last->a == a ? last : nullptr;
}

// Takes the newest instruction back, for one that does its work as well.
void CwSEmitter::Withdraw ()
{
    body_->code.pop_back ();
    body_->nodes.pop_back ();
    body_->held.pop_back ();
}

// ---- The code for the end of a counting loop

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
bool CwSEmitter::IsRepeatable (std::int32_t from, std::int32_t to, CwSPlace counter) const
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
bool CwSEmitter::IsFixed (std::int32_t from, std::int32_t to) const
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
    return std::all_of (body_->code.begin () + from, body_->code.begin () + to,
                        [&] (const CwSInstruction& one)
                        {
                            const int read = readPlaces (one.op);
                            return read >= 0 && !(read > 0 && isChanged (one.b)) && !(read > 1 && isChanged (one.c));
                        });
}

void CwSEmitter::Repeat (std::int32_t from, std::int32_t to)
{
    for (std::int32_t i = from; i < to; ++i)
    {
        const At at (*this, *body_->nodes[i]);
        const CwSInstruction instruction = body_->code[i];
        Emit (instruction.op) = instruction;
    }
}

// ---- Places

CwSPlace CwSEmitter::Reserve (CwSPlace cells)
{
    if (top_ + cells > 65000)
    {
        isTooLarge_ = true;
        return top_;
    }
    const CwSPlace place = top_;
    top_ += cells;
    body_->cells = std::max<std::uint32_t> (body_->cells, top_ + 2u);
    return place;
}

// The place that is wanted for a number may be the next temporary. Keys, which are freed behind the instruction that
// writes there, must lie elsewhere, and so must the time at which a measured call has begun.
void CwSEmitter::KeepApart (CwSPlace wanted)
{
    if (wanted == top_)
        ReserveNumber ();
}

// For the number that an operator gives: its operands are read before it is written.
CwSPlace CwSEmitter::ResultPlace (Temporaries& used, CwSPlace wanted)
{
    used.GiveBack ();
    return wanted != CwSNowhere ? wanted : ReserveNumber ();
}

void CwSEmitter::Hold (CwSPlace place)
{
    body_->holders.push_back ({place, held_});
    held_ = static_cast<std::int32_t> (body_->holders.size () - 1);
}

void CwSEmitter::Unhold (CwSPlace place)
{
    std::vector<CwSPlace> newer;
    while (held_ >= 0)
    {
        const CwSBody::Held holder = body_->holders[held_];
        held_ = holder.older;
        if (holder.place == place)
            break;
        newer.push_back (holder.place);
    }
    for (; !newer.empty (); newer.pop_back ())
        Hold (newer.back ());
}

CwSEmitter::Value CwSEmitter::Temporaries::Leave (const Type& type, CwSPlace place)
{
    const bool isFirst = place == first_;
    const CwSPlace top = code_.top_;
    GiveBack ();
    if (isFirst)
        code_.Reserve (type && CwSIsNumber (type->Type ()) ? 1 : 2);
    else if (place > first_)
        code_.top_ = top;
    return code_.Temporary (type, place);
}

// ---- Values

CwSEmitter::Value CwSEmitter::Literal (CwSValue value)
{
    const CwSTypeDesc type = CwSTypeDesc::InitFromValue (value);
    return {type, CwSNowhere, false, &Keep (std::move (value))};
}

CwSEmitter::Value CwSEmitter::Nothing ()
{
    Value nothing = Literal ({});
    nothing.type.reset ();
    return nothing;
}

CwSEmitter::Value CwSEmitter::Temporary (const Type& type, CwSPlace place)
{
    const bool isNumber = type && CwSIsNumber (type->Type ());
    if (!isNumber)
        Hold (place);
    return {type, place, !isNumber, nullptr};
}

// A general operation has left its result with a tag, in the newest temporary. Code for numbers wants it without.
CwSEmitter::Value CwSEmitter::FromTagged (const Type& type, CwSPlace place)
{
    if (!type || !CwSIsNumber (type->Type ()))
        return Temporary (type, place);
    Emit (CwSOp::Unbox, place, place);
    top_ = place + 1;
    return {type, place};
}

CwSPlace CwSEmitter::AsNumber (const Value& value)
{
    if (!value.literal)
        return value.place;
    const CwSPlace place = ReserveNumber ();
    EmitK (CwSOp::LoadK, value.literal->GetInteger (), place);
    return place;
}

CwSPlace CwSEmitter::AsFloat (const Value& value)
{
    const CwSPlace place = value.Is (CwSType::Float) && !value.literal ? value.place : ReserveNumber ();
    if (value.literal)
        Emit (CwSOp::LoadK, place).f = value.Real ();
    else if (value.Is (CwSType::Integer))
        Emit (CwSOp::ToFloat, place, value.place);
    return place;
}

CwSEmitter::Value CwSEmitter::AsValue (const Value& value)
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

void CwSEmitter::PutTagged (const Value& value, CwSPlace place)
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
    else if (CwSInstruction* const last = value.isOwned ? Newest (CwSOp::GetValue, value.place) : nullptr)
        last->a = place;
    else if (value.place != place)
        Emit (value.isOwned ? CwSOp::Take : CwSOp::Copy, place, value.place);
    Drop (value);
}

// What cannot be another type fails when the code runs, with the explanation above the error.
void CwSEmitter::Convert (const Value& value, CwSTypeDesc type, CwSPlace place, std::string_view explanation)
{
    const bool isNumber = CwSIsNumber (type.Type ());
    const CwSConversion& conversion = Keep (CwSConversion {type, std::string (explanation)});
    // What an ANY holds goes to its place at once.
    if (CwSInstruction* const last =
            value.Is (CwSType::Any) && value.isOwned ? Newest (CwSOp::GetValue, value.place) : nullptr)
    {
        *last = {CwSOp::GetHeld, place, isNumber, 0, {}};
        last->p = &conversion;
        body_->nodes.back () = node_;
        return Drop (value);
    }
    const CwSPlace target = !isNumber ? place : value.isOwned ? value.place : ReserveValue ();
    PutTagged (value, target);
    Hold (target);
    EmitP (CwSOp::Convert, &conversion, target);
    Unhold (target);
    if (isNumber)
        Emit (CwSOp::Unbox, place, target);
}

void CwSEmitter::Assign (const Value& value, CwSPlace variable)
{
    if (value.literal)
        EmitP (CwSOp::AssignK, value.literal, variable);
    else if (value.isOwned)
        AssignTaken (variable, value.place);
    else
        Emit (CwSOp::Assign, variable, value.place);
    Drop (value);
}

// From a temporary, which then holds nothing.
void CwSEmitter::AssignTaken (CwSPlace variable, CwSPlace place)
{
    if (CwSInstruction* const got = Newest (CwSOp::GetValue, place))
        *got = {CwSOp::AssignAt, variable, 0, 0, {}};
    else if (CwSInstruction* const converted = Newest (CwSOp::GetHeld, place))
    {
        converted->op = CwSOp::AssignHeld;
        converted->a = variable;
    }
    else
        Emit (CwSOp::AssignTaken, variable, place);
}

CwSOperand CwSEmitter::Operand (const Value& value)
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

const CwSOperands* CwSEmitter::Operands (std::span<const Value> values)
{
    CwSOperands operands (values.size ());
    std::ranges::transform (values, operands.begin (), Operand);
    return &Keep (std::move (operands));
}

// ---- The way to a stored value

// Behind "IF (m.HasKey (k))", the way to m[k] has been gone already. The start of a new one is taken back then.
bool CwSEmitter::IsReached (CwSOp op, CwSPlace key)
{
    const std::vector<CwSInstruction>& code = body_->code;
    const std::size_t size = code.size ();
    if (op < CwSOp::AtMapText || op > CwSOp::AtMapFloat || size < 3 || std::cmp_greater_equal (landed_, size - 1))
        return false;
    const CwSInstruction &map = code[size - 1], &jump = code[size - 2], &before = code[size - 3];
    const auto isJump = [&] (CwSOp first)
    {
        const int kind = CwSDistance (CwSOp::AtMapText, op) / CwSStepForms;
        return jump.op == CwSFormOf (first, kind) && jump.a == key && !jump.c;
    };
    const bool isSame = map.op == CwSOp::AtPlace ? isJump (CwSOp::JumpTextIn) && jump.b == map.a
                                                 : map.op == CwSOp::AtGlobal && isJump (CwSOp::JumpText) &&
                                                       before.op == map.op && before.p == map.p;
    if (isSame)
        Withdraw ();
    return isSame;
}

// One of the commonest steps: `op` is the first of its forms. Where the way begins at a local variable, it begins there
// itself.
void CwSEmitter::EmitStep (CwSOp op, CwSStep& step, CwSPlace key, CwSPlace column)
{
    if (IsReached (op, key))
        return;
    CwSInstruction* const last = Newest ();
    if (!last || last->op != CwSOp::AtPlace)
    {
        EmitP (op, &step, 0, key, column);
        return;
    }
    step.variable = last->a;
    *last = {CwSFormOf (op, CwSFromVariable), 0, key, op == CwSOp::AtGrid ? column : step.variable, {}};
    last->p = &step;
}

// GetNumber or SetNumber, which the last step does itself if it can.
void CwSEmitter::EmitEnd (CwSOp op, CwSPlace number)
{
    CwSInstruction* const last = Newest ();
    const bool isGet = op == CwSOp::GetNumber;
    const int form = last ? CwSDistance (CwSOp::AtList, last->op) : -1;
    if (last && last->op == CwSOp::AtGlobal)
        last->op = isGet ? CwSOp::GetGlobal : CwSOp::SetGlobal;
    else if (form >= 0 && last->op <= CwSOp::SetMapConstIn && form % CwSStepForms < CwSGetting)
        last->op = CwSFormOf (last->op, isGet ? CwSGetting : CwSSetting);
    else
    {
        Emit (op, number);
        return;
    }
    last->a = number;
}

// Of the elements in what has been reached.
void CwSEmitter::EmitCount (CwSPlace number)
{
    if (CwSInstruction* const last = Newest (); last && last->op == CwSOp::AtPlace)
        *last = {CwSOp::CountIn, number, last->a, 0, {}};
    else
        Emit (CwSOp::Count, number);
}

// Jumps when the map that has been reached has the key, or when it lacks it.
void CwSEmitter::JumpToKey (KeyKind kind, CwSPlace key, bool when, Label& target)
{
    const CwSInstruction* const last = Newest ();
    if (!last || last->op != CwSOp::AtPlace)
        return EmitJump (CwSFormOf (CwSOp::JumpText, int (kind)), target, key, 0, 0, when);
    const CwSPlace map = last->a;
    Withdraw ();
    EmitJump (CwSFormOf (CwSOp::JumpTextIn, int (kind)), target, key, map, 0, when);
}

// On a BOOL that nobody else asks for. Behind HasKey the jump looks for the key itself, and what comes next can go on
// from the entry that it has found.
void CwSEmitter::JumpOnAnswer (CwSPlace answer, bool when, Label& target)
{
    const CwSInstruction* const last = Newest ();
    if (!last || last->op < CwSOp::HasText || last->op > CwSOp::HasFloat || last->c || last->a != answer)
        return EmitJump (when ? CwSOp::JumpTrue : CwSOp::JumpFalse, target, answer);
    const CwSInstruction question = *last;
    Withdraw ();
    JumpToKey (static_cast<KeyKind> (CwSDistance (CwSOp::HasText, question.op)), question.b, when, target);
}

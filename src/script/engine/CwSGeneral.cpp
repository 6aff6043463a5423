// Operations on values whose types are known only now, or that are too rare for an instruction of their own.
#include "base/CuNumber.h"
#include "base/CuStr.h"
#include "files/CuPath.h"
#include "script/catalogue/CwSConstDef.h"
#include "script/engine/CwSCalculation.h"
#include "script/engine/CwSMachine.h"
#include "script/parser/CwSPrint.h"
#include "script/value/CwSList.h"
#include "script/value/CwSValueText.h"

#include <charconv>
#include <cmath>
#include <cstring>
#include <limits>
#include <stdexcept>

namespace
{
constexpr CuText notBoolean {"Ein boolescher Operator kann nicht auf einen Wert vom Typ [*] angewendet werden",
                             "A boolean operator cannot be used on a value of type [*]"};

std::string nameOf (const CwSValue& value)
{
    return CwSTypeDesc::InitFromValue (value).GetName ();
}

bool convertQuietly (CwSValue& value, CwSTypeDesc type)
{
    // Tries the conversion on a copy, so a value that cannot be converted stays as it was, and its
    // message is suppressed. The callers go on with another type or report an error of their own.
    const CuMsgSuppress quiet;
    CwSValue converted = value;
    if (!CwSValue::ConvertToType (0, converted, type))
        return false;
    value = std::move (converted);
    return true;
}

bool isRelation (CwSOperator op) noexcept
{
    // Counts on the order of the enumeration: the relations must stand together, from LessEqual to
    // Equal.
    return op >= CwSOperator::LessEqual && op <= CwSOperator::Equal;
}

CwSValue& valueAt (CwSCell* frame, CwSPlace place) noexcept
{
    // A cell is bare memory that may hold a number or a whole CwSValue. Values in cells are
    // therefore made with placement new and destroyed by hand, and this may be used only where a
    // value has been made.
    return reinterpret_cast<CwSValue&> (frame[place]);
}

// The operands that an instruction had to release.
void releaseOwned (const CwSOperands& operands, CwSCell* frame) noexcept
{
    // Other kinds are left alone: numbers have nothing to release here, and a plain Value or a
    // Literal does not belong to the instruction. Afterwards the cells hold no value and can be
    // filled again.
    for (const CwSOperand& operand : operands)
        if (operand.kind == CwSOperand::Kind::Owned)
            valueAt (frame, operand.place).~CwSValue ();
}

CwSValue valueOf (const CwSOperand& operand, CwSCell* frame)
{
    switch (operand.kind)
    {
    case CwSOperand::Kind::None: return {};
    case CwSOperand::Kind::Integer: return CwSValue::Integer (frame[operand.place].i);
    case CwSOperand::Kind::Float: return CwSValue::Float (frame[operand.place].f);
    case CwSOperand::Kind::Bool: return CwSValue::Bool (frame[operand.place].i);
    case CwSOperand::Kind::Literal: return *operand.literal;
    // A copy for Value and Owned alike, so an owned operand still has to be released by the
    // caller.
    default: return valueAt (frame, operand.place);
    }
}
}

bool CwSMachine::Convert (CwSValue& value, const CwSConversion& conversion, unsigned flags)
{
    if (CwSValue::ConvertToType (flags, value, conversion.type))
        return true;
    // Puts the message that the failed conversion left behind CwSNotAssigned and reports both as
    // one error at the current place.
    ReportNested (Here (), CwSNotAssigned);
    if (!conversion.explanation.empty ())
        CuFail (0, "[*]", conversion.explanation);
    return false;
}

// ---- Operators

// Two types that differ meet where one of them can go.
bool CwSMachine::MatchOperands (CwSOperator op, CwSValue& left, CwSValue& right)
{
    const CwSTypeDesc a = CwSTypeDesc::InitFromValue (left), b = CwSTypeDesc::InitFromValue (right);
    // Equal type codes are enough for simple types. Containers must agree in their full type, as
    // two lists can have different items; trees are exempt from that.
    if (a.Type () == b.Type () &&
        (!IsContainerTypeCode (a.Type ()) || a.IsIdentical (b) || a.Type () == CwSType::Tree))
        return true;
    // The order decides when a pair could meet in more than one type. INTEGER 1 and FLOAT 2.5 meet
    // as FLOAT in the first round, while STRING is tried last.
    for (const CwSType type : {CwSType::Float, CwSType::DateTime, CwSType::String})
        if ((a.Type () == type && convertQuietly (right, type)) || (b.Type () == type && convertQuietly (left, type)))
            return true;
    if ((a.Type () == CwSType::Any && convertQuietly (left, b)) ||
        (b.Type () == CwSType::Any && convertQuietly (right, a)))
        return true;

    // An ANY that holds a FLOAT does not go to an INTEGER, but they meet all the same.
    left.UnwrapAll ();
    // Both operands lose their ANY here, even if no match follows, so callers should pass copies.
    // With an ANY that holds 2.5 and the INTEGER 2, the attempts above fail, and now the 2 becomes
    // a FLOAT.
    right.UnwrapAll ();
    if ((left.Is (CwSType::Float) && convertQuietly (right, CwSType::Float)) ||
        (right.Is (CwSType::Float) && convertQuietly (left, CwSType::Float)))
        return true;
    Fail (14639,
          {"Die beiden Operanden sind inkompatibel (die Typen [*] und [*] können nicht miteinander verknüpft werden)",
           "The two operands are incompatibel (types [*] and [*] cannot be combined with each other)"},
          nameOf (left), nameOf (right));
    return CuFail (0, {"Ungültige Operanden für den Operator [*]:", "Invalid operands for operator [*]:"},
                   CwSTextOf (op));
}

bool CwSMachine::ApplyOperator (CwSOperator op, CwSValue& left, CwSValue right)
{
    if (op == CwSOperator::None) // NOT
    {
        if (!left.Is (CwSType::Bool))
            return Fail (14642, notBoolean, nameOf (left));
        left.SetBool (!left.GetBool ());
        return true;
    }
    // From here on both operands have met in one type, so the cases below mostly look at left
    // alone. left is also where the result goes, while right is a copy of our own that may be
    // converted freely.
    if (!MatchOperands (op, left, right))
        return false;
    if (isRelation (op))
    {
        // A check knows only types: what an ANY in them will hold can be compared or not.
        const bool isUnknown = check && left.GetEffectiveType () == right.GetEffectiveType () &&
                               (IsContainerTypeCode (left.GetEffectiveType ()) || left.Is (CwSType::DynStruct)) &&
                               left.HasType (CwSTypeDesc::InitFromValue (right));
        // Assuming 0 lets the check go on with a BOOL as the result. The values themselves are
        // compared when the script runs.
        const std::optional<int> order = isUnknown ? 0 : left.Compare (right);
        if (!order)
            return ReportNested (Here ());
        // Both sides are sets of bits: the orders that the operator accepts and the one that was
        // found. For LessEqual and an order of -1 they share the bit for "less", so the result is
        // true.
        left.SetBool (CwSOrdersOf (op) & CwSOrderOf (*order, 0));
        return true;
    }

    switch (op)
    {
    case CwSOperator::Or:
    case CwSOperator::And:
        if (!left.Is (CwSType::Bool))
            return Fail (14640, notBoolean, nameOf (left));
        // Both operands have been evaluated before this point, so nothing is skipped here when
        // left already decides.
        left.SetBool (op == CwSOperator::Or ? left.GetBool () || right.GetBool ()
                                            : left.GetBool () && right.GetBool ());
        return true;
    case CwSOperator::Join:
    case CwSOperator::JoinPath:
    {
        if (!left.Is (CwSType::String))
            return Fail (14640,
                         {"Ein String-Operator kann nicht auf einen Wert vom Typ [*] angewendet werden",
                          "A string operator cannot be used on a value of type [*]"},
                         nameOf (left));
        std::string_view piece = right.GetString ();
        if (op == CwSOperator::JoinPath && !left.GetString ().empty ())
        {
            // A path in the form of this host stays one: its programs may get it, and they know no backslashes. But
            // names in the registry may hold slashes, and a drive may stand behind a switch.
            const std::string_view path = left.GetString ();
            const std::string_view separators = CuStartsWith (path, "HK") ? "\\" : "/\\";
            const std::size_t last = path.find_last_of (separators);
            // Takes over the last separator of the path: "/srv/data" and "x.txt" give
            // "/srv/data/x.txt". Without any separator, or behind a colon, it is a backslash:
            // "/out:C:" and "t" give "/out:C:\t" and do not pick up the slash of the switch.
            const char separator = last == path.npos || path.ends_with (':') ? '\\' : path[last];
            // One separator at the start of the piece is dropped, so that "C:\a" and "\b" do not
            // end up with two between them.
            if (piece.substr (0, 1).find_first_of (separators) == 0)
                piece.remove_prefix (1);
            // path points into the text of left and must not be used once Append has run, as the
            // text may move. With no separator at all, last is npos, which differs from the last
            // index too, so one is added.
            if (last != path.size () - 1)
                left.Append ({&separator, 1});
        }
        left.Append (piece);
        return true;
    }
    default: break;
    }

    const bool isDivision = op == CwSOperator::Divide || op == CwSOperator::Mod;
    const auto divisionByZero = [this] {
        return Report (14640, CuFormat ({"Division durch Null", "Division by zero"}), Here (), true);
    };
    if (left.Is (CwSType::Integer))
    {
        const std::int64_t a = left.GetInteger (), b = right.GetInteger ();
        if (isDivision && b == 0)
            return divisionByZero ();
        // The lowest 64-bit integer divided by -1 does not fit, and the processor may trap on it,
        // for the remainder as well. So no division takes place: 7 / -1 is calculated as 0 - 7,
        // and 7 MOD -1 is 0.
        if (isDivision && b == -1)
            left.SetInteger (op == CwSOperator::Divide ? CwSApply (CwSOperator::Subtract, 0, a) : 0);
        else
            left.SetInteger (CwSApply (op, a, b));
        return true;
    }
    if (left.Is (CwSType::Float))
    {
        // Floating-point arithmetic would go on with an infinity or NaN; scripts get the same
        // error as for integers.
        if (isDivision && right.GetFloat () == 0)
            return divisionByZero ();
        left.SetFloat (CwSApply (op, left.GetFloat (), right.GetFloat ()));
        return true;
    }
    if (left.Is (CwSType::String))
        CuFail (0, {"Texte verbindet &; Rechnungen dazwischen brauchen Klammern. Aus einem Text machen CnvS2I und "
                    "CnvS2F eine Zahl.",
                    "Texts are joined by &; calculations between them need brackets. CnvS2I and CnvS2F turn a text "
                    "into a number."});
    return Fail (14640,
                 {"Ein numerischer Operator kann nicht auf einen Wert vom Typ [*] angewendet werden",
                  "A numeric operator cannot be used on a value of type [*]"},
                 nameOf (left));
}

bool CwSMachine::Operate (const CwSInstruction& instruction, CwSCell* frame)
{
    CwSValue &left = valueAt (frame, instruction.b), &right = valueAt (frame, instruction.c);
    const auto op = static_cast<CwSOperator> (instruction.jump.small);
    // The quick way for arithmetic, which writes straight into the target cell. Whatever it
    // declines, and two ANYs, take the general way below.
    if (CwSIsArithmetic (op) && !(left.IsAny () && right.IsAny ()) &&
        CwSCalculate (op, left, right, frame + instruction.a))
        return true;
    // Works on a copy, because after a failure both operands must still stand in their cells as
    // they were.
    CwSValue result = left;
    if (!ApplyOperator (op, result, right))
        return false;
    // The bits of distance tell which operands belong to this instruction: 1 for left, 2 for
    // right. They are released only after success, and before the result is placed, so the target
    // may be one of their cells.
    if (instruction.jump.distance & 1)
        left.~CwSValue ();
    if (instruction.jump.distance & 2)
        right.~CwSValue ();
    new (frame + instruction.a) CwSValue (std::move (result));
    return true;
}

bool CwSMachine::Compare (const CwSInstruction& instruction, CwSCell* frame)
{
    CwSValue &left = valueAt (frame, instruction.b), &right = valueAt (frame, instruction.c);
    const auto op = static_cast<CwSOperator> (instruction.jump.small);
    const unsigned wanted = CwSOrdersOf (op);
    unsigned order = CwSTextOrder (left, right, wanted);
    // An order of 0 means that the quick comparison does not know these types. First texts are
    // tried, then numbers, and only then ApplyOperator, whose BOOL is turned back into an order
    // that passes the test at the end or fails it.
    if (!order && !(order = CwSNumberOrder (left, right)))
    {
        CwSValue result = left;
        if (!ApplyOperator (op, result, right))
            return false;
        order = result.GetBool () ? wanted : 0;
    }
    if (instruction.jump.distance & 1)
        left.~CwSValue ();
    if (instruction.jump.distance & 2)
        right.~CwSValue ();
    // The target cell gets a bare 0 or 1 and not a CwSValue, so nobody has to release it.
    frame[instruction.a].i = (order & wanted) != 0;
    return true;
}

// ---- Texts and lists of many pieces

// Leaves the text in `joined_`.
bool CwSMachine::JoinPieces (const CwSOperands& pieces, CwSCell* frame, bool isStart)
{
    // The buffer belongs to the machine and is used again for each join, so the text must be
    // fetched before the next one starts.
    joined_.clear ();
    for (const CwSOperand& piece : pieces)
    {
        char digits[24];
        switch (piece.kind)
        {
        case CwSOperand::Kind::Integer:
            joined_.append (digits, std::to_chars (digits, std::end (digits), frame[piece.place].i).ptr);
            continue;
        case CwSOperand::Kind::Float: joined_ += CuDoubleText (frame[piece.place].f); continue;
        case CwSOperand::Kind::Bool: joined_ += FormatBoolValue (frame[piece.place].i); continue;
        default: break;
        }
        const CwSValue& value = piece.literal ? *piece.literal : valueAt (frame, piece.place);
        if (value.Is (CwSType::String))
        {
            const std::string_view text = value.GetString ();
            if (joined_.size () + text.size () > std::numeric_limits<std::uint32_t>::max ()) [[unlikely]]
                throw std::length_error ("text too long"); // before it uses up the memory
            joined_ += text;
            continue;
        }
        CwSValue text = value;
        if (!convertQuietly (text, CwSType::String))
        {
            // MatchOperands is called for its message about the types. The empty text stands in
            // for the other operand, on the side where it was: a first piece that begins the join
            // was the left operand, any other piece a right one.
            CwSValue empty = CwSValue::String ({});
            return isStart && &piece == pieces.data () ? MatchOperands (CwSOperator::Join, text, empty)
                                                       : MatchOperands (CwSOperator::Join, empty, text);
        }
        joined_ += text.GetString ();
    }
    return true;
}

// Most texts are made of a few others and whole numbers, and are written where they stay. Null for any others.
static CwSText* joinAtOnce (const CwSOperands& pieces, const CwSCell* frame)
{
    constexpr std::size_t few = 6, digits = 24;
    const std::size_t count = pieces.size ();
    if (count > few)
        return nullptr;
    char numbers[few][digits];
    const char* starts[few];
    std::size_t lengths[few], length = 0;
    for (std::size_t i = 0; i < count; ++i)
    {
        const CwSOperand& piece = pieces[i];
        const CwSCell& cell = frame[piece.place];
        const CwSValue& value = piece.literal ? *piece.literal : reinterpret_cast<const CwSValue&> (cell);
        // The kind must be tested before the value is touched, since the cell of a number holds no
        // CwSValue. The test counts on Value, Owned and Literal standing at the end of the
        // enumeration.
        if (piece.kind >= CwSOperand::Kind::Value && value.Is (CwSType::String))
        {
            starts[i] = value.GetText ().Data ();
            lengths[i] = value.GetText ().Length ();
        }
        else if (piece.kind == CwSOperand::Kind::Integer)
        {
            starts[i] = numbers[i];
            lengths[i] = std::to_chars (numbers[i], numbers[i] + digits, cell.i).ptr - numbers[i];
        }
        else
            return nullptr;
        // The first pass only measures, so the text is allocated once in its final size: "ab", 15
        // and "c" have the lengths 2, 2 and 1 and need room for 5.
        length += lengths[i];
    }
    CwSText* const joined = CwSText::NewRoom (length);
    char* place = joined->Data ();
    for (std::size_t i = 0; i < count; place += lengths[i++])
        std::memcpy (place, starts[i], lengths[i]);
    return joined;
}

bool CwSMachine::Join (const CwSOperands& pieces, CwSCell* frame, CwSPlace target)
{
    if (CwSText* const joined = joinAtOnce (pieces, frame)) [[likely]]
    {
        // Only now, as the characters were copied straight out of these operands; and before the
        // target is filled, which may be one of their cells.
        releaseOwned (pieces, frame);
        new (frame + target) CwSValue (joined);
        return true;
    }
    if (!JoinPieces (pieces, frame, true))
        return false;
    CwSValue text = CwSValue::String (joined_); // which can fail, and then the pieces are released elsewhere
    releaseOwned (pieces, frame);
    new (frame + target) CwSValue (std::move (text));
    return true;
}

bool CwSMachine::Append (const CwSOperands& pieces, CwSCell* frame, CwSValue& target)
{
    if (!target.Is (CwSType::String)) [[unlikely]]
        return AppendToAny (pieces, frame, target);
    // There must be at least one piece. A single text is appended directly, without the detour
    // through joined_.
    const CwSOperand& first = pieces[0];
    const bool isPlace = first.kind == CwSOperand::Kind::Value || first.kind == CwSOperand::Kind::Owned;
    const CwSValue* const only = pieces.size () != 1 ? nullptr
                                 : isPlace           ? &valueAt (frame, first.place)
                                                     : first.literal;
    if (only && only->Is (CwSType::String))
        target.Append (only->GetString ());
    else
    {
        if (!JoinPieces (pieces, frame))
            return false;
        // The target changes only after all pieces have been read. So a piece may be the target
        // itself, and a piece that cannot be converted leaves the old text intact.
        target.Append (joined_);
    }
    releaseOwned (pieces, frame);
    return true;
}

// The target is an ANY, or something whose type only the value tells. The text of an ANY grows in place as well.
bool CwSMachine::AppendToAny (const CwSOperands& pieces, CwSCell* frame, CwSValue& target)
{
    if (target.GetEffectiveType () == CwSType::String)
    {
        struct Wrapper
        {
            CwSValue& value;
            ~Wrapper () { value.Wrap (); }
        };
        // Without its ANY the target is a STRING, so Append takes its usual way and does not come
        // back here. Wrapper restores the ANY on each way out, exceptions included.
        target.UnwrapAll ();
        const Wrapper wrapper {target};
        return Append (pieces, frame, target);
    }
    if (!JoinPieces (pieces, frame))
        return false;
    CwSValue result = target, text = CwSValue::String (joined_);
    // The join is made on a copy and then stored in the type of the target, which therefore keeps
    // its type and, after a failure, its value.
    if (!ApplyOperator (CwSOperator::Join, result, text) || !StoreConverted (target, result, false))
        return false;
    releaseOwned (pieces, frame);
    return true;
}

// The old text is nearly always the one that is to be replaced, and can grow where it is.
bool CwSMachine::Lengthen (CwSValue& old, const CwSOperands& pieces, CwSCell* frame, CwSValue& target)
{
    if (&old == &target)
        return Append (pieces, frame, target);
    // Both hold the same text. Giving up old leaves one owner less, so that the target may grow
    // without copying the text first.
    if (old.SharesWith (target))
    {
        old = {};
        return Append (pieces, frame, target);
    }
    if (!Append (pieces, frame, old))
        return false;
    target = std::move (old);
    return true;
}

void CwSMachine::MakeValueList (const CwSOperands& items, CwSCell* frame, CwSPlace target)
{
    auto* const list = new CwSList (CwSTypeDesc::InitValueList ());
    // The result owns the list before anything is added, so an exception on the way frees the list
    // as well.
    CwSValue result;
    result.SetObject (list, CwSType::ValueList);
    list->Reserve (items.size ());
    for (const CwSOperand& item : items)
    {
        // Owned items are copied too, and released together once the list is complete. Each item
        // is wrapped, as a value list holds ANYs.
        CwSValue value = valueOf (item, frame);
        if (!value.IsAny ())
            value.Wrap ();
        list->Add (std::move (value));
    }
    releaseOwned (items, frame);
    new (frame + target) CwSValue (std::move (result));
}

// ---- Stored values and settings

bool CwSMachine::StoreConverted (CwSValue& target, CwSValue& value, bool isOwned)
{
    if (CwSIsNumber (target.GetType ()) && value.GetEffectiveType () == target.GetType ()) // what an ANY holds
    {
        target.PutInteger (value.GetInteger ());
        return true;
    }
    if (target.IsAny () && !value.IsAny ())
    {
        CwSValue wrapped = isOwned ? std::move (value) : value;
        wrapped.Wrap ();
        target = std::move (wrapped);
        return true;
    }
    // Converted aside, so a failure changes neither the target nor the value. An owned value is
    // then still there for the caller to release.
    CwSValue converted = value;
    if (!Convert (converted, {CwSTypeDesc::InitFromValue (target), {}}))
        return false;
    target = std::move (converted);
    if (isOwned)
        value.~CwSValue ();
    return true;
}

bool CwSMachine::GetConverted (const CwSValue& source, const CwSConversion& conversion, CwSCell* place, bool isNumber)
{
    CwSValue value = source;
    if (!Convert (value, conversion))
        return false;
    // The cell must not hold a live value: a number is written over it, and anything else is
    // constructed in it without destroying what was there. AssignConverted, in contrast, needs a
    // variable that already exists.
    if (isNumber)
        place->i = value.GetInteger ();
    else
        new (place) CwSValue (std::move (value));
    return true;
}

bool CwSMachine::AssignConverted (const CwSValue& source, const CwSConversion& conversion, CwSValue& variable)
{
    CwSValue value = source;
    if (!Convert (value, conversion))
        return false;
    variable = std::move (value);
    return true;
}

void CwSMachine::GetSystem (int which, CwSValue& result) const
{
    // The numbers mean the same here as in SetSystem and have to be changed in both.
    switch (which)
    {
    case 0: return result.SetBool (engine_.NeedsFinish ());
    case 1: return result.SetBool (engine_.IsSilent ());
    case 2: return result.SetString (engine_.logFile);
    default: return result.SetInteger (engine_.logFilter);
    }
}

bool CwSMachine::SetSystem (int which, const CwSValue& value)
{
    switch (which)
    {
    case 0: engine_.SetNeedsFinish (value.GetBool ()); return true;
    case 1: engine_.SetSilent (value.GetBool ()); return true;
    case 2:
        engine_.logFile = CuPath::FromHostForm (value.GetString ());
        // The rights in force at this moment are kept together with the path, whatever applies
        // later when the log is written.
        engine_.logRights = platform::borrowedRights ();
        return true;
    default: break;
    }
    // The filter has 32 bits but a script's INTEGER has 64. A value such as -1 is reported, and
    // the old filter stays.
    const auto filter = CheckUInt32Range (value.GetInteger ());
    if (!filter)
        return ReportNested (Here ());
    engine_.logFilter = static_cast<std::uint32_t> (*filter);
    return true;
}

bool CwSMachine::GetConstant (const CwSConstDef& constant, CwSCell* place)
{
    CwSValue value;
    if (!EvaluateConstant (constant, &engine_, value))
        return ReportNested (Here ());
    // The cell is filled only after success, so after a failure there is nothing in it to release.
    new (place) CwSValue (std::move (value));
    return true;
}

// Leaves an error when the script must not end here.
void CwSMachine::RequestEnd (bool isAll)
{
    if (engine_.endForbidden_)
        Fail (14709, {"Die Anweisung END kann in diesem Programm nicht verwendet werden.",
                      "Statement END cannot be used in this program."});
    else
    {
        // This only notes the wish; the statement itself does not stop the script. With isAll the
        // host is told as well.
        engine_.endRequested_ = true;
        if (isAll)
            engine_.Host ().OnEndAll ();
    }
}

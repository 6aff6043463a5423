// The loop that runs register code.
//
// A single function runs all instructions, which keeps the place in the code, the frame and the calls in registers.
// Two of its parts have files of their own: CwSRunNumbers.inc, and CwSRunAccess.inc for elements and members.
//
// Instruction bodies hold plain data only: a computed jump leaves a block without running any destructor. Whatever has
// one stands in a function of its own, most of them in CwSGeneral.cpp.
#include "base/CuStr.h"
#include "platform/time.h"
#include "script/engine/CwSCalculation.h"
#include "script/engine/CwSMachine.h"
#include "script/value/CwSArray.h"
#include "script/value/CwSList.h"
#include "script/value/CwSMap.h"
#include "script/value/CwSPiece.h"
#include "script/value/CwSStruct.h"

#include <bit>
#include <cmath>

// A value takes two neighbouring cells, and this views the pair that begins at `place` as one
// CwSValue. Places are counted in cells, so the value behind place 4 is at place 6.
#define CWS_VALUE(place) (*reinterpret_cast<CwSValue*> (frame + (place)))

namespace
{
// At the end of a call, when nobody reads these places any more.
[[gnu::always_inline]] inline void releaseValues (CwSCell* frame, CwSPlace from, CwSPlace to) noexcept
{
    // The range is half-open, and each step of two cells is one value; with equal ends nothing is
    // released. A place that was never filled needs a zero head, which Enter writes, or the
    // destructor would run on leftovers.
    for (CwSCell *cell = frame + from, *const end = frame + to; cell < end; cell += 2)
        reinterpret_cast<CwSValue*> (cell)->~CwSValue ();
}

// All whole numbers wrap around.
std::int64_t wrap (std::uint64_t value) noexcept
{
    // Sums are made on unsigned numbers, where an overflow is defined and wraps. On signed ones it
    // would be undefined behaviour.
    return static_cast<std::int64_t> (value);
}
std::uint64_t bits (std::int64_t value) noexcept
{
    return static_cast<std::uint64_t> (value);
}

// True for the two divisors that need care: 0 and -1.
bool isSpecialDivisor (std::int64_t divisor) noexcept
{
    // One comparison covers both: 0 + 1 gives 1, and -1, which is all ones as unsigned, wraps to
    // 0. Any other divisor gives 2 or more. -1 matters because the smallest integer divided by it
    // does not fit.
    return bits (divisor) + 1 <= 1;
}

// Whether an ANY holds just what is wanted, so that it only has to be unwrapped. Rarer kinds take the general way.
bool holds (const CwSValue& any, CwSTypeDesc type) noexcept
{
    const CwSType code = any.GetEffectiveType ();
    // A structure must have the very same layout object, compared by address. Other containers
    // give false even where they would fit, which only costs the way through Convert.
    return any.IsAny () && code == type.Type () &&
           (!IsContainerTypeCode (code) ||
            (code == CwSType::Struct && &any.Get<CwSStruct> ().Layout () == &type.Detail ()));
}

// The commonest conversions put a value into an ANY or take it out. True when that has been all.
bool changesOnlyAny (CwSValue& value, CwSTypeDesc type) noexcept
{
    // A value that is empty or already an ANY is not wrapped, but left to the tests below and then
    // to the general conversion.
    if (type.Type () == CwSType::Any && value.IsGiven () && !value.IsAny ())
    {
        value.Wrap ();
        return true;
    }
    if (!holds (value, type))
        return false;
    value.UnwrapAll ();
    return true;
}

// For a variable of type ANY, unless there is something in it to be released.
template <class Number>
[[gnu::always_inline]] inline bool calculateInto (CwSOperator op, const CwSValue& left, Number right,
                                                  void* place) noexcept
{
    // The result is written straight over the variable, whose old content nobody releases.
    // Therefore the test for something to be released must come before the calculation. The result
    // is a bare number at first, and Wrap makes it an ANY again.
    CwSValue& variable = *static_cast<CwSValue*> (place);
    if (variable.SharesWith (variable) || !CwSCalculate (op, left, right, place))
        return false;
    variable.Wrap ();
    return true;
}

// For two values; texts that are to be released afterwards are left to the general instruction.
[[gnu::noinline]] unsigned orderOf (const CwSValue& left, const CwSValue& right, unsigned relation) noexcept
{
    // An order of 0 means that the texts gave no answer, and the two are compared as numbers then.
    // With CwSOwned in `relation` the text comparison is skipped altogether.
    const unsigned order = relation & CwSOwned ? 0 : CwSTextOrder (left, right, relation);
    return order ? order : CwSNumberOrder (left, right);
}

[[gnu::always_inline]] inline unsigned quickOrder (const CwSValue& left, const CwSValue& right,
                                                   unsigned relation) noexcept
{
    // Only two integers or two floats are settled inline. An integer against a float goes to
    // orderOf, which stays out of line to keep the loop small.
    const CwSType type = left.GetEffectiveType ();
    if (type == CwSType::Integer && right.GetEffectiveType () == CwSType::Integer) [[likely]]
        return CwSOrderOf (left.GetInteger (), right.GetInteger ());
    if (type == CwSType::Float && right.GetEffectiveType () == CwSType::Float)
        return CwSOrderOf (left.GetFloat (), right.GetFloat ());
    return orderOf (left, right, relation);
}

// Null where the structure has another layout than the one that the code was made for.
CwSValue* memberOf (const CwSValue& value, const CwSStep& step) noexcept
{
    // `step.member` is an index into one certain layout and is not checked against the number of
    // members. So the layouts must be compared before it is used, and callers must expect null.
    CwSStruct& structure = value.Get<CwSStruct> ();
    return &structure.Layout () == &step.type.Detail () ? &structure.Values ()[step.member] : nullptr;
}
}

// Begins where a line of the processor's cache does: else some programs take up to 8 % longer, depending on how long
// the functions in front of it are.
[[gnu::aligned (64)]] bool CwSMachine::Loop (Run& run, const CwSInstruction* pc, CwSValue* result)
{
    // clang-format off
    static const void* const labels[] = {
#define CWS_LABEL(name) &&do##name,
        CWS_INSTRUCTIONS (CWS_LABEL)
#undef CWS_LABEL
    };
    // clang-format on
    Stack& stack = *stack_;
    // From here on the current frame, calls and pc live in local variables. Those in `stack` are
    // out of date until SAVE writes them back.
    CwSCell* frame = stack.frame;
    // Points behind the last call noted: a call is stored with `*calls++` and fetched with
    // `*--calls`. The list is full when it equals `callsEnd`.
    const CwSInstruction** calls = stack.top;
    const CwSInstruction** const callsEnd = stack.calls.data () + stack.calls.size ();
    CwSCell* const cellsEnd = stack.cellsEnd;
    // The container or element that one instruction has found for those behind it, such as
    // AppendAt, ListAdd or Count. It owns nothing, and is null after a search of the JUMP_HAS kind
    // that found nothing.
    CwSValue* at = nullptr;
    double real = 0; // what the instruction before has calculated

// The parts are pasted into one label, such as doNop, whose address the table above takes under
// the same name.
#define CASE(name) \
    do             \
    ##name:
// The number of the operation is the index into the table, so its enumeration must have the order
// of CWS_INSTRUCTIONS. Nothing checks the range.
#define GO_ON() goto* labels[static_cast<int> (pc->op)]
// Most instructions leave nothing in `real`. To say so keeps calls from having to save it.
#define DISPATCH()            \
    do                        \
    {                         \
        asm("" : "=X"(real)); \
        GO_ON ();             \
    } while (false)
#define NEXT()       \
    do               \
    {                \
        ++pc;        \
        DISPATCH (); \
    } while (false)
// Takes any number of arguments, so that an operation with commas in it comes through whole.
#define DO(...)      \
    do               \
    {                \
        __VA_ARGS__; \
        NEXT ();     \
    } while (false)
// The distance counts from the jump itself, not from the instruction behind it. The flag is tested
// before pc moves, so `pending` still finds the jump and has to carry it out itself.
#define JUMP()                                                             \
    do                                                                     \
    {                                                                      \
        if (CwSPending.load (std::memory_order_relaxed) != 0) [[unlikely]] \
            goto pending;                                                  \
        pc += pc->jump.distance;                                           \
        DISPATCH ();                                                       \
    } while (false)
#define JUMP_IF(condition) \
    do                     \
    {                      \
        if (condition)     \
            JUMP ();       \
        NEXT ();           \
    } while (false)
// Whatever is called outside this function finds the place in the code only in `stack`. So this
// must precede anything that may fail, report a message, or run other work. It stores the current
// instruction, not the next one.
#define SAVE() (stack.top = calls, stack.frame = frame, stack.pc = pc)
// The operation has to give true for success. It is evaluated after SAVE, so it may report errors
// itself.
#define TRY(operation)    \
    do                    \
    {                     \
        SAVE ();          \
        if (!(operation)) \
            goto failed;  \
        NEXT ();          \
    } while (false)

    DISPATCH ();

    CASE (Nop) NEXT ();
    CASE (Exit)
    {
        // `frame` is a local copy and still points to the cells after Leave, so the value can be
        // handed over from there. `b` holds its type.
        stack.Leave ();
        return Give (frame + pc->a, static_cast<CwSType> (pc->b), result);
    }
    CASE (Prepare)
    {
        SAVE ();
        if (const CwSInstruction* const start = Prepare ())
        {
            pc = start;
            DISPATCH ();
        }
        // The call has been entered already, so it is undone as a return would do it. The overflow
        // is then reported at the instruction that called.
        pc = *--calls;
        frame -= pc->a;
        goto overflow;
    }
    CASE (Enter)
    {
        // Only the heads are cleared, since a zero head is enough to make a value empty. `b`
        // counts cells: with 6, the cells 0, 2 and 4 from `a` on are cleared, for three values.
        for (CwSCell *cell = frame + pc->a, *const end = cell + pc->b; cell < end; cell += 2)
            cell->i = 0;
        NEXT ();
    }

#include "script/engine/CwSRunNumbers.inc"

    // ---- Values

    CASE (Copy) DO (new (frame + pc->a) CwSValue (CWS_VALUE (pc->b)));
    // Like Copy, this constructs in place and does not release what was there. Assign and its
    // relatives go through the assignment of a value that exists already.
    CASE (CopyK) DO (new (frame + pc->a) CwSValue (*static_cast<const CwSValue*> (pc->p)));
    CASE (Take)
    {
        // Moves a value as two plain cells, without touching any count of references. The source
        // is cleared before the target is written, so it also works where `a` and `b` are the same
        // place.
        const CwSCell head = frame[pc->b], payload = frame[pc->b + 1];
        frame[pc->b].i = 0;
        frame[pc->a] = head;
        frame[pc->a + 1] = payload;
        NEXT ();
    }
    CASE (Free) DO (CWS_VALUE (pc->a).~CwSValue ());
    // A bare number fills one cell, and a value two. These three make a value from the bare
    // number, and Unbox reads an integer back.
    CASE (BoxI) DO (new (frame + pc->a) CwSValue (CwSValue::Integer (frame[pc->b].i)));
    CASE (BoxF) DO (new (frame + pc->a) CwSValue (CwSValue::Float (frame[pc->b].f)));
    CASE (BoxB) DO (new (frame + pc->a) CwSValue (CwSValue::Bool (frame[pc->b].i)));
    CASE (Wrap) DO (CWS_VALUE (pc->a).Wrap ());
    CASE (Unbox) DO (frame[pc->a].i = CWS_VALUE (pc->b).GetInteger ());
    CASE (Assign) DO (CWS_VALUE (pc->a) = CWS_VALUE (pc->b));
    CASE (AssignK) DO (CWS_VALUE (pc->a) = *static_cast<const CwSValue*> (pc->p));
    CASE (AssignTaken) DO (CWS_VALUE (pc->a) = std::move (CWS_VALUE (pc->b)));
    CASE (Init)
    {
        SAVE ();
        // The check stands where variables are set up from their type, so a loop that keeps making
        // objects which refer to each other also gets rid of them now and then.
        if (CwSRefVar::IsTimeToFree ()) [[unlikely]]
            CwSRefVar::FreeCycles ();
        CWS_VALUE (pc->a).InitFromType (*static_cast<const CwSTypeDesc*> (pc->p));
        NEXT ();
    }
    CASE (Convert)
    {
        // The quick way cannot fail and needs no SAVE. TRY goes on by itself, so the NEXT below
        // serves the quick way only.
        if (!changesOnlyAny (CWS_VALUE (pc->a), static_cast<const CwSConversion*> (pc->p)->type))
            TRY (Convert (CWS_VALUE (pc->a), *static_cast<const CwSConversion*> (pc->p)));
        NEXT ();
    }
    CASE (Operate) TRY (Operate (*pc, frame));
    CASE (Compare) TRY (Compare (*pc, frame));
// Two texts, or one and a constant. The flags say which to release, and that the opposite is asked for. The second
// forms do what the jump behind them does.
#define TEXTS(name, expression, next)                                   \
    CASE (name)                                                         \
    {                                                                   \
        CwSValue &left = CWS_VALUE (pc->b), &right = CWS_VALUE (pc->c); \
        const CwSText &x = left.GetText (), &y = right.GetText ();      \
        const bool holds = (expression) != bool (pc->jump.small & 4);   \
        if (pc->jump.small & 1)                                         \
            left.~CwSValue ();                                          \
        if (pc->jump.small & 2)                                         \
            right.~CwSValue ();                                         \
        next;                                                           \
    }
// The constant takes the room of the jump data, so the flags are in `c` here. With c = 5 the
// opposite is asked for and the text is released: "A" against "B" compares as false, and false !=
// true makes `holds` true. The comparison must come first, as it reads the text that is then
// released.
#define TEXT_AND_K(name, next)                                                          \
    CASE (name)                                                                         \
    {                                                                                   \
        CwSValue& text = CWS_VALUE (pc->b);                                             \
        const CwSText& constant = static_cast<const CwSValue*> (pc->p)->GetText ();     \
        const bool holds = CwSAreEqual (text.GetText (), constant) != bool (pc->c & 4); \
        if (pc->c & 1)                                                                  \
            text.~CwSValue ();                                                          \
        next;                                                                           \
    }
    // In the second forms ++pc moves on to the jump behind, whose distance counts from there. If
    // the condition does not hold, NEXT passes over that jump. The flags have been read before, as
    // they belong to the first instruction.
    TEXTS (SameText, CwSAreEqual (x, y), frame[pc->a].i = holds; NEXT ())
    TEXTS (JumpSameText, CwSAreEqual (x, y), ++pc; JUMP_IF (holds))
    TEXTS (LessText, CuStrICmp (x.View (), y.View ()) < 0, frame[pc->a].i = holds; NEXT ())
    TEXTS (JumpLessText, CuStrICmp (x.View (), y.View ()) < 0, ++pc; JUMP_IF (holds))
    TEXT_AND_K (SameTextK, frame[pc->a].i = holds; NEXT ())
    TEXT_AND_K (JumpSameTextK, ++pc; JUMP_IF (holds))
    CASE (SelectText)
    {
        const CwSText& text = CWS_VALUE (pc->a).GetText ();
        // The hash is compared first because it is cheap; Equals must confirm it, as different
        // texts can have the same hash. The first match wins, and its distance counts from this
        // instruction. Without a match the code goes on behind it.
        const std::uint32_t hash = text.Hash ();
        for (const CwSTextChoice& choice : *static_cast<const CwSTextChoices*> (pc->p))
            if (choice.hash == hash && choice.text->Equals (text))
            {
                pc += choice.distance;
                DISPATCH ();
            }
        NEXT ();
    }
    CASE (Join) TRY (Join (*static_cast<const CwSOperands*> (pc->p), frame, pc->a));
    CASE (Append) TRY (Append (*static_cast<const CwSOperands*> (pc->p), frame, CWS_VALUE (pc->a)));
    CASE (AppendAt) TRY (Append (*static_cast<const CwSOperands*> (pc->p), frame, *at));
    CASE (LengthenAt) TRY (Lengthen (CWS_VALUE (pc->a), *static_cast<const CwSOperands*> (pc->p), frame, *at));
    CASE (ValueList)
    {
        SAVE ();
        MakeValueList (*static_cast<const CwSOperands*> (pc->p), frame, pc->a);
        NEXT ();
    }

#include "script/engine/CwSRunAccess.inc"

    // ---- Calls

    CASE (Call)
    {
        const CwSScriptFunction& function = *static_cast<const CwSScriptFunction*> (pc->p);
        // Tested before anything is changed, so that the overflow is reported in the caller's
        // frame. A frame that ends exactly at `cellsEnd` still fits.
        if (calls == callsEnd || frame + pc->a + function.cells > cellsEnd) [[unlikely]]
            goto overflow;
        // Recursion needs no jump backwards, so calls look at the flag too.
        if (CwSPending.load (std::memory_order_relaxed) != 0) [[unlikely]]
        {
            SAVE ();
            if (!Serve (false))
                goto failed;
        }
        *calls++ = pc;
        // The new frame begins inside the caller's, at `a`, so arguments laid there become its
        // first cells. What was noted is the Call itself: a return reads `a` from it to move the
        // frame back, then goes on behind it.
        frame += pc->a;
        pc = function.start;
        DISPATCH ();
    }
    CASE (CallBuiltin)
    {
        SAVE ();
        if (calls == callsEnd) [[unlikely]]
            goto overflow;
        const CwSBuiltinCall& call = *static_cast<const CwSBuiltinCall*> (pc->p);
        if (!CallBuiltin (call, frame, pc->a, call.record, nullptr))
            goto failed;
        // The call has already delivered its result, which nobody will fetch if the run ends here.
        // So this goes to `stopped`, which drops it, while a failure of the call itself goes
        // straight to `failed`.
        if (IsServiceDue ()) [[unlikely]]
            if (!Serve (pc->a == CwSNowhere || call.servesEvents))
                goto stopped;
        NEXT ();
    }
    CASE (CallMethod)
    {
        SAVE ();
        if (calls == callsEnd) [[unlikely]]
            goto overflow;
        // `at` is the object that the method is called on, and an instruction before must have set
        // it.
        if (!CallMethod (*static_cast<const CwSBuiltinCall*> (pc->p), frame, pc->a, *at))
            goto failed;
        if (IsServiceDue ()) [[unlikely]]
            if (!Serve (pc->a == CwSNowhere))
                goto stopped;
        NEXT ();
    }
    CASE (Length)
    {
        // The number waits in a local variable, since `a` may be the very place of the text.
        // Written earlier, it would destroy the head that the destructor needs.
        const std::int64_t length = static_cast<std::int64_t> (CWS_VALUE (pc->b).GetText ().Length ());
        if (pc->c)
            CWS_VALUE (pc->b).~CwSValue ();
        frame[pc->a].i = length;
        NEXT ();
    }
    CASE (CharCode)
    {
        const CwSText& text = CWS_VALUE (pc->b).GetText ();
        // An empty text gives 0, as it has no first letter to read.
        const std::int64_t code = text.Length () == 0 ? 0 : *text.Data ();
        if (pc->c)
            CWS_VALUE (pc->b).~CwSValue ();
        frame[pc->a].i = code;
        NEXT ();
    }
    // In front of a call, which is left out where there is such a letter.
    CASE (Letter)
    {
        const CwSText& text = (pc->p ? *static_cast<const CwSValue*> (pc->p) : CWS_VALUE (pc->b)).GetText ();
        // Positions count from 1. As an unsigned number, 0 or a negative position becomes huge, so
        // the one comparison with the length refuses it as well: 1 gives index 0, 0 gives the
        // greatest number.
        const std::uint64_t position = bits (frame[pc->c].i) - 1;
        if (position >= text.Length () || CwSIsNearOther (text, position)) [[unlikely]]
            NEXT ();
        new (frame + pc->a) CwSValue (CwSLetter (text.Data ()[position]));
        // Passes over this instruction and the call behind it. In the other case NEXT runs into
        // that call, which does the work in the general way.
        pc += 2;
        DISPATCH ();
    }
    CASE (Piece) // the same for longer pieces
    {
        SAVE ();
        if (!CutPiece (*static_cast<const CwSBuiltinCall*> (pc->p), frame, pc->a)) [[unlikely]]
            NEXT ();
        pc += 2;
        DISPATCH ();
    }
    CASE (ListRemove) // also in front of its call
    {
        SAVE ();
        // False is no failure here: the call behind gets the same operands and does the work, or
        // reports what is wrong.
        if (!RemoveElement (*static_cast<const CwSBuiltinCall*> (pc->p), frame, *at)) [[unlikely]]
            NEXT ();
        pc += 2;
        DISPATCH ();
    }
    CASE (TypeAt) DO (frame[pc->a].i = static_cast<std::int64_t> (at->GetEffectiveType ()));
    CASE (Find)
    {
        const std::string_view text = CWS_VALUE (pc->b).GetString (), part = CWS_VALUE (pc->c).GetString ();
        // A part at the very beginning gives 0 and so 1 in the end, while the greatest number, for
        // not found, wraps to 0. An empty part counts as found at 1. The views point into the
        // values, which can be released only after the search.
        const std::size_t found = part.empty () ? 0 : CuStrIStr (text, part);
        if (pc->jump.small & 1)
            CWS_VALUE (pc->b).~CwSValue ();
        if (pc->jump.small & 2)
            CWS_VALUE (pc->c).~CwSValue ();
        frame[pc->a].i = static_cast<std::int64_t> (found + 1); // 0 for none
        NEXT ();
    }
    // Only sets `at` and runs on into Count, which expects it there. There is no NEXT on purpose.
    // Anything but a list is read as a map, so no other type may come here.
    CASE (CountIn) at = &CWS_VALUE (pc->b);
    CASE (Count)
    DO (frame[pc->a].i = at->Is (CwSType::List) ? at->Get<CwSList> ().GetCount () : at->Get<CwSMap> ().GetCount ());
    CASE (HasKey)
    {
        SAVE ();
        bool hasFailed = false;
        // A null result can mean a missing key or a failed search, and only the flag tells them
        // apart.
        const bool isThere = at->Get<CwSMap> ().Find (CWS_VALUE (pc->b), &hasFailed);
        if (hasFailed) [[unlikely]]
        {
            ReportNested (Here ());
            goto failed;
        }
        if (pc->c)
            CWS_VALUE (pc->b).~CwSValue ();
        frame[pc->a].i = isThere;
        NEXT ();
    }
    CASE (HasText)
    {
        // The key is known to be a text, so unlike HasKey there is no failure to look for and no
        // SAVE is needed.
        const bool isThere = at->Get<CwSMap> ().FindText (CWS_VALUE (pc->b).GetText ());
        if (pc->c)
            CWS_VALUE (pc->b).~CwSValue ();
        frame[pc->a].i = isThere;
        NEXT ();
    }
    CASE (HasNumber) DO (frame[pc->a].i = at->Get<CwSMap> ().FindNumber (frame[pc->b].i) != nullptr);
    CASE (HasFloat) DO (frame[pc->a].i = at->Get<CwSMap> ().FindFloat (frame[pc->b].f) != nullptr);
// Afterwards `at` is the value found, so that the code behind can use it without a second search,
// or null. `c` says which outcome jumps: 1 for found, 0 for not found. The form with In takes the
// map from `b` and runs on into the other.
#define JUMP_HAS(kind, found)                         \
    CASE (Jump##kind##In) at = &CWS_VALUE (pc->b);    \
    CASE (Jump##kind)                                 \
    {                                                 \
        CwSValue* const value = found;                \
        at = value;                                   \
        JUMP_IF ((value != nullptr) == bool (pc->c)); \
    }
    JUMP_HAS (Text, at->Get<CwSMap> ().FindText (CWS_VALUE (pc->a).GetText ()))
    JUMP_HAS (Number, at->Get<CwSMap> ().FindNumber (frame[pc->a].i))
    JUMP_HAS (Float, at->Get<CwSMap> ().FindFloat (frame[pc->a].f))
    CASE (ListAdd) // a value of the element type
    {
        SAVE (); // the memory can be used up
        CwSList& list = at->Get<CwSList> ();
        // With `c` set the value is a temporary one and can be moved into the list. Otherwise it
        // is copied, and its owner keeps it.
        if (pc->c)
            list.AddElement (std::move (CWS_VALUE (pc->b)));
        else
            list.AddElement (CWS_VALUE (pc->b));
        frame[pc->a].i = list.GetCount ();
        NEXT ();
    }
    CASE (ReturnNothing)
    {
        // Must come before the frame moves back, because the places count from the frame of the
        // function that ends.
        releaseValues (frame, pc->b, pc->c);
        pc = *--calls;
        frame -= pc->a;
        NEXT ();
    }
    CASE (ReturnNumber)
    {
        // The number is put aside first and written last: cell 0 may belong to a value that is
        // just being released. For the caller, cell 0 is the place `a` of its call, where it
        // expects the result.
        const CwSCell number = frame[pc->a];
        releaseValues (frame, pc->b, pc->c);
        frame[0] = number;
        pc = *--calls;
        frame -= pc->a;
        NEXT ();
    }
    CASE (ReturnCell)
    {
        frame[0] = frame[pc->a];
        pc = *--calls;
        frame -= pc->a;
        NEXT ();
    }
    CASE (ReturnK)
    {
        frame[0].i = pc->k;
        pc = *--calls;
        frame -= pc->a;
        NEXT ();
    }
    CASE (ReturnValue)
    {
        // Clearing the head keeps releaseValues from destroying the result, which may lie in its
        // range. Both cells are written only after that, since 0 and 1 may be in the range too.
        const CwSCell head = frame[pc->a], payload = frame[pc->a + 1];
        frame[pc->a].i = 0;
        releaseValues (frame, pc->b, pc->c);
        frame[0] = head;
        frame[1] = payload;
        pc = *--calls;
        frame -= pc->a;
        NEXT ();
    }

    CASE (Ask)
    {
        SAVE ();
        // The caller decides after each round. True sends the code `a` instructions back for
        // another one, without leaving this loop; false lets it run on.
        if (!run.caller->GoOn (frame))
            NEXT ();
        pc -= pc->a;
        DISPATCH ();
    }

    // ---- Errors and clean-up parts, loops over containers

// Gives the next element and goes on; where there is none, it leaves the loop.
#define EACH(go, leave)                                                                                    \
    do                                                                                                     \
    {                                                                                                      \
        const auto to = static_cast<CwSEachTo> (pc->jump.small);                                           \
        if (const CwSValue& container = CWS_VALUE (pc->a); container.Is (CwSType::List)) [[likely]]        \
        {                                                                                                  \
            CwSCell* const position = frame + pc->b;                                                       \
            if (position[0].i == position[1].i)                                                            \
                leave;                                                                                     \
            if (const CwSValue* const element = container.Get<CwSList> ().Find (position[0].i)) [[likely]] \
            {                                                                                              \
                ++position[0].i;                                                                           \
                CwSGiveElement (*element, frame + pc->c, to);                                              \
                go;                                                                                        \
            }                                                                                              \
        }                                                                                                  \
        SAVE ();                                                                                           \
        const EachResult found = EachNext (CWS_VALUE (pc->a), frame + pc->b, frame + pc->c, to);           \
        if (found == EachResult::Failed)                                                                   \
            goto failed;                                                                                   \
        if (found == EachResult::End)                                                                      \
            leave;                                                                                         \
        go;                                                                                                \
    } while (false)

    CASE (Raise) TRY (Raise (*static_cast<const CwSKnownError*> (pc->p)));
    CASE (Try)
    {
        SAVE ();
        // Emptied at the start, so that an older error is not taken for one of this block.
        SetLastError (frame, {});
        NEXT ();
    }
    CASE (Catch)
    {
        SAVE ();
        SetLastError (frame, CwSMessage::Take ());
        NEXT ();
    }
    CASE (CleanupFailed)
    {
        SAVE ();
        KeepFailure (static_cast<const CwSKnownError*> (pc->p), frame[pc->a].i, CWS_VALUE (pc->b));
        NEXT ();
    }
    CASE (EndCleanup)
    {
        SAVE ();
        // A number from 0 on means that the clean-up part was reached in the normal way, and the
        // code goes on. A negative one is the reason for which it was entered, and that unwinding
        // is taken up again. It goes to `unwound`, since `failed` would ask for a new reason.
        if (frame[pc->a].i >= 0)
        {
            PassFailure (CWS_VALUE (pc->b));
            NEXT ();
        }
        pc = Unwind (run, Resume (static_cast<CwSReason> (frame[pc->a].i), CWS_VALUE (pc->b)));
        goto unwound;
    }
    CASE (End)
    {
        SAVE ();
        // An end takes the way of a failure, so that Unwind handles both. It is `hasFailed` that
        // tells them apart at the close.
        RequestEnd (pc->a);
        goto failed;
    }
    CASE (SetCallback) DO (engine_.inCallback_ = pc->a);
    CASE (CheckCallback)
    {
        // Raises the error only while a callback is running, as SetCallback has noted.
        if (!engine_.inCallback_)
            NEXT ();
        TRY (Raise (*static_cast<const CwSKnownError*> (pc->p)));
    }
    CASE (Events) TRY (!IsServiceDue () || Serve (true));
    CASE (FinishNote) DO (frame[pc->a].i = engine_.needsFinish_);
    CASE (FinishCheck)
    {
        // Ends the run only if the wish to finish has come up since FinishNote and the number at
        // `b` equals `c`. Had the flag been set at the note already, the code goes on.
        if (frame[pc->a].i || !engine_.needsFinish_ || frame[pc->b].i != pc->c)
            NEXT ();
        engine_.endRequested_ = true;
        SAVE ();
        goto failed;
    }
    CASE (EachStart) TRY (EachStart (*static_cast<const CwSEach*> (pc->p), CWS_VALUE (pc->a), frame + pc->b));
    CASE (EachAgain)
    {
        // This stands at the foot of a loop and jumps back by itself, not through JUMP, so it has
        // to look at the flag on its own.
        if (CwSPending.load (std::memory_order_relaxed) != 0) [[unlikely]]
        {
            SAVE ();
            if (!Serve (true))
                goto failed;
        }
        // For a list, the cells at `b` hold the next position and the end. With 2 and 3, the
        // element at 2 is given and the first cell becomes 3; the next time both are equal and the
        // loop is left.
        EACH (pc += pc->jump.distance; DISPATCH (), NEXT ());
    }
    // The counterpart at the head: an element leads into the body, and the end jumps over it.
    CASE (EachNext) EACH (NEXT (), JUMP ());
    // Without a profiler the clock is not read, and 0 stands in the cell.
    CASE (Mark) DO (frame[pc->a].i = engine_.profiler ? platform::performanceCounter () : 0);
    CASE (Measure)
    {
        SAVE ();
        const CwSMeasured& step = *static_cast<const CwSMeasured*> (pc->p);
        engine_.ProfileStep (frame[pc->a].i, step.kind, step.name);
        NEXT ();
    }

    CASE (Debug) TRY (Debug ());
    CASE (CallInFile)
    {
        SAVE ();
        // Without a place for it, the value is 1. The arguments are `b` values in a row from `a`
        // on, each of two cells.
        const std::int64_t breakOnFinish = pc->c == CwSNowhere ? 1 : frame[pc->c].i;
        if (!CallInFile (*static_cast<const CwSFuncCall*> (pc->p), {&CWS_VALUE (pc->a), pc->b}, breakOnFinish))
            goto failed;
        NEXT ();
    }

    // ---- What hardly ever happens

pending: // a jump: where a loop goes back, be it only to itself, others get their turn
    // A jump forwards leaves the flag as it is; the next call or jump backwards will see it again.
    if (pc->jump.distance <= 0)
    {
        SAVE ();
        if (!Serve (true))
            goto failed;
    }
    pc += pc->jump.distance;
    DISPATCH ();
stopped: // behind a call that has done its work
    // Runs on into `failed` once the result is gone.
    DropResult (*static_cast<const CwSBuiltinCall*> (pc->p), frame, pc->a);
    goto failed;
overflow:
    // The calls and the frame are still those of the caller, so the message names the calling
    // instruction.
    SAVE ();
    Fail (14644, {"Stapelüberlauf", "Stack overflow"});
    goto failed;
divisionByZero:
    // Saved only here, so that a division which succeeds does not pay for it.
    SAVE ();
    Report (14640, CuFormat ({"Division durch Null", "Division by zero"}), Here (), true);
failed: // or ended
    // Gives the instruction to go on with, or null where nothing in this run takes the failure or
    // the end.
    pc = Unwind (run, Reason ());
unwound:
    if (pc)
    {
        // Unwind may have dropped calls, so the local copies must be fetched again before the next
        // instruction.
        frame = stack.frame;
        calls = stack.top;
        DISPATCH ();
    }
    stack.Leave ();
    // True also for a run that was ended early, though `result` has not been filled then.
    return !run.hasFailed;
}

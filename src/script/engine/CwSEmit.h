// Writes typed register code: lowering says what comes next, with values whose places and types it knows.
//
// Each time, the newest instruction is looked at first, since it can often do the new work as well: a comparison jumps
// itself, a product takes what is added to it, a step to an element also reads the number that lies there. That would
// be wrong where the code gets behind the newest instruction by another way as well. So jumps go through labels, which
// note where one leads; what goes on somewhere without a label says so with Land.
//
// Results that nobody has a place for go to temporaries, which are used like a stack; a temporary that holds a share of
// something is listed as held until an instruction takes it over, so that an error can release it. `Temporaries` gives
// both back. Variables are used where they are.
//
// Instructions read all their operands before they write their result, so a result may take the place of an operand.
#pragma once

#include "script/engine/CwSBody.h"

#include <cstdint>
#include <memory>
#include <optional>
#include <span>
#include <string_view>
#include <utility>
#include <vector>

class CwSEmitter
{
public:
    using Type = std::optional<CwSTypeDesc>; // nothing: not known before the script runs

    struct Value
    {
        Type type;
        CwSPlace place = CwSNowhere;
        bool isOwned = false;              // a temporary that whoever uses it has to release
        const CwSValue* literal = nullptr; // then there is no place
        bool isAny = false;                // a number that the language takes for an ANY

        bool IsNumber () const noexcept { return type && CwSIsNumber (type->Type ()); }
        bool Is (CwSType code) const noexcept { return type && type->Type () == code; }
        double Real () const noexcept // of a literal number, as a FLOAT
        {
            return Is (CwSType::Float) ? literal->GetFloat () : static_cast<double> (literal->GetInteger ());
        }
    };

    struct Label
    {
        struct Choice // one of a SelectText
        {
            CwSTextChoices* choices;
            std::size_t number;
            std::int32_t at;
        };
        std::vector<std::int32_t> jumps;
        std::vector<Choice> choices;
        std::int32_t target = -1;
    };

    // The temporaries of a piece of code. Its end gives them back, and what was held before is held again: instructions
    // in between may look at that, but not take it over. Whoever leaves a result gives them back himself, behind the
    // last instruction that can fail; what is reserved then stays.
    class Temporaries
    {
    public:
        explicit Temporaries (CwSEmitter& code) noexcept : code_ (code), first_ (code.top_), held_ (code.held_) {}
        ~Temporaries ()
        {
            if (!areGivenBack_)
                GiveBack ();
        }
        Temporaries (const Temporaries&) = delete;
        Temporaries& operator= (const Temporaries&) = delete;

        CwSPlace First () const noexcept { return first_; }
        void GiveBack () noexcept
        {
            areGivenBack_ = true;
            code_.top_ = first_;
            code_.held_ = held_;
        }
        Value Leave (const Type& type, CwSPlace place); // a result, at the first place or behind those still needed

    private:
        CwSEmitter& code_;
        const CwSPlace first_;
        const std::int32_t held_;
        bool areGivenBack_ = false;
    };

    // Where errors of the instructions made meanwhile point.
    class At
    {
    public:
        At (CwSEmitter& code, const CwSObject& node) noexcept
            : code_ (code), before_ (std::exchange (code.node_, &node))
        {
        }
        ~At () { code_.node_ = before_; }
        At (const At&) = delete;
        At& operator= (const At&) = delete;

    private:
        CwSEmitter& code_;
        const CwSObject* before_;
    };

    CwSEmitter () = default;

    // For an expression whose temporaries begin there, or for a function with so many lasting values and numbers
    // besides its parameters.
    explicit CwSEmitter (CwSPlace top) : body_ (std::make_unique<CwSBody> ()), top_ (top) {}
    CwSEmitter (const CwSScriptFunction& function, std::uint32_t values, std::uint32_t numbers);

    // The code is of no use when it needs more places than instructions can name.
    bool IsTooLarge () const noexcept { return isTooLarge_; }
    void FitValues ();
    std::unique_ptr<CwSBody> Take () noexcept { return std::move (body_); }

    // For what stands beside the instructions. They themselves are written here only.
    CwSBody& Body () noexcept { return *body_; }
    template <class Thing>
    Thing& Keep (Thing thing) // that an instruction points at
    {
        return std::get<std::list<Thing>> (body_->kept).emplace_back (std::move (thing));
    }

    // ---- Instructions
    std::int32_t Here () const noexcept // where the next one comes
    {
        return static_cast<std::int32_t> (body_->code.size ());
    }
    const CwSObject* Node () const noexcept { return node_; }
    CwSInstruction& Emit (CwSOp op, CwSPlace a = 0, CwSPlace b = 0, CwSPlace c = 0);
    void EmitK (CwSOp op, std::int64_t k, CwSPlace a = 0, CwSPlace b = 0, CwSPlace c = 0)
    {
        Emit (op, a, b, c).k = k;
    }
    void EmitP (CwSOp op, const void* p, CwSPlace a = 0, CwSPlace b = 0, CwSPlace c = 0) { Emit (op, a, b, c).p = p; }
    void EmitJump (CwSOp op, Label& target, CwSPlace a = 0, CwSPlace b = 0, std::int32_t small = 0, CwSPlace c = 0);
    void JumpOnText (CwSPlace value, const CwSText& text, Label& target, bool isFirst);
    void Bind (Label& label);
    void EmitAgain (Label& start, Label& body);
    void Land () noexcept { landed_ = Here (); } // an instruction goes on here that has no label for it

    // The code for the end of a counting loop, which stands in front of the loop and comes once more behind each pass.
    bool IsRepeatable (std::int32_t from, std::int32_t to, CwSPlace counter) const;
    bool IsFixed (std::int32_t from, std::int32_t to) const;
    void Repeat (std::int32_t from, std::int32_t to);

    // ---- Places
    CwSPlace Top () const noexcept { return top_; }
    void GoOnAt (CwSPlace place) noexcept { top_ = place; } // with the next temporary
    CwSPlace Reserve (CwSPlace cells);
    CwSPlace ReserveNumber () { return Reserve (1); }
    CwSPlace ReserveValue () { return Reserve (2); }
    CwSPlace LastingNumber () noexcept { return nextNumber_++; }
    CwSPlace LastingValue () noexcept { return std::exchange (nextValue_, nextValue_ + 2); }
    void KeepApart (CwSPlace wanted);
    CwSPlace ResultPlace (Temporaries& used, CwSPlace wanted);
    void Hold (CwSPlace place);
    void Free (const Value& value) // the last use of its temporaries
    {
        if (value.isOwned)
            Emit (CwSOp::Free, value.place);
    }

    // ---- Values
    Value Literal (CwSValue value);
    Value Nothing ();                                   // for the code behind an error, which never runs
    Value Temporary (const Type& type, CwSPlace place); // holds it, if it is a value
    Value FromTagged (const Type& type, CwSPlace place);
    CwSPlace AsNumber (const Value& value);
    CwSPlace AsFloat (const Value& value);
    Value AsValue (const Value& value);                  // with its type in a place for values
    void PutTagged (const Value& value, CwSPlace place); // as it is, into a place for values
    void Convert (const Value& value, CwSTypeDesc type, CwSPlace place, std::string_view explanation);
    void Assign (const Value& value, CwSPlace variable); // of the same type
    void AssignTaken (CwSPlace variable, CwSPlace place);
    const CwSOperands* Operands (std::span<const Value> values);
    static CwSOperand Operand (const Value& value);

    // ---- Operators: CwSEmitOperators.cpp
    Value Calculate (CwSOperator op, CwSType type, Value left, Value right, Temporaries& used, CwSPlace wanted);
    Value Compare (CwSOperator op, Value left, Value right, bool isFloat, Temporaries& used, CwSPlace wanted);
    Value CompareTexts (CwSOperator op, Value left, Value right, Temporaries& used);
    void JumpOnNumbers (CwSOperator op, Value left, Value right, bool isFloat, Label& target);
    Value Operate (CwSOp op, CwSOperator code, Value left, Value right, Temporaries& used, const Type& result);

    // The quick instruction that has just calculated a value for an ANY, or -1, and its variable.
    std::int32_t QuickResult (Value& value);
    void QuickInto (std::int32_t at, CwSPlace variable);

    // ---- The way to a stored value
    enum class KeyKind // in the order of the instructions for them
    {
        Text,
        Number,
        Float,
        Value
    };
    void EmitStep (CwSOp op, CwSStep& step, CwSPlace key = 0, CwSPlace column = 0);
    void EmitEnd (CwSOp op, CwSPlace number);
    void EmitCount (CwSPlace number);
    void JumpToKey (KeyKind kind, CwSPlace key, bool when, Label& target);
    void JumpOnAnswer (CwSPlace answer, bool when, Label& target);

private:
    CwSInstruction* Newest () noexcept;
    CwSInstruction* Newest (CwSOp op, CwSPlace a) noexcept;
    void Withdraw ();
    void Unhold (CwSPlace place);
    void Drop (const Value& value) // an instruction has taken it over
    {
        if (value.isOwned)
            Unhold (value.place);
    }
    bool IsReached (CwSOp op, CwSPlace key);

    void JumpAtOnce (CwSPlace tested, bool when);
    bool JumpOnRest (const Value& value, bool isEqual, std::int32_t number, Label& target);
    void JumpOnFloats (Value left, Value right, CwSOperator op, Label& target);
    CwSPlace CalculateWhole (CwSOperator op, const Value& left, const Value& right, Temporaries& used,
                             CwSPlace wanted);
    CwSPlace CalculateReal (CwSOperator op, const Value& left, const Value& right, Temporaries& used,
                            CwSPlace wanted);
    std::optional<CwSPlace> AddToProduct (CwSOperator op, const Value& left, const Value& right, Temporaries& used,
                                          CwSPlace wanted);
    void TakeReal ();
    std::int32_t EmitQuick (CwSOp op, CwSOperator code, Value left, Value right, CwSPlace place);
    void EndQuick (std::int32_t at);

    std::unique_ptr<CwSBody> body_;
    const CwSObject* node_ = nullptr;
    CwSPlace top_ = 0, firstTemporary_ = 0;
    CwSPlace nextValue_ = 0, nextNumber_ = 0; // lasting places not given away yet
    std::int32_t held_ = -1;
    std::int32_t landed_ = -1;   // where a jump led last
    std::int32_t quick_ = -1;    // the last instruction that can leave general ones out
    std::int32_t quickEnd_ = -1; // where it goes on then
    bool isTooLarge_ = false;
};

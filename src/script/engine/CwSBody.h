// Typed register code: what a function of a script becomes when it is first called.
//
// A variable keeps its declared type for life, so most types are known before anything runs. Lowering uses that: names
// become places in a frame, operators become instructions for exactly these types, and what is not known until the
// script runs goes to a few general instructions. The loop in CwSRun.cpp runs the result. Errors, debuggers and
// clean-up parts cost nothing until they happen: they work from the tables beside the code.
//
// A frame is a row of cells of 8 bytes:
//     number parameters | given | value parameters | value locals | number locals | temporaries
// INTEGER, FLOAT and BOOL take one cell without any tag; everything else is a CwSValue in two. The frame of a called
// function begins among the temporaries of its caller, who puts the arguments straight into it; the result is left in
// its first cell.
#pragma once

#include "script/loading/CwSProgram.h"
#include "script/value/CwSValue.h"

#include <algorithm>
#include <bit>
#include <cstddef>
#include <cstdint>
#include <initializer_list>
#include <list>
#include <memory>
#include <string>
#include <string_view>
#include <tuple>
#include <vector>

struct CwSFuncDef;
struct CwSConstDef;

union [[gnu::may_alias]] CwSCell
{
    std::int64_t i;
    double f;
};

using CwSPlace = std::uint16_t; // of a cell in its frame
inline constexpr CwSPlace CwSNowhere = 0xFFFF;

// The instructions. `a`, `b` and `c` are places; "K" is a constant in the instruction. A comparison that jumps has its
// second operand as a place or, as "K", in `small`, a FLOAT in b and c as well.
//
// A step goes on from where the last one ended; "In" begins the way at a local variable, in c or for a grid with the
// step. Get and Set end the way with a number in a.
//
// A FLOAT takes longer through memory than to be calculated: "L" and "R" find their left or right operand, or the one
// that is not multiplied, where the instruction before has left its result.
//
// What calculates or compares with an ANY stands in front of the general instructions for it, and leaves them out where
// both values are numbers, or texts to compare: "Into" those that assign the result to a variable of that type as well.
// clang-format off
#define CWS_STEPS(X, kind) \
    X (At##kind) X (At##kind##In) X (Get##kind) X (Get##kind##In) X (Set##kind) X (Set##kind##In)
#define CWS_REAL(X, name) X (name) X (name##L) X (name##R)
#define CWS_INSTRUCTIONS(X) \
    X (Nop) X (Exit) X (Prepare) X (Enter) \
    /* numbers: a = b op c, or a = b op k */ \
    X (Move) X (LoadK) X (Not) \
    X (AddI) X (SubI) X (MulI) X (DivI) X (ModI) X (AddIK) X (SubIK) X (MulIK) X (DivIK) X (ModIK) \
    X (MulAddI) X (MulAddIK) X (MulAddKK) /* b * c + d */ \
    X (ToFloat) CWS_REAL (X, AddF) CWS_REAL (X, SubF) CWS_REAL (X, MulF) CWS_REAL (X, DivF) X (ModF) \
    X (AddFK) X (AddFKL) X (SubFK) X (SubFKL) X (MulFK) X (MulFKL) X (DivFK) X (DivFKL) \
    X (IntoKF) X (IntoKFL) /* k / b */ \
    CWS_REAL (X, MulAddF) CWS_REAL (X, SubMulF) /* b * c + d, d - b * c */ \
    X (AndI) X (OrI) X (AndIK) X (Calculate) \
    X (ShareIK) X (RestIK) /* DivIK by two to the power of c, and ModIK with k + 1 being such a number */ \
    X (LessI) X (EqualI) X (EqualIK) X (LessF) X (EqualF) /* and Not for their opposites */ \
    X (OperateAnyI) X (OperateAnyF) X (OperateAnyFK) X (OperateAnyIK) \
    X (OperateAnyIInto) X (OperateAnyFInto) X (OperateAnyFKInto) X (OperateAnyIKInto) \
    X (CompareAnyIK) X (CompareAnyTextK) X (CompareAnyValue) \
    /* the same, and what the jump behind the general one does */ \
    X (JumpAnyIK) X (JumpAnyTextK) X (JumpAnyValue) \
    /* jumps */ \
    X (Jump) X (JumpTrue) X (JumpFalse) \
    X (JumpLess) X (JumpLessEqual) X (JumpEqual) X (JumpNotEqual) \
    X (JumpLessK) X (JumpLessEqualK) X (JumpGreaterK) X (JumpGreaterEqualK) X (JumpEqualK) X (JumpNotEqualK) \
    X (JumpBits) X (JumpNoBits) X (JumpModEqualK) X (JumpModNotEqualK) \
    X (JumpLessF) X (JumpLessEqualF) X (JumpLessFK) X (JumpLessEqualFK) X (JumpGreaterFK) X (JumpGreaterEqualFK) \
    X (JumpBool) X (JumpGiven) \
    X (ForNext) X (ForNextK) X (ForNextStep) X (ForTest) X (ForStep) \
    /* values: places of temporaries are written without a look at what is there, those of variables are not */ \
    X (Copy) X (CopyK) X (Take) X (Free) X (BoxI) X (BoxF) X (BoxB) X (Wrap) X (Unbox) \
    X (Assign) X (AssignK) X (AssignTaken) X (Init) \
    X (Convert) X (Operate) X (Compare) X (Join) X (Append) X (AppendAt) X (LengthenAt) X (ValueList) \
    X (SameText) X (SameTextK) X (LessText) X (JumpSameText) X (JumpSameTextK) X (JumpLessText) \
    X (SelectText) \
    /* the way to a stored value: each step goes on from where the last one ended */ \
    X (AtPlace) X (AtGlobal) X (AtArrays) X (AtMap) X (AtName) X (AtIndex) \
    /* the commonest steps, to what b says, in a grid b and c */ \
    CWS_STEPS (X, List) CWS_STEPS (X, Array) CWS_STEPS (X, Grid) CWS_STEPS (X, Member) \
    CWS_STEPS (X, MapText) CWS_STEPS (X, MapNumber) CWS_STEPS (X, MapFloat) CWS_STEPS (X, MapConst) \
    /* the end of the way */ \
    X (GetNumber) X (GetGlobal) X (GetValue) X (GetHeld) X (AssignHeld) \
    X (SetNumber) X (SetGlobal) X (SetValue) X (SetTaken) X (SetAny) X (AssignAt) \
    X (AddAtI) X (AddAtIK) X (SubAtI) X (AddAtF) X (SubAtF) \
    X (SystemGet) X (SystemSet) X (Constant) \
    /* calls */ \
    X (Call) X (CallBuiltin) X (CallMethod) X (Length) X (CharCode) X (Letter) X (Piece) \
    X (TypeAt) X (Find) X (Count) X (CountIn) X (ListAdd) X (ListRemove) \
    X (HasText) X (HasNumber) X (HasFloat) X (HasKey) \
    X (JumpText) X (JumpNumber) X (JumpFloat) /* a: the key, c: true to jump when it is there, which leaves its value */ \
    X (JumpTextIn) X (JumpNumberIn) X (JumpFloatIn) /* b: the map */ \
    X (ReturnNothing) X (ReturnNumber) X (ReturnValue) \
    X (ReturnCell) X (ReturnK) /* a number, from a function without values */ \
    X (Ask) /* a built-in whether it has another call; then goes a instructions back */ \
    /* errors, clean-up parts, loops over containers */ \
    X (Raise) X (Try) X (Catch) X (EndCleanup) X (CleanupFailed) X (End) X (SetCallback) X (CheckCallback) \
    X (FinishNote) X (FinishCheck) X (Events) \
    X (EachStart) X (EachNext) X (EachAgain) /* back to where the loop begins */ \
    /* in programs that measure themselves: notes the time; records what has passed since */ \
    X (Mark) X (Measure) \
    /* where a debugger is there: in front of each statement */ \
    X (Debug) \
    /* a function of another script file */ \
    X (CallInFile)
// clang-format on

enum class CwSOp : std::uint16_t
{
#define CWS_NAME(name) name,
    CWS_INSTRUCTIONS (CWS_NAME)
#undef CWS_NAME
};

// A form of an instruction is found by its distance in the list, which is the same for all that have this form.
enum CwSForm : int
{
    CwSTakesLeft = 1, // "L" and "R"
    CwSTakesRight = 2,
    CwSJumping = 3, // of a comparison
    CwSInto = 4,
    CwSFromVariable = 1, // of a step: "In"
    CwSGetting = 2,
    CwSSetting = 4,
    CwSStepForms = 6
};
constexpr int CwSDistance (CwSOp from, CwSOp to) noexcept
{
    return static_cast<int> (to) - static_cast<int> (from);
}
constexpr CwSOp CwSFormOf (CwSOp op, int distance) noexcept
{
    return static_cast<CwSOp> (static_cast<int> (op) + distance);
}

// Whoever changes the order of the list is told here when something counts on it.
consteval bool CwSAreFormsInOrder ()
{
    using enum CwSOp;
    const auto areApart = [] (int distance, std::initializer_list<CwSOp> ops)
    {
        const auto isWrong = [=] (CwSOp one, CwSOp next) { return CwSDistance (one, next) != distance; };
        return std::adjacent_find (ops.begin (), ops.end (), isWrong) == ops.end ();
    };
    return static_cast<int> (CwSOperator::Mod) - static_cast<int> (CwSOperator::Add) == CwSDistance (AddI, ModI) &&
           areApart (1, {AddI, SubI, MulI, DivI, ModI}) && areApart (1, {AddIK, SubIK, MulIK, DivIK, ModIK}) &&
           areApart (3, {AddF, SubF, MulF, DivF, ModF}) && areApart (2, {AddFK, SubFK, MulFK, DivFK, IntoKF}) &&
           areApart (CwSTakesLeft, {AddF, AddFL, AddFR}) && areApart (CwSTakesLeft, {AddFK, AddFKL}) &&
           areApart (CwSTakesLeft, {IntoKF, IntoKFL, MulAddF, MulAddFL, MulAddFR, SubMulF, SubMulFL, SubMulFR}) &&
           areApart (1, {SameText, SameTextK, LessText, JumpSameText, JumpSameTextK, JumpLessText}) &&
           areApart (1, {OperateAnyI, OperateAnyF, OperateAnyFK, OperateAnyIK, OperateAnyIInto, OperateAnyFInto,
                         OperateAnyFKInto, OperateAnyIKInto, CompareAnyIK, CompareAnyTextK, CompareAnyValue,
                         JumpAnyIK, JumpAnyTextK, JumpAnyValue}) &&
           areApart (CwSStepForms,
                     {AtList, AtArray, AtGrid, AtMember, AtMapText, AtMapNumber, AtMapFloat, AtMapConst}) &&
           areApart (1, {AtList, AtListIn, GetList, GetListIn, SetList, SetListIn}) &&
           areApart (1, {HasText, HasNumber, HasFloat, HasKey}) && areApart (1, {JumpText, JumpNumber, JumpFloat}) &&
           areApart (1, {JumpTextIn, JumpNumberIn, JumpFloatIn});
}
static_assert (CwSAreFormsInOrder ());

struct CwSInstruction
{
    CwSOp op = CwSOp::Nop;
    CwSPlace a = 0, b = 0, c = 0;
    struct Jump
    {
        std::int32_t distance, small;
    };
    union
    {
        std::int64_t k = 0;
        double f;
        const void* p;
        Jump jump; // the distance counts from this instruction
    };

    // The one that a jump compares with.
    double RealConstant () const noexcept
    {
        return std::bit_cast<double> (static_cast<std::uint64_t> (c) << 48 | static_cast<std::uint64_t> (b) << 32 |
                                      static_cast<std::uint32_t> (jump.small));
    }
};
static_assert (sizeof (CwSInstruction) == 16);

// An operand of an instruction that takes many.
struct CwSOperand
{
    enum class Kind : std::uint8_t
    {
        None, // an argument that is left out
        Integer,
        Float,
        Bool,
        Value, // from here on, they are values as they stand
        Owned, // the instruction has to release it
        Literal
    };
    Kind kind = Kind::None;
    bool isWrapped = false; // it goes to a parameter of type ANY
    CwSPlace place = 0;
    const CwSValue* literal = nullptr;
};
using CwSOperands = std::vector<CwSOperand>;

struct CwSBuiltinCall
{
    const CwSFuncDef* record = nullptr; // null for a method that is chosen by the type of the receiver
    std::string_view name;
    CwSOperands operands; // one for each parameter, then the further ones; without a record, as the call has them
    std::vector<std::string_view> names {}; // of those, if any has one
    bool isPrivileged = false;              // CALLZRP
    bool servesEvents = false;              // the function for events is called before the script goes on
    CwSTypeDesc result;                     // what the code behind the call counts on; VOID: anything
    CwSType resultCode = CwSType::Void;
};

// The type that a value must get, and what to say above the error when it cannot.
struct CwSConversion
{
    CwSTypeDesc type;
    std::string explanation;
};

// A step on the way to a stored value that has to know names, for its messages.
struct CwSStep
{
    const CwSVarAccess* access;
    std::size_t element;
    bool create = false; // missing entries of a map
    CwSTypeDesc type;    // AtMember: of the structure
    std::uint32_t member = 0;
    CwSPlace variable = 0;         // where the way starts
    const CwSValue* key = nullptr; // AtMapConst: a text
};

// The texts of a SELECT that follow each other, and where they lead to. Most are told apart by their hashes alone.
struct CwSTextChoice
{
    const CwSText* text;
    std::uint32_t hash;
    std::int32_t distance; // from the instruction
};
using CwSTextChoices = std::vector<CwSTextChoice>;

// How a loop over a container hands over an element.
enum class CwSEachTo : std::int32_t
{
    Temporary, // whose old content is none
    Variable,
    Number
};

inline void CwSGiveElement (const CwSValue& element, CwSCell* target, CwSEachTo to) noexcept
{
    switch (to)
    {
    case CwSEachTo::Temporary: new (target) CwSValue (element); break;
    case CwSEachTo::Variable: reinterpret_cast<CwSValue&> (*target) = element; break;
    case CwSEachTo::Number: target->i = element.GetInteger (); break;
    }
}

// What a loop over a container needs to know.
struct CwSEach
{
    CwSTypeDesc variable;
    bool hasStartNode;
    bool isRepository; // the link itself moves from line to line
};

// What a measured step was.
struct CwSMeasured
{
    int kind;
    std::string name; // of the called function
};

// An error of the script itself, known before it runs.
struct CwSKnownError
{
    int id;
    std::string text;
    bool isCatchable = false;
    std::string explanation; // a line above the error
};

struct CwSGlobal
{
    std::string name;
    CwSValue value;
    CwSTypeDesc type;
    bool isConst = false;
    std::string file;
    std::uint32_t line = 0;
};

struct CwSBody
{
    struct Statement
    {
        std::int32_t from, to;
        const CwSStmnt* node;
    };

    enum class RegionKind : std::uint8_t
    {
        Catch,
        CatchAll,
        Finally,   // also runs after END
        Release,   // of what USING holds
        InCleanup, // a part of a clean-up part that must not keep the rest from running
        Pass       // of a counting loop: its variable goes on to the next number, also when the pass fails
    };
    struct Region
    {
        std::int32_t from, to, handler;
        RegionKind kind;
        CwSPlace state = CwSNowhere; // of the clean-up part: where the reason for coming is noted
        CwSPlace kept = CwSNowhere;  // and what was said about it
        // Pass: `state` is the variable, or `handler` the instruction that leads to a global one; `kept` is the step.
    };

    // The value temporaries in use, linked from the newest to the oldest.
    struct Held
    {
        CwSPlace place;
        std::int32_t older;
    };

    struct Name
    {
        std::string_view name;
        CwSTypeDesc type;
        CwSPlace place;
        std::int32_t from, to;
    };

    std::vector<CwSInstruction> code;
    std::vector<const CwSObject*> nodes; // per instruction: where its error points
    std::vector<std::int32_t> held;      // per instruction: into `holders`, or -1
    std::vector<Held> holders;
    std::vector<Statement> statements; // outer before inner
    std::vector<Region> regions;       // inner before outer
    std::vector<Name> names;           // variables, for tools

    std::size_t start = 0;                 // of the code
    CwSPlace valuesFrom = 0, valuesTo = 0; // the lasting values of a frame
    std::uint32_t cells = 0;
    CwSPlace breakOnError = CwSNowhere, lastErrorNumber = CwSNowhere, lastErrorText = CwSNowhere;
    CwSPlace scope = CwSNowhere; // see CwSScope

    // What the instructions point at. Most functions need few of them, and an empty list takes no memory.
    std::tuple<std::list<CwSValue>, std::list<CwSOperands>, std::list<CwSBuiltinCall>, std::list<CwSStep>,
               std::list<CwSKnownError>, std::list<CwSEach>, std::list<CwSTextChoices>, std::list<CwSTypeDesc>,
               std::list<CwSConversion>, std::list<CwSMeasured>>
        kept;
};

struct CwSScriptFunction
{
    const CwSInstruction* start = nullptr; // the one instruction Prepare until the function is first called
    std::uint32_t cells = 0;               // that the frame takes
    const CwSFunc* node = nullptr;
    const CwSLoadedFile* file = nullptr;
    std::unique_ptr<CwSBody> body;
    mutable std::unique_ptr<CwSBody> outerCall; // calls it for a built-in; made for the first one

    // Where the arguments go follows from the declaration alone, so that callers can be lowered first.
    std::vector<CwSPlace> parameters;
    CwSPlace given = CwSNowhere; // one bit for each parameter that the call gives; only where some can be left out
    CwSPlace valuesFrom = 0, parametersEnd = 0;
};

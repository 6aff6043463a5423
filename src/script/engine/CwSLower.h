// Lowering: the syntax tree of one function becomes typed register code.
//
// Names and types are found out here, and errors that show before the code runs; CwSEmitter writes the instructions. An
// expression says, as a Value, where its result is and what is known of its type.
#pragma once

#include "script/engine/CwSCallTexts.h"
#include "script/engine/CwSCheck.h"
#include "script/engine/CwSEmit.h"
#include "script/engine/CwSFirstUses.h"
#include "script/engine/CwSMachine.h"

#include <functional>
#include <optional>
#include <string>
#include <string_view>
#include <unordered_map>
#include <vector>

struct CwSParam;
struct CwSSignature;

CwSValue CwSLiteralValue (const CwSLit& node); // not of a value list
const CwSFuncDef* CwSFindMethod (std::string_view name, CwSTypeDesc receiver);
std::size_t CwSCountDimensions (CwSTypeDesc type); // the indexes that lead to an element; 0 for what has none

class CwSLowerer
{
public:
    // Without a function, for a single expression.
    CwSLowerer (CwSMachine& machine, CwSScriptFunction* function);

    std::unique_ptr<CwSBody> Function ();
    std::unique_ptr<CwSBody> Expression (const CwSExpr& expression, CwSPlace top = 0);
    void FirstValue (const CwSExpr& expression, CwSTypeDesc type); // only to check it

    // An expression with the variables of a running function, for the frame of that one.
    std::unique_ptr<CwSBody> Watch (const CwSExpr& expression, const CwSBody& around, std::int32_t place);

private:
    explicit CwSLowerer (CwSLowerer&& before); // for another pass, which knows what the one before has found

    using Type = CwSEmitter::Type;
    using Value = CwSEmitter::Value;
    using Label = CwSEmitter::Label;
    using Temporaries = CwSEmitter::Temporaries;
    using At = CwSEmitter::At;
    using KeyKind = CwSEmitter::KeyKind;

    struct Variable
    {
        std::string_view name;
        CwSTypeDesc type;
        CwSPlace place = CwSNowhere;
        CwSGlobal* global = nullptr;
        const CwSVarDecl* declaration = nullptr;
        std::int32_t from = 0;
    };

    struct EngineVariable
    {
        std::string_view name;
        CwSPlace number; // for GetSystem and SetSystem
        CwSType type;
    };

    // Of the language, of the host, or of an extension library.
    struct Constant
    {
        CwSTypeDesc type;
        const CwSConstDef* record = nullptr;
        CwSExtensions::LibraryConstant ofLibrary {};
    };

    // A part of a function that must not be left without its clean-up part.
    struct Cleanup
    {
        struct Exit
        {
            std::int64_t id;
            Label* target;
            std::size_t depth; // of the clean-up parts around the target
        };
        CwSPlace state;
        Label start;
        std::vector<Exit> exits;
    };

    struct Loop
    {
        bool isFor;
        Label* end;
        std::size_t depth;
    };

    void Discard (const CwSExpr& expression); // runs it, but nobody wants the value
    template <class... Arguments>
    Value Raise (int id, const CuPattern<Arguments...>& pattern, Arguments&&... arguments)
    {
        return RaiseText (id, CuFormat (pattern, arguments...));
    }
    Value RaiseText (int id, std::string text, std::string explanation = {});
    void ForbidInCallback (int id, const CuText& text);

    // For programs that measure themselves. Other programs have no start of a step, and then nothing is recorded.
    CwSPlace StartStep ();
    void RestartStep (CwSPlace start);
    void EndStep (CwSPlace start, int kind, std::string_view name = {});
    std::string MeasuredName (const CwSFuncCall& call);

    // Who wants to hear what is wrong; null when the code shall run.
    CwSCheck* Check () const noexcept
    {
        if (machine_.check)
            machine_.check->node = code_.Node ();
        return machine_.check;
    }
    static CwSCheck::Operand Seen (const Value& value) { return {value.type, value.literal}; }

    void LowerWhole (const CwSFunc& node);
    void Prologue ();
    void Default (const CwSVarDecl& parameter, std::size_t number);
    void SystemVariables ();

    // ---- Names
    Variable* FindLocal (std::string_view name);
    std::optional<Variable> FindVariable (std::string_view name);
    static const EngineVariable* FindEngineVariable (const CwSVarAccess& access) noexcept;
    void Declare (const CwSVarDecl& declaration, bool isSetLater = false);
    void Declare (std::span<CwSVarDecl* const> locals);
    bool IsSetFirst (const CwSVarDecl& declaration);
    void CheckCollision (const CwSVarDecl& declaration, const CuText& collision, const std::string& explanation = {});
    void Undeclare (std::size_t count);
    void Forget (std::size_t count);

    // ---- Expressions: CwSLowerExpr.cpp
    Value Lower (const CwSExpr& expression, CwSPlace wanted = CwSNowhere);
    Type TypeOf (const CwSExpr& expression);
    static Type Combine (CwSOperator op, const Type& left, const Type& right);
    Value LowerCond (const CwSCondExpr& node, CwSPlace wanted);
    Value LowerTerms (std::span<const CwSTerm> terms, CwSPlace wanted);
    Value LowerLiteral (const CwSLit& node);
    Value Arithmetic (CwSOperator op, Value left, Value right, Temporaries& used, CwSPlace wanted);
    Value General (CwSOp op, CwSOperator code, Value left, Value right, Temporaries& used, const Type& result);
    void CheckPieces (std::span<const Value> pieces) const;
    Value JoinPieces (std::span<const Value> pieces, Temporaries& used);
    static bool IsJoin (CwSOperator op, const Type& left, const Type& right);
    bool JoinsInSteps (std::span<const CwSTerm> terms);

    // Brings a value to a place, in a given type. The place is a temporary or a number.
    void Into (const CwSExpr& expression, CwSTypeDesc type, CwSPlace place, std::string_view explanation = {});
    static CwSPlace PlaceFor (const Type& value, CwSTypeDesc type, CwSPlace place);
    static std::optional<CwSValue> ConvertedLiteral (const Value& value, CwSTypeDesc type);
    void Put (Value value, CwSTypeDesc type, CwSPlace place, std::string_view explanation = {});
    void Store (Value value, const Variable& variable); // into a local variable
    static bool IsSame (const Type& type, CwSTypeDesc wanted);
    static const CwSExpr& WithoutBrackets (const CwSExpr& expression);
    static const CwSLit* SingleLiteral (const CwSExpr& expression);

    // ---- Comparisons and conditions: CwSLowerCondition.cpp
    bool AreBools (std::span<const CwSTerm> terms);
    Value LowerLogic (std::span<const CwSTerm> terms, const CwSExpr& node, CwSPlace wanted);
    static Type NumberType (const Value& left, const Value& right);
    Value LowerRelation (const CwSRelExpr& node, CwSPlace wanted);
    Value Relation (CwSOperator op, Value left, Value right, Temporaries& used, CwSPlace wanted);
    Value LowerNot (const CwSPrim& node, CwSPlace wanted);
    void JumpOn (const CwSExpr& condition, bool when, Label& target);
    void JumpOnStep (const CwSExpr& condition, bool when, Label& target, int kind);
    void JumpOnRelation (const CwSRelExpr& node, bool when, Label& target);

    // ---- Variables and elements: CwSLowerAccess.cpp
    Value LowerAccess (const CwSVarAccess& access, CwSPlace wanted);
    std::optional<Constant> FindConstant (std::string_view name) const;
    bool IsConstant (std::string_view name); // of these, or declared in the script
    Value ReadConstant (const Constant& constant);
    const CwSValue* FixedValue (const Constant& constant); // null when there is none, which is raised
    void CheckGlobal ();
    Type TypeOfAccess (const CwSVarAccess& access);
    Type TypeOfElement (const Type& base, const CwSAccessElem& element, bool isFirst) const;
    struct Way
    {
        Type type;
        std::vector<Value> keys; // to be freed when the way's end has been used
        bool failed = false;
    };
    struct Keys
    {
        CwSOp op = CwSOp::AtIndex; // the step that takes them
        CwSPlace place = 0, column = 0;
        const CwSValue* text = nullptr; // a constant one
    };
    static KeyKind KindOf (CwSType key) noexcept;
    struct Key
    {
        KeyKind kind;
        CwSPlace place;
        Value value {}; // to be freed when the key has been used
    };
    Key LowerKey (const CwSExpr& expression, CwSType type);
    Keys LowerKeys (const CwSAccessElem& element, const Type& container, Way& way);
    std::optional<Value> FindStart (std::string_view name); // a global variable is a literal for it
    void ToMember (const Type& structure, std::string_view name, CwSStep& step);
    void ToElement (const Type& base, const CwSAccessElem& element, const Keys& keys, CwSStep& step);
    Way Reach (const CwSVarAccess& access, bool create);
    void FreeKeys (const Way& way);

    // ---- Calls: CwSLowerCall.cpp
    const CwSFuncDef* FindRecord (std::string_view name) const; // of a function that comes before the script's own
    Value LowerCall (const CwSFuncCall& call, CwSPlace wanted);
    Type TypeOfCall (const CwSFuncCall& call);
    static Type ResultOf (const CwSFuncDef& record);
    using Bits = std::vector<std::uint64_t>;                          // one for each parameter that a call gives
    using ChosenBits = std::vector<std::pair<std::size_t, CwSPlace>>; // where only the running script knows
    Value CallFunction (const CwSFuncCall& call, const CwSScriptFunction& function);
    CwSPlace PutChoice (const CwSExpr& argument, const CwSScriptFunction& function, std::size_t number,
                        CwSPlace frame, const std::string& explanation);
    bool CheckGiven (const CwSFuncCall& call, const CwSFunc& callee, const Bits& given, bool isTooMany);
    void EmitGiven (CwSPlace place, Bits given, const ChosenBits& chosen);
    Value CallInFile (const CwSFuncCall& call);
    Value CallBuiltin (const CwSFuncCall& call, const CwSFuncDef* record, CwSPlace wanted);
    enum class Given
    {
        No,
        Yes,
        Ready // in the type of its parameter
    };
    struct Argument
    {
        Value value;
        Given given = Given::No;
    };
    std::optional<std::vector<Argument>> LowerArguments (const CwSFuncCall& call, const CwSFuncDef* record);
    bool LowerArgument (const CwSFuncCall& call, std::size_t number, const CwSSignature& signature, std::size_t place,
                        Argument& argument);
    bool AddOperands (CwSBuiltinCall& builtin, const CwSFuncCall& call, std::span<Argument> arguments);
    void EmitCall (CwSOp op, const CwSBuiltinCall& call, CwSPlace place);
    bool IsInEngine (const CwSFuncDef* record) const noexcept // a program that measures itself sees its calls
    {
        return record && record->flags & CwSFuncDef::InEngine && !machine_.IsMeasured ();
    }
    std::optional<Value> CallDirectly (const CwSFuncCall& call, const CwSFuncDef& record);
    std::optional<Value> GetOrDefault (const CwSFuncCall& call);
    std::optional<Value> Calculate (const CwSFuncCall& call, const CwSFuncDef& record, CwSPlace wanted);
    bool CheckArgument (const CwSFuncCall& call, std::size_t argument);
    bool IsNoArgument (const CwSExpr& argument);
    const CwSCondExpr* FindChoice (const CwSExpr& argument);
    void LowerChoice (const CwSExpr& argument, const std::function<void (const CwSExpr*)>& take);
    Value LowerOptional (const CwSExpr& argument, const CwSParam& parameter, std::string_view explanation);

    Value Converted (const Value& value, CwSTypeDesc type, std::string_view explanation);

    // Nothing, after an error that is raised, when the arguments do not fit.
    template <class NameOf>
    std::optional<std::vector<std::size_t>> MatchArguments (const CwSFuncCall& call, std::size_t parameters,
                                                            NameOf nameOf);

    // ---- Statements: CwSLowerStmnt.cpp
    void Lower (CwSStmnts statements);
    void Lower (const CwSStmnt& statement);
    void LowerIf (const CwSIf& node);
    void LowerSelect (const CwSSelect& node);
    std::optional<Value> CaseValue (const CwSExpr& condition);
    const CwSValue* JumpOnCase (const Value& selector, const CwSExpr& condition, Label& target, bool isFirst);
    void LowerLoop (const CwSLoop& node);
    void LowerFor (const CwSFor& node);
    struct Count // what a counting loop runs on
    {
        CwSPlace counter, step; // a step of 1 has a place, but `isOne` is all that most code needs
        bool isOne;
    };
    void LowerCount (const CwSFor& node, const Variable& variable);
    void LowerPlainCount (const CwSFor& node, const Count& count, const Value& last, CwSPlace lastPlace,
                          std::int32_t from, Label& end);
    void LowerPasses (const CwSFor& node, const Count& count, std::int32_t global, Label& end);
    void LowerEach (const CwSFor& node, const Variable& variable);
    void LowerForCondition (const CwSFor& node, Label& end);
    void LowerBlock (const CwSBlock& node);

    // ---- Assignments: CwSLowerAssign.cpp
    void LowerAssign (const CwSAssign& node);
    void AssignSystem (const EngineVariable& variable, const CwSAssign& node);
    void AssignElement (const CwSAssign& node);
    bool AddInPlace (CwSOperator op, const Value& value, const Type& target);
    void AssignLocal (const CwSAssign& node, const Variable& variable);
    void LowerAppend (const CwSAssign& node, CwSPlace place);
    static bool Appends (const Type& target, const Type& piece);
    bool Lengthens (const CwSAssign& node);
    void LowerLengthen (const CwSAssign& node);

    // ---- Errors, clean-up parts and RETURN: CwSLowerCleanup.cpp
    void LowerTry (const CwSTry& node);
    void LowerUsing (const CwSUsing& node);
    void LowerReturn (const CwSStmnt& statement);
    void EmitReturn (CwSPlace place);
    void FinallyPart (Cleanup& cleanup, std::int32_t from);
    void EndCleanup (Cleanup& cleanup, CwSPlace kept);
    void GoOn (Cleanup& cleanup);
    void Exit (Label& target, std::size_t depth);

    CwSMachine& machine_;
    CwSScriptFunction* function_;
    CwSEmitter code_;

    std::vector<Variable> variables_;
    // Where the first `indexed_` variables are, by their names; used once there are many.
    std::unordered_map<std::string_view, std::vector<std::size_t>, CuNameHash, CuNameEqual> places_;
    std::size_t indexed_ = 0;
    std::optional<CwSFirstUses> firstUses_;
    CwSPlace resultPlace_ = CwSNowhere; // of a RETURN that has to wait for clean-up parts

    std::vector<Loop> loops_;
    std::vector<Cleanup*> cleanups_;
    Label functionEnd_, functionReturn_;
    Label *finallyEnd_ = nullptr, *finallyReturn_ = nullptr; // inside FINALLY

    // System variables of a function exist where it names them, and for debuggers. The first time one is found,
    // lowering starts again.
    enum SystemVariable : unsigned
    {
        BreakOnError = 1,
        LastErrorNum = 2,
        LastErrorText = 4,
        BreakOnFinish = 8,
        Scope = 16 // what built-ins keep with the call
    };
    unsigned named_ = 0, known_ = 0;
    CwSPlace breakOnFinish_ = CwSNowhere;
    // Events wait for the end of an assignment: their function may change the same variable.
    bool isAssigning_ = false, takesTime_ = false;
};

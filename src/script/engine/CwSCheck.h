// Checks a script without running it.
//
// Every function is lowered, as before its first call, and what lowering finds wrong is noted here instead of being
// raised when the code runs. Operators and conversions decide while a script runs; here they are tried on the first
// values of the types that meet. Where a type is not known, nothing is said: a finding is an error that would happen.
#pragma once

#include "base/CuFormat.h"
#include "script/engine/CwSMachine.h"
#include "script/parser/CwSMsg.h"

#include <optional>
#include <span>
#include <string>
#include <string_view>
#include <vector>

class CwSCheck
{
public:
    using Type = std::optional<CwSTypeDesc>; // nothing: not known before the script runs

    // With an engine that runs nothing meanwhile. The thread must have no message waiting.
    explicit CwSCheck (CwScript& engine);
    ~CwSCheck ();
    CwSCheck (const CwSCheck&) = delete;
    CwSCheck& operator= (const CwSCheck&) = delete;

    // All functions of a program and the first values of its globals. False when its files do not fit together, so that
    // nothing more can be said. It is taken to run in the directory of its main file.
    bool CheckProgram (const CwSProgram& program, std::string_view mainFile);

    std::vector<CwSMsg> messages;

    // ---- For the machine and lowering

    const CwSObject* node = nullptr; // where findings point

    // A finding, ready to be read. Gives false, as the failure that it stands for.
    bool Error (int id, std::string line, const CwSObject* where);
    static std::string Context (std::string source); // " at "x"" as the beginning of a line

    // An error that is raised when the code runs.
    void Raised (int id, std::string_view text, std::string_view explanation);

    // A value that meets another one, or a type. Without a literal, its type is all that is known.
    struct Operand
    {
        Type type;
        const CwSValue* literal = nullptr;
    };
    void Operator (CwSOperator op, const Operand& left, const Operand& right);
    void Conversion (const Operand& value, CwSTypeDesc type, std::string_view explanation);
    void Member (const Type& base, const CwSStep& step);
    void Index (const Type& base, const CwSStep& step, std::span<const Type> keys);
    void Each (const Operand& container, const CwSEach& each);
    CwSValue ValueList (std::span<const Operand> items) const;

    void Call (const CwSFuncDef& record);
    void CallInFile (const CwSFuncCall& call, std::span<const Operand> arguments);
    void Unnamed (std::size_t position);
    void Cases (const CwSSelect& select, std::span<const CwSValue* const> values);
    void Declaration (std::string_view name); // which something else may have as well
    bool FirstValue (const CwSVarDecl& declaration, CwSValue& value);
    void DefinedAgain (const CwSVarDecl& declaration, const CwSGlobal& first);
    void OtherValue (const CwSVarDecl& declaration, std::string_view text);
    void KnownStruct (const CwSStructDecl& declaration); // of the same name and members

    // The errors since then are caught by a CATCHALL.
    void Suppress (std::size_t since);

private:
    template <class... Arguments>
    void Notice (int code, const CuText& pattern, Arguments&&... arguments)
    {
        AddNotice (code, CuFormat (pattern, arguments...));
    }
    void AddNotice (int code, std::string_view text);
    template <class Work>
    void Try (Work work);
    static bool Example (const Operand& operand, CwSValue& value);
    void CheckArguments (const CwSFunc& function, std::span<const Operand> arguments);
    void CheckFunction (CwSScriptFunction& function);
    void CheckGlobals (const CwSProgram& program);
    void CheckUse (const CwSProgram& program);

    CwSMachine& machine_;
    std::string_view mainFile_;
};

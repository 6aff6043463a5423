// Finds variables that are declared and never read.
//
// Giving a value to a variable is no use of it. Changing a part of it is one, when others have the same object and see
// the change: the caller, for a parameter, or whoever the variable has got it from.
#pragma once

#include "base/CuStr.h"
#include "script/loading/CwSProgram.h"
#include "script/parser/CwSMsg.h"
#include "script/parser/CwSWalkTree.h"

#include <functional>
#include <string_view>
#include <unordered_map>
#include <vector>

class CwSUnusedNames : private CwSWalkTree
{
public:
    enum class Kind
    {
        Local = CwSWarning::UnusedLocal,
        Parameter = CwSWarning::UnusedParameter,
        Global = CwSWarning::UnusedGlobal
    };
    struct Name
    {
        const CwSVarDecl* declaration;
        Kind kind;
        std::string_view file;
        bool isUsed;
        bool isShared = false, isChanged = false; // in a part
    };

    explicit CwSUnusedNames (std::function<void (const Name&)> found) : found_ (std::move (found)) {}

    void Check (const CwSProgram& program);

private:
    void VisitFunc (CwSFunc& node) override;
    void VisitUsing (CwSUsing& node) override;
    void VisitBlock (CwSBlock& node) override;
    void VisitFor (CwSFor& node) override;
    void VisitAssign (CwSAssign& node) override;
    void VisitFuncCall (CwSFuncCall& node) override;
    void VisitVarAccess (CwSVarAccess& node) override;

    void Declare (const CwSVarDecl& declaration, Kind kind, bool isUsed = false);
    void Forget (std::size_t first); // and tell which were not used
    Name* Find (std::string_view name);
    void Use (std::string_view name);

    std::function<void (const Name&)> found_;
    std::vector<Name> names_; // the globals first, then those of the function
    std::unordered_map<std::string_view, std::size_t, CuNameHash, CuNameEqual> globals_;
    std::string_view file_;
};

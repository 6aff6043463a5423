// Finds the variables of a function that get a value before anybody looks at them, as in
//     DIM ls AS LIST OF STRING
//     ls = SplitString (s)
// The list that the declaration promises would only be thrown away, so nobody has to make it.
#pragma once

#include "base/CuStr.h"
#include "script/parser/CwSWalkTree.h"

#include <string_view>
#include <unordered_map>
#include <vector>

class CwSFirstUses final : private CwSWalkTree
{
public:
    // For a function in which a failed statement ends the list that it stands in, so without BREAKONERROR.
    explicit CwSFirstUses (const CwSFunc& function);

    bool IsAssignment (std::string_view variable) const;

private:
    void VisitStmntList (CwSStmnts statements) override;
    void VisitFor (CwSFor& node) override;
    void VisitAssign (CwSAssign& node) override;
    void VisitVarAccess (CwSVarAccess& node) override;
    void Use (std::string_view variable, bool isAssignment);

    // For each variable, the list with the assignment that comes first; null when a look at it may come before. All
    // further uses must lie inside of that list: it is entered at its start only.
    std::unordered_map<std::string_view, const CwSStmnt*, CuNameHash, CuNameEqual> lists_;
    std::vector<const CwSStmnt*> open_; // the lists around the current place
    bool isCleanup_ = false;            // which goes on behind an error
};

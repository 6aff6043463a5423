/*
 * Walks the body and then the FINALLY part, and notes for each variable the statement list whose
 * assignment comes first. A later use outside of that list, or a first use that is no assignment,
 * leaves null instead.
 */
#include "script/engine/CwSFirstUses.h"

#include <algorithm>

CwSFirstUses::CwSFirstUses (const CwSFunc& function)
{
    VisitStmntList (function.body);
    isCleanup_ = true;
    VisitStmntList (function.finallyPart);
}

bool CwSFirstUses::IsAssignment (std::string_view variable) const
{
    const auto found = lists_.find (variable);
    return found != lists_.end () && found->second;
}

void CwSFirstUses::Use (std::string_view variable, bool isAssignment)
{
    const auto [known, isFirst] =
        lists_.try_emplace (variable, isAssignment && !isCleanup_ ? open_.back () : nullptr);
    if (!isFirst && std::ranges::find (open_, known->second) == open_.end ())
        known->second = nullptr;
}

void CwSFirstUses::VisitStmntList (CwSStmnts statements)
{
    open_.push_back (statements.data ());
    CwSWalkTree::VisitStmntList (statements);
    open_.pop_back ();
}

void CwSFirstUses::VisitFor (CwSFor& node)
{
    Use (node.variable, false);
    CwSWalkTree::VisitFor (node);
}

void CwSFirstUses::VisitAssign (CwSAssign& node)
{
    // The value is visited before the target, as it is evaluated first: in x = x + 1 the look at x
    // comes before the assignment, so IsAssignment gives false.
    VisitExpr (node.value);
    if (node.op == CwSOperator::Assign && node.target->IsPlain ())
        Use (node.target->elements[0].name, true);
    else
        VisitVarAccess (*node.target);
}

void CwSFirstUses::VisitVarAccess (CwSVarAccess& node)
{
    Use (node.elements[0].name, false);
    CwSWalkTree::VisitVarAccess (node);
}

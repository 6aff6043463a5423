/*
 * Finds places in a function's loops where a local structure is put into a container, but the
 * variable gets no new object in that loop, so that each pass stores the same one. The walk
 * collects stores and renewals as it meets them, and at the end of a loop compares the two by
 * name. What remains goes to the caller, with pointers to nodes of the syntax tree, which must
 * therefore live longer.
 */
#include "script/engine/CwSSharedElements.h"

#include "base/CuStr.h"
#include "script/parser/CwSWalkTree.h"

#include <algorithm>
#include <span>

namespace
{
class Walk : public CwSWalkTree
{
public:
    std::vector<CwSSharedElement> found;

    explicit Walk (const CwSFunc& function) : function_ (function) {}

    void VisitStmntList (CwSStmnts statements) override
    {
        const std::size_t firstStored = stored_.size ();
        CwSWalkTree::VisitStmntList (statements);
        // After such a statement no pass follows that could store the object again, so the stores
        // of this list are forgotten.
        if (!statements.empty () && IsLastPass (statements.back ().type))
            stored_.resize (firstStored);
    }

private:
    void VisitLoop (CwSLoop& node) override
    {
        VisitPasses ([&] { CwSWalkTree::VisitLoop (node); });
    }
    void VisitFor (CwSFor& node) override
    {
        VisitPasses (
            [&]
            {
                // Must happen inside the visit: VisitPasses notes beforehand where the renewals of
                // this loop begin.
                renewed_.push_back (node.variable);
                CwSWalkTree::VisitFor (node);
            });
    }
    void VisitBlock (CwSBlock& node) override
    {
        for (const CwSVarDecl* const local : node.locals)
            renewed_.push_back (local->name);
        CwSWalkTree::VisitBlock (node);
    }
    void VisitAssign (CwSAssign& node) override
    {
        const std::span<CwSAccessElem> target = node.target->elements;
        // Only an index at the very end makes it a store: a[i] = s counts, a[i].b = s does not.
        if (node.target->IsPlain ())
            renewed_.push_back (target[0].name);
        else if (!target.back ().indices.empty ())
            Store (node, node.value);
        CwSWalkTree::VisitAssign (node);
    }
    void VisitFuncCall (CwSFuncCall& node) override
    {
        if (node.receiver && (CuStrIEqual (node.name, "Add") || CuStartsWith (node.name, "Insert")))
            for (const CwSNamedExpr& argument : node.arguments)
                Store (node, argument.expr);
        CwSWalkTree::VisitFuncCall (node);
    }

    template <class Visit>
    void VisitPasses (Visit visit)
    {
        const std::size_t firstStored = stored_.size (), firstRenewed = renewed_.size ();
        ++depth_;
        visit ();
        --depth_;
        const std::span<std::string_view> renewed = std::span (renewed_).subspan (firstRenewed);
        for (const CwSSharedElement& element : std::span (stored_).subspan (firstStored))
            if (std::ranges::none_of (renewed, [&] (auto name) { return CuStrIEqual (name, element.variable); }))
                found.push_back (element);
        // Each store is judged by its innermost loop only. Renewals stay, as they hold for the
        // outer loops too.
        stored_.resize (firstStored);
    }

    // Whether no loop goes on behind such a statement.
    bool IsLastPass (CwSStmntKind type) const noexcept
    {
        // Leaving one loop is enough only at depth 1; at depth 2 the outer one comes round again.
        const bool leavesLoop = type == CwSStmntKind::EndFor || type == CwSStmntKind::EndLoop;
        return type == CwSStmntKind::Return || type == CwSStmntKind::End || type == CwSStmntKind::EndAll ||
               (leavesLoop && depth_ == 1);
    }

    void Store (const CwSObject& node, const CwSExpr* value)
    {
        if (depth_ == 0 || !value || value->kind != CwSNodeKind::VarAccess)
            return;
        const CwSVarAccess& access = value->As<CwSVarAccess> ();
        const std::string_view name = access.elements[0].name;
        const auto isThis = [&] (const CwSVarDecl* local)
        { return local->type.Type () == CwSType::Struct && CuStrIEqual (local->name, name); };
        if (access.IsPlain () && std::ranges::any_of (function_.locals, isThis))
            stored_.push_back ({&node, name});
    }

    const CwSFunc& function_;
    std::vector<CwSSharedElement> stored_;  // in the loops that are open
    std::vector<std::string_view> renewed_; // variables that have got another object
    int depth_ = 0;
};
}

std::vector<CwSSharedElement> CwSFindSharedElements (const CwSFunc& function)
{
    Walk walk (function);
    walk.VisitStmntList (function.body);
    return std::move (walk.found);
}

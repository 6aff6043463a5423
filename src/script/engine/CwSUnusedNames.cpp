/*
 * Walks the syntax trees of a loaded program and tells found_ which variables are left unread.
 * Check declares the globals of all files before it visits a single function, so the order of the
 * files does not matter. A visitor that opens a scope notes the size of names_, declares what is
 * new, walks on, and has Forget cut the list back. So names_ is a stack with the globals at its
 * bottom.
 */
#include "script/engine/CwSUnusedNames.h"

namespace
{
// Anything but a literal, such as a call or another variable, may give an object that somebody
// else holds too.
bool isOfOthers (const CwSExpr* value) noexcept
{
    return value && value->kind != CwSNodeKind::Lit;
}
}

void CwSUnusedNames::Check (const CwSProgram& program)
{
    for (const CwSLoadedFile& file : program.files)
        for (const CwSVarDecl* const declaration : file.lists.variables)
        {
            file_ = file.path;
            // The index is taken before Declare appends, so it is the place that the name is about
            // to get. A second global of the same name enters neither container: Find needs
            // globals_.size () to be the number of globals in names_.
            if (globals_.try_emplace (declaration->name, names_.size ()).second)
                Declare (*declaration, Kind::Global);
        }
    for (const CwSLoadedFile& file : program.files)
    {
        file_ = file.path;
        VisitVarDeclList (file.lists.variables);
        for (CwSFunc* const function : file.lists.functions)
            VisitFunc (*function);
    }
    Forget (0);
}

void CwSUnusedNames::Declare (const CwSVarDecl& declaration, Kind kind, bool isUsed)
{
    names_.push_back ({&declaration, kind, file_, isUsed || declaration.isUnusedOk || declaration.isConst,
                       kind == Kind::Parameter || isOfOthers (declaration.value)});
}

void CwSUnusedNames::Forget (std::size_t first)
{
    for (std::size_t i = first; i < names_.size (); ++i)
        if (!names_[i].isUsed && !(names_[i].isShared && names_[i].isChanged))
            found_ (names_[i]);
    names_.resize (first, {});
}

CwSUnusedNames::Name* CwSUnusedNames::Find (std::string_view name)
{
    // Backwards, so that the innermost of equal names wins. With 5 globals and 2 locals this looks
    // at places 6 and 5 and leaves the rest to globals_.
    for (std::size_t i = names_.size (); i-- > globals_.size ();)
        if (CuStrIEqual (names_[i].declaration->name, name))
            return &names_[i];
    const auto global = globals_.find (name);
    return global == globals_.end () ? nullptr : &names_[global->second];
}

void CwSUnusedNames::Use (std::string_view name)
{
    if (Name* const known = Find (name))
        known->isUsed = true;
}

void CwSUnusedNames::VisitFunc (CwSFunc& node)
{
    const std::size_t outer = names_.size ();
    for (const CwSVarDecl* const parameter : node.parameters)
        Declare (*parameter, Kind::Parameter);
    for (const CwSVarDecl* const local : node.locals)
        Declare (*local, Kind::Local);
    CwSWalkTree::VisitFunc (node);
    Forget (outer);
}

void CwSUnusedNames::VisitUsing (CwSUsing& node)
{
    const std::size_t outer = names_.size ();
    for (const CwSUsingItem& item : node.items)
        if (item.declaration)
            Declare (*item.declaration, Kind::Local);
    CwSWalkTree::VisitUsing (node);
    Forget (outer);
}

void CwSUnusedNames::VisitBlock (CwSBlock& node)
{
    const std::size_t outer = names_.size ();
    for (const CwSVarDecl* const local : node.locals)
        Declare (*local, Kind::Local);
    CwSWalkTree::VisitBlock (node);
    Forget (outer);
}

// The loop itself uses its variable.
void CwSUnusedNames::VisitFor (CwSFor& node)
{
    const std::size_t outer = names_.size ();
    if (node.declaration)
        Declare (*node.declaration, Kind::Local, true);
    else
        Use (node.variable);
    CwSWalkTree::VisitFor (node);
    Forget (outer);
}

void CwSUnusedNames::VisitAssign (CwSAssign& node)
{
    CwSWalkTree::VisitVarAccess (*node.target); // its indexes are read
    if (Name* const target = Find (node.target->elements[0].name))
    {
        const bool isPart = !node.target->IsPlain ();
        // The flags only gather until Forget reads them, so a change of a part counts whether it
        // stands before or after the assignment that made the object shared.
        target->isChanged |= isPart && IsRefTypeCode (target->declaration->type.Type ());
        target->isShared |= !isPart && isOfOthers (node.value);
    }
    VisitExpr (node.value);
}

void CwSUnusedNames::VisitFuncCall (CwSFuncCall& node)
{
    CwSWalkTree::VisitFuncCall (node);
    // ParamIsDefault gets the name of a parameter as a string, in which the walk sees no variable.
    // Only a literal can be matched here.
    if (!CuStrIEqual (node.name, "ParamIsDefault") || node.arguments.empty ())
        return;
    const CwSExpr* const name = node.arguments[0].expr;
    if (name && name->kind == CwSNodeKind::Lit && name->As<CwSLit> ().type == CwSLitKind::String)
        Use (name->As<CwSLit> ().text);
}

void CwSUnusedNames::VisitVarAccess (CwSVarAccess& node)
{
    Use (node.elements[0].name);
    CwSWalkTree::VisitVarAccess (node);
}

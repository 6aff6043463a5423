/*
 * Walks a function's syntax tree depth first, by mutual recursion: a statement list leads to
 * VisitStmnt, which picks the operation for the kind of statement, and that hands its expressions
 * to VisitExpr and its nested statements back to VisitStmntList. Nested nodes are reached through
 * the virtual operations, so an override is called at whatever depth its kind of node occurs, and
 * one that does not call the base cuts off what lies below its node. The walk keeps no state and
 * changes nothing itself; the references are not const, so a walker may edit nodes in place.
 */
#include "script/parser/CwSWalkTree.h"

void CwSWalkTree::VisitExprList (CwSNodeList<CwSExpr> nodes)
{
    for (CwSExpr* const node : nodes)
        VisitExpr (*node);
}

void CwSWalkTree::VisitVarDeclList (CwSNodeList<CwSVarDecl> nodes)
{
    for (CwSVarDecl* const node : nodes)
        VisitVarDecl (*node);
}

void CwSWalkTree::VisitStmntList (CwSStmnts statements)
{
    for (CwSStmnt& statement : statements)
        VisitStmnt (statement);
}

void CwSWalkTree::VisitFunc (CwSFunc& node)
{
    VisitVarDeclList (node.parameters);
    VisitVarDeclList (node.locals);
    VisitStmntList (node.body);
    VisitStmntList (node.finallyPart);
}

void CwSWalkTree::VisitVarDecl (CwSVarDecl& node)
{
    VisitExpr (node.value);
}

void CwSWalkTree::VisitStmnt (CwSStmnt& node)
{
    switch (node.type)
    {
    case CwSStmntKind::Try: VisitTry (node.node->As<CwSTry> ()); break;
    case CwSStmntKind::Using: VisitUsing (node.node->As<CwSUsing> ()); break;
    case CwSStmntKind::If: VisitIf (node.node->As<CwSIf> ()); break;
    case CwSStmntKind::Select: VisitSelect (node.node->As<CwSSelect> ()); break;
    case CwSStmntKind::Block: VisitBlock (node.node->As<CwSBlock> ()); break;
    case CwSStmntKind::Loop: VisitLoop (node.node->As<CwSLoop> ()); break;
    case CwSStmntKind::For: VisitFor (node.node->As<CwSFor> ()); break;
    case CwSStmntKind::Assign: VisitAssign (node.node->As<CwSAssign> ()); break;
    case CwSStmntKind::Call: VisitFuncCall (node.node->As<CwSFuncCall> ()); break;
    // A return has no node type of its own: its node is the expression itself. The cast picks the
    // overload for pointers, which skips a null node, so a return without a value visits nothing.
    case CwSStmntKind::Return: VisitExpr (static_cast<CwSExpr*> (node.node)); break;
    // These kinds have nothing below them to visit. There is no default, so a kind that is missing
    // from this switch is passed over without a message.
    case CwSStmntKind::EndLoop:
    case CwSStmntKind::EndFor:
    case CwSStmntKind::End:
    case CwSStmntKind::EndAll: break;
    }
}

void CwSWalkTree::VisitExprStmnts (CwSExprStmnts& part)
{
    VisitExpr (part.condition);
    VisitStmntList (part.statements);
}

void CwSWalkTree::VisitTry (CwSTry& node)
{
    VisitStmntList (node.body);
    VisitStmntList (node.catchPart);
    VisitStmntList (node.successPart);
}

void CwSWalkTree::VisitUsing (CwSUsing& node)
{
    for (CwSUsingItem& item : node.items)
    {
        // An item without a declaration must have an acquiring call, since that pointer is
        // followed unchecked.
        if (item.declaration)
            VisitVarDecl (*item.declaration);
        else
            VisitFuncCall (*item.acquire);
        // The cleanup comes right after its own item: with two items the order is first item, its
        // cleanup, second item, its cleanup, then the body.
        VisitStmnt (item.cleanup);
    }
    VisitStmntList (node.body);
}

void CwSWalkTree::VisitIf (CwSIf& node)
{
    for (CwSExprStmnts& part : node.parts)
        VisitExprStmnts (part);
    VisitStmntList (node.elsePart);
}

void CwSWalkTree::VisitSelect (CwSSelect& node)
{
    VisitExpr (node.selector);
    for (CwSExprStmnts& part : node.cases)
        VisitExprStmnts (part);
    VisitStmntList (node.defaultPart);
}

void CwSWalkTree::VisitBlock (CwSBlock& node)
{
    VisitVarDeclList (node.locals);
    VisitStmntList (node.statements);
}

void CwSWalkTree::VisitLoop (CwSLoop& node)
{
    VisitExprStmnts (node.body);
}

void CwSWalkTree::VisitFor (CwSFor& node)
{
    if (node.declaration)
        VisitVarDecl (*node.declaration);
    // One list serves every form of the loop. Parts that a form does not have are null, and the
    // overload for pointers skips them.
    for (CwSExpr* const part : {node.container, node.startNode, node.start, node.end, node.step, node.condition})
        VisitExpr (part);
    VisitStmntList (node.body);
}

void CwSWalkTree::VisitAssign (CwSAssign& node)
{
    // The target goes straight to VisitVarAccess, so an override of VisitExpr does not meet it as
    // an expression, though it does meet the target's indices.
    VisitVarAccess (*node.target);
    VisitExpr (node.value);
}

void CwSWalkTree::VisitExpr (CwSExpr& node)
{
    // Only the operand of a term is visited; a walker that needs more of a term has to override
    // VisitExpr.
    const auto terms = [&] (std::span<CwSTerm> terms)
    {
        for (const CwSTerm& term : terms)
            VisitExpr (*term.operand);
    };
    switch (node.kind)
    {
    case CwSNodeKind::CondExpr:
        VisitExpr (node.As<CwSCondExpr> ().condition);
        VisitExpr (node.As<CwSCondExpr> ().thenPart);
        VisitExpr (node.As<CwSCondExpr> ().elsePart);
        break;
    case CwSNodeKind::OrExpr: terms (node.As<CwSOrExpr> ().terms); break;
    case CwSNodeKind::AndExpr: terms (node.As<CwSAndExpr> ().terms); break;
    case CwSNodeKind::AddExpr: terms (node.As<CwSAddExpr> ().terms); break;
    case CwSNodeKind::MulExpr: terms (node.As<CwSMulExpr> ().terms); break;
    case CwSNodeKind::RelExpr:
        VisitExpr (node.As<CwSRelExpr> ().left);
        VisitExpr (node.As<CwSRelExpr> ().right);
        break;
    case CwSNodeKind::Prim: VisitExpr (node.As<CwSPrim> ().operand); break;
    case CwSNodeKind::Lit:
        // A value list is the one literal that contains expressions; the others are leaves.
        if (node.As<CwSLit> ().type == CwSLitKind::ValueList)
            VisitExprList (node.As<CwSLit> ().items);
        break;
    case CwSNodeKind::VarAccess: VisitVarAccess (node.As<CwSVarAccess> ()); break;
    case CwSNodeKind::FuncCall: VisitFuncCall (node.As<CwSFuncCall> ()); break;
    default: break; // no expression
    }
}

void CwSWalkTree::VisitFuncCall (CwSFuncCall& node)
{
    if (node.receiver)
        VisitVarAccess (*node.receiver);
    VisitExpr (node.inFile);
    for (const CwSNamedExpr& argument : node.arguments)
        VisitExpr (argument.expr);
}

void CwSWalkTree::VisitVarAccess (CwSVarAccess& node)
{
    // Recursion ends here for an access whose elements have no indices.
    for (CwSAccessElem& element : node.elements)
        VisitExprList (element.indices);
}

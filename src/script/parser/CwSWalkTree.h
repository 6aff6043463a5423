// Walks through what is inside of functions: declarations, statements, expressions, in the order of the source.
//
// Each kind of node has an operation, which visits what the node holds. A walker overrides those that matter to it, and
// calls the base for the rest of the way.
#pragma once

#include "script/parser/CwSSyntaxTree.h"

class CwSWalkTree
{
public:
    virtual ~CwSWalkTree () = default;

    virtual void VisitFunc (CwSFunc& node);
    virtual void VisitVarDecl (CwSVarDecl& node);

    virtual void VisitStmntList (CwSStmnts statements);
    virtual void VisitStmnt (CwSStmnt& node);
    virtual void VisitExprStmnts (CwSExprStmnts& part);
    virtual void VisitTry (CwSTry& node);
    virtual void VisitUsing (CwSUsing& node);
    virtual void VisitIf (CwSIf& node);
    virtual void VisitSelect (CwSSelect& node);
    virtual void VisitBlock (CwSBlock& node);
    virtual void VisitLoop (CwSLoop& node);
    virtual void VisitFor (CwSFor& node);
    virtual void VisitAssign (CwSAssign& node);

    // Any expression; calls and accesses come to their own operations from here.
    virtual void VisitExpr (CwSExpr& node);
    virtual void VisitFuncCall (CwSFuncCall& node);
    virtual void VisitVarAccess (CwSVarAccess& node);

    // What may be absent.
    void VisitExpr (CwSExpr* node)
    {
        if (node)
            VisitExpr (*node);
    }
    void VisitExprList (CwSNodeList<CwSExpr> nodes);
    void VisitVarDeclList (CwSNodeList<CwSVarDecl> nodes);
};

#include "script/parser/CwSPrivateNames.h"

#include "base/CuStr.h"

#include <algorithm>
#include <atomic>
#include <string>
#include <unordered_map>
#include <vector>

namespace
{
struct NewName
{
    std::string_view text;
    int hidden = 0; // how many declarations around this place give the old name another meaning
};
using Names = std::unordered_map<std::string_view, NewName, CuNameHash, CuNameEqual>;

class Renaming
{
public:
    Renaming (CwSFileLists& file, CuMemPool& pool) : file_ (file), pool_ (pool)
    {
        // Unique in this process, so that engines can exchange structures.
        static std::atomic<std::uint64_t> count = 0;
        const std::string suffix = "#" + std::to_string (++count) + "#";
        const auto rename = [&] (auto& declarations, Names& names)
        {
            for (auto* const declaration : declarations)
                if (declaration->isPrivate)
                {
                    const std::string_view name = declaration->name;
                    declaration->name = pool.StrDup (std::string (name) + suffix);
                    names.emplace (name, NewName {declaration->name});
                }
        };
        Names structs;
        rename (file.structs, structs);
        rename (file.variables, variables_);
        rename (file.functions, functions_);
        for (const auto& [name, renamed] : structs)
            structs_.emplace_back (name, renamed.text);
    }

    void Run ()
    {
        if (structs_.empty () && variables_.empty () && functions_.empty ())
            return;
        for (CwSStructDecl* const declaration : file_.structs)
            Declarations (declaration->members);
        Declarations (file_.variables);
        for (CwSFunc* const function : file_.functions)
        {
            function->result.RenameStructs (structs_);
            Declarations (function->parameters);
            Declarations (function->locals);
            const Scope scope (*this);
            Hide (function->parameters);
            Hide (function->locals);
            Statements (function->body);
            Statements (function->finallyPart);
        }
    }

private:
    // Until its end, the names that were hidden since its start have another meaning.
    class Scope
    {
    public:
        explicit Scope (Renaming& renaming) : hidden_ (renaming.hidden_), size_ (hidden_.size ()) {}
        ~Scope ()
        {
            for (; hidden_.size () > size_; hidden_.pop_back ())
                --hidden_.back ()->hidden;
        }
        Scope (const Scope&) = delete;
        Scope& operator= (const Scope&) = delete;

    private:
        std::vector<NewName*>& hidden_;
        std::size_t size_;
    };
    void Hide (std::string_view name)
    {
        if (const auto renamed = variables_.find (name); renamed != variables_.end ())
        {
            ++renamed->second.hidden;
            hidden_.push_back (&renamed->second);
        }
    }
    void Hide (CwSNodeList<CwSVarDecl> declarations)
    {
        for (const CwSVarDecl* const declaration : declarations)
            Hide (declaration->name);
    }
    static void Rename (std::string_view& name, const Names& names)
    {
        if (const auto renamed = names.find (name); renamed != names.end () && !renamed->second.hidden)
            name = renamed->second.text;
    }

    void Declaration (CwSVarDecl* declaration)
    {
        if (!declaration)
            return;
        declaration->type.RenameStructs (structs_);
        Expression (declaration->value);
    }
    void Declarations (CwSNodeList<CwSVarDecl> declarations)
    {
        for (CwSVarDecl* const declaration : declarations)
            Declaration (declaration);
    }

    void Statements (CwSStmnts statements)
    {
        for (CwSStmnt& statement : statements)
            Statement (statement);
    }
    void Parts (std::span<CwSExprStmnts> parts)
    {
        for (CwSExprStmnts& part : parts)
        {
            Expression (part.condition);
            Statements (part.statements);
        }
    }
    void Statement (CwSStmnt& statement);
    void For (CwSFor& node);
    void Using (CwSUsing& node);
    void Expression (CwSExpr* node);
    void Expressions (CwSNodeList<CwSExpr> nodes)
    {
        for (CwSExpr* const node : nodes)
            Expression (node);
    }
    void Access (CwSVarAccess& node);
    void Call (CwSFuncCall& node);

    CwSFileLists& file_;
    CuMemPool& pool_;
    std::vector<std::pair<std::string, std::string>> structs_;
    Names variables_, functions_;
    std::vector<NewName*> hidden_;
};

void Renaming::Statement (CwSStmnt& statement)
{
    CwSObject* const node = statement.node;
    switch (statement.type)
    {
    case CwSStmntKind::Try:
        Statements (node->As<CwSTry> ().body);
        Statements (node->As<CwSTry> ().catchPart);
        Statements (node->As<CwSTry> ().successPart);
        break;
    case CwSStmntKind::Using: Using (node->As<CwSUsing> ()); break;
    case CwSStmntKind::If:
        Parts (node->As<CwSIf> ().parts);
        Statements (node->As<CwSIf> ().elsePart);
        break;
    case CwSStmntKind::Select:
        Expression (node->As<CwSSelect> ().selector);
        Parts (node->As<CwSSelect> ().cases);
        Statements (node->As<CwSSelect> ().defaultPart);
        break;
    case CwSStmntKind::Block:
    {
        CwSBlock& block = node->As<CwSBlock> ();
        Declarations (block.locals);
        const Scope scope (*this);
        Hide (block.locals);
        Statements (block.statements);
        break;
    }
    case CwSStmntKind::Loop: Parts ({&node->As<CwSLoop> ().body, 1}); break;
    case CwSStmntKind::For: For (node->As<CwSFor> ()); break;
    case CwSStmntKind::Assign:
        Access (*node->As<CwSAssign> ().target);
        Expression (node->As<CwSAssign> ().value);
        break;
    case CwSStmntKind::Call: Call (node->As<CwSFuncCall> ()); break;
    case CwSStmntKind::Return: Expression (static_cast<CwSExpr*> (node)); break;
    case CwSStmntKind::EndLoop:
    case CwSStmntKind::EndFor:
    case CwSStmntKind::End:
    case CwSStmntKind::EndAll: break;
    }
}

// The range is evaluated with the loop's variable in place.
void Renaming::For (CwSFor& node)
{
    const Scope scope (*this);
    Declaration (node.declaration);
    if (node.declaration)
        Hide (node.variable);
    else
        Rename (node.variable, variables_);
    for (CwSExpr* const part : {node.container, node.startNode, node.start, node.end, node.step, node.condition})
        Expression (part);
    Statements (node.body);
}

void Renaming::Using (CwSUsing& node)
{
    const Scope scope (*this);
    for (CwSUsingItem& item : node.items)
    {
        Declaration (item.declaration);
        Expression (item.acquire);
        if (item.declaration)
            Hide (item.declaration->name);
        Statement (item.cleanup);
    }
    Statements (node.body);
}

void Renaming::Expression (CwSExpr* node)
{
    if (!node)
        return;
    const auto terms = [&] (std::span<CwSTerm> terms)
    {
        for (const CwSTerm& term : terms)
            Expression (term.operand);
    };
    switch (node->kind)
    {
    case CwSNodeKind::CondExpr:
        Expression (node->As<CwSCondExpr> ().condition);
        Expression (node->As<CwSCondExpr> ().thenPart);
        Expression (node->As<CwSCondExpr> ().elsePart);
        break;
    case CwSNodeKind::OrExpr: terms (node->As<CwSOrExpr> ().terms); break;
    case CwSNodeKind::AndExpr: terms (node->As<CwSAndExpr> ().terms); break;
    case CwSNodeKind::AddExpr: terms (node->As<CwSAddExpr> ().terms); break;
    case CwSNodeKind::MulExpr: terms (node->As<CwSMulExpr> ().terms); break;
    case CwSNodeKind::RelExpr:
        Expression (node->As<CwSRelExpr> ().left);
        Expression (node->As<CwSRelExpr> ().right);
        break;
    case CwSNodeKind::Prim: Expression (node->As<CwSPrim> ().operand); break;
    case CwSNodeKind::Lit:
        if (node->As<CwSLit> ().type == CwSLitKind::ValueList)
            Expressions (node->As<CwSLit> ().items);
        break;
    case CwSNodeKind::VarAccess: Access (node->As<CwSVarAccess> ()); break;
    case CwSNodeKind::FuncCall: Call (node->As<CwSFuncCall> ()); break;
    default: break;
    }
}

void Renaming::Access (CwSVarAccess& node)
{
    for (CwSAccessElem& element : node.elements)
        Expressions (element.indices);
    Rename (node.elements[0].name, variables_);
}

void Renaming::Call (CwSFuncCall& node)
{
    if (node.receiver)
        Access (*node.receiver);
    else if (!node.inFile)
        Rename (node.name, functions_);
    Expression (node.inFile);
    for (const CwSNamedExpr& argument : node.arguments)
        Expression (argument.expr);
}
}

void RenamePrivateNames (CwSFileLists& file, CuMemPool& pool)
{
    Renaming (file, pool).Run ();
}

/*
 * Gives the private structures, variables and functions of a file new names and then puts these in
 * wherever the old ones are used. The constructor of `Renaming` changes the declarations and fills
 * one table for each kind. `Run` then walks members, variables and functions, and the overridden
 * visits replace names in types, calls and accesses. Local declarations can give a variable's name
 * another meaning, so scopes count for each renamed variable how many of them are open around the
 * current place.
 */
#include "script/parser/CwSPrivateNames.h"

#include "base/CuStr.h"
#include "script/parser/CwSWalkTree.h"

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

class Renaming : private CwSWalkTree
{
public:
    Renaming (CwSFileLists& file, CuMemPool& pool) : file_ (file), pool_ (pool)
    {
        // Unique in this process, so that engines can exchange structures.
        static std::atomic<std::uint64_t> count = 0;
        // One suffix serves the whole file: if the count has reached 3, Total becomes "Total#3#".
        // The count is atomic, so files that are parsed in several threads at once still get
        // different numbers.
        const std::string suffix = "#" + std::to_string (++count) + "#";
        const auto rename = [&] (auto& declarations, Names& names)
        {
            for (auto* const declaration : declarations)
                if (declaration->isPrivate)
                {
                    // The table needs the name as written, so it is kept before the declaration
                    // gets the new one. The new text lies in the pool, because the tree goes on
                    // using it after this object is gone.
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
        // Without private declarations there is nothing to replace, and the walk is saved.
        if (structs_.empty () && variables_.empty () && functions_.empty ())
            return;
        for (CwSStructDecl* const declaration : file_.structs)
            VisitVarDeclList (declaration->members);
        VisitVarDeclList (file_.variables);
        for (CwSFunc* const function : file_.functions)
        {
            // `VisitFunc` goes through parameters, locals and statements but not the result, so
            // its type is renamed here.
            function->result.RenameStructs (structs_);
            VisitFunc (*function);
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
            // Takes back just what was hidden since the scope began. The counts must fall again,
            // or later functions would keep the old name for uses of the private variable.
            for (; hidden_.size () > size_; hidden_.pop_back ())
                --hidden_.back ()->hidden;
        }
        Scope (const Scope&) = delete;
        Scope& operator= (const Scope&) = delete;

    private:
        std::vector<NewName*>& hidden_;
        std::size_t size_;
    };
    // Only names of renamed variables matter; others are not noted. It is a count and not a flag
    // because scopes nest: hidden by a parameter and again in a block, a name stands at 2, and the
    // end of the block leaves 1.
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
    // Functions are never hidden, since `Hide` looks at variables only. So a local variable does
    // not keep a call of the same name from being renamed.
    static void Rename (std::string_view& name, const Names& names)
    {
        if (const auto renamed = names.find (name); renamed != names.end () && !renamed->second.hidden)
            name = renamed->second.text;
    }

    void VisitFunc (CwSFunc& node) override;
    void VisitVarDecl (CwSVarDecl& node) override;
    void VisitBlock (CwSBlock& node) override;
    void VisitFor (CwSFor& node) override;
    void VisitUsing (CwSUsing& node) override;
    void VisitFuncCall (CwSFuncCall& node) override;
    void VisitVarAccess (CwSVarAccess& node) override;

    CwSFileLists& file_;
    CuMemPool& pool_;
    std::vector<std::pair<std::string, std::string>> structs_;
    Names variables_, functions_;
    std::vector<NewName*> hidden_;
};

void Renaming::VisitVarDecl (CwSVarDecl& node)
{
    node.type.RenameStructs (structs_);
    CwSWalkTree::VisitVarDecl (node);
}

// First values are evaluated before the names are there.
void Renaming::VisitFunc (CwSFunc& node)
{
    VisitVarDeclList (node.parameters);
    VisitVarDeclList (node.locals);
    const Scope scope (*this);
    Hide (node.parameters);
    Hide (node.locals);
    VisitStmntList (node.body);
    VisitStmntList (node.finallyPart);
}

void Renaming::VisitBlock (CwSBlock& node)
{
    // As in a function, the locals are visited before they are hidden: a first value that uses the
    // name still means the private variable of the file.
    VisitVarDeclList (node.locals);
    const Scope scope (*this);
    Hide (node.locals);
    VisitStmntList (node.statements);
}

// The range is evaluated with the loop's variable in place.
void Renaming::VisitFor (CwSFor& node)
{
    const Scope scope (*this);
    // A loop that declares its variable hides the name. One that uses an existing variable may be
    // using a private one of the file, and then its name changes too.
    if (node.declaration)
        Hide (node.variable);
    else
        Rename (node.variable, variables_);
    CwSWalkTree::VisitFor (node);
}

void Renaming::VisitUsing (CwSUsing& node)
{
    const Scope scope (*this);
    // The items take effect one after the other. The first value of an item is visited before its
    // name is hidden, while its cleanup, the later items and the body see the new variable.
    for (CwSUsingItem& item : node.items)
    {
        if (item.declaration)
        {
            VisitVarDecl (*item.declaration);
            Hide (item.declaration->name);
        }
        else
            VisitFuncCall (*item.acquire);
        VisitStmnt (item.cleanup);
    }
    VisitStmntList (node.body);
}

void Renaming::VisitFuncCall (CwSFuncCall& node)
{
    // With a receiver or a file the call is not meant for a function of this file, even if the
    // name is the same.
    if (!node.receiver && !node.inFile)
        Rename (node.name, functions_);
    CwSWalkTree::VisitFuncCall (node);
}

void Renaming::VisitVarAccess (CwSVarAccess& node)
{
    CwSWalkTree::VisitVarAccess (node);
    // Only the first element can name a variable; the ones behind it are reached through it and
    // keep their names.
    Rename (node.elements[0].name, variables_);
}
}

void RenamePrivateNames (CwSFileLists& file, CuMemPool& pool)
{
    Renaming (file, pool).Run ();
}

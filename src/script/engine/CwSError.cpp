// Errors of scripts: where they have happened, as people read it.
#include "base/CuStr.h"
#include "base/CuThreadContext.h"
#include "script/engine/CwSCheck.h"
#include "script/parser/CwSPrint.h"
#include "script/parser/CwSWalkTree.h"

namespace
{
constexpr std::uint32_t withContext = 0x800; // in LOGFILTER

// Whether a node is part of an argument that no message may show.
class SecretSearch : public CwSWalkTree
{
public:
    SecretSearch (const CwSObject& wanted, const CwSFindFunction& find) : wanted_ (wanted), find_ (find) {}

    bool IsInside (const CwSStmnt& statement)
    {
        VisitStmnt (const_cast<CwSStmnt&> (statement)); // which it leaves as it is
        return isFound_;
    }

private:
    using CwSWalkTree::VisitExpr;

    void VisitExpr (CwSExpr& node) override
    {
        // The node is known by its address, so wanted_ must belong to the tree of the statement
        // itself. It counts only when the walk meets it with isSecret_ set, which means inside of
        // a secret argument; the call around that argument can still be shown.
        isFound_ = isFound_ || (isSecret_ && &node == &wanted_);
        if (!isFound_)
            CwSWalkTree::VisitExpr (node);
    }

    void VisitFuncCall (CwSFuncCall& node) override
    {
        // This replaces the walk of the base class, so the receiver and the file have to be
        // visited here too. They take the state from outside: in f (g (x)) with a secret argument
        // of f, x is secret even when g has no secret argument.
        if (node.receiver)
            VisitVarAccess (*node.receiver);
        VisitExpr (node.inFile);
        const bool isAllSecret = isSecret_;
        for (std::size_t i = 0; i < node.arguments.size (); ++i)
        {
            isSecret_ = isAllSecret || CwSIsSecret (node, i, find_);
            VisitExpr (node.arguments[i].expr);
        }
        // What follows a nested call must not inherit the state of its last argument.
        isSecret_ = isAllSecret;
    }

    const CwSObject& wanted_;
    const CwSFindFunction& find_;
    bool isSecret_ = false; // the part that is being searched
    bool isFound_ = false;
};
}

CwSMessage CwSMessage::Take ()
{
    // Leaves no lines and the id 0 behind, so what is reported next can be told from the text
    // taken here.
    CuThreadContext& context = CuThreadContext::Get ();
    return {std::exchange (context.LinesId (), 0), context.Lines ().Detach ()};
}

void CwSMessage::Put () &&
{
    // What was reported since Take goes first, and its id wins unless it is 0: a held "A" with id
    // 5 and a newer "B" with id 0 become "B", then "A", under id 5.
    const CwSMessage newer = Take ();
    CuStrBuf& buffer = CuMsgLines::Buffer (newer.id != 0 ? newer.id : id);
    if (newer.text.empty ())
        buffer.Assign (text);
    else
        buffer.Assign (text.empty () ? newer.text : newer.text + '\n' + text);
}

// A file that another one calls is set up while the caller's code stands.
bool CwSMachine::IsLinking () const noexcept
{
    return linked_ && !(stack_->run && stack_->run->machine == this);
}

const CwSObject* CwSMachine::Here () const noexcept
{
    if (!stack_->run || IsLinking ())
        return check ? check->node : linked_;
    const CwSBody& body = RunningBody ();
    return body.nodes[stack_->pc - body.code.data ()];
}

// What stands there, for the middle of a message.
std::string CwSMachine::Source (const CwSObject& node) const
{
    if (node.kind == CwSNodeKind::FuncCall && CuStrIEqual (node.As<CwSFuncCall> ().name, "Throw"))
        return {};
    const CwSFindFunction find = [&] (std::string_view name)
    { return engine_.Host ().extensions.FindFunction (name); };
    const CwSStmnt* const statement = stack_->run ? RunningStatement () : nullptr;
    // A node does not tell whose argument it is, so the whole running statement is searched for
    // it.
    const bool isSecret = statement && SecretSearch (node, find).IsInside (*statement);
    return CuFormat ({" bei \"[*]\"", " at \"[*]\""}, isSecret ? "***" : CwSPrintLine (node, find));
}

const CwSStmnt* CwSMachine::RunningStatement () const noexcept
{
    const CwSBody& body = RunningBody ();
    const auto place = stack_->pc - body.code.data ();
    const CwSStmnt* innermost = nullptr;
    // The last match wins. That is the innermost one as long as outer statements are listed before
    // those inside of them: with [0, 10) and [3, 6), place 4 gives the second and place 6 the
    // first.
    for (const CwSBody::Statement& statement : body.statements)
        if (statement.from <= place && place < statement.to)
            innermost = statement.node;
    return innermost;
}

// The beginning of a message: "Error in line 5 of file "C:\t.qtz" at "x = 1 / 0": ".
const std::string& CwSMachine::Context (const CwSObject& node)
{
    const auto [entry, isNew] = printed_.try_emplace (&node);
    if (!isNew)
        return entry->second;

    const std::string source = Source (node);
    const std::string_view file = CurrentFile ();
    entry->second =
        node.line != 0 && !file.empty ()
            ? CuFormat ({"Fehler in Zeile [*] der Datei \"[*]\"[*]: ", "Error in line [*] of file \"[*]\"[*]: "},
                        node.line, file, source)
            : CuFormat ({"Fehler[*]: ", "Error[*]: "}, source);
    return entry->second;
}

std::string_view CwSMachine::CurrentFile () const noexcept
{
    // The cell below top leads to the function that runs. While top is still at the base of the
    // run there is no such cell, and linkedFile_ has to do.
    if (stack_->run && !IsLinking () && stack_->top != stack_->run->base)
        return Callee (stack_->top[-1]).file->path;
    return linkedFile_;
}

std::string CwSMachine::Line (std::string_view text, const CwSObject* node)
{
    std::string line;
    if (node && engine_.logFilter & withContext && !engine_.reportShort_)
        line = check ? CwSCheck::Context (Source (*node)) : Context (*node);
    engine_.reportShort_ = false;
    line += text;
    while (line.ends_with (' '))
        line.pop_back ();
    if (!line.empty () && !line.ends_with ('.') && !line.ends_with (':'))
        line += '.';
    return line;
}

bool CwSMachine::Report (int id, std::string_view text, const CwSObject* node, bool isCatchable)
{
    std::string line = Line (text, node);
    if (check)
    {
        if (const CwSMessage inner = CwSMessage::Take (); !inner.text.empty ())
            line += '\n' + inner.text;
        return check->Error (id, std::move (line),
                             node ? node : check->node); // some errors do not tell their place, but findings do
    }
    // The text goes in as an argument, since a [*] within it would otherwise be taken for a
    // placeholder.
    CuMsgLines::Buffer (id).AddLine ("[*]", line);
    // One error that cannot be caught settles it: a catchable one that follows does not set this
    // back to true.
    engine_.errorsCatchable_ = engine_.errorsCatchable_ && isCatchable;
    return false;
}

bool CwSMachine::ReportNested (const CwSObject* node, const CuText& prefix)
{
    // Taken out first because Report adds to the lines: left there, the text would appear twice.
    const CwSMessage message = CwSMessage::Take ();
    return Report (message.id, std::string (CuPickText (prefix)) + message.text, node, true);
}

bool CwSMachine::Raise (const CwSKnownError& error)
{
    Report (error.id, error.text, Here (), error.isCatchable);
    if (!error.explanation.empty ())
        CuFail (0, "[*]", error.explanation);
    return false;
}

// Shows what the engine makes of a script: the tree of each function, then its instructions. For whoever works on the
// parser, on lowering or on speed.
//
//     listing SCRIPT [FUNCTION]
//
// An instruction stands behind its number and the line that it comes from. "a", "b" and "c" are places in the frame,
// which the variables above the code have names for; what follows them is its constant, target or operand.
#include "base/CuFormat.h"
#include "platform/text.h"
#include "report/CuMsgSink.h"
#include "script/catalogue/CwSFuncDef.h"
#include "script/engine/CwSMachine.h"
#include "script/parser/CwSPrint.h"
#include "script/parser/CwSWalkTree.h"

#include "platform/files/drives.h"

#include <cstdio>
#include <cstring>
#include <iostream>

namespace
{
// Loads and links a script, then takes its functions one by one: the heading, the tree below it,
// and the instructions that lowering makes of it. The tree is printed while the walker of the
// parser goes through it; the instructions come from the lowered body, where the ending of an
// instruction's name tells which constant to show. Node kinds and instructions are numbers that
// serve as indexes into the two tables of names here, so these must keep the order of their
// enumerations. The first failure ends the run with the message that the thread's context holds.
constexpr const char* kinds[] {"CondExpr",   "OrExpr",    "AndExpr",  "RelExpr",  "AddExpr",    "MulExpr", "Prim",
                               "Lit",        "VarAccess", "FuncCall", "Stmnt",    "Assign",     "Loop",    "For",
                               "Try",        "Using",     "If",       "Select",   "Block",      "VarDecl", "Func",
                               "StructDecl", "RepoDecl",  "UsesDecl", "LibDecl",  "DynLibDecl", "ExtDll",  "DynDll",
                               "FileDesc",   "FileVer",   "Concept",  "DocRange", "IntScript"};

constexpr const char* instructions[] {
// Turns each entry of the instruction list into its name as text, so a new instruction there
// appears here without further work.
#define NAME(name) #name,
    CWS_INSTRUCTIONS (NAME)
#undef NAME
};

// Each override prints its node first and then lets the base class walk on to the children, which
// therefore appear below it and further in.
class TreePrinter : public CwSWalkTree
{
public:
    using CwSWalkTree::VisitExpr;

    void VisitVarDecl (CwSVarDecl& node) override
    {
        const Level level (*this, node);
        CwSWalkTree::VisitVarDecl (node);
    }
    void VisitStmnt (CwSStmnt& node) override
    {
        const Level level (*this, node);
        CwSWalkTree::VisitStmnt (node);
    }
    void VisitExpr (CwSExpr& node) override
    {
        const Level level (*this, node);
        CwSWalkTree::VisitExpr (node);
    }

private:
    // Prints a node and sets its children one step in for as long as it lives. It needs a name
    // where it is used: a temporary would end at once, and the children would stand beside their
    // parent.
    struct Level
    {
        Level (TreePrinter& printer, const CwSObject& node) : printer (printer)
        {
            // The empty string is padded to twice the depth: two blanks at depth 1, six at depth
            // 3.
            std::printf ("%5u %*s%-9s %s\n", node.line, printer.depth_ * 2, "", kinds[static_cast<int> (node.kind)],
                         platform::toUtf8 (CwSPrintLine (node)).c_str ());
            ++printer.depth_;
        }
        ~Level () { --printer.depth_; }
        TreePrinter& printer;
    };
    // The function has no line from this class, since main prints its heading; what is in it
    // begins one step in.
    int depth_ = 1;
};

// What an instruction has besides its places.
std::string operandOf (const CwSInstruction& instruction, std::size_t place)
{
    const std::string_view name = instructions[static_cast<int> (instruction.op)];
    const auto isOneOf = [&] (CwSOp first, CwSOp last) { return instruction.op >= first && instruction.op <= last; };
    // These only compare, and the jump after them holds the target, so no distance is shown here.
    // They are found as ranges, which ties this to the order of CwSOp.
    const bool isBeforeJump = // which has the target
        isOneOf (CwSOp::JumpAnyIK, CwSOp::JumpAnyValue) || isOneOf (CwSOp::JumpSameText, CwSOp::JumpLessText);
    // The distance counts from the instruction itself: at 10, a distance of -4 gives "to 6". The
    // sum is signed so that jumps backwards work. "FK" is asked before "K" because such names end
    // in both.
    if (!isBeforeJump && (name.starts_with ("Jump") || name.starts_with ("For")))
        return "to " + std::to_string (static_cast<std::int64_t> (place) + instruction.jump.distance) +
               (name.ends_with ("FK")  ? " K " + std::to_string (instruction.RealConstant ())
                : name.ends_with ("K") ? " K " + std::to_string (instruction.jump.small)
                                       : "");
    if (name == "CallBuiltin" || name == "CallMethod")
    {
        // The pointer is read this way for these two instructions only. Without a record, the
        // call's own name is shown.
        const auto& call = *static_cast<const CwSBuiltinCall*> (instruction.p);
        return std::string (call.record ? call.record->name : call.name);
    }
    if (name.ends_with ("FK"))
        return std::to_string (instruction.f);
    if (name.ends_with ("IK") || name == "LoadK")
        return std::to_string (instruction.k);
    return {};
}

void list (const CwSBody& body)
{
    std::printf ("\n  %u cells\n", body.cells);
    for (const CwSBody::Name& name : body.names)
        std::printf ("  %5u %.*s AS %s\n", name.place, static_cast<int> (name.name.size ()), name.name.data (),
                     name.type.GetName ().c_str ());
    for (std::size_t i = 0; i < body.code.size (); ++i)
    {
        const CwSInstruction& at = body.code[i];
        std::printf ("%c%5zu %5u  %-17s %5u %5u %5u  %s\n", i == body.start ? '>' : ' ', i,
                     body.nodes[i] ? body.nodes[i]->line : 0, instructions[static_cast<int> (at.op)], at.a, at.b,
                     at.c, operandOf (at, i).c_str ());
    }
}

int failed ()
{
    std::cerr << platform::toUtf8 (CuThreadContext::Get ().details.Peek ()) << '\n';
    return 1;
}
}

int main (int count, char** arguments)
{
    if (count < 2)
    {
        std::cerr << "usage: listing SCRIPT [FUNCTION]\n";
        return 2;
    }
    CwScript engine;
    CwSProgram program;
    CwSMachine machine (engine, nullptr);
    // Linking is tried only if loading worked, and the functions are lowered with the linked
    // machine further down.
    if (!engine.LoadScriptFile (platform::programPath (arguments[1]), program) || !machine.Link (program))
        return failed ();
    for (const CwSLoadedFile& file : program.files)
        for (CwSFunc* const node : file.lists.functions)
        {
            // If no function has the name that was asked for, nothing is printed and the result is
            // still 0.
            if (count > 2 && !CuStrIEqual (node->name, arguments[2]))
                continue;
            std::printf ("\n%s\n", platform::toUtf8 (CwSPrintLine (*node)).c_str ());
            TreePrinter ().VisitFunc (*node);
            // Lowering comes after the tree is printed, so the tree can be seen even of a function
            // where lowering fails.
            if (const auto body = CwSLowerFunction (machine, *machine.FindFunction (node->name)))
                list (*body);
            else
                return failed ();
        }
}

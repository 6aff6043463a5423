// The printer behind CwSPrint: one function for each kind of node. Names lose what the program has added to them.
#pragma once

#include "script/parser/CwSDocTags.h"
#include "script/parser/CwSPrint.h"

#include <algorithm>
#include <string_view>

// Appends to a string that the caller owns, guided by flags that stay the same for the whole
// print. `Print` is the way in, and the functions for the kinds of nodes call one another with
// growing indents. The pieces at the end are what they all write with.
class CwSPrinter
{
public:
    CwSPrinter (std::string& out, unsigned flags, const CwSFindFunction& find = {})
        : out_ (out), flags_ (flags), find_ (find)
    {
    }

    void Print (const CwSObject& node, int indent = 0);
    bool IsSecret (const CwSFuncCall& call, std::size_t argument) const;

private:
    // ---- CwSPrint.cpp
    void Terms (std::span<const CwSTerm> terms);
    void List (CwSNodeList<CwSExpr> items);
    void Literal (const CwSLit& node);
    void Access (const CwSVarAccess& node);
    void Call (const CwSFuncCall& node);

    void Statement (const CwSStmnt& node, int indent);
    void Statements (CwSStmnts statements, int indent, bool alignsBlock = true);
    void Part (const CwSExprStmnts& part, int indent);
    void Assign (const CwSAssign& node);
    void If (const CwSIf& node, int indent);
    void Select (const CwSSelect& node, int indent);
    void Loop (const CwSLoop& node, int indent);
    void For (const CwSFor& node, int indent);
    void Try (const CwSTry& node, int indent);
    void Using (const CwSUsing& node, int indent);
    void Block (const CwSBlock& node, int indent);

    // ---- CwSPrintDecl.cpp
    void Declaration (const CwSObject& node, int indent);
    void Variable (const CwSVarDecl& node, int indent);
    void Function (const CwSFunc& node, int indent);
    void Struct (const CwSStructDecl& node, int indent);
    void Repository (const CwSRepoDecl& node, int indent);
    void Library (const CwSLibDecl& node);
    void IntScript (const CwSIntScript& node);
    void File (std::string_view keyword, std::string_view file);

    // ---- CwSPrintDoc.cpp
    void Documentation (CwSDoc documentation);
    void DocRow (const CwSDocRow& row, CwSDocBody body, int indent);
    void DocTable (std::span<const CwSDocCells> rows, int indent);
    void Paragraph (std::string_view text, std::size_t width, int indent);

    // ---- Pieces
    bool Has (CwSPrintFlags flag) const noexcept { return flags_ & flag; }
    // False only for PrintOneLine without PrintFullHead: flags 0, 2 and 3 show the head, 1 does
    // not.
    bool ShowsHead () const noexcept { return !Has (PrintOneLine) || Has (PrintFullHead); }
    void Add (std::string_view text) { out_ += text; }
    // A negative indent counts as 0; converted to a size it would be a huge number.
    void Indent (int indent) { out_.append (std::max (indent, 0), ' '); }
    void Line (int indent, std::string_view text)
    {
        Indent (indent);
        Add (text);
        out_ += '\n';
    }
    // For declarations that can be asked for as one line. `Line`, in contrast, ends its line
    // whatever the flags are.
    void EndLine () { Add (Has (PrintOneLine) ? "" : "\n"); }
    // Private names carry a suffix from `RenamePrivateNames`, which must not show up in printed
    // source.
    void Name (std::string_view name) { Add (StripStructNameSuffix (name)); }
    void Quoted (std::string_view text);
    void Brackets (std::string_view keyword, const CwSExpr& expression); // keyword (expression)
    void Optional (std::string_view keyword, const CwSExpr* expression);

    // Not only appended to: documentation and documented variables also remove line ends from its
    // end. The string must outlive the printer.
    std::string& out_;
    const unsigned flags_;
    // A copy, not a reference, because the default argument of the constructor is gone once that
    // call is over.
    const CwSFindFunction find_;
};

// Turns the text of a script into its syntax tree.
//
// Recursive descent: one function for each rule of the grammar, which stands above it in the source. A function that
// finds its construct moves behind it and returns the node. One that does not returns null and stays where it was: when
// the construct is optional, that is all; otherwise the function has reported what it expected. A bool tells only
// whether the parse can go on.
//
// Grammar notation: "words" stand as they are, [ ] is optional, { } repeats, | separates choices.
#pragma once

#include "script/parser/CwSDocTags.h"
#include "script/parser/CwSScanner.h"
#include "script/parser/CwSSlips.h"

class CwSParser : private CwSScanner
{
public:
    // A file must have been prepared (PrepareSource). The text lies in the pool, which will hold the tree too.
    CwSParser (CuMemPool& pool, std::string_view text, CwSParseContext context = {})
        : CwSScanner (pool, text, std::move (context))
    {
    }

    // All declarations of a file. What is PRIVATE comes back with names that no other file can use.
    std::optional<CwSFileLists> ParseFile ();

    // For texts that the program or a script makes. Text can follow behind the construct: see AtEnd.
    CwSFuncCall* ParseFuncCall ();
    CwSExpr* ParseExpr (bool isOptional = false);
    CwSExpr* ParseWholeExpr (); // nothing can follow
    using CwSScanner::AtEnd;

private:
    // Where a variable declaration stands, which decides about its form.
    enum class DeclContext
    {
        Member,
        For,
        Parameter,
        Using,
        Local,
        DimRange,
        ConstRange,
        File
    };

    // What the statements of a function can declare: null where they cannot.
    struct Body
    {
        List<CwSVarDecl*>* locals = nullptr;
        std::optional<CwSStmnts>* finallyPart = nullptr;

        Body Inner () const noexcept { return {locals, nullptr}; }
    };

    // ---- CwSParseExpr.cpp
    CwSExpr* ParseLevel (int level, bool isOptional);
    CwSExpr* ParseRelation (Place start, CwSExpr* left);
    CwSExpr* ParseTerms (Place start, int level, CwSExpr* first);
    CwSExpr* ParsePrim (bool isOptional);
    CwSExpr* ParseOperand ();
    CwSExpr* ParseStringLiteral ();
    CwSExpr* ParseTypedLiteral ();
    CwSExpr* ParseMultiLangString ();
    CwSExpr* ParseValueList ();
    CwSExpr* ParseAccessOrCall ();
    bool ParseIndexExpr (CwSNodeList<CwSExpr>& indices);
    bool ParseArguments (CwSFuncCall& call);
    CwSExpr* ParseExternalCall ();
    CwSExpr* ParseZrpCall ();
    bool ParseBrackets (int id, CwSExpr*& expr);

    // ---- CwSParseType.cpp
    static bool IsTypeWord (CwSKeyword keyword) noexcept;
    std::optional<CwSTypeDesc> ParseDataType (bool isOptional);
    std::optional<CwSTypeDesc> ParseElementType (bool afterOf);
    std::optional<CwSTypeDesc> ParseStructType ();
    std::optional<CwSTypeDesc> ParseSizedType (bool isTable);
    bool ParseArrayDims (CwSTypeDesc::Sizes& sizes);

    // ---- CwSParseStmnt.cpp
    bool ParseStmnts (Body body, CwSStmnts& statements);
    bool ParseStmnt (Body body, CwSStmnt& statement);
    bool ParseLocal (Body body, List<CwSStmnt>& statements);
    bool ParseFinally (Body body);
    bool ParseReturn (CwSStmnt& statement);
    bool ParseExprStmnts (Body body, CwSExprStmnts& part);
    CwSObject* ParseAssign (Place start, CwSVarAccess& target);
    CwSObject* ParseIf (Body body);
    CwSObject* ParseSelect (Body body);
    CwSObject* ParseLoop (Body body);
    CwSObject* ParseFor (Body body);
    bool ParseForRange (int id, CwSFor& node);
    CwSObject* ParseTry (Body body);
    CwSObject* ParseUsing (Body body);
    bool ParseUsingItem (CwSUsingItem& item);
    CwSFuncCall* ParseRelease (std::string_view variable);
    CwSObject* ParseBlock (Body body);
    CwSVarAccess* AccessTo (Place place, std::string_view variable);

    // A block that is not closed: what is missing here, and where the block begins. A block also ends where its next
    // statement cannot be understood; then it is that statement that the user has to look at.
    template <class... Arguments>
    Failure FailUnclosed (Place start, int id, const CuText& text, Arguments&&... arguments)
    {
        Fail (Here (), id, text, arguments...);
        if (Here ().at == behindEnd_)
            return ExplainEnd ();
        if (SlipAt (Here ()))
            return {};
        if (IsAtNonsense ())
            return CwSLacksBrackets (Rest ())
                       ? Explain (Here (), 0,
                                  {"Dies ist keine Anweisung; ein Aufruf hat Klammern, auch ohne Argumente",
                                   "This is not a statement; a call has brackets, even without arguments"})
                       : Explain (Here (), 0, {"Dies ist keine Anweisung", "This is not a statement"});
        if (const CwSKeyword beginning = MissingBeginning (); beginning != CwSKeyword::None)
            return Explain (Here (), 0, {"Dazu fehlt das [*]", "There is no [*] for it"}, CwSKeywordText (beginning));
        return Explain (start, 0, {"Hier beginnt der Block", "The block begins here"});
    }
    Failure ExplainEnd ()
    {
        return Explain (Here (), 0,
                        {"Das END davor beendet das ganze Skript; das Ende eines Blocks ist ein einziges Wort",
                         "The END before it ends the whole script; the end of a block is a single word"});
    }
    bool IsAtNonsense () noexcept;
    CwSKeyword MissingBeginning () noexcept;
    std::vector<CwSKeyword> openBlocks_; // by the words that begin them
    const char* behindEnd_ = nullptr;    // what stands behind the last END, on the same line
    std::optional<Place> untyped_;       // a variable on the line below "STRUCT Name": rather an element

    // ---- CwSParseDecl.cpp
    static bool BeginsDeclaration (CwSKeyword keyword) noexcept;
    CwSVarDecl* ParseVarDecl (DeclContext context, bool isOptional);
    bool ParseVarDoc (DeclContext context, CwSVarDecl& declaration);
    bool ParsePlainVarStart (DeclContext context, CwSVarDecl& declaration);
    bool ParseVarStart (DeclContext context, CwSVarDecl& declaration);
    bool ParseFirstValue (DeclContext context, CwSVarDecl& declaration);
    CwSStructDecl* ParseStructDecl ();
    CwSRepoDecl* ParseRepoDecl ();
    bool CheckColumn (Place place, int id, std::span<const CwSRepoColumn> columns);
    CwSFunc* ParseFunc ();
    bool ParseFuncHead (int id, CwSFunc& function);
    CwSDocRange* ParseDocRange ();
    bool CheckName (Place place, int id, std::string_view name);
    bool CheckNames (Place start, int id, const CuText& text, std::span<CwSVarDecl* const> declarations);

    // ---- CwSParseFile.cpp
    CwSUsesDecl* ParseUsesDecl ();
    CwSLibDecl* ParseLibDecl ();
    CwSExtDll* ParseExtDll ();
    template <class Node>
    Node* ParseFileList (int id, CwSKeyword pattern, CwSKeyword list);
    template <class Node>
    Node* ParseDocNode (CwSDocTag block);
    CwSIntScript* ParseIntScript ();
    bool ParseIntScriptHeader (CwSIntScript& script);
    bool ParseFileName (int id, std::string_view& file);

    // ---- CwSParseDoc.cpp
    bool ParseDocComment (CwSDocTag block, CwSDoc& documentation);
    bool CheckDocGoesOn (Place start, CwSDocTag block);
    bool ReadDocText (Place place, std::string_view text, CwSDocEntry& entry);
    bool ParseDocBody (CwSDocBody kind, std::vector<CwSDocRow>& rows);
    std::string_view TakeParagraph ();
    bool ParseDocItems (std::vector<CwSDocRow>& rows);
    bool ParseDocCells (CwSDocRowKind kind, std::string_view tag, std::string_view keyTag,
                        std::vector<CwSDocRow>& rows);
    bool CheckDoc (Place start, CwSDocTag block, CwSDoc documentation);
};

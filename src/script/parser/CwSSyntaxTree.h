// The syntax tree of a script: what the parser builds, and what the engine, the printer and the checks read.
//
// Nodes live in a memory pool and die with it. Their names and texts are views of the script's text, which lies in
// the same pool. Every node tells its line and its kind, so a walk over the tree is a switch over `kind`; a list is a
// span, and what is absent is null or empty.
//
// An expression has a node for each operator that stands there and none for those that could: "a" is a CwSVarAccess,
// "a + 1" a CwSAddExpr over two operands. Brackets are kept (CwSPrim), so that a tree prints as it was written.
//
// Laid out by hand: what belongs together stands on one line, so that the whole language fits on a few pages.
#pragma once

#include "script/value/CwSTypeDesc.h"
#include "script/value/CwSValue.h"

#include <cassert>
#include <cstdint>
#include <span>
#include <string_view>

// clang-format off

enum class CwSNodeKind : std::uint8_t
{
    CondExpr, OrExpr, AndExpr, RelExpr, AddExpr, MulExpr, Prim, Lit, VarAccess, FuncCall, // expressions
    Stmnt, Assign, Loop, For, Try, Using, If, Select, Block,
    VarDecl, Func, StructDecl, RepoDecl, UsesDecl, LibDecl, DynLibDecl, ExtDll, DynDll,
    FileDesc, FileVer, Concept, DocRange, IntScript
};

class CwSObject
{
public:
    std::uint32_t line = 0; // of the first character; 0 in a text that is no file
    CwSNodeKind kind;

    // The node as what it is.
    template <class Node> Node& As () noexcept
    {
        assert (kind == Node::ownKind);
        return static_cast<Node&> (*this);
    }
    template <class Node> const Node& As () const noexcept { return const_cast<CwSObject*> (this)->As<Node> (); }

protected:
    explicit CwSObject (CwSNodeKind kind) noexcept : kind (kind) {}
};

// The base of all expressions.
struct CwSExpr : CwSObject
{
    using CwSObject::CwSObject;
};

template <CwSNodeKind nodeKind, class Base = CwSObject>
struct CwSNode : Base
{
    static constexpr CwSNodeKind ownKind = nodeKind;
    CwSNode () noexcept : Base (nodeKind) {}
};

template <class Node> using CwSNodeList = std::span<Node*>;

struct CwSVarDecl;
struct CwSFuncCall;
struct CwSDocEntry;
using CwSDoc = std::span<CwSDocEntry>; // a documentation block; its first entry is the tag that begins it


// ---- Expressions, from the loosest operator to the operands

enum class CwSOperator : std::uint8_t
{
    None,
    Or, And,
    LessEqual, GreaterEqual, NotEqual, Less, Greater, Equal,
    Add, Subtract,
    Multiply, Divide, Mod, Join, JoinPath, // the last two are "&" and "^"
    Assign,                                // only in a CwSAssign, as all of +, -, *, /, & and ^ are
    Increment, Decrement                   // only for the parser, which makes Add and Subtract of them
};

// a ? b : c
struct CwSCondExpr : CwSNode<CwSNodeKind::CondExpr, CwSExpr>
{
    CwSExpr* condition = nullptr;
    CwSExpr* thenPart = nullptr;
    CwSExpr* elsePart = nullptr;
};

// Two or more operands of one level, evaluated from left to right. The first has no operator.
struct CwSTerm
{
    CwSOperator op;
    CwSExpr* operand;
};
template <CwSNodeKind nodeKind> struct CwSTerms : CwSNode<nodeKind, CwSExpr>
{
    std::span<CwSTerm> terms;
};
struct CwSOrExpr : CwSTerms<CwSNodeKind::OrExpr> {};
struct CwSAndExpr : CwSTerms<CwSNodeKind::AndExpr> {};
struct CwSAddExpr : CwSTerms<CwSNodeKind::AddExpr> {};
struct CwSMulExpr : CwSTerms<CwSNodeKind::MulExpr> {};

struct CwSRelExpr : CwSNode<CwSNodeKind::RelExpr, CwSExpr>
{
    CwSOperator op = CwSOperator::None;
    CwSExpr* left = nullptr;
    CwSExpr* right = nullptr;
};

// ( operand ) or NOT operand
struct CwSPrim : CwSNode<CwSNodeKind::Prim, CwSExpr>
{
    bool isNot = false;
    CwSExpr* operand = nullptr;
};

enum class CwSLitKind : std::uint8_t
{
    Integer, Float, String, MultiLang, Date, Time, DateTime, Version, IpAddress, IpAddress6, ValueList
};

// What stands behind the closing quote: notes of the people who translate scripts.
enum class CwSLitSuffix : std::uint8_t { None, At, AtMinusAt, NoCheck };

struct CwSLangText
{
    int language; // 9 for the default text, which comes first
    std::string_view text;
};

struct CwSLit : CwSNode<CwSNodeKind::Lit, CwSExpr>
{
    CwSLitKind type = CwSLitKind::Integer;
    CwSLitSuffix suffix = CwSLitSuffix::None;
    union // by `type`
    {
        std::int64_t integer = 0;
        double number;
        std::string_view text;
        std::span<CwSLangText> texts;
        std::uint64_t time; // Date, Time and DateTime
        const CwSVersion* version;
        CuIp4Addr address;
        const CuIp6Addr* address6;
        CwSNodeList<CwSExpr> items; // ValueList
    };

    CwSLit () noexcept {}
};

// name [1, 2] . member [3]
struct CwSAccessElem
{
    std::string_view name;
    CwSNodeList<CwSExpr> indices; // empty without brackets
};
struct CwSVarAccess : CwSNode<CwSNodeKind::VarAccess, CwSExpr>
{
    std::span<CwSAccessElem> elements;

    bool IsPlain () const noexcept // the variable itself, and nothing in it
    {
        return elements.size () == 1 && elements[0].indices.empty ();
    }
};

struct CwSNamedExpr
{
    std::string_view name; // empty for an argument that counts by its position
    CwSExpr* expr;         // null for one that is left out
};

// receiver . name (arguments), CALL name (arguments) IN file, or CALLZRP name (arguments)
struct CwSFuncCall : CwSNode<CwSNodeKind::FuncCall, CwSExpr>
{
    bool isZrp = false;
    bool hasNamedArguments = false;
    std::string_view name;
    CwSVarAccess* receiver = nullptr;
    CwSExpr* inFile = nullptr;
    std::span<CwSNamedExpr> arguments;
};


// ---- Statements

enum class CwSStmntKind : std::uint8_t
{
    Try, Using, If, Select, Block, Loop, For, Assign, Call, // `node` is a CwSTry, CwSUsing ... CwSFuncCall
    Return,                                                 // `node` is the value, or null
    EndLoop, EndFor, End, EndAll
};

struct CwSStmnt : CwSNode<CwSNodeKind::Stmnt>
{
    CwSStmntKind type = CwSStmntKind::End;
    CwSObject* node = nullptr;
};
using CwSStmnts = std::span<CwSStmnt>;

// A part of an IF, SELECT or DO: its condition, and what is done then.
struct CwSExprStmnts
{
    std::uint32_t line = 0;
    CwSExpr* condition = nullptr;
    CwSStmnts statements;
};

struct CwSAssign : CwSNode<CwSNodeKind::Assign>
{
    CwSOperator op = CwSOperator::Assign; // Add stands for "+=", and so on
    CwSVarAccess* target = nullptr;
    CwSExpr* value = nullptr; // null for ++ and --
};

struct CwSIf : CwSNode<CwSNodeKind::If>
{
    std::span<CwSExprStmnts> parts; // IF, then each ELSEIF
    CwSStmnts elsePart;
};

struct CwSSelect : CwSNode<CwSNodeKind::Select>
{
    CwSExpr* selector = nullptr;
    std::span<CwSExprStmnts> cases;
    CwSStmnts defaultPart;
};

enum class CwSLoopKind : std::uint8_t { Endless, WhileFirst, UntilFirst, WhileLast, UntilLast };

struct CwSLoop : CwSNode<CwSNodeKind::Loop>
{
    CwSLoopKind type = CwSLoopKind::Endless;
    CwSExprStmnts body; // without condition when endless
};

enum class CwSForKind : std::uint8_t { Count, Each, Repository };

struct CwSFor : CwSNode<CwSNodeKind::For>
{
    CwSForKind type = CwSForKind::Count;
    bool isWhile = false; // the condition is that of a WHILE, else of an UNTIL
    std::string_view variable;
    CwSVarDecl* declaration = nullptr;        // null when the variable exists already
    CwSExpr *start = nullptr, *end = nullptr; // Count
    CwSExpr* step = nullptr;                  // Count, optional
    CwSExpr* container = nullptr;             // Each
    CwSExpr* startNode = nullptr;             // Each, optional
    CwSExpr* condition = nullptr;             // optional
    CwSStmnts body;
};

enum class CwSCatch : std::uint8_t { None, Catch, CatchAll };

struct CwSTry : CwSNode<CwSNodeKind::Try>
{
    CwSCatch handler = CwSCatch::None;
    CwSStmnts body, catchPart, successPart;
};

// Either a variable with its first value, or a call; and the call that releases it.
struct CwSUsingItem
{
    CwSVarDecl* declaration = nullptr;
    CwSFuncCall* acquire = nullptr;
    CwSStmnt cleanup;
};
struct CwSUsing : CwSNode<CwSNodeKind::Using>
{
    std::span<CwSUsingItem> items;
    CwSStmnts body;
};

struct CwSBlock : CwSNode<CwSNodeKind::Block>
{
    CwSNodeList<CwSVarDecl> locals;
    CwSStmnts statements;
};


// ---- Declarations

struct CwSVarDecl : CwSNode<CwSNodeKind::VarDecl>
{
    bool isStatement = false; // stands on its own: no parameter, member, FOR or USING variable
    bool isConst = false;
    bool isPrivate = false;
    bool typeFirst = false; // written as "INTEGER i"
    bool isUnusedOk = false; // a "*" stands before the name
    CwSTypeDesc type;
    std::string_view name;
    CwSExpr* value = nullptr; // null without one; the first value of a local variable is an assignment in the body
    CwSDoc documentation;
};

struct CwSFunc : CwSNode<CwSNodeKind::Func>
{
    bool isCallback = false;
    bool isPrivate = false;
    CwSTypeDesc result; // VOID without AS
    std::string_view name;
    CwSNodeList<CwSVarDecl> parameters;
    CwSNodeList<CwSVarDecl> locals; // those of braced blocks stand there
    CwSStmnts body, finallyPart;
    CwSDoc documentation;
};

struct CwSStructDecl : CwSNode<CwSNodeKind::StructDecl>
{
    bool isPrivate = false;
    std::string_view name;
    CwSNodeList<CwSVarDecl> members;
    CwSDoc documentation;
};

struct CwSRepoColumn
{
    std::string_view name;
    CwSType type; // of the column, or of the elements of a list
    bool isKey, isList;
};
struct CwSRepoDecl : CwSNode<CwSNodeKind::RepoDecl>
{
    bool isGlobal = false;
    bool isCaseSensitive = false;
    std::string_view name, file; // and the file that declares it
    std::span<CwSRepoColumn> columns; // the keys come first
};

struct CwSUsesDecl : CwSNode<CwSNodeKind::UsesDecl>
{
    std::string_view file;
};

struct CwSLibDecl : CwSNode<CwSNodeKind::LibDecl>
{
    bool complainIfMissing = true;
    std::string_view file;
    std::span<std::string_view> filters;
};

// LIBLIST names a file with the names of libraries, LIBPAT a pattern for them.
struct CwSDynLibDecl : CwSNode<CwSNodeKind::DynLibDecl>
{
    bool isPattern = false;
    std::string_view file;
};

struct CwSExtDll : CwSNode<CwSNodeKind::ExtDll>
{
    bool complainIfMissing = true;
    std::string_view file;
};

struct CwSDynDll : CwSNode<CwSNodeKind::DynDll>
{
    bool isPattern = false;
    std::string_view file;
    CwSNodeList<CwSExtDll> libraries; // filled in by the loader
};

// A script in another language, inside of this one.
struct CwSIntScript : CwSNode<CwSNodeKind::IntScript>
{
    bool isClosed = false; // by a line of its own, not by the next script or the end of the file
    std::string_view name, body;
    std::string_view file, path; // as written, and whole; empty without one
};


// ---- Documentation

enum class CwSDocTag : std::uint8_t
{
    None,
    Function, Struct, Const, ConstRange, Dim, DimRange, Concept,
    Parameter, Default, Result, Example, Header, SeeAlso, Element, Category, Keywords,
    FileDescription, FileVersion,
    Title, Details, Author, Company, Date, Version
};

enum class CwSDocRowKind : std::uint8_t { Text, Note, Info, Warning, Error, Tip, Table, List };

// A row of a table with its cells, or an item of a list with its text.
struct CwSDocCells
{
    bool isKey;
    std::span<std::string_view> cells;
};
struct CwSDocRow
{
    CwSDocRowKind kind = CwSDocRowKind::Text;
    std::uint32_t line = 0;
    std::string_view title, text; // the title only for Note to Tip
    std::span<CwSDocCells> cells; // Table and List
};

struct CwSDocEntry
{
    CwSDocTag tag = CwSDocTag::None;
    std::uint8_t level = 0; // 1 to 5 where one is given
    std::uint32_t line = 0;
    std::string_view text; // behind the tag, on its line
    std::span<CwSDocRow> rows;
};

template <CwSNodeKind nodeKind> struct CwSDocNode : CwSNode<nodeKind>
{
    CwSDoc documentation;
};
struct CwSFileDesc : CwSDocNode<CwSNodeKind::FileDesc> {};
struct CwSFileVer : CwSDocNode<CwSNodeKind::FileVer> {};
struct CwSConcept : CwSDocNode<CwSNodeKind::Concept> {};

// Constants or variables that share one description. They stand among the file's variables, too.
struct CwSDocRange : CwSDocNode<CwSNodeKind::DocRange>
{
    bool isConst = false;
    CwSNodeList<CwSVarDecl> declarations;
};


// ---- A file

struct CwSFileLists
{
    CwSNodeList<CwSUsesDecl> uses;
    CwSNodeList<CwSLibDecl> libraries;
    CwSNodeList<CwSDynLibDecl> libraryLists;
    CwSNodeList<CwSExtDll> extensions;
    CwSNodeList<CwSDynDll> extensionLists;
    CwSFileDesc* description = nullptr;
    CwSNodeList<CwSFileVer> versions;
    CwSNodeList<CwSStructDecl> structs;
    CwSNodeList<CwSRepoDecl> repositories;
    CwSNodeList<CwSVarDecl> variables; // and constants
    CwSNodeList<CwSConcept> concepts;
    CwSNodeList<CwSDocRange> ranges;
    CwSNodeList<CwSFunc> functions; // and callbacks
    CwSNodeList<CwSIntScript> internalScripts;
};

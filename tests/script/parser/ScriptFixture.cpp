#include "script/parser/ScriptFixture.h"

#include "base/CuFormat.h"
#include "script/value/CwSValueText.h"

namespace
{
constexpr const char* signs[] = {"",  "OR", "AND", "<=",  ">=", "<>", "<", ">",  "=", "+",
                                 "-", "*",  "/",   "MOD", "&",  "^",  "="};

std::string showDoc (CwSDoc documentation)
{
    std::string text;
    for (const CwSDocEntry& entry : documentation)
    {
        text +=
            CuFormat ("\n  <[*] [*] [*]", static_cast<int> (entry.tag), static_cast<int> (entry.level), entry.text);
        for (const CwSDocRow& row : entry.rows)
        {
            text += CuFormat ("\n    [*] [*]: [*]", static_cast<int> (row.kind), row.title, row.text);
            for (const CwSDocCells& cells : row.cells)
                for (text += cells.isKey ? "\n      key " : "\n      "; const std::string_view cell : cells.cells)
                    text += std::string (cell) + " | ";
        }
        text += ">";
    }
    return text;
}

std::string list (CwSNodeList<CwSExpr> nodes)
{
    std::string text;
    for (const CwSExpr* const node : nodes)
        text += (text.empty () ? "" : ", ") + showExpr (node);
    return text;
}

std::string showTerms (std::span<CwSTerm> terms)
{
    std::string text = "[";
    for (const CwSTerm& term : terms)
    {
        if (term.op != CwSOperator::None)
            text += std::string (" ") + signs[static_cast<int> (term.op)] + " ";
        text += showExpr (term.operand);
    }
    return text + "]";
}

std::string showLit (const CwSLit& lit)
{
    constexpr const char* suffixes[] = {"", "@", "@-@", "@NoCheck@"};
    const char* const suffix = suffixes[static_cast<int> (lit.suffix)];
    switch (lit.type)
    {
    case CwSLitKind::Integer: return CuFormat ("[*]", lit.integer);
    case CwSLitKind::Float: return CuFormat ("[*]f", lit.number);
    case CwSLitKind::String: return CuFormat ("\"[*]\"[*]", lit.text, suffix);
    case CwSLitKind::MultiLang:
    {
        std::string text;
        for (const auto& [language, piece] : lit.texts)
            text += CuFormat ("[*]:\"[*]\" ", language, piece);
        return "#" + text + "#" + suffix;
    }
    case CwSLitKind::Version: return "V" + FormatVersionValue (*lit.version);
    case CwSLitKind::IpAddress: return "IP" + FormatIpValue (lit.address);
    case CwSLitKind::IpAddress6: return "IP6" + FormatIp6Value (*lit.address6);
    case CwSLitKind::ValueList: return "{" + list (lit.items) + "}";
    case CwSLitKind::Date: return CuFormat ("D[*]", lit.time);
    case CwSLitKind::Time: return CuFormat ("T[*]", lit.time);
    case CwSLitKind::DateTime: return CuFormat ("DT[*]", lit.time);
    }
    return "?";
}

std::string showAccess (const CwSVarAccess& access)
{
    std::string text;
    for (const CwSAccessElem& element : access.elements)
    {
        text += (text.empty () ? "" : ".") + std::string (element.name);
        if (!element.indices.empty ())
            text += "[" + list (element.indices) + "]";
    }
    return text;
}

std::string showCall (const CwSFuncCall& call)
{
    std::string text = call.isZrp ? "ZRP " : "";
    if (call.receiver)
        text += showAccess (*call.receiver) + ".";
    text += std::string (call.name) + "(";
    for (std::size_t i = 0; i < call.arguments.size (); ++i)
    {
        const CwSNamedExpr& argument = call.arguments[i];
        text += i ? ", " : "";
        text += argument.name.empty () ? "" : std::string (argument.name) + ":=";
        text += argument.expr ? showExpr (argument.expr) : "";
    }
    return text + ")" + (call.inFile ? " IN " + showExpr (call.inFile) : "");
}

std::string showVariable (const CwSVarDecl& declaration)
{
    std::string text = declaration.isPrivate ? "PRIVATE " : "";
    text += declaration.isConst ? "CONST " : declaration.isStatement ? "DIM " : "";
    const std::string name = (declaration.isUnusedOk ? "*" : "") + std::string (declaration.name);
    const std::string type = declaration.type.GetName ();
    text += declaration.typeFirst ? type + " " + name : name + " AS " + type;
    return text + (declaration.value ? " = " + showExpr (declaration.value) : "") +
           showDoc (declaration.documentation);
}

std::string showVariables (CwSNodeList<CwSVarDecl> declarations)
{
    std::string text;
    for (const CwSVarDecl* const declaration : declarations)
        text += showVariable (*declaration) + ", ";
    return text;
}

std::string showParts (std::string_view word, std::span<CwSExprStmnts> parts)
{
    std::string text;
    for (const CwSExprStmnts& part : parts)
        text += CuFormat ("[*] [*] {[*]} ", word, showExpr (part.condition), showStmnts (part.statements));
    return text;
}

std::string showNode (const CwSStmnt& statement)
{
    const CwSObject* const node = statement.node;
    switch (statement.type)
    {
    case CwSStmntKind::Try:
    {
        const CwSTry& tried = node->As<CwSTry> ();
        return CuFormat ("TRY {[*]} handler [*] {[*]} success {[*]}", showStmnts (tried.body),
                         static_cast<int> (tried.handler), showStmnts (tried.catchPart),
                         showStmnts (tried.successPart));
    }
    case CwSStmntKind::Using:
    {
        std::string text = "USING";
        for (const CwSUsingItem& item : node->As<CwSUsing> ().items)
            text +=
                CuFormat (" [*] > [*]", item.declaration ? showVariable (*item.declaration) : showExpr (item.acquire),
                          showNode (item.cleanup));
        return text + " {" + showStmnts (node->As<CwSUsing> ().body) + "}";
    }
    case CwSStmntKind::If:
        return showParts ("IF", node->As<CwSIf> ().parts) + "ELSE {" + showStmnts (node->As<CwSIf> ().elsePart) + "}";
    case CwSStmntKind::Select:
        return "SELECT " + showExpr (node->As<CwSSelect> ().selector) + " " +
               showParts ("CASE", node->As<CwSSelect> ().cases) + "DEFAULT {" +
               showStmnts (node->As<CwSSelect> ().defaultPart) + "}";
    case CwSStmntKind::Block:
        return CuFormat ("BLOCK [*]{[*]}", showVariables (node->As<CwSBlock> ().locals),
                         showStmnts (node->As<CwSBlock> ().statements));
    case CwSStmntKind::Loop:
    {
        const CwSLoop& loop = node->As<CwSLoop> ();
        return CuFormat ("LOOP [*] [*] {[*]}", static_cast<int> (loop.type), showExpr (loop.body.condition),
                         showStmnts (loop.body.statements));
    }
    case CwSStmntKind::For:
    {
        const CwSFor& loop = node->As<CwSFor> ();
        std::string text =
            loop.declaration ? "FOR " + showVariable (*loop.declaration) : CuFormat ("FOR [*]", loop.variable);
        for (const CwSExpr* const part :
             {loop.container, loop.startNode, loop.start, loop.end, loop.step, loop.condition})
            text += " " + showExpr (part);
        return text + " {" + showStmnts (loop.body) + "}";
    }
    case CwSStmntKind::Assign:
    {
        const CwSAssign& assign = node->As<CwSAssign> ();
        return CuFormat ("[*] [*]: [*]", showAccess (*assign.target), signs[static_cast<int> (assign.op)],
                         showExpr (assign.value));
    }
    case CwSStmntKind::Call: return showCall (node->As<CwSFuncCall> ());
    case CwSStmntKind::Return: return "RETURN " + showExpr (static_cast<const CwSExpr*> (node));
    case CwSStmntKind::EndLoop: return "ENDLOOP";
    case CwSStmntKind::EndFor: return "ENDFOR";
    case CwSStmntKind::End: return "END";
    case CwSStmntKind::EndAll: return "ENDALL";
    }
    return "?";
}
}

std::string showExpr (const CwSExpr* node)
{
    if (!node)
        return "-";
    switch (node->kind)
    {
    case CwSNodeKind::CondExpr:
    {
        const CwSCondExpr& cond = node->As<CwSCondExpr> ();
        return CuFormat ("[[*] ? [*] : [*]]", showExpr (cond.condition), showExpr (cond.thenPart),
                         showExpr (cond.elsePart));
    }
    case CwSNodeKind::OrExpr: return showTerms (node->As<CwSOrExpr> ().terms);
    case CwSNodeKind::AndExpr: return showTerms (node->As<CwSAndExpr> ().terms);
    case CwSNodeKind::AddExpr: return showTerms (node->As<CwSAddExpr> ().terms);
    case CwSNodeKind::MulExpr: return showTerms (node->As<CwSMulExpr> ().terms);
    case CwSNodeKind::RelExpr:
    {
        const CwSRelExpr& relation = node->As<CwSRelExpr> ();
        return "[" + showExpr (relation.left) + " " + signs[static_cast<int> (relation.op)] + " " +
               showExpr (relation.right) + "]";
    }
    case CwSNodeKind::Prim:
        return (node->As<CwSPrim> ().isNot ? "NOT " : "()") + showExpr (node->As<CwSPrim> ().operand);
    case CwSNodeKind::Lit: return showLit (node->As<CwSLit> ());
    case CwSNodeKind::VarAccess: return showAccess (node->As<CwSVarAccess> ());
    case CwSNodeKind::FuncCall: return showCall (node->As<CwSFuncCall> ());
    default: return "?";
    }
}

std::string showStmnts (CwSStmnts statements)
{
    std::string text;
    for (const CwSStmnt& statement : statements)
        text += (text.empty () ? "" : "; ") + showNode (statement);
    return text;
}

std::string showFile (const CwSFileLists& file)
{
    std::string text;
    const auto add = [&] (const auto&... parts) { ((text += parts), ...) += '\n'; };
    for (const CwSUsesDecl* const node : file.uses)
        add ("USES ", node->file);
    for (const CwSLibDecl* const node : file.libraries)
    {
        add ("LIB ", node->file, node->complainIfMissing ? "" : " may be missing");
        for (const std::string_view filter : node->filters)
            add ("  ", filter);
    }
    for (const CwSDynLibDecl* const node : file.libraryLists)
        add (node->isPattern ? "LIBPAT " : "LIBLIST ", node->file);
    for (const CwSExtDll* const node : file.extensions)
        add ("EXTENSIONDLL ", node->file, node->complainIfMissing ? "" : " may be missing");
    for (const CwSDynDll* const node : file.extensionLists)
        add (node->isPattern ? "EXTENSIONDLLPAT " : "EXTENSIONDLLLIST ", node->file);
    if (file.description)
        add (showDoc (file.description->documentation));
    for (const CwSFileVer* const node : file.versions)
        add (showDoc (node->documentation));
    for (const CwSConcept* const node : file.concepts)
        add (showDoc (node->documentation));
    for (const CwSStructDecl* const node : file.structs)
        add (node->isPrivate ? "PRIVATE " : "", "STRUCT ", node->name, " ", showVariables (node->members),
             showDoc (node->documentation));
    for (const CwSRepoDecl* const node : file.repositories)
    {
        add ("REPOSITORY ", node->name, node->isGlobal ? " global" : "", node->isCaseSensitive ? " exact" : "");
        for (const CwSRepoColumn& column : node->columns)
            add ("  ", column.name,
                 column.isKey    ? " key "
                 : column.isList ? " list "
                                 : " ",
                 CwSTypeDesc (column.type).GetName ());
    }
    add (showVariables (file.variables));
    for (const CwSDocRange* const node : file.ranges)
        add (node->isConst ? "CONSTRANGE " : "DIMRANGE ", showVariables (node->declarations),
             showDoc (node->documentation));
    for (const CwSFunc* const node : file.functions)
        add (node->isPrivate ? "PRIVATE " : "", node->isCallback ? "CALLBACK " : "FUNCTION ", node->name, " (",
             showVariables (node->parameters), ") ", node->result.GetName (), " ", showVariables (node->locals),
             showDoc (node->documentation), "\n  ", showStmnts (node->body), "\n  FINALLY ",
             showStmnts (node->finallyPart));
    for (const CwSIntScript* const node : file.internalScripts)
        add ("SCRIPT ", node->name, " ", node->file, node->isClosed ? " closed" : "", "\n", node->body);

    // What is PRIVATE gets another number in every file.
    for (std::size_t at = 0; (at = text.find ('#', at)) != text.npos; ++at)
        if (const std::size_t end = text.find_first_not_of ("0123456789", at + 1);
            end != text.npos && text[end] == '#')
            text.erase (at + 1, end - at);
    return text;
}

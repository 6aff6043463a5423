// Expressions and statements.
#include "base/CuNumber.h"
#include "base/CuStr.h"
#include "script/catalogue/CwSCatalogue.h"
#include "script/catalogue/CwSSignature.h"
#include "script/parser/CwSPrinter.h"
#include "script/value/CwSValueText.h"
#include "text/CuLanguageTable.h"

#include <cmath>

namespace
{
// In the order of CwSOperator.
constexpr std::string_view operators[] = {"",  "OR", "AND", "<=", ">=",  "<>", "<", ">", "=",
                                          "+", "-",  "*",   "/",  "MOD", "&",  "^", "="};

// In a form that reads as a number with a point again.
std::string floatText (double value)
{
    if (std::isinf (value))
        return value < 0 ? "-1e999" : "1e999";
    const std::string text = CuDoubleText (value);
    return text.find_first_of (".e") == std::string::npos ? text + ".0" : text;
}

// Behind the range of a FOR, a variable named STEP or STARTNODE would be taken for a part of the range. It can stand
// there since the declaration in front of it is printed with the function.
bool beginsLikeRange (const CwSFor& node)
{
    if (node.condition || node.step || node.startNode || node.type == CwSForKind::Repository || node.body.empty () ||
        node.body[0].type != CwSStmntKind::Assign)
        return false;
    const std::string_view name = node.body[0].node->As<CwSAssign> ().target->elements[0].name;
    return CuStrIEqual (name, node.type == CwSForKind::Each ? "STARTNODE" : "STEP");
}
}

void CwSPrint (std::string& out, const CwSObject& node, unsigned flags)
{
    CwSPrinter (out, flags).Print (node);
}

std::string_view CwSTextOf (CwSOperator op) noexcept
{
    return operators[static_cast<int> (op)];
}

std::string CwSPrintLine (const CwSObject& node, const CwSFindFunction& find)
{
    std::string text;
    CwSPrinter (text, PrintOneLine | PrintNoSecrets, find).Print (node);
    return text;
}

bool CwSIsSecret (const CwSFuncCall& call, std::size_t argument, const CwSFindFunction& find)
{
    std::string unused;
    return CwSPrinter (unused, 0, find).IsSecret (call, argument);
}

void CwSPrinter::Print (const CwSObject& node, int indent)
{
    switch (node.kind)
    {
    case CwSNodeKind::CondExpr:
        Print (*node.As<CwSCondExpr> ().condition);
        Optional (" ? ", node.As<CwSCondExpr> ().thenPart);
        Optional (" : ", node.As<CwSCondExpr> ().elsePart);
        break;
    case CwSNodeKind::OrExpr: Terms (node.As<CwSOrExpr> ().terms); break;
    case CwSNodeKind::AndExpr: Terms (node.As<CwSAndExpr> ().terms); break;
    case CwSNodeKind::AddExpr: Terms (node.As<CwSAddExpr> ().terms); break;
    case CwSNodeKind::MulExpr: Terms (node.As<CwSMulExpr> ().terms); break;
    case CwSNodeKind::RelExpr:
    {
        const CwSRelExpr& relation = node.As<CwSRelExpr> ();
        const CwSTerm terms[] = {{CwSOperator::None, relation.left}, {relation.op, relation.right}};
        Terms (terms);
        break;
    }
    case CwSNodeKind::Prim:
        Add (node.As<CwSPrim> ().isNot ? "NOT " : "(");
        Print (*node.As<CwSPrim> ().operand);
        Add (node.As<CwSPrim> ().isNot ? "" : ")");
        break;
    case CwSNodeKind::Lit: Literal (node.As<CwSLit> ()); break;
    case CwSNodeKind::VarAccess: Access (node.As<CwSVarAccess> ()); break;
    case CwSNodeKind::FuncCall: Call (node.As<CwSFuncCall> ()); break;
    case CwSNodeKind::Stmnt: Statement (node.As<CwSStmnt> (), indent); break;
    case CwSNodeKind::Assign: Assign (node.As<CwSAssign> ()); break;
    case CwSNodeKind::Loop: Loop (node.As<CwSLoop> (), indent); break;
    case CwSNodeKind::For: For (node.As<CwSFor> (), indent); break;
    case CwSNodeKind::Try: Try (node.As<CwSTry> (), indent); break;
    case CwSNodeKind::Using: Using (node.As<CwSUsing> (), indent); break;
    case CwSNodeKind::If: If (node.As<CwSIf> (), indent); break;
    case CwSNodeKind::Select: Select (node.As<CwSSelect> (), indent); break;
    case CwSNodeKind::Block: Block (node.As<CwSBlock> (), indent); break;
    default: Declaration (node, indent); break;
    }
}

// ---- Expressions

void CwSPrinter::Terms (std::span<const CwSTerm> terms)
{
    for (const CwSTerm& term : terms)
    {
        if (term.op != CwSOperator::None)
            ((out_ += ' ') += CwSTextOf (term.op)) += ' ';
        Print (*term.operand);
    }
}

void CwSPrinter::List (CwSNodeList<CwSExpr> items)
{
    for (std::string_view separator; const CwSExpr* const item : items)
    {
        Add (std::exchange (separator, ", "));
        Print (*item);
    }
}

void CwSPrinter::Quoted (std::string_view text)
{
    if (Has (PrintNoTexts))
        return;
    out_ += '"';
    for (const char c : text)
        out_.append (c == '"' ? 2 : 1, c);
    out_ += '"';
}

void CwSPrinter::Literal (const CwSLit& node)
{
    const auto typed = [&] (std::string_view type, std::string_view value)
    { ((((out_ += '\'') += type) += ": ") += value) += '\''; };
    switch (node.type)
    {
    case CwSLitKind::Integer: Add (std::to_string (node.integer)); break;
    case CwSLitKind::Float: Add (floatText (node.number)); break;
    case CwSLitKind::String: Quoted (node.text); break;
    case CwSLitKind::MultiLang:
        if (Has (PrintNoTexts))
            break;
        Add ("# ");
        for (const CwSLangText& piece : node.texts)
        {
            if (&piece != node.texts.data ())
                ((out_ += ", ") += CuLanguageCodeOf (piece.language)) += " : ";
            Quoted (piece.text);
        }
        Add (" #");
        break;
    case CwSLitKind::Date: typed ("D", FormatDateValue (node.time)); break;
    case CwSLitKind::Time: typed ("T", FormatTimeValue (node.time)); break;
    case CwSLitKind::DateTime: typed ("DT", FormatDateTimeValue (node.time)); break;
    case CwSLitKind::Version: typed ("V", FormatVersionValue (*node.version)); break;
    case CwSLitKind::IpAddress: typed ("IP4", FormatIpValue (node.address)); break;
    case CwSLitKind::IpAddress6: typed ("IP6", FormatIp6Value (*node.address6)); break;
    case CwSLitKind::ValueList:
        Add ("{ ");
        List (node.items);
        Add (" }");
        break;
    }
}

void CwSPrinter::Access (const CwSVarAccess& node)
{
    for (const CwSAccessElem& element : node.elements)
    {
        Add (&element == node.elements.data () ? "" : ".");
        Name (element.name);
        if (element.indices.empty ())
            continue;
        Add (" [");
        List (element.indices);
        Add ("]");
    }
}

void CwSPrinter::Call (const CwSFuncCall& node)
{
    Add (node.inFile ? "CALL " : node.isZrp ? "CALLZRP " : "");
    if (node.receiver)
    {
        Access (*node.receiver);
        Add (".");
    }
    Name (node.name);
    Add (" (");
    for (std::size_t i = 0; i < node.arguments.size (); ++i)
    {
        const CwSNamedExpr& argument = node.arguments[i];
        Add (i ? ", " : "");
        if (!argument.name.empty ())
            (out_ += argument.name) += ":=";
        if (argument.expr && Has (PrintNoSecrets) && IsSecret (node, i))
            Add ("\"***\"");
        else
            Optional ("", argument.expr);
    }
    Add (")");
    Optional (" IN ", node.inFile);
}

// A method counts for every type that has one of its name.
bool CwSPrinter::IsSecret (const CwSFuncCall& call, std::size_t argument) const
{
    const std::string_view name = call.arguments[argument].name;
    const auto isSecret = [&] (const CwSFuncDef& record)
    {
        const std::vector<CwSParam>& params = CwSSignature::Of (record).params;
        for (std::size_t i = 0; i < params.size (); ++i)
            if (params[i].isSecret && (name.empty () ? i == argument : CuStrIEqual (params[i].name, name)))
                return true;
        return false;
    };
    if (call.receiver)
    {
        const CwSFuncDef* method = FindBuiltinMethod (call.name);
        while (method && !isSecret (*method))
            method = FindBuiltinMethod (call.name, method);
        return method;
    }
    const CwSFuncDef* record = FindBuiltinFunction (call.name);
    if (!record && find_)
        record = find_ (call.name);
    return record && isSecret (*record);
}

void CwSPrinter::Brackets (std::string_view keyword, const CwSExpr& expression)
{
    Add (keyword);
    Add (" (");
    Print (expression);
    Add (")");
}

void CwSPrinter::Optional (std::string_view keyword, const CwSExpr* expression)
{
    if (!expression)
        return;
    Add (keyword);
    Print (*expression);
}

// ---- Statements

void CwSPrinter::Statement (const CwSStmnt& node, int indent)
{
    Indent (indent);
    switch (node.type)
    {
    case CwSStmntKind::Return:
        if (node.node)
            Brackets ("RETURN", static_cast<const CwSExpr&> (*node.node));
        else
            Add ("RETURN");
        break;
    case CwSStmntKind::EndLoop: Add ("ENDLOOP"); break;
    case CwSStmntKind::EndFor: Add ("ENDFOR"); break;
    case CwSStmntKind::End: Add ("END"); break;
    case CwSStmntKind::EndAll: Add ("ENDALL"); break;
    default: Print (*node.node, indent); break;
    }
    EndLine ();
}

// The brackets of a block that is all there is stand below the keyword it belongs to.
void CwSPrinter::Statements (CwSStmnts statements, int indent, bool alignsBlock)
{
    if (alignsBlock && statements.size () == 1 && statements[0].type == CwSStmntKind::Block)
        indent -= 2;
    for (const CwSStmnt& statement : statements)
        Statement (statement, indent);
}

void CwSPrinter::Part (const CwSExprStmnts& part, int indent)
{
    Add ("(");
    Print (*part.condition);
    Add (")");
    if (Has (PrintOneLine))
        return;
    Add ("\n");
    Statements (part.statements, indent + 2);
}

void CwSPrinter::Assign (const CwSAssign& node)
{
    Access (*node.target);
    Add (" ");
    Add (CwSTextOf (node.op));
    if (node.op != CwSOperator::Assign)
        Add (node.value ? "=" : CwSTextOf (node.op));
    Optional (" ", node.value);
}

void CwSPrinter::If (const CwSIf& node, int indent)
{
    Add ("IF ");
    Part (node.parts[0], indent);
    if (Has (PrintOneLine))
        return;
    for (const CwSExprStmnts& part : node.parts.subspan (1))
    {
        Indent (indent);
        Add ("ELSEIF ");
        Part (part, indent);
    }
    if (!node.elsePart.empty ())
    {
        Line (indent, "ELSE");
        Statements (node.elsePart, indent + 2);
    }
    Indent (indent);
    Add ("ENDIF");
}

void CwSPrinter::Select (const CwSSelect& node, int indent)
{
    Brackets ("SELECT", *node.selector);
    if (Has (PrintOneLine))
        return;
    Add ("\n");
    for (const CwSExprStmnts& part : node.cases)
    {
        Indent (indent + 2);
        Add ("CASE ");
        Part (part, indent + 2);
    }
    if (!node.defaultPart.empty ())
    {
        Line (indent + 2, "DEFAULT");
        Statements (node.defaultPart, indent + 4);
    }
    Indent (indent);
    Add ("ENDSELECT");
}

void CwSPrinter::Loop (const CwSLoop& node, int indent)
{
    Add ("DO");
    if (node.type == CwSLoopKind::WhileFirst || node.type == CwSLoopKind::UntilFirst)
        Brackets (node.type == CwSLoopKind::WhileFirst ? " WHILE" : " UNTIL", *node.body.condition);
    if (Has (PrintOneLine))
        return;
    Add ("\n");
    Statements (node.body.statements, indent + 2);
    Indent (indent);
    Add ("LOOP");
    if (node.type == CwSLoopKind::WhileLast || node.type == CwSLoopKind::UntilLast)
        Brackets (node.type == CwSLoopKind::WhileLast ? " WHILE" : " UNTIL", *node.body.condition);
}

void CwSPrinter::For (const CwSFor& node, int indent)
{
    Add (node.type == CwSForKind::Each         ? "FOR EACH "
         : node.type == CwSForKind::Repository ? "FOR REPOSITORY "
                                               : "FOR ");
    if (node.declaration)
        Variable (*node.declaration, 0);
    else
        Name (node.variable);
    Optional (" IN ", node.container);
    Optional (" STARTNODE ", node.startNode);
    Optional (" = ", node.start);
    Optional (" TO ", node.end);
    Optional (" STEP ", node.step);
    if (node.condition)
        Brackets (node.isWhile ? " WHILE" : " UNTIL", *node.condition);
    if (Has (PrintOneLine))
        return;
    if (beginsLikeRange (node))
        Add (" WHILE (True)");
    Add ("\n");
    Statements (node.body, indent + 2);
    Indent (indent);
    Add ("NEXT");
}

void CwSPrinter::Try (const CwSTry& node, int indent)
{
    Add ("TRY");
    if (Has (PrintOneLine))
        return;
    Add ("\n");
    Statements (node.body, indent + 2);
    // Without statements, too: errors end there.
    if (node.handler != CwSCatch::None)
    {
        Line (indent, node.handler == CwSCatch::CatchAll ? "CATCHALL" : "CATCH");
        Statements (node.catchPart, indent + 2);
    }
    if (!node.successPart.empty ())
    {
        Line (indent, "SUCCESS");
        Statements (node.successPart, indent + 2);
    }
    Indent (indent);
    Add ("ENDTRY");
}

void CwSPrinter::Using (const CwSUsing& node, int indent)
{
    Add ("USING");
    if (Has (PrintOneLine))
        return;
    Add (" (");
    for (const CwSUsingItem& item : node.items)
    {
        if (&item != node.items.data ())
        {
            Add (",\n");
            Indent (indent + 7);
        }
        if (item.declaration)
            Variable (*item.declaration, 0);
        else
            Call (*item.acquire);
        Add (" CLEANUP ");
        Call (item.cleanup.node->As<CwSFuncCall> ());
    }
    Add (")\n");
    Statements (node.body, indent + 2);
    Indent (indent);
    Add ("ENDUSING");
}

void CwSPrinter::Block (const CwSBlock& node, int indent)
{
    if (Has (PrintOneLine))
        return;
    Add ("{\n");
    for (const CwSVarDecl* const local : node.locals)
        Variable (*local, indent + 2);
    if (!node.locals.empty () && !node.statements.empty ())
        Add ("\n");
    Statements (node.statements, indent + 2, false);
    Indent (indent);
    Add ("}");
}

std::string QuoteScriptString (std::string_view text)
{
    std::string quoted;
    for (const char c : text)
        switch (c)
        {
        case '"': quoted += "\"\""; break;
        case '\n': quoted += "\" & ccNewLine & \""; break;
        case '\t': quoted += "\" & ccTab & \""; break;
        default: quoted += c; break;
        }
    return quoted;
}

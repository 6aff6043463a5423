#include "script/parser/CwSPrint.h"

#include "base/CuLanguageTable.h"
#include "base/CuNumber.h"
#include "script/catalogue/CwSCatalogue.h"
#include "script/catalogue/CwSSignature.h"
#include "script/value/CwSValueText.h"

namespace
{
constexpr std::string_view operatorText (CwSOperator op) noexcept
{
    switch (op)
    {
    case CwSOperator::Or: return " OR ";
    case CwSOperator::And: return " AND ";
    case CwSOperator::LessEqual: return " <= ";
    case CwSOperator::GreaterEqual: return " >= ";
    case CwSOperator::NotEqual: return " <> ";
    case CwSOperator::Less: return " < ";
    case CwSOperator::Greater: return " > ";
    case CwSOperator::Equal: return " = ";
    case CwSOperator::Add: return " + ";
    case CwSOperator::Subtract: return " - ";
    case CwSOperator::Multiply: return " * ";
    case CwSOperator::Divide: return " / ";
    case CwSOperator::Mod: return " MOD ";
    case CwSOperator::Join: return " & ";
    case CwSOperator::JoinPath: return " ^ ";
    case CwSOperator::Assign: return " = ";
    case CwSOperator::Increment: return " ++";
    case CwSOperator::Decrement: return " --";
    case CwSOperator::None: break;
    }
    return {};
}

class Printer
{
public:
    std::string text;

    void Print (const CwSObject& node)
    {
        switch (node.kind)
        {
        case CwSNodeKind::CondExpr:
        {
            const auto& expression = node.As<CwSCondExpr> ();
            Print (*expression.condition);
            text += " ? ";
            Print (*expression.thenPart);
            text += " : ";
            Print (*expression.elsePart);
            break;
        }
        case CwSNodeKind::OrExpr: Terms (node.As<CwSOrExpr> ().terms); break;
        case CwSNodeKind::AndExpr: Terms (node.As<CwSAndExpr> ().terms); break;
        case CwSNodeKind::AddExpr: Terms (node.As<CwSAddExpr> ().terms); break;
        case CwSNodeKind::MulExpr: Terms (node.As<CwSMulExpr> ().terms); break;
        case CwSNodeKind::RelExpr:
            Print (*node.As<CwSRelExpr> ().left);
            text += operatorText (node.As<CwSRelExpr> ().op);
            Print (*node.As<CwSRelExpr> ().right);
            break;
        case CwSNodeKind::Prim:
            text += node.As<CwSPrim> ().isNot ? "NOT " : "(";
            Print (*node.As<CwSPrim> ().operand);
            text += node.As<CwSPrim> ().isNot ? "" : ")";
            break;
        case CwSNodeKind::Lit: Literal (node.As<CwSLit> ()); break;
        case CwSNodeKind::VarAccess: Access (node.As<CwSVarAccess> ()); break;
        case CwSNodeKind::FuncCall: Call (node.As<CwSFuncCall> ()); break;
        case CwSNodeKind::Stmnt: Statement (node.As<CwSStmnt> ()); break;
        case CwSNodeKind::Assign:
            Print (*node.As<CwSAssign> ().target);
            Assignment (node.As<CwSAssign> ());
            break;
        case CwSNodeKind::If: Condition ("IF", *node.As<CwSIf> ().parts[0].condition); break;
        case CwSNodeKind::Select: Condition ("SELECT", *node.As<CwSSelect> ().selector); break;
        case CwSNodeKind::Loop: Loop (node.As<CwSLoop> ()); break;
        case CwSNodeKind::For: For (node.As<CwSFor> ()); break;
        case CwSNodeKind::Try: text += "TRY"; break;
        case CwSNodeKind::Using: text += "USING"; break;
        case CwSNodeKind::VarDecl: Declaration (node.As<CwSVarDecl> ()); break;
        case CwSNodeKind::Func:
            text += node.As<CwSFunc> ().isPrivate ? "PRIVATE " : "";
            text += node.As<CwSFunc> ().isCallback ? "CALLBACK " : "FUNCTION ";
            Name (node.As<CwSFunc> ().name);
            text += " ()";
            break;
        case CwSNodeKind::StructDecl:
            text += "STRUCT ";
            Name (node.As<CwSStructDecl> ().name);
            break;
        default: break;
        }
    }

private:
    void Name (std::string_view name) { text += StripStructNameSuffix (name); }

    void Quoted (std::string_view content)
    {
        text += '"';
        for (const char c : content)
            text.append (c == '"' ? 2 : 1, c);
        text += '"';
    }

    void List (CwSNodeList<CwSExpr> items)
    {
        for (const CwSExpr* item : items)
        {
            if (item != items.front ())
                text += ", ";
            Print (*item);
        }
    }

    void Terms (std::span<const CwSTerm> terms)
    {
        for (const CwSTerm& term : terms)
        {
            if (&term != terms.data ())
                text += operatorText (term.op);
            Print (*term.operand);
        }
    }

    void Literal (const CwSLit& node)
    {
        const auto typed = [&] (std::string_view prefix, std::string_view value)
        { ((((text += '\'') += prefix) += ": ") += value) += '\''; };
        switch (node.type)
        {
        case CwSLitKind::Integer: text += std::to_string (node.integer); break;
        case CwSLitKind::Float:
        {
            // With its point, so that it reads as what it is.
            const std::string number = CuDoubleText (node.number);
            text += number;
            text += number.find_first_of (".eE") == std::string::npos ? ".0" : "";
            break;
        }
        case CwSLitKind::String: Quoted (node.text); break;
        case CwSLitKind::MultiLang:
            text += "# ";
            for (const CwSLangText& one : node.texts)
            {
                if (&one != node.texts.data ())
                    ((text += ", ") += CuLanguageCodeOf (one.language)) += " : ";
                Quoted (one.text);
            }
            text += " #";
            break;
        case CwSLitKind::Date: typed ("D", FormatDateValue (node.time)); break;
        case CwSLitKind::Time: typed ("T", FormatTimeValue (node.time)); break;
        case CwSLitKind::DateTime: typed ("DT", FormatDateTimeValue (node.time)); break;
        case CwSLitKind::Version: typed ("V", FormatVersionValue (*node.version)); break;
        case CwSLitKind::IpAddress: typed ("IP4", FormatIpValue (node.address)); break;
        case CwSLitKind::IpAddress6: typed ("IP6", FormatIp6Value (*node.address6)); break;
        case CwSLitKind::ValueList:
            text += "{ ";
            List (node.items);
            text += " }";
            break;
        }
    }

    void Access (const CwSVarAccess& access)
    {
        for (const CwSAccessElem& element : access.elements)
        {
            if (&element != access.elements.data ())
                text += '.';
            Name (element.name);
            if (element.indices.empty ())
                continue;
            text += " [";
            List (element.indices);
            text += ']';
        }
    }

    static bool IsSecret (const CwSFuncCall& call, std::size_t argument)
    {
        const CwSFuncDef* record = call.receiver ? FindBuiltinMethod (call.name) : FindBuiltinFunction (call.name);
        for (; record; record = call.receiver ? FindBuiltinMethod (call.name, record) : nullptr)
        {
            const std::vector<CwSParam>& params = CwSSignature::Of (*record).params;
            const std::string_view name = call.arguments[argument].name;
            for (std::size_t i = 0; i < params.size (); ++i)
                if (params[i].isSecret && (name.empty () ? i == argument : CuStrIEqual (params[i].name, name)))
                    return true;
        }
        return false;
    }

    void Call (const CwSFuncCall& call)
    {
        text += call.inFile ? "CALL " : call.isZrp ? "CALLZRP " : "";
        if (call.receiver)
        {
            Access (*call.receiver);
            text += '.';
        }
        Name (call.name);
        text += " (";
        for (std::size_t i = 0; i < call.arguments.size (); ++i)
        {
            const CwSNamedExpr& argument = call.arguments[i];
            text += i > 0 ? ", " : "";
            if (!argument.name.empty ())
                (text += argument.name) += ":=";
            if (argument.expr && IsSecret (call, i))
                text += "\"***\"";
            else if (argument.expr)
                Print (*argument.expr);
        }
        text += ')';
        if (!call.inFile)
            return;
        text += " IN ";
        Print (*call.inFile);
    }

    void Condition (std::string_view keyword, const CwSExpr& condition)
    {
        (text += keyword) += " (";
        Print (condition);
        text += ')';
    }

    void Statement (const CwSStmnt& statement)
    {
        switch (statement.type)
        {
        case CwSStmntKind::Return:
            if (statement.node)
                Condition ("RETURN", static_cast<const CwSExpr&> (*statement.node));
            else
                text += "RETURN";
            break;
        case CwSStmntKind::EndLoop: text += "ENDLOOP"; break;
        case CwSStmntKind::EndFor: text += "ENDFOR"; break;
        case CwSStmntKind::End: text += "END"; break;
        case CwSStmntKind::EndAll: text += "ENDALL"; break;
        default: Print (*statement.node);
        }
    }

    void Assignment (const CwSAssign& node)
    {
        std::string_view op = operatorText (node.op);
        if (node.value && node.op != CwSOperator::Assign)
        {
            text += op.substr (0, 2);
            op = "= ";
        }
        text += op;
        if (node.value)
            Print (*node.value);
    }

    void Loop (const CwSLoop& node)
    {
        text += "DO";
        if (node.type == CwSLoopKind::WhileFirst || node.type == CwSLoopKind::UntilFirst)
            Condition (node.type == CwSLoopKind::WhileFirst ? " WHILE" : " UNTIL", *node.body.condition);
    }

    void For (const CwSFor& node)
    {
        text += node.type == CwSForKind::Each         ? "FOR EACH "
                : node.type == CwSForKind::Repository ? "FOR REPOSITORY "
                                                      : "FOR ";
        if (node.declaration)
            Declaration (*node.declaration);
        else
            Name (node.variable);
        const auto part = [&] (std::string_view keyword, const CwSExpr* expression)
        {
            if (!expression)
                return;
            text += keyword;
            Print (*expression);
        };
        part (" IN ", node.container);
        part (" STARTNODE ", node.startNode);
        part (" = ", node.start);
        part (" TO ", node.end);
        part (" STEP ", node.step);
        if (node.condition)
            Condition (node.isWhile ? " WHILE" : " UNTIL", *node.condition);
    }

    void Declaration (const CwSVarDecl& node)
    {
        if (node.isStatement)
        {
            text += node.isPrivate ? "PRIVATE " : "";
            text += node.isConst ? "CONST " : node.typeFirst ? "" : "DIM ";
        }
        const std::string type = node.type.GetName ();
        const std::string_view star = node.isUnusedOk ? "*" : "";
        if (node.typeFirst)
            ((text += type) += ' ') += star;
        else
            text += star;
        Name (node.name);
        if (!node.typeFirst)
            (text += " AS ") += type;
        if (!node.value)
            return;
        text += " = ";
        Print (*node.value);
    }
};
}

std::string CwSPrintLine (const CwSObject& node)
{
    Printer printer;
    printer.Print (node);
    return std::move (printer.text);
}

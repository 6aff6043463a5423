// Expressions, with everything that can stand in them.
#include "base/CuDepthGuard.h"
#include "base/CuFail.h"
#include "base/CuStr.h"
#include "script/catalogue/CwSCatalogue.h"
#include "script/parser/CwSParseTexts.h"
#include "script/parser/CwSParser.h"
#include "text/CuLanguageTable.h"

#include <algorithm>

namespace
{
// How tightly operators bind, from OR to the multiplying ones; -1 for what continues no expression.
constexpr int loosest = 0, relation = 2, tightest = 4;

constexpr int levelOf (CwSOperator op) noexcept
{
    if (op == CwSOperator::None || op >= CwSOperator::Assign)
        return -1;
    return op >= CwSOperator::Multiply    ? tightest
           : op >= CwSOperator::Add       ? 3
           : op >= CwSOperator::LessEqual ? relation
           : op == CwSOperator::And       ? 1
                                          : loosest;
}

std::optional<int> languageId (std::string_view code)
{
    for (const CuLanguage& language : CuLanguages ())
        if (CuStrIEqual (language.code, code))
            return language.id;
    return std::nullopt;
}
}

CwSExpr* CwSParser::ParseWholeExpr ()
{
    CwSExpr* const expression = ParseExpr ();
    if (!expression || AtEnd ())
        return expression;
    return Fail (Here (), 14761,
                 {"Hinter dem Ende des Ausdrucks wurden weitere Daten gefunden.",
                  "Found additional data after the expression's end."});
}

// expression = or-level [ "?" expression ":" expression ]
CwSExpr* CwSParser::ParseExpr (bool isOptional)
{
    const Place start = Here ();
    const CuDepthGuard depth;
    if (!depth)
        return Fail (14618, CwSParseTexts::tooDeep);

    CwSExpr* const condition = ParseLevel (loosest, isOptional);
    if (!condition || !Take ('?'))
        return condition;
    CwSCondExpr* const node = New<CwSCondExpr> (start);
    node->condition = condition;
    if (!(node->thenPart = ParseExpr ()))
        return nullptr;
    if (IsAtText (":=") || !Take (':'))
        return Fail (14618, {"Erwarte den Operator \":\"", "Expecting operator \":\""});
    if (!(node->elsePart = ParseExpr ()))
        return nullptr;
    return node;
}

// or-level       = and-level { OR and-level }
// and-level      = relation { AND relation }
// relation       = additive [ ( "<=" | ">=" | "<>" | "<" | ">" | "=" ) additive ]
// additive       = multiplicative { ( "+" | "-" ) multiplicative }
// multiplicative = primary { ( "*" | "/" | MOD | "&" | "^" ) primary }
//
// The operators behind the first operand tell what there is to build: most operands have none.
CwSExpr* CwSParser::ParseLevel (int level, bool isOptional)
{
    const Place start = Here ();
    CwSExpr* left = ParsePrim (isOptional);
    for (int built = tightest + 1; left;)
    {
        const Token& token = Peek ();
        const int next = token.assigns ? -1 : levelOf (token.op);
        if (next < level || next >= built)
            break;
        left = next == relation ? ParseRelation (start, left) : ParseTerms (start, next, left);
        built = next;
    }
    return left;
}

CwSExpr* CwSParser::ParseRelation (Place start, CwSExpr* left)
{
    CwSRelExpr* const node = New<CwSRelExpr> (start);
    node->op = TakeOperator ();
    node->left = left;
    node->right = ParseLevel (relation + 1, false);
    return node->right ? node : nullptr;
}

CwSExpr* CwSParser::ParseTerms (Place start, int level, CwSExpr* first)
{
    List<CwSTerm> terms (*this);
    terms.Add ({CwSOperator::None, first});
    while (!Peek ().assigns && levelOf (Peek ().op) == level)
    {
        const CwSOperator op = TakeOperator ();
        CwSExpr* const operand = ParseLevel (level + 1, false);
        if (!operand)
            return nullptr;
        terms.Add ({op, operand});
    }

    const auto node = [&]<class Node> (Node* node) -> CwSExpr*
    {
        node->terms = terms.Freeze ();
        return node;
    };
    switch (level)
    {
    case 0: return node (New<CwSOrExpr> (start));
    case 1: return node (New<CwSAndExpr> (start));
    case 3: return node (New<CwSAddExpr> (start));
    default: return node (New<CwSMulExpr> (start));
    }
}

// primary = "(" expression ")" | NOT primary | operand
CwSExpr* CwSParser::ParsePrim (bool isOptional)
{
    const Place start = Here ();
    if (Take ('('))
    {
        CwSPrim* const node = New<CwSPrim> (start);
        if (!(node->operand = ParseExpr ()))
            return nullptr;
        return Take (')') ? node : Fail (14619, CwSParseTexts::missingClose);
    }
    if (Take (CwSKeyword::NOT))
    {
        const CuDepthGuard depth;
        if (!depth)
            return Fail (14618, CwSParseTexts::tooDeep);
        CwSPrim* const node = New<CwSPrim> (start);
        node->isNot = true;
        node->operand = ParsePrim (false);
        return node->operand ? node : nullptr;
    }

    CwSExpr* const operand = ParseOperand ();
    if (operand || Failed () || isOptional)
        return operand;
    return Fail (14618, {"Erwarte einen Ausdruck (Konstante, Variable, Funktionsaufruf oder Berechnung)",
                         "Expecting an expression (constant, variable, function call or calculation)"});
}

// operand = string | typed-literal | multi-language-string | value-list | number | access | call
CwSExpr* CwSParser::ParseOperand ()
{
    switch (*Here ().at)
    {
    case '"': return ParseStringLiteral ();
    case '\'': return ParseTypedLiteral ();
    case '#': return ParseMultiLangString ();
    case '{': return ParseValueList ();
    default: break;
    }
    return Peek ().isWord ? ParseAccessOrCall () : ParseNumber ();
}

// string [ "@" | "@-@" ], without white space between them
CwSExpr* CwSParser::ParseStringLiteral ()
{
    const Place start = Here ();
    const auto text = ParseStringConst ('"');
    if (!text)
        return nullptr;
    CwSLit* const node = New<CwSLit> (start);
    node->type = CwSLitKind::String;
    node->text = *text;
    if (TakeDirectly ("@-@"))
        node->suffix = CwSLitSuffix::AtMinusAt;
    else if (TakeDirectly ("@"))
        node->suffix = CwSLitSuffix::At;
    return node;
}

// "'" ( "D" | "T" | "DT" | "V" | "IP" | "IP4" | "IP6" ) ":" value "'"
CwSExpr* CwSParser::ParseTypedLiteral ()
{
    struct Prefix
    {
        std::string_view text;
        CwSLitKind kind;
        CwSType type;
        CuText error;
    };
    static constexpr CuText invalidAddress {"Ungültige IP-Adresse", "Invalid IP address"};
    static constexpr Prefix prefixes[] = {
        {"D", CwSLitKind::Date, CwSType::Date, {"Ungültiger Datumswert", "Invalid date value"}},
        {"T", CwSLitKind::Time, CwSType::Time, {"Ungültiger Zeitwert", "Invalid time value"}},
        {"DT",
         CwSLitKind::DateTime,
         CwSType::DateTime,
         {"Ungültiger Wert für Datum und Zeit", "Invalid date and time value"}},
        {"V", CwSLitKind::Version, CwSType::Version, {"Ungültige Version", "Invalid version"}},
        {"IP", CwSLitKind::IpAddress, CwSType::IpAddress, invalidAddress},
        {"IP4", CwSLitKind::IpAddress, CwSType::IpAddress, invalidAddress},
        {"IP6", CwSLitKind::IpAddress6, CwSType::IpAddress6, invalidAddress},
    };

    const Place start = Here ();
    const auto text = ParseStringConst ('\'');
    if (!text)
        return nullptr;
    const std::size_t colon = text->find (':');
    const std::string_view name = CuTrim (text->substr (0, colon));
    const Prefix* const prefix =
        std::ranges::find_if (prefixes, [&] (const Prefix& known) { return CuStrIEqual (known.text, name); });
    if (colon == std::string_view::npos || prefix == std::end (prefixes))
        return Fail (
            start, 14621,
            {"Erwarte \"D:\", \"T:\", \"DT:\", \"IP:\", \"IP4:\", \"IP6:\" oder \"V:\" am Anfang des Literals",
             "Expecting \"D:\", \"T:\", \"DT:\", \"IP:\", \"IP4:\", \"IP6:\" or \"V:\" at the string literal "
             "start"});

    std::optional<CuMsgSuppress> quiet;
    if (!context_.reportErrors || context_.messages)
        quiet.emplace ();
    CwSValue value = CwSValue::String (CuSkipWhite (text->substr (colon + 1)));
    if (!CwSValue::ConvertToType (ConvParseText, value, prefix->type))
        return Fail (start, 14621, prefix->error);
    CwSLit* const node = New<CwSLit> (start);
    node->type = prefix->kind;
    switch (prefix->type)
    {
    case CwSType::Version: node->version = pool_.New<CwSVersion> (value.GetVersion ()); break;
    case CwSType::IpAddress: node->address = value.GetIpAddress (); break;
    case CwSType::IpAddress6: node->address6 = pool_.New<CuIp6Addr> (value.GetIpAddress6 ()); break;
    default: node->time = value.GetTime (); break;
    }
    return node;
}

// "#" piece { "," piece } "#" [ "@NoCheck@" ], with piece = [ language ":" ] string
CwSExpr* CwSParser::ParseMultiLangString ()
{
    struct Piece
    {
        std::string_view language; // empty for the default text
        std::string_view text;
    };
    constexpr std::string_view english = "EN";

    const Place start = Here ();
    Take ('#');
    std::vector<Piece> pieces;
    do
    {
        Piece piece;
        if (!IsAt ('"'))
        {
            const Place place = Here ();
            piece.language = TakeCharacters (2);
            if (piece.language.size () < 2 || !Take (':'))
                return Fail (place, 14622,
                             {"Erwarte eine Sprachangabe, gefolgt von einem Doppelpunkt",
                              "Expecting a language specifier, followed by a \":\" character"});
            if (CuStrIEqual (piece.language, "UK") || CuStrIEqual (piece.language, "GB"))
                piece.language = english;
            if (!languageId (piece.language))
                return Fail (place, 14622, {"Ungültige Sprachangabe \"[*]\"", "Invalid language specifier \"[*]\""},
                             piece.language);
            if (!IsAt ('"'))
                return Fail (14622, CwSParseTexts::missingString);
        }
        const auto text = ParseStringConst ('"');
        if (!text)
            return nullptr;
        piece.text = *text;
        pieces.push_back (piece);
    } while (Take (','));
    if (!Take ('#'))
        return Fail (start, 14622,
                     {"Fehlendes abschließendes \"#\" am Ende des mehrsprachigen Strings",
                      "Missing closing \"#\" at the end of the multi-language string"});

    const auto find = [&] (std::string_view language, auto from) {
        return std::find_if (from, pieces.end (),
                             [&] (auto& piece) { return CuStrIEqual (piece.language, language); });
    };
    for (auto piece = pieces.begin (); piece != pieces.end (); ++piece)
        if (find (piece->language, piece + 1) != pieces.end ())
            return piece->language.empty () ? Fail (start, 14622,
                                                    {"Zwei Strings ohne Sprachangabe gefunden",
                                                     "Found two strings without language specification"})
                                            : Fail (start, 14622,
                                                    {"Zwei Strings mit der Sprachangabe \"[*]\" gefunden",
                                                     "Found two strings with language specification \"[*]\""},
                                                    piece->language);
    const auto plain = find ("", pieces.begin ()), named = find (english, pieces.begin ());
    if (plain == pieces.end () && named == pieces.end ())
        return Fail (start, 14622,
                     {"Fehlender Standardwert (ohne Sprachangabe oder mit der Sprachangabe \"[*]\")",
                      "Missing default value (without a language specification or with language name \"[*]\")"},
                     english);
    if (plain != pieces.end () && named != pieces.end ())
        return Fail (start, 14622,
                     {"String ohne Sprachangabe und String mit der Sprachangabe \"[*]\" gefunden",
                      "Found both a string without language specification and with language name \"[*]\""},
                     english);

    // The default text comes first.
    const auto standard = plain != pieces.end () ? plain : named;
    std::vector<CwSLangText> texts {{CuEnglish, standard->text}};
    for (auto piece = pieces.begin (); piece != pieces.end (); ++piece)
        if (piece != standard)
            texts.push_back ({*languageId (piece->language), piece->text});

    CwSLit* const node = New<CwSLit> (start);
    node->type = CwSLitKind::MultiLang;
    node->texts = Keep (texts);
    if (TakeDirectly ("@NoCheck@"))
        node->suffix = CwSLitSuffix::NoCheck;
    return node;
}

// "{" { expression [ "," ] } "}"
CwSExpr* CwSParser::ParseValueList ()
{
    const Place start = Here ();
    Take ('{');
    List<CwSExpr*> items (*this);
    while (!Take ('}'))
    {
        CwSExpr* const item = ParseExpr ();
        if (!item)
            return Explain (start, 14712,
                            {"Fehlende abschließende \"}\" am Ende der Werteliste. Dies kann zu dem folgenden Fehler "
                             "führen",
                             "Missing closing \"}\" at the end of the value list. This may result in the following "
                             "error"});
        items.Add (item);
        Take (',');
    }
    CwSLit* const node = New<CwSLit> (start);
    node->type = CwSLitKind::ValueList;
    node->items = items.Freeze ();
    return node;
}

// access = name [ indices ] { "." name [ indices ] }
// call   = [ access "." ] name arguments | external-call | zrp-call
//
// Both begin alike: a bracket behind a name makes it a call. Reserved words begin neither.
CwSExpr* CwSParser::ParseAccessOrCall ()
{
    const Place start = Here ();
    if (IsAt (CwSKeyword::CALL))
        return ParseExternalCall ();
    if (IsAt (CwSKeyword::CALLZRP))
        return ParseZrpCall ();
    if (!Peek ().isWord || CwSIsReserved (Peek ().keyword))
        return nullptr;

    const auto call = [&] (std::string_view name, CwSVarAccess* receiver) -> CwSExpr*
    {
        CwSFuncCall* const node = New<CwSFuncCall> (start);
        node->name = name;
        node->receiver = receiver;
        return ParseArguments (*node) ? node : nullptr;
    };
    std::string_view name = TakeName ();
    if (IsAt ('('))
        return call (name, nullptr);

    List<CwSAccessElem> elements (*this);
    const auto access = [&]
    {
        CwSVarAccess* const node = New<CwSVarAccess> (start);
        node->elements = elements.Freeze ();
        return node;
    };
    while (true)
    {
        CwSAccessElem element {name, {}};
        if (IsAt ('[') && !ParseIndexExpr (element.indices))
            return nullptr;
        elements.Add (element);
        if (!Take ('.'))
            return access ();
        name = TakeName ();
        if (name.empty ())
            return Fail (14708, {"Erwarte den Namen eines Elementes oder einer Methode",
                                 "Expecting the name of an element or a method"});
        if (IsAt ('('))
            return call (name, access ());
    }
}

// indices = "[" expression { "," expression } "]"
bool CwSParser::ParseIndexExpr (CwSNodeList<CwSExpr>& indices)
{
    Take ('[');
    List<CwSExpr*> list (*this);
    do
    {
        CwSExpr* const index = ParseExpr ();
        if (!index)
            return false;
        list.Add (index);
    } while (Take (','));
    if (!Take (']'))
        return Fail (14602, {"Erwarte einen Index-Ausdruck oder das Zeichen ']'",
                             "Expecting index expression or character ']'"});
    indices = list.Freeze ();
    return true;
}

// arguments = "(" [ argument { "," argument } ] ")", with argument = [ [ name ":=" ] expression ]
bool CwSParser::ParseArguments (CwSFuncCall& call)
{
    if (!Take ('('))
        return Fail (14623, CwSParseTexts::missingOpen);
    if (Take (')'))
        return true;

    List<CwSNamedExpr> arguments (*this);
    do
    {
        const Place start = Here ();
        CwSNamedExpr argument {TakeName (), nullptr};
        const bool isNamed = !argument.name.empty () && IsAtText (":=");
        if (isNamed)
            TakeCharacters (2);
        else
        {
            argument.name = {};
            GoTo (start);
        }
        argument.expr = ParseExpr (!isNamed);
        if (Failed ())
            return false;
        call.hasNamedArguments |= isNamed;
        arguments.Add (argument);
    } while (Take (','));
    if (!Take (')'))
        return Fail (14623, CwSParseTexts::missingClose);
    call.arguments = arguments.Freeze ();
    return true;
}

// external-call = CALL name arguments IN expression
CwSExpr* CwSParser::ParseExternalCall ()
{
    const Place start = Here ();
    Take (CwSKeyword::CALL);
    CwSFuncCall* const node = New<CwSFuncCall> (start);
    node->name = TakeName ();
    if (node->name.empty ())
        return Fail (14623, CwSParseTexts::missingFunctionName);
    if (IsReservedName (node->name))
        return Fail (start, 14623,
                     {"Eine Skript-Funktion kann nicht mit der externen CALL-Syntax aufgerufen werden",
                      "A script function cannot be called with the external CALL syntax"});
    if (!ParseArguments (*node))
        return nullptr;
    if (!Take (CwSKeyword::IN))
        return Fail (14623, CwSParseTexts::missingIn);
    node->inFile = ParseExpr ();
    return node->inFile ? node : nullptr;
}

// zrp-call = CALLZRP name arguments
CwSExpr* CwSParser::ParseZrpCall ()
{
    const Place start = Here ();
    Take (CwSKeyword::CALLZRP);
    const Place namePlace = Here ();
    CwSFuncCall* const node = New<CwSFuncCall> (start);
    node->isZrp = true;
    node->name = TakeName ();
    if (node->name.empty ())
        return Fail (14623, CwSParseTexts::missingFunctionName);
    if (IsReservedName (node->name, ReservedKeywords))
        return Fail (namePlace, 14623, CwSParseTexts::reservedName, node->name);
    if (!IsReservedName (node->name, ReservedFunctions))
        return Fail (namePlace, 14623,
                     {"Mit CALLZRP können nur eingebaute Funktionen des QTZ-Interpreters aufgerufen werden",
                      "Only built-in functions of the QTZ interpreter can be called using CALLZRP"});
    return ParseArguments (*node) ? node : nullptr;
}

CwSFuncCall* CwSParser::ParseFuncCall ()
{
    const Place start = Here ();
    CwSExpr* const node = ParseAccessOrCall ();
    if (Failed ())
        return nullptr;
    if (!node || node->kind != CwSNodeKind::FuncCall)
        return Fail (start, 14618, CwSParseTexts::missingCall);
    return &node->As<CwSFuncCall> ();
}

// "(" expression ")"
bool CwSParser::ParseBrackets (int id, CwSExpr*& expr)
{
    if (!Take ('('))
        return Fail (id, CwSParseTexts::missingOpen);
    if (!(expr = ParseExpr ()))
        return false;
    return Take (')') || Fail (id, CwSParseTexts::missingClose);
}

// Declarations of variables, constants, structures, repositories and functions.
#include "base/CuStr.h"
#include "script/catalogue/CwSCatalogue.h"
#include "script/parser/CwSDocTags.h"
#include "script/parser/CwSParseTexts.h"
#include "script/parser/CwSParser.h"

#include <unordered_map>

namespace
{
constexpr int declarationId = 14631;
constexpr CuText invalidStruct {"Ungültige Strukturdefinition:", "Invalid structure definition:"};
}

// The words that a local variable can begin with.
bool CwSParser::BeginsDeclaration (CwSKeyword keyword) noexcept
{
    return keyword == CwSKeyword::DIM || IsTypeWord (keyword);
}

bool CwSParser::CheckName (Place place, int id, std::string_view name)
{
    return !IsReservedName (name) || Fail (place, id, CwSParseTexts::reservedName, name);
}

// Member, For, Parameter, Using: type [ "*" ] name | [ "*" ] name AS type
// Local, DimRange, File:         [ PRIVATE ] ( DIM [ "*" ] name AS type | type [ "*" ] name )
// ConstRange, File:              [ PRIVATE ] CONST ( name AS type | type name )
//
// Behind it follows [ "=" expression ], where the context has it. Only a parameter and what stands on its own can have
// the "*", which says that it is all right not to use the name.
CwSVarDecl* CwSParser::ParseVarDecl (DeclContext context, bool isOptional)
{
    CwSVarDecl declaration;
    Place start = Here ();
    if (context >= DeclContext::DimRange && !ParseVarDoc (context, declaration))
        return nullptr;
    if (!declaration.documentation.empty ())
        start = Here ();

    declaration.isStatement = context >= DeclContext::Local;
    const bool found =
        declaration.isStatement ? ParseVarStart (context, declaration) : ParsePlainVarStart (context, declaration);
    if (Failed ())
        return nullptr;
    if (!found)
    {
        GoTo (start);
        if (!isOptional)
            Fail (start, 14618, {"Erwarte eine Variablendefinition", "Expecting a variable definition"});
        return nullptr;
    }
    if (!CheckName (start, declarationId, declaration.name) || !ParseFirstValue (context, declaration))
        return nullptr;
    declaration.line = LineOf (start);
    return pool_.New<CwSVarDecl> (declaration);
}

bool CwSParser::ParseVarDoc (DeclContext context, CwSVarDecl& declaration)
{
    const Place start = Here ();
    const bool isDim =
        context != DeclContext::ConstRange && ParseDocComment (CwSDocTag::Dim, declaration.documentation);
    const bool isConst = !isDim && !Failed () && context != DeclContext::DimRange &&
                         ParseDocComment (CwSDocTag::Const, declaration.documentation);
    if (!isDim && !isConst)
        return !Failed ();

    const Place end = Here ();
    Take (CwSKeyword::PRIVATE);
    const CwSKeyword keyword = Peek ().keyword;
    GoTo (end);
    if (isDim ? BeginsDeclaration (keyword) : keyword == CwSKeyword::CONST)
        return true;
    return Fail (start, 14759, CwSParseTexts::wrongDocumentation, isDim ? "DIM" : "CONST", isDim ? "#Dim" : "#Const");
}

// The forms without a keyword in front.
bool CwSParser::ParsePlainVarStart (DeclContext context, CwSVarDecl& declaration)
{
    const auto star = [&] { return context == DeclContext::Parameter && Take ('*'); };
    if (const auto type = ParseDataType (true))
    {
        declaration.type = *type;
        declaration.typeFirst = true;
        declaration.isUnusedOk = star ();
        declaration.name = TakeName ();
        return !declaration.name.empty () || Fail (declarationId, CwSParseTexts::missingVariableName);
    }
    if (Failed ())
        return false;
    declaration.isUnusedOk = star ();
    declaration.name = TakeName ();
    if (declaration.name.empty () || !Take (CwSKeyword::AS))
        return false;
    const auto type = ParseDataType (false);
    declaration.type = type.value_or (CwSTypeDesc ());
    return type.has_value ();
}

bool CwSParser::ParseVarStart (DeclContext context, CwSVarDecl& declaration)
{
    declaration.isPrivate = context != DeclContext::Local && Take (CwSKeyword::PRIVATE);
    std::optional<CwSTypeDesc> type;
    const bool isDim =
        context != DeclContext::ConstRange && (Take (CwSKeyword::DIM) || (type = ParseDataType (true)));
    if (Failed ())
        return false;
    if (!isDim)
    {
        declaration.isConst =
            (context == DeclContext::ConstRange || context == DeclContext::File) && Take (CwSKeyword::CONST);
        if (!declaration.isConst)
            return false;
        type = ParseDataType (true);
        if (Failed ())
            return false;
    }

    declaration.typeFirst = type.has_value ();
    declaration.isUnusedOk = context != DeclContext::ConstRange && Take ('*');
    declaration.name = TakeName ();
    if (declaration.name.empty ())
        return Fail (declarationId, CwSParseTexts::missingVariableName);
    if (!type)
    {
        if (!Take (CwSKeyword::AS))
            return Fail (declarationId, {"Erwarte das Schlüsselwort \"AS\"", "Expecting keyword \"AS\""});
        if (!(type = ParseDataType (false)))
            return false;
    }
    declaration.type = *type;
    if (declaration.isConst && IsRefTypeCode (type->Type ()))
        return Fail (declarationId, {"Für Referenz-Datentypen können keine Konstanten angelegt werden",
                                     "Constants cannot be created for reference data types"});
    return true;
}

bool CwSParser::ParseFirstValue (DeclContext context, CwSVarDecl& declaration)
{
    if (context == DeclContext::For)
        return true;
    if (Peek ().op == CwSOperator::Equal)
    {
        if (context == DeclContext::Member)
            return Fail (declarationId, {"Variablen können an dieser Stelle nicht initialisiert werden",
                                         "Variables cannot be initialized at this position"});
        TakeOperator ();
        return (declaration.value = ParseExpr ());
    }
    if (declaration.isConst)
        return Fail (declarationId, {"Fehlender Wert zur Initialisierung der Konstanten",
                                     "Missing initializing value for the constant"});
    if (context == DeclContext::Using)
        return Fail (declarationId, {"Fehlender Wert zur Initialisierung der Variablen",
                                     "Missing initializing value for the variable"});
    return true;
}

// Two members or columns of one name.
bool CwSParser::CheckNames (Place start, int id, const CuText& text, std::span<CwSVarDecl* const> declarations)
{
    std::unordered_map<std::string_view, std::uint32_t, CuNameHash, CuNameEqual> lines;
    for (const CwSVarDecl* const declaration : declarations)
        if (const auto [known, isNew] = lines.emplace (declaration->name, declaration->line); !isNew)
            return Fail (start, id, text, declaration->name, known->second, declaration->line);
    return true;
}

// [ #Struct block ] [ PRIVATE ] STRUCT name member { member } ENDSTRUCT
CwSStructDecl* CwSParser::ParseStructDecl ()
{
    constexpr int id = 14717;
    const Place docStart = Here ();
    CwSDoc documentation;
    const bool hasDoc = ParseDocComment (CwSDocTag::Struct, documentation);
    const auto none = [&] () -> CwSStructDecl*
    {
        GoTo (docStart);
        if (hasDoc)
            return Fail (14759, CwSParseTexts::wrongDocumentation, "STRUCT", "#Struct");
        return nullptr;
    };

    const Place start = Here ();
    const bool isPrivate = Take (CwSKeyword::PRIVATE);
    if (Failed () || !Take (CwSKeyword::STRUCT))
        return none ();
    CwSStructDecl* const node = New<CwSStructDecl> (start);
    node->documentation = documentation;
    node->isPrivate = isPrivate;
    node->name = TakeName ();
    if (node->name.empty ())
        return Fail (id, CwSParseTexts::missingStructName);
    if (!CheckName (start, id, node->name))
        return nullptr;

    const Place first = Here ();
    List<CwSVarDecl*> members (*this);
    do
    {
        CwSVarDecl* const member = ParseVarDecl (DeclContext::Member, members.IsEmpty () && !hasDoc);
        if (member)
            members.Add (member);
        else if (Failed ())
            return Explain (start, 0, invalidStruct);
        else if (const std::string_view word = TakeName (); !CheckName (start, declarationId, word))
            return Explain (first, 0,
                            {"Hier fehlt ein Element der Struktur", "An element of the struct is missing here"});
        else
        {
            if (first.line != start.line)
                untyped_ = first;
            return none (); // "STRUCT Point p": a variable
        }
    } while (!Take (CwSKeyword::ENDSTRUCT));
    node->members = members.Freeze ();
    if (!CheckNames (start, id,
                     {"Die Struktur definiert das Element \"[*]\" zweimal (in Zeile [*] und in Zeile [*])",
                      "The structure defines the element \"[*]\" twice (in line [*] and in line [*])"},
                     node->members))
        return Explain (start, 0, invalidStruct);
    return node;
}

// REPOSITORY [ "(" { GLOBAL | CASESENSITIVE } ")" ] name column [ KEY ] { column [ KEY ] } ENDREPOSITORY
CwSRepoDecl* CwSParser::ParseRepoDecl ()
{
    constexpr int id = 14766;
    const Place start = Here ();
    if (!Take (CwSKeyword::REPOSITORY))
        return nullptr;
    CwSRepoDecl* const node = New<CwSRepoDecl> (start);
    node->file = pool_.StrDup (context_.fileName);
    if (Take ('('))
        while (!Take (')'))
        {
            if (Take (CwSKeyword::GLOBAL))
                node->isGlobal = true;
            else if (Take (CwSKeyword::CASESENSITIVE))
                node->isCaseSensitive = true;
            else
                return Fail (id, {"Erwarte ein Repository-Attribut", "Expecting a repository attribute"});
        }
    node->name = TakeName ();
    if (node->name.empty ())
        return Fail (id, {"Fehlender Name des Repositorys", "Missing repository name"});
    if (!CheckName (start, id, node->name))
        return nullptr;

    List<CwSVarDecl*> declarations (*this);
    std::vector<CwSRepoColumn> columns;
    do
    {
        const Place place = Here ();
        CwSVarDecl* const declaration = ParseVarDecl (DeclContext::Member, false);
        if (!declaration)
            return nullptr;
        declarations.Add (declaration);
        const bool isList = declaration->type.Type () == CwSType::List;
        columns.push_back ({.name = declaration->name,
                            .type = (isList ? declaration->type.GetElementType () : declaration->type).Type (),
                            .isKey = Take (CwSKeyword::KEY),
                            .isList = isList});
        if (!CheckColumn (place, id, columns))
            return nullptr;
    } while (!Take (CwSKeyword::ENDREPOSITORY));
    if (!CheckNames (start, id,
                     {"Das Repository definiert das Element \"[*]\" zweimal (in Zeile [*] und in Zeile [*])",
                      "The repository defines the element \"[*]\" twice (in line [*] and in line [*])"},
                     declarations.Freeze ()))
        return nullptr;
    if (!columns[0].isKey)
        return Fail (start, id, {"Fehlende Schlüsselspalte", "Missing key column"});
    node->columns = Keep (columns);
    return node;
}

// The newest column, behind the others.
bool CwSParser::CheckColumn (Place place, int id, std::span<const CwSRepoColumn> columns)
{
    const CwSRepoColumn& column = columns.back ();
    if (column.isKey && columns.size () > 1 && !columns[columns.size () - 2].isKey)
        return Fail (place, id,
                     {"Schlüsselspalten müssen zuerst definiert werden", "Key columns have to be defined first"});
    if (column.isKey && (column.isList || (column.type != CwSType::String && column.type != CwSType::Integer)))
        return Fail (place, id,
                     {"Nur Spalten der Typen String und Integer können Schlüsselspalten sein",
                      "Only String and Integer columns can be used as key columns"});
    switch (column.type)
    {
    case CwSType::String:
    case CwSType::Integer:
    case CwSType::Float:
    case CwSType::Date:
    case CwSType::Time:
    case CwSType::Version:
    case CwSType::Bool:
    case CwSType::Binary:
    case CwSType::IpAddress:
    case CwSType::DateTime:
    case CwSType::IpAddress6: return true;
    default: break;
    }
    return Fail (place, id,
                 {"Ungültiger Datentyp der Spalte (nur Basis-Datentypen und Listen von Basis-Datentypen können hier "
                  "verwendet werden)",
                  "Invalid column data type (only basetypes, and lists of basetypes can be used here)"});
}

// [ #Function block ] ( [ PRIVATE ] FUNCTION name head statements ENDFUNCTION
//                     | CALLBACK name head statements ENDCALLBACK )
CwSFunc* CwSParser::ParseFunc ()
{
    constexpr int id = 14634;
    const Place docStart = Here ();
    CwSDoc documentation;
    const bool hasDoc = ParseDocComment (CwSDocTag::Function, documentation);
    if (Failed ())
        return nullptr;

    const Place start = Here ();
    const bool isPrivate = Take (CwSKeyword::PRIVATE), isFunction = Take (CwSKeyword::FUNCTION);
    if (!isFunction)
        GoTo (start);
    if (hasDoc && !isFunction)
        return Fail (docStart, 14759, CwSParseTexts::wrongDocumentation, "FUNCTION", "#Function");
    if (!isFunction && !Take (CwSKeyword::CALLBACK))
        return nullptr;

    CwSFunc* const node = New<CwSFunc> (start);
    node->documentation = documentation;
    node->isCallback = !isFunction;
    node->isPrivate = isFunction && isPrivate;
    node->name = TakeName ();
    if (node->name.empty ())
        return Fail (id, CwSParseTexts::missingFunctionName);
    if (!CheckName (start, id, node->name) || !ParseFuncHead (id, *node))
        return nullptr;

    List<CwSVarDecl*> locals (*this);
    std::optional<CwSStmnts> finallyPart;
    if (!ParseStmnts ({&locals, &finallyPart}, node->body))
        return nullptr;
    node->locals = locals.Freeze ();
    node->finallyPart = finallyPart.value_or (CwSStmnts ());
    const CwSKeyword end = isFunction ? CwSKeyword::ENDFUNCTION : CwSKeyword::ENDCALLBACK;
    if (Take (end))
        return node;
    return FailUnclosed (start, id,
                         {"Fehlendes [*] am Ende der Funktion \"[*]\"", "Missing [*] at the end of function \"[*]\""},
                         CwSKeywordText (end), node->name);
}

// head = [ "(" [ parameter { "," parameter } ] ")" ] [ AS type ]
bool CwSParser::ParseFuncHead (int id, CwSFunc& function)
{
    if (Take ('(') && !Take (')'))
    {
        List<CwSVarDecl*> parameters (*this);
        do
        {
            CwSVarDecl* const parameter = ParseVarDecl (DeclContext::Parameter, false);
            if (!parameter)
                return false;
            parameters.Add (parameter);
        } while (Take (','));
        if (!Take (')'))
            return Fail (id, CwSParseTexts::missingClose);
        function.parameters = parameters.Freeze ();
    }
    if (!Take (CwSKeyword::AS))
        return true;
    const auto result = ParseDataType (false);
    function.result = result.value_or (CwSTypeDesc ());
    return result.has_value ();
}

// ( #ConstRange | #DimRange ) block { declaration } "#EndRange"
CwSDocRange* CwSParser::ParseDocRange ()
{
    const Place start = Here ();
    CwSDoc documentation;
    const bool isConst = ParseDocComment (CwSDocTag::ConstRange, documentation);
    if (!isConst && (Failed () || !ParseDocComment (CwSDocTag::DimRange, documentation)))
        return nullptr;

    CwSDocRange* const node = New<CwSDocRange> (start);
    node->documentation = documentation;
    node->isConst = isConst;
    List<CwSVarDecl*> declarations (*this);
    while (!TakeTag ("#EndRange"))
    {
        if (AtEnd ())
            return Fail (start, 14759,
                         {"Der Dokumentationsbereich ist bis zum Ende der Datei nicht abgeschlossen",
                          "The documentation are is not finished until the end of the file"});
        CwSVarDecl* const declaration =
            ParseVarDecl (isConst ? DeclContext::ConstRange : DeclContext::DimRange, true);
        if (Failed ())
            return nullptr;
        if (!declaration)
            return Fail (Here (), 14759,
                         isConst ? CuText {"Hier können nur globale Konstanten angegeben werden",
                                           "Only global constants can be specified here"}
                                 : CuText {"Hier können nur globale Variablen angegeben werden",
                                           "Only global variables can be specified here"});
        declarations.Add (declaration);
    }
    node->declarations = declarations.Freeze ();
    return node;
}

// A whole file: its declarations in any order, and what names other files.
#include "base/CuStr.h"
#include "script/parser/CwSDocTags.h"
#include "script/parser/CwSParseTexts.h"
#include "script/parser/CwSParser.h"
#include "script/parser/CwSPrivateNames.h"
#include "script/value/CwSPathOf.h"

#include <algorithm>

namespace
{
constexpr std::string_view scriptHeader = "@---IntScript:";
constexpr int intScriptId = 14729;

constexpr CuText textBehindHeader {"Unbekannte Daten am Ende der Skript-Kopfzeile.",
                                   "Unknown data at the end of the script header."};

bool isExtension (std::string_view file)
{
    return CuEndsWith (file, ".dll");
}

// A path without a drive begins where the script lies that names it.
std::string pathBeside (std::string_view script, std::string_view file)
{
    const bool hasDrive = file.starts_with ("\\\\") || (file.size () > 1 && file[1] == ':');
    if (hasDrive)
        return std::string (file);
    const std::size_t directory = script.find_last_of ("\\:");
    return CuFormat ("[*][*]", script.substr (0, directory + 1), CuPathPiece {file});
}
}

// file = { uses | lib | lib-list | extension | extension-list | description | version | struct | repository
//        | variable | concept | range | function | script }
std::optional<CwSFileLists> CwSParser::ParseFile ()
{
    std::vector<CwSUsesDecl*> uses;
    std::vector<CwSLibDecl*> libraries;
    std::vector<CwSDynLibDecl*> libraryLists;
    std::vector<CwSExtDll*> extensions;
    std::vector<CwSDynDll*> extensionLists;
    std::vector<CwSFileDesc*> descriptions;
    std::vector<CwSFileVer*> versions;
    std::vector<CwSStructDecl*> structs;
    std::vector<CwSRepoDecl*> repositories;
    std::vector<CwSVarDecl*> variables;
    std::vector<CwSConcept*> concepts;
    std::vector<CwSDocRange*> ranges;
    std::vector<CwSFunc*> functions;
    std::vector<CwSIntScript*> scripts;

    // True when the declaration stood there, and after an error, so that nothing else is tried.
    const auto add = [&] (auto& list, auto* node)
    {
        if (node)
            list.push_back (node);
        return node || Failed ();
    };
    const auto declaration = [&]
    {
        return add (uses, ParseUsesDecl ()) || add (libraries, ParseLibDecl ()) ||
               add (libraryLists, ParseFileList<CwSDynLibDecl> (14731, CwSKeyword::LIBPAT, CwSKeyword::LIBLIST)) ||
               add (extensions, ParseExtDll ()) ||
               add (extensionLists,
                    ParseFileList<CwSDynDll> (14730, CwSKeyword::EXTENSIONDLLPAT, CwSKeyword::EXTENSIONDLLLIST)) ||
               add (descriptions, ParseDocNode<CwSFileDesc> (CwSDocTag::FileDescription)) ||
               add (versions, ParseDocNode<CwSFileVer> (CwSDocTag::FileVersion)) ||
               add (structs, ParseStructDecl ()) || add (repositories, ParseRepoDecl ()) ||
               add (variables, ParseVarDecl (DeclContext::File, true)) ||
               add (concepts, ParseDocNode<CwSConcept> (CwSDocTag::Concept)) || add (ranges, ParseDocRange ()) ||
               add (functions, ParseFunc ()) || add (scripts, ParseIntScript ());
    };
    Place start = Here ();
    for (std::size_t known = 0; declaration () && !Failed (); start = Here ())
    {
        if (descriptions.size () > 1)
            return Fail (start, 14635,
                         {"Jede Datei kann nur ein Beschreibungs-Element enthalten",
                          "Each file may contain not more than one description element"});
        if (ranges.size () > known)
        {
            const auto& declared = ranges[known++]->declarations;
            variables.insert (variables.end (), declared.begin (), declared.end ());
        }
        if (!libraries.empty () && isExtension (libraries.back ()->file))
        {
            const CwSLibDecl& library = *libraries.back ();
            CwSExtDll* const extension = pool_.New<CwSExtDll> ();
            extension->line = library.line;
            extension->file = library.file;
            extension->complainIfMissing = library.complainIfMissing;
            extensions.push_back (extension);
            libraries.pop_back ();
        }
    }
    if (Failed ())
        return std::nullopt;
    if (!AtEnd ())
    {
        Fail (start, 14635,
              {"Erwarte eines der folgenden Elemente: eine USES-Deklaration, eine LIB-Deklaration, eine "
               "EXTENSIONDLL-Deklaration, eine STRUCT-Deklaration, die Definition einer globalen "
               "Variablen (DIM) oder Konstanten (CONST), eine Funktionsdefinition (FUNCTION), ein internes "
               "Skript oder ein Dokumentations-Element",
               "Expecting one of the following elements: a USES declaration, a LIB declaration, a "
               "EXTENSIONDLL declaration, a STRUCT declaration, the definition of a global variable (DIM) "
               "or constant (CONST), a function definition (FUNCTION), an internal script, or a "
               "documentation element"});
        if (untyped_)
            Explain (*untyped_, 0,
                     {"Elemente einer Struktur haben einen Typ: sName AS STRING",
                      "Elements of a struct have a type: sName AS STRING"});
        return std::nullopt;
    }

    CwSFileLists lists {.uses = Keep (uses),
                        .libraries = Keep (libraries),
                        .libraryLists = Keep (libraryLists),
                        .extensions = Keep (extensions),
                        .extensionLists = Keep (extensionLists),
                        .description = descriptions.empty () ? nullptr : descriptions[0],
                        .versions = Keep (versions),
                        .structs = Keep (structs),
                        .repositories = Keep (repositories),
                        .variables = Keep (variables),
                        .concepts = Keep (concepts),
                        .ranges = Keep (ranges),
                        .functions = Keep (functions),
                        .internalScripts = Keep (scripts)};
    RenamePrivateNames (lists, pool_);
    return lists;
}

// "(" string
bool CwSParser::ParseFileName (int id, std::string_view& file)
{
    if (!Take ('('))
        return Fail (id, CwSParseTexts::missingOpen);
    if (!IsAt ('"'))
        return Fail (id, CwSParseTexts::missingString);
    const auto text = ParseStringConst ('"');
    file = text ? pool_.StrDup (CwSPathOf (*text)) : std::string_view ();
    return text.has_value ();
}

// USES "(" string ")"
CwSUsesDecl* CwSParser::ParseUsesDecl ()
{
    const Place start = Here ();
    if (!Take (CwSKeyword::USES))
        return nullptr;
    CwSUsesDecl* const node = New<CwSUsesDecl> (start);
    if (!ParseFileName (14633, node->file))
        return nullptr;
    return Take (')') ? node : Fail (14633, CwSParseTexts::missingClose);
}

// LIB "(" string [ DONTCOMPLAINMISSING ] [ FILTER string { "," string } ] ")"
CwSLibDecl* CwSParser::ParseLibDecl ()
{
    constexpr int id = 14721;
    const Place start = Here ();
    if (!Take (CwSKeyword::LIB))
        return nullptr;
    CwSLibDecl* const node = New<CwSLibDecl> (start);
    if (!ParseFileName (id, node->file))
        return nullptr;
    node->complainIfMissing = !Take (CwSKeyword::DONTCOMPLAINMISSING);
    if (Take (CwSKeyword::FILTER))
    {
        std::vector<std::string_view> filters;
        do
        {
            if (!IsAt ('"'))
                return Fail (id, CwSParseTexts::missingString);
            const auto filter = ParseStringConst ('"');
            if (!filter)
                return nullptr;
            filters.push_back (*filter);
        } while (Take (','));
        node->filters = Keep (filters);
    }
    return Take (')') ? node : Fail (id, CwSParseTexts::missingClose);
}

// EXTENSIONDLL "(" string { [ "," ] ( DONTCOMPLAINMISSING | False | True ) } ")"
CwSExtDll* CwSParser::ParseExtDll ()
{
    constexpr int id = 14632;
    const Place start = Here ();
    if (!Take (CwSKeyword::EXTENSIONDLL))
        return nullptr;
    CwSExtDll* const node = New<CwSExtDll> (start);
    if (!ParseFileName (id, node->file))
        return nullptr;
    while (!Take (')'))
    {
        if (AtEnd ())
            return Fail (id, CwSParseTexts::missingClose);
        Take (',');
        if (Take (CwSKeyword::DONTCOMPLAINMISSING) || Take (CwSKeyword::False))
            node->complainIfMissing = false;
        else if (Take (CwSKeyword::True))
            node->complainIfMissing = true;
        else
            return Fail (id, {"Erwarte das Schlüsselwort \"[*]\"", "Expecting keyword \"[*]\""},
                         CwSKeywordText (CwSKeyword::DONTCOMPLAINMISSING));
    }
    return node;
}

// ( pattern | list ) "(" string ")"
template <class Node>
Node* CwSParser::ParseFileList (int id, CwSKeyword pattern, CwSKeyword list)
{
    const Place start = Here ();
    const bool isPattern = Take (pattern);
    if (!isPattern && !Take (list))
        return nullptr;
    Node* const node = New<Node> (start);
    node->isPattern = isPattern;
    if (!ParseFileName (id, node->file))
        return nullptr;
    return Take (')') ? node : Fail (id, CwSParseTexts::missingClose);
}

template <class Node>
Node* CwSParser::ParseDocNode (CwSDocTag block)
{
    const Place start = Here ();
    CwSDoc documentation;
    if (!ParseDocComment (block, documentation))
        return nullptr;
    Node* const node = New<Node> (start);
    node->documentation = documentation;
    return node;
}

// "@---IntScript:" PowerShell name [ string ] end-of-line text, up to the next header or the end of the file.
// A header with the word END closes the script and begins none.
CwSIntScript* CwSParser::ParseIntScript ()
{
    const Place start = Here ();
    if (!IsAtText (scriptHeader))
        return nullptr;
    CwSIntScript* const node = New<CwSIntScript> (start);
    if (!ParseIntScriptHeader (*node))
        return nullptr;

    const char* const body = Rest ().data ();
    while (!Rest ().empty () && !CuStartsWith (CuSkipBlanks (Rest ()), scriptHeader))
        TakeLine ();
    node->body = CuTrimRight ({body, Rest ().data ()});

    const Place next = Here ();
    if (AtEnd ())
        return node;
    std::string_view header = CuSkipBlanks (TakeLine ().substr (scriptHeader.size ()));
    node->isClosed = CwSTakeTagWord (header, "END");
    if (!node->isClosed)
        GoTo (next);
    else if (header = CuSkipBlanks (header); !header.empty ())
        return Fail ({header.data (), next.line}, intScriptId, textBehindHeader);
    return node;
}

bool CwSParser::ParseIntScriptHeader (CwSIntScript& script)
{
    const std::uint32_t line = Here ().line;
    std::string_view header = TakeLine ().substr (scriptHeader.size ());
    const auto here = [&]
    {
        header = CuSkipBlanks (header);
        return Place {header.data (), line};
    };

    const Place type = here ();
    if (!CwSTakeTagWord (header, CwSKeywordText (CwSKeyword::PowerShell)))
        return Fail (type, intScriptId, {"Undefinierter Skript-Typ.", "Undefined script type."});
    const Place name = here ();
    if (header.empty () || !CuIsLetter (header[0]))
        return Fail (name, intScriptId, {"Fehlender Name des Skripts", "Missing script name"});
    script.name = header.substr (0, std::ranges::find_if_not (header, CuIsWordChar) - header.begin ());
    header.remove_prefix (script.name.size ());

    const Place file = here ();
    if (header.starts_with ('"') && header.find ('"', 1) != std::string_view::npos)
    {
        script.file = header.substr (1, header.find ('"', 1) - 1);
        script.path = pool_.StrDup (pathBeside (context_.fileName, CwSPathOf (script.file)));
        header.remove_prefix (script.file.size () + 2);
    }
    const Place rest = here ();
    return CuTrim (header).empty () || Fail (header.starts_with ('"') ? file : rest, intScriptId, textBehindHeader);
}

// What a check says, in full: the scripts in tests/scripts show what it finds.
#include "messages.h"
#include "script/engine/CwSCheckFile.h"
#include "script/engine/CwScript.h"
#include "script/loading/CwSProgram.h"
#include "script/parser/CwSDocTags.h"
#include "script/parser/CwSPrint.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <cstdlib>
#include <filesystem>
#include <fstream>

namespace
{
std::string makeScript (const std::string& text)
{
    const std::filesystem::path path = std::filesystem::path (std::getenv ("VELANTIS_HOME")) / "s.qtz";
    std::ofstream (path) << text;
    std::string name = "Z:" + path.string ();
    std::ranges::replace (name, '/', '\\');
    return name;
}

// All findings, with "s.qtz" in place of the whole path.
std::string check (const std::string& text, const CwSCheckOptions& options = {}, bool isAccessDenied = false)
{
    const std::string path = makeScript (text);
    CwScriptAdd host;
    host.SetSystemAccessDenied (isAccessDenied);
    std::vector<CwSMsg> messages;
    CheckScriptFile (host, path, messages, options);
    EXPECT_EQ (takeMessages (), "");
    std::string found = FormatMessageList (messages, CwSMsg::Severity::Error) +
                        FormatMessageList (messages, CwSMsg::Severity::Warning);
    for (std::size_t at; (at = found.find (path)) != found.npos;)
        found.replace (at, path.size (), "s.qtz");
    return found;
}
}

TEST (Check, namesFileLineAndSourceInTheLanguageOfTheUser)
{
    constexpr const char* script = "FUNCTION Main\n  DIM i AS INTEGER\n  i = NoSuch (1)\nENDFUNCTION";
    EXPECT_EQ (check (script), "s.qtz (3): QTZ/E14644: At \"NoSuch (1)\": Undefined function \"NoSuch\".\n"
                               "s.qtz (2): QTZ/W3: At \"DIM i AS INTEGER\": The local variable \"i\" is declared but "
                               "not used (except for assignment of values) within the function.\n");
    EXPECT_EQ (check ("FUNCTION Main\n  IF 1\nENDFUNCTION"),
               "s.qtz (2): QTZ/E14624: At \"1\": Missing opening bracket '(' at expression start.\n");
    EXPECT_EQ (
        check ("FUNCTION Main\n  PrintLine (\"a\" * 2)\nENDFUNCTION"),
        "s.qtz (2): QTZ/E14640: At \"\"a\" * 2\": A numeric operator cannot be used on a value of type STRING.\n"
        "Texts are joined by &; calculations between them need brackets. CnvS2I and CnvS2F turn a text into a "
        "number.\n");
    EXPECT_EQ (check ("DIM gi AS INTEGER = Main ()\nDIM gi AS INTEGER = Main ()\n"
                      "FUNCTION Main AS INTEGER RETURN (Main (gi)) ENDFUNCTION"),
               "s.qtz (3): QTZ/E14648: At \"Main (gi)\": The function \"Main\" expects 0 parameters.\n"
               "s.qtz (2): QTZ/W2: At \"DIM gi AS INTEGER = Main ()\": The global variable \"gi\" is defined "
               "multiple times. Other definition in file \"s.qtz\", line 1.\n");
    CuSetLanguage (CuGerman);
    EXPECT_EQ (
        check (script),
        "s.qtz (3): QTZ/E14644: Bei \"NoSuch (1)\": Unbekannte Funktion \"NoSuch\".\n"
        "s.qtz (2): QTZ/W3: Bei \"DIM i AS INTEGER\": Die lokale Variable \"i\" ist deklariert, wird aber (außer "
        "bei der Zuweisung von Werten) in der Funktion nicht verwendet.\n");
    CuSetLanguage (CuEnglish);
}

TEST (Check, keepsToWhatTheHostAllows)
{
    EXPECT_EQ (
        check ("FUNCTION Main Beep (1) PrintLine (\"a\") ENDFUNCTION", {}, true),
        "s.qtz (1): QTZ/E14752: At \"Beep (1)\": The function \"Beep\" cannot be called in this context, since "
        "system access is denied here.\n");
}

// The findings name the file itself, not the one that brings the libraries.
TEST (Check, knowsFurtherLibraries)
{
    EXPECT_EQ (
        check ("FUNCTION Main\n  Gone ()\nENDFUNCTION", {.libraries = "C:\\a \"quoted\" one.qtb"}).find ("s.qtz (2)"),
        0u);
}

TEST (Check, comparesDocumentationWithDeclarations)
{
    constexpr const char* script = R"(#Struct
#Element sGone
#EndStruct
STRUCT S sIs AS STRING ENDSTRUCT
#Function
#Parameter iGone
#Parameter iMust
#Default
#Parameter iMay
#Result
#EndFunction
FUNCTION F (*iMust AS INTEGER, *iMay AS INTEGER = 1, *iNew AS INTEGER) ENDFUNCTION
#Function
#EndFunction
FUNCTION Main AS INTEGER RETURN (1) ENDFUNCTION
#Function
#Parameter i
#Default
#Result
#EndFunction
FUNCTION Fits (i AS INTEGER = 1) AS INTEGER RETURN (i) ENDFUNCTION)";
    EXPECT_EQ (check (script), "");
    EXPECT_EQ (
        check (script, {.checkDocumentation = true}),
        "s.qtz (2): QTZ/W8: The element \"sGone\" is documented, but not contained in the structure definition.\n"
        "s.qtz (4): QTZ/W8: The structure \"S\" defines the element \"sIs\", but documentation is missing.\n"
        "s.qtz (6): QTZ/W8: The parameter \"iGone\" is documented, but not contained in the function definition.\n"
        "s.qtz (8): QTZ/W8: The mandatory parameter \"iMust\" in function \"F\" is documented as being optional.\n"
        "s.qtz (10): QTZ/W8: The function \"F\" does not have a return value, but the documentation references one.\n"
        "s.qtz (12): QTZ/W8: The default value of the optional parameter \"iMay\" in function \"F\" is not "
        "documented.\n"
        "s.qtz (12): QTZ/W8: The function \"F\" defines the parameter \"iNew\", but documentation is missing.\n"
        "s.qtz (15): QTZ/W8: The function \"Main\" has a return value which is not documented.\n");
}

TEST (Check, tellsWhyAFunctionCannotTakeAnEvent)
{
    CwScript engine;
    CwSProgram program;
    ASSERT_TRUE (engine.LoadScriptFile (makeScript ("FUNCTION Good (i AS INTEGER) AS BOOL ENDFUNCTION\n"
                                                    "FUNCTION None AS BOOL ENDFUNCTION\n"
                                                    "FUNCTION Quiet (i AS INTEGER) ENDFUNCTION\n"
                                                    "CALLBACK Back (i AS INTEGER) AS BOOL ENDCALLBACK\n"
                                                    "FUNCTION Text (s AS STRING) AS BOOL ENDFUNCTION"),
                                        program));
    const char* const messages[] = {"", "Exptecting 1 parameter, but found 0.",
                                    "The function's return value should be of type BOOL, but found VOID.",
                                    "Callbacks are not allowed here.",
                                    "Expecting parameter 1 (s) to be of type INTEGER, but found STRING."};
    const CwSTypeDesc parameters[] = {CwSType::Integer};
    for (std::size_t i = 0; i < std::size (messages); ++i)
    {
        const CwSFunc& function = *program.files[0].lists.functions[i];
        EXPECT_EQ (CheckHandlerPrototype (function, parameters, CwSType::Bool), i == 0);
        EXPECT_EQ (takeMessages (), messages[i]);
    }
}

TEST (CwSMsg, areSortedAndWrittenOnceEach)
{
    using enum CwSMsg::Severity;
    std::vector<CwSMsg> messages {{.file = "b", .line = 1, .code = 5, .text = "x"},
                                  {.file = "A", .line = 2, .severity = Warning, .code = 8, .text = "y"},
                                  {.file = "a", .line = 2, .severity = Warning, .code = 8, .text = "Y"},
                                  {.category = CwSMsg::Category (7), .severity = Warning, .text = "z"},
                                  {.file = "a", .line = 1, .category = CwSMsg::Category::Style, .text = "w"}};
    std::vector<CwSMsg> descending = messages;
    CwSMsg::SortList (messages);
    EXPECT_EQ (FormatMessageList (messages, Warning), "7/W0: z\nA (2): QTZ/W8: y\na (2): QTZ/W8: Y\n");
    CwSMsg::SortList (messages, CwSMsg::Unique);
    EXPECT_EQ (FormatMessageList (messages, Warning), "7/W0: z\nA (2): QTZ/W8: y\n");
    EXPECT_EQ (FormatMessageList (messages, Warning, std::vector {8}), "7/W0: z\n");
    CwSMsg::SortList (descending, CwSMsg::Descending);
    EXPECT_EQ (FormatMessageList (descending, Error), "b (1): QTZ/E5: x\na (1): STYLE/E0: w\n");

    EXPECT_FALSE (ReportCheckMessages (messages));
    EXPECT_EQ (CuThreadContext::Get ().messageId, 8);
    EXPECT_EQ (takeMessages (), "a (1): STYLE/E0: w\nb (1): QTZ/E5: x");
    std::erase_if (messages, [] (const CwSMsg& message) { return message.severity == Error; });
    EXPECT_TRUE (ReportCheckMessages (messages));
    EXPECT_EQ (takeMessages (), "");
}

TEST (SourceText, quotesTextsForLiterals)
{
    EXPECT_EQ (QuoteScriptString ("say \"a\"\nb\tc"), "say \"\"a\"\"\" & ccNewLine & \"b\" & ccTab & \"c");
}

TEST (SourceText, findsWhatDocumentationSays)
{
    CwScript engine;
    CwSProgram program;
    ASSERT_TRUE (engine.LoadScriptFile (
        makeScript ("#Concept\none\n\ntwo\n#Title On the line\n#EndConcept\nFUNCTION F ENDFUNCTION"), program))
        << takeMessages ();
    const CwSDoc documentation = program.files[0].lists.concepts[0]->documentation;
    EXPECT_EQ (GetDocTagText (documentation, CwSDocTag::Title), "On the line");
    EXPECT_EQ (GetDocTagText (documentation, CwSDocTag::Concept), "one\ntwo");
    EXPECT_EQ (GetDocTagText (documentation, CwSDocTag::Author), std::nullopt);
}

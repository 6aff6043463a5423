// What is printed in full must mean the same when it is read again. Besides the examples, this is shown with random
// programs that contain all that the language has, with comments and odd spacing.
#include "places.h"
#include "script/catalogue/CwSFuncDef.h"
#include "script/parser/CwSPrint.h"
#include "script/parser/ScriptFixture.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <filesystem>
#include <fstream>
#include <random>
#include <sstream>

namespace
{
// The declarations in the order of the file.
std::string printFile (const CwSFileLists& file, unsigned flags = 0)
{
    std::vector<const CwSObject*> nodes;
    const auto add = [&] (const auto& list) { nodes.insert (nodes.end (), list.begin (), list.end ()); };
    add (file.uses), add (file.libraries), add (file.libraryLists), add (file.extensions), add (file.extensionLists);
    add (file.versions), add (file.structs), add (file.repositories), add (file.variables), add (file.concepts);
    if (file.description)
        nodes.push_back (file.description);
    // Declarations in a range are also in the list of variables. They are taken out and the range
    // is added instead, or they would be printed twice.
    for (const CwSDocRange* const range : file.ranges)
    {
        for (const CwSVarDecl* const declaration : range->declarations)
            std::erase (nodes, declaration);
        nodes.push_back (range);
    }
    add (file.functions), add (file.internalScripts);
    // The lists are grouped by kind, so the line numbers restore the order of the file. Nodes on
    // the same line stay in the order in which they were added.
    std::ranges::stable_sort (nodes, {}, &CwSObject::line);

    std::string text;
    for (const CwSObject* const node : nodes)
        CwSPrint (text, *node, flags);
    return text;
}

void expectSameAfterPrinting (const std::string& source)
{
    const ParsedScript first = parseScript (source);
    ASSERT_TRUE (first.lists) << first.messages << source;
    const std::string printed = printFile (*first.lists);
    const ParsedScript second = parseScript (printed);
    ASSERT_TRUE (second.lists) << second.messages << "\n\n" << source << "\n\n" << printed;
    // Compares the meaning, for which the layout does not matter. The next check compares the
    // text: printing what was printed must change nothing, which also finds differences that
    // showFile does not show.
    ASSERT_EQ (showFile (*second.lists), showFile (*first.lists)) << source << "\n\n" << printed;
    ASSERT_EQ (printFile (*second.lists), printed);
}

// Programs that nobody would write, but everybody could.
class Writer
{
public:
    // The seed decides the whole program, so a failing one can be produced again.
    explicit Writer (unsigned seed) : random_ (seed) {}

    std::string File ()
    {
        Words ("USES ( \"a\"\".qtz\" ) LIB ( \"b.qtb\" DONTCOMPLAINMISSING FILTER \"x\" , \"y\" ) LIB ( \"c.qtb\" ) "
               "LIBPAT ( \"*.qtb\" ) LIBLIST ( \"l.txt\" ) EXTENSIONDLL ( \"d.dll\" , DONTCOMPLAINMISSING ) "
               "EXTENSIONDLL ( \"e.dll\" ) EXTENSIONDLLPAT ( \"*.dll\" ) EXTENSIONDLLLIST ( \"l.txt\" )");
        Words ("REPOSITORY ( CASESENSITIVE GLOBAL ) Rep sKey AS STRING KEY INTEGER i KEY ls AS LIST OF DATE "
               "ENDREPOSITORY REPOSITORY Rep2 i AS INTEGER KEY ENDREPOSITORY");
        // Type can name both structs, so every program has to declare them. Point gets random
        // members, which may be lists of Point itself.
        Words ("PRIVATE STRUCT Hidden i AS INTEGER ENDSTRUCT STRUCT Point");
        for (int i = 0; i < 12; ++i)
            Variable ("m" + std::to_string (i), false);
        Words ("ENDSTRUCT");
        for (int i = 0; i < 6; ++i)
        {
            Words (Pick ({"PRIVATE CONST", "CONST"}));
            Words ("c" + std::to_string (i) + " AS " + Pick ({"STRING", "INTEGER", "FLOAT", "VERSION"}) + " =");
            Expr (2);
            // The empty choice writes nothing at all, not even a separator. Other calls of Pick
            // use it in the same way to leave a part out.
            Words (Pick ({"PRIVATE", ""}));
            Global ("g" + std::to_string (i));
        }
        for (int i = 0; i < 4; ++i)
        {
            // f1 and f3 are callbacks, f0 and f2 functions. The end word must match the kind.
            const bool isCallback = i % 2;
            Words (isCallback ? "CALLBACK" : Pick ({"FUNCTION", "PRIVATE FUNCTION"}));
            Words ("f" + std::to_string (i));
            Words ("( *p AS LIST OF STRING , INTEGER q = -5 , s AS STRUCT Hidden )");
            if (Chance ())
                Words ("AS"), Type ();
            Stmnts (4);
            // FINALLY comes between two groups of statements, since it need not stand at the end
            // of the function.
            if (Chance ())
                Words ("FINALLY"), Stmnts (0), Words ("ENDFINALLY");
            Stmnts (2);
            Words (isCallback ? "ENDCALLBACK" : "ENDFUNCTION");
        }
        // Added without Words, which would change letters and put comments into the scripts'
        // bodies. The variable after END shows that ordinary declarations go on there. The last
        // script has no END and runs to the end of the text, so nothing can follow it.
        return text_ + "\n@---IntScript: PowerShell One \"one.ps1\"\n  if ($a) { \"; no comment\" }\n"
                       "@---IntScript: PowerShell Two\n\n@---IntScript: END\nDIM last AS INTEGER\n"
                       "@---IntScript: powershell Three\nopen";
    }

private:
    // Gives 0 to count - 1, so count must be greater than 0.
    int Number (int count) { return static_cast<int> (random_ () % static_cast<unsigned> (count)); }
    bool Chance () { return Number (2); }
    std::string Pick (std::initializer_list<const char*> words) { return words.begin ()[Number (words.size ())]; }

    // Each word in any letter case (but not what a string holds), and what separates words in any form.
    void Words (const std::string& words)
    {
        // Splits at blanks, so callers put blanks around every bracket and comma to get separators
        // there too. A string with a blank inside would be torn apart, and is added to text_
        // directly instead.
        std::istringstream list (words);
        for (std::string word; list >> word;)
        {
            if (word.find_first_of ("\"'") == word.npos && Chance ())
                std::ranges::transform (word, word.begin (), CuToLower);
            // The comments hold quotes, a semicolon and a nested comment, which must not open
            // anything. Those that run to the end of the line bring their own line break, or they
            // would swallow the next word.
            text_ += word + Pick ({" ", "\n", "\t ", " /* x; /* \" */ y */ ", " ; it's\n", " // a \"b\n", "\r\n\n "});
        }
    }

    void Type ()
    {
        Words (Pick ({"STRING",
                      "INTEGER",
                      "FLOAT",
                      "BOOL",
                      "DATE",
                      "TIME",
                      "DATETIME",
                      "VERSION",
                      "IPADDRESS",
                      "IPADDRESS6",
                      "ANY",
                      "BINARY",
                      "ARRAY [ 2 , 3 ] OF INTEGER",
                      "LIST OF STRUCT Point",
                      "MAP STRING TO BOOL",
                      "TABLE [ 2 ] OF STRING",
                      "TREE",
                      "STRUCT Hidden",
                      "DYNSTRUCT",
                      "TIMERULE",
                      "BINFILE",
                      "INIFILE",
                      "GRAPHIC",
                      "FFIND",
                      "RFIND",
                      "WMI",
                      "REPOSITORYLINK"}));
    }
    void Variable (const std::string& name, bool isStatement)
    {
        // The two ways to declare: "INTEGER g0" needs no DIM anywhere, while "g0 AS INTEGER" needs
        // it except in a struct.
        if (Chance ())
            Type (), Words (name);
        else
            Words ((isStatement ? "DIM " : "") + name + " AS"), Type ();
    }
    void Global (const std::string& name)
    {
        Variable (name, true);
        if (Chance ())
            Words ("="), Expr (3);
    }

    void Access (int depth)
    {
        // step, filter, Date and to are also words of the language. Here they are plain names,
        // which the parser must tell apart by their place.
        Words (Pick ({"a", "g1", "step", "filter.x", "u.Date.to"}));
        if (depth > 0 && Chance ())
            Words ("["), Expr (depth - 1), Words (Pick ({"] .b", "]", ", 1 ] .c [ 2 ]"}));
    }
    void Call (int depth)
    {
        if (const int kind = Number (4); kind == 0)
            Access (depth), Words (".Add (");
        else
            Words (kind == 1 ? "f0 (" : "Left (");
        // ", ," leaves out the second argument, and ", x := " passes it by name. At depth 0 the
        // brackets stay empty.
        if (depth > 0)
            Expr (depth - 1), Words (Pick ({", ,", ", x := "})), Expr (depth - 1);
        Words (")");
    }

    void Expr (int depth)
    {
        const auto inner = [&] { Expr (depth - 1); };
        // At depth 0 only cases 8 and 9 are possible, a literal or a name, which ends the
        // recursion. Above that, 10 and 11 both reach the default, so chains of operators come up
        // twice as often as each other kind.
        switch (depth > 0 ? Number (12) : 8 + Number (2))
        {
        case 0: inner (), Words ("?"), inner (), Words (":"), inner (); break;
        case 1: Words ("("), inner (), Words (")"); break;
        case 2: Words ("NOT ("), inner (), Words (")"); break;
        case 3: Words ("{"), inner (), Words (Pick ({",", ", 5 6 \"x\" \"y\" ,"})), inner (), Words ("}"); break;
        case 4: Call (depth); break;
        // The outer brackets are needed because IN takes a whole expression. An operator that
        // followed would otherwise become part of it.
        case 5: Words ("( CALL f ("), inner (), Words (") IN"), inner (), Words (")"); break;
        case 6: Words ("CALLZRP Len ("), inner (), Words (")"); break;
        case 7: Access (depth); break;
        case 8: Literal (); break;
        case 9: Words (Pick ({"True", "a", "c1"})); break;
        default:
            Words ("("), inner (), Words (")");
            for (int i = 0; i < 3; ++i)
                Words (Pick ({"+", "-", "*", "/", "&", "^", "MOD", "AND", "OR"})), Literal ();
            // At most one comparison, and it comes last, because comparisons do not chain.
            Words (Pick ({"< 1", "<= 2", "> 3", ">= 4", "= 5", "<> 6", ""}));
            break;
        }
    }
    void Literal ()
    {
        switch (Number (10))
        {
        // Two random numbers form the upper and lower 32 bits. The factor does not fit into 32
        // bits, so the product is computed in 64. The cast makes about half of the values
        // negative.
        case 0: Words (std::to_string (static_cast<std::int64_t> (random_ () * 4294967296u + random_ ()))); break;
        case 1:
            // Forms that are easily lost in printing: no digit before the point, an exponent,
            // hexadecimal, more digits than a double holds, and 1e999, which is beyond its range.
            Words (Pick ({"2.0", ".5", "-1e-300", "1e999", "0.1", "123456789012345678.0", "1e25", "0x1F", "-3"}));
            break;
        case 2:
            // Holds blanks, a semicolon, doubled quotes and the start of a comment, all of which
            // must stay text. The character after them is between 160 and 249, outside ASCII. Only
            // the closing quote goes through Words, which adds the separator.
            text_ += "\"a ; \"\"b\"\" /* ";
            text_ += static_cast<char> (160 + Number (90));
            Words ("\"");
            break;
        case 3: text_ += "'D: 1.2.1999' "; break;
        case 4: text_ += "'T: 8:05' "; break;
        case 5: text_ += "'DT: 5.3.2024, 0:00' "; break;
        case 6: text_ += "'V: 1.2.3' "; break;
        case 7: text_ += "'IP: 10.0.0.1' "; break;
        case 8: text_ += "'IP6: fe80::1' "; break;
        case 9: Words ("# DE : \"x\" , \"\" , FR : \"\"\"\" #"); break;
        }
    }

    void Stmnts (int depth)
    {
        // Counts down to 0 inclusive, so there are one to four statements and a body is not empty.
        for (int i = Number (4); i >= 0; --i)
            Stmnt (depth);
    }
    // A condition in brackets and the statements that depend on it, one level deeper.
    void Part (int depth) { Words ("("), Expr (1), Words (")"), Stmnts (depth - 1); }
    void Stmnt (int depth)
    {
        const auto inner = [&] { Stmnts (depth - 1); };
        // At depth 0 only the first five kinds remain, none of which contains statements, so the
        // nesting ends.
        switch (Number (depth > 0 ? 16 : 5))
        {
        case 0: Access (1), Words (Pick ({"=", "+=", "-=", "*=", "/=", "&=", "^="})), Expr (3); break;
        case 1: Access (1), Words (Pick ({"++", "--"})); break;
        case 2: Call (2); break;
        case 3: Words (Pick ({"RETURN", "RETURN ( )", "END", "ENDALL", "ENDLOOP", "ENDFOR"})); break;
        case 4: Words ("RETURN ("), Expr (2), Words (")"); break;
        case 5: Words ("{"), inner (), Words ("}"); break;
        case 6:
            Words ("IF"), Part (depth), Words ("ELSEIF"), Part (depth), Words ("ELSE"), inner (), Words ("ENDIF");
            break;
        case 7:
            Words ("SELECT ( a ) CASE"), Part (depth), Words ("CASE"), Part (depth), Words ("DEFAULT"), inner ();
            Words ("ENDSELECT");
            break;
        case 8: Words (Pick ({"DO WHILE", "DO UNTIL"})), Part (depth), Words ("LOOP"); break;
        case 9: Words ("DO"), inner (), Words (Pick ({"LOOP", "LOOP WHILE ( a )", "LOOP UNTIL ( a )"})); break;
        case 10:
            Words (Pick ({"FOR i = 1 TO", "FOR i AS INTEGER = 1 TO", "FOR INTEGER i = a TO"})), Expr (1);
            Words (Pick ({"STEP 2", "STEP -1 WHILE ( a )", "UNTIL ( a )"})), inner (), Words ("NEXT");
            break;
        case 11:
            Words (Pick ({"FOR EACH x IN", "FOR EACH x AS STRING IN"})), Expr (1);
            Words (Pick ({"STARTNODE 1", "WHILE ( a )"})), inner (), Words ("NEXT");
            break;
        case 12: Words ("FOR REPOSITORY r"), inner (), Words ("NEXT"); break;
        case 13:
            Words ("TRY"), inner (), Words (Pick ({"CATCH", "CATCHALL", "CATCHALL SUCCESS", "SUCCESS", ""}));
            // The extra call falls into whichever part was opened last: a handler, SUCCESS or, if
            // there is neither, the TRY itself.
            Words (Chance () ? "ENDTRY" : "f0 ( ) ENDTRY");
            break;
        case 14:
            // Covers a cleanup by bare name, one with its own arguments, and a call without a
            // variable that is cleaned up by a method.
            Words ("USING ( h AS INTEGER = 1 CLEANUP Close , INTEGER k = 2 CLEANUP Free ( k , 1 ) , Lock ( ) CLEANUP "
                   "l.Unlock ( \"a\" ) )");
            inner (), Words ("ENDUSING");
            break;
        // The counter runs through the whole program, so no two of these variables share a name.
        case 15: Global ("v" + std::to_string (++variables_)); break;
        }
    }

    std::mt19937 random_;
    std::string text_;
    int variables_ = 0;
};

std::string lineOf (const std::string& statement)
{
    const ParsedScript script = parseScript ("FUNCTION F\n" + statement + "\nENDFUNCTION");
    // Only the first statement is printed. If the parse failed, its messages are returned and
    // appear in the failed comparison.
    return script.lists ? CwSPrintLine (script.lists->functions[0]->body[0]) : script.messages;
}
}

TEST (Print, examplesReadBackTheSame)
{
    for (const auto& file :
         std::filesystem::directory_iterator (std::filesystem::path (VELANTIS_TESTS) / "script/parser/examples"))
    {
        std::ostringstream text;
        text << std::ifstream (file.path ()).rdbuf ();
        expectSameAfterPrinting (text.str ());
    }
}

TEST (Print, randomProgramsReadBackTheSame)
{
    // An ASSERT in expectSameAfterPrinting leaves only that function. The loop has to ask for the
    // failure itself, or it would go on with the remaining seeds.
    for (unsigned seed = 1; seed <= 200 && !HasFatalFailure (); ++seed)
        expectSameAfterPrinting (Writer (seed).File ());
}

TEST (Print, documentationReadsBackTheSame)
{
    // The printer breaks long texts into lines. If a line began with "#Note", it would be read
    // back as a tag, so no break may come before it. The double blank and the bar are further
    // places where a break could change the text.
    const std::string words =
        "well-known words/and|bars, long enough to be broken at  blanks but never before #Note 5 ";
    std::string source = "#Function\n  " + words + words + words + R"(
  #Note The title
  and its text

  #Table a || b |  | c
  #TableKey 1 | 2 |
  #Table | |

  #Table x
  #List one
  #ListKey two
#Category Things
  after the category
#Parameter i
  The number.
#Default
  5
#Header 2| Usage
#Keywords
  first keyword
  second
#Example 1|
    IF (a)   ; )" + words +
                         words + words + R"(

      b ()
    ENDIF
#Result
#EndFunction
PRIVATE FUNCTION F (i AS INTEGER = 5) ENDFUNCTION
#Struct
#Element i
  Text
#EndStruct
STRUCT S i AS INTEGER ENDSTRUCT
#Concept
#Title Ideas
#EndConcept
#FileDescription
  File
#Details
  Details
#Author Me
  #Warning behind a tag without a body
#EndFileDescription
#FileVersion
#Version 1.2
#EndFileVersion
#ConstRange
  Some constants.
#EndConst
CONST A AS INTEGER = 1
#Const
  The second.
#EndConst
CONST INTEGER B = 2
#EndRange
#Dim
  A variable.
#EndDim
PRIVATE DIM x AS INTEGER
DIM y AS INTEGER
)";
    expectSameAfterPrinting (source);
    // PrintNoTexts drops the documentation and keeps the declaration. The parsed script is a
    // temporary that lives until the end of the statement, long enough for printFile to use its
    // nodes.
    EXPECT_EQ (printFile (*parseScript ("#Dim\nText\n#EndDim\nDIM y AS INTEGER").lists, PrintNoTexts),
               "\nDIM y AS INTEGER\n\n");
}

TEST (Print, messagesQuoteOneLineWithoutSecrets)
{
    // A hidden argument is replaced as a whole, whether it is a string, a variable or a sum such
    // as "pass" & 1, but the name before := stays. Of a statement with a body only the head is
    // shown, so "DO LOOP WHILE (a)" gives just "DO": its condition stands at the end.
    const struct
    {
        const char* source;
        const char* line;
    } cases[] = {
        {"Connect (\"\\\\x\\y\", , \"me\", \"pass\" & 1, bStoreLocal := True)",
         "Connect (\"\\\\x\\y\", , \"***\", \"***\", bStoreLocal:=True)"},
        {"x = Encrypt (\"text\", 1, sKey := a)", "x = Encrypt (\"***\", 1, sKey:=\"***\")"},
        {"f.ReadFile (\"a.bin\", \"key\")", "f.ReadFile (\"a.bin\", \"***\")"},
        {"IF (a=1) x = 2 ELSE x = 3 ENDIF", "IF (a = 1)"},
        {"DO WHILE(a) LOOP", "DO WHILE (a)"},
        {"DO LOOP WHILE (a)", "DO"},
        {"FOR i AS INTEGER=1 TO 2 STEP 3 a++ NEXT", "FOR i AS INTEGER = 1 TO 2 STEP 3"},
        {"TRY a++ ENDTRY", "TRY"},
        {"RETURN (-1)", "RETURN (-1)"},
    };
    for (const auto& [source, line] : cases)
        EXPECT_EQ (lineOf (source), line);

    // Login is described here and found through the function passed to CwSPrintLine, which returns
    // this definition for any name. The argument for sUser is printed and the one for sPassword is
    // hidden.
    static const CwSFuncDef ofHost {"Login", "Vo", "Vo", "MS'sUser'MS'sPassword'", nullptr, 0, 2};
    const ParsedScript script = parseScript ("FUNCTION F Login (a, \"b\") ENDFUNCTION");
    EXPECT_EQ (CwSPrintLine (script.lists->functions[0]->body[0], [&] (std::string_view) { return &ofHost; }),
               "Login (a, \"***\")");
}

TEST (Print, listingsShowHeads)
{
    const ParsedScript script =
        parseScript (R"(PRIVATE FUNCTION F (i AS INTEGER, *s AS STRING = "x") AS LIST OF STRING
  { a () }
  RETURN (1)
ENDFUNCTION
PRIVATE STRUCT S i AS INTEGER ENDSTRUCT
LIB ("a.qtb" DONTCOMPLAINMISSING FILTER "x", "y"))");
    ASSERT_TRUE (script.lists) << script.messages;
    const auto print = [] (const CwSObject* node, unsigned flags)
    {
        std::string text;
        CwSPrint (text, *node, flags);
        return text;
    };
    const CwSFunc* const function = script.lists->functions[0];
    // The brackets are empty although F has parameters. They and the result type appear only with
    // PrintFullHead.
    EXPECT_EQ (print (function, PrintOneLine), "PRIVATE FUNCTION F ()");
    EXPECT_EQ (print (function, PrintOneLine | PrintFullHead),
               "PRIVATE FUNCTION F (i AS INTEGER, *s AS STRING = \"x\") AS LIST OF STRING");
    EXPECT_EQ (print (script.lists->structs[0], PrintOneLine | PrintFullHead),
               "PRIVATE STRUCT S\n  i AS INTEGER\nENDSTRUCT\n");
    EXPECT_EQ (print (script.lists->libraries[0], PrintOneLine | PrintNoTexts), "LIB ( DONTCOMPLAINMISSING FILTER )");
    // The declaration moves to the head of the function and leaves "Step = 5" as the first
    // statement of the loop. Right behind "TO 2" that would be read as the STEP part, so the
    // printer puts "WHILE (True)" in between, which changes nothing in the loop.
    EXPECT_EQ (
        print (parseScript ("FUNCTION F FOR i = 1 TO 2 DIM Step AS INTEGER = 5 NEXT ENDFUNCTION").lists->functions[0],
               0),
        "FUNCTION F ()\n  DIM Step AS INTEGER\n\n  FOR i = 1 TO 2 WHILE (True)\n    Step = 5\n  "
        "NEXT\nENDFUNCTION\n\n");
    // A block that is the whole body of an IF keeps its braces, which stand at the level of the IF
    // and are not indented further.
    EXPECT_EQ (print (parseScript ("FUNCTION F IF (a) { b () } ENDIF ENDFUNCTION").lists->functions[0], 0),
               "FUNCTION F ()\n  IF (a)\n  {\n    b ()\n  }\n  ENDIF\nENDFUNCTION\n\n");
}

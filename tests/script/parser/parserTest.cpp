/*
 * Feeds source text to the parser and compares the result as text: showExpr and showStmnts write
 * the tree with its brackets, and a failed parse gives its messages instead. Short cases pass
 * through bodyOf and valueOf, which wrap them in a function, so that a mismatch shows either the
 * wrong tree or the reason for the failure. Other tests look at fields of the nodes, or read their
 * cases from the folder on disk. parseScript clears the thread's error state first, so whatever a
 * test wants from CuThreadContext must be read before the next parse.
 */
#include "places.h"
#include "platform/text.h"
#include "script/parser/ScriptFixture.h"

#include <gtest/gtest.h>

#include <filesystem>
#include <fstream>
#include <sstream>

namespace
{
const std::filesystem::path folder = std::filesystem::path (VELANTIS_TESTS) / "script/parser";

std::string readFile (const std::filesystem::path& path)
{
    // A file that cannot be opened gives an empty text and no error. The tests therefore count
    // what they have read.
    std::ostringstream text;
    text << std::ifstream (path).rdbuf ();
    return text.str ();
}

// The first function's body.
std::string bodyOf (const std::string& statements)
{
    const ParsedScript script = parseScript ("FUNCTION F\n" + statements + "\nENDFUNCTION");
    return script.lists ? showStmnts (script.lists->functions[0]->body) : script.messages;
}
std::string valueOf (const std::string& expression)
{
    // An assignment is shown as "x =: " and its value, so "x =: [a < b]" gives "[a < b]". Text
    // with another start, such as the messages of a failed parse, comes back whole.
    const std::string body = bodyOf ("x = " + expression);
    return body.starts_with ("x =: ") ? body.substr (5) : body;
}
}

TEST (Parser, readsTheExamples)
{
    int count = 0;
    for (const auto& file : std::filesystem::directory_iterator (folder / "examples"))
    {
        const ParsedScript script = parseScript (readFile (file.path ()));
        EXPECT_TRUE (script.lists) << file.path () << '\n' << script.messages;
        ++count;
    }
    // Without this an empty folder would pass, because the loop would check nothing.
    EXPECT_GE (count, 8);
}

// errors.txt: a script, then its messages in English (">", the first with its number) and in German ("<").
TEST (Parser, reportsEachErrorWhereItIs)
{
    std::istringstream cases (readFile (folder / "errors.txt"));
    std::string line, text, english, german;
    int count = 0;
    while (std::getline (cases, line))
    {
        if (line.starts_with ("> "))
            english += (english.empty () ? "" : "\n") + line.substr (2);
        else if (line.starts_with ("< "))
            german += (german.empty () ? "" : "\n") + line.substr (2);
        else if (!line.empty ())
            text += line + "\n";
        // A blank line ends a case, and so does the end of the file. Scripts in errors.txt can
        // therefore hold no blank lines. Two blank lines in a row would run a case without text,
        // which fails because the number and its blank are compared with nothing.
        if (!line.empty () && cases.peek () != std::char_traits<char>::eof ())
            continue;

        // The language must be set before the parse, since the messages are finished text when
        // parseScript returns. That is also why the same script is parsed again for German.
        CuSetLanguage (CuEnglish);
        ParsedScript script = parseScript (platform::fromUtf8 (text));
        EXPECT_FALSE (script.lists) << text;
        // The number is not part of ParsedScript. It comes from the thread's context and has to be
        // read before the German parse clears it.
        EXPECT_EQ (std::to_string (CuThreadContext::Get ().messageId) + " " + platform::toUtf8 (script.messages),
                   english)
            << text;
        CuSetLanguage (CuGerman);
        script = parseScript (platform::fromUtf8 (text));
        EXPECT_EQ (platform::toUtf8 (script.messages), german) << text;
        text.clear (), english.clear (), german.clear ();
        ++count;
    }
    // The language outlasts this test, and others compare English messages.
    CuSetLanguage (CuEnglish);
    EXPECT_GT (count, 100);
}

TEST (Parser, expressions)
{
    // Operators of one rank share a bracket, and tighter ones get their own: & binds before +, and
    // AND before OR. A minus after an operand subtracts, but one where an operand must begin
    // belongs to the number, so "a -1 - -1 MOD 3" is a - 1 - (-1 MOD 3). Neighbouring strings are
    // joined even across lines or comments, while a doubled quote inside a string is one quote.
    // Integers that are too large stop at 9223372036854775807.
    const struct
    {
        const char* source;
        const char* tree;
    } cases[] = {
        {"a OR b AND c OR d", "[a OR [b AND c] OR d]"},
        {"NOT a = b", "[NOT a = b]"},
        {"a & b + c * d", "[[a & b] + [c * d]]"},
        {"1 + 2 < 3 AND NOT (x)", "[[[1 + 2] < 3] AND NOT ()x]"},
        {"a ? b : c ? d : e", "[a ? b : [c ? d : e]]"},
        {"a<=b", "[a <= b]"},
        {"a<b", "[a < b]"},
        {"a -1 - -1 MOD 3", "[a - 1 - [-1 MOD 3]]"},
        {"0x1F + .5 + 2. + 1e2 + 99999999999999999999", "[31 + 0.5f + 2f + 100f + 9223372036854775807]"},
        {"\"a\" \n \"b\"\"c\" & 'V: 1.2'", "[\"ab\"c\" & V1.2.0.0]"},
        {"\"a\"/* a comment separates */\"b\" MOD/**/c", "[\"ab\" MOD c]"},
        {"\"a\"@-@ & \"b\"@", "[\"a\"@-@ & \"b\"@]"},
        {"# EN: \"d\", de: \"e\" #@nocheck@", "#9:\"d\" 7:\"e\" #@NoCheck@"},
        {"{ 1 2 3 { } }", "{1, 2, 3, {}}"},
        {"f (1, , x := 2) + g()", "[f(1, , x:=2) + g()]"},
        {"a.items[2, i].Add (x)", "a.items[2, i].Add(x)"},
        {"a.Date . b [1]", "a.Date.b[1]"},
        {"CALL G (1) IN \"b\" & c", "G(1) IN [\"b\" & c]"},
        {"CALLZRP Len (\"a\")", "ZRP Len(\"a\")"},
        {"'D: 1/2/30'", "D103848480000000000"},
    };
    for (const auto& [source, tree] : cases)
        EXPECT_EQ (valueOf (source), tree) << source;
    // Comparisons do not chain. The statement is complete after "a < b", so the parser wants the
    // next statement or ENDFUNCTION where the second "<" stands.
    EXPECT_NE (valueOf ("a < b < c").find ("at \"< c\": Missing ENDFUNCTION"), std::string::npos);
}

TEST (Parser, statements)
{
    // Statements need no separator. A part that was left out is shown as "-": after its variable,
    // FOR lists IN, STARTNODE, start, end, STEP and condition, so "FOR i = 1 TO 9 STEP 2 WHILE
    // (a)" gives "- - 1 9 2 a". A DIM with a value leaves an assignment in its place, and only a
    // block in braces shows its own declarations. A bare CLEANUP name becomes a call with the
    // variable, as in Close(h).
    const struct
    {
        const char* source;
        const char* tree;
    } cases[] = {
        {"x++ y -= 2 a[1].b &= \"c\" f () End", "x +: -; y -: 2; a[1].b &: \"c\"; f(); END"},
        {"IF (a) DIM i AS INTEGER = 1ELSEIF (b) ELSE c () ENDIF", "IF a {i =: 1} IF b {} ELSE {c()}"},
        {"{ STRING s DIM i AS INTEGER = 1 }", "BLOCK DIM STRING s, DIM i AS INTEGER, {i =: 1}"},
        {"SELECT (a) CASE (1) b () CASE (\"c\") DEFAULT RETURN () ENDSELECT",
         "SELECT a CASE 1 {b()} CASE \"c\" {} DEFAULT {RETURN -}"},
        {"DO UNTIL (x) ENDLOOP LOOP DO LOOP WHILE (y) DO LOOP", "LOOP 2 x {ENDLOOP}; LOOP 3 y {}; LOOP 0 - {}"},
        {"FOR i = 1 TO 9 STEP 2 WHILE (a) ENDFOR NEXT", "FOR i - - 1 9 2 a {ENDFOR}"},
        {"FOR EACH i AS INTEGER IN t STARTNODE h NEXT FOR REPOSITORY r UNTIL (a) NEXT",
         "FOR i AS INTEGER t h - - - - {}; FOR r - - - - - a {}"},
        {"TRY a () CATCH b () SUCCESS c () ENDTRY TRY SUCCESS CATCHALL ENDTRY",
         "TRY {a()} handler 1 {b()} success {c()}; TRY {} handler 2 {} success {}"},
        {"USING (h AS INTEGER = Open () CLEANUP Close, Lock () CLEANUP l.Unlock (1)) a () ENDUSING",
         "USING h AS INTEGER = Open() > Close(h) Lock() > l.Unlock(1) {a()}"},
    };
    for (const auto& [source, tree] : cases)
        EXPECT_EQ (bodyOf (source), tree) << source;
}

TEST (Parser, declarationsOfAFile)
{
    const ParsedScript script = parseScript (R"(USES ("a.qtz") /* a /* nested */ comment */
LIB ("b.qtb" DONTCOMPLAINMISSING FILTER "x", "y")   ; the semicolon in "text; text" stays
LIB ("c.dll")  LIBPAT ("*.qtb")  EXTENSIONDLL ("d.dll", True, False)
STRUCT Point iX AS INTEGER STRING sName ENDSTRUCT
STRUCT Point p = { 1, "a;b" }   PRIVATE DIM *i AS INTEGER
REPOSITORY (GLOBAL) R sKey AS STRING KEY ls AS LIST OF DATE ENDREPOSITORY
CALLBACK C (*a AS INTEGER, STRING b = "x") AS INTEGER RETURN (1) ENDCALLBACK
FUNCTION F
  {  INTEGER inner  }
  DIM outer AS INTEGER
  FINALLY a () ENDFINALLY
ENDFUNCTION
@---IntScript: PowerShell One "ps/one.ps1"
Write-Host "a   ; not a comment
@---IntScript: powershell Two
@---IntScript: END
CONST INTEGER c = 1
)");
    // Must stop the test here, since the next line dereferences lists.
    ASSERT_TRUE (script.lists) << script.messages;
    const CwSFileLists& lists = *script.lists;
    ASSERT_EQ (lists.libraries.size (), 1u);
    EXPECT_FALSE (lists.libraries[0]->complainIfMissing);
    EXPECT_EQ (lists.libraries[0]->filters.size (), 2u);
    // LIB with a .dll counts as an extension, which is why there is one library but two
    // extensions.
    ASSERT_EQ (lists.extensions.size (), 2u);
    EXPECT_EQ (lists.extensions[0]->file, "c.dll");
    EXPECT_FALSE (lists.extensions[1]->complainIfMissing);
    EXPECT_EQ (lists.structs[0]->members[1]->type.GetName (), "STRING");
    ASSERT_EQ (lists.variables.size (), 3u);
    EXPECT_EQ (lists.variables[0]->type.GetName (), "STRUCT Point");
    EXPECT_EQ (showExpr (lists.variables[0]->value), "{1, \"a;b\"}");
    EXPECT_TRUE (lists.variables[1]->isUnusedOk);
    EXPECT_TRUE (lists.variables[2]->isConst);
    EXPECT_EQ (lists.variables[2]->line, 17u);
    EXPECT_TRUE (lists.repositories[0]->columns[1].isList);
    EXPECT_EQ (lists.repositories[0]->columns[1].type, CwSType::Date);

    const CwSFunc &callback = *lists.functions[0], &function = *lists.functions[1];
    EXPECT_TRUE (callback.isCallback && callback.parameters[0]->isUnusedOk && callback.parameters[1]->typeFirst);
    EXPECT_EQ (callback.result.GetName (), "INTEGER");
    // Only outer is counted, because inner belongs to its block.
    EXPECT_EQ (function.locals.size (), 1u);
    EXPECT_EQ (showStmnts (function.finallyPart), "a()");
    EXPECT_EQ (function.body[0].line, 9u);

    ASSERT_EQ (lists.internalScripts.size (), 2u);
    // The relative path is resolved against the folder of the script, here the default "C:\\t.qtz"
    // of parseScript.
    EXPECT_EQ (lists.internalScripts[0]->path, "C:\\ps\\one.ps1");
    EXPECT_EQ (lists.internalScripts[0]->body, "Write-Host \"a   ; not a comment");
    EXPECT_TRUE (lists.internalScripts[1]->isClosed);
}

TEST (Parser, documentationOfAFunction)
{
    const ParsedScript script = parseScript (R"(#Function
  First line
  and second.

  Another paragraph.
  #Table a || b | c
  #TableKey 1 | 2
  #Note Title
  of a note
#Header 2| Usage
#Example
    IF (a)

      b ()
    ENDIF

#Category Things
#EndFunction
PRIVATE FUNCTION F ENDFUNCTION)");
    ASSERT_TRUE (script.lists) << script.messages;
    const CwSFunc& function = *script.lists->functions[0];
    EXPECT_EQ (function.line, 19u);
    const CwSDoc doc = function.documentation;
    // One section for the opening tag and one each for Header, Example and Category. The rows of
    // the first are two paragraphs, a table and a note; the two table tags become one row.
    ASSERT_EQ (doc.size (), 4u);
    ASSERT_EQ (doc[0].rows.size (), 4u);
    EXPECT_EQ (doc[0].rows[0].text, "First line and second.");
    EXPECT_EQ (doc[0].rows[1].line, 5u);
    // A doubled bar is a bar within the cell, while a single one starts the next cell.
    EXPECT_EQ (doc[0].rows[2].cells[0].cells[0], "a | b");
    EXPECT_TRUE (doc[0].rows[2].cells[1].isKey);
    EXPECT_EQ (doc[0].rows[3].title, "Title");
    EXPECT_EQ (doc[0].rows[3].text, "of a note");
    EXPECT_EQ (doc[1].level, 2);
    EXPECT_EQ (doc[1].text, "Usage");
    // The blank line inside the example counts as a row, but the one after ENDIF does not. The
    // indentation that the lines share is removed, which leaves two of the six blanks before "b
    // ()".
    ASSERT_EQ (doc[2].rows.size (), 4u);
    EXPECT_EQ (doc[2].rows[2].text, "  b ()");
}

// Names that are PRIVATE, where they are used and nowhere else.
TEST (Parser, privateNames)
{
    const ParsedScript script = parseScript (R"(PRIVATE DIM a AS INTEGER
PRIVATE STRUCT S i AS INTEGER ENDSTRUCT
PRIVATE FUNCTION P ENDFUNCTION
DIM s AS LIST OF STRUCT S
FUNCTION F (a AS INTEGER) a = P () x.a = 1 ENDFUNCTION
FUNCTION G
  A = a
  FOR EACH i IN t STARTNODE a a.P (a) NEXT
  FOR a AS INTEGER = 1 TO 2 a++ NEXT
  { DIM a AS INTEGER a = 2 }
  USING (a AS INTEGER = a CLEANUP P (a)) ENDUSING
  a = 3
ENDFUNCTION)");
    ASSERT_TRUE (script.lists) << script.messages;
    const std::string_view name = script.lists->variables[0]->name;
    // A private name is stored with a suffix, and this one has a single letter, so the rest is the
    // suffix. It is taken from the result so that the test does not depend on its form.
    const std::string suffix (name.substr (1)), body = showStmnts (script.lists->functions[2]->body);
    EXPECT_EQ (StripStructNameSuffix (name), "a");
    EXPECT_EQ (showStmnts (script.lists->functions[1]->body), "a =: P" + suffix + "(); x.a =: 1");
    // "#" stands for the suffix. Parameters and local variables named a hide the private one, and
    // members such as x.a are left alone. In USING the value is still the private a, because the
    // new variable counts only from its CLEANUP on.
    std::string expected = "a# =: a#; FOR i t a# - - - - {a#.P(a#)}; FOR a AS INTEGER - - 1 2 - - {a +: -}; "
                           "BLOCK DIM a AS INTEGER, {a =: 2}; USING a AS INTEGER = a# > P#(a) {}; a# =: 3";
    // Continues behind the inserted suffix, so that a "#" within it would not be replaced again.
    for (std::size_t at = 0; (at = expected.find ('#', at)) != std::string::npos; at += suffix.size ())
        expected.replace (at, 1, suffix);
    EXPECT_EQ (body, expected);
    EXPECT_EQ (script.lists->variables[1]->type.GetElementType ().Detail ().name, "S" + suffix);
}

TEST (Parser, endlessNestingIsAnError)
{
    // Each piece opens one more level and closes none. At 100000 levels the parser has to give up
    // with a message before its recursion uses up the stack.
    for (const std::string piece : {"(", "NOT ", "{", "a[", "f (", "1 ? 1 : ", "1 ? "})
    {
        std::string text = "FUNCTION F x = ";
        for (int i = 0; i < 100000; ++i)
            text += piece;
        const ParsedScript script = parseScript (text);
        EXPECT_FALSE (script.lists);
        EXPECT_NE (script.messages.find ("nested too deeply"), std::string::npos) << piece;
    }
    for (const std::string piece : {"IF (a) ", "{ ", "DO ", "TRY ", "USING (a () CLEANUP b ()) ", "LIST OF "})
    {
        std::string text = "FUNCTION F ";
        for (int i = 0; i < 100000; ++i)
            text += piece;
        EXPECT_NE (parseScript (text).messages.find ("nested too deeply"), std::string::npos) << piece;
    }
}

TEST (Parser, reportsAsTheCallerWants)
{
    CuMemPool pool;
    std::vector<CwSMsg> messages;
    CuMsgSink::ClearError ();
    const std::string_view text = pool.StrDup ("DIM a AS DATE = 'D: x'\n");
    EXPECT_FALSE (CwSParser (pool, text, {.fileName = "f", .messages = &messages}).ParseFile ());
    ASSERT_EQ (messages.size (), 1u);
    EXPECT_EQ (messages[0].line, 1u);
    EXPECT_EQ (messages[0].code, 14621);
    EXPECT_EQ (messages[0].text, "At \"'D: x'\": Invalid date value.");
    EXPECT_FALSE (CwSParser (pool, text, {.reportErrors = false}).ParseFile ());
    // Neither parse may leave anything in the thread's context: the first put its message into the
    // vector, and the second was told to be silent.
    EXPECT_TRUE (CuThreadContext::Get ().details.IsEmpty ());

    // Texts that are no file: no lines, and text can follow.
    CwSParser call (pool, pool.StrDup ("Main (\"a\") x"));
    const CwSFuncCall* const node = call.ParseFuncCall ();
    ASSERT_TRUE (node);
    EXPECT_EQ (showExpr (node), "Main(\"a\")");
    EXPECT_EQ (node->line, 0u);
    // The "x" stays unread without an error, so a caller that wants nothing behind the call must
    // ask AtEnd.
    EXPECT_FALSE (call.AtEnd ());
}

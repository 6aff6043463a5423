/*
 * Reads small XML texts and compares the resulting tree, or the error number and message, with an
 * expected string. Two helpers flatten a tree and a failure into one string, so a table row can
 * describe either outcome. The remaining tests look up the root and its attributes directly and
 * read a very deep tree. Errors pass through the thread context, which is shared by the reads of a
 * thread.
 */
#include "text/CwXml.h"

#include "base/CuText.h"
#include "base/CuThreadContext.h"

#include <gmock/gmock.h>

using testing::HasSubstr;
using testing::StartsWith;

namespace
{
// Writes text nodes in quotes and closes elements with a nameless tag, so the result shows where
// one text ends and the next node starts. It recurses once per level and suits only shallow trees.
std::string dump (const CwXmlNode& node)
{
    if (node.IsText ())
        return "'" + node.text + "'";
    std::string result = "<" + node.name;
    for (const auto& [name, value] : node.attributes)
        result += " " + name + "=" + value;
    result += ">";
    for (const CwXmlNode* child : node.children)
        result += dump (*child);
    return result + "</>";
}

// Returns the dumped tree on success, an empty string if there is no root, and otherwise the
// message number, a space and the details. The details are cleared first so that text from an
// earlier case cannot mix in.
std::string read (std::string_view text, CwXmlEmptyTexts emptyTexts = CwXmlEmptyTexts::Drop)
{
    CuSetLanguage (CuEnglish);
    CuThreadContext::Get ().details.Clear ();
    CwXmlDoc document;
    if (XmlReadDocument (text, document, emptyTexts))
        return document.CurrentNode () ? dump (*document.CurrentNode ()) : "";
    const std::string messages (CuThreadContext::Get ().details.Peek ());
    return std::to_string (CuThreadContext::Get ().messageId) + " " + messages;
}
}

TEST (Xml, readsTrees)
{
    // Unknown entities such as &z; stay as written, and a carriage return and a line feed each
    // become a space. A code above 65535 becomes a surrogate pair: 128512 - 65536 = 0xF600, which
    // gives D83D and DE00.
    struct
    {
        const char *text, *tree;
    } const cases[] = {
        {"", ""},
        {"<a x='1' y=\"2\"/>", "<a x=1 y=2></>"},
        {"<a>x &amp; y &z; &#65;&#x41;&lt;</a>", "<a>'x & y &z; AA<'</>"},
        {"<a>\n x\r\ny </a>", "<a>'x  y '</>"},
        {"<a>x<!-- -- \n<b> -->y</a>", "<a>'xy'</>"},
        {"<?xml version='1.0' encoding='iso-8859-1'?><a>\xFC</a>", "<a>'ü'</>"},
        {"<?xml version='1.0' encoding='iso-8859-1'?><a><?xml version='1.0'?>\xFC</a>", "<a>'ü'</>"},
        {"<?xml version='1.0' encoding='iso-8859-2'?><a>\xFC\xA3</a>", "<a>'ü\2170141'</>"},
        {"<a>\xC3\xBC</a>", "<a>'ü'</>"},
        {"<a>\xC5\x81&#321;&#128512;</a>", "<a>'\2170141\2170141\217D83D\217DE00'</>"},
        {"<a><b/><c>1</c >2</a> end", "<a><b></><c>'1'</>'2end'</>"},
        {"<a><![CDATA[x &lt;]]>y</a>", "<a>'x <y'</>"},
        {"<a></a>", "<a></>"},
    };
    for (const auto& [text, tree] : cases)
        EXPECT_EQ (read (text), tree) << text;
    // With Keep, an element with an opening and a closing tag gets an empty text node, while the
    // self-closing c still has none.
    EXPECT_EQ (read ("<a><b></b><c/></a>", CwXmlEmptyTexts::Keep), "<a><b>''</><c></></>");
}

TEST (Xml, tellsWhereItsErrorsAre)
{
    // Only the start of each message is compared, so a row may stop after the number. 1114112 is
    // 0x110000, one more than the last Unicode code point.
    struct
    {
        const char *text, *message;
    } const cases[] = {
        {"<a><!-- ", "17001 Line 1: Unexpected end of file found in comment.\nPosition: \"<!-- \""},
        {"<a>\n</A>", "17002 Line 2: Expecting the closing tag for element <a>.\nPosition: \"</A>\""},
        {"<a>&#65</a>", "17008 Line 1: Invalid escape sequence \"&#65\"."},
        {"<a>&#0;</a>", "17008 "}, // would end the text
        {"<a>&#1114112;</a>", "17008 Line 1: Invalid escape sequence \"&#111...\"."},
        {"</a>", "17010 "},
        {"<a>\n<b>", "17011 Line 2: The following 2 elements are not closed until the end of the file: <b>\n<a>\n"
                     "Position: at the file's end"},
        {"text", "17015 Line 1: The text was found outside of any element.\n"},
        {"<a/><b/>", "17031 Line 1: There may be only one element in the root of the XML tree.\nPosition: \"<b/>\""},
        {"<?xml encoding='x'?><a/>", "17032 Line 1: Unbekannte Zeichenkodierung \"x\"."},
        {"<?xml encoding='iso-8859-3'?><a>\xA5</a>", "17035 Line 1: "}, // a code without a letter
        {"<a x>", "17004 "},
        {"<a x=1>", "17005 "},
        {"<a x='1>", "17006 "},
        {"<a ? >", "17007 "},
        {"<1>", "17003 "},
    };
    for (const auto& [text, message] : cases)
        EXPECT_THAT (read (text), StartsWith (message)) << text;
}

TEST (Xml, checksRootAndAttributes)
{
    CuSetLanguage (CuEnglish);
    CwXmlDoc document;
    ASSERT_TRUE (XmlReadDocument ("<Text Width='3'/>", document));
    const CwXmlNode* const root = document.CurrentNode ();
    // The result is the position in the list, counted from zero, and "text" matches "Text" because
    // case is ignored here, unlike in closing tags.
    EXPECT_EQ (CwXmlCheckRoot (root, {"list", "text"}, CwXmlEmptyRoot::Allow), 1);
    EXPECT_FALSE (CwXmlCheckRoot (root, {"text"}));
    EXPECT_FALSE (CwXmlCheckRoot (root, {"list", "table"}));
    EXPECT_THAT (
        CuThreadContext::Get ().details.Peek (),
        StartsWith ("Invalid root element \"Text\"; expecting one of the 2 following elements:\n<list>\n<table>"));
    bool failed = false;
    EXPECT_EQ (*root->GetRequiredAttribute ("width", failed), "3");
    EXPECT_FALSE (failed);
    EXPECT_FALSE (root->GetRequiredAttribute ("height", failed));
    EXPECT_TRUE (failed);
}

// A million levels end without a million nested calls.
TEST (Xml, deepTreesAreNoTrap)
{
    std::string text;
    for (int i = 0; i < 1'000'000; ++i)
        text += "<a>";
    CwXmlDoc document;
    // Reading fails because no element is closed. Whatever the document holds by then must also be
    // released without one call per level, or the stack would overflow.
    EXPECT_FALSE (XmlReadDocument (text, document));
}

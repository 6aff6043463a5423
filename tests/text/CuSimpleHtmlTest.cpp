// The texts of editors and simple HTML, both ways, as formatted text, and what others write.
#include "base/CuText.h"
#include "base/CuThreadContext.h"
#include "report/CuMsgSink.h"
#include "text/CuSimpleHtml2Rtf.h"
#include "text/CuSimpleRtf2Html.h"
#include "text/CwSimpleHtml2FormatText.h"
#include "text/CwXml.h"

#include <gtest/gtest.h>

namespace
{
struct Case
{
    const char *text, *result;
};

template <class Converter>
std::string convert (std::string_view text)
{
    Converter converter;
    converter.Tokenize (text);
    return std::string (converter.Text ());
}

std::string fromRtf (const std::string& content)
{
    return convert<CuSimpleRtf2Html> ("{\\rtf1 " + content + "}");
}
}

TEST (SimpleHtml, becomesRtf)
{
    const Case cases[] = {
        {"<p>Hello <b>World</b></p>", "Hello \\b World\\b0 \\par\n"},
        {"<p>\n<br/></p><P><br></br></p>", "\\par\n\\par\n"},
        {"a<br / >b<BR></br>", "a\\line b\\line "},
        {"<ul>\n<li>a</li>\n</ul>", "\\pard{\\*\\pn\\pnlvlblt\\pnindent0}\\fi-360\\li360 a\\par\n\\pard "},
        {"<blockquote><ol><li>a</li></ol></blockquote>b",
         "\\li360 \\pard{\\*\\pn\\pnlvlbody\\pnindent0\\pnstart1\\pndec}\\fi-360\\li720 a\\par\n\\pard \\pard b"},
        {"<blockquote>a</blockquote>", "\\li360 a"},
        {"{x}\\\tä&auml;&nbsp;", "\\{x\\}\\\\\\tab \\'e4\\'e4&nbsp;"},
        {"&#8364;x&#65&#;&#128512;\2170141", "\\u8364?x&#65&#;\\u55357?\\u56832?\\u321?"},
        {"a < b", "a < b"},
        {"<p>two\r\nwords, \nand more</p>\r\n", "two words, and more\\par\n"},
        {"<b>two</b>\r\nwords", "\\b two\\b0  words"},
        {"a\n\tb\t\nc", "a\\tab b\\tab c"},
        {"two\n<p>words</p>", "two words\\par\n"},
        {"<blockquote>two\n</blockquote>words", "\\li360 two \\pard words"},
        {"<li>Fruit\n<ul><li>Apple", "Fruit \\pard{\\*\\pn\\pnlvlblt\\pnindent0}\\fi-360\\li360 Apple"},
        {"<p>\na\n</p><b>a </b>\nb\n  c\n<i>d</i>&#8364;\ne\n", "a\\par\n\\b a \\b0 b  c \\i d\\i0 \\u8364? e"},
        {"<i class='x'>a</i>&lt;b&gt;", "a\\i0 <b>"},
    };
    for (const auto& [html, rtf] : cases)
        EXPECT_EQ (convert<CuSimpleHtml2Rtf> (html), "{\\rtf1\\ansi\\uc1\\f0 " + std::string (rtf) + "}") << html;
}

TEST (SimpleHtml, comesFromRtf)
{
    const Case cases[] = {
        {"Hello \\b World\\b0\\par", "<p>Hello <b>World</b></p>"},
        {"\\par", "<p><br></p>"},
        {"\\b a\\par b\\b0  c\\par", "<p><b>a</b></p>\n<p><b>b</b> c</p>"},
        {"\\u8364?x\\'e4\\u-10179?\\tab y", "<p>&#8364;x&auml;&#55357;&#9;y</p>"},
        {"\\u-10179?\\u-8704?x\\uc0\\u55357\\u56832 y", "<p>&#128512;x&#128512;y</p>"},
        {"\\ldblquote a\\rdblquote\\'84\\'e1\\ansicpg1250 \\'a3\\~\\-",
         "<p>&#8220;a&#8221;&#8222;&#225;&#321; -</p>"},
        {"\\li720 a\\par b\\par\\pard c", "<blockquote><blockquote><p>a</p></blockquote></blockquote>\n"
                                          "<blockquote><blockquote><p>b</p></blockquote></blockquote>\n<p>c</p>"},
        {"{\\fonttbl{\\f0 Arial;}}a\r", "<p>a&#13;</p>"},
        {"\\pard{\\pntext\\'b7\\tab}{\\*\\pn\\pnlvlblt}\\fi-360\\li720 a\\par"
         "\\pard{\\pntext\\'b7\\tab}{\\*\\pn\\pnlvlblt}\\fi-360\\li720 b\\line "
         "\\pard{\\pntext\\'b7\\tab}{\\*\\pn\\pnlvlblt}c\\par\\pard d",
         "<blockquote><ul>\n<li>a</li>\n<li>b<br>\nc</li>\n</ul></blockquote>\n<p>d</p>"},
    };
    for (const auto& [rtf, html] : cases)
        EXPECT_EQ (fromRtf (rtf), html) << rtf;

    const char* const texts[] = {"<p>a <b>b</b> <i>c</i></p>", "<ol>\n<li>a</li>\n<li><u>b</u></li>\n</ol>",
                                 "<ul>\n<li><br></li>\n</ul>", "<blockquote><p>&Auml;&#8364;</p></blockquote>",
                                 "<blockquote><ul>\n<li>a</li>\n<li>b</li>\n</ul></blockquote>"};
    for (const char* const html : texts)
        EXPECT_EQ (convert<CuSimpleRtf2Html> (convert<CuSimpleHtml2Rtf> (html)), html);
}

TEST (SimpleHtml, tellsWhereRtfIsWrong)
{
    CuSetLanguage (CuEnglish);
    const Case cases[] = {
        {"}", "17901 Error in line 1 column 1 of the RTF text:\nInvalid group end; there is no open group."},
        {"{a\n \\'g1}", "17902 Error in line 2 column 2 of the RTF text:\nExpectin two hexcodes."},
        {"{\\1}", "17903 Error in line 1 column 2 of the RTF text:\nExpecting a commands name."},
        {"{\\li-}", "17904 Error in line 1 column 5 of the RTF text:\nExpectin a numeric parameter."},
        {"{a{b}", "17905 The group in line 1, column 1 is not closed until the end of the RTF text."},
    };
    for (const auto& [rtf, message] : cases)
    {
        CuMsgSink::ClearError ();
        CuSimpleRtf2Html converter;
        EXPECT_FALSE (converter.Tokenize (rtf)) << rtf;
        EXPECT_EQ (converter.Text (), "");
        const CuThreadContext& context = CuThreadContext::Get ();
        EXPECT_EQ (std::to_string (context.messageId) + " " + std::string (context.details.Peek ()), message);
    }
    CuMsgSink::ClearError ();
}

TEST (SimpleHtml, becomesFormattedText)
{
    const Case cases[] = {
        {"<p>Hello <b>World</b></p>", "<p>Hello <style style=\"b\">World</style></p>\n"},
        {"&#128512;&#55357;&#56832;", "<p>&#128512;&#128512;</p>\n"},
        {"<b>a</b> b", "<p><style style=\"b\">a</style>&#32;b</p>\n"},
        {"<b><p>a</p></b>\n<p>b</p>", "<p><style style=\"b\">a</style></p>\n<p>b</p>\n"},
        {"<ul><li>a</li></ul>", "<p indent=\"25\"><bullet font=\"symbol\"indent=\"0\">\267</bullet>a</p>\n"},
        {"<ol><li>a<br>b</li><li><br></li></ol>",
         "<p indent=\"25\"><bullet indent=\"0\">1)</bullet>a</p>\n<p indent=\"25\">b</p>\n"
         "<p indent=\"25\"><bullet indent=\"0\">2)</bullet></p>\n"},
        {"<blockquote><p>a</p><p>b</p></blockquote>", "<p indent=\"25\">a</p>\n<p>b</p>\n"},
        {"<i>a<b>b</b></i><u/>c&#60;&#0;", "<p><style style=\"i\">a</style><style style=\"bi\">b</style>c&lt;</p>\n"},
    };
    for (const auto& [html, markup] : cases)
        EXPECT_EQ (convert<CwSimpleHtml2FormatText> (html), markup) << html;
}

// Whole pages keep what reads as text.
TEST (SimpleHtml, comesFromPages)
{
    const Case cases[] = {
        {"<!DOCTYPE html><html><head><title>T</title><style>p > a {}</style></head>"
         "<body onload=\"a > b\"><!-- <p>no</p> --><script>if (a < b) x ()</script>\n"
         "<h1>News&nbsp;2</h1>\n <p class=x>It&rsquo;s <strong id=y>new</strong> \n and\n\tgood "
         "&hearts; &Omega;&mu;</p></body></html>",
         "News 2|It\222s new and good \21703A9\21703BC"},
        {"<table><tr><th>Name</th><th>Size</th></tr><tr><td><p>a.txt</p></td><td>&nbsp;</td><td><p>12</p></td></tr>"
         "<tr><td></td><td>b</td></tr></table>",
         "Name | Size|a.txt | 12|b"},
        {"<table><tr><td><table><tr><td>a</td><td>b</td></tr><tr><td>c</td></tr></table></td><td>d</td></tr></table>",
         "a | b|c|d"},
        {"<h2>A</h2><ul><li>b<ul><li>c</li></ul></li><li><div>d</div><div>e</div></li></ul><pre>f\n\ng</pre>",
         "A|\267b|\267c|\267d|e|f||g"},
    };
    for (const auto& [html, lines] : cases)
    {
        CwXmlDoc document;
        const std::string markup =
            "<?xml version='1.0' encoding='ISO-8859-1'?><text>" + convert<CwSimpleHtml2FormatText> (html) + "</text>";
        ASSERT_TRUE (XmlReadDocument (markup, document)) << markup;
        std::string text;
        for (const CwXmlNode* const paragraph : document.CurrentNode ()->children)
        {
            text += text.empty () ? "" : "|";
            for (const CwXmlNode* const child : paragraph->children)
                text += child->IsText () ? child->text : child->children[0]->text;
        }
        EXPECT_EQ (text, lines) << markup;
    }
}

// Word processors put every piece of text into a group of its own.
TEST (SimpleHtml, comesFromWordProcessors)
{
    const char* const document =
        "{\\rtf1\\adeflang1025\\ansi\\ansicpg1252\\uc2\\deff0{\\fonttbl{\\f0\\fbidi \\froman\\fcharset0 Arial;}}\r\n"
        "{\\colortbl;\\red0\\green0\\blue0;}{\\stylesheet{\\ql \\snext0 Normal;}{\\*\\cs10 Default;}}\r\n"
        "{\\*\\generator Writer}{\\info{\\author Somebody}}\\paperw11906{\\header \\pard Head\\par}\r\n"
        "\\pard\\plain \\ltrpar\\ql\\li0 {\\rtlch\\fcs1 \\ab\\af0 \\ltrch\\fcs0 \\b\\insrsid1 Gr\\'fc\\'dfe}"
        "{\\rtlch\\fcs1 \\af0 \\ltrch\\fcs0 \\insrsid2  an \\u321\\'83\\'4c\\'f3d\\'9f\r\n\\par "
        "{\\listtext\\pard\\plain "
        "\\'b7\\tab}}"
        "\\pard\\plain \\fi-360\\li720\\ls1 {\\i First}{\r\n\\par {\\listtext\\pard\\plain "
        "\\'b7\\tab}Se\\-cond\r\n\\par }"
        "\\pard\\plain \\trowd\\intbl {A\\cell 1\\cell }\\pard\\intbl {\\row }"
        "\\pard {\\field{\\*\\fldinst HYPERLINK \"x\"}{\\fldrslt {link}}}{\\v hidden}{\\pict\\wmetafile8 0102}\\par "
        "}";
    EXPECT_EQ (convert<CuSimpleRtf2Html> (document),
               "<p><b>Gr&uuml;&szlig;e</b> an &#321;&#243;d&#376;</p>\n"
               "<ul>\n<li><i>First</i></li>\n<li>Second</li>\n</ul>\n<p>A | 1</p>\n<p>link</p>");
}

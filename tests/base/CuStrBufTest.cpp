#include "base/CuStrBuf.h"

#include <gtest/gtest.h>

TEST (StrBuf, startsAfreshOnceItHasBeenRead)
{
    CuStrBuf scratch ("a");
    const char* const text = scratch.CStr ();
    EXPECT_STREQ (text, "a");
    EXPECT_EQ (scratch.Peek (), "a");
    scratch.Append ("b");
    EXPECT_EQ (scratch.Peek (), "b");
    EXPECT_STREQ (scratch.CStr (), "b");
    EXPECT_STREQ (scratch.CStr (), "");

    CuStrVar kept ("a");
    kept.CStr ();
    kept.Append ("b");
    EXPECT_STREQ (kept.CStr (), "ab");
}

TEST (StrBuf, linesStandBelowOrAbove)
{
    CuStrVar lines;
    lines.AddLine ("a");
    lines.AddLine ("[*]", 1);
    EXPECT_EQ (lines.Peek (), "a\n1");
    lines.SetPrependLines (true);
    lines.AddLine ("top");
    lines.AddLine ("");
    EXPECT_EQ (lines.Peek (), "top\na\n1");
}

TEST (StrBuf, literals)
{
    const auto literal = [] (CuStrBuf::Quoting quoting, const char* text)
    { return CuStrBuf (quoting, text).Detach (); };
    EXPECT_EQ (literal (CuStrBuf::Quoting::Script, "a\"\n\tb"),
               "\"a\"\"\" & ccNewLine & \"\" & CnvI2S (9, \"c\") & \"b\"");
    EXPECT_EQ (literal (CuStrBuf::Quoting::Escaped, "\x01"
                                                    "a\\\""),
               "\"\\x01\" \"a\\\\\\\"\"");
    EXPECT_EQ (literal (CuStrBuf::Quoting::Html, "<ü'€>"), "&lt;&#252;&apos;&#8364;&gt;");
    CuStrBuf html;
    html.AppendHtml ("ü'", true);
    html.AppendHtml ("\2170141\217D83D\217DE00\217", true);
    EXPECT_EQ (html.Peek (), "&uuml;'&#321;&#128512;&#143;");
}

TEST (StrBuf, fileNames)
{
    const auto encoded = [] (CuStrBuf::FileNameForm form, const char* text)
    {
        CuStrBuf name (text);
        const bool changed = name.EncodeFileName (form);
        EXPECT_EQ (changed, name.Peek () != text);
        return name.Detach ();
    };
    EXPECT_EQ (encoded (CuStrBuf::FileNameForm::Replaced, "a/b:c?"), "a_b_c_");
    EXPECT_EQ (encoded (CuStrBuf::FileNameForm::Escaped, "a/b_c.x"), "a_7b__c_,x");
    EXPECT_EQ (encoded (CuStrBuf::FileNameForm::Strict, "a-b_c/d"), "a_-b__c_2Fd");
}

TEST (StrBuf, editsInPlace)
{
    for (const auto& [path, cut] : {std::pair {"C:\\", "C:\\"}, {"C:\\dir\\", "C:\\dir"}, {"\\", ""}})
    {
        CuStrBuf text (path);
        text.RemoveTrailingBackslash ();
        EXPECT_EQ (text.Peek (), cut);
    }
    CuStrVar lines ("a\nb\r\n");
    lines.ToCrLf ();
    EXPECT_EQ (lines.Peek (), "a\nb\r\n");
    lines.ToLf ();
    EXPECT_EQ (lines.Peek (), "a\nb\n");
    lines.ToCrLf ();
    EXPECT_EQ (lines.Peek (), "a\r\nb\r\n");
}

TEST (StrBuf, replacesAll)
{
    CuStrVar text ("axbX");
    EXPECT_EQ (text.ReplaceAll ("x", "yy"), 2u);
    EXPECT_EQ (text.Peek (), "ayybyy");
    EXPECT_EQ (text.ReplaceAll ("Y", "z", true), 0u);

    // "x = =1" must not read as a comparison.
    CuStrVar assignment ("x=(*v*)");
    assignment.ReplaceAll ("(*v*)", "=1", false, true);
    EXPECT_EQ (assignment.Peek (), "x= =1");
}

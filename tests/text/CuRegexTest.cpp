#include "messages.h"
#include "platform/text.h"
#include "report/CuMsgSink.h"
#include "text/CuRegexTokenize.h"

#include <gtest/gtest.h>

#include <chrono>

namespace
{
using Groups = std::vector<std::string>;

struct Case
{
    const char *pattern, *text;
    bool matches;
    Groups groups;
};

void check (unsigned flags, std::span<const Case> cases)
{
    for (const Case& c : cases)
    {
        CuRegex regex;
        ASSERT_TRUE (regex.Compile (c.pattern, flags)) << c.pattern << ": " << takeMessages ();
        bool matched = false;
        Groups groups;
        EXPECT_TRUE (regex.Match (c.text, matched, &groups));
        EXPECT_EQ (matched, c.matches) << c.pattern << " on " << c.text;
        EXPECT_EQ (groups, c.groups) << c.pattern << " on " << c.text;
    }
}

std::string failure (const char* pattern, unsigned flags)
{
    CuMsgSink::ClearError ();
    CuRegex regex;
    EXPECT_FALSE (regex.Compile (pattern, flags)) << pattern;
    bool matched = true;
    EXPECT_TRUE (regex.Match ("", matched) && !matched);
    const std::string text = takeMessages ();
    const std::size_t reason = text.find ('\n');
    return reason == std::string::npos ? text : text.substr (reason + 1);
}
}

TEST (CuRegex, olderSyntax)
{
    const Case cases[] = {
        {"ab", "ab", true, {}},
        {"ab", "xaby", false, {}},
        {"^ab$", "AB", true, {}},
        {"^ab", "abc", false, {}},
        {"a|b$", "ab", false, {}},
        {"US\\$", "US$", true, {}},
        {"a$b^c", "a$b^c", true, {}},
        {"{\\a+}=(x|y){.*}", "k1=yz", true, {"k1", "z"}},
        {"<{.*?}>.*?</\\0>", "<b>text</b>", true, {"b"}},
        {"<{.*?}>.*?</\\0>", "<b>text</i>", false, {}},
        {"{\\w} {\\z?}", "abc 12", true, {"abc", "12"}},
        {"\\q\\n\\b\\h", "'it'\r\n\tF", true, {}},
        {"[^,]+", "a\nb", true, {}},
        {"[+\\-]?\\d*([,.]\\d*)?", "-12.5", true, {}},
        {"[\\d\\-x-]+", "1-x", true, {}},
        {"a!b.*", "acb", true, {}},
        {"a!b.*", "abc", false, {}},
        {"größe", "GRÖSSE", false, {}},
        {"[ä-ü]*ß", "ÄÖÜß", true, {}},
        {"*.txt", "*.txt", true, {}},
        {"", "", true, {}},
    };
    check (CuRegex::Atl, cases);

    bool matched = true;
    EXPECT_TRUE (CuRegexMatchText ("größe", "Größe", matched, nullptr, true) && !matched);
    EXPECT_TRUE (CuRegexMatchText ("größe", "GRÖßE", matched) && matched);
}

TEST (CuRegex, olderSyntaxErrors)
{
    constexpr std::pair<const char*, const char*> cases[] = {
        {"{a", "A closing brace was expected."},
        {"(a", "A closing parenthesis was expected."},
        {"[a", "A closing bracket was expected."},
        {"[]", "A range expression was empty."},
        {"{a}\\1", "A back reference was made to a group that did not exist."},
        {"[b-a]", "An invalid range was specified."},
        {"(a*)+", "A repeat operator (* or +) was applied to an expression that could be empty."},
        {"a)", "The input string was invalid."},
        {"a\\", "The input string was invalid."},
    };
    for (const auto& [pattern, text] : cases)
        EXPECT_EQ (failure (pattern, CuRegex::Atl), text) << pattern;
}

TEST (CuRegex, ecmaScript)
{
    const Case cases[] = {
        {"a(b)c", "abc", true, {"b"}},
        {"a(b)c", "xabc", false, {}},
        {"(\\w+)=(\\w+)", "key=value", true, {"key", "value"}},
        {"(\\w+)=(\\w+)", "key=value;", false, {}},
        {"(a)|(b)", "b", true, {"", "b"}},
        {"(?:a|b){2,3}?(c)", "abc", true, {"c"}},
        {"^(.)\\1$", "xx", true, {"x"}},
        {"a(?=b)b(?!c).", "abd", true, {}},
        {".", "\n", false, {}},
        {"[\\s\\S]", "\n", true, {}},
        {"[[:digit:]_]+\\x41\\u20AC", "1_2a€", true, {}},
        {"[^]", "x", true, {}},
        {"[]", "x", false, {}},
        {"\\bä+\\.\\{}", "ÄÄ.{}", false, {}},
        {"[a\\b]+\\t\\/", "a\b\t/", true, {}},
        {"\\cA", "\x01", true, {}},
        {"[A-\\u024F]", "\2170416", false, {}}, // a letter of another alphabet
    };
    check (CuRegex::Ecma, cases);
    check (CuRegex::Ecma | CuRegex::CaseSensitive, std::array {Case {"ABC", "abc", false, {}}});
}

TEST (CuRegex, ecmaScriptErrors)
{
    constexpr std::pair<const char*, const char*> cases[] = {
        {"[a", "The expression contained mismatched [ and ] (error_brack)"},
        {"(a", "The expression contained mismatched ( and ) (error_paren)"},
        {"a)", "The expression contained mismatched ( and ) (error_paren)"},
        {"a{2", "The expression contained mismatched { and } (error_brace)"},
        {"a{2,1}", "The expression contained an invalid range in a { expression } (error_badbrace)"},
        {"a**", "One of \"*?+{\" was not preceded by a valid regular expression (error_badrepeat)"},
        {"[z-a]",
         "The expression contained an invalid character range, such as [b-a] in most encodings (error_range)"},
        {"(a)\\2", "The expression contained an invalid back reference (error_backref)"},
        {"\\Q", "The expression contained an invalid escaped character, or a trailing escape (error_escape)"},
        {"[[:nix:]]", "The expression contained an invalid character class name (error_ctype)"},
        {"(?R)", "Unknown error (error_syntax)"},
    };
    for (const auto& [pattern, text] : cases)
        EXPECT_EQ (failure (pattern, CuRegex::Ecma), text) << pattern;
    EXPECT_EQ (failure ("a", 0), "Missing the id of the required regexp parser.");
    EXPECT_EQ (failure ("a", 3), "Multiple regexp parsers where speficied.");

    const std::string deep (100'000, '(');
    EXPECT_NE (failure (deep.c_str (), CuRegex::Ecma), "");
    EXPECT_NE (failure (deep.c_str (), CuRegex::Atl), "");
}

TEST (CuRegex, explodingPatternsEndWithAnError)
{
    constexpr std::pair<unsigned, const char*> cases[] = {{CuRegex::Ecma, "(a+)+b"}, {CuRegex::Atl, "(a+)+b"}};
    for (const auto& [flags, pattern] : cases)
    {
        CuRegex regex;
        ASSERT_TRUE (regex.Compile (pattern, flags));
        bool matched = true;
        const auto start = std::chrono::steady_clock::now ();
        EXPECT_FALSE (regex.Match (std::string (60, 'a') + "bc", matched));
        EXPECT_LT (std::chrono::steady_clock::now () - start, std::chrono::seconds (20));
        EXPECT_FALSE (matched);
        EXPECT_EQ (takeMessages (),
                   "Could not execute the regular expression \"(a+)+b\":\nThe complexity of an attempted "
                   "match against a regular expression exceeded a pre-set level (error_complexity)");
    }

    // Long texts are no reason to give up.
    bool matched = false;
    EXPECT_TRUE (CuRegexMatchText ("(a|b)*{c}", std::string (500'000, 'a') + "c", matched) && matched);
    EXPECT_TRUE (CuRegexMatchText ("\\w+ \\w+x", std::string (5'000, 'a') + " b", matched) && !matched);
    EXPECT_TRUE (CuRegexMatchText (".*x.*", std::string (12'000'000, 'a'), matched) && !matched);
}

TEST (CuRegex, tokens)
{
    const auto cut = [] (std::string_view text, std::initializer_list<std::string> patterns)
    {
        std::vector<CuRegexRule> rules;
        for (const std::string& pattern : patterns)
            EXPECT_TRUE (rules.emplace_back ().Set (pattern, CuRegex::Ecma, static_cast<int> (rules.size ())));
        const auto tokens = CuRegexTokenize (text, rules);
        std::string result;
        for (const CuRegexToken& token : tokens.value ())
            result += token.text + "/" + std::to_string (token.id) + " ";
        return result;
    };
    EXPECT_EQ (cut ("x12y34", {"[0-9]+", "[a-z]+"}), "x/2 12/1 y/2 34/1 ");
    EXPECT_EQ (cut ("x12y34", {"[0-9]+"}), "x/0 12/1 y/0 34/1 ");
    EXPECT_EQ (cut ("abc", {"a", "abc"}), "a/1 bc/0 ");
    EXPECT_EQ (cut ("ab", {"x*"}), "ab/0 ");
    EXPECT_EQ (cut ("", {"x*"}), "");

    // Nothing begins or ends inside of a letter that has two codes.
    const std::string smile = platform::fromUtf8 ("\xF0\x9F\x98\x80");
    for (const std::string& pattern :
         {std::string ("[\\u0100-\\uFFFF]"), "[\\u2192-" + smile + "]", std::string ("[^a]")})
        EXPECT_EQ (cut ("a" + smile + "a", {pattern}), "a/0 " + smile + "/1 a/0 ") << pattern;
    EXPECT_EQ (cut ("a" + smile + "b", {"[^" + smile + "]", ".{3}"}), "a/1 " + smile + "/0 b/1 ");
    EXPECT_EQ (cut ("a" + smile + "b" + smile, {".{3}"}), "a" + smile + "b/1 " + smile + "/0 ");

    // A search ends where it finds something, not at the end of the text.
    CuRegexRule rule;
    EXPECT_TRUE (rule.Set ("a", CuRegex::Ecma, 1));
    std::string list (40'000'000, ' ');
    for (std::size_t i = 0; i < list.size (); i += 200)
        list[i] = 'a';
    const auto start = std::chrono::steady_clock::now ();
    EXPECT_EQ (CuRegexTokenize (list, {&rule, 1}).value ().size (), 400'000u);
    EXPECT_LT (std::chrono::steady_clock::now () - start, std::chrono::seconds (20));

    EXPECT_FALSE (rule.Set ("a", CuRegex::Atl, 1));
    EXPECT_FALSE (rule.Set ("a", CuRegex::Ecma, 0));
    EXPECT_EQ (takeMessages (),
               "Please specify a positive integer value as id.\nMFC/ATL expressions cannt be used here.");
}

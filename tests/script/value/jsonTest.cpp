// JSON in trees: what the grammar allows is read, the rest is refused where it goes wrong, and nothing is lost on the
// way there and back.
#include "jsonSuite.h"
#include "steps.h"

#include "platform/text.h"
#include "script/value/CwSTree.h"

#include <random>

namespace
{
using Handle = CwSTree::Handle;

// Turns a failed format into the text "failed", so that it shows up as a difference in the
// comparison instead of ending the program.
std::string jsonOf (const CwSTree& tree, unsigned mode = 0)
{
    // Copied into a string of its own at once, since the formatted value is a temporary that ends
    // with this statement.
    std::string text (tree.JsonFormat (mode).value_or (CwSValue::String ("failed")).GetString ());
    if (text.ends_with ('\n'))
        text.pop_back ();
    return text;
}

// The text as it comes back from a tree.
std::string reformatted (std::string_view json, unsigned mode = 0)
{
    CwSTree tree;
    // A refused text yields its messages in place of JSON, so a failing comparison tells why. The
    // same mode serves for reading and writing.
    return tree.JsonParse (json, mode) ? jsonOf (tree, mode) : takeMessages ();
}

TEST (Json, ReadsWhatTheGrammarAllows)
{
    constexpr std::pair<const char*, const char*> cases[] {
        {"[]", "[  ]"},
        {"{}", "{  }"},
        {" [] ", "[  ]"},
        {"[\"\"]", "[ \"\" ]"},
        {"\"\"", "\"\""},
        {"\"asd\"", "\"asd\""},
        {"42", "42"},
        {"-0.1", "-0.1"},
        {"null", "null"},
        {"true", "true"},
        {"false\n", "false"},
        {"[[]   ]", "[\n  [  ]\n]"},
        {"[null, 1, \"1\", {}]", "[\n  null,\n  1,\n  \"1\",\n  {  }\n]"},
        {"[1\n]", "[ 1 ]"},
        {" [1]", "[ 1 ]"},
        {"[1,null,null,null,2]", "[ 1, null, null, null, 2 ]"},
        {"[2] \t\r\n", "[ 2 ]"},
        {"[0e+1,0e1, 0E0]", "[ 0, 0, 0 ]"},
        {"[-0]", "[ 0 ]"},
        {"[-0.0]", "[ 0 ]"},
        {"[1E22]", "[ 1e+22 ]"},
        {"[1E-2,1E+2,1e-2,123e45]", "[ 0.01, 100, 0.01, 1.2299999999999999e+47 ]"},
        {"[1234.5e-1, 0.5, 1.5e3]", "[ 123.45, 0.5, 1500 ]"},
        {"[-123,-1,-0.5]", "[ -123, -1, -0.5 ]"},
        {"[9223372036854775807,-9223372036854775808]", "[ 9223372036854775807, -9223372036854775808 ]"},
        {"{\"asd\":\"sdf\", \"dfg\":\"fgh\"}", "{ \"asd\" : \"sdf\", \"dfg\" : \"fgh\" }"},
        {"{\"a\":\"b\",\"a\":\"c\"}", "{ \"a\" : \"b\", \"a\" : \"c\" }"},
        {"{\"\":0}", "{ \"\" : 0 }"},
        {"{\"a\":[]}", "{\n  \"a\" : [  ]\n}"},
        {"{\n\"a\": \"b\"\n}", "{ \"a\" : \"b\" }"},
        {"[\"a/*b*/c/*d//e\"]", "[ \"a/*b*/c/*d//e\" ]"},
        {R"(["\"\\\/\b\f\n\r\t"])", R"([ "\"\\/\b\u000c\n\r\t" ])"},
        {R"(["\\a", "\\\"", "\\u0041"])", R"([ "\\a", "\\\"", "\\u0041" ])"},
        {R"(["\u0012\u0041\u00e4\u20AC"])", R"([ "\u0012A\u00e4\u20ac" ])"},
        {R"(["a\u0000b"])", R"([ "ab" ])"}, // no text of this program can hold it
        {R"(["\uD834\uDd1e\u2603"])", R"([ "\ud834\udd1e\u2603" ])"},
        {"\"\x7F\"", "\"\x7F\""},
        // Beyond the grammar.
        {"", ""},
        {" \n", "\"\""},
        {"[1,]", "[ 1 ]"},
        {"{\"a\":0,}", "{ \"a\" : 0 }"},
        {"[True, FALSE, Null]", "[ true, false, null ]"},
        {"[012, -01, 1., 2.e3, -.5]", "[ 12, -1, 1, 2000, -0.5 ]"},
        {"[\"a\nb\t\"]", "[ \"a\\nb\\t\" ]"}};
    for (const auto& [json, expected] : cases)
        EXPECT_EQ (reformatted (json), json[0] ? expected : "\"\"") << json;
}

TEST (Json, RefusesTheRestWhereItGoesWrong)
{
    // Reasons shared by the cases below. The three about something not closed point to where it
    // was opened; the others point to the character that doesn't fit.
    constexpr const char *number = "Invalid number.", *token = "Unknown token.", *colon = "Expecting a colon (:).",
                         *string = "Expecting a string (like \"string\").",
                         *array = "Expecting a comma or the ] character.",
                         *object = "Expecting a comma or the } character.",
                         *openArray = "The array starting at this position is not closed until the end of the data.",
                         *openObject =
                             "The object starting at this position is not closed until the end of the data.",
                         *openString =
                             "The string starting at this position is not closed until the end of the data.";
    struct Case
    {
        const char* json;
        const char* place; // "line, column", and the excerpt where there is one
        // With nullptr only the beginning of the message, up to the place, is compared.
        const char* reason;
    };
    // Lines and columns count from 1, and the excerpt starts at the offending character. What is
    // reported depends on how far the reader got: after ["x" it needs a comma or bracket and
    // complains at the end, column 5, while after the comma in ["x", it blames the array opened in
    // column 1. A number ends where it stops making sense: 1e] is read as 1, and the complaint is
    // about the "e" in column 3. A place without a column belongs to data after the end of the
    // JSON value.
    const Case cases[] {{"[1 true]", "1, column 4 at \"true]\"", array},
                        {"[\"\": 1]", "1, column 4 at \": 1]\"", array},
                        {"[\"\"],", "1", nullptr},
                        {"[,1]", "1, column 2 at \",1]\"", token},
                        {"[1,,2]", "1, column 4 at \",2]\"", token},
                        {"[\"x\"]]", "1", nullptr},
                        {"[\"x\"", "1, column 5 at \"\"", array},
                        {"[\"x\",", "1, column 1", openArray},
                        {"[3[4]]", "1, column 3 at \"[4]]\"", array},
                        {"[\n 1,\n 1\n\n", "5, column 1 at \"\"", array},
                        {"[", "1, column 1", openArray},
                        {" \n  {", "2, column 3", openObject},
                        {"[-]", "1, column 2 at \"-]\"", number},
                        {"[-foo]", "1, column 2 at \"-foo]\"", number},
                        {"[- 1]", "1, column 2 at \"- 1]\"", number},
                        {"[-Infinity]", "1, column 2 at \"-Infinity]\"", number},
                        {"[-NaN]", "1, column 2 at \"-NaN]\"", number},
                        {"[1e999]", "1, column 2 at \"1e999]\"", number}, // rather than another number
                        {"[+1]", "1, column 2 at \"+1]\"", token},
                        {"[.5]", "1, column 2 at \".5]\"", token},
                        {"[NaN]", "1, column 2 at \"NaN]\"", nullptr},
                        {"[0x1F]", "1, column 3 at \"x1F]\"", array},
                        {"[1e]", "1, column 3 at \"e]\"", array},
                        {"[1e+]", "1, column 3 at \"e+]\"", array},
                        {"[1.5d3]", "1, column 5 at \"d3]\"", array},
                        {"[1-2]", "1, column 3 at \"-2]\"", array},
                        {"[1.2.3]", "1, column 5 at \".3]\"", array},
                        {"[1 000.0]", "1, column 4 at \"000.0]\"", array},
                        {"[fals]", "1, column 2 at \"fals]\"", token},
                        {"[truee]", "1, column 6 at \"e]\"", array},
                        {"nil", "1, column 1 at \"nil\"", token},
                        {"{\"a\"", "1, column 5 at \"\"", colon},
                        {"{\"a\" b}", "1, column 6 at \"b}\"", colon},
                        {"{\"a\",\"b\"}", "1, column 5 at \",\"b\"}\"", colon},
                        {"{\"a\":", "1, column 6 at \"\"", token},
                        {"{\"a\":\"b\"", "1, column 9 at \"\"", object},
                        {"{\"a\":1 \"b\":2}", "1, column 8 at \"\"b\":2}\"", object},
                        {"{a: \"b\"}", "1, column 2 at \"a: \"b\"}\"", string},
                        {"{'a':0}", "1, column 2 at \"'a':0}\"", string},
                        {"{1:1}", "1, column 2 at \"1:1}\"", string},
                        {"{,}", "1, column 2 at \",}\"", string},
                        {"{\"a\":/*x*/\"b\"}", "1, column 6 at \"/*x*/\"b\"}\"", token},
                        {"{}}", "1", nullptr},
                        {"1 2", "1", nullptr},
                        {"\n\"a", "2, column 1", openString},
                        {"[\"a\\\"]", "1, column 2", openString},
                        {"[\"\\", "1, column 2", openString},
                        {R"(["\x00"])", "1, column 3", "Invalid escape sequence \"\\x\"."},
                        {R"(["ab\v"])", "1, column 5", "Invalid escape sequence \"\\v\"."},
                        {R"(["\u00A"])", "1, column 3", "Invalid unicode character \"\\u00A\"\"."},
                        {R"(["\u+123"])", "1, column 3", "Invalid unicode character \"\\u+123\"."},
                        {"\xEF\xBB\xBF{}", "1, column 1 at \"\xEF\xBB\xBF{}\"", token}};
    CwSTree tree;
    // Gives the tree some content, so that a refused text that clears or half fills it is noticed
    // after the loop.
    ASSERT_TRUE (tree.JsonParse ("[1]", 0));
    for (const Case& each : cases)
    {
        EXPECT_FALSE (tree.JsonParse (each.json, 0)) << each.json;
        // The colon closes the place: a case that names just "1" matches only a message without a
        // column.
        const std::string message = takeMessages (), place = std::string ("Error in line ") + each.place + ':';
        EXPECT_TRUE (each.reason ? message == place + '\n' + each.reason : message.starts_with (place))
            << each.json << '\n'
            << message;
    }
    EXPECT_EQ (jsonOf (tree), "[ 1 ]"); // as before

    // The excerpt of surplus data is cut after 28 characters and marked with dots. The line counts
    // from the start of the whole text, not from the end of the first value.
    EXPECT_FALSE (tree.JsonParse ("{}\n  [1,2,3,4,5,6,7,8,9,10,11,12,13,14,15]", 0));
    EXPECT_EQ (takeMessages (),
               "Error in line 2: Unexpected data after the end of the JSON code ([1,2,3,4,5,6,7,8,9,10,11,12,...)");
    // A thousand levels are allowed; the bracket in column 1001 is one too many. The depth is
    // checked while reading, so this message comes instead of the one about arrays that are not
    // closed.
    EXPECT_FALSE (tree.JsonParse (std::string (100'000, '['), 0));
    EXPECT_EQ (takeMessages (), "Error in line 1, column 1001:\nThe values are nested too deeply.");
    // A depth of 900 stays below the limit and has to work in both directions, since the writer
    // goes through the same levels.
    EXPECT_TRUE (tree.JsonParse (std::string (900, '[') + std::string (900, ']'), 0));
    EXPECT_TRUE (tree.JsonFormat (0));
}

TEST (Json, PassesThePublicSuite)
{
    // What this reader takes beyond the grammar, since people write it.
    constexpr std::string_view accepted[] {
        // a comma before the closing bracket
        "array_extra_comma", "array_number_and_comma", "object_trailing_comma",
        "object_lone_continuation_byte_in_key_and_trailing_comma",
        // leading zeros, and points without digits on both sides
        "number_-01", "number_-2.", "number_0.e1", "number_2.e+3", "number_2.e-3", "number_2.e3",
        "number_neg_int_starting_with_zero", "number_neg_real_without_int_part",
        "number_real_without_fractional_part", "number_with_leading_zero",
        // control characters in texts
        "string_unescaped_ctrl_char", "string_unescaped_newline", "string_unescaped_tab",
        // words in any case, and no value at all
        "structure_capitalized_True", "single_space", "structure_no_data"};
    // Reads in the UTF-8 mode. The messages are fetched only if the check fails, to explain the
    // refusal.
    for (const JsonSuiteCase& each : jsonSuite::valid)
        EXPECT_TRUE (CwSTree ().JsonParse (each.json, CwSTree::JsonUtf8)) << each.name << '\n' << takeMessages ();
    for (const JsonSuiteCase& each : jsonSuite::invalid)
    {
        // Works both ways: a text of the list that is refused fails, and so does one that is
        // accepted without being listed. A name must stand in the list just once, because the
        // count is compared with 1.
        EXPECT_EQ (CwSTree ().JsonParse (each.json, CwSTree::JsonUtf8), std::ranges::count (accepted, each.name) == 1)
            << each.name;
        // Taken in each round, so that the message of one text is not blamed on the next. It is
        // empty for the accepted ones.
        const std::string message = takeMessages ();
        EXPECT_TRUE (message.empty () || message.starts_with ("Error in line ")) << each.name << '\n' << message;
    }
}

TEST (Json, KeepsEveryCharacter)
{
    std::string all;
    // Starts at 1, because a zero character cannot be held in a text and is dropped on reading.
    for (int code = 1; code < 256; ++code)
        all += static_cast<char> (code);
    CwSTree tree;
    // The node is created under a name of all 255 characters and gets the same text as its value,
    // so names and values are both checked for escaping.
    const Handle node = *tree.JsonFindNode (CwSValue::String (all), CwSTree::JsonCreateMissing, 0, 0);
    ASSERT_TRUE (tree.JsonSetValue (node, CwSValue::String (all)));
    for (const unsigned mode : {0u, unsigned (CwSTree::JsonPlainText), unsigned (CwSTree::JsonUtf8)})
    {
        const std::string json (tree.JsonFormat (mode)->GetString ());
        // Control characters must be escaped in each mode. The newline is not looked for, since
        // the writer uses it for its layout.
        EXPECT_EQ (json.find_first_of ("\x01\t\x1F"), std::string::npos);
        // Plain text mode may write bytes that are not UTF-8; the other two modes may not.
        EXPECT_TRUE (mode == CwSTree::JsonPlainText || platform::isUtf8 (json));
        CwSTree back;
        ASSERT_TRUE (back.JsonParse (json, mode)) << takeMessages ();
        // Three views of the same promise: the trees are equal, the name is intact to the last
        // character, and writing again gives the same JSON.
        EXPECT_EQ (back.CompareTo (tree), 0);
        EXPECT_EQ (back.GetNodeName (*back.GetFirstChild (back.GetRoot ())), all);
        EXPECT_EQ (back.JsonFormat (mode)->GetString (), json);
    }
}

TEST (Json, KeepsEveryNumber)
{
    // Larger than the largest 64-bit integer, 9223372036854775807, yet no digit may be lost or
    // rounded.
    EXPECT_EQ (reformatted ("12345678901234567890"), "12345678901234567890");
    // A fixed seed gives the same numbers in each run, so a failure can be repeated.
    std::mt19937_64 random (3);
    for (int i = 0; i < 100'000; ++i)
    {
        const std::uint64_t bits = random ();
        const double number = std::bit_cast<double> (bits);
        CwSTree tree, back;
        CwSValue value;
        // The tree starts out empty; it needs a root node before a value can be set there.
        ASSERT_TRUE (tree.InsertNode ("root", std::nullopt));
        // Odd rounds take the random bits as an integer, even ones as a float. Bits that stand for
        // infinity or no number at all become integers too, as JSON has no way to write them.
        ASSERT_TRUE (tree.JsonSetValue (tree.GetRoot (), i % 2 || !std::isfinite (number)
                                                             ? CwSValue::Integer (static_cast<std::int64_t> (bits))
                                                             : CwSValue::Float (number)));
        const std::string json (tree.JsonFormat (0)->GetString ());
        // The text must survive reading and writing unchanged, and a value that comes back as a
        // float must be exactly the same number, not just a close one. Values that come back as
        // another type rest on the comparison of the texts. FAIL leaves at the first bad number
        // rather than reporting thousands.
        if (!back.JsonParse (json, 0) || back.JsonFormat (0)->GetString () != json ||
            !back.JsonNodeToValue (back.GetRoot (), value, false) ||
            (value.Is (CwSType::Float) && value.GetFloat () != number))
            FAIL () << json << takeMessages ();
    }
}

// Nodes share what says their type: a spelling of one's own stays with its node, and all outlive the texts around them.
TEST (Json, KeepsTypesApart)
{
    CwSTree tree;
    ASSERT_TRUE (tree.JsonParse (R"({"own":"7","a":1,"b":2.5,"c":true,"text":""})", 0));
    const auto node = [&] (const char* name) { return *tree.JsonFindNode (CwSValue::String (name), 0, 0, 0); };
    // The attribute is set as "datatype" and read as "DataType", so names ignore case, while the
    // value keeps its own spelling "INTEGER". It also takes effect: the text "7" is written as the
    // number 7 below.
    ASSERT_TRUE (tree.SetAttr (node ("own"), "datatype", "INTEGER"));
    // Replaces the text 2000 times by a longer one, from 1000 to 2999 characters, so that storage
    // is given up and taken again while the other nodes keep their types.
    for (int i = 0; i < 2000; ++i)
        ASSERT_TRUE (tree.JsonSetValue (node ("text"), CwSValue::String (std::string (1000 + i, 'x'))));
    ASSERT_TRUE (tree.JsonSetValue (node ("text"), CwSValue::Integer (8)));
    // The node set through a value has the spelling "Integer" and the other one still has
    // "INTEGER": neither change reached the other node.
    EXPECT_EQ (tree.GetAttr (node ("text"), "DataType"), "Integer");
    EXPECT_EQ (tree.GetAttr (node ("own"), "DataType"), "INTEGER");
    // A new value may change the type of a node, here from integer to text, but must leave its
    // other attributes alone.
    ASSERT_TRUE (tree.SetAttr (node ("a"), "note", "x"));
    ASSERT_TRUE (tree.JsonSetValue (node ("a"), CwSValue::String ("now a text")));
    EXPECT_EQ (tree.GetAttr (node ("a"), "note"), "x");
    EXPECT_EQ (jsonOf (tree), "{\n  \"own\" : 7,\n  \"a\" : \"now a text\",\n  \"b\" : 2.5,\n  \"c\" : true,\n"
                              "  \"text\" : 8\n}");
}

// Steps and values as texts: "b|2|c", with numbers as positions.
CwSValue pathOf (std::string_view text)
{
    CwSValue path = valueOf ("LiA", text);
    // A numeric text is replaced in place by an integer, since the type of a step decides what it
    // means: a text is a name, an integer a position. A member whose name is a number therefore
    // can't be reached through this helper.
    for (CwSValue& step : path.Get<CwSList> ().Values ())
        if (CuIsInteger (step.GetString ()))
            step.SetAny (CwSValue::Integer (std::stoll (std::string (step.GetString ()))));
    return path;
}

TEST (Json, FindsNodesByPaths)
{
    struct Case
    {
        const char* path;
        unsigned flags;
        // Void requires no particular type.
        CwSType required;
        const char* result; // the value's text, or the message
    };
    const char* const missing = "Could not access the JSON node \"b.[3]\":\nThe required node does not exist.";
    // Positions count from 1, so b|2 is the object in second place; 0 gives the first element too.
    // With JsonOptional a missing node yields an empty result instead of a message, and so does a
    // null where an integer is required. A dot inside a step does not split it: "a.b" is looked up
    // as one name, and the message hints at the list form. A list can be fetched if it holds plain
    // values only, with null as an empty element; the object in "b" prevents it.
    const Case cases[] {
        {"a", 0, CwSType::Void, "1"},
        {"A", CwSTree::JsonCaseInsensitive, CwSType::Integer, "1"},
        {"b|2|c", 0, CwSType::Void, "x"},
        {"b|0", 0, CwSType::Void, "2.5"},
        {"b|3", 0, CwSType::Void, missing},
        {"b|3", CwSTree::JsonOptional, CwSType::Void, ""},
        {"A", 0, CwSType::Void, "Could not access the JSON node \"A\":\nThe required node does not exist."},
        {"a.b", 0, CwSType::Void,
         "Could not access the JSON node \"a.b\":\n"
         "Several names are given as a list: { \"a\", \"b\" } instead of \"a.b\".\nThe required node does not "
         "exist."},
        {"a", 0, CwSType::String,
         "Could not access the JSON node \"a\":\n"
         "Expecting a node of type \"String\", but found the type \"Integer\"."},
        {"n", CwSTree::JsonOptional, CwSType::Integer, ""},
        {"a", 0, CwSType::Date, "The data type \"DATE\" cannot be required as type for JSON nodes."},
        {"b", 0, CwSType::List,
         "Could not access the JSON node \"b.[2]\":\n"
         "The JSON data type \"Object\" cannot be processed with this function."},
        {"l", 0, CwSType::List, "1|True||y"}};
    CwSValue receiver = valueOf ("Tr", "");
    ASSERT_TRUE (receiver.Get<CwSTree> ().JsonParse (
        R"({"a":1, "b":[2.5, {"c":"x"}], "n":null, "l":[1, true, null, "y"]})", 0));
    // The 0 between path and flags is the node argument; these paths start at the root of the
    // tree.
    for (const Case& each : cases)
        EXPECT_EQ (
            callMethod (Func_Tree_JsonGetAttr, receiver,
                        {pathOf (each.path), 0, static_cast<int> (each.flags), static_cast<int> (each.required)}),
            each.result)
            << each.path;
    // Handle 5 is not usable here, which must give a message and not an access to some other node.
    // Without arguments the call asks for a path or a node.
    EXPECT_EQ (callMethod (Func_Tree_JsonFindNode, receiver, {CwSValue (), 5}),
               "Could not access the JSON node \"\":\n5 is not a valid handle for this tree, or at this position.");
    EXPECT_EQ (callMethod (Func_Tree_JsonGetAttr, receiver, {}),
               "Please specify a value for one of the parameters \"aPath\" and \"iNode\".");
}

TEST (Json, IsBuiltByPaths)
{
    CwSValue receiver = valueOf ("Tr", "");
    // Returns an empty text on success and the message otherwise. The node argument is left empty,
    // so paths start at the root.
    const auto set = [&] (const char* path, const Argument& value) {
        return callMethod (Func_Tree_JsonSetAttr, receiver, {pathOf (path), CwSValue (), value});
    };
    // The first call makes the root an object, because its step is a name. The second replaces the
    // integer by a text.
    EXPECT_EQ (set ("a", 5), "");
    EXPECT_EQ (set ("a", "ä"), "");
    // Creates the whole path: "b" becomes an array because a position follows, its missing first
    // element is filled with null, and the second becomes an object that holds "c".
    EXPECT_EQ (set ("b|2|c", true), "");
    EXPECT_EQ (set ("d", valueOf ("LiI", "1|2")), "");
    // A list replaces an older list completely, so 3 is left and not 1, 2, 3.
    EXPECT_EQ (set ("d", valueOf ("LiI", "3")), "");
    // Lists replace lists, but neither an object nor a text. Both refusals must leave the tree as
    // it was, which the comparison below shows.
    EXPECT_EQ (set ("b|2", valueOf ("LiI", "3")), "The node \"c\" cannot be overwritten with a list value.");
    EXPECT_EQ (set ("a", valueOf ("LiI", "3")), "The text node \"ä\" cannot be overwritten with a list value.");
    const char* const json = "{\n"
                             "  \"a\" : \"\\u00e4\",\n"
                             "  \"b\" :\n"
                             "  [\n"
                             "    null,\n"
                             "    { \"c\" : true }\n"
                             "  ],\n"
                             "  \"d\" : [ 3 ]\n"
                             "}";
    EXPECT_EQ (jsonOf (receiver.Get<CwSTree> ()), json);
    // The layout is stable: reading the written text and writing it again changes nothing.
    EXPECT_EQ (reformatted (json), json);

    CwSValue endless = CwSValue::Default (typeOf ("LiA"));
    // The copy refers to the same list, so adding it makes the list an element of itself.
    // Following that circle would never end; the depth limit stops it with a message.
    CwSValue inside = endless;
    inside.Wrap ();
    endless.Get<CwSList> ().Add (inside);
    EXPECT_EQ (set ("e", endless), "The values are nested too deeply.");
    // Breaks the circle by hand, as the list would otherwise go on holding itself.
    endless.Get<CwSList> ().Clear ();
}

// A tree that no parser made: what does not fit its type is written as what it is.
TEST (Json, WritesWhatNodesHold)
{
    // A node is written as its kind and name, then its attributes, then its children in braces.
    // The content decides where it contradicts the type: "x" under Integer is quoted, " 007"
    // becomes 7, and 21 digits are kept although no 64-bit integer holds them. An infinite float
    // is quoted because JSON has no number for it. A text below a Null node is kept as a member
    // without a name instead of being dropped, and nodes without a type are written as an object
    // or a text, depending on their children.
    constexpr std::pair<const char*, const char*> cases[] {
        {R"({N"r"{"DataType""Integer"}{T"x"{}{}}})", "\"x\""},
        {R"({N"r"{"DataType""Integer"}{T" 007"{}{}}})", "7"},
        {R"({N"r"{"DataType""Integer"}{T"123456789012345678901"{}{}}})", "123456789012345678901"},
        {R"({N"r"{"DataType""Integer"}{}})", "{  }"},
        {R"({N"r"{"DataType""Float"}{T"inf"{}{}}})", "\"inf\""},
        {R"({N"r"{"DataType""Bool"}{T"TRUE"{}{}}})", "true"},
        {R"({N"r"{"DataType""Null"}{T"x"{}{}}})", "{ \"\" : \"x\" }"},
        {R"({N"r"{}{}})", "\"\""},
        {R"({N"r"{}{N"a"{}{}N"b"{}{T"t"{}{}}}})", "{ \"a\" : \"\", \"b\" : \"t\" }"}};
    for (const auto& [tree, json] : cases)
        EXPECT_EQ (jsonOf (valueOf ("Tr", tree).Get<CwSTree> ()), json) << tree;
}
}

// The methods as a script calls them: what they give, and what becomes of the value.
#include "script/value/values.h"

#include "script/catalogue/CwSBuiltins.h"
#include "script/value/CwSMap.h"

#include <initializer_list>
#include <vector>

namespace
{
CwSValue any (CwSValue value)
{
    value.Wrap ();
    return value;
}

CwSValue text (std::string_view characters)
{
    return CwSValue::String (characters);
}

CwSValue number (std::int64_t value)
{
    return CwSValue::Integer (value);
}

struct Case
{
    CwSFunction* method;
    const char* code;
    const char* receiver;
    std::vector<CwSValue> arguments;
    const char* result; // its text, or the message; null for none
    const char* after;  // what the receiver is then
};

TEST (Method, SetsTheProgramsConstantsLongestFirst)
{
    CwSValue receiver = valueOf ("MaSS", "Own|x"), result;
    const CwSValue flags = CwSValue::NotGiven ();
    CwSCall call {nullptr, &receiver, &flags, 1, false, result};
    ASSERT_TRUE (Func_StringMap_SetConst (call));
    const CwSMap& map = receiver.Get<CwSMap> ();
    ASSERT_NE (receiver.Get<CwSMap> ().GetString ("TypeString"), nullptr);
    EXPECT_EQ (receiver.Get<CwSMap> ().GetString ("TypeString")->GetString (), "1");
    EXPECT_EQ (receiver.Get<CwSMap> ().GetString ("Own")->GetString (), "x");
    std::size_t length = map.begin ()->value.GetString ().size ();
    for (const CwSMap::Entry& entry : map)
    {
        EXPECT_LE (entry.value.GetString ().size (), length);
        length = entry.value.GetString ().size ();
    }
}

TEST (Method, WorksAsScriptsExpect)
{
    const CwSValue none = CwSValue::NotGiven ();
    const std::vector<Case> cases {
        {Func_List_Add, "LiS", "a", {any (valueOf ("LiS", "b|c"))}, "2", "a|b|c"},
        {Func_List_Remove, "LiS", "a", {number (0)}, "List index 0 is out of bounds.", "a"},
        {Func_List_Remove, "LiS", "a", {number (-1)}, "Value of \"-1\" exceeds the valid range.", "a"},
        {Func_List_InsertBefore, "LiS", "a", {number (0), any (text ("x"))}, "List index 0 is out of bounds.", "a"},
        {Func_List_InsertBefore, "LiS", "a", {number (2), any (text ("x"))}, "2", "a|x"},
        {Func_List_InsertAfter, "LiS", "a", {number (0), any (text ("x"))}, "1", "x|a"},
        {Func_List_Find, "LiS", "a|b|a", {any (text ("A")), none}, "1", "a|b|a"},
        {Func_List_Find, "LiS", "a|b|a", {any (text ("a")), number (2)}, "3", "a|b|a"},
        {Func_List_Find, "LiS", "a", {any (text ("b")), none}, "0", "a"},
        {Func_List_Find,
         "LiI",
         "1",
         {any (text ("1")), none},
         "This value of type STRING cannot be converted into a value of type INTEGER.",
         "1"},
        {Func_List_QuotedString, "LiS", "a|b c|d\"e", {text (","), none, none}, "a,b c,\"d\"\"e\"", "a|b c|d\"e"},
        {Func_List_PlainString, "LiI", "1|2", {text (", ")}, "1, 2", "1|2"},
        {Func_List_Sort, "LiS", "b|A", {none, text ("Order")}, "Undefined function \"Order\"", "b|A"},
        {Func_StringList_Replace, "LiS", "Aa|b", {text ("a"), text ("x"), number (1)}, nullptr, "Ax|b"},
        {Func_StringList_CnvString, "LiS", "a b", {number (7)}, nullptr, "a%20b"},
        {Func_StringList_InsertVar,
         "LiS",
         "C:\\\\Data\\\\x|C:\\\\Database",
         {valueOf ("MaSS", "D|C:\\\\Data"), none, none},
         nullptr,
         "%D%\\\\x|C:\\\\Database"},
        {Func_StringList_ReplaceVar,
         "LiS",
         "%D%x|%E%",
         {number (0), valueOf ("MaSS", "D|C:"), none},
         nullptr,
         "C:x|%E%"},
        {Func_Map_Get, "MaSI", "a|1", {any (text ("A")), none}, "1", "a|1"},
        {Func_Map_Get, "MaSI", "a|1", {any (text ("b")), any (number (0))}, "0", "a|1"},
        {Func_Map_Get, "MaSI", "a|1", {any (text ("b")), none}, "Invalid Map index \"b\".", "a|1"},
        {Func_Map_HasKey, "MaSI", "a|1", {any (text ("b"))}, "False", "a|1"},
        {Func_Map_GetKeys, "MaIS", "5|a|6|b", {}, "5|6", "5|a|6|b"},
        {Func_Map_Remove, "MaSI", "a|1", {any (text ("b"))}, nullptr, "a|1"},
        {Func_StringMap_CnvString, "MaSS", "a b|a b", {number (7)}, nullptr, "a b|a%20b"},
        {Func_Table_Add, "Ta2S", "2||||", {}, "1", "2||||||"},
        {Func_Table_Add, "Ta2I", "2||||", {number (1), number (2)}, "1", "2|||||1|2"},
        {Func_Table_InsertBefore, "Ta1S", "1|||a", {number (1), text ("b")}, "1", "1|||b|a"},
        {Func_Table_Sort, "Ta1S", "1||2|10||x|9", {number (1), none}, nullptr, "1||2|9|10||x"}, // numbers, then texts
        {Func_Table_GetColumnType, "Ta1I", "1|||5", {number (1)}, "2", "1|||5"},
        {Func_Table_AdjustColumnCount, "Ta1S", "1|||a", {number (2)}, "2|||||a|", "1|||a"},
        {Func_Table_AdjustColumnCount,
         "Ta1S",
         "1|||a",
         {number (4000000000)},
         "Invalid value for parameter \"iCol\": 4000000000",
         "1|||a"},
        {Func_DynStruct_Init,
         "Ds",
         "|I|a|1",
         {text ("sName"), number (1), text ("iSize"), number (2)},
         nullptr,
         "|S|sName||I|iSize|0"},
        {Func_DynStruct_Init,
         "Ds",
         "|I|a|1",
         {text ("lsX"), number (13)},
         "A DynStruct cannot contain container data types.",
         "|I|a|1"},
        {Func_Struct_PlainString, "UA.2.x.I.y.S", "A|I|x|1|S|y|b", {none, text (";")}, "x=1;y=b", "A|I|x|1|S|y|b"},
        {Func_Array_Clone, "Ar3I", "1|2|3", {valueOf ("Ar1I", "9")}, nullptr, "9|0|0"},
    };
    for (const Case& each : cases)
    {
        SCOPED_TRACE (&each - cases.data ());
        CwSValue receiver = valueOf (each.code, each.receiver), result;
        CwSCall call {nullptr, &receiver, each.arguments.data (), each.arguments.size (), false, result};
        if (!each.method (call))
            EXPECT_EQ (takeMessages (), each.result);
        else if (each.result)
            EXPECT_EQ (textOf (result), each.result);
        else
            EXPECT_EQ (result.GetType (), CwSType::Void);
        EXPECT_EQ (textOf (receiver), each.after);
    }
}
}

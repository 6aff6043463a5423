// What holds for values of every kind.
#include "values.h"

#include "script/value/CwSList.h"

namespace
{
// One row drives one run of the big test: typeOf turns code into a type, valueOf reads text as a
// value of it, and the test shares, copies, wraps and converts that value, with the type's default
// as counterpart. The other tests do not use these rows; they feed conversions from tables of
// their own, or build values by hand to try sharing, nesting and cycles. Failed calls leave
// messages behind that takeMessages collects, so a test fetches them before it expects others.
struct Kind
{
    const char* code;
    const char* text; // of a value that is not the default
};

// GoogleTest uses this operator when it prints a parameter; without it a report would show the
// bytes of two pointers. Rows with the same code, such as the two for "F", print alike.
std::ostream& operator<< (std::ostream& out, const Kind& kind)
{
    return out << kind.code;
}

class EveryKind : public testing::TestWithParam<Kind>
{
};

TEST_P (EveryKind, IsMadeSharedCopiedComparedWrittenAndReadBack)
{
    const auto [code, text] = GetParam ();
    const CwSTypeDesc type = typeOf (code);
    EXPECT_EQ (type.GetCode (), code);

    const CwSValue blank = CwSValue::Default (type), value = valueOf (code, text);
    EXPECT_TRUE (blank.HasType (type));
    EXPECT_TRUE (value.HasType (type));
    EXPECT_TRUE (CwSTypeDesc::InitFromValue (value).IsIdentical (type));
    EXPECT_EQ (textOf (value), text);
    // A row whose text meant the default would prove little: the comparisons below could not tell
    // a kept value from one that fell back to blank.
    EXPECT_NE (value.Compare (blank), 0);

    // Assignment shares objects, a copy never does.
    const CwSValue assigned = value;
    CwSValue copy;
    ASSERT_TRUE (copy.CopyFrom (value));
    EXPECT_EQ (assigned.Compare (value), 0);
    EXPECT_EQ (copy.Compare (value), 0);
    EXPECT_EQ (textOf (copy), text);
    if (IsRefTypeCode (type.Type ()))
    {
        EXPECT_TRUE (assigned.SharesWith (value));
        EXPECT_FALSE (copy.SharesWith (value));
    }
    if (type.Type () == CwSType::List)
    {
        // Nor the texts in it: another thread may get the copy.
        EXPECT_FALSE (copy.Get<CwSList> ().Values ()[0].SharesWith (value.Get<CwSList> ().Values ()[0]));
    }

    // An ANY takes every value and gives it back; an empty one gives the default.
    CwSValue any = value, empty;
    // Conversion to ANY needs no flag. GetType then says ANY, while GetEffectiveType and Compare
    // look through to the value inside.
    EXPECT_TRUE (CwSValue::ConvertToType (0, any, CwSType::Any));
    EXPECT_EQ (any.GetType (), CwSType::Any);
    EXPECT_EQ (any.GetEffectiveType (), type.Type ());
    EXPECT_EQ (any.Compare (value), 0);
    EXPECT_TRUE (CwSValue::ConvertToType (0, any, type));
    EXPECT_EQ (any.Compare (value), 0);
    empty.Wrap ();
    EXPECT_TRUE (CwSValue::ConvertToType (0, empty, type));
    EXPECT_EQ (empty.Compare (blank), 0);

    // A check only looks whether the text may be read, and gives the default.
    CwSValue checked = CwSValue::String ("not read");
    // The text is neither a number nor a date, so success shows that it was not parsed:
    // ConvParseText allows a string as source, ConvCheckOnly ends the work before the reading.
    EXPECT_TRUE (CwSValue::ConvertToType (ConvParseText | ConvCheckOnly, checked, type));
    EXPECT_TRUE (checked.HasType (type));
    EXPECT_EQ (takeMessages (), "");
}

// The texts have to be in the form that textOf writes, because they are compared literally; hence
// the 17 digits of 0.1. A bar separates elements and a backslash keeps one inside an element: the
// list row starts with a, b|c and d\e. Struct texts give the name, then type, name and value of
// each member. Table texts give the number of columns, four more fields and the cells row by row,
// here 1 and 2, then 3 and an empty one.
INSTANTIATE_TEST_SUITE_P (
    Values, EveryKind,
    testing::Values (Kind {"I", "-12"}, Kind {"F", "0.10000000000000001"}, Kind {"F", "-2.5"}, Kind {"D", "5.3.2024"},
                     Kind {"T", "08:05:09"}, Kind {"Dt", "5.3.2024, 00:00:00"}, Kind {"B", "True"},
                     Kind {"V", "1.10.0.0"}, Kind {"Ip", "10.0.0.1"}, Kind {"Ip6", "fe80::1"}, Kind {"X", "0a,ff"},
                     Kind {"Tim", "MonthlyDyn/3 Last Fri "}, Kind {"Ds", "|S|sName|a|I|iSize|3"},
                     Kind {"Ar2,2I", "1|2|3|4"}, Kind {"Ar2Ds", "|\\|I\\|iSize\\|3"},
                     Kind {"LiS", "a|b\\|c|d\\\\e|\\0a"}, Kind {"VlS", "a|b"}, Kind {"MaSI", "one|1|two|2"},
                     Kind {"Ta2S", "2|A||||1|2|3|"}, Kind {"UPoint.2.iX.I.iY.I", "Point|I|iX|3|I|iY|4"},
                     Kind {"LiUPoint.2.iX.I.iY.I", "Point\\|I\\|iX\\|3\\|I\\|iY\\|4"}));

struct Conversion
{
    const char* code;
    const char* text;
    const char* target;
    unsigned flags;
    const char* result; // the text, or the message
};

TEST (Conversion, FollowsTheRules)
{
    // 258 is 0x0102, written as eight bytes with the lowest first: 02,01 and six zeros. A string
    // becomes binary without a flag, but an integer only with ConvParseText, so "12" is refused
    // where "0x10" gives 16. A list of INTEGER does not become a list of FLOAT, though a single
    // INTEGER does become a FLOAT.
    constexpr Conversion cases[] {
        {"I", "5", "F", 0, "5"},
        {"I", "258", "X", 0, "02,01,00,00,00,00,00,00"},
        {"Dt", "5.3.2024, 08:05:09", "D", 0, "5.3.2024"},
        {"Dt", "5.3.2024, 08:05:09", "T", 0, "08:05:09"},
        {"D", "5.3.2024", "Dt", 0, "5.3.2024, 00:00:00"},
        {"S", "0a ff", "X", 0, "0a,ff"},
        {"S", "0x10", "I", ConvParseText, "16"},
        {"I", "5", "Li0", 0, "This value of type INTEGER cannot be converted into a value of type LIST."},
        {"S", "12", "I", 0, "This value of type STRING cannot be converted into a value of type INTEGER."},
        {"F", "1.5", "I", 0, "This value of type FLOAT cannot be converted into a value of type INTEGER."},
        {"LiI", "1", "LiF", 0,
         "This value of type LIST OF INTEGER cannot be converted into a value of type LIST OF FLOAT."},
        {"S", "Other|I|iX|1", "UPoint.1.iX.I", ConvParseText,
         "This value of type STRUCT Other cannot be converted into a value of type STRUCT Point."},
        {"S", "1|x", "LiI", ConvParseText,
         "Container element #2 cannot be converted into a value of type LIST OF INTEGER."},
        {"S", "a|b|c", "Ar2S", ConvParseText, "Invalid array value \"a|b|c\""},
        {"S", "a", "MaSI", ConvParseText,
         "The string \"a\" cannot be converted into a MAP STRING TO INTEGER due to the invalid format."},
        {"S", "a|b", "MaSI", ConvParseText, "Container element #1 cannot be converted into a value of type INTEGER."},
        {"S", "0|a", "Ta0", ConvParseText,
         "The string \"0|a\" cannot be converted into a table due to the invalid format."},
        {"S", "Point", "U0", ConvParseText, "Invalid struct value \"Point\""},
    };
    for (const auto& [code, text, target, flags, result] : cases)
    {
        SCOPED_TRACE (std::string (code) + ' ' + text + " to " + target);
        CwSValue value = code == std::string_view ("S") ? CwSValue::String (text) : valueOf (code, text);
        // The outcome picks what is compared with result, so a row that expects a message fails as
        // well when the conversion succeeds.
        if (CwSValue::ConvertToType (flags, value, typeOf (target)))
            EXPECT_EQ (textOf (value), result);
        else
            EXPECT_EQ (takeMessages (), result);
    }
}

TEST (Conversion, OfAnAnyNamesWhatItHolds)
{
    CwSValue value = CwSValue::String ("abc");
    value.Wrap ();
    EXPECT_FALSE (CwSValue::ConvertToType (ConvParseText, value, CwSType::Integer));
    EXPECT_EQ (takeMessages (), "This value of type ANY cannot be converted into a value of type INTEGER.\n"
                                "The ANY variable contains a value of type STRING.");
}

TEST (Conversion, CarriesTheTypeOfAnAnyWhenAsked)
{
    CwSValue value = CwSValue::Integer (5);
    value.Wrap ();
    // ConvTypedAny puts the type code in front of the value, and the way back reads that code.
    // Hence the effective type is INTEGER again and not STRING, although a string was converted.
    ASSERT_TRUE (CwSValue::ConvertToType (ConvTypedAny, value, CwSType::String));
    EXPECT_EQ (value.GetString (), "I|5");
    ASSERT_TRUE (CwSValue::ConvertToType (ConvTypedAny, value, CwSType::Any));
    EXPECT_EQ (value.GetEffectiveType (), CwSType::Integer);

    // Members of structures always carry it, so that they come back as they were.
    const CwSValue structure = valueOf ("UBox.1.aValue.A", "Box|A|aValue|I\\|5");
    EXPECT_EQ (textOf (structure), "Box|A|aValue|I\\|5");
}

struct Initializer
{
    const char* target;
    std::vector<const char*> items;
    const char* result;
};

TEST (Conversion, OfAValueListFillsContainers)
{
    // Missing values are filled with the default, as the 0 in the array of three and in the second
    // table row; surplus ones are an error. Without a size, as in "Ar0" and "Ta0", the number of
    // values sets it. Maps take pairs of key and value, structs take the members in their order.
    const Initializer cases[] {
        {"LiI", {"1", "2"}, "1|2"},
        {"Ar3I", {"1", "2"}, "1|2|0"},
        {"Ar0", {"1", "2"}, "1|2"},
        {"MaSI", {"a", "1", "b", "2"}, "a|1|b|2"},
        {"Ta2I", {"1", "2", "3"}, "2|||||1|2|3|0"},
        {"Ta0", {"1", "2"}, "2|||||1|2"},
        {"UPoint.2.iX.I.iY.I", {"1"}, "Point|I|iX|1|I|iY|0"},
        {"Ar2I", {"1", "2", "3"}, "The number of list values exceeds the array size."},
        {"MaSI", {"a", "1", "b"}, "The number of list elements must be even."},
        {"UPoint.1.iX.I", {"1", "2"}, "The structure contains just 1 elements."},
        {"LiI",
         {"1", "x"},
         "Value #2 of initializer list is invalid.\n"
         "This value of type ANY cannot be converted into a value of type INTEGER.\n"
         "The ANY variable contains a value of type STRING."},
        {"Tr", {}, "This value of type VALUELIST cannot be converted into a value of type TREE."},
    };
    for (const auto& [target, items, result] : cases)
        for (const unsigned flags : {0U, ConvCheckOnly})
        {
            SCOPED_TRACE (target);
            takeMessages ();
            CwSValue value = CwSValue::Default (CwSTypeDesc::InitValueList ());
            // The items are strings even where numbers are wanted: a value list has its texts read
            // without ConvParseText, and "x" is refused as an ANY that holds a STRING.
            for (const char* item : items)
                value.Get<CwSList> ().Add (CwSValue::String (item));
            const bool ok = CwSValue::ConvertToType (flags, value, typeOf (target));
            // A mere check yields no content to compare, so a success there just gives result
            // itself. A refusal has to give the same message in both modes.
            EXPECT_EQ (ok ? flags ? result : textOf (value) : takeMessages (), result);
        }
}

TEST (Value, KeepsTheTextOfItsSharersWhenItGrows)
{
    CwSValue text = CwSValue::String ("ab");
    const CwSValue shared = text;
    // Growing has to part from the sharers first, so shared stays "ab".
    text.Append ("c");
    // The appended text is the very one that grows; "abc" must still be readable while its space
    // is replaced, to give "abcabc".
    text.Append (text.GetString ());
    EXPECT_EQ (text.GetString (), "abcabc");
    EXPECT_EQ (shared.GetString (), "ab");

    // With 301 values on one text, a count of sharers kept in a single byte would have run over.
    std::vector<CwSValue> many (300, text);
    text.Append ("d");
    EXPECT_EQ (many[299].GetString (), "abcabc");
    EXPECT_EQ (CwSValue::String (std::string_view ("a\0b", 3)).GetString (), "a");
}

TEST (Value, RefusesToCopyWhatHasNoCopy)
{
    class Connection : public CwSRefVar
    {
    };
    CwSValue connection, list = CwSValue::Default (typeOf ("LiA")), copy = CwSValue::Integer (1);
    connection.SetObject (new Connection, CwSType::Wmi);
    ASSERT_TRUE (list.Get<CwSList> ().Add (connection));
    EXPECT_FALSE (copy.CopyFrom (list));
    // A refused copy leaves its target as it was, even though the failure comes from an element
    // and not from the list itself.
    EXPECT_EQ (copy.GetInteger (), 1);
    EXPECT_EQ (takeMessages (), "Values of type \"WMI\" cannot be copied.");
    EXPECT_EQ (connection.Compare (connection), std::nullopt);
    EXPECT_EQ (takeMessages (), "Values of type \"WMI\" cannot be used as operands of relational operators.");
}

// A list in a list in a list ...
CwSValue chain (int length)
{
    // Built from the inside out in a loop that moves the old list into the new one, so building
    // needs no deep stack. The innermost list holds an empty ANY; length 0 gives a value without a
    // type.
    CwSValue value;
    for (int i = 0; i < length; ++i)
    {
        CwSValue outer = CwSValue::Default (typeOf ("LiA"));
        value.Wrap ();
        outer.Get<CwSList> ().Add (std::move (value));
        value = std::move (outer);
    }
    return value;
}

TEST (Value, FreesAChainOfAMillionObjects)
{
    // Freeing has to manage the whole depth when value goes out of scope. Formatting, comparing,
    // copying and converting to a string give up instead, with a message.
    const CwSValue value = chain (1'000'000);
    EXPECT_EQ (value.FormatPlain (), std::nullopt);
    EXPECT_EQ (value.Compare (chain (2000)), std::nullopt);
    CwSValue copy, text = value;
    EXPECT_FALSE (copy.CopyFrom (value));
    EXPECT_FALSE (CwSValue::ConvertToType (0, text, CwSType::String));
    EXPECT_NE (takeMessages ().find ("The values are nested too deeply."), std::string::npos);
}

TEST (Value, FreesObjectsThatHoldThemselves)
{
    static int alive;
    struct Counted : CwSRefVar
    {
        Counted () { ++alive; }
        ~Counted () override { --alive; }
    };
    const auto hold = [] (const CwSValue& list, CwSValue value)
    {
        value.Wrap ();
        list.Get<CwSList> ().Add (std::move (value));
    };
    const auto counted = [&] (const CwSValue& list)
    {
        CwSValue value;
        value.SetObject (new Counted, CwSType::Wmi);
        hold (list, value);
    };

    const CwSValue used = CwSValue::Default (typeOf ("LiA"));
    hold (used, used);
    counted (used);
    {
        // The two lists hold each other, so leaving the block frees neither, and the counted
        // object stays alive with them. One also points to used, which must survive when the pair
        // goes.
        const CwSValue a = CwSValue::Default (typeOf ("LiA")), b = CwSValue::Default (typeOf ("LiA"));
        hold (a, b);
        hold (b, a);
        hold (b, used);
        counted (a);
    }
    EXPECT_EQ (alive, 2);
    // The list in used holds itself too, but the variable still reaches it, so just the pair and
    // its object go and alive falls from 2 to 1.
    CwSRefVar::FreeCycles ();
    EXPECT_EQ (alive, 1);
    EXPECT_EQ (used.FormatPlain (), std::nullopt);
    takeMessages ();
    // Emptying the list cuts its reference to itself and drops the last counted object, without
    // another FreeCycles.
    used.Get<CwSList> ().Clear ();
    EXPECT_EQ (alive, 0);
}
}

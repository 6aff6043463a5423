/*
 * Checks how type descriptors are read from short codes, written back, named, compared and
 * completed with the members of known structures. A code is parsed into a descriptor first, which
 * a struct manager can then resolve by name; descriptions from extensions are a second way in and
 * have to end in the same codes. Refused input leaves a message with the thread. Because
 * takeMessages both reads and clears it, a test that provokes one has to fetch it before the next
 * is compared.
 */
#include "values.h"

#include "script/extension/CwSExtType.h"
#include "script/value/CwSStruct.h"
#include "script/value/CwSStructMan.h"

namespace
{
TEST (TypeCode, IsReadWrittenAndNamed)
{
    // A null name marks a code that must be refused. The number after a struct name counts its
    // members: "UPoint.2.iX.I" announces two, gives one and is refused. 65536 times 65536 elements
    // would be 2^32, one more than an unsigned 32-bit number can hold.
    constexpr std::pair<const char*, const char*> cases[] {
        {"Bf", "BINFILE"},
        {"B", "BOOL"},
        {"Tim", "TIMERULE"},
        {"Ip6", "IPADDRESS6"},
        {"Ar2,3I", "ARRAY [2, 3] OF INTEGER"},
        {"MaSLi0", nullptr},
        {"MaSI", "MAP STRING TO INTEGER"},
        {"Ta4S", "TABLE [4] OF STRING"},
        {"Li0", "LIST"},
        {"LiU0", "LIST OF STRUCT"},
        {"LiTr", "LIST OF TREE"},
        {"LiUPoint.0", "LIST OF STRUCT Point"},
        {"UPoint.2.iX.I.lsNames.LiS", "STRUCT Point"},
        {"Ar1,2,3,4I", nullptr},
        {"ArI", nullptr},
        {"Ar65536,65536I", nullptr},
        {"LiLiS", nullptr},
        {"SI", nullptr},
        {"UPoint.2.iX.I", nullptr},
        {"Ta99999999999S", nullptr},
        {"", nullptr},
    };
    for (const auto& [code, name] : cases)
    {
        SCOPED_TRACE (code);
        const std::optional<CwSTypeDesc> type = CwSTypeDesc::InitFromCode (code);
        // Has to end the test on a mismatch, since an accepted code with a null name would reach
        // the comparison with that name below.
        ASSERT_EQ (type.has_value (), name != nullptr);
        if (type)
        {
            EXPECT_EQ (type->GetCode (), code);
            EXPECT_EQ (type->GetName (), name);
        }
        else
            EXPECT_TRUE (takeMessages ().starts_with ("Could not convert type descriptor \"" + std::string (code)));
    }

    std::string deep;
    // Opens 100,000 structures inside each other without ever giving the last type, so the parser
    // has to refuse them without exhausting the stack.
    for (int i = 0; i < 100'000; ++i)
        deep += "UA.1.a.";
    EXPECT_FALSE (CwSTypeDesc::InitFromCode (deep));
    takeMessages ();
}

TEST (Type, AgreesByNameOrAsGeneric)
{
    using Match = CwSTypeDesc::Match;
    // Structures agree by name alone, whatever the case of its letters and whatever their members.
    // Generic needs one side with an element type and one without: two "Li0" are Different.
    constexpr std::tuple<const char*, const char*, Match> cases[] {
        {"LiS", "LiS", Match::Identical},
        {"LiS", "LiI", Match::Different},
        {"LiS", "Li0", Match::Generic},
        {"Li0", "Li0", Match::Different},
        {"Ta2S", "Ta3S", Match::Different},
        {"UPoint.0", "UPOINT.1.iX.I", Match::Identical},
        {"LiUPoint.0", "LiUpoint.1.iX.I", Match::Identical},
        {"UPoint.0", "ULine.0", Match::Different},
        {"I", "F", Match::Different},
    };
    for (const auto& [a, b, match] : cases)
    {
        EXPECT_EQ (typeOf (a).Compare (typeOf (b)), match) << a << ' ' << b;
        EXPECT_EQ (typeOf (b).Compare (typeOf (a)), match) << a << ' ' << b;
    }
}

TEST (StructMan, KnowsTheProgramsStructuresAndHidesOldOnes)
{
    CwSStructMan structs;
    EXPECT_EQ (structs.Structs ().size (), 39);
    EXPECT_EQ (structs.FindStruct ("CCPROCESS")->GetCode (),
               "UccProcess.3.sFile.S.uUser.UccUserSpec.3.sDomain.S.sUser.S.sSid.S.iPid.I");

    CwSTypeDesc list = typeOf ("LiUPoint.0");
    EXPECT_FALSE (list.Resolve (structs));
    EXPECT_EQ (takeMessages (), "Struct \"Point\" is unknown");
    structs.AddStruct (typeOf ("UPoint.1.iX.I"));
    // The second Point takes the place of the first, so the list resolves to the member iY and not
    // to iX.
    structs.AddStruct (typeOf ("UPoint.1.iY.I"), "library");
    EXPECT_TRUE (list.Resolve (structs));
    EXPECT_EQ (list.GetCode (), "LiUPoint.1.iY.I");

    const std::pair<std::string, std::string> names[] {{"point", "Point#7"}};
    list.RenameStructs (names);
    EXPECT_EQ (list.GetElementType ().Detail ().name, "Point#7");
}

TEST (ExtensionType, IsCheckedBeforeItIsUsed)
{
    const CwSStructMan structs;
    const auto code = [] (const std::optional<CwSTypeDesc>& type)
    { return type ? type->GetCode () : takeMessages (); };
    const auto number = [] (CwSType type) { return static_cast<std::uint16_t> (type); };
    const auto array = number (CwSType::Array), list = number (CwSType::List), text = number (CwSType::String),
               structure = number (CwSType::Struct);

    EXPECT_EQ (code (InitFromExtDesc (CwSExtTypeV2 {array, text, {2}, 3, 0}, structs)), "Ar2,3S");
    EXPECT_EQ (code (InitFromExtDesc (CwSExtTypeV2 {array, text, {0}, 0, 0}, structs)), "Invalid array dimensions.");
    EXPECT_EQ (code (InitFromExtDesc (CwSExtTypeV2 {array, text, {65536}, 65536, 0}, structs)),
               "Invalid array dimensions.");
    EXPECT_EQ (code (InitFromExtDesc (CwSExtTypeV3 {list, structure, {0}, 0, 0}, structs)),
               "Invalid container base data type.");
    EXPECT_EQ (code (InitFromExtDesc (CwSExtTypeV3 {99, 0, {0}, 0, 0}, structs)), "99 is no valid data type.");
    // The description gives only the name of the structure; its members in the code come from
    // structs.
    EXPECT_EQ (code (InitFromExtDesc (CwSExtTypeV4 {.type = list, .element = structure, .elementName = "ccSplitPath"},
                                      structs)),
               "LiUccSplitPath.3.sDrive.S.sPath.S.sName.S");
    EXPECT_EQ (code (InitFromExtDesc (CwSExtTypeV4 {.type = structure, .name = "None"}, structs)),
               "Struct \"None\" is unknown");
}
}

#include "report/CuMsgSink.h"
#include "script/catalogue/CwSCatalogue.h"
#include "script/catalogue/CwSSignature.h"

#include <gtest/gtest.h>

#include <new>
#include <set>
#include <stdexcept>

namespace
{
std::string message ()
{
    return std::string (CuThreadContext::Get ().details.Peek ());
}
}

TEST (Catalogue, findsNamesInAnyCase)
{
    ASSERT_TRUE (FindBuiltinFunction ("ACTIVATEwindow"));
    EXPECT_STREQ (FindBuiltinFunction ("activatewindow")->name, "ActivateWindow");
    EXPECT_FALSE (FindBuiltinFunction (""));
    EXPECT_FALSE (FindBuiltinFunction ("ActivateWindo"));
    std::set<std::string> receivers;
    for (const CwSFuncDef* method = nullptr; (method = FindBuiltinMethod ("getnum", method));)
        receivers.insert (CwSSignature::Of (*method).receiver.GetName ());
    EXPECT_EQ (receivers, (std::set<std::string> {"BINFILE", "LIST", "MAP", "REPOSITORYLINK", "TABLE"}));
}

TEST (Catalogue, everySignatureIsRead)
{
    EXPECT_GE (BuiltinFunctions ().size (), 433u) << "scripts call those that have gone";
    EXPECT_GE (BuiltinMethods ().size (), 217u);
    for (const auto table : {BuiltinFunctions (), BuiltinMethods ()})
        for (const CwSFuncDef& record : table)
        {
            CwSSignature signature;
            EXPECT_TRUE (signature.ReadParams (record.signature, nullptr)) << record.name;
            EXPECT_EQ (CwSSignature::Of (record).params.size (), signature.params.size ());
        }

    const CwSSignature& workdays = CwSSignature::Of (*FindBuiltinFunction ("AddWorkdays"));
    EXPECT_EQ (workdays.result.GetName (), "STRUCT ccWorkdays");
    EXPECT_EQ (workdays.result.Detail ().members.size (), 4u);
    EXPECT_EQ (workdays.params[3].type.GetName (), "LIST OF STRUCT ccPublicHoliday");
    EXPECT_TRUE (CwSSignature::Of (*FindBuiltinFunction ("Decrypt")).params[1].isSecret);
    EXPECT_TRUE (CwSSignature::Of (*FindBuiltinFunction ("CallDynamicQtb")).isOpen);
}

TEST (Catalogue, brokenSignatures)
{
    const struct
    {
        const char* signature;
        const char* place;
    } cases[] = {
        {"MS'a'.I", ".I"}, {"MS'a'XS", "XS"}, {"MS'a'MQ'b'", "MQ'b'"}, {"OS'a", "OS'a"}, {"MLiLiS'l'", "MLiLiS'l'"}};
    for (const auto& [signature, place] : cases)
    {
        CuMsgSink::ClearError ();
        EXPECT_FALSE (CwSSignature ().ReadParams (signature, nullptr)) << signature;
        EXPECT_TRUE (
            message ().starts_with ("Invalid function prototype at position \"" + std::string (place) + "\"."))
            << message ();
    }
}

TEST (Catalogue, constants)
{
    EXPECT_GE (BuiltinConstants ().size (), 1420u);
    const auto value = [] (std::string_view name)
    {
        CwSValue result;
        EXPECT_TRUE (EvaluateConstant (*FindBuiltinConstant (name), nullptr, result)) << name;
        return result;
    };
    EXPECT_TRUE (value ("true").GetBool ());
    EXPECT_EQ (value ("ccNewLine").GetString (), "\n");
    EXPECT_EQ (value ("ccConfigAll").GetInteger (), -1);
    EXPECT_EQ (value ("ccWin10VerRedstone1").GetVersion ().parts[2], 14393u);
    EXPECT_FALSE (value ("ccNoArg").IsGiven ());
    EXPECT_FALSE (value ("ccPathAppData").GetString ().empty ());
    EXPECT_FALSE (value ("ccUserName").GetString ().empty ());

    const auto languages = ExportConstantGroup (BuiltinConstants (), nullptr, CwSConstDef::Languages, false);
    EXPECT_EQ (languages.size (), 77u);
    EXPECT_EQ (languages[0].first, "LangAfrikaans");
    EXPECT_GT (ExportConstantGroup (BuiltinConstants (), nullptr, 0xFFFF, true).size (), 1300u);
}

TEST (Catalogue, reservedNames)
{
    EXPECT_TRUE (IsReservedName ("endif", ReservedKeywords));
    EXPECT_FALSE (IsReservedName ("IN"));
    EXPECT_TRUE (IsReservedName ("LogFile", ReservedSystemVariables));
    EXPECT_TRUE (IsReservedName ("ccNewLine", ReservedConstants));
    EXPECT_FALSE (IsReservedName ("ccNewLine", ReservedFunctions));
    EXPECT_TRUE (IsReservedName ("ActivateWindow"));
    EXPECT_FALSE (IsReservedName ("ActivateWindow", ReservedConstants));
}

// A library that throws must not end the program around a script.
TEST (Catalogue, exceptionsAreErrors)
{
    const CwSFuncDef broken {"Broken", "Vo", "Vo", "",
                             [] (CwSCall&) -> bool { throw std::runtime_error ("a reason"); }};
    const CwSFuncDef greedy {"Greedy", "Vo", "Vo", "", [] (CwSCall&) -> bool { throw std::bad_alloc (); }};
    CwSValue result;
    CwSCall call {nullptr, nullptr, nullptr, 0, false, result};
    EXPECT_FALSE (CallBuiltin (broken, call));
    EXPECT_EQ (message (), "Error in function \"Broken\": a reason");
    CuMsgSink::ClearError ();
    EXPECT_FALSE (CallBuiltin (greedy, call));
    EXPECT_EQ (message (), "There is not enough memory for the result of function \"Greedy\".");
}

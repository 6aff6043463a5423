// Extension libraries, with two that are built for these tests.
#include "admService.h"
#include "messages.h"
#include "platform/files/drives.h"
#include "platform/files/files.h"
#include "script/builtins/runScript.h"
#include "script/catalogue/CwSCatalogue.h"
#include "script/engine/CwSExtCall.h"
#include "script/engine/CwSNumericConstant.h"
#include "script/engine/CwScript.h"
#include "script/extension/CwSExtensions.h"
#include "script/extension/CwSListing.h"
#include "script/extension/CwScriptExtDll.h"
#include "script/loading/CwSLoader.h"
#include "script/value/CwSMap.h"
#include "script/value/CwSStructMan.h"
#include "windowsHost.h"

#include <gmock/gmock.h>

#include <unistd.h>

#include <cstdlib>

using testing::HasSubstr;

namespace
{
class Extensions : public testing::Test
{
protected:
    Extensions () { takeMessages (); }

    // Loads a script with these declarations, then its libraries.
    bool Load (std::string_view script, bool checkOnly = false, bool isDenied = false)
    {
        extensions_.Unload (this);
        platform::replaceFile ({"C:\\main.qtz"}, script);
        EXPECT_TRUE (CwSLoader (pool_, host_).LoadScriptFile ("C:\\main.qtz", program_)) << takeMessages ();
        return extensions_.Load (this, program_, structs_, {directory_, "", isDenied}, checkOnly);
    }

    // The text form of the result, or the messages.
    std::string Call (std::string_view function, std::vector<CwSValue> arguments = {})
    {
        const CwSFuncDef* const record = extensions_.FindLibraryFunction (function);
        if (!record)
            return "no function";
        CwSValue result;
        CwSCall call {nullptr, nullptr, arguments.data (), arguments.size (), false, result};
        if (!CallExtensionFunction (*record, call))
            return takeMessages ();
        const std::string type = CwSTypeDesc::InitFromValue (result).GetName ();
        if (type == "VOID" || !CwSValue::ConvertToType (0, result, CwSType::String))
            return type;
        return type + " " + std::string (result.GetString ());
    }

    const std::string directory_ = platform::programPath (SAMPLE_LIBRARIES);
    CuMemPool pool_;
    CwSLoadHost host_;
    CwSProgram program_;
    CwSStructMan structs_;
    CwSExtensions extensions_;
};
}

TEST_F (Extensions, callFunctions)
{
    ASSERT_TRUE (Load ("EXTENSIONDLL (\"sample.dll\")")) << takeMessages ();
    EXPECT_EQ (Call ("samplejoin", {CwSValue::String ("a"), {}, {}}), "STRING SampleJoin,a,-,-,1");
    EXPECT_EQ (Call ("SamplePairOf", {CwSValue::String ("x")}), "STRUCT SamplePair SamplePair|S|sName|x|I|iCount|7");
    EXPECT_EQ (Call ("SampleAny"), "ANY 42");
    EXPECT_EQ (Call ("SampleNothing"), "VOID");
    EXPECT_FALSE (extensions_.FindLibraryFunction ("SampleNothing")->flags & CwSFuncDef::Unrestricted);
    EXPECT_EQ (Call ("SampleFails", {CwSValue::String ("Because.")}), "Because.");
    EXPECT_EQ (Call ("SampleFails", {CwSValue ()}), "");
    EXPECT_EQ (Call ("SampleForgets"), "Extension function has type STRING but does not return a value.");
    EXPECT_THAT (Call ("SampleMissing"), HasSubstr ("does not export a function with name \"SampleMissing\""));
    EXPECT_TRUE (structs_.FindStruct ("SamplePair"));

    const auto constant = [&] (std::string_view name) -> std::string
    {
        const auto found = extensions_.FindLibraryConstant (name);
        const CwSValue* const value = found ? found->library->GetValue (*found->constant) : nullptr;
        CwSValue text = value ? *value : CwSValue ();
        return value && CwSValue::ConvertToType (0, text, CwSType::String) ? std::string (text.GetString ())
                                                                           : takeMessages ();
    };
    EXPECT_EQ (constant ("SampleNumber"), "5");
    EXPECT_EQ (constant ("samplelist"), "a|b");
    EXPECT_THAT (constant ("SampleGone"), HasSubstr ("does not export a function with name \"SampleGone\""));
}

TEST_F (Extensions, letWindowsWorkMeanwhile)
{
    struct : WindowsHost
    {
        std::function<void ()> GetMessagePump () override
        {
            return [this] { ++count; };
        }
        int count = 0;
    } host;
    CwScript engine (CwScript::Globals::PerRun, &host);
    ASSERT_TRUE (Load ("EXTENSIONDLL (\"sample.dll\")")) << takeMessages ();
    CwSValue none;
    CwSCall call {&engine, nullptr, nullptr, 0, false, none};
    EXPECT_TRUE (CallExtensionFunction (*extensions_.FindLibraryFunction ("SampleServes"), call));
    EXPECT_EQ (host.count, 1); // the library's own thread has no windows
}

TEST_F (Extensions, areDescribedToTheService)
{
    std::string described;
    const Service service (
        [&] (std::uint32_t type, CuByteReader question)
        {
            if (type == 3)
                return Service::Frame (plain ({2, 1}));
            for (const std::size_t size : {6, 4, 4}) // the version, the argument and the log, each with two texts
            {
                question.GetBytes (size);
                question.GetText (), question.GetText ();
            }
            for (auto drives = question.Get<std::uint16_t> (); drives > 0; --drives)
                question.GetBytes (1), question.GetText (), question.GetBytes (2);
            for (int i = 0; i < 5; ++i)
                (described += question.GetText ()) += '\n';
            return Service::Frame (plain ({2, 1, 0}, std::string_view ("I\0005\0\0\0\0\0\0", 9)));
        });
    trust (service.account);
    const std::string library = directory_ + "\\sample.dll";
    EXPECT_EQ (runScript ("SampleFails (\"system error code 5 (denied)\")", "EXTENSIONDLL (\"" + library + "\")"), "");
    EXPECT_EQ (described, library + "\nSampleFails\nSampleFails\nI\nOS'sText'\n");
}

TEST_F (Extensions, areLoadedOnce)
{
    setenv ("SAMPLE_DETACHED", "", 1);
    ASSERT_TRUE (Load ("EXTENSIONDLL (\"Sample.dll\") EXTENSIONDLL (\"C:\\none\\SAMPLE.DLL\") EXTENSIONDLLPAT (\"" +
                       directory_ + "\\sam*.dll\")"))
        << takeMessages ();
    ASSERT_EQ (extensions_.Libraries ().size (), 1u);
    EXPECT_EQ (extensions_.Libraries ()[0]->useCount, 3);
    extensions_.Unload (this);
    EXPECT_TRUE (extensions_.Libraries ().empty ());
    EXPECT_STREQ (std::getenv ("SAMPLE_DETACHED"), "x");
}

TEST_F (Extensions, mayBeMissing)
{
    EXPECT_TRUE (Load ("EXTENSIONDLL (\"gone.dll\", DONTCOMPLAINMISSING)"));
    EXPECT_EQ (takeMessages (), "");
    EXPECT_THAT (extensions_.ExplainLoadFailures ({}),
                 HasSubstr ("may be caused by the following DLL which could not be loaded:\ngone.dll: "));
    EXPECT_FALSE (Load ("EXTENSIONDLL (\"gone.dll\", DONTCOMPLAINMISSING)", true));
    EXPECT_FALSE (Load ("EXTENSIONDLL (\"gone.dll\", DONTCOMPLAINMISSING) EXTENSIONDLL (\"gone.dll\")"));
    EXPECT_THAT (takeMessages (), HasSubstr ("Couldn't load library \"gone.dll\": "));
    platform::replaceFile ({"C:\\text.so"}, "no library");
    EXPECT_FALSE (Load ("EXTENSIONDLL (\"text.dll\")"));
    EXPECT_THAT (takeMessages (), HasSubstr ("Couldn't load library \"text.dll\": system error code 193"));
}

// A library does what it likes as soon as it is loaded.
TEST_F (Extensions, areNotLoadedWhereTheyMayDoHarm)
{
    EXPECT_TRUE (Load ("EXTENSIONDLL (\"sample.dll\")", false, true));
    EXPECT_FALSE (extensions_.Libraries ()[0]->IsLoaded ());

    if (geteuid () != 0)
        GTEST_SKIP () << "Only the administrator can give files away.";
    platform::replaceFile ({"C:\\theirs.so"}, platform::readFile ({directory_ + "\\sample.so"}).value ());
    ASSERT_EQ (chown (platform::hostPath ({"C:\\theirs.so"})->c_str (), 65534, 65534), 0);
    EXPECT_TRUE (Load ("EXTENSIONDLL (\"theirs.dll\")", true)); // a mere check
    EXPECT_FALSE (extensions_.Libraries ()[0]->IsLoaded ());
}

TEST_F (Extensions, areRefusedWhenTheyAreBroken)
{
    const struct
    {
        const char* fault;
        const char* message;
    } cases[] = {
        {"size", "is outdated"},
        {"magic", "is outdated"},
        {"old", "is expired"},
        {"new", "is unknown"},
        {"32 bit", "A DLL with 32 bit architecture cannot be loaded by a 64 bit program."},
        {"member", "Element #2 of struct \"BrokenPair\" is invalid."},
        {"empty", "Struct \"BrokenPair\" is does not contain any element."},
        {"known", "Struct \"ccSplitPath\" is already declared with different content"},
        {"parameter", "Invalid parameter definition in function \"Broken\" at \"QS'sTwo'\" ."},
        {"order", "Invalid parameter definition in function \"Broken\" at \"MS'sTwo'\" ."},
    };
    for (const auto& [fault, message] : cases)
    {
        setenv ("SAMPLE_FAULT", fault, 1);
        EXPECT_FALSE (Load ("EXTENSIONDLL (\"broken.dll\")"));
        EXPECT_THAT (takeMessages (), HasSubstr (message));
        EXPECT_TRUE (extensions_.Libraries ().empty ());
    }
    setenv ("SAMPLE_FAULT", "", 1);
    EXPECT_TRUE (Load ("EXTENSIONDLL (\"broken.dll\")")) << takeMessages ();
}

TEST_F (Extensions, ofTheHost)
{
    static constexpr CwSConstDef own[] = {{"ccOwn", "text", nullptr, 0}};
    static constexpr CwSConstDef others[] = {{"ccOther", "text", nullptr, 0}, {"ccMore", "text", nullptr, 0}};
    struct Own : CwScriptExt
    {
        std::span<const CwSFuncDef> Functions () const override
        {
            static const CwSFuncDef functions[] = {{"OwnFunction", "I", "Vo", "", nullptr}};
            return functions;
        }
        std::span<const CwSConstDef> Constants () const override { return constants; }
        std::span<const CwSConstDef> constants = own;
    };
    Own first, second;
    ASSERT_TRUE (extensions_.Attach (first) && extensions_.Attach (second));
    EXPECT_FALSE (extensions_.Attach (first));
    EXPECT_EQ (extensions_.Find<Own> (), &first);
    EXPECT_TRUE (extensions_.FindFunction ("ownfunction"));
    EXPECT_EQ (extensions_.FindConstant ("ccOwn"), first.constants.data ());
    first.constants = others;
    extensions_.UpdateConstants (first);
    EXPECT_EQ (extensions_.FindConstant ("ccOwn"), second.constants.data ());
    EXPECT_TRUE (extensions_.FindConstant ("ccMore"));
    extensions_.Detach (first);
    EXPECT_EQ (extensions_.Find<Own> (), &second);
}

TEST_F (Extensions, constantsGoIntoMaps)
{
    static constexpr CwSConstDef constants[] = {{"ccOwn", "text", nullptr, 0}};
    struct : CwScriptExt
    {
        std::span<const CwSConstDef> Constants () const override { return constants; }
    } own;
    CwScriptAdd host;
    ASSERT_TRUE (host.extensions.Attach (own));
    CwScript engine (CwScript::Globals::PerRun, &host);
    CwSValue map, none;
    map.Create<CwSPair> ();
    CwSCall call {&engine, &map, nullptr, 0, false, none};
    ASSERT_TRUE (CallBuiltin (*FindBuiltinMethod ("SetConst"), call));
    const CwSValue* const value = map.Get<CwSPair> ().GetString ("Own");
    EXPECT_TRUE (value && value->GetString () == "text");
    host.extensions.Detach (own);
}

TEST_F (Extensions, areListed)
{
    std::string text;
    CwSListing listing (
        [&] (std::string_view line, std::int64_t parent)
        {
            text += std::string (parent * 2, ' ') + std::string (line) + "\n";
            return std::optional (parent + 1);
        });
    EXPECT_TRUE (listing.ListDeclarations (extensions_, structs_, 0, 0));
    EXPECT_EQ (text, "");
    ASSERT_TRUE (Load ("EXTENSIONDLL (\"sample.dll\") EXTENSIONDLL (\"gone.dll\", False)")) << takeMessages ();
    EXPECT_TRUE (listing.ListDeclarations (extensions_, structs_, 0, 0));
    EXPECT_THAT (text,
                 HasSubstr ("sample.dll\n  Functions\n    Function SampleJoin (sOne As String, iTwo As Optional "
                            "Integer, lsThree As Optional List Of String) As String\n"));
    EXPECT_THAT (text,
                 HasSubstr ("  Constants\n    Dim SampleNumber As Integer\n    Dim SampleList As List Of String\n"));
    EXPECT_THAT (text,
                 HasSubstr ("  Structs\n    Struct SamplePair\n      sName As String\n      iCount As Integer\n"));
    EXPECT_THAT (text, HasSubstr ("\nCouldn't load library \"gone.dll\": "));
    EXPECT_EQ (NormalizeTypeWordCase ("IPADDRESS6 ccNewLine A"), "Ipaddress6 ccNewLine A");
}

TEST_F (Extensions, constantsCountInSums)
{
    EXPECT_EQ (GetNumericConstant (" 0x10 + 1 ++ cctypestring "), 18);
    EXPECT_EQ (GetNumericConstant (""), 0);
    EXPECT_EQ (GetNumericConstant ("0x7FFFFFFFFFFFFFFF + 1"), std::numeric_limits<std::int64_t>::min ());
    EXPECT_EQ (GetNumericConstant ("5-1"), std::nullopt);
    EXPECT_EQ (takeMessages (), "Undefined constant \"5-1\"");
    EXPECT_EQ (GetNumericConstant ("ccNewLine"), std::nullopt);
    EXPECT_EQ (takeMessages (), "The constant \"ccNewLine\" is not a number value.");

    CwScriptAdd host;
    CwScript engine (CwScript::Globals::PerRun, &host);
    ASSERT_TRUE (Load ("EXTENSIONDLL (\"sample.dll\")") &&
                 host.extensions.Load (this, program_, structs_, {directory_, ""}, false));
    EXPECT_EQ (GetNumericConstant ("SampleNumber + 1", &engine), 6);
    host.extensions.Unload (this);
}

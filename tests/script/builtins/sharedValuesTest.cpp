// Values that all scripts of a machine share: in a file that the registry names, and with the administration service.
// And what components say of themselves.
#include "admService.h"
#include "archive/cabinetWriter.h"
#include "runScript.h"
#include "script/builtins/script/CwSResultStore.h"

#include <gmock/gmock.h>

#include <thread>

using testing::HasSubstr;

TEST (GlobalVariables, areSharedThroughAFile)
{
    EXPECT_THAT (runScript ("SetGlobalVar (\"a\", \"1\")"), HasSubstr ("No repository for global variables"));
    ASSERT_TRUE (CuRegSetStr ("HKLM\\Software\\Morvane\\Scripting\\GlobalVars\\Path", "C:\\shared\\globals.ini"));
    EXPECT_EQ (
        runScript ("SetGlobalVar (\"a\", \"1\")\nSetGlobalVar (\"b\", \"2\")\nSetGlobalVar (\"B\", \"3\", True)"),
        "");
    EXPECT_EQ (platform::readFile ({"C:\\shared\\globals.ini"}), "[ReadWrite]\r\na=1\r\n[ReadOnly]\r\nB=3");
    EXPECT_THAT (runScript ("SetGlobalVar (\"b\", \"4\")"), HasSubstr ("Global variable \"b\" is write-protected."));
    platform::replaceFile ({"C:\\shared\\globals.ini"}, "[ReadWrite]\r\na=1\r\n[ReadOnly]\r\nA=2\r\nb=3\r\n");
    EXPECT_EQ (runScript ("DIM m AS MAP STRING TO STRING\nSetGlobalVar (\"B\", \"3\")\nm = GetGlobalVars ()\n"
                          "THROW (GetGlobalVar (\"a\") & m.PlainString (\"=\", \",\"), 1)"),
               "1a=2,b=3.");
}

TEST (ResultMessages, areKeptFromAllWhoStoreThem)
{
    constexpr int count = 20;
    const auto store = []
    {
        for (int i = 0; i < count; ++i)
            EXPECT_TRUE (StoreResultMessage (1, i, "from here"));
    };
    {
        const std::jthread one (store), other (store); // each with connections of its own, as programs have
    }
    std::size_t found = 0;
    const std::string messages = CwReg::GetString (*GetResultStoreKey (1), "Msg").value_or ("");
    for (std::size_t at = 0; (at = messages.find ("from here", at)) != std::string::npos; ++at)
        ++found;
    EXPECT_EQ (found, 2u * count);
}

TEST (GlobalStore, givesBackWhatTheScriptHasTaken)
{
    std::string log;
    const Service service (
        [&] (std::uint32_t, CuByteReader question)
        {
            const std::string data (question.GetBytes (question.Left ()));
            CuMemFmt fields;
            std::uint32_t version = 0;
            std::string store, id;
            bool add = false;
            EXPECT_TRUE (fields.Attach (0, data) && fields.OpenChunk (0, {}, 1, 1, version) &&
                         fields.GetStr (0, store) && fields.GetStr (0, id) && fields.GetBool (0, add));
            CuAppendFormat (log, "[*][*][*] ", add ? "+" : "-", store, id);
            return Service::Frame (typed (0,
                                          [&] (CuMemFmt& answer)
                                          {
                                              answer.PutBool (true);
                                              answer.PutU16 (0);
                                              answer.PutStr ("");
                                              answer.PutBool (id != "taken");
                                          }));
        });
    trust (service.account);
    EXPECT_EQ (runScript ("RegisterGlobalStore (\"s\", \"1\")\nRegisterGlobalStore (\"s\", \"2\")\n"
                          "UnregisterGlobalStore (\"S\", \"1\")\nIF (TestSetGlobalStore (\"s\", \"taken\"))\nTHROW "
                          "(\"taken\", 1)\nENDIF"),
               "");
    EXPECT_EQ (log, "+s1 +s2 -S1 +staken -s2 ");
}

TEST (Components, tellWhatTheyAre)
{
    ASSERT_TRUE (makers::write ("C:\\tool.qtk", {}));
    EXPECT_EQ (runScript ("DIM u AS STRUCT ccQtkInfo = GetQtkInfo (\"C:\\tool\", 7)\n"
                          "THROW (u.sGuid & u.iVersion & u.iBuild & u.iConfigVersion & u.sTitle & u.sLang & "
                          "u.bInstallMachine & u.bUninstallMachine & u.bMachineMode & u.sFilePath, 1)"),
               "{guid}789TitelDE|ENTrueFalseFalseC:\\tool.qtk.");
}

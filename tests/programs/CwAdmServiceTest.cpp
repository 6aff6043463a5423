#include "programs/CwAdmService.h"

#include "admService.h"
#include "files/CuDrive.h"
#include "platform/files/files.h"
#include "report/CuMsgSink.h"

#include <gmock/gmock.h>

using namespace CwAdmService;
using namespace std::string_literals;
using testing::HasSubstr;

namespace
{
constexpr std::uint32_t Second = 1000;

std::string messages ()
{
    return std::to_string (CuThreadContext::Get ().messageId) + ' ' + CuThreadContext::Get ().details.Detach ();
}
}

TEST (AdministrationService, isMissingOnMostMachines)
{
    EXPECT_FALSE (IsAvailable ());
    EXPECT_FALSE (IsFileApproved ("C:\\a.qtz", Second));
    EXPECT_EQ (CuThreadContext::Get ().details.Detach (), "");
    std::string answer;
    EXPECT_EQ (Transact (Request::ListStore, "", answer, Second), Outcome::Unavailable);
    EXPECT_THAT (messages (), HasSubstr ("The service is currently unavailable on the local machine."));
    EXPECT_EQ (Transact (Request::ListStore, "", answer, Second, "elsewhere"), Outcome::Unavailable);
    EXPECT_THAT (messages (), HasSubstr ("unavailable on machine \"elsewhere\"."));
}

TEST (AdministrationService, approvesFiles)
{
    ASSERT_TRUE (CuDrive::SubstDrive ('S', "C:\\"));
    const Service service (
        [] (std::uint32_t type, CuByteReader question)
        {
            EXPECT_EQ (type, 3u);
            EXPECT_EQ (question.Get<std::uint16_t> (), 3u);
            const std::string path (question.GetText ());
            EXPECT_EQ (question.GetText (), "Velantis");
            EXPECT_EQ (question.Get<std::uint16_t> (), path.starts_with ("s:") ? 1u : 0u);
            if (path == "s:\\good")
            {
                EXPECT_EQ (question.GetBytes (4), "sC:\\");
                return Service::Frame (plain ({2, 1}));
            }
            return Service::Frame (typed (3, [&] (CuMemFmt& answer) { answer.PutU16 (path == "C:\\good"); }));
        });
    EXPECT_FALSE (IsAvailable ()) << "nobody has said that this user may answer";
    EXPECT_FALSE (IsFileApproved ("C:\\good", Second));
    trust (service.account);
    EXPECT_TRUE (IsAvailable ());
    EXPECT_TRUE (IsFileApproved ("C:\\good", Second));
    EXPECT_TRUE (IsFileApproved ("s:\\good", Second));
    EXPECT_FALSE (IsFileApproved ("C:\\bad", Second));
}

TEST (AdministrationService, runsCommandFiles)
{
    const Service service (
        [] (std::uint32_t, CuByteReader question)
        {
            EXPECT_EQ (question.Get<std::uint16_t> (), 4u);
            const std::string path (question.GetText ()), copy (question.GetText ());
            EXPECT_EQ (platform::readFile ({copy.empty () ? path : copy}), "commands");
            EXPECT_EQ (question.GetText (), copy.empty () ? "" : "C:\\");
            EXPECT_EQ (question.Get<std::uint16_t> (), copy.empty () ? 0u : 2u);
            if (copy.empty ())
                return Service::Frame (plain ({1, 1, 42, 0}, "\0"s));
            return Service::Frame (typed (2,
                                          [&] (CuMemFmt& answer)
                                          {
                                              answer.PutU16 (0);
                                              answer.PutU32 (5);
                                              answer.PutStr ("No.");
                                          }));
        });
    trust (service.account);
    platform::File ({"C:\\c.txt"},
                    {.access = platform::Access::Write, .disposition = platform::Disposition::CreateAlways})
        .write ("commands");
    ASSERT_TRUE (CuDrive::SubstDrive ('S', "C:\\"));

    CommandResult result;
    EXPECT_TRUE (RunCommandFile ("C:\\c.txt", result, Second)) << messages ();
    EXPECT_EQ (result.code, 42u);
    EXPECT_FALSE (RunCommandFile ("S:\\c.txt", result, Second));
    EXPECT_EQ (result.message, "No.");
    EXPECT_THAT (messages (), HasSubstr ("by the service: 5."));
    EXPECT_FALSE (RunCommandFile ("C:\\none.txt", result, Second));
    EXPECT_THAT (messages (), HasSubstr ("Command file \"C:\\none.txt\" does not exist."));
}

TEST (AdministrationService, callsFunctions)
{
    const Service service (
        [] (std::uint32_t, CuByteReader question)
        {
            question.GetBytes (6);
            const std::string function (question.GetText ());
            const auto writeResult = [] (CuMemFmt& answer)
            {
                for (const int word : {1, 0, 1})
                    answer.PutU16 (static_cast<std::uint16_t> (word));
                for (const char* const text : {"changed", "I", "7", "C:\\"})
                    answer.PutStr (text);
                answer.PutU16 (0);
                answer.PutU16 (1);
            };
            if (function == "Typed")
                return Service::Frame (typed (3, writeResult));
            if (function == "Plain")
                return Service::Frame (plain ({2, 1, 0, 1}, "changed\0I\0007\0C:\\\0\0\0\1\0"s));
            return Service::Frame (plain ({2, 0, 14700, 0}, "Refused\0"s));
        });
    trust (service.account);
    for (const char* const function : {"Typed", "Plain"})
    {
        Call call {.function = function, .arguments = {{"S", "a"}, {"S", "b"}}};
        ASSERT_TRUE (ZrpCall (call, Second)) << messages ();
        EXPECT_EQ (call.arguments[0].changed, std::nullopt);
        EXPECT_EQ (call.arguments[1].changed, "changed");
        EXPECT_EQ (call.resultCode + call.result, "I7");
        EXPECT_TRUE (call.needsFinish && !call.isEndRequested);
        EXPECT_EQ (platform::currentDirectory (), "C:\\");
    }
    Call call {.function = "Other"};
    EXPECT_FALSE (ZrpCall (call, Second));
    EXPECT_EQ (messages (), "14700 Refused");
}

TEST (AdministrationService, keepsLists)
{
    const Service service (
        [] (std::uint32_t type, CuByteReader question)
        {
            std::string store;
            CuMemFmt items;
            std::uint32_t version = 0;
            const std::string data (question.GetBytes (question.Left ()));
            EXPECT_TRUE (items.Attach (0, data) && items.OpenChunk (0, {}, 1, 1, version) && items.GetStr (0, store));
            return Service::Frame (typed (0,
                                          [&] (CuMemFmt& answer)
                                          {
                                              answer.PutBool (store == "known");
                                              answer.PutU16 (77);
                                              answer.PutStr ("Unknown store");
                                              if (type == 8)
                                                  return answer.PutBool (true);
                                              answer.PutU32 (2);
                                              answer.PutStr ("first");
                                              answer.PutStr ("zweiter Schlüssel");
                                          }));
        });
    trust (service.account);
    EXPECT_EQ (GetGlobalStore ("known", Second), (std::vector<std::string> {"first", "zweiter Schlüssel"}));
    bool granted = false;
    EXPECT_TRUE (UpdateGlobalStore ("known", "id", true, 1, granted, Second) && granted);
    EXPECT_FALSE (UpdateGlobalStore ("other", "id", true, 1, granted, Second) || granted);
    EXPECT_EQ (messages (), "77 Unknown store");
}

TEST (AdministrationService, mayAnswerAnything)
{
    std::string answer, frame = Service::Frame ("answer");
    const Service service ([&] (std::uint32_t, CuByteReader) { return frame; });
    trust (service.account);
    ASSERT_EQ (Transact (Request::Approval, "?", answer, Second), Outcome::Done);
    EXPECT_EQ (answer, "answer");

    const std::string good = frame;
    const auto outcomeOf = [&] (std::string_view changed)
    {
        frame = changed;
        const Outcome outcome = Transact (Request::Approval, "?", answer, Second);
        EXPECT_EQ (answer, "");
        return outcome;
    };
    EXPECT_EQ (outcomeOf (""), Outcome::Failed);
    EXPECT_EQ (outcomeOf (good.substr (0, 20)), Outcome::Failed);
    EXPECT_EQ (outcomeOf (Service::Frame ("answer", 2)), Outcome::Failed);
    for (const std::size_t place : {5, 13, 20, 33})
    {
        std::string changed = good;
        changed[place] ^= 1;
        EXPECT_EQ (outcomeOf (changed), Outcome::BadData) << place;
    }
    frame = Service::Frame (plain ({2}));
    EXPECT_FALSE (IsFileApproved ("C:\\a", Second)) << "an answer without a word is none";
}

TEST (AdministrationService, isBusyWhenItNeverTurnsToItsClient)
{
    const auto silent = platform::PipeServer::create ("WmMvnAdmSvc");
    trust (platform::currentAccount ().name);
    EXPECT_TRUE (IsAvailable ());
    std::string answer;
    EXPECT_EQ (Transact (Request::Approval, "?", answer, 0), Outcome::Busy);
    EXPECT_THAT (messages (), HasSubstr ("The service is currently busy and could not respond in time."));
}

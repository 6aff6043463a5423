// Functions that the administration service carries out for scripts.
#include "admService.h"
#include "script/builtins/runScript.h"

#include <gmock/gmock.h>

#include <atomic>

using testing::HasSubstr;

namespace
{
// Answers a call with one result; approves only what lies in C:\.
std::string answer (std::uint32_t type, CuByteReader question, std::string_view resultCode, std::string_view result)
{
    if (type == 3)
    {
        question.GetBytes (2);
        const bool isApproved = question.GetText () == "C:\\main.qtz";
        return Service::Frame (typed (3, [&] (CuMemFmt& text) { text.PutU16 (isApproved); }));
    }
    question.GetBytes (6);
    const std::string function (question.GetText ());
    question.GetText ();
    const auto count = question.Get<std::uint32_t> ();
    question.GetText ();
    if (question.GetText ().starts_with ("secret"))
        return Service::Frame (plain ({2, 0, 14700, 0}, std::string_view ("Refused\0", 8)));
    return Service::Frame (typed (3,
                                  [&] (CuMemFmt& text)
                                  {
                                      text.PutU16 (1);
                                      for (std::uint32_t i = 0; i < count; ++i)
                                          text.PutU16 (0);
                                      for (const std::string_view one : {resultCode, result, std::string_view ()})
                                          text.PutStr (one);
                                      text.PutU16 (0);
                                      text.PutU16 (0);
                                  }));
}
}

TEST (Privileged, callsStayHereWithoutAService)
{
    EXPECT_EQ (runScript ("IF (CALLZRP Left (\"abc\", 2) <> \"ab\") Throw (\"wrong\", 1) ENDIF"), "");
    EXPECT_THAT (runScript ("CALLZRP Throw (\"No paper\", 5)"), HasSubstr ("No paper"));
}

TEST (Privileged, callsGoToTheService)
{
    const Service service ([] (std::uint32_t type, CuByteReader question)
                           { return answer (type, question, "S", "from the service"); });
    trust (service.account);
    EXPECT_EQ (runScript ("DIM s AS STRING\n"
                          "s = CALLZRP Left (\"abc\", 2)\n"
                          "IF (s <> \"from the service\") Throw (s, 1) ENDIF"),
               "");
    EXPECT_THAT (runScript ("CALLZRP Right (\"secret\", 2)"),
                 HasSubstr ("Could not perform ZRP call of function \"Right\" (Code 14700):"));

    // What the system refuses here is tried again there, other failures are not.
    EXPECT_EQ (runScript ("Throw (\"system error code 5 (Access is denied)\", 1)"), "");
    EXPECT_THAT (
        runScript ("Throw (\"secret: system error code 5 (Access is denied)\", 7)"),
        testing::ContainsRegex ("function \"Throw\" .Code 14700.:\nRefused\nLocal call of the function terminated "
                                "with the following error message .Code 7.:\nsecret"));
    EXPECT_THAT (runScript ("Throw (\"system error code 2 (Not found)\", 1)"), HasSubstr ("code 2"));

    // Nobody has approved this file.
    platform::replaceFile ({"C:\\other.qtz"}, "FUNCTION F AS STRING RETURN (CALLZRP Left (\"abc\", 2)) ENDFUNCTION");
    EXPECT_EQ (runScript ("DIM s AS STRING = CALL F () IN \"C:\\other.qtz\"\n"
                          "IF (s <> \"ab\") Throw (s, 1) ENDIF"),
               "");
}

// A result that is no number must not pass for one.
TEST (Privileged, resultsThatDoNotFitAreFailures)
{
    const Service service ([] (std::uint32_t type, CuByteReader question)
                           { return answer (type, question, "I", "many"); });
    trust (service.account);
    EXPECT_THAT (runScript ("DIM i AS INTEGER\ni = CALLZRP Len (\"abc\")"), HasSubstr ("many"));
}

/*
 * Checks that an error number becomes a line of text and that such a line gives its number back.
 * The texts follow the program's language, so the reading half takes both the English and the
 * German wording. Number 0 stands for no error in both directions.
 */
#include "base/CuSysError.h"
#include "base/CuText.h"

#include <gtest/gtest.h>

TEST (SysError, lines)
{
    const std::tuple<platform::ErrorCode, const char*, const char*> cases[] = {
        {0, "CreateFileA", ""},
        {5, "CreateFileA", "system error code 5 (Access is denied) (in Windows function \"CreateFileA\")"},
        {12002, "", "system error code 12002 (The request has timed out)"},
        {0x80005003, "", "system error code $80005003 (An unknown ADSI Computer-object was requested)"},
        {99999, "", "system error code 99999 (there is no description for this error)"}};
    for (const auto& [code, function, line] : cases)
        EXPECT_EQ (CuSysErrorText (code, function), line);

    // The program speaks German here, the person's system English.
    CuSetLanguage (CuGerman);
    EXPECT_EQ (CuSysErrorText (5, "open"), "System-Fehlercode 5 (Access is denied) (in Windows-Funktion \"open\")");
    // Without a function name the second bracket is left out.
    EXPECT_EQ (CuSysErrorText (12002), "System-Fehlercode 12002 (Anfrage hat Zeit überschritten)");
}

TEST (SysError, numbersAreFoundAgain)
{
    // A number counts only when a bracket follows it: "system error code 5" alone gives 0, and a
    // search that fails at the 5 goes on to the 6.
    const std::pair<const char*, platform::ErrorCode> cases[] = {
        {"Das ging nicht: system-fehlercode 1314 (Recht fehlt)", 1314},
        {"system error code\r\n $80070005\t(x)", 0x80070005},
        {"system error code 5", 0},
        {"System-Fehlercode (5), system error code 7 (x)", 7},
        {"system error code 5, system error code 6 (x)", 6},
        {"", 0}};
    for (const auto& [text, code] : cases)
        EXPECT_EQ (CuSysErrorCodeOf (text), code) << text;
}

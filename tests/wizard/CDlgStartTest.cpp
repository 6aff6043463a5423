// What keeps a wizard from starting: the user reads why, the program ends with a failure, and the script goes on.
#include "driver/UiDriver.h"
#include "platform/files/files.h"
#include "shownErrors.h"
#include "wizard/CDlg.h"

#include <gmock/gmock.h>

using testing::HasSubstr;

TEST (CDlgStart, tellsWhatIsWrong)
{
    const UiDriver user;
    const std::string config = "[Config]\nForceLanguage=English\nQtzFile=w.qtz\nProgramId=Tests\nWindowsTitle=W\n"
                               "ProgramName=W\nProgramDescription=A wizard.\n";
    // Each case spoils one thing: the first cuts the configuration off before its last line, the
    // next two add a bad line, the others differ in the script.
    const struct
    {
        std::string config;
        const char *script, *message;
        // A failure ends with 8 unless a case says otherwise. The last case has 0, since a script
        // that declines by itself is no error.
        std::uint32_t exitCode = 8;
    } cases[] {
        {config.substr (0, config.find ("ProgramDescription")), "", "ProgramDescription"},
        {config + "ResourceFile=gone.res\n", "", "gone.res"},
        {config + "RemoteControl=Perhaps\n", "", "RemoteControl"},
        {config, "", "w.qtz"},
        {config, "FUNCTION VxepDefineAction_A () AS STRUCT VxAction\nENDFUNCTION\n",
         "Missing entry point \"VxepFinishAction_A\""},
        {config, "FUNCTION VxepInitAuth () AS BOOL\nRETURN (1 / 0 = 1)\nENDFUNCTION\n", "Division by zero"},
        {config, "FUNCTION VxepInitAuth () AS BOOL\nRETURN (False)\nENDFUNCTION\n", "", 0},
    };
    for (const auto& [text, script, message, exitCode] : cases)
    {
        platform::replaceFile ({"C:\\w.cfg"}, text);
        // Removes the script of the case before, so that a case without one really finds no file.
        platform::deleteFile ({"C:\\w.qtz"});
        if (*script)
            platform::replaceFile ({"C:\\w.qtz"}, script);
        const ShownErrors errors;
        // The code belongs to the thread and would otherwise still hold the failure of the
        // previous case.
        CuThreadContext::Get ().exitCode = 0;
        EXPECT_EQ (CDlg ("C:\\w.cfg").run (), UiDialog::Cancel) << message;
        EXPECT_THAT (errors.text, HasSubstr (message));
        EXPECT_EQ (CuThreadContext::Get ().exitCode, exitCode) << message;
    }
}

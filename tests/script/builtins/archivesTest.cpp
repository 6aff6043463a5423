#include "messages.h"
#include "platform/files/drives.h"
#include "platform/files/files.h"
#include "script/builtins/runScript.h"
#include "script/engine/CwScript.h"
#include "script/loading/CwSProgram.h"
#include "windowsHost.h"

#include <gtest/gtest.h>

#include <filesystem>
#include <fstream>

TEST (UnpackComponent, leavesFilesInUseToTheNextStart)
{
    struct Host : WindowsHost
    {
        bool ProgressDlgText (std::optional<std::string_view>, std::optional<std::string_view> line, bool) override
        {
            lines += line.value_or ("");
            return true;
        }
        std::string lines;
    } host;
    CwScript engine (CwScript::Globals::Lasting, &host);
    CwSProgram program;
    ASSERT_TRUE (engine.PrepareProgram (program));
    const auto call = [&] (const char* text) { return engine.EvalCall (*engine.ParseExpr (text), nullptr); };
    for (const auto& [directory, content] : {std::pair ("C:\\in", "fresh"), {"C:\\out", "old"}})
    {
        platform::createDirectory ({directory});
        platform::replaceFile ({std::string (directory) + "\\a.txt"}, content);
    }
    ASSERT_TRUE (call ("PackDir (\"C:\\a\", \"C:\\in\")")) << takeMessages ();

    const platform::File user ({"C:\\out\\a.txt"}, {.share = platform::Share::Read});
    EXPECT_TRUE (call ("UnpackComponent (ccCopyKeep, \"C:\\a\", \"C:\\out\")")) << takeMessages ();
    EXPECT_FALSE (engine.NeedsFinish ());
    EXPECT_TRUE (call ("UnpackComponent (ccCopyAlways, \"C:\\a\", \"C:\\out\")")) << takeMessages ();
    EXPECT_TRUE (engine.NeedsFinish ());
    EXPECT_EQ (host.lines, "File \"C:\\out\\a.txt.000\"...");
    EXPECT_EQ (platform::readFile ({"C:\\out\\a.txt.000"}), "fresh");

    // What is copied onto itself would become then what it is now.
    EXPECT_FALSE (call ("Copy (\"C:\\out\", \"C:\\out\")"));
    EXPECT_FALSE (platform::fileInfo ({"C:\\out\\a.txt.001"})) << takeMessages ();
    engine.SetNeedsFinish (false);
    EXPECT_TRUE (call ("Copy (\"C:\\in\", \"C:\\out\")")) << takeMessages ();
    EXPECT_TRUE (engine.NeedsFinish ());

    // A name that leads upwards could not be unpacked.
    ASSERT_TRUE (platform::setCurrentDirectory ("C:\\out"));
    EXPECT_TRUE (call ("PackFiles (\"C:\\b\", { \"..\\in\\a.txt\" })")) << takeMessages ();
    EXPECT_TRUE (call ("UnpackComponent (ccCopyAlways, \"C:\\b\", \"C:\\up\")")) << takeMessages ();
    EXPECT_EQ (platform::readFile ({"C:\\up\\in\\a.txt"}), "fresh");
}

// Names that differ in letter case only: a file or a directory that is missing comes back beside its twin.
TEST (UnpackComponent, bringsBackOneOfTwoTwins)
{
    platform::createDirectory ({"C:\\twins"});
    const std::string host = platform::hostPath ({"C:\\twins"}).value ();
    std::filesystem::create_directories (host + "/in/sub/Notes");
    for (const std::string name : {"README", "readme", "notes", "Notes/x"})
        std::ofstream (host + "/in/sub/" + name) << name;
    std::filesystem::create_directories (host + "/in/SUB");
    std::ofstream (host + "/in/SUB/README") << "SUB";
    EXPECT_EQ (runScript ("PackDir (\"C:\\twins\\a\", \"C:\\twins\\in\")"), "");
    for (const std::string mode : {"ccCopyAlways", "ccCopyKeep", "ccCopyVersion"})
    {
        SCOPED_TRACE (mode);
        EXPECT_EQ (runScript ("UnpackComponent (" + mode + ", \"C:\\twins\\a\", \"C:\\twins\\out\", \"sub\")"), "");
        for (const std::string name : {"README", "readme", "notes", "Notes/x"})
        {
            std::string text;
            std::ifstream (host + "/out/" + name) >> text;
            EXPECT_EQ (text, name);
        }
        std::filesystem::remove (host + "/out/README");
        std::filesystem::remove_all (host + "/out/Notes");
    }
    EXPECT_EQ (runScript ("UnpackComponent (ccCopyAlways, \"C:\\twins\\a\", \"C:\\twins\\out\", \"SUB\")"), "");
    EXPECT_EQ (platform::readFile ({"C:\\twins\\out\\README"}), "SUB") << "from the directory that was asked for";
}

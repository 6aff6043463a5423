// A debugger as people would write one: it waits for the program, walks through a script and looks at its variables.
#include "platform/programs/pipe.h"
#include "platform/text.h"
#include "start/runProgram.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <future>
#include <vector>

using testing::HasSubstr;

namespace
{
// Plays the other side of the pipe. A test calls Start, usually reads the first stop, sends
// commands and ends with End, which gives the outcome of the program.
class Debugger : public testing::Test
{
protected:
    // Starts the script and waits for its first message.
    std::string Start (const std::string& script)
    {
        // The pipe has to exist before the program starts and looks for a debugger.
        server_ = platform::PipeServer::create ("Morvane.QtzDebug");
        writeText (home () / "script.qtz", script);
        // `run` returns only when the program has ended, so it needs a thread of its own while the
        // test talks to the program.
        program_ = std::async (std::launch::async, [] { return run ("timeout 60 $V script.qtz"); });
        stream_ = server_->accept ();
        return Read ();
    }

    std::string Read ()
    {
        // A message has a head of eight bytes: the kind in the first, and in the last four the
        // length in UTF-16 units. Fewer bytes mean that the other side has closed or 30 seconds
        // have passed.
        const std::string head = stream_->read (8, {nullptr, 30'000});
        if (head.size () < 8)
            return "(closed)";
        std::size_t length = 0;
        // The lowest byte comes first, so the loop starts with the last one.
        for (int i = 3; i >= 0; --i)
            length = length << 8 | static_cast<unsigned char> (head[4 + i]);
        const std::string bytes = stream_->read (2 * length, {nullptr, 30'000});
        std::u16string text;
        // Leaves out the last unit, the closing zero: of 6 bytes, the steps at 0 and 2 are taken
        // and the one at 4 is not.
        for (std::size_t i = 0; i + 3 < bytes.size (); i += 2)
            text += static_cast<char16_t> (static_cast<unsigned char> (bytes[i]) |
                                           static_cast<unsigned char> (bytes[i + 1]) << 8);
        return head[0] == 2 ? platform::fromUtf16 (text) : "(no text)";
    }

    void Write (const std::string& text)
    {
        // The closing zero counts as part of the text.
        const std::size_t length = text.size () + 1;
        std::string frame ("\2\0\0\0", 4);
        for (int i = 0; i < 4; ++i)
            frame += static_cast<char> (length >> 8 * i);
        // A zero after each byte makes UTF-16 of it, which is right for ASCII only.
        for (const char c : text + '\0')
            (frame += c) += '\0';
        stream_->write (frame);
    }

    std::string Ask (const std::string& command)
    {
        Write ("Action: " + command);
        return Read ();
    }

    // The line at which the script stops or asks.
    std::string Go (const std::string& command) { return LineOf (Ask (command)); }
    // Replies to a "CurrentLine" question: "Yes" stops at that line, "No" lets the script go on to
    // its next stop or question.
    std::string Answer (const std::string& isBreak)
    {
        Write ("Break: " + isBreak);
        return LineOf (Read ());
    }

    static std::string LineOf (const std::string& message)
    {
        // Joins the word after "Action: " with the number, whose space comes along: "Debug 10". A
        // message without a line, such as the logout, is returned whole.
        const std::size_t line = message.rfind ("\nLine: ");
        return line == message.npos ? message
                                    : message.substr (8, message.find ('\n') - 8) + message.substr (line + 6);
    }

    Outcome End ()
    {
        // Closed first, or the program might wait for the next command while this waits for the
        // program.
        stream_.reset ();
        return program_.get ();
    }

    std::optional<platform::PipeServer> server_;
    std::optional<platform::PipeStream> stream_;
    std::future<Outcome> program_;
};

const std::string steps = "FUNCTION Twice (i AS INTEGER) AS INTEGER\n" // 1
                          "  DIM iResult AS INTEGER\n"
                          "  iResult = 2 * i\n"
                          "  RETURN (iResult)\n"
                          "ENDFUNCTION\n"
                          "CONST LIMIT AS INTEGER = 7\n" // 6
                          "FUNCTION Main\n"
                          "  DIM i AS INTEGER\n"
                          "  DIM ls AS LIST OF STRING\n"
                          "  i = Twice (4)\n" // 10
                          "  IF (Twice (i) > 0)\n"
                          "    i = Twice (i)\n"
                          "    ls = { \"a<b\", \"Gr\xFC\xDF"
                          "e\" }\n"
                          "  ENDIF\n"
                          "  PrintLine (i)\n" // 15
                          "ENDFUNCTION\n";
}

TEST_F (Debugger, stepsThroughAScript)
{
    EXPECT_THAT (Start (steps),
                 HasSubstr ("Action: Login\nProgram: Velantis\nVersion: 1.3.20\nQtzCabinet: \nFile: Z:\\"));
    // The first stop is the first statement of Main; the declarations before it are passed.
    EXPECT_EQ (LineOf (Read ()), "Debug 10");
    EXPECT_EQ (Go ("StepIn"), "Debug 3");
    // The outermost function comes first. Line is where the function begins, not where it stands,
    // and i is still 0 as the call has not returned.
    EXPECT_THAT (Ask ("GetStack"), testing::MatchesRegex ("Name: Main\nFile: [^\n]*\nLine: 7\nCount: 2\n"
                                                          "Name: i\nValueSuccess: Yes\nValue: 0\n"
                                                          "Name: ls\nValueSuccess: Yes\nValue: \n"
                                                          "Name: Twice\nFile: [^\n]*\nLine: 1\nCount: 2\n"
                                                          "Name: i\nValueSuccess: Yes\nValue: 4\n"
                                                          "Name: iResult\nValueSuccess: Yes\nValue: 0"));
    // Even on the way out, the remaining line of the function is asked about before the stop in
    // the caller.
    EXPECT_EQ (Go ("StepOut"), "CurrentLine 4");
    EXPECT_EQ (Answer ("No"), "Debug 11");

    // Called functions are passed, after a question for each of their lines; the lines of the block are not.
    EXPECT_EQ (Go ("StepOver"), "CurrentLine 3");
    EXPECT_EQ (Answer ("No"), "CurrentLine 4");
    EXPECT_EQ (Answer ("No"), "Debug 12");
    EXPECT_EQ (Go ("StepOver"), "CurrentLine 3");
    EXPECT_EQ (Answer ("Yes"), "Debug 3");
    EXPECT_EQ (Go ("StepOut"), "CurrentLine 4");
    EXPECT_EQ (Answer ("No"), "Debug 13");
    EXPECT_EQ (Go ("Run"), "CurrentLine 15");
    EXPECT_EQ (Answer ("Yes"), "Debug 15");

    // i is 16 by now, so this is the second element; lists count from 1. Bytes beyond ASCII appear
    // as hex in angle brackets, and so do line breaks and "<" itself.
    EXPECT_EQ (Ask ("GetValue\nName: ls[i - 14]"), "ValueSuccess: Yes\nValue: Gr<fc><df>e");
    EXPECT_EQ (Ask ("GetValue\nName: ls"), "ValueSuccess: Yes\nValue: a<3c>b<0a>Gr<fc><df>e");
    EXPECT_EQ (Ask ("GetValue\nName: nothing"), "ValueSuccess: Invalid\nValue: ");
    EXPECT_EQ (Ask ("GetAllValues"),
               "Name: i\nValueSuccess: Yes\nValue: 16\nConst: No\nGlobal: No\n"
               "Name: ls\nValueSuccess: Yes\nValue: a<3c>b<0a>Gr<fc><df>e\nConst: No\nGlobal: No\n"
               "Name: LIMIT\nValueSuccess: Yes\nValue: 7\nConst: Yes\nGlobal: Yes");
    EXPECT_THAT (Ask ("GetFiles"), HasSubstr ("script.qtz"));
    EXPECT_EQ (Ask ("StepIn"), "Action: Logout");
    EXPECT_EQ (End ().output, "16\n");
}

TEST_F (Debugger, tellsWhatWentWrong)
{
    Start ("FUNCTION Main\n"
           "  TRY\n"
           "    ReadTextFile (\"C:\\none\")\n"
           "  CATCH\n"
           "    PrintLine (5)\n"
           "  ENDTRY\n"
           "ENDFUNCTION\n");
    Read ();
    EXPECT_EQ (Go ("StepIn"), "Debug 3");
    // The failed read leads straight into the CATCH block.
    EXPECT_EQ (Go ("StepIn"), "Debug 5");
    EXPECT_THAT (Ask ("GetValue\nName: LastErrorText"), HasSubstr ("Couldn't open the input file"));
    EXPECT_EQ (Ask ("GetAllValues"), "");
    // Hanging up in the middle of a stop sets the script free, and it runs to its end.
    stream_.reset ();
    EXPECT_EQ (End ().output, "5\n");
}

TEST_F (Debugger, endsAScript)
{
    Start (steps);
    Read ();
    EXPECT_EQ (Go ("Run"), "CurrentLine 3");
    EXPECT_EQ (Answer ("Yes"), "Debug 3");
    EXPECT_EQ (Ask ("End"), "Action: Logout");
    const Outcome seen = End ();
    // An end by the debugger is no failure: nothing is printed, not even the 16, and the code is
    // 0.
    EXPECT_EQ (seen.output + seen.errors, "");
    EXPECT_EQ (seen.exitCode, 0);
}

// Whatever it says, the script does its work.
TEST_F (Debugger, losesTheScriptWhenItTalksNonsense)
{
    // An unknown action, and a known one without the name it needs.
    for (const char* const command : {"Dance", "GetValue\nValue: i"})
    {
        Start (steps);
        Read ();
        EXPECT_EQ (Ask (command), "(closed)");
        EXPECT_EQ (End ().output, "16\n");
        // The next Start creates its pipe before the old one would be replaced, and both have the
        // same name.
        server_.reset ();
    }
    Start (steps);
    Read ();
    // Only the head is sent. The program has to refuse the length itself, without waiting for the
    // text or making room for it.
    stream_->write (std::string ("\2\0\0\0\xFF\xFF\xFF\x7F", 8)); // a text of 4 GB
    EXPECT_EQ (Read (), "(closed)");
    EXPECT_EQ (End ().output, "16\n");
}

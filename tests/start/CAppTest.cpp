// The start of the program, as whoever types its name sees it.
#include "archive/CuArc.h"
#include "platform/files/drives.h"
#include "start/runProgram.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <pty.h>
#include <sys/socket.h>
#include <unistd.h>

#include <algorithm>
#include <array>
#include <iterator>

using testing::AnyOf;
using testing::HasSubstr;

namespace
{
void makeScripts ()
{
    writeText (home () / "good.qtz", "FUNCTION Main\n  PrintLine (\"Hello\")\nENDFUNCTION\n");
    writeText (home () / "broken.qtz", "FUNCTION Main\n  PrintLine (\nENDFUNCTION\n");
    writeText (home () / "failing.qtz", "FUNCTION Main\n  Throw (\"No paper\", 5)\nENDFUNCTION\n");
    writeText (home () / "helpless.qtz", "FUNCTION Main\n  PrintLine (\"Hello\")\nENDFUNCTION\n");
    // The help file belongs to helpless.qtz by its stem. That script is as sound as good.qtz, so
    // its exit code 14 comes from this address alone.
    writeText (home () / "helpless.hlp", "[Global]\nDefault=nowhere\n");
    writeText (home () / "empty.qtz", "");
    // The length has to be given: counted up to its first zero, the text would end after "ELF",
    // while with the 9 it keeps both zero bytes and the three after them. The literal is split
    // because E is a hex digit and would become part of the escape before it.
    writeText (home () / "binary.qtz", std::string_view ("\x7F"
                                                         "ELF\0\0\1\2\3",
                                                         9));
    // Both spellings exist as directories, so neither the name as typed nor the one with the
    // extension added leads to a file.
    std::filesystem::create_directory (home () / "folder.qtz");
    std::filesystem::create_directory (home () / "folder");
}

// An archive of one definition.
void makeArchive (std::string_view name, std::string_view script, std::string_view scriptName = "Velantis.qtz")
{
    // The directory is built afresh for each archive and packed as a whole. What lies in it at
    // that moment is what the archive holds.
    const std::filesystem::path source = home () / "source";
    std::filesystem::create_directory (source);
    writeText (source / scriptName, script);
    writeText (source / "data.txt", "data");
    // A failed assertion leaves this function but not the test that called it, which then goes on
    // without the archive.
    ASSERT_TRUE (CuArc::PackDirectory (platform::programPath ((home () / name).string ()),
                                       platform::programPath (source.string ())));
    // Without this, the next archive would also take in the script of the last one. headless.qvk,
    // made after good.qvk, would then have a Velantis.qtz after all and start.
    std::filesystem::remove_all (source);
}

// Nothing is left of unpacked archives.
std::ptrdiff_t temporaryFiles ()
{
    std::ptrdiff_t count = 0;
    // Counts what lies directly in a directory called Temp, at whatever depth that is found. An
    // unpacked archive therefore counts as one, however many files it has, since their parent is
    // its own directory. The iterator throws if drive_c/Users does not exist.
    for (const auto& entry : std::filesystem::recursive_directory_iterator (home () / "drive_c" / "Users"))
        count += entry.path ().parent_path ().filename () == "Temp";
    return count;
}
}

TEST (Start, endsWithTheCodeOfItsFailure)
{
    // These files serve all the cases below and are not made again in between. A command that
    // creates something must therefore bear a second run in the other language: `ln -sf` and
    // `mkdir -p` do, and the directories "gone" and "own" are removed by the commands that make
    // them.
    makeScripts ();
    makeArchive ("good.qvk", "FUNCTION Main\n  PrintLine (\"Hello\")\nENDFUNCTION\n");
    // The only script in here has a name other than Velantis.qtz, so the archive itself is whole
    // but has nothing to start with.
    makeArchive ("headless.qvk", "", "other.qtz");
    const std::string archive = readText (home () / "good.qvk");
    // Half of a good archive: its beginning is right and its end is missing.
    writeText (home () / "torn.qvk", std::string_view (archive).substr (0, archive.size () / 2));

    struct
    {
        int code;
        // The texts are fragments of the expected message. The German ones begin or stop next to
        // an umlaut, as "ltige URL" does, so they match whatever bytes the umlaut is written with.
        const char *command, *english, *german;
    } const cases[] {
        {0, "$V good.qtz", "", ""},
        {0, "$V \"$PWD/good.qtz\"", "", ""},
        {0, "$V good", "", ""},
        {0, "ln -sf /dev/stdin piped.qtz && cat good.qtz | $V piped.qtz", "", ""},
        {0, "$V good.qvk", "", ""},
        {0, "env -u QT_QPA_PLATFORM DISPLAY=:7777 $V good.qvk", "", ""},
        {1, "$V /unknown", "Unknown switch \"/unknown\"", "Unbekannter Schalter"},
        {1, "$V good.qtz /COLOR:red", "Unknown parameter \"/COLOR:red\"", "Unbekannter Parameter"},
        {5, "$V broken.qtz", "Error in line 2", "Fehler in Zeile 2"},
        {5, "$V binary.qtz", "contains an invalid 0 byte", "0-Byte"},
        {5, "$V headless.qvk", "Couldn't open the input file", "ffnen der Eingabedatei"},
        {6, "$V 'a|b.qtz'", "Path names may not contain", "Eine Pfadangabe darf keines"},
        {7, "$V missing", "missing.qtz\" with the program's main entry point", "des Programm existiert nicht"},
        {7, "$V /missing/file.qtz", "Z:\\missing\\file.qtz", "existiert nicht"},
        {7, "$V folder", "folder\" is a directory.", "ist ein Verzeichnis. Bitte geben Sie eine Datei an."},
        {7, "$V \"$PWD/folder.qtz\"", "folder.qtz\" is a directory.",
         "ist ein Verzeichnis. Bitte geben Sie eine Datei an."},
        {8, "$V failing.qtz", "No paper", "Beim Aufruf der Funktion \"Main\""},
        {8, "env -u DISPLAY -u WAYLAND_DISPLAY QT_QPA_PLATFORM=xcb $V failing.qtz", "No paper", "No paper"},
        {8,
         "sed 's/  Throw/  SILENT = True Throw/' failing.qtz >silent.qtz; QT_QPA_PLATFORM=offscreen timeout 20 $V "
         "silent.qtz",
         "No paper", "No paper"},
        {8, "$V good.qtz >/dev/full", "not complete: ", "nicht vollst"},
        {8, "env -u DISPLAY -u WAYLAND_DISPLAY QT_QPA_PLATFORM=unknown $V failing.qtz", "No paper", "No paper"},
        {8, "env -u DISPLAY -u QT_QPA_PLATFORM WAYLAND_DISPLAY=ended $V failing.qtz", "No paper", "No paper"},
        {8, "$V empty.qtz", "Undefined function \"Main\"", "Unbekannte Funktion \"Main\""},
        {7, "HERE=${PWD#/} && mkdir gone && cd gone && rmdir ../gone && $V $HERE/good.qtz", "good.qtz", "good.qtz"},
        // The program's own directory has gone, so there is no way back.
        {10, "mkdir own && cp $V own/ && exec 9<own/velantis && rm -r own && /proc/self/fd/9 good.qvk", "", ""},
        {11, "mkdir -p alone && cp $V alone/ && alone/velantis", "none of the possible wizard definition files",
         "ohne Kommandozeilenparameter aufgerufen"},
        {12, "$V torn.qvk", "torn.qvk", "torn.qvk"},
        {14, "$V helpless.qtz", "invalid URL \"nowhere\"", "ltige URL \"nowhere\""},
        {16, "$V good.qtz /CONFIGFILE:missing", "configuration values specified for the call", "Konfigurationswerte"},
        {16, "$V good.qtz /CONFIGSEC:Setup", "good.qxr", "good.qxr"},
    };
    for (const auto& one : cases)
        for (const bool isGerman : {false, true})
        {
            // The language is exported rather than put in front of the command, because many
            // commands are chains or begin with `env`. A plain prefix would reach only the first
            // program of a chain.
            const Outcome seen = run ((isGerman ? "export LC_ALL=de_DE.UTF-8; " : "export LC_ALL=en_US.UTF-8; ") +
                                      std::string (one.command));
            EXPECT_EQ (seen.exitCode, one.code) << one.command << '\n' << seen.errors;
            EXPECT_THAT (seen.errors, HasSubstr (isGerman ? one.german : one.english)) << one.command;
            // Codes 10 and 14 come with the full output: the script did its work, and what failed
            // was the way back to the vanished directory or the help. With the remaining codes
            // nothing may reach the output, which for /dev/full is so because the shell led it
            // elsewhere.
            EXPECT_EQ (seen.output, one.code == 0 || one.code == 10 || one.code == 14 ? "Hello\n" : "")
                << one.command;
            // Also holds after torn.qvk, where unpacking itself fails, and after code 10, where
            // the directory of the program no longer exists.
            EXPECT_EQ (temporaryFiles (), 0) << one.command;
        }
}

TEST (Start, namesTheFileThatKeepsItFromStarting)
{
    makeScripts ();
    // An empty registry is not the same as none: it counts as damaged, and the message has to name
    // the file.
    writeText (home () / "machine.registry", "");
    EXPECT_THAT (run ("\"$V\" good.qtz").errors, HasSubstr ("machine.registry\" is damaged."));
}

TEST (Start, takesItsDefinitionFromBesideTheProgram)
{
    makeScripts ();
    // The copy is called "job", and it is by this name that it finds job.qtz next to itself
    // without any argument.
    const std::string prepare = "mkdir own && cp $V own/job && cp good.qtz own/job.qtz && ";
    EXPECT_EQ (run (prepare + "own/job").output, "Hello\n");
    // Now both job.qjn and job.qtz lie there, and the output shows which one is preferred. The
    // second command leaves out the preparation, since its `mkdir own` would fail this time and
    // end the chain before the program starts.
    writeText (home () / "own" / "job.qjn", "FUNCTION Main\n  PrintLine (\"First\")\nENDFUNCTION\n");
    EXPECT_EQ (run ("own/job").output, "First\n");
}

TEST (Start, cleansUpWhenItIsStopped)
{
    // The script writes its log where the archive was unpacked, and the shell waits for that file.
    // When it appears, unpacking is over and the endless loop is about to begin, so the signal
    // meets a running script.
    makeArchive ("endless.qvk", "FUNCTION Main\n"
                                "  PrintLine (\"running\")\n"
                                "  LOGFILE = \"started.txt\"\n"
                                "  LogMsg (\"started\")\n"
                                "  DO\n  LOOP\n"
                                "  FINALLY\n"
                                "    PrintLine (\"put away\")\n"
                                "  ENDFINALLY\n"
                                "ENDFUNCTION\n");
    // The last one was told, as by `nohup`, not to mind that its terminal has gone.
    for (const auto& [signal, code] :
         {std::pair ("INT", 130), std::pair ("TERM", 143), std::pair ("HUP $!; sleep 0.2; kill -TERM", 143)})
    {
        // The loop looks up to 1000 times with pauses of 0.01 seconds, so it gives up after some
        // ten seconds. The text of the signal is pasted between "kill -" and " $!", which turns
        // the third one into two kills: HUP, which the trap makes the program inherit as ignored,
        // and TERM after a pause.
        const Outcome seen =
            run (std::string ("trap '' HUP; $V endless.qvk & for i in $(seq 1000); do sleep 0.01; "
                              "ls drive_c/Users/*/AppData/Local/Temp/.velantis*/started.txt >/dev/null 2>&1 && "
                              "break; done; kill -") +
                 signal + " $!; wait $!");
        // A shell reports 128 plus the number of the signal: 130 for INT, which is 2, and 143 for
        // TERM, which is 15. Had HUP ended the third run, this would be 129.
        EXPECT_EQ (seen.exitCode, code) << seen.errors;
        EXPECT_THAT (seen.output, HasSubstr ("put away"));
        EXPECT_EQ (seen.errors, "");
        EXPECT_EQ (temporaryFiles (), 0);
    }

    // Takes the place of the archive above with a script that prints without end and has nothing
    // to put away.
    makeArchive ("endless.qvk", "FUNCTION Main\n  DO\n    PrintLine (\"y\")\n  LOOP\nENDFUNCTION\n");
    // The line read from the pipe proves that the script runs and so that the archive is unpacked.
    // Descriptor 3 stays open until the kill, or the program could end earlier for want of a
    // reader. KILL cannot be caught, so this run has no chance to clean up.
    run ("mkfifo pipe; $V endless.qvk >pipe & exec 3<pipe; read -r line <&3; kill -KILL $!; wait $!");
    EXPECT_EQ (temporaryFiles (), 1) << "which the next run removes";
    // `head` leaves after one line, and the program has to notice that nobody reads any more. The
    // count after it covers two directories: its own and the one that the killed run left.
    EXPECT_EQ (run ("$V endless.qvk | head -n 1").output, "y\n");
    EXPECT_EQ (temporaryFiles (), 0);
}

// The sanitizers need more than such limits leave.
#ifndef __SANITIZE_ADDRESS__
TEST (Start, cleansUpWhenMemoryRunsOut)
{
    // Two ways to fill the memory: one list that grows by a text each round, and a chain in which
    // each structure holds the one before it, so that none can be released while the loop runs.
    const std::pair<std::string, std::string> eaters[] {
        {"text", "ls.Add (\"some text \" & i)"},
        {"structure", "{ DIM n AS STRUCT Node  n.aNext = aLast  aLast = n }"},
    };
    for (const auto& [name, statement] : eaters)
    {
        // The last line joins a text, which needs memory again just after it ran out. "True" shows
        // that the loop got through at least one round, so it was not the start that failed.
        writeText (home () / "eat.qtz", "STRUCT Node aNext AS ANY ENDSTRUCT\n"
                                        "FUNCTION Main\n"
                                        "  DIM ls AS LIST OF STRING\n"
                                        "  DIM aLast AS ANY\n"
                                        "  DIM i AS INTEGER\n"
                                        "  DO i++ " +
                                            statement +
                                            " LOOP\n"
                                            "  FINALLY\n"
                                            "    PrintLine (\"put away \" & (i > 0))\n"
                                            "  ENDFINALLY\n"
                                            "ENDFUNCTION\n");
        // `ulimit -v` counts in units of 1024 bytes, so 100000 is about 100 MB of address space.
        // Different limits make different allocations the one that fails, and the outcome must be
        // the same for all of them.
        for (const char* const kilobytes : {"100000", "130000", "150000", "200000"})
        {
            const Outcome seen = run (std::string ("ulimit -v ") + kilobytes + " && $V eat.qtz");
            // The same code as for failing.qtz: running out of memory is an error of the script
            // and not a crash, which the shell would report with a code above 128.
            EXPECT_EQ (seen.exitCode, 8) << name << kilobytes;
            EXPECT_EQ (seen.output, "put away True\n") << name << kilobytes << seen.errors;
        }
    }
}
#endif

TEST (Start, printsInOrderWhereverTheOutputLeads)
{
    // The 3 takes another way than the other numbers: it goes into a file by name, and that file
    // leads to the output itself. It stays in its place only if what was printed before has left
    // the program by then.
    writeText (home () / "order.qtz", "FUNCTION Main\n"
                                      "  PrintLine (\"1\")\n"
                                      "  PrintLine (\"2\")\n"
                                      "  WriteTextFile (\"written\", { \"3\" }, ccAppend)\n"
                                      "  PrintLine (\"4\")\n"
                                      "  PrintLine (\"5\")\n"
                                      "ENDFUNCTION\n");
    // Through the link the 3 reaches the pipe as a line of a text file, with \r\n, while printed
    // lines end with \n.
    EXPECT_EQ (run ("ln -s /dev/stdout written; $V order.qtz | cat").output, "1\n2\n3\r\n4\n5\n");
    // Now "written" is a plain file that the shell has opened for appending and the script opens
    // again by its name. The appended line ends with \n here, like the two lines already in the
    // file.
    EXPECT_EQ (run ("rm written; $V order.qtz >>written; cat written").output, "1\n2\n3\n4\n5\n");
    // With the output closed, descriptor 1 is free, and the next file to be opened would get it.
    // The printed numbers would then end up in "written", which may hold nothing but the 3. The
    // `&&` also asks for exit code 0.
    const Outcome unheard = run ("rm written; $V order.qtz >&- && cat written");
    EXPECT_EQ (unheard.output, "3\r\n") << unheard.errors;

    // What is written there does not take the place of the rest.
    writeText (home () / "stream.qtz", "FUNCTION Main\n"
                                       "  PrintLine (\"1\")\n"
                                       "  WriteTextFile (\"/dev/stdout\", { \"2\" })\n"
                                       "  PrintLine (\"3\")\n"
                                       "  AppendTextLine (\"/dev/stderr\", \"4\")\n"
                                       "  PrintLine (\"5\")\n"
                                       "ENDFUNCTION\n");
    // The 4 went to the error stream and so is missing here. KILL after 20 seconds ends a run that
    // hangs on opening its own output.
    EXPECT_EQ (run ("timeout -s KILL 20 $V stream.qtz | cat").output, "1\n2\r\n3\n5\n");
    // Both streams share one plain file. Opening it anew for the 2 must neither cut off the 1 nor
    // write over it.
    EXPECT_EQ (run ("$V stream.qtz >written 2>&1; cat written").output, "1\n2\r\n3\n4\n5\n");

    // A copy has all that was printed before.
    writeText (home () / "copy.qtz", "FUNCTION Main\n"
                                     "  PrintLine (\"1\")\n"
                                     "  PrintLine (\"2\")\n"
                                     "  PrintLine (Duplicate (5000, \"x\"))\n"
                                     "  PrintLine (\"3\")\n"
                                     "  Copy (\"written\", \"saved\")\n"
                                     "ENDFUNCTION\n");
    // The source of the copy is the file that receives the output of the program. The 3, printed
    // just before, has to be in the copy, and so does a line of 5000 characters.
    EXPECT_EQ (run ("$V copy.qtz >written; cat saved").output, "1\n2\n" + std::string (5000, 'x') + "\n3\n");
}

// Services print into a socket, which the host opens for nobody.
TEST (Start, readsAndWritesItsStreamsByNameAlsoWhereTheyAreSockets)
{
    // Uses all three streams by name with printed lines around them, so the order is put to the
    // test along with the opening.
    writeText (home () / "echo.qtz", "FUNCTION Main\n"
                                     "  PrintLine (\"1\")\n"
                                     "  WriteTextFile (\"/dev/stdout\", ReadTextFile (\"/dev/stdin\"))\n"
                                     "  AppendTextLine (\"/dev/stderr\", \"3\")\n"
                                     "  PrintLine (\"4\")\n"
                                     "ENDFUNCTION\n");
    std::array<int, 2> ends {};
    ASSERT_EQ (socketpair (AF_UNIX, SOCK_STREAM, 0, ends.data ()), 0);
    // The input is sent before the program exists. Two bytes fit into the buffer of the socket, so
    // this does not wait for a reader.
    ASSERT_EQ (write (ends[0], "2\n", 2), 2);
    // Closes one direction only: the program sees the end of its input after "2", while its
    // answers can still come back.
    ASSERT_EQ (shutdown (ends[0], SHUT_WR), 0);
    // The program inherits this end under the same number, as it was created without the
    // close-on-exec flag.
    const std::string socket = std::to_string (ends[1]);
    // bash is called by name since it takes descriptor numbers above 9 in redirections, which a
    // plain sh need not do. The program is handed over as $0, so its path needs no quoting inside
    // the command.
    const Outcome heard =
        run ("bash -c '\"$0\" echo.qtz <&" + socket + " >&" + socket + " 2>&" + socket + "' \"$V\"");
    close (ends[1]);
    std::string text (1000, '\0');
    // One read is enough, as the program has ended and all it wrote is waiting. A failed read
    // gives -1, which would become an enormous size; the maximum makes it an empty text.
    text.resize (static_cast<std::size_t> (std::max<ssize_t> (read (ends[0], text.data (), text.size ()), 0)));
    close (ends[0]);
    EXPECT_EQ (text, "1\n2\r\n3\r\n4\n") << heard.exitCode;
}

TEST (Start, endsWhenItsTerminalStandsStill)
{
    writeText (home () / "endless.qtz", "FUNCTION Main\n  DO\n    PrintLine (\"y\")\n  LOOP\nENDFUNCTION\n");
    int reader = -1, terminal = -1;
    // Nobody reads from the other end, so the endless output soon fills the buffer of the terminal
    // and the program gets stuck in a write.
    ASSERT_EQ (openpty (&reader, &terminal, nullptr, nullptr, nullptr), 0);
    const std::string name = ttyname (terminal);
    // TERM comes after half a second and KILL nine seconds later. As the status is preserved, 143
    // says that TERM was enough; a program that stays stuck would give 137.
    EXPECT_EQ (run ("timeout --preserve-status -k 9 0.5 $V endless.qtz >" + name).exitCode, 143);
    // Both ends stay open until the run is over. Closing the reader earlier would hang up the
    // terminal instead of letting it stand still.
    close (terminal);
    close (reader);
}

TEST (Start, endsWhileItWaitsForAPipe)
{
    // One script waits for data that never comes, the other for room: 200000 is more than the
    // 65536 bytes that a Linux pipe takes by default.
    for (const std::string wait : {"ReadTextFile (\"pipe\")", "WriteTextFile (\"pipe\", { Duplicate (200000) })"})
    {
        writeText (home () / "wait.qtz", "FUNCTION Main\n  WriteTextFile (\"started\", {})\n  " + wait +
                                             "\n  FINALLY PrintLine (\"put away\") ENDFINALLY\nENDFUNCTION\n");
        // Descriptor 3 holds both ends of the pipe, so opening it does not block and a reader
        // never sees its end. `kill` hits `timeout`, which passes the signal on to the program.
        // The pipe and "started" are removed for the second round, where an old "started" would
        // end the waiting too early.
        const Outcome seen = run ("mkfifo pipe; exec 3<>pipe; timeout --preserve-status -s KILL 20 $V wait.qtz & "
                                  "for i in $(seq 1000); do [ -e started ] && break; sleep 0.01; done; sleep 0.1; "
                                  "kill $!; wait $!; c=$?; rm -f pipe started; exit $c");
        EXPECT_EQ (seen.exitCode, 143) << wait << seen.errors;
        EXPECT_EQ (seen.output, "put away\n") << wait;
    }
}

TEST (Start, handsConfigurationValuesToTheScript)
{
    writeText (home () / "values.qtz", "FUNCTION Main\n"
                                       "  DIM mss AS MAP STRING TO STRING\n"
                                       "  DIM sName AS STRING\n"
                                       "  mss = GetConfigList ()\n"
                                       "  FOR EACH sName IN mss\n"
                                       "    PrintLine (sName & \"=\" & GetConfigVar (sName))\n"
                                       "  NEXT\n"
                                       "ENDFUNCTION\n");
    // Lies next to values.qtz and has its stem. Both sections give the same name a different
    // value, so the output tells which one was read.
    writeText (home () / "values.qxr", "[Config]\na=file\n[Setup]\na=set up\n");
    struct
    {
        const char *arguments, *output;
    } const cases[] {
        {"", ""},
        {R"('a=1|b=x\|y|c=C:\\dir')", "a=1\nb=x|y\nc=C:\\dir\n"},
        {R"(/CONFIG:A=1 '/CONFIGPATH:a=2|p=C:\dir\|q=/srv/x')", "A=2\np=C:\\dir\\\nq=/srv/x\n"},
        {"/CONFIGSEC:Setup", "a=set up\n"},
        {"/configfile:values.qxr", "a=file\n"},
        {"\"/CONFIGFILE:$PWD/values.qxr\" /CONFIGSEC:Setup", "a=set up\n"},
    };
    for (const auto& one : cases)
        EXPECT_EQ (run (std::string ("$V values.qtz ") + one.arguments).output, one.output) << one.arguments;
}

TEST (Start, versionsGoIntoNoDirectoryThatIsMissing)
{
    // `ls` prints the name only if the directory has come into being, so an empty output proves
    // that it was not created. Its own failure is hidden by handing on the code saved in R.
    const Outcome seen = run ("$V /MaGiC_GeTvEr_sWiTcH \"$PWD/missing/versions\"; R=$?; ls -d missing; exit $R");
    EXPECT_NE (seen.exitCode, 0);
    EXPECT_EQ (seen.output, "");
}

TEST (Start, answersWhatPeopleAskTheProgram)
{
    struct
    {
        // A fragment of the answer. Where the program writes a file instead, the command shows it
        // with `cat`, which runs only if the program succeeded.
        const char *arguments, *answer;
    } const cases[] {
        {"help", "VELANTIS [/QTZ:Wizard definition file] [/CONFIG:Configuration]\n"},
        {"'/?'", "  Default value is \"Config\".\n"},
        {"'/?'", "\n\nVELANTIS HELP SYNTAX explains"},
        {"'?' syntax", "entered as \\\". The character string \\\" is specified as \\\\\\\"."},
        {"HELP MODULE", "\n  CuArc "},
        {"/MaGiC_GeTvEr_sWiTcH \"$PWD/versions\" && cat versions", "Velantis\n1\n3\n20\n"},
        {"/CMD_OPTIONS_TO_DATAFILE:options.cfg && cat options.cfg", "[Data]\n0_CONFIGSEC=Config\n"},
    };
    for (const auto& one : cases)
    {
        const Outcome seen = run (std::string ("$V ") + one.arguments);
        EXPECT_EQ (seen.exitCode, 0) << one.arguments << seen.errors;
        std::string output = seen.output;
        // The answers differ in their line ends, so the expected texts are written with \n alone.
        std::erase (output, '\r');
        EXPECT_THAT (output, HasSubstr (one.answer)) << one.arguments;
    }
}

TEST (Start, putsLinksOnTheDesktopThatOpenThere)
{
    // On the desktop a link exists under two names: as Say.lnk, in any case, for scripts and as
    // Say.desktop for the host. Arguments given to Execute follow those stored in the link, hence
    // "Hello again". Without `gio` the script prints the second "Hello" itself, so the same
    // results hold on both kinds of host.
    writeText (home () / "link.qtz", R"(FUNCTION Main
  DIM sLink AS STRING = ccPathDesktop & "\Say.lnk"
  CreateLink (sLink, "/bin/echo", "Hello", "/usr")
  Execute (sLink, "again")
  PrintLine (ExistsFile (ccPathDesktop & "\say.LNK") & " " & ExistsFile (ccPathDesktop & "\Say.desktop"))
  IF (FindExe ("gio") <> "") Execute ("gio", "launch """ & sLink & """") ELSE PrintLine ("Hello") ENDIF
  Delete (sLink)
  PrintLine (ExistsFile (sLink))
ENDFUNCTION
)");
    // What the desktop starts is waited for by nobody.
    EXPECT_THAT (run ("HOME=$PWD/user $V link.qtz").output,
                 AnyOf ("Hello again\nTrue True\nHello\nFalse\n", "Hello again\nTrue True\nFalse\nHello\n"));
}

TEST (Start, copiesAndRenamesLinksOfTheDesktop)
{
    // Takes a link off the desktop, back into a new directory there, and to other names. Its
    // argument looks like the name of a link on purpose of the check: it has to come through all
    // this unchanged.
    writeText (home () / "links.qtz", R"(FUNCTION Main
  CreateLink (ccPathDesktop & "\Say.lnk", "/bin/echo", "kept\Say.lnk")
  Copy (ccPathDesktop & "\Say.lnk", "kept\")
  Copy ("kept\Say.lnk", ccPathDesktop & "\again\")
  Copy (ccPathDesktop & "\Say.lnk", ccPathDesktop & "\Second.lnk")
  Rename (ccPathDesktop & "\Say.lnk", ccPathDesktop & "\Third.lnk")
  DIM links AS LIST OF STRUCT ccFFind = FindAll (ccPathDesktop, "T*")
  DIM link AS STRUCT ccLink = GetLink (links[1].sName)
  PrintLine (link.sTarget & " " & link.sArguments)
ENDFUNCTION
)");
    EXPECT_EQ (run ("HOME=$PWD/user $V links.qtz").output, "Z:\\bin\\echo kept\\Say.lnk\n");
    // The form follows the place: outside the desktop the file is a .lnk, and on it, directories
    // included, a .desktop.
    for (const char* const name : {"kept/Say.lnk", "user/Desktop/again/Say.desktop", "user/Desktop/Second.desktop",
                                   "user/Desktop/Third.desktop"})
        EXPECT_TRUE (std::filesystem::exists (home () / name)) << name;
}

TEST (Start, letsScriptsWriteToTheOutputByItsName)
{
    // One line is written and one appended, and both come out as UTF-8 with \r\n, although the
    // pipe cannot be read back to see what is there.
    writeText (home () / "out.qtz", "FUNCTION Main\n  WriteTextFile (\"/dev/stdout\", { \"für\" })\n"
                                    "  AppendTextLine (\"/dev/stdout\", \"für\")\nENDFUNCTION\n");
    EXPECT_EQ (run ("timeout -k 1 20 $V out.qtz | cat").output, "f\xC3\xBCr\r\nf\xC3\xBCr\r\n");
}

TEST (Start, leavesAddressesToTheDesktop)
{
    // Stands in for the opener of the desktop and notes its first argument. The address with a
    // space is therefore complete only if it arrives as a single argument.
    writeText (home () / "xdg-open", "#!/bin/sh\necho \"$1\" >>opened\n");
    writeText (home () / "open.qtz", "FUNCTION Main\n  ShellExecute (\"smb://server/a b\")\n"
                                     "  ShellExecute (\"tel:+49123\")\nENDFUNCTION\n");
    // The directory of the test comes first in PATH, so this opener is found before a real one.
    // `cat` shows both addresses in the order of the calls.
    const Outcome seen = run ("chmod +x xdg-open; DISPLAY=:99 PATH=$PWD:$PATH $V open.qtz; cat opened");
    EXPECT_EQ (seen.output, "smb://server/a b\ntel:+49123\n") << seen.errors;
}

TEST (Start, findsLinksOfTheDesktopByTheirNamesAndNoLaunchersOfOthers)
{
    // A launcher that no script created. It has to keep its own name in each listing and survive
    // every action on links.
    const std::string theirs = "[Desktop Entry]\nType=Application\nName=Apple\nExec=/bin/true\n";
    const std::filesystem::path apple = home () / "user/Desktop/Apple.desktop";
    struct
    {
        // Links made by scripts answer to .lnk and also to a mask for .desktop, and are then
        // listed that way. Apple is found only as Apple.desktop, so deleting "App*.lnk" removes
        // App alone, and neither creating nor deleting Apple.lnk touches it.
        const char *action, *mask, *found;
    } const cases[] {
        {"", "*.lnk", " App.lnk Say.lnk"},
        {"", "a*", " App.lnk Apple.desktop"},
        {"", "SAY.LNK", " Say.lnk"},
        {"", "*.desktop", " App.desktop Apple.desktop Say.desktop"},
        {R"(Delete (sDir & "App*.lnk"))", "*", " Apple.desktop Say.lnk"},
        {R"(Delete (sDir & "Apple.lnk"))", "*", " App.lnk Apple.desktop Say.lnk"},
        {R"(CreateLink (sDir & "Apple.lnk", "/bin/echo"))", "*", " App.lnk Apple.desktop Say.lnk"},
        {R"(Copy (sDir & "*.lnk", "a\") Copy ("a\*.lnk", sDir))", "*", " App.lnk Apple.desktop Say.lnk"},
        {R"(Copy (sDir & "*.lnk", "a\") Delete (sDir & "*.lnk") Copy ("a\*.lnk", sDir))", "*.desktop",
         " App.desktop Apple.desktop Say.desktop"},
    };
    std::filesystem::create_directories (apple.parent_path ());
    for (const auto& one : cases)
    {
        // Written anew in each round, so that damage done by one action does not show up as a
        // failure of the next.
        writeText (apple, theirs);
        // The action stands between the creation of the links and the search. BREAKONERROR is
        // switched off because some actions name a link that does not exist, and the search has to
        // follow all the same.
        writeText (home () / "find.qtz", std::string (R"(FUNCTION Main
  BREAKONERROR = False
  DIM sDir AS STRING = ccPathDesktop & "\"
  DIM sFound AS STRING
  CreateLink (sDir & "App.lnk", "/bin/echo")
  CreateLink (sDir & "Say.lnk", "/bin/echo")
  )") + one.action + "\n  DIM links AS LIST OF STRUCT ccFFind = FindAll (sDir, \"" +
                                             one.mask + R"(")
  FOR i AS INTEGER = 1 TO links.GetNum ()
    sFound = sFound & " " & Replace (links[i].sName, sDir, "")
  NEXT
  PrintLine (sFound)
ENDFUNCTION
)");
        // Each name is added with a space before it, which is why the expected lists begin with
        // one.
        EXPECT_EQ (run ("HOME=$PWD/user $V find.qtz").output, one.found + std::string ("\n")) << one.action;
        EXPECT_EQ (readText (apple), theirs) << one.action;
    }
}

// As a package does it: with new files in the place of the old ones. A script may run for months.
TEST (Start, goesOnWhenTheProgramIsUpdatedMeanwhile)
{
    // 3010 does not fit into the eight bits of an exit status; only 194 would be left of it. The
    // number that the other script prints shows whether the whole code gets from one program to
    // the other.
    writeText (home () / "next.qtz", "FUNCTION Main\n  SetExitCode (3010)\nENDFUNCTION\n");
    // `mv` puts a new file in the place of the old one, while the running program keeps the old.
    // The new velantis-screen.so is a copy of /bin/true and no library, so the drawing after it
    // succeeds only with the one that belongs to the running program.
    writeText (home () / "long.qtz", R"(FUNCTION Main
  DIM picture AS GRAPHIC
  Execute ("cp", "app/velantis new")
  Execute ("mv", "new app/velantis")
  Execute ("cp", "/bin/true new")
  Execute ("mv", "new app/velantis-screen.so")
  picture.SetQrCode ("drawn")
  PrintLine (Execute ("app/velantis", "next.qtz", ccDontComplain))
ENDFUNCTION
)");
    const Outcome seen = run ("mkdir app && cp \"$V\" \"${V%/*}/velantis-screen.so\" app && app/velantis long.qtz");
    EXPECT_EQ (seen.output, "3010\n") << seen.errors;
}

// The program itself is in use and waits for the restart. With the new windows it would have none until then.
TEST (Start, keepsItsWindowsWhenAScriptReplacesTheProgram)
{
    // Here the script copies over files that are in use. They are not replaced, and the new ones
    // wait beside them with .000 at the end, the library along with the program.
    writeText (home () / "update.qtz", R"(FUNCTION Main
  Copy ("new", "app")
  PrintLine (ExistsFile ("app\velantis.000") & " " & ExistsFile ("app\velantis-screen.so.000"))
ENDFUNCTION
)");
    const Outcome seen = run ("mkdir app new && cp \"$V\" \"${V%/*}/velantis-screen.so\" app && "
                              "cp /bin/true new/velantis && cp /bin/true new/velantis-screen.so && "
                              "app/velantis update.qtz");
    EXPECT_EQ (seen.output, "True True\n") << seen.errors;
    // Changing the first line of "restart" makes the next start believe that the host has been
    // started again. That start, though of another copy of the program, puts the waiting files in
    // place, and `cmp` gives 0 if app/velantis is now the new one.
    EXPECT_EQ (
        run ("sed -i '1s/.*/an earlier start/' restart; $V help >/dev/null; cmp app/velantis new/velantis").exitCode,
        0);
}

// Programs of one directory share the windows. Those that do not run are new at once.
TEST (Start, findsItsWindowsWhereAnotherProgramHoldsUpTheirReplacement)
{
    // Drawing needs the library, so code 7 is reached only if a working one was found.
    writeText (home () / "draw.qtz", "FUNCTION Main\n  DIM picture AS GRAPHIC\n  picture.SetQrCode (\"drawn\")\n"
                                     "  SetExitCode (7)\nENDFUNCTION\n");
    writeText (home () / "update.qtz", R"(FUNCTION Main
  Copy ("new", "app")
  PrintLine (Execute ("app/other", "draw.qtz", ccDontComplain))
ENDFUNCTION
)");
    // The library in "app" is a copy of /bin/true and useless, and the real one comes with "new".
    // The running app/velantis holds up its replacement, while app/other is new and in place at
    // once, so it has to use the library that still waits.
    const Outcome seen = run ("mkdir app new && cp \"$V\" app/velantis && cp /bin/true app/velantis-screen.so && "
                              "cp \"$V\" new/other && cp \"${V%/*}/velantis-screen.so\" new && "
                              "app/velantis update.qtz");
    EXPECT_EQ (seen.output, "7\n") << seen.errors;
}

/*
 * Compares what the platform reports about the machine, its processes and its services with facts
 * the tests know or set up themselves. Processes are real children, whose details are read while
 * they run and which are ended afterwards. Services come from a directory tree built for the test,
 * so no service manager has to be running.
 */
#include "platform/machine/machine.h"

#include "platform/machine/inside/hostWork.h"
#include "platform/programs/process.h"

#include <gtest/gtest.h>

#include <filesystem>
#include <fstream>

namespace
{
namespace fs = std::filesystem;

TEST (Machine, TellsAboutItself)
{
    EXPECT_FALSE (platform::processors ().empty ());
    EXPECT_GT (platform::memoryInfo ().total, platform::memoryInfo ().available);
    EXPECT_LT (platform::startOfSystem (), platform::systemTime ());
    const auto own = platform::processDetails (platform::currentProcessId ());
    ASSERT_TRUE (own);
    EXPECT_EQ (own->path, platform::ownProgram ());
    EXPECT_GE (own->threads, 1u);
    EXPECT_GT (own->memory, 0u);
    EXPECT_LE (own->started, platform::systemTime ());
    // Above the highest process number Linux can give out.
    EXPECT_FALSE (platform::processDetails (0x7FFFFFFF));

    // The second command keeps the shell from replacing itself with sleep, which would change the
    // command line. The other arguments are empty or mix quotes and backslashes, so that only
    // exact quoting brings them back.
    const std::vector<std::string> arguments {"-c", "sleep 9; true", "", "a \"b\\\" c\\", "\\d"};
    auto process = platform::Process::start ({.program = "Z:\\bin\\sh", .arguments = arguments});
    ASSERT_TRUE (process);
    // Has to be read before the process ends, as its command line goes with it.
    const std::string line = platform::processDetails (process->id ()).value ().commandLine;
    process->end ();
    std::vector<std::string> found = platform::splitArguments (line);
    ASSERT_FALSE (found.empty ());
    // The first element is the program itself, which is not among the arguments passed.
    found.erase (found.begin ());
    EXPECT_EQ (found, arguments) << line;
}

TEST (Machine, EndsNoProgramThatHasGotTheNumberOfAnother)
{
    auto process = platform::Process::start ({.program = "Z:\\bin\\sleep", .arguments = {"9"}});
    ASSERT_TRUE (process);
    platform::ProcessInfo earlier = platform::processInfo (process->id ()).value ();
    // A number can be given out again, so the start time has to match too. One unit less stands
    // for an earlier program with the same number.
    --earlier.started;
    EXPECT_FALSE (platform::Machine ().endProcess (earlier));
    process->end ();
}

// As a service manager lays them out.
TEST (Machine, ListsServices)
{
    const fs::path root = fs::temp_directory_path () / ("services" + std::to_string (platform::currentProcessId ()));
    const auto write = [&] (const char* file, const char* text)
    {
        fs::create_directories ((root / file).parent_path ());
        std::ofstream (root / file) << text;
    };
    // The hyphen before the path is a mark for systemd, and the backslash continues the line.
    // Neither may show in the command, which is to read "/usr/sbin/cron -f".
    write ("usr/lib/systemd/system/cron.service",
           "[Unit]\nDescription=Regular jobs\n[Service]\nExecStart=-/usr/sbin/cron \\\n-f\n");
    write ("usr/lib/systemd/system/off.service", "[Unit]\nDescription=Never\n");
    // A template is no service by itself. Only its instance many@2 is listed, with %i replaced by
    // 2.
    write ("usr/lib/systemd/system/many@.service", "[Unit]\nDescription=Number %i\n");
    write ("run/systemd/units/invocation:many@2.service", "");
    write ("run/systemd/units/invocation:gone.service", ""); // unregistered while it ran
    write ("etc/systemd/system/multi-user.target.wants/cron.service", "");
    // The group of the service itself is empty; its processes are in a group below, where 812
    // comes first.
    write ("sys/fs/cgroup/system.slice/cron.service/cgroup.procs", "");
    write ("sys/fs/cgroup/system.slice/cron.service/jobs/cgroup.procs", "812\n813\n");
    EXPECT_TRUE (platform::services (root).empty ()); // nobody manages them
    // This directory is the sign that systemd is in charge, so the same tree yields services only
    // from here on.
    fs::create_directories (root / "run/systemd/system");
    // A link to /dev/null in etc masks the unit of the same name in usr/lib, which makes "off"
    // Disabled.
    fs::create_symlink ("/dev/null", root / "etc/systemd/system/off.service");

    const auto services = platform::services (root);
    // The checks by index rely on the order of names: cron, gone, many@2, off.
    ASSERT_EQ (services.size (), 4u);
    EXPECT_EQ (services[0].name, "cron");
    EXPECT_EQ (services[0].description, "Regular jobs");
    EXPECT_EQ (services[0].command, "/usr/sbin/cron -f");
    EXPECT_EQ (services[0].process, 812u);
    EXPECT_EQ (services[0].start, platform::ServiceStart::Automatic);
    // Has no unit file, so its entry among the running units is all that it is known by.
    EXPECT_EQ (services[1].name, "gone");
    EXPECT_TRUE (services[1].isRunning);
    EXPECT_EQ (services[2].name, "many@2"); // its work is done
    EXPECT_EQ (services[2].description, "Number 2");
    EXPECT_TRUE (services[2].isRunning);
    EXPECT_EQ (services[3].start, platform::ServiceStart::Disabled);
    EXPECT_FALSE (services[3].isRunning);
    fs::remove_all (root);
}
}

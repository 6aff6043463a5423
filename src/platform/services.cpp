// The services of the host, as its service manager finds them: from the files that describe them, and from the groups in
// which it runs their processes.
#include "platform/hostText.h"
#include "platform/machine.h"
#include "platform/names.h"

#include <array>
#include <charconv>
#include <map>
#include <sstream>

namespace platform
{
namespace
{
using std::filesystem::path;

constexpr std::string_view suffix = ".service";

// A file in an earlier folder hides one of the same name in a later one.
constexpr std::array folders {"etc/systemd/system", "run/systemd/system", "usr/local/lib/systemd/system",
                              "usr/lib/systemd/system", "lib/systemd/system"};

template <class Action>
void eachEntry (const path& folder, Action action)
{
    std::error_code unreadable;
    for (std::filesystem::directory_iterator entry (folder, unreadable), end; !unreadable && entry != end;
         entry.increment (unreadable))
        action (*entry);
}

void readDescription (const path& file, ServiceInfo& service)
{
    std::istringstream lines (hostText (file));
    for (std::string line; std::getline (lines, line);)
        if (line.starts_with ("Description="))
            service.description = fromHostText (line.substr (12));
        else if (line.starts_with ("ExecStart=") && service.command.empty ())
            service.command =
                fromHostText (line.substr (std::min (line.find_first_not_of ("-@:+!", 10), line.size ())));
}

ProcessId firstProcess (const path& root, const std::string& file)
{
    for (const char* groups : {"sys/fs/cgroup/system.slice", "sys/fs/cgroup/systemd/system.slice"})
    {
        const std::string text = hostText (root / groups / file / "cgroup.procs");
        ProcessId id = 0;
        if (std::from_chars (text.data (), text.data () + text.size (), id).ec == std::errc ())
            return id;
    }
    return 0;
}
}

std::vector<ServiceInfo> services (const std::string& hostRoot)
{
    const path root = hostRoot;
    std::error_code unreadable;
    if (!std::filesystem::exists (root / "run/systemd/system", unreadable))
        return {};

    std::map<std::string, ServiceInfo> found;
    for (const char* folder : folders)
        eachEntry (root / folder,
                   [&] (const std::filesystem::directory_entry& entry)
                   {
                       const std::string file = entry.path ().filename ().string ();
                       std::error_code ignored;
                       const bool isOff =
                           entry.is_symlink (ignored) && read_symlink (entry.path (), ignored) == "/dev/null";
                       const bool isService = file.ends_with (suffix) && !file.ends_with ("@.service");
                       if (!isService || found.contains (file) || (entry.is_symlink (ignored) && !isOff))
                           return;
                       ServiceInfo& service = found[file];
                       service.name = fromHostName (file.substr (0, file.size () - suffix.size ()));
                       service.process = firstProcess (root, file);
                       if (isOff)
                           service.start = ServiceStart::Disabled;
                       else
                           readDescription (entry.path (), service);
                   });

    // What starts with the system is linked into the folder of the state that wants it.
    for (const char* folder : folders)
        eachEntry (root / folder,
                   [&] (const std::filesystem::directory_entry& wanting)
                   {
                       if (wanting.path ().extension () == ".wants")
                           eachEntry (wanting.path (),
                                      [&] (const std::filesystem::directory_entry& entry)
                                      {
                                          const auto service = found.find (entry.path ().filename ().string ());
                                          if (service != found.end () &&
                                              service->second.start != ServiceStart::Disabled)
                                              service->second.start = ServiceStart::Automatic;
                                      });
                   });
    std::vector<ServiceInfo> result;
    for (auto& [file, service] : found)
        result.push_back (std::move (service));
    return result;
}
}

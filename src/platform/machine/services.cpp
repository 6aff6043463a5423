// The services of the host, as its service manager finds them: from the files that describe them, from the groups in
// which it runs their processes, and from the marks that it keeps for whatever is active.
//
// A file "name@.service" describes any number of services. Those that somebody wants, or that are active, are listed.
#include "platform/inside/hostText.h"
#include "platform/machine/machine.h"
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

constexpr std::string_view suffix = ".service", activeMark = "invocation:";

// A file in an earlier folder hides one of the same name in a later one.
constexpr std::array folders {"run/systemd/transient", "etc/systemd/system",           "run/systemd/system",
                              "run/systemd/generator", "usr/local/lib/systemd/system", "usr/lib/systemd/system",
                              "lib/systemd/system",    "run/systemd/generator.late"};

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
    for (std::string line, next; std::getline (lines, line);)
    {
        while (line.ends_with ('\\') && std::getline (lines, next)) // goes on there
            line.replace (line.size () - 1, 1, next);
        if (line.starts_with ("Description="))
            service.description = fromHostText (line.substr (12));
        else if (line.starts_with ("ExecStart=") && service.command.empty ())
            service.command =
                fromHostText (line.substr (std::min (line.find_first_not_of ("-@:+!", 10), line.size ())));
    }
}

// The first process of each service that has any. It may stand in a group below the service's own.
void findProcesses (const path& group, std::string service, std::map<std::string, ProcessId>& found)
{
    if (group.extension () == suffix)
        service = group.filename ().string ();
    const std::string text = service.empty () ? "" : hostText (group / "cgroup.procs");
    ProcessId id = 0;
    std::from_chars (text.data (), text.data () + text.size (), id);
    if (id != 0)
        found.try_emplace (service, id);
    eachEntry (group,
               [&] (const std::filesystem::directory_entry& entry)
               {
                   std::error_code gone;
                   if (entry.is_directory (gone))
                       findProcesses (entry.path (), service, found);
               });
}

// By the names of their files. Files for many services, as "job@.service", are no services themselves.
struct Found
{
    std::map<std::string, ServiceInfo> services, templates;
};

void addDescribed (const path& root, Found& found)
{
    for (const char* folder : folders)
        eachEntry (root / folder,
                   [&] (const std::filesystem::directory_entry& entry)
                   {
                       const std::string file = entry.path ().filename ().string ();
                       std::error_code ignored;
                       const bool isLink = entry.is_symlink (ignored);
                       const path target = isLink ? read_symlink (entry.path (), ignored) : entry.path ();
                       const bool isOff = target == "/dev/null", isOtherName = !isOff && target.filename () != file;
                       if (!file.ends_with (suffix) || isOtherName)
                           return;
                       const std::string name = file.substr (0, file.size () - suffix.size ());
                       const auto [place, isNew] = name.ends_with ('@') ? found.templates.try_emplace (name)
                                                                        : found.services.try_emplace (file);
                       if (!isNew)
                           return;
                       ServiceInfo& service = place->second;
                       service.name = fromHostText (name);
                       if (isOff)
                           service.start = ServiceStart::Disabled;
                       else
                           readDescription (entry.path (), service);
                   });
}

// For a service that a file for many describes, as "job@daily": the part behind the sign takes the place of "%i".
void addInstance (Found& found, const std::string& file)
{
    const std::size_t sign = file.find ('@');
    const auto known = sign == file.npos ? found.templates.end () : found.templates.find (file.substr (0, sign + 1));
    if (known == found.templates.end () || !file.ends_with (suffix) || found.services.contains (file))
        return;
    ServiceInfo& service = found.services[file] = known->second;
    service.name = fromHostText (file.substr (0, file.size () - suffix.size ()));
    const std::string instance = service.name.substr (service.name.find ('@') + 1);
    for (std::string* const text : {&service.description, &service.command})
        for (std::size_t at = 0; (at = text->find ('%', at)) != text->npos; ++at)
            if (const char c = (*text)[at + 1]; c == 'i' || c == 'I')
            {
                text->replace (at, 2, instance);
                at += instance.size () - 1;
            }
}

// What starts with the system is linked into the folder of the state that wants it.
void markAutomatic (const path& root, Found& found)
{
    const auto mark = [&] (const std::filesystem::directory_entry& entry)
    {
        const std::string file = entry.path ().filename ().string ();
        addInstance (found, file);
        const auto service = found.services.find (file);
        if (service != found.services.end () && service->second.start != ServiceStart::Disabled)
            service->second.start = ServiceStart::Automatic;
    };
    for (const char* folder : folders)
        eachEntry (root / folder,
                   [&] (const std::filesystem::directory_entry& wanting)
                   {
                       if (wanting.path ().extension () == ".wants")
                           eachEntry (wanting.path (), mark);
                   });
}

void markRunning (const path& root, Found& found)
{
    eachEntry (root / "run/systemd/units",
               [&] (const std::filesystem::directory_entry& entry)
               {
                   const std::string mark = entry.path ().filename ().string ();
                   if (!mark.starts_with (activeMark))
                       return;
                   const std::string file = mark.substr (activeMark.size ());
                   addInstance (found, file);
                   if (!file.ends_with (suffix))
                       return;
                   ServiceInfo& service = found.services[file]; // also one that was unregistered meanwhile
                   service.name = fromHostText (file.substr (0, file.size () - suffix.size ()));
                   service.isRunning = true;
               });
}
}

std::vector<ServiceInfo> services (const std::string& hostRoot)
{
    const path root = hostRoot;
    std::error_code unreadable;
    if (!std::filesystem::exists (root / "run/systemd/system", unreadable))
        return {};

    Found found;
    addDescribed (root, found);
    markAutomatic (root, found);
    markRunning (root, found);
    std::map<std::string, ProcessId> processes;
    for (const char* groups : {"sys/fs/cgroup/system.slice", "sys/fs/cgroup/systemd/system.slice"})
        findProcesses (root / groups, {}, processes);

    std::vector<ServiceInfo> result;
    for (auto& [file, service] : found.services)
    {
        if (const auto process = processes.find (file); process != processes.end ())
            service.process = process->second;
        service.isRunning |= service.process != 0;
        result.push_back (std::move (service));
    }
    return result;
}
}

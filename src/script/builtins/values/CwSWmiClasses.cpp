// The classes that the store knows, each a table: the name of a property, and where its value comes from.
#include "script/builtins/values/CwSWmiStore.h"

#include "base/CuFormat.h"
#include "base/CuListText.h"
#include "files/CuFindExecutable.h"
#include "platform/desktop/session.h"
#include "platform/files/drives.h"
#include "platform/machine/host.h"
#include "platform/machine/machine.h"
#include "platform/users/accounts.h"
#include "system/CuOsVersion.h"

#include <algorithm>

namespace
{
using namespace CwSWmiStore;

// --- values ---

CwSVariant text (std::string_view value)
{
    return value.empty () ? CwSVariant () : CwSVariant (std::string (value));
}

template <std::integral Number>
CwSVariant number (Number value)
{
    return static_cast<std::int64_t> (value);
}

template <class Number>
CwSVariant number (const std::optional<Number>& value, std::uint64_t unit = 1)
{
    return value ? number (*value / unit) : CwSVariant ();
}

// 20240305080509.000000+060: the time here, and how many minutes it is ahead of UTC.
CwSVariant time (const std::optional<platform::FileTime>& utc)
{
    const auto local = utc ? platform::toLocalTime (*utc) : std::nullopt;
    const auto parts = local ? platform::calendarOf (*local) : std::nullopt;
    if (!parts)
        return {};
    constexpr CuSpec two {2, CuSpec::ZeroFill}, three {3, CuSpec::ZeroFill}, four {4, CuSpec::ZeroFill};
    const int offset = platform::zoneOffset (*utc);
    return CuFormat ("[*][*][*][*][*][*].[*]000[*][*]", four, parts->year, two, parts->month, two, parts->day, two,
                     parts->hour, two, parts->minute, two, parts->second, three, parts->millisecond,
                     offset < 0 ? '-' : '+', three, std::abs (offset));
}

// --- tables ---

template <class Source>
struct Property
{
    std::string_view name;
    CwSVariant (*read) (const Source& source);
};

template <class Source>
Class makeClass (std::string_view name, std::string_view key, std::vector<Property<Source>> properties,
                 std::vector<Source> (*sources) (), std::vector<Method> methods = {})
{
    Class made {name, key, {}, {}, std::move (methods)};
    for (const Property<Source>& property : properties)
        made.properties.push_back (property.name);
    made.objects = [name, key, properties, sources]
    {
        std::vector<Object> objects;
        for (const Source& source : sources ())
        {
            Object object {FindClass (name), {}, {}};
            for (const Property<Source>& property : properties)
                object.properties.Set (property.name, property.read (source));
            const CwSVariant id = *object.properties.Find (key);
            const bool isNumber = std::holds_alternative<std::int64_t> (id);
            const std::string quoted = CuJoinEscaped ({TextOf (id)}, '"', '\\');
            object.path = CuFormat (isNumber ? "[*].[*]=[*]" : "[*].[*]=\"[*]\"", name, key, quoted);
            objects.push_back (std::move (object));
        }
        return objects;
    };
    return made;
}

// --- the system and the computer ---

struct System
{
    const CuOsRecord& os = CuOsInfo ();
    platform::SystemTable table = platform::systemTable ();
    platform::MemoryInfo memory = platform::memoryInfo ();
    platform::MachineInfo machine = platform::machineInfo ();
    std::vector<platform::ProcessorInfo> processors = platform::processors ();

    std::string Name () const
    {
        const auto names = CuOsNameTable ();
        const auto found = std::ranges::find (names, os.code, &CuOsName::code);
        return found == names.end () ? "" : found->displayName;
    }
};

std::vector<System> thisSystem ()
{
    return std::vector<System> (1);
}

Status shutDown (platform::ShutDownKind kind, Values& results)
{
    const bool done = platform::host ().shutDown (kind, platform::ShutDownMode::Normal);
    results.Set ("ReturnValue", number (done ? 0 : platform::lastError ()));
    return Status::Done;
}

Class operatingSystem ()
{
    constexpr std::uint64_t kilobyte = 1024;
    return makeClass<System> (
        "Win32_OperatingSystem", "Name",
        {{"Name", [] (const System& s) { return text (s.Name ()); }},
         {"Caption", [] (const System& s) { return text (s.Name ()); }},
         {"Version",
          [] (const System& s) { return text (CuFormat ("[*].[*].[*]", s.os.major, s.os.minor, s.os.build)); }},
         {"BuildNumber", [] (const System& s) { return text (std::to_string (s.os.build)); }},
         {"CSDVersion", [] (const System& s) { return text (s.os.servicePack); }},
         {"ProductType", [] (const System& s) { return number (static_cast<int> (s.table.productType)); }},
         {"OSArchitecture", [] (const System& s) { return text (s.table.is64Bit ? "64-bit" : "32-bit"); }},
         {"CSName", [] (const System&) { return text (platform::computerName ()); }},
         {"LastBootUpTime", [] (const System&) { return time (platform::startOfSystem ()); }},
         {"LocalDateTime", [] (const System&) { return time (platform::systemTime ()); }},
         {"TotalVisibleMemorySize", [] (const System& s) { return number (s.memory.total, kilobyte); }},
         {"FreePhysicalMemory", [] (const System& s) { return number (s.memory.available, kilobyte); }},
         {"SizeStoredInPagingFiles", [] (const System& s) { return number (s.memory.swapTotal, kilobyte); }},
         {"FreeSpaceInPagingFiles", [] (const System& s) { return number (s.memory.swapFree, kilobyte); }}},
        thisSystem,
        {{"Reboot",
          {},
          [] (auto&, auto&, Values& results) { return shutDown (platform::ShutDownKind::Restart, results); }},
         {"Shutdown", {}, [] (auto&, auto&, Values& results) {
              return shutDown (platform::ShutDownKind::ShutDown, results);
          }}});
}

Class computerSystem ()
{
    return makeClass<System> ("Win32_ComputerSystem", "Name",
                              {{"Name", [] (const System&) { return text (platform::computerName ()); }},
                               {"Domain", [] (const System& s) { return text (s.machine.domain); }},
                               {"Manufacturer", [] (const System& s) { return text (s.machine.maker); }},
                               {"Model", [] (const System& s) { return text (s.machine.model); }},
                               {"UserName", // who sits before it; nobody is known to a program that nobody sees
                                [] (const System&)
                                {
                                    const platform::Account user = platform::programAccount ();
                                    return platform::isInteractive () ? text (user.domain + '\\' + user.name)
                                                                      : CwSVariant ();
                                }},
                               {"TotalPhysicalMemory", [] (const System& s) { return number (s.memory.total); }},
                               {"NumberOfProcessors", [] (const System& s) { return number (s.processors.size ()); }},
                               {"NumberOfLogicalProcessors",
                                [] (const System& s)
                                {
                                    std::uint32_t threads = 0;
                                    for (const platform::ProcessorInfo& processor : s.processors)
                                        threads += processor.threads.value_or (0);
                                    return number (threads);
                                }}},
                              thisSystem);
}

struct Processor : platform::ProcessorInfo
{
    std::size_t number;
};

std::vector<Processor> processors ()
{
    std::vector<Processor> numbered;
    for (const platform::ProcessorInfo& processor : platform::processors ())
        numbered.push_back ({processor, numbered.size ()});
    return numbered;
}

Class processor ()
{
    return makeClass<Processor> (
        "Win32_Processor", "DeviceID",
        {{"DeviceID", [] (const Processor& p) { return text ("CPU" + std::to_string (p.number)); }},
         {"Name", [] (const Processor& p) { return text (p.name); }},
         {"Manufacturer", [] (const Processor& p) { return text (p.maker); }},
         {"NumberOfCores", [] (const Processor& p) { return number (p.cores); }},
         {"NumberOfLogicalProcessors", [] (const Processor& p) { return number (p.threads); }},
         {"CurrentClockSpeed", [] (const Processor& p) { return number (p.clock); }},
         {"MaxClockSpeed", [] (const Processor& p) { return number (p.highestClock); }}},
        processors);
}

// --- disks ---

struct Disk
{
    std::string name; // "C:"
    std::optional<platform::DiskSpace> space;
};

std::vector<Disk> disks ()
{
    std::vector<Disk> found;
    for (char letter = 'A'; letter <= 'Z'; ++letter)
        if (platform::driveMask () >> (letter - 'A') & 1)
        {
            const std::string name {letter, ':'};
            found.push_back ({name, platform::diskSpace (name + '\\')});
        }
    return found;
}

Class logicalDisk ()
{
    return makeClass<Disk> (
        "Win32_LogicalDisk", "DeviceID",
        {{"DeviceID", [] (const Disk& d) { return text (d.name); }},
         {"Name", [] (const Disk& d) { return text (d.name); }},
         {"Caption", [] (const Disk& d) { return text (d.name); }},
         {"DriveType",
          [] (const Disk& d) { return number (static_cast<int> (platform::driveType (d.name + '\\'))); }},
         {"Size", [] (const Disk& d) { return d.space ? number (d.space->total) : CwSVariant (); }},
         {"FreeSpace", [] (const Disk& d) { return d.space ? number (d.space->freeForCaller) : CwSVariant (); }},
         {"FileSystem", [] (const Disk&) { return CwSVariant (); }},
         {"VolumeName", [] (const Disk&) { return CwSVariant (); }}},
        disks);
}

// --- processes ---

struct Program : platform::ProcessInfo, platform::ProcessDetails
{
};

std::vector<Program> programs ()
{
    std::vector<Program> found;
    for (const platform::ProcessInfo& process :
         platform::processes ().value_or (std::vector<platform::ProcessInfo> ()))
        if (const auto details = platform::processDetails (process.id)) // unless it has ended meanwhile
            found.push_back ({process, *details});
    return found;
}

std::optional<platform::ProcessInfo> processOf (const Object& object)
{
    const std::optional<CwSVariant> id = object.Get ("ProcessId");
    const auto* const value = id ? std::get_if<std::int64_t> (&*id) : nullptr;
    return value ? platform::processInfo (static_cast<platform::ProcessId> (*value)) : std::nullopt;
}

// What the methods of processes return.
constexpr int successful = 0, accessDenied = 2, pathNotFound = 9, invalidParameter = 21;

Status createProcess (const Object&, const Values& parameters, Values& results)
{
    const auto* const line = std::get_if<std::string> (parameters.Find ("CommandLine"));
    results.Set ("ProcessId", {});
    if (!line || line->empty ())
    {
        results.Set ("ReturnValue", number (invalidParameter));
        return Status::Done;
    }
    CuStuff::CmdLineParts parts = CuStuff::SplitCmdLine (*line);
    if (!parts.found || parts.program.find ('\\') == parts.program.npos) // a name without its path, as in "sleep 5"
    {
        const std::string_view words = CuTrim (*line);
        const std::size_t end = std::min (words.find (' '), words.size ());
        if (parts.program.empty ())
            parts = {std::string (words.substr (0, end)), std::string (words.substr (end))};
        parts.program = CuStuff::FindExecutable (parts.program, CuStuff::FindQuietly).value_or ("");
    }
    const auto process = platform::Process::start ({.program = parts.program,
                                                    .arguments = platform::splitArguments (parts.parameters),
                                                    .inheritStreams = false});
    results.Set ("ProcessId", process ? number (process->id ()) : CwSVariant ());
    results.Set ("ReturnValue", number (process                                                   ? successful
                                        : platform::lastError () == platform::error::accessDenied ? accessDenied
                                                                                                  : pathNotFound));
    return Status::Done;
}

Status terminateProcess (const Object& object, const Values&, Values& results)
{
    const auto process = processOf (object);
    if (!process)
        return Status::NotFound;
    results.Set ("ReturnValue", number (platform::host ().endProcess (*process) ? successful : accessDenied));
    return Status::Done;
}

Status ownerOfProcess (const Object& object, const Values&, Values& results)
{
    const auto process = processOf (object);
    if (!process)
        return Status::NotFound;
    results.Set ("User", text (process->owner.name));
    results.Set ("Domain", text (process->owner.domain));
    results.Set ("ReturnValue", number (successful));
    return Status::Done;
}

Class process ()
{
    return makeClass<Program> ("Win32_Process", "Handle",
                               {{"Handle", [] (const Program& p) { return text (std::to_string (p.id)); }},
                                {"ProcessId", [] (const Program& p) { return number (p.id); }},
                                {"Name", [] (const Program& p) { return text (p.file); }},
                                {"Caption", [] (const Program& p) { return text (p.file); }},
                                {"ExecutablePath", [] (const Program& p) { return text (p.path); }},
                                {"CommandLine", [] (const Program& p) { return text (p.commandLine); }},
                                {"ParentProcessId", [] (const Program& p) { return number (p.parent); }},
                                {"CreationDate", [] (const Program& p) { return time (p.ProcessDetails::started); }},
                                {"ThreadCount", [] (const Program& p) { return number (p.threads); }},
                                {"WorkingSetSize", [] (const Program& p) { return number (p.memory); }},
                                {"UserModeTime", [] (const Program& p) { return number (p.userTime); }},
                                {"KernelModeTime", [] (const Program& p) { return number (p.systemTime); }}},
                               programs,
                               {{"Create", {"CommandLine"}, createProcess, true},
                                {"Terminate", {"Reason"}, terminateProcess},
                                {"GetOwner", {}, ownerOfProcess}});
}

// --- services and the network ---

Class service ()
{
    using Service = platform::ServiceInfo;
    return makeClass<Service> (
        "Win32_Service", "Name",
        {{"Name", [] (const Service& s) { return text (s.name); }},
         {"DisplayName", [] (const Service& s) { return text (s.description.empty () ? s.name : s.description); }},
         {"PathName", [] (const Service& s) { return text (s.command); }},
         {"State", [] (const Service& s) { return text (s.isRunning ? "Running" : "Stopped"); }},
         {"Started", [] (const Service& s) { return CwSVariant (s.isRunning); }},
         {"ProcessId", [] (const Service& s) { return number (s.process); }},
         {"StartMode",
          [] (const Service& s)
          {
              return text (s.start == platform::ServiceStart::Automatic  ? "Auto"
                           : s.start == platform::ServiceStart::Disabled ? "Disabled"
                                                                         : "Manual");
          }}},
        [] { return platform::services (); });
}

struct Adapter : platform::AdapterInfo
{
    std::size_t number;
};

std::vector<Adapter> adapters ()
{
    std::vector<Adapter> numbered;
    for (const platform::AdapterInfo& adapter : platform::networkAdapters ())
        if (!adapter.isLoopback)
            numbered.push_back ({adapter, numbered.size ()});
    return numbered;
}

Class networkAdapter ()
{
    return makeClass<Adapter> ("Win32_NetworkAdapter", "DeviceID",
                               {{"DeviceID", [] (const Adapter& a) { return text (std::to_string (a.number)); }},
                                {"Name", [] (const Adapter& a) { return text (a.name); }},
                                {"NetConnectionID", [] (const Adapter& a) { return text (a.name); }},
                                {"MACAddress", [] (const Adapter& a) { return text (a.hardwareAddress); }},
                                {"Speed", [] (const Adapter& a) { return number (a.speed); }},
                                {"NetEnabled", [] (const Adapter& a) { return CwSVariant (a.isUp); }}},
                               adapters);
}

Class networkAdapterConfiguration ()
{
    return makeClass<Adapter> ("Win32_NetworkAdapterConfiguration", "Index",
                               {{"Index", [] (const Adapter& a) { return number (a.number); }},
                                {"Description", [] (const Adapter& a) { return text (a.name); }},
                                {"MACAddress", [] (const Adapter& a) { return text (a.hardwareAddress); }},
                                {"IPEnabled", [] (const Adapter& a) { return CwSVariant (!a.addresses.empty ()); }},
                                {"IPAddress", [] (const Adapter& a)
                                 { return a.addresses.empty () ? CwSVariant () : CwSVariant (a.addresses); }}},
                               adapters);
}
}

const std::vector<CwSWmiStore::Class>& CwSWmiStore::Classes ()
{
    static const std::vector<Class> classes {
        operatingSystem (), computerSystem (), processor (),      logicalDisk (),
        process (),         service (),        networkAdapter (), networkAdapterConfiguration ()};
    return classes;
}

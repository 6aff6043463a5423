/*
 * Gathers facts about the machine and its processes from the text files that the kernel offers
 * under /proc and /sys, and its network adapters from getifaddrs. Small helpers trim texts, read
 * numbers and split files into names and values; each public function picks the names it knows and
 * converts their units. Nothing is kept between calls, so every call reads anew and the order of
 * calls does not matter. A value that is missing or unreadable mostly leaves its field empty
 * instead of making the whole call fail.
 */
#include "platform/machine/machine.h"

#include "platform/files/drives.h"
#include "platform/inside/hostText.h"
#include "platform/names.h"

#include <arpa/inet.h>
#include <ifaddrs.h>
#include <net/if.h>
#include <unistd.h>

#include <algorithm>
#include <charconv>
#include <map>
#include <memory>
#include <sstream>
#include <string_view>
#include <utility>

namespace platform
{
namespace
{
// The result points into `text` and must not outlive it. Text of nothing but white space needs its
// own case, since substr throws for a start at npos.
std::string_view trimmed (std::string_view text)
{
    constexpr std::string_view white = " \t\r\n";
    const std::size_t first = text.find_first_not_of (white);
    return first == text.npos ? std::string_view () : text.substr (first, text.find_last_not_of (white) - first + 1);
}

std::string lineOf (const std::filesystem::path& file)
{
    // The whole file is taken, not just its first line, and loses the white space at both ends,
    // such as the final line break.
    return fromHostText (trimmed (hostText (file)));
}

// The whole number at the start of a text.
template <class Number>
std::optional<Number> numberIn (std::string_view text)
{
    // from_chars does not skip white space itself. It stops at the first character that does not
    // fit, so "16384 kB" gives 16384 and "2400.125" gives 2400; no digits, or a number too large
    // for the type, give nothing.
    text = trimmed (text);
    Number number = 0;
    return std::from_chars (text.data (), text.data () + text.size (), number).ec == std::errc ()
               ? std::optional (number)
               : std::nullopt;
}

// Calls `entry` for each line "name : value".
template <class Entry>
void eachEntry (const std::filesystem::path& file, char separator, Entry entry)
{
    // A line is cut at its first separator, later ones stay in the value, and lines without one
    // are skipped. Both views point into `line`, so `entry` must copy what it wants to keep.
    std::istringstream lines (hostText (file));
    for (std::string line; std::getline (lines, line);)
        if (const std::size_t end = line.find (separator); end != line.npos)
            entry (trimmed (std::string_view (line).substr (0, end)),
                   trimmed (std::string_view (line).substr (end + 1)));
}

// An argument in a command line, as splitArguments finds it there.
std::string inLine (const std::string& argument)
{
    // An empty argument needs quotation marks, too, or it would vanish from the line.
    if (!argument.empty () && argument.find_first_of (" \t\"") == argument.npos)
        return argument;
    std::string text = "\"";
    std::size_t backslashes = 0; // before the next character
    for (const char c : argument)
    {
        // Backslashes count as special only before a quotation mark. Those already written are
        // doubled and one more is added for the mark itself: two of them and a mark become five
        // and a mark.
        if (c == '"')
            text.append (backslashes + 1, '\\');
        backslashes = c == '\\' ? backslashes + 1 : 0;
        text += c;
    }
    return text.append (backslashes, '\\') + '"';
}
}

MachineInfo machineInfo ()
{
    const std::filesystem::path folder = "/sys/class/dmi/id";
    const std::string domain = lineOf ("/proc/sys/kernel/domainname");
    // The kernel says "(none)" where no domain has been set.
    return {lineOf (folder / "sys_vendor"), lineOf (folder / "product_name"), domain == "(none)" ? "" : domain};
}

bool startsWithUefi ()
{
    std::error_code ignored;
    return std::filesystem::exists ("/sys/firmware/efi", ignored);
}

std::vector<ProcessorInfo> processors ()
{
    // The host lists every thread; those of one socket have the same number.
    std::map<std::string, ProcessorInfo> sockets;
    // Collects the lines of one thread until the next "processor" line begins another.
    ProcessorInfo thread;
    std::string socket;
    // The first thread of a socket gives its name, cores and clock; later ones only raise the
    // count. Where the host names no "physical id", all threads share the empty key and count as
    // one socket.
    const auto add = [&]
    {
        if (const auto [known, isNew] = sockets.emplace (socket, thread); isNew)
            known->second.threads = 1;
        else
            ++*known->second.threads;
    };
    // At the first "processor" line there is no finished thread to add yet.
    bool begun = false;
    eachEntry ("/proc/cpuinfo", ':',
               [&] (std::string_view name, std::string_view value)
               {
                   if (name == "processor" && std::exchange (begun, true))
                       add ();
                   if (name == "processor")
                       thread = {}, socket.clear ();
                   else if (name == "model name")
                       thread.name = fromHostText (value);
                   else if (name == "vendor_id")
                       thread.maker = fromHostText (value);
                   else if (name == "physical id")
                       socket = value;
                   else if (name == "cpu cores")
                       thread.cores = numberIn<std::uint32_t> (value);
                   else if (name == "cpu MHz")
                       thread.clock = numberIn<std::uint32_t> (value);
               });
    // No further "processor" line follows the last thread, so it is added here.
    if (begun)
        add ();

    // In kHz, so 3600000 becomes 3600 MHz. The value of the first processor is used for all
    // sockets.
    const auto highest = numberIn<std::uint32_t> (hostText ("/sys/devices/system/cpu/cpu0/cpufreq/cpuinfo_max_freq"));
    std::vector<ProcessorInfo> result;
    for (auto& [id, processor] : sockets)
    {
        if (highest)
            processor.highestClock = *highest / 1000;
        result.push_back (std::move (processor));
    }
    return result;
}

MemoryInfo memoryInfo ()
{
    MemoryInfo memory;
    eachEntry ("/proc/meminfo", ':',
               [&] (std::string_view name, std::string_view value)
               {
                   std::optional<std::uint64_t>* const wanted = name == "MemTotal"       ? &memory.total
                                                                : name == "MemAvailable" ? &memory.available
                                                                : name == "SwapTotal"    ? &memory.swapTotal
                                                                : name == "SwapFree"     ? &memory.swapFree
                                                                                         : nullptr;
                   // The files give kilobytes: 16384 kB becomes 16777216 bytes. A swap of 0 is
                   // kept as 0, unlike a missing line, which leaves nothing.
                   const auto kilobytes = wanted ? numberIn<std::uint64_t> (value) : std::nullopt;
                   if (kilobytes)
                       *wanted = *kilobytes * 1024;
               });
    eachEntry ("/proc/self/status", ':',
               [&] (std::string_view name, std::string_view value)
               {
                   if (const auto kilobytes = name == "VmSize" ? numberIn<std::uint64_t> (value) : std::nullopt)
                       memory.ownAddresses = *kilobytes * 1024;
               });
    return memory;
}

std::optional<FileTime> startOfSystem ()
{
    std::optional<FileTime> start;
    eachEntry ("/proc/stat", ' ',
               [&] (std::string_view name, std::string_view value)
               {
                   // Whole seconds since 1970.
                   if (const auto seconds = name == "btime" ? numberIn<std::int64_t> (value) : std::nullopt)
                       start = fileTimeOfUnix (*seconds);
               });
    return start;
}

std::vector<AdapterInfo> networkAdapters ()
{
    ifaddrs* list = nullptr;
    if (getifaddrs (&list) != 0)
        return failHost (), std::vector<AdapterInfo> ();
    // Frees the list on every way out; names and addresses read below point into it.
    const std::unique_ptr<ifaddrs, void (*) (ifaddrs*)> owner (list, freeifaddrs);

    std::vector<AdapterInfo> adapters;
    // The list has an entry for each address, so an adapter can come up several times. The first
    // entry creates its record, and later ones add only their addresses.
    for (const ifaddrs* each = list; each; each = each->ifa_next)
    {
        const std::string_view label = each->ifa_name; // further addresses of "eth0" may stand under "eth0:1"
        const std::string hostName (label.substr (0, label.find (':'))), name = fromHostText (hostName);
        auto adapter = std::ranges::find (adapters, name, &AdapterInfo::name);
        if (adapter == adapters.end ())
        {
            const std::filesystem::path folder = std::filesystem::path ("/sys/class/net") / hostName;
            AdapterInfo info {name, lineOf (folder / "address")};
            std::ranges::transform (info.hardwareAddress, info.hardwareAddress.begin (),
                                    [] (char c) { return c >= 'a' && c <= 'f' ? static_cast<char> (c - 32) : c; });
            // The host may give -1 where it knows no speed. Otherwise 1000 megabits become
            // 1000000000 bits.
            if (const auto megabits = numberIn<std::int64_t> (hostText (folder / "speed")); megabits && *megabits > 0)
                info.speed = *megabits * 1'000'000;
            info.isUp = each->ifa_flags & IFF_UP;
            info.isLoopback = each->ifa_flags & IFF_LOOPBACK;
            adapter = adapters.insert (adapters.end (), std::move (info));
        }
        // Stays empty for entries without an address or of another family, so an adapter without
        // IP addresses is still listed.
        char text[INET6_ADDRSTRLEN] = "";
        if (each->ifa_addr && each->ifa_addr->sa_family == AF_INET)
            inet_ntop (AF_INET, &reinterpret_cast<const sockaddr_in*> (each->ifa_addr)->sin_addr, text, sizeof text);
        else if (each->ifa_addr && each->ifa_addr->sa_family == AF_INET6)
            inet_ntop (AF_INET6, &reinterpret_cast<const sockaddr_in6*> (each->ifa_addr)->sin6_addr, text,
                       sizeof text);
        if (*text)
            adapter->addresses.emplace_back (text);
    }
    return adapters;
}

std::optional<ProcessDetails> processDetails (ProcessId id)
{
    const std::filesystem::path folder = "/proc/" + std::to_string (id);
    const std::string file = hostProgram (folder);
    std::istringstream arguments (givenText (folder, "cmdline"));
    const std::string status = hostText (folder / "stat"); // last: tells whether the others were still there
    const std::size_t end = status.rfind (')');            // behind the name, which may hold anything
    if (end == status.npos)
        return fail (error::invalidParameter), std::nullopt;

    // Field 3, the state, comes first.
    std::istringstream text (status.substr (end + 1));
    // Fields 3 to 24, so field n stands at n - 3. One that is missing or no plain number counts as
    // 0.
    std::vector<std::string> fields (22);
    for (std::string& field : fields)
        text >> field;
    const auto field = [&] (int number) { return numberIn<std::uint64_t> (fields[number - 3]).value_or (0); };
    const auto ticks = static_cast<std::uint64_t> (sysconf (_SC_CLK_TCK));
    // With 100 ticks a second, one tick is 100000 units of 100 ns, and 250 ticks are 2.5 seconds.
    const auto time = [&] (std::uint64_t count) { return count * (unitsPerSecond / ticks); };

    if (field (23) == 0) // without memory it is a thread of the host's kernel, or has ended
        return fail (error::invalidParameter), std::nullopt;
    ProcessDetails details;
    details.parent = static_cast<ProcessId> (field (4));
    details.userTime = time (field (14));
    details.systemTime = time (field (15));
    details.threads = static_cast<std::uint32_t> (field (20));
    // The host counts this field in pages.
    details.memory = field (24) * static_cast<std::uint64_t> (sysconf (_SC_PAGESIZE));
    // Field 22 counts ticks since the system started, so without that start the time stays
    // unknown.
    if (const std::optional<FileTime> start = startOfSystem ())
        details.started = *start + time (field (22));

    if (!file.empty ())
        details.path = programPath (file);
    // A zero byte ends each argument. As inLine never returns an empty text, even an empty first
    // argument is followed by a blank.
    for (std::string argument; std::getline (arguments, argument, '\0');)
        details.commandLine += (details.commandLine.empty () ? "" : " ") + inLine (fromHostText (argument));
    return details;
}
}

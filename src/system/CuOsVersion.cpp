#include "system/CuOsVersion.h"

#include "base/CuFail.h"
#include "base/CuStr.h"
#include "platform/error.h"
#include "platform/registry/registry.h"
#include "system/CuRegistryFile.h"

#include <algorithm>
#include <charconv>
#include <initializer_list>

namespace
{
struct Edition
{
    int code;
    std::initializer_list<std::uint32_t> productTypes;
};

struct Release
{
    std::uint32_t major, minor, firstBuild;
    int workstation, server;
    std::initializer_list<Edition> workstationEditions, serverEditions;
};

// clang-format off
// Of two releases with the same number the later one comes first.
const Release releases[] = {
    {10, 0, 22000, 17000, 19000, {{17050, {4, 10, 14, 15, 27, 38, 41, 70, 72, 84, 125, 126, 129, 130}},
                                  {17020, {48, 49, 69, 103}},
                                  {17010, {98, 99, 100, 101}},
                                  {17040, {121, 122}},
                                  {17030, {161, 162}}}, {}},
    {10, 0, 0, 14000, 0, {{14030, {4, 10, 14, 15, 27, 38, 41, 70, 72, 84, 125, 126, 129, 130}},
                          {14020, {48, 49, 69, 103}},
                          {14010, {98, 99, 100, 101}},
                          {14040, {121, 122}}}, {}},
    {6, 3, 0, 12010, 13010, {}, {}},
    {6, 2, 0, 12000, 13000, {}, {}},
    {6, 1, 0, 10000, 11000, {{10050, {1, 28, 71}},
                             {10020, {2, 5, 67}},
                             {10030, {3, 26, 68}},
                             {10060, {4, 27, 70}},
                             {10010, {11, 47, 66}},
                             {10040, {48, 49, 69}}},
                            {{11040, {7, 36}},
                             {11090, {8, 37}},
                             {11060, {10, 38}},
                             {11080, {12, 39}},
                             {11030, {13, 40}},
                             {11050, {14, 41}},
                             {11070, {15}},
                             {11020, {17}},
                             {11010, {33}}}},
    {6, 0, 0, 8000, 9000, {{8040, {1, 28, 71}},
                           {8010, {2, 5, 67}},
                           {8020, {3, 26, 68}},
                           {8050, {4, 27, 70}},
                           {8030, {6, 16}}},
                          {{9020, {7, 36}},
                           {9050, {8, 37}},
                           {9030, {10, 38}},
                           {9040, {15}},
                           {9010, {17}}}},
    {5, 2, 0, 6300, 7100, {}, {}},
    {5, 1, 0, 6200, CuUnknownNewOs, {}, {}},
    {5, 0, 0, 5100, 5200, {}, {}},
    {4, 0, 0, 4200, 4400, {}, {}},
};
// clang-format on

int serverOfReleaseId (std::uint32_t releaseId)
{
    if (releaseId <= 1808)
        return 15000;
    return releaseId == 1809 ? 16000 : releaseId == 2009 ? 18000 : CuUnknownNewOs;
}

int codeOf (const platform::SystemTable& system, std::uint32_t releaseId)
{
    const auto release = std::find_if (std::begin (releases), std::end (releases),
                                       [&] (const Release& one) {
                                           return one.major == system.major && one.minor == system.minor &&
                                                  system.build >= one.firstBuild;
                                       });
    if (release == std::end (releases))
        return CuUnknownNewOs;
    const bool isWorkstation = system.productType == platform::ProductType::Workstation;
    if (!isWorkstation && release->server == 0)
        return serverOfReleaseId (releaseId);
    for (const Edition& edition : isWorkstation ? release->workstationEditions : release->serverEditions)
        if (std::find (edition.productTypes.begin (), edition.productTypes.end (), system.edition) !=
            edition.productTypes.end ())
            return edition.code;
    return isWorkstation ? release->workstation : release->server;
}

namespace registry = platform::registry;
constexpr registry::Place key {registry::Root::localMachine, registry::View::program,
                               "Software\\Microsoft\\Windows NT\\CurrentVersion"};

// The steps have numbers, which the messages about them show.
void readReleaseId (CuOsRecord& record)
{
    const auto failed = [&record] (const CuText& pattern, auto... arguments)
    { record.releaseIdError = CuFormat (pattern, arguments...).substr (0, 255); };
    const CuText failure {"Fehler #[*] beim Ermitteln der Release-Id; Windows-Fehlercode [*].",
                          "Error #[*] while retrieving the release id; windows error code [*]."};

    if (!registry::canOpen (key))
        return failed (failure, 1, platform::lastError ());
    const auto value = registry::readValue (key, "ReleaseId");
    if (!value)
        return platform::lastError () == platform::error::fileNotFound ? void ()
                                                                       : failed (failure, 2, platform::lastError ());
    constexpr std::uint32_t text = 1, number = 4;
    if (value->type == number && value->data.size () == 4)
    {
        for (int i = 3; i >= 0; --i)
            record.releaseId = record.releaseId << 8 | static_cast<unsigned char> (value->data[i]);
        return;
    }
    if (value->type != text)
        return failed ({"Fehler #[*] beim Ermitteln der Release-Id; unerwarteter Datentyp [*]/[*].",
                        "Error #[*] while retrieving the release id; unexpected data type [*]/[*]."},
                       6, value->type, value->data.size ());
    const std::string whole = value->data.substr (0, value->data.find ('\0'));
    const std::string_view digits = CuSkipWhite (whole);
    std::uint32_t releaseId = 0;
    const auto [end, error] = std::from_chars (digits.data (), digits.data () + digits.size (), releaseId);
    if (end != digits.data () + digits.size ())
        return failed ({"Fehler #[*] beim Ermitteln der Release-Id; ungültiger Wert \"[*]\".",
                        "Error #[*] while retrieving the release id; invalid value \"[*]\"."},
                       5, whole);
    record.releaseId = releaseId;
}
}

CuOsRecord CuDetectOs (const platform::SystemTable& system)
{
    CuOsRecord record;
    record.major = system.major;
    record.minor = system.minor;
    record.build = system.build;
    record.productType = system.edition;
    record.processorBits = system.is64Bit && system.major >= 6 ? 64 : 32;
    record.servicePack = system.servicePack;
    if (system.major >= 10)
        readReleaseId (record);
    record.code = codeOf (system, record.releaseId);
    return record;
}

const CuOsRecord& CuOsInfo ()
{
    static const CuOsRecord record = CuDetectOs (platform::systemTable ());
    return record;
}

bool CuReportOsError ()
{
    const std::string& error = CuOsInfo ().releaseIdError;
    if (error.empty ())
        return true;
    if (!registry::canOpen (key))
        CuExplainRegistry (key, platform::lastError ());
    return CuFail (13410, error);
}

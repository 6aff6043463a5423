#include "system/CuOsVersion.h"

#include "platform/registry/registry.h"

#include <gtest/gtest.h>

#include <algorithm>

namespace
{
int codeOf (std::uint32_t major, std::uint32_t minor, std::uint32_t build, int type, std::uint32_t edition)
{
    platform::SystemTable system;
    system.major = major;
    system.minor = minor;
    system.build = build;
    system.productType = static_cast<platform::ProductType> (type);
    system.edition = edition;
    return CuDetectOs (system).code;
}

CuOsRecord withReleaseId (std::uint32_t type, std::string_view data)
{
    namespace registry = platform::registry;
    registry::writeValue (
        {registry::Root::localMachine, registry::View::program, "Software\\Microsoft\\Windows NT\\CurrentVersion"},
        "ReleaseId", type, data);
    platform::SystemTable server;
    server.productType = platform::ProductType::Server;
    return CuDetectOs (server);
}
}

TEST (CuOsVersion, knowsReleasesAndEditions)
{
    EXPECT_EQ (CuOsInfo ().code, 14020);
    EXPECT_EQ (CuOsInfo ().processorBits, 64);
    EXPECT_EQ (CuOsInfo ().releaseId, 2009u);
    EXPECT_TRUE (CuReportOsError ());
    EXPECT_EQ (codeOf (10, 0, 22000, 1, 48), 17020);
    EXPECT_EQ (codeOf (10, 0, 26100, 3, 7), 19000);
    EXPECT_EQ (codeOf (6, 1, 7601, 1, 48), 10040);
    EXPECT_EQ (codeOf (6, 1, 7601, 3, 99), 11000);
    EXPECT_EQ (codeOf (6, 0, 6002, 2, 17), 9010);
    EXPECT_EQ (codeOf (11, 0, 1, 1, 48), CuUnknownNewOs);

    const auto names = CuOsNameTable ();
    EXPECT_EQ (names.size (), 77u);
    EXPECT_STREQ (std::ranges::find (names, 14020, &CuOsName::code)->displayName, "Windows 10 Pro");
}

TEST (CuOsVersion, tellsServersByTheirReleaseId)
{
    EXPECT_EQ (withReleaseId (1, std::string_view ("1809\0", 5)).code, 16000);
    EXPECT_EQ (withReleaseId (4, std::string_view ("\xD9\x07\0\0", 4)).code, 18000);
    EXPECT_EQ (withReleaseId (1, "2004").code, CuUnknownNewOs);
    const CuOsRecord broken = withReleaseId (1, "1809x");
    EXPECT_EQ (broken.code, 15000);
    EXPECT_EQ (broken.releaseIdError, "Error #5 while retrieving the release id; invalid value \"1809x\".");
}

// What scripts see of the system: one table, whatever machine the program runs on.
//
// Definitions ask for versions and editions and choose their way by the answer, so the answer is a system that they
// know. The variable VELANTIS_SYSTEM changes the table: version, product type, edition and release id, separated by
// blanks, for example "10.0.17763 3 7 1809". What it leaves out stays as it is here.
#pragma once

#include <cstdint>
#include <string>

namespace platform
{
enum class ProductType : std::uint32_t
{
    Workstation = 1,
    DomainController = 2,
    Server = 3
};

struct SystemTable
{
    std::uint32_t major = 10, minor = 0, build = 19045;
    ProductType productType = ProductType::Workstation;
    std::uint32_t edition = 48;
    std::string servicePack;
    std::string releaseId = "2009";
    bool is64Bit = true;
    bool programIs32Bit = true; // so that there are two views of the registry and of the system directory
    bool isArm = false;
};

const SystemTable& systemTable ();
}

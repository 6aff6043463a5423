#include "programs/CwVuxDeployService.h"

#include "base/CuStr.h"

#include <algorithm>

using Field = CwVuxSchema::Field;

const Field* CwVuxSchema::Find (unsigned id) const noexcept
{
    return id - 1 < fields.size () ? &fields[id - 1] : nullptr;
}

unsigned CwVuxSchema::IdOf (std::string_view name) const noexcept
{
    const auto found =
        std::ranges::find_if (fields, [&] (const Field& field) { return CuStrIEqual (field.name, name); });
    return found == fields.end () ? 0 : static_cast<unsigned> (found - fields.begin () + 1);
}

constexpr Field NamedObjectFields[] = {{"id"}, {"_displayName"}};
const CwVuxSchema CwVux::NamedObject {NamedObjectFields};

constexpr Field SoftwareDetectionFields[] = {{"id"},         {"_displayName"},         {"detectionId"}, {"created"},
                                             {"lastAccess"}, {"uninstallScriptGroup"}, {"needsReboot"}};
const CwVuxSchema CwVux::SoftwareDetection {SoftwareDetectionFields};

constexpr Field NetworkLocationFields[] = {{"intAdSite"}, {"intIPv4"}, {"intIPv6"}, {"extCustomer"},
                                           {"extIPv4"},   {"extIPv6"}, {"extDNS"},  {"incomplete"}};
const CwVuxSchema CwVux::NetworkLocation {NetworkLocationFields};

constexpr Field UserValueFields[] = {{"name"}, {"value"}, {"type"}};
const CwVuxSchema CwVux::UserValue {UserValueFields};

constexpr Field AssignedPackageFields[] = {{"id"},        {"packageVersion"}, {"status"},
                                           {"notBefore"}, {"delayedByUser"},  {"secured"}};
const CwVuxSchema CwVux::AssignedPackage {AssignedPackageFields};

constexpr Field AssignedPatchFields[] = {{"id"},       {"downloaded"},  {"installed"},   {"rollback"},
                                         {"approved"}, {"installTime"}, {"c2rStartTime"}};
const CwVuxSchema CwVux::AssignedPatch {AssignedPatchFields};

constexpr Field DetectedSoftwareFields[] = {{"id"}, {"managed"}, {"uninstall"}, {"notBefore"}};
const CwVuxSchema CwVux::DetectedSoftware {DetectedSoftwareFields};

constexpr Field OneTimeActionFields[] = {{"id"}, {"executionCount"}, {"lastExecution"}, {"lastSuccess"}};
const CwVuxSchema CwVux::OneTimeAction {OneTimeActionFields};

constexpr Field LogEntryFields[] = {{"type"},   {"severity"}, {"id"},       {"status"}, {"message"},
                                    {"source"}, {"user"},     {"computer"}, {"time"}};
const CwVuxSchema CwVux::LogEntry {LogEntryFields};

constexpr Field InventoryResultFields[] = {{"id"}, {"lastExecuted"}, {"result"}};
const CwVuxSchema CwVux::InventoryResult {InventoryResultFields};

constexpr Field ComputerFields[] = {{"id"},
                                    {"_displayName"},
                                    {"customer"},
                                    {"domain"},
                                    {"name"},
                                    {"fqdn"},
                                    {"description"},
                                    {"clientUsers"},
                                    {"userInfo"},
                                    {"os"},
                                    {"lastSeen"},
                                    {"timeZone"},
                                    {"assignedPackages", &CwVux::AssignedPackage},
                                    {"assignedPatches", &CwVux::AssignedPatch},
                                    {"detectedSoftware", &CwVux::DetectedSoftware},
                                    {"oneTimeActions", &CwVux::OneTimeAction},
                                    {"log", &CwVux::LogEntry},
                                    {"isLocked"},
                                    {"wuaRebootPending"},
                                    {"runtimeVersion"},
                                    {"clientInfo", &CwVux::NetworkLocation},
                                    {"externalId"},
                                    {"userValues"},
                                    {"clientProperties", &CwVux::UserValue},
                                    {"inventoryResults", &CwVux::InventoryResult},
                                    {"clientAction"},
                                    {"clientActionTime"},
                                    {"programId"},
                                    {"fullInstallPhase"},
                                    {"note"},
                                    {"autoMaintenanceEnd"}};
const CwVuxSchema CwVux::Computer {ComputerFields};

constexpr Field CustomerFields[] = {{"id"}, {"_displayName"}, {"name"}, {"description"}, {"referenceNumber"}};
const CwVuxSchema CwVux::Customer {CustomerFields};

constexpr Field CommandFields[] = {{"type"}, {"object"}, {"configuration"}, {"description"}};
const CwVuxSchema CwVux::Command {CommandFields};

constexpr Field GroupFields[] = {{"id"},
                                 {"_displayName"},
                                 {"type"},
                                 {"name"},
                                 {"description"},
                                 {"parent"},
                                 {"computers"},
                                 {"commands", &CwVux::Command},
                                 {"allowUserChange"},
                                 {"userValues", &CwVux::UserValue},
                                 {"customer"},
                                 {"membershipExpression"},
                                 {"scriptPatch"},
                                 {"onEnterActions"},
                                 {"onLeaveActions"}};
const CwVuxSchema CwVux::Group {GroupFields};

constexpr Field InstallationFields[] = {{"type"}, {"serialNumber"}, {"computer"}, {"object"}, {"externalSource"}};
const CwVuxSchema CwVux::Installation {InstallationFields};

constexpr Field SerialNumberFields[] = {{"serialNumber"}, {"maxCount"}};
const CwVuxSchema CwVux::SerialNumber {SerialNumberFields};

constexpr Field EntitlementFields[] = {{"id"},
                                       {"_displayName"},
                                       {"name"},
                                       {"description"},
                                       {"products"},
                                       {"inventoryModules"},
                                       {"scriptGroups"},
                                       {"maxInstallations"},
                                       {"hardCap"},
                                       {"allowAutoUpdate"},
                                       {"installations", &CwVux::Installation},
                                       {"serialNumbers", &CwVux::SerialNumber},
                                       {"log", &CwVux::LogEntry},
                                       {"customer"}};
const CwVuxSchema CwVux::Entitlement {EntitlementFields};

constexpr Field ChangeStampFields[] = {{"source"}, {"user"}, {"computer"}, {"time"}};
const CwVuxSchema CwVux::ChangeStamp {ChangeStampFields};

constexpr Field PackageFields[] = {{"id"},
                                   {"_displayName"},
                                   {"key"},
                                   {"product"},
                                   {"productGuid"},
                                   {"configuration"},
                                   {"relativePath"},
                                   {"ccPackageGuid"},
                                   {"description"},
                                   {"version"},
                                   {"build"},
                                   {"lastChange", &CwVux::ChangeStamp},
                                   {"isUserDefined"},
                                   {"userValues", &CwVux::UserValue},
                                   {"customers"},
                                   {"autoUpdateExcludedCustomers"},
                                   {"epcReady"},
                                   {"noAutoUpdateAll"},
                                   {"noAutoUpdateCustomers"},
                                   {"totalSize"},
                                   {"deleteLock"},
                                   {"internalNote"},
                                   {"finishers"}};
const CwVuxSchema CwVux::Package {PackageFields};

constexpr Field ProductFields[] = {{"id"},
                                   {"_displayName"},
                                   {"guid"},
                                   {"productVersion"},
                                   {"deployVersion"},
                                   {"scriptGroup"},
                                   {"category"},
                                   {"manufacturer"},
                                   {"name"},
                                   {"version"},
                                   {"sortVersion"},
                                   {"rebootInstall"},
                                   {"rebootUninstall"},
                                   {"durationInstall"},
                                   {"durationUninstall"},
                                   {"installRequired"},
                                   {"download"},
                                   {"unskippable"},
                                   {"epcReady"},
                                   {"epcDownload"},
                                   {"oneTimeActionUserDefined"},
                                   {"dpointReplicationHighPriority"},
                                   {"dpointReplicationImmediate"},
                                   {"requiresLicence"},
                                   {"lanOnly"},
                                   {"oneTimeActionPortal"},
                                   {"os"},
                                   {"architectures"},
                                   {"userValues", &CwVux::UserValue},
                                   {"internalNote"},
                                   {"isUserDefined"}};
const CwVuxSchema CwVux::Product {ProductFields};

constexpr Field UserFields[] = {{"id"},          {"_displayName"}, {"customer"},  {"domain"},     {"account"},
                                {"displayName"}, {"description"},  {"timestamp"}, {"externalId"}, {"userValues"}};
const CwVuxSchema CwVux::User {UserFields};

constexpr Field PatchFields[] = {{"id"},
                                 {"_displayName"},
                                 {"uniqueId"},
                                 {"revisionNumber"},
                                 {"type"},
                                 {"categories"},
                                 {"changeTime"},
                                 {"firstTimeReported"},
                                 {"reportedByOs"},
                                 {"prePostpatchScript"},
                                 {"superseded"},
                                 {"neededForInstallation"},
                                 {"unusedSince"},
                                 {"log", &CwVux::LogEntry},
                                 {"description"},
                                 {"releaseNotes"},
                                 {"supportUrl"},
                                 {"kbArticleIds"},
                                 {"supersededUpdates"}};
const CwVuxSchema CwVux::Patch {PatchFields};

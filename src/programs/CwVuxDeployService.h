// The records of the software-deployment service: which fields each type has, and what lies in them.
//
// A field is known by its number, which is its place in the record and counts from 1, or by its name.
#pragma once

#include <span>
#include <string_view>

struct CwVuxSchema
{
    struct Field
    {
        std::string_view name;
        const CwVuxSchema* records = nullptr; // of the records that are the field's values
    };

    std::span<const Field> fields;

    // Nothing, or 0, for a field that the record does not have. Names count without regard to case.
    const Field* Find (unsigned id) const noexcept;
    unsigned IdOf (std::string_view name) const noexcept;
};

namespace CwVux
{
// Many types are only an id and the name to show: NamedObject serves them all.
extern const CwVuxSchema NamedObject, SoftwareDetection, NetworkLocation, UserValue, AssignedPackage, AssignedPatch,
    DetectedSoftware, OneTimeAction, LogEntry, InventoryResult, Computer, Customer, Command, Group, Installation,
    SerialNumber, Entitlement, ChangeStamp, Package, Product, User, Patch;
}

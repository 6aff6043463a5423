// Lists in one text, such as a search path: parts with one character between them.
#pragma once

#include <string>
#include <string_view>

enum class CwSPartsEdit
{
    Remove,
    AddAtEnd,
    AddAtFront
};

// Takes each of the given parts out of the list, where it stands first and without regard to case; to add them then
// puts them in their new place. Empty parts are dropped.
std::string EditStringParts (std::string_view list, std::string_view parts, std::string_view delimiter,
                             CwSPartsEdit edit);

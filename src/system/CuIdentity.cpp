#include "system/CuIdentity.h"

#include "base/CuFail.h"

std::optional<std::string> CuStuff::GetComputerName (bool report)
{
    std::string name = platform::computerName ();
    if (!name.empty () || !report)
        return name;
    CuFail (10632,
            {"Fehler beim Ermitteln des Computernamens: [*]", "Could not determine the actual computer name: [*]"},
            CuText ("Der ermittelter Name ist leer.", "The computer name is empty."));
    return std::nullopt;
}

#include "system/CuRegistryFile.h"

#include "base/CuFail.h"
#include "platform/files/drives.h"

void CuExplainRegistry (const platform::registry::Place& key, platform::ErrorCode reason)
{
    const std::string file = platform::programPath (platform::registry::fileOf (key));
    if (reason == platform::error::registryDamaged)
        CuFail (0,
                {"Die Datei \"[*]\" ist beschädigt. Ersetzen Sie sie durch eine Sicherung, oder löschen Sie sie: "
                 "Dann beginnen die Einstellungen darin von vorn.",
                 "The file \"[*]\" is damaged. Replace it by a backup, or delete it: the settings in it then begin "
                 "anew."},
                file);
    else if (reason == platform::error::accessDenied)
        CuFail (0, {"Die Datei \"[*]\" dürfen Sie nicht lesen.", "You may not read the file \"[*]\"."}, file);
}

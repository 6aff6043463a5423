#include "system/CuRegistryFile.h"

#include "base/CuFail.h"
#include "platform/files/drives.h"

void CuExplainRegistry (const platform::registry::Place& key, platform::ErrorCode reason)
{
    const std::string file = platform::programPath (platform::registry::fileOf (key));
    if (reason == platform::error::registryDamaged)
        CuFail (0,
                {"Die Datei \"[*]\" ist beschädigt. Ersetzen Sie sie durch eine Sicherung, oder löschen Sie sie: "
                 "Dann sind die Einstellungen darin verloren.",
                 "The file \"[*]\" is damaged. Replace it with a backup, or delete it: the settings in it are then "
                 "lost."},
                file);
    else if (reason == platform::error::accessDenied)
        CuFail (0, {"Die Datei \"[*]\" dürfen Sie nicht lesen.", "You may not read the file \"[*]\"."}, file);
    else if (reason == platform::registry::lockFailed)
        CuFail (0,
                {"Das Laufwerk der Datei \"[*]\" unterstützt keine Sperren, daher kann sie nicht geändert werden. "
                 "Setzen Sie die Variable VELANTIS_HOME auf ein Verzeichnis dieses Computers.",
                 "The drive of the file \"[*]\" does not support locks, so it cannot be changed. Set the variable "
                 "VELANTIS_HOME to a directory of this computer."},
                file);
}

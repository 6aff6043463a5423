#include "files/CuReplaceFile.h"

#include "base/CuMsgSink.h"
#include "files/CuDrive.h"
#include "files/CuPath.h"
#include "platform/files.h"
#include "system/CuFileInfo.h"

bool CuFile::ReplaceContent (std::string_view path, std::string_view bytes)
{
    constexpr int retries = 20;
    constexpr std::uint32_t pause = 250;
    const auto full = CuPath::FullPath (path);
    if (!full || !CuDrive::PrepareCreate (path, true))
        return false;
    const auto view = full->View ();
    bool ok = platform::replaceFile (full->text, bytes);
    for (int i = 0; i < retries && !ok && platform::lastError () == platform::error::sharingViolation; ++i)
    {
        CuStuff::Sleep (pause);
        ok = platform::replaceFile (full->text, bytes);
    }
    return ok || CuFail (10303, {"Fehler beim Schreiben der Datei \"[*]\": [*]", "Couldn't write file \"[*]\": [*]"},
                         path, CuSysError ("WriteFile"));
}

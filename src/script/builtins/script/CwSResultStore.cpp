#include "script/builtins/script/CwSResultStore.h"

#include "base/CuFail.h"
#include "base/CuStr.h"
#include "settings/CwReg.h"
#include "time/CuDateText.h"

std::optional<std::string> GetResultStoreKey (std::int64_t category)
{
    if (category == 1)
        return "HKLM\\Software\\Morvane\\QTZ\\StoreResultMsg\\vuxDeployPackageExec";
    CuFail (14761, {"Ungültige Kategorie [*].", "Invalid category [*]."}, category);
    return std::nullopt;
}

bool StoreResultMessage (std::int64_t category, std::int64_t code, std::string_view text, bool isError)
{
    const std::optional<std::string> key = GetResultStoreKey (category);
    if (!key)
        return false;
    const auto stored = [&] (std::string_view entry)
    {
        const CuMsgSuppress quiet;
        return CwReg::GetString (*key, entry).value_or ("");
    };

    platform::registry::WriteBurst turn; // the four belong together, and no program's message is lost
    turn.hold ({.root = platform::registry::Root::localMachine, .subkey = {}});
    std::string message (text);
    const std::string oldCode = stored ("Code"), oldMessage = stored ("Msg");
    if (!oldCode.empty () || !oldMessage.empty ())
        message = CuFormat ("[*]\n--- [*] ---------------------------\nCode [*]: [*]", text, stored ("DateTime"),
                            oldCode, oldMessage);
    const bool hadError = isError || CuStrIEqual (stored ("ErrFlag"), "y");
    return CuRegSetStr (*key, "DateTime", CuStuff::FormatDateTime (0, CuDateMode::Points)) &&
           CuRegSetStr (*key, "Code", std::to_string (code)) && CuRegSetStr (*key, "Msg", message) &&
           CuRegSetStr (*key, "ErrFlag", hadError ? "y" : "n") &&
           (turn.finish () || CuFail (10520, "[*]", CuSysError ("RegSetValueEx")));
}

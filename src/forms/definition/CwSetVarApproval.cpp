// Whether the handlers of a definition may leave the sandbox: because its source vouches for it, because it bears the
// stamp of somebody who looked at it, or because the administration service knows it.
//
// What has been approved is the file. Placeholders may have put other things into the text that the form is made of,
// even handlers; then its handlers stay in the sandbox, unless they are those of the file.
#include "base/CuFail.h"
#include "files/CuFile.h"
#include "files/CuPath.h"
#include "forms/definition/CwSetVarParser.h"
#include "programs/CwAdmService.h"
#include "settings/CuCrypt.h"
#include "settings/CuSettings.h"
#include "settings/CwCfgFile.h"
#include "ui/windows/CuDataDialog.h"

#include <charconv>

namespace
{
constexpr const char* controlSection = "__Control";

struct Stamp
{
    std::uint32_t checksum;
    bool isWide; // made of the texts in UTF-16
};

std::optional<Stamp> readStamp (std::string_view text)
{
    constexpr std::string_view wide = "2:";
    const bool isWide = text.starts_with (wide);
    if (isWide)
        text.remove_prefix (wide.size ());
    const auto plain = CuCrypt::DecryptString (text, CuBuiltinKey (CuKey::Stamp));
    constexpr std::size_t digits = 8;
    if (!plain || plain->size () <= digits)
        return {};
    std::uint32_t checksum = 0;
    const auto [end, error] = std::from_chars (plain->data (), plain->data () + digits, checksum, 16);
    return error == std::errc () && end == plain->data () + digits ? std::optional<Stamp> ({checksum, isWide})
                                                                   : std::nullopt;
}
}

bool CwSetVarParser::Approve ()
{
    const bool isSealed = CuSealedForms::IsThere ();
    result_.isApproved_ = source_.IsApproved () || (!isSealed && HasValidStamp ());
    return isSealed || result_.isApproved_ || !config_->HasEntry (controlSection, "LeaveSandbox") || AskService ();
}

bool CwSetVarDefinition::IsStamped (const CwCfgFile& config)
{
    const std::string text = config.GetValue (controlSection, "__Data");
    const auto stamp = text.empty () ? std::nullopt : readStamp (text);
    return stamp && config.Checksum (stamp->isWide, controlSection) == stamp->checksum;
}

bool CwSetVarParser::HasValidStamp () const
{
    if (CwSetVarDefinition::IsStamped (*config_))
        return true;
    const CuMsgSuppress quiet;
    CwCfgFile file;
    return config_->HasEntry (controlSection, "__Data") && !source_.FileName ().empty () &&
           file.OpenFile (source_.FileName ()) && CwSetVarDefinition::IsStamped (file) &&
           HasHandlersOf (source_.FileName ());
}

bool CwSetVarParser::HasHandlersOf (std::string_view file) const
{
    const auto text = CuFile::ReadAllLines (file);
    return text &&
           CwSetVarDefinition::CollectHandlers (*text) == CwSetVarDefinition::CollectHandlers (source_.Text ());
}

bool CwSetVarParser::AskService ()
{
    int choice = 0;
    if (!config_->GetEntryOneOf (controlSection, "LeaveSandbox", "ZRP", choice, -1))
        return false;
    if (choice < 0)
        return true;
    const std::string& file = source_.FileName ();
    if (file.empty ())
        return CuFail (10841,
                       {"Für Data-Dialoge, die nicht als Datei vorliegen, kann keine ZRP-Freischaltung ermittelt "
                        "werden.",
                        "Data dialogs that are not read from a file cannot request ZRP approval."});
    constexpr std::uint32_t patience = 1000;
    const auto path = CuPath::FullPathWide (file);
    result_.isApproved_ = path && HasHandlersOf (file) && CwAdmService::IsFileApproved (*path, patience);
    if (result_.isApproved_)
        return true;
    if (!CwAdmService::IsAvailable ())
        CuFail (0, {"Der Morvane Administrations-Dienst ist auf dem lokalen Rechner momentan nicht verfügbar.",
                    "The Morvane administration service is currently unavailable on the local machine."});
    return CuFail (10841,
                   {"Für die Data-Datei \"[*]\" liegt keine ZRP-Freischaltung vor.",
                    "The is not ZRP approval for data file \"[*]\"."},
                   file);
}

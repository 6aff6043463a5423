#include "forms/definition/CwSetVarDefinition.h"

#include "base/CuStr.h"
#include "base/CuText.h"
#include "settings/CuCrypt.h"
#include "settings/CwCfgFile.h"

#include <algorithm>

CwSetVarDefinition::CwSetVarDefinition (std::string_view keyText, CuEnvelope keyMode) : keyMode_ (keyMode)
{
    if (!keyText.empty ())
        key_ = CuCrypt::EncryptText ({}, keyText, keyMode).value_or ("");
}

bool CwSetVarDefinition::Read (CwSetVarSource& source, std::string_view mainSection, const LoadOptions& options)
{
    mainSection_ = mainSection;
    const std::shared_ptr<CwCfgFile> config = source.OpenConfig ();
    if (!config)
        return false;
    PrepareTabPages (*config);
    if (!ParseDefinition (source, config))
        return false;

    if (!options.helpFile.empty ())
    {
        helpFile_ = options.helpFile;
        helpTopic_ = options.helpTopic.empty () ? "." : options.helpTopic;
    }
    return true;
}

void CwSetVarDefinition::Clear ()
{
    variables_.clear ();
    tabPages_.clear ();
    messages_.Clear ();
    unread_.clear ();
    isApproved_ = false;
    tabListRatio_ = 0;
    for (std::string* const text :
         {&mainSection_, &definitionFile_, &dialogIcon_, &helpFile_, &helpTopic_, &handlerScript_})
        text->clear ();
}

CwSetVarVar* CwSetVarDefinition::FindVariable (std::string_view config)
{
    const auto found = std::ranges::find_if (variables_, [config] (const CwSetVarVar& variable)
                                             { return CuStrIEqual (variable.config, config); });
    return found == variables_.end () ? nullptr : &*found;
}

// The first one to ask for a page decides on its place and caption.
CwSetVarTabPage& CwSetVarDefinition::GetTabPage (std::string_view name, const CwCfgFile* config)
{
    const auto known = std::ranges::find_if (tabPages_, [name] (const CwSetVarTabPage& page)
                                             { return CuStrIEqual (page.name, name); });
    if (known != tabPages_.end ())
    {
        known->isUsed = true;
        return *known;
    }
    std::string caption;
    if (config)
        caption = config->GetValueLang (CuGetLanguage (), "DataTabs", name);
    if (caption.empty ())
        caption = name;
    if (caption.empty ())
        caption = CuPickText ({"Weitere Optionen", "Other options"});
    return tabPages_.emplace_back (
        CwSetVarTabPage {.name = std::string (name), .caption = CuWithoutMnemonic (caption), .isUsed = true});
}

// Entries of languages, Name.DE, make no pages of their own.
void CwSetVarDefinition::PrepareTabPages (const CwCfgFile& config)
{
    for (const std::string& entry : config.EntryNames ("DataTabs"))
        GetTabPage (std::string_view (entry).substr (0, entry.rfind ('.')), &config).isUsed = false;
}

std::optional<std::string> CwSetVarDefinition::GetText (std::string_view id) const
{
    const Message* const message = messages_.Find (id);
    if (!message)
        return {};
    constexpr std::string_view missing = "!?!";
    const bool isGerman = CuGetLanguage () == CuGerman;
    const std::string& own = isGerman ? message->german : message->english;
    return own.empty () || own == missing ? (isGerman ? message->english : message->german) : own;
}

std::optional<std::pair<std::string, std::string>> CwSetVarDefinition::GetHelpReference () const
{
    if (helpFile_.empty () || helpTopic_.empty ())
        return {};
    return std::pair (helpFile_, helpTopic_);
}

#include "forms/layout/CwSetVarDlgLayout.h"

#include "base/CuStr.h"
#include "base/CuText.h"
#include "settings/CuCrypt.h"
#include "settings/CwCfgFile.h"

#include <algorithm>

CwSetVarDlgLayout::CwSetVarDlgLayout (std::string_view keyText, CuEnvelope keyMode) : keyMode_ (keyMode)
{
    SetMetrics ({});
    if (!keyText.empty ())
        key_ = CuCrypt::EncryptText ({}, keyText, keyMode).value_or ("");
}

void CwSetVarDlgLayout::SetMetrics (const CwSetVarLayoutMetrics& metrics)
{
    metrics_ = metrics;
    for (int* const margin : {&metrics_.leftMargin, &metrics_.rightMargin})
        if (*margin < 0)
            *margin = metrics_.baseHorizontalMargin;
    for (int* const margin : {&metrics_.topMargin, &metrics_.bottomMargin})
        if (*margin < 0)
            *margin = metrics_.baseVerticalMargin;
}

void CwSetVarDlgLayout::SetHostArea (const QRect& area)
{
    hostArea_ = area;
}

bool CwSetVarDlgLayout::Load (QWidget* window, CwSetVarSource& source, std::string_view mainSection,
                              const CwSetVarButtons& buttons, const LoadOptions& options)
{
    Clear ();
    window_ = window;
    mainSection_ = mainSection;
    buttons_ = buttons;
    buttons_.InitTexts ();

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
    if (options.dropsHelp && !GetHelpReference ())
        buttons_.help = {};
    return true;
}

void CwSetVarDlgLayout::Clear ()
{
    items_.clear ();
    nextItem_ = items_.end ();
    variables_.clear ();
    tabPages_.clear ();
    messages_.Clear ();
    unread_.clear ();
    isApproved_ = false;
    tabListRatio_ = 0;
    requiredWidth_ = 0;
    for (std::string* const text :
         {&mainSection_, &definitionFile_, &dialogIcon_, &helpFile_, &helpTopic_, &handlerScript_})
        text->clear ();
}

CwSetVarVar* CwSetVarDlgLayout::FindVariable (std::string_view config)
{
    const auto found = std::ranges::find_if (variables_, [config] (const CwSetVarVar& variable)
                                             { return CuStrIEqual (variable.config, config); });
    return found == variables_.end () ? nullptr : &*found;
}

// The first one to ask for a page decides on its place and caption.
CwSetVarTabPage& CwSetVarDlgLayout::GetTabPage (std::string_view name, const CwCfgFile* config)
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
void CwSetVarDlgLayout::PrepareTabPages (const CwCfgFile& config)
{
    for (const std::string& entry : config.EntryNames ("DataTabs"))
        GetTabPage (std::string_view (entry).substr (0, entry.rfind ('.')), &config).isUsed = false;
}

std::optional<std::string> CwSetVarDlgLayout::GetText (std::string_view id) const
{
    const Message* const message = messages_.Find (id);
    if (!message)
        return {};
    constexpr std::string_view missing = "!?!";
    const bool isGerman = CuGetLanguage () == CuGerman;
    const std::string& own = isGerman ? message->german : message->english;
    return own.empty () || own == missing ? (isGerman ? message->english : message->german) : own;
}

std::optional<std::pair<std::string, std::string>> CwSetVarDlgLayout::GetHelpReference () const
{
    if (helpFile_.empty () || helpTopic_.empty ())
        return {};
    return std::pair (helpFile_, helpTopic_);
}

void CwSetVarDlgLayout::FirstItem ()
{
    nextItem_ = items_.begin ();
}

bool CwSetVarDlgLayout::NextItem (CwSetVarItemView& view)
{
    if (nextItem_ == items_.end ())
        return false;
    const CwSetVarLayoutItem& item = *nextItem_++;
    const bool isText = item.kind == CwSetVarItemKind::Description || item.kind == CwSetVarItemKind::Title;
    const bool isOnNoPage = item.kind == CwSetVarItemKind::Tabs || item.kind == CwSetVarItemKind::PageList ||
                            (item.kind == CwSetVarItemKind::Frame && !item.page);
    view = {.kind = item.kind,
            .place = isOnNoPage && hostArea_ ? item.place.translated (hostArea_->topLeft ()) : item.place,
            .text = item.page ? item.page->caption : item.text,
            .page = item.page,
            .variable = isText ? nullptr : item.variable,
            .textOwner = isText ? item.variable : nullptr};
    return true;
}

QRect CwSetVarDlgLayout::ScrollBarPlace () const
{
    return hostArea_ ? scrollBar_.translated (hostArea_->topLeft ()) : scrollBar_;
}

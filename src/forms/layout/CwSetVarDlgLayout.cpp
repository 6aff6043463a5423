#include "forms/layout/CwSetVarDlgLayout.h"

CwSetVarDlgLayout::CwSetVarDlgLayout (std::string_view keyText, CuEnvelope keyMode)
    : CwSetVarDefinition (keyText, keyMode)
{
    SetMetrics ({});
}

void CwSetVarDlgLayout::SetMetrics (const CwSetVarLayoutMetrics& metrics)
{
    metrics_ = metrics;
    hasHelpBySection_ = metrics.hasHelpBySection;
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
    buttons_ = buttons;
    buttons_.InitTexts ();
    if (!Read (source, mainSection, options))
        return false;
    if (options.dropsHelp && !GetHelpReference ())
        buttons_.help = {};
    return true;
}

void CwSetVarDlgLayout::Clear ()
{
    items_.clear ();
    nextItem_ = items_.end ();
    requiredWidth_ = 0;
    CwSetVarDefinition::Clear ();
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

// Until the checks of values are there: whoever defines one of these functions takes its place.
#include "forms/layout/CwSetVarDlgLayout.h"

#define PENDING __attribute__ ((weak))

PENDING bool CwSetVarDlgLayout::Combo_SetText (CwSetVarVar&, std::string_view, std::string_view)
{
    return false;
}

PENDING bool CwSetVarDlgLayout::List_SetText (CwSetVarVar&, std::string_view, std::string_view)
{
    return false;
}

PENDING std::optional<std::string> CwSetVarDlgLayout::EncodeDataConfig (CwSetVarSource&)
{
    return {};
}

PENDING std::optional<std::string> CwSetVarDlgLayout::GetValueFromControl (const CwSetVarVar&, const CwSetVarInput&,
                                                                           bool) const
{
    return {};
}

PENDING std::optional<CwSetVarDlgLayout::SimpleDates> CwSetVarDlgLayout::ParseSimpleDate (const CwSetVarVar&,
                                                                                          std::string_view)
{
    return {};
}

PENDING std::vector<std::string> CwSetVarDlgLayout::SplitPathList (std::string_view)
{
    return {};
}

PENDING CwSetVarDlgLayout::ControlState
CwSetVarDlgLayout::ValueToControlState (const CwSetVarVar&, const std::optional<CwDataVar>&) const
{
    return {};
}

#include "wizard/pages/extro/CPageExtro.h"

#include "wizard/frame/CDlg.h"

CPageExtro::CPageExtro (CDlg& dialog) : CmWizardPage (dialog, Kind::Text), dialog_ (dialog) {}

std::string CPageExtro::Title ()
{
    const auto& text = dialog_.Model ().extroPage;
    return text ? text->title : "";
}

std::string CPageExtro::Subtitle ()
{
    return dialog_.Script ().GetExtroText ();
}

std::optional<int> CPageExtro::GetButtonId () const
{
    const auto& text = dialog_.Model ().extroPage;
    return text ? text->Button () : std::nullopt;
}

bool CPageExtro::IsPageActive ()
{
    return dialog_.GetPhase () == CDlg::Phase::Input && dialog_.Model ().extroPage;
}

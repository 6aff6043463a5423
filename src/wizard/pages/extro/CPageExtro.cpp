#include "wizard/pages/extro/CPageExtro.h"

#include "wizard/frame/CWizardWindow.h"

CPageExtro::CPageExtro (CWizardWindow& dialog) : CmWizardPage (dialog, Kind::Text), dialog_ (dialog) {}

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
    return dialog_.GetPhase () == CWizardWindow::Phase::Input && dialog_.Model ().extroPage;
}

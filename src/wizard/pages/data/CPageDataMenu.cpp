// The menu of a data page: templates, and the commands of the script.
#include "wizard/pages/data/CPageData.h"

#include "ui/controls/CuTextBlock.h"

void CPageData::OnMenuButton (CmMenuButton&, UiMenu&) {}

void CPageData::OnCommand (int) {}

void CPageData::ForgetTemplate ()
{
    template_->SetText ("");
}

bool CPageData::SaveSettings ()
{
    return true;
}

/*
 * Refills the page in UpdatePage when it is marked old, and opens its help.
 */
#include "wizard/pages/CmClosingPage.h"

#include "platform/ui/windows.h"
#include "start/CApp.h"

void CmClosingPage::UpdatePage ()
{
    if (std::exchange (isOld_, false))
        Fill ();
}

void CmClosingPage::ShowPageHelp ()
{
    CApp::Get ().ShowHelpTopic (platform::idOf (&dialog_), helpTopic_);
}

// The options menu of the wizard.
#include "wizard/frame/CDlg.h"

void CDlg::OnMenuButton (CmMenuButton&, UiMenu&) {}

void CDlg::OnCommand (int) {}

/*
 * Shows how far a running action has come: a busy sign, the list of steps and a description of the
 * current one. SetSteps takes the whole state each time, hands the steps to the list, changes the
 * description only where it differs, and lays the page out again because the height of the list
 * depends on its steps. Fill uses the same path with no steps, which empties the page.
 */
#include "wizard/pages/progress/CPageProgress.h"

#include "base/CuFormat.h"
#include "platform/ui/metrics.h"
#include "platform/ui/text.h"
#include "ui/fields/CuBusySign.h"
#include "ui/texts/CmStyleList.h"
#include "wizard/pages/progress/CuStepList.h"

#include <algorithm>

CPageProgress::CPageProgress (CWizardWindow& dialog)
    : CmClosingPage (dialog, CWizardWindow::Phase::Executing, Everything, "STDPAGE_PROGRESS"),
      sign_ (new CuBusySign (this)),
      steps_ (new CuStepList (this)),
      description_ (new CmStyleList (this, CmStyleList::Mode::Text))
{
    description_->setFrameStyle (QFrame::NoFrame);
    // Without a frame and with this colour as its base, the description blends into the page.
    QPalette colors = palette ();
    colors.setColor (QPalette::Base, platform::systemColor (platform::SystemColor::ButtonFace));
    description_->setPalette (colors);
}

void CPageProgress::SetOptions (int buttonId, const WizardTexts& texts)
{
    buttonId_ = buttonId;
    texts_ = texts;
}

void CPageProgress::SetSteps (std::span<const std::string_view> steps, int current, std::string_view description)
{
    isOld_ = false;
    steps_->SetSteps (steps, current);
    // The description has the focus, so screen readers tell when its name or its text changes.
    const bool isStep = current >= 0 && current < static_cast<int> (steps.size ());
    // Without a valid step the name is the general word. Fill passes 0 with no steps, and 0 < 0 is
    // false, so nothing is read from the empty span.
    const QString name = platform::toQt (isStep ? platform::readable (steps[static_cast<std::size_t> (current)])
                                                : std::string (CuPickText ({"Beschreibung", "Description"})));
    if (name != description_->accessibleName ())
        description_->setAccessibleName (name);
    // QColor::name gives "#rrggbb"; mid (1) drops the "#", as the tag takes the digits alone.
    const QColor ink = platform::systemColor (platform::SystemColor::SecondText);
    const std::string text =
        CuFormat ("<color=[*]>[*]", std::string_view (ink.name ().mid (1).toStdString ()), description);
    if (text != description_->GetText ())
        description_->AddString ("<clear>" + text);
    LayOut ();
}

std::string CPageProgress::Title ()
{
    // A title that is set but empty counts as none.
    return texts_.title && !texts_.title->empty ()
               ? *texts_.title
               : std::string (CuPickText ({"Aktion wird ausgeführt", "Executing action"}));
}

std::string CPageProgress::Subtitle ()
{
    if (texts_.subtitle && !texts_.subtitle->empty ())
        return *texts_.subtitle;
    return std::string (
        CuPickText ({"Die Aktion wird nun anhand Ihrer Eingaben ausgeführt. Bitte haben Sie etwas Geduld.",
                     "Please be patient while the action is executed with you current settings."}));
}

QWidget* CPageProgress::FirstControl ()
{
    return description_;
}

CmWizardPage::Columns CPageProgress::WantedColumns () const
{
    // Matches the place of the sign in LayOut. With lines of 16 and a sign of 32 this is 8 + 32 +
    // 20 = 60, and in a column that wide the sign starts at 60 - 8 - 32 - 10 = 10.
    return {dialog_.LineHeight () / 2 + sign_->width () + 20, 0};
}

void CPageProgress::resizeEvent (QResizeEvent*)
{
    LayOut ();
}

void CPageProgress::LayOut ()
{
    const QRect area = FieldArea ();
    const int lineHeight = dialog_.LineHeight ();
    // The description wants eight lines, but yields to the steps down to three. With lines of 16
    // it gets 134 at a height of 400, 66 at 200, and 48 at 150.
    const int lowest = std::min (8 * lineHeight + 6, std::max (height () - 8 * lineHeight - 6, 3 * lineHeight));
    const int bottom = std::min (steps_->WantedHeight (), height () - lowest);
    sign_->move (LabelWidth () - lineHeight / 2 - sign_->width () - 10, 0);
    // Starts further left by the width of the signs, so the texts line up with the field area.
    steps_->setGeometry (area.left () - CuStepList::SignWidth, 0, area.width () + CuStepList::SignWidth, bottom);
    description_->setGeometry (area.left () - 4, bottom, area.width () + 4, lowest); // its text begins 4 further
}

/*
 * Asks in a message box whether running work shall be broken off, and requests the stop only on
 * Yes.
 */
#include "ui/messages/CuStopQuestion.h"

#include "platform/signals.h"
#include "ui/messages/CwMsgBox.h"

void CuAskToStop (QWidget* owner)
{
    const CuText question {
        "Das Programm arbeitet noch. Soll es seine Arbeit abbrechen und sich beenden? Was es bis jetzt getan hat, "
        "bleibt, und Programme, die es gestartet hat, laufen weiter.",
        "The program is still at work. Shall it stop and quit? What it has done so far stays, and programs that it "
        "has started keep running."};
    // Enter picks No, the second button, and Escape answers No too, so a careless key stops
    // nothing.
    constexpr auto style = CwMsgBox::YesNoEscapeNo | CwMsgBox::Question | CwMsgBox::SecondIsDefault;
    if (CwMsgBox::Show (owner, "Velantis", CuPickText (question), style) == CwMsgBox::AnswerYes)
        platform::requestStop ();
}

#include "ui/fields/CmVEdit.h"

#include "base/CuText.h"
#include "platform/ui/UiTextAccess.h"
#include "platform/ui/metrics.h"
#include "platform/ui/oneLine.h"
#include "platform/ui/screen.h"
#include "platform/ui/text.h"
#include "ui/messages/CuBalloon.h"

#include <QKeyEvent>
#include <QPalette>
#include <QScopedValueRollback>

namespace
{
// Yellow and red shades of a background, whether it is light or dark.
QColor tint (const QColor& background, CmVEdit::State state)
{
    constexpr int dark = 145, lower = 55, raise = 110;
    const int red = background.red (), green = background.green (), blue = background.blue ();
    if (state == CmVEdit::State::Warning)
        return red <= dark && green <= dark ? QColor (red + raise, green + raise, blue)
               : blue < lower               ? QColor (255, 255, 0)
                                            : QColor (red, green, blue - lower);
    return red <= dark                     ? QColor (red + raise, green, blue)
           : green < lower || blue < lower ? QColor (255, 0, 0)
                                           : QColor (red, green - lower, blue - lower);
}
}

CmVEdit::CmVEdit (QWidget* parent, bool isTinted)
    : QLineEdit ((platform::startScreen (), parent)), isTinted_ (isTinted)
{
    // Texts that are dropped, set by the program or pasted by the mouse; what is typed is looked at where it comes in.
    connect (this, &QLineEdit::textChanged, this,
             [this]
             {
                 if (!isBusy_)
                     CheckText (accepted_, hasAccepted_ || isUndoAvailable (), isUndoAvailable ());
             });
}

std::string CmVEdit::Text () const
{
    return platform::fromQt (text ());
}

void CmVEdit::SetText (std::string_view text)
{
    setText (platform::toQt (text));
}

CmVEdit::Content CmVEdit::Now () const
{
    if (hasSelectedText ())
        return {text (), selectionStart (), static_cast<int> (selectedText ().size ())};
    return {text (), cursorPosition (), 0};
}

void CmVEdit::keyPressEvent (QKeyEvent* event)
{
    // The number pad of many keyboards has a comma only, also for addresses and versions.
    if (event->modifiers () == Qt::KeypadModifier && event->text () == QLatin1String (",") &&
        Check (",", "").isRefused)
    {
        QKeyEvent point (event->type (), Qt::Key_Period, Qt::NoModifier, QStringLiteral ("."));
        return keyPressEvent (&point);
    }
    Take ([&] { QLineEdit::keyPressEvent (event); }, event->matches (QKeySequence::Paste));
}

// Letters from a screen keyboard, from dictation, or of languages that have more of them than keys.
void CmVEdit::inputMethodEvent (QInputMethodEvent* event)
{
    Take ([&] { QLineEdit::inputMethodEvent (event); }, false);
}

// A text that is refused would be gone from where it was dragged from, too.
void CmVEdit::dropEvent (QDropEvent* event)
{
    const QString before = text ();
    QLineEdit::dropEvent (event);
    if (text () == before)
        event->setDropAction (Qt::IgnoreAction);
}

void CmVEdit::Take (const auto& input, bool isPasted)
{
    const Content previous = Now ();
    {
        const QScopedValueRollback busy (isBusy_, true);
        input ();
    }
    if (text () != previous.text)
        CheckText (previous, true, isPasted);
}

void CmVEdit::CheckText (const Content& previous, bool hasPrevious, bool isPasted)
{
    const bool isAccepted = [&]
    {
        const QScopedValueRollback busy (isBusy_, true);
        platform::keepOneLine (*this);
        // Nobody sees the blanks that were copied along, nor understands why they are refused.
        if (const QString bare = text ().trimmed (); isPasted && !bare.isEmpty () && bare != text ())
            platform::correct (*this, bare);
        return Accept (previous, hasPrevious);
    }();
    if (isAccepted && changed)
        changed ();
}

// False where the text has gone back to what it was.
bool CmVEdit::Accept (const Content& previous, bool hasPrevious)
{
    const std::string now = Text ();
    const Result result = Check (now, hasPrevious ? platform::fromQt (previous.text) : now);
    if (!result.isRefused || result.message.empty ())
        CuBalloon::Hide (*this);
    SetState (result.state);
    if (!result.isRefused)
    {
        accepted_ = Now ();
        hasAccepted_ = true;
        return true;
    }
    if (hasPrevious)
    {
        platform::correct (*this, previous.text);
        setCursorPosition (previous.start);
        if (previous.length > 0)
            setSelection (previous.start, previous.length);
    }
    else
        accepted_ = Now (); // what the program has set stays, and comes back after the user's refused change
    if (!result.message.empty ())
        CuBalloon::Show (
            *this, result.title.empty () ? CuPickText ({"Ungültiges Zeichen", "Invalid character"}) : result.title,
            result.message);
    return false;
}

void CmVEdit::SetState (State state)
{
    if (!isTinted_ || std::exchange (state_, state) == state)
        return;
    QPalette colors;
    if (state != State::Normal)
        for (const QPalette::ColorGroup group : {QPalette::Active, QPalette::Inactive})
            colors.setColor (group, QPalette::Base,
                             tint (platform::systemColor (platform::SystemColor::Window), state));
    setPalette (colors);
    UiTextAccess::setComplaint (*this, state == State::Error
                                           ? platform::toQt (CuPickText ({"Ungültige Eingabe", "Invalid input"}))
                                           : QString ());
}

#include "report/CuScreenPart.h"

#include "base/CuFail.h"
#include "platform/desktop/screenPart.h"

const CuScreenPart* CuScreenPart::Get ()
{
    if (!platform::isDisplayNamed ())
        return nullptr;
    const auto entry = platform::findScreenFunction ("velantisScreenPart");
    return entry ? reinterpret_cast<const CuScreenPart* (*)()> (entry) () : nullptr;
}

bool CuScreenPart::TellFailure ()
{
    if (!platform::isDisplayNamed ())
        return CuFail (
            14665, {"Die Fenster des Programms brauchen einen Desktop. Starten Sie es dort, oder von einem anderen "
                    "Computer aus mit \"ssh -X\".",
                    "The windows of the program need a desktop. Start it there, or from another computer with "
                    "\"ssh -X\"."});
    const std::string reason = platform::screenPartFailure ();
    if (reason.empty ())
        return CuFail (14665,
                       {"Die Anzeige, die DISPLAY, WAYLAND_DISPLAY oder QT_QPA_PLATFORM nennt, antwortet nicht.",
                        "The display that DISPLAY, WAYLAND_DISPLAY or QT_QPA_PLATFORM names does not answer."});
    return CuFail (14665,
                   {"Die Fenster des Programms können nicht angezeigt werden: [*]",
                    "The windows of the program cannot be shown: [*]"},
                   reason);
}

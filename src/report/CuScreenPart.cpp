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
        return false;
    const std::string reason = platform::screenPartFailure ();
    if (reason.empty ())
        CuFail (14665, {"Die Anzeige, die DISPLAY, WAYLAND_DISPLAY oder QT_QPA_PLATFORM nennt, antwortet nicht.",
                        "The display that DISPLAY, WAYLAND_DISPLAY or QT_QPA_PLATFORM names does not answer."});
    else
        CuFail (14665,
                {"Die Fenster des Programms können nicht angezeigt werden: [*]",
                 "The windows of the program cannot be shown: [*]"},
                reason);
    return true;
}

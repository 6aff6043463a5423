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
    const std::string reason = platform::isDisplayNamed () ? platform::screenPartFailure () : "";
    if (!reason.empty ())
        CuFail (14665,
                {"Die Fenster des Programms können nicht angezeigt werden: [*]",
                 "The windows of the program cannot be shown: [*]"},
                reason);
    return !reason.empty ();
}

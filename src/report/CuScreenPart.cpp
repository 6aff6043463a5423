#include "report/CuScreenPart.h"

#include "platform/desktop/screenPart.h"

const CuScreenPart* CuScreenPart::Get ()
{
    if (!platform::isDisplayNamed ())
        return nullptr;
    const auto entry = platform::findScreenFunction ("velantisScreenPart");
    return entry ? reinterpret_cast<const CuScreenPart* (*)()> (entry) () : nullptr;
}

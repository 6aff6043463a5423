#include "base/CuScreenPart.h"

#include "platform/screenPart.h"

const CuScreenPart* CuScreenPart::Get ()
{
    static const CuScreenPart* const part = [] () -> const CuScreenPart*
    {
        if (!platform::isDisplayNamed ())
            return nullptr;
        const auto entry = platform::findScreenFunction ("velantisScreenPart");
        return entry ? reinterpret_cast<const CuScreenPart* (*)()> (entry) () : nullptr;
    }();
    return part;
}

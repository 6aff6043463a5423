#include "platform/desktop/graphics.h"

#include "platform/desktop/screenPart.h"
#include "platform/error.h"

namespace platform
{
const Pictures* Pictures::get ()
{
    const PartFunction entry = findScreenFunction ("velantisPictures");
    if (entry)
        return reinterpret_cast<const Pictures* (*)()> (entry) ();
    fail (error::moduleNotFound);
    return nullptr;
}
}

#include "platform/graphics.h"

#include "platform/error.h"
#include "platform/screenPart.h"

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

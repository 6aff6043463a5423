// What the gallery shows. A dialog or control gets its place there by a picture that is defined beside the others:
//
//     const GalleryPicture about ("about", [] (const GalleryPicture::Shot& shot) { ... shot (window); });
#pragma once

#include "driver/UiDriver.h"

#include <functional>

struct GalleryPicture
{
    using Shot = std::function<void (const UiWindow& window)>;
    using Taker = std::function<void (const Shot& shot)>;

    GalleryPicture (const char* name, Taker take);

    const char* name;
    Taker take;
};

#include "wizard/frame/CuWizardPictures.h"

#include "archive/CwCompRes.h"
#include "base/CuFail.h"
#include "platform/ui/imageFile.h"
#include "platform/ui/screen.h"

#include <algorithm>

namespace
{
constexpr int fineDotsPerMetre = 7559; // pictures that say so are made for fine screens, twice as large

QImage decode (const CwCompRes::Bitmap& bitmap)
{
    QImage image = platform::imageFromFile (bitmap.file);
    const double scale = image.dotsPerMeterX () == fineDotsPerMetre ? 2 : 1;
    if (bitmap.transparent != CwCompRes::NoColor)
    {
        const std::uint32_t color = bitmap.transparent;
        const QRgb mask = qRgb (color & 0xFF, color >> 8 & 0xFF, color >> 16 & 0xFF);
        image = image.convertToFormat (QImage::Format_ARGB32);
        for (int y = 0; y < image.height (); ++y)
        {
            auto* const line = reinterpret_cast<QRgb*> (image.scanLine (y));
            std::replace (line, line + image.width (), mask, qRgba (0, 0, 0, 0));
        }
    }
    image.setDevicePixelRatio (scale);
    return image;
}
}

bool CuWizardPictures::Add (const CwCompRes& resources, std::span<const int> numbers)
{
    platform::startScreen ();
    bool isComplete = true;
    for (const int number : numbers)
    {
        const CwCompRes::Bitmap* const bitmap = resources.FindBitmap (static_cast<std::uint32_t> (number));
        const QImage image = bitmap ? decode (*bitmap) : QImage ();
        if (image.isNull ())
        {
            isComplete = CuFail (
                12201,
                {"Die Bitmap mit der Id [*] konnte nicht geladen werden.", "Could not load bitmap with id [*]."},
                number);
            continue;
        }
        CuWizardPicture picture {QPixmap::fromImage (image), {}};
        if (const std::uint32_t color = bitmap->background; color != CwCompRes::NoColor)
            picture.background = QColor (color & 0xFF, color >> 8 & 0xFF, color >> 16 & 0xFF);
        if (number != Head && number != HeadFiller)
            barWidth_ = std::max (barWidth_, picture.Size ().width ());
        pictures_.insert_or_assign (number, std::move (picture));
    }
    return isComplete;
}

const CuWizardPicture* CuWizardPictures::Find (int number) const
{
    const auto found = pictures_.find (number);
    return found == pictures_.end () ? nullptr : &found->second;
}

const CuWizardPicture* CuWizardPictures::FindButton (int button, State state) const
{
    const CuWizardPicture* const picture = Find (button + state);
    return picture ? picture : Find (button);
}

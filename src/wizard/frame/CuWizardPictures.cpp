/*
 * Loads bitmaps of a resource file as pixmaps in the size of the screen's own pixels and finds
 * them again by number. Add sends each one through decode, which clears its transparent colour,
 * and fitToScreen, which scales it once so that painting need not. A number that fails is reported
 * and left out, so that Find gives null for it unless an earlier call has added it.
 */
#include "wizard/frame/CuWizardPictures.h"

#include "archive/CwCompRes.h"
#include "base/CuFail.h"
#include "platform/ui/imageFile.h"
#include "platform/ui/screen.h"

#include <QGuiApplication>
#include <QPainter>

#include <algorithm>

namespace
{
constexpr int fineDotsPerMetre = 7559; // pictures that say so are made for fine screens, twice as large

// A copy as large as the screen shows it, so that nothing has to be scaled when it is painted.
//
// The toolkit divides large pictures among threads, and waits for ever where it gets none. A strip is small enough to
// be drawn at once.
QPixmap fitToScreen (const QImage& image, qreal scale)
{
    constexpr int strip = 64;
    const qreal screenScale = qGuiApp->devicePixelRatio ();
    // A picture of 200 x 100 pixels with scale 2 gets 150 x 75 on a screen with ratio 1.5, and
    // counts there as 100 x 50.
    const QSize size = (QSizeF (image.size ()) * screenScale / scale).toSize ();
    QImage fitted (size, image.hasAlphaChannel () ? QImage::Format_ARGB32_Premultiplied : QImage::Format_RGB32);
    if (image.hasAlphaChannel ())
        fitted.fill (Qt::transparent);
    {
        QPainter painter (&fitted);
        painter.setRenderHint (QPainter::SmoothPixmapTransform);
        for (int top = 0; top < size.height (); top += strip)
        {
            // The whole picture is drawn each time and only the clip moves, so the strips join
            // without seams.
            painter.setClipRect (0, top, size.width (), strip);
            painter.drawImage (QRect (QPoint (), size), image);
        }
    }
    // Set after painting: before it, the painter would take the sizes above as already divided by
    // the ratio.
    fitted.setDevicePixelRatio (screenScale);
    return QPixmap::fromImage (std::move (fitted));
}

QPixmap decode (const CwCompRes::Bitmap& bitmap)
{
    const bool isOpaque = bitmap.transparent == CwCompRes::NoColor;
    QImage image = platform::imageFromFile (bitmap.file);
    if (image.isNull ())
        return {};
    const double scale = image.dotsPerMeterX () == fineDotsPerMetre ? 2 : 1;
    image = image.convertToFormat (isOpaque ? QImage::Format_RGB32 : QImage::Format_ARGB32);
    if (!isOpaque)
    {
        const std::uint32_t color = bitmap.transparent;
        // Red is in the lowest byte: 0xFF8000 means red 0, green 128, blue 255. This comes before
        // the scaling, whose smoothing would mix the colour into the edges, where it would no
        // longer match.
        const QRgb mask = qRgb (color & 0xFF, color >> 8 & 0xFF, color >> 16 & 0xFF);
        for (int y = 0; y < image.height (); ++y)
        {
            auto* const line = reinterpret_cast<QRgb*> (image.scanLine (y));
            std::replace (line, line + image.width (), mask, qRgba (0, 0, 0, 0));
        }
    }
    return fitToScreen (image, scale);
}
}

bool CuWizardPictures::Add (const CwCompRes& resources, std::span<const int> numbers)
{
    platform::startScreen ();
    bool isComplete = true;
    for (const int number : numbers)
    {
        const CwCompRes::Bitmap* const bitmap = resources.FindBitmap (static_cast<std::uint32_t> (number));
        QPixmap pixels = bitmap ? decode (*bitmap) : QPixmap ();
        if (pixels.isNull ())
        {
            isComplete = CuFail (
                12201,
                {"Die Bitmap mit der Id [*] konnte nicht geladen werden.", "Could not load bitmap with id [*]."},
                number);
            continue;
        }
        CuWizardPicture picture {std::move (pixels), {}};
        if (const std::uint32_t color = bitmap->background; color != CwCompRes::NoColor)
            picture.background = QColor (color & 0xFF, color >> 8 & 0xFF, color >> 16 & 0xFF);
        // The two head pictures stand outside the bar.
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
    // Button 20 when Pressed looks for 23, then for 20, so the numbers of buttons must lie at
    // least StateCount apart.
    const CuWizardPicture* const picture = Find (button + state);
    return picture ? picture : Find (button);
}

#include "drawing/CuButtonBitmaps.h"

#include "base/CuFail.h"
#include "base/CuInteger.h"
#include "base/CuListText.h"
#include "files/CuPath.h"
#include "platform/files/files.h"
#include "platform/ui/imageFile.h"

#include <QPainter>

#include <algorithm>

QImage CuStuff::LoadBitmap (std::string_view file)
{
    const auto data = platform::readFile ({CuPath::FromHostForm (file)});
    const QImage picture = data ? platform::imageFromFile (*data) : QImage ();
    if (data && picture.isNull ())
        platform::setLastError (platform::error::invalidParameter);
    if (picture.isNull ())
        CuFail (
            10692,
            {"Die Bitmap-Datei \"[*]\" konnte nicht geladen werden: [*]", "Couldn't load bitmap file \"[*]\": [*]"},
            file, CuSysError ("LoadImage"));
    return picture;
}

QImage CuStuff::WithoutColor (const QImage& picture, std::uint32_t color)
{
    QImage result = picture.convertToFormat (QImage::Format_ARGB32);
    const QRgb transparent = qRgb (color & 0xFF, color >> 8 & 0xFF, color >> 16 & 0xFF);
    for (int y = 0; y < result.height (); ++y)
    {
        auto* const line = reinterpret_cast<QRgb*> (result.scanLine (y));
        std::replace (line, line + result.width (), transparent, QRgb (0));
    }
    return result;
}

bool CuButtonBitmaps::Load (std::string_view text)
{
    entries_ = {};
    width_ = 0;
    std::vector<std::string> files {std::string (text)};
    if (text.find ('|') != std::string_view::npos || text.find ("\\\\") != std::string_view::npos)
        files = CuSplitEscaped (text, '|', '\\');
    const auto color =
        files.size () > Bottom + 1u ? static_cast<std::int32_t> (CuStrToSInt64 (files[Bottom + 1])) : NoColor;

    bool isComplete = true;
    for (std::size_t place = 0; place < std::min (files.size (), entries_.size ()); ++place)
        if (!files[place].empty ())
        {
            const QImage picture = CuStuff::LoadBitmap (files[place]);
            isComplete &= !picture.isNull ();
            SetImage (static_cast<Place> (place), picture, color);
        }
    return isComplete;
}

void CuButtonBitmaps::SetImage (Place place, const QImage& picture, std::int32_t transparentColor)
{
    const int widest = clamp_ ? 200 : picture.width (), highest = clamp_ ? 300 : picture.height ();
    entries_[place] = {
        transparentColor == NoColor ? picture
                                    : CuStuff::WithoutColor (picture, static_cast<std::uint32_t> (transparentColor)),
        std::min (picture.width (), widest), std::min (picture.height (), highest), transparentColor != NoColor};
    width_ = std::ranges::max (entries_, {}, &Entry::width).width;
}

void CuButtonBitmaps::Paint (QPainter& painter, int x, int y, int height) const
{
    if (width_ == 0)
        return;
    painter.save ();
    painter.setClipRect (x, y, width_, height, Qt::IntersectClip);
    const auto draw = [&] (const Entry& entry, int top)
    { painter.drawImage (x, y + top, entry.picture, 0, 0, entry.width, entry.height); };
    const auto& [top, middle, bottom] = entries_;
    if (middle.height > 0)
    {
        // Through the transparent colour of the others, the window is seen.
        const int first = top.isTransparent ? top.height : 0,
                  end = height - (bottom.isTransparent ? bottom.height : 0);
        painter.save ();
        painter.setClipRect (x, y + first, width_, end - first, Qt::IntersectClip);
        for (int place = 0; place < height - bottom.height; place += middle.height)
            draw (middle, place);
        painter.restore ();
    }
    draw (bottom, height - bottom.height);
    draw (top, 0);
    painter.restore ();
}

// Pictures as the toolkit's images. Colours are kept in full while a script works on a picture; only files of few
// colours get a table of them.
#include "platform/desktop/graphics.h"

#include "platform/desktop/guiThread.h"
#include "platform/error.h"
#include "platform/files/inside/hostPath.h"
#include "platform/ui/activeWindow.h"
#include "platform/ui/fonts.h"
#include "platform/ui/gif.h"
#include "platform/ui/screen.h"
#include "platform/ui/x11.h"

#include <QBuffer>
#include <QFile>
#include <QGuiApplication>
#include <QImage>
#include <QImageReader>
#include <QImageWriter>
#include <QPainter>
#include <QPixmap>
#include <QScreen>

#include <algorithm>
#include <cstdio>
#include <cstdlib>
#include <new>

namespace platform
{
namespace
{
constexpr int mostMegabytes = 512; // of one picture
constexpr std::int64_t mostPixels = std::int64_t {mostMegabytes} << 18;
constexpr ErrorCode invalidData = 13;
constexpr int fewBits = 8; // a picture of so many bits for each pixel has a table of colours

QColor colourOf (std::uint32_t colour, unsigned opacity = 255)
{
    return QColor (colour & 0xFF, colour >> 8 & 0xFF, colour >> 16 & 0xFF, static_cast<int> (opacity));
}

QRect rectOf (const Box& box)
{
    return {QPoint (box.left, box.top), QPoint (box.right - 1, box.bottom - 1)};
}

Box boxOf (const QRect& rect)
{
    return {rect.left (), rect.top (), rect.right () + 1, rect.bottom () + 1};
}

class ImageText : public PictureText
{
public:
    ImageText (QImage& image, const QFont& font, const QColor& colour, const QRect& area)
        : measure_ (font), painter_ (&image)
    {
        painter_.setClipRect (area);
        painter_.setPen (colour);
    }

    int lineHeight () const override { return measure_.lineHeight (); }
    unsigned width (std::string_view text) const override { return measure_.width (text); }
    void draw (int left, int top, std::string_view line) override { measure_.draw (painter_, {left, top}, line); }

private:
    const TextMeasure measure_;
    QPainter painter_;
};

QFont fontOf (const PictureFont& wanted)
{
    constexpr int highest = 10000; // points
    const int points = std::clamp (wanted.points, -highest, highest);
    QFont font = fontFrom ({wanted.face.empty () ? "MS Shell Dlg" : wanted.face,
                            points == 0 ? messageFont ().pixelSize () : pointsToPixels (points), false, wanted.italic,
                            wanted.underline});
    font.setWeight (wanted.weight == 0 ? QFont::Normal : QFont::Weight (std::clamp (wanted.weight, 1, 1000)));
    font.setStrikeOut (wanted.strikeOut);
    return font;
}

struct Format
{
    const char* name;
    std::initializer_list<const char*> extensions;
    std::initializer_list<std::string_view> starts; // of files
};
const Format formats[] = {
    {"png", {"png"}, {"\x89PNG"}},
    {"jpg", {"jpg", "jpeg", "jpe", "jfif"}, {"\xFF\xD8\xFF"}},
    {"bmp", {"bmp", "dib", "rle"}, {"BM"}},
    {"gif", {"gif"}, {"GIF8"}},
    {"tiff", {"tif", "tiff"}, {{"II*\0", 4}, {"MM\0*", 4}}},
    {"ico", {}, {{"\0\0\1\0", 4}}},
};

const Format* formatByExtension (std::string_view extension)
{
    for (const Format& format : formats)
        for (const char* const known : format.extensions)
            if (qstrnicmp (known, extension.data (), static_cast<qsizetype> (extension.size ())) == 0 &&
                extension.size () == std::string_view (known).size ())
                return &format;
    return nullptr;
}

class ImagePicture : public Picture
{
public:
    ImagePicture (QImage image, bool hasFewColours) : image_ (std::move (image)), hasFewColours_ (hasFewColours) {}

    int width () const override { return image_.width (); }
    int height () const override { return image_.height (); }
    std::unique_ptr<Picture> copy () const override { return std::make_unique<ImagePicture> (*this); }

    void fill (const Box& box, std::uint32_t colour, unsigned opacity) override
    {
        QPainter (&image_).fillRect (rectOf (box), colourOf (colour, opacity));
    }

    std::unique_ptr<PictureText> write (const PictureFont& font, std::uint32_t colour, const Box& box) override
    {
        return std::make_unique<ImageText> (image_, fontOf (font), colourOf (colour), rectOf (box));
    }

    std::optional<std::string> encode (std::string_view extension) const override
    {
        constexpr int longestGif = 0xFFFF;
        const Format* const format = formatByExtension (extension);
        const bool isGif = format && std::string_view (format->name) == "gif";
        if (!format || (isGif && std::max (width (), height ()) > longestGif))
        {
            fail (error::notSupported);
            return std::nullopt;
        }
        if (isGif)
            return encodeGif (image_);
        QBuffer buffer;
        QImageWriter writer (&buffer, format->name);
        if (!writer.write (hasFewColours_ ? withFewColours (image_) : image_))
        {
            fail (writer.error () == QImageWriter::UnsupportedFormatError ? error::notSupported
                                                                          : error::generalFailure);
            return std::nullopt;
        }
        return buffer.data ().toStdString ();
    }

private:
    QImage image_;
    bool hasFewColours_;
};

std::unique_ptr<Picture> failWith (ErrorCode code)
{
    fail (code);
    return nullptr;
}

// Only the readers of known formats see what the file holds.
std::unique_ptr<Picture> read (std::FILE* file)
{
    char start[4] {};
    const std::string_view found (start, std::fread (start, 1, sizeof start, file));
    const auto format = std::ranges::find_if (
        formats, [found] (const Format& known)
        { return std::ranges::any_of (known.starts, [found] (auto start) { return found.starts_with (start); }); });
    QFile device;
    if (format == std::end (formats) || std::fseek (file, 0, SEEK_SET) != 0 ||
        !device.open (file, QIODevice::ReadOnly))
        return failWith (invalidData);
    QImageReader reader (&device, format->name);
    const QSize size = reader.size ();
    if (size.isValid () && std::int64_t {size.width ()} * size.height () > mostPixels)
        return failWith (error::notEnoughMemory);
    const QImage image = reader.read ();
    if (image.isNull ())
        return failWith (invalidData);
    QImage pixels = image.convertToFormat (image.hasAlphaChannel () ? QImage::Format_ARGB32 : QImage::Format_RGB32);
    if (pixels.isNull ())
        return failWith (error::notEnoughMemory);
    // A table of colours for all formats holds none that shines through.
    const bool isSoft = std::ranges::any_of (image.colorTable (), [] (QRgb colour) { return qAlpha (colour) % 255; });
    return std::make_unique<ImagePicture> (std::move (pixels), image.depth () <= fewBits && !isSoft);
}

// Files say how large a picture is on paper. Left to itself the toolkit tells that differently once it has a screen.
QImage blackImage (const QSize& size)
{
    constexpr int dotsPerMeter = 3780; // 96 dpi
    QImage image (size, QImage::Format_RGB32);
    image.setDotsPerMeterX (dotsPerMeter);
    image.setDotsPerMeterY (dotsPerMeter);
    image.fill (Qt::black);
    return image;
}

class ImagePictures : public Pictures
{
public:
    ImagePictures ()
    {
        quietToolkit ();
        QImageReader::setAllocationLimit (mostMegabytes);
    }

    std::unique_ptr<Picture> create (std::int64_t width, std::int64_t height, int bits) const override
    {
        constexpr int depths[] = {1, 4, 8, 16, 24, 32};
        if (width <= 0 || height <= 0 || std::ranges::find (depths, bits) == std::end (depths))
            return failWith (error::invalidParameter);
        if (width > mostPixels / height)
            return failWith (error::notEnoughMemory);
        QImage image = blackImage ({static_cast<int> (width), static_cast<int> (height)});
        if (image.isNull ())
            return failWith (error::notEnoughMemory);
        return std::make_unique<ImagePicture> (std::move (image), bits <= fewBits);
    }

    std::unique_ptr<Picture> load (std::string_view path) const override
    {
        const auto close = [] (std::FILE* opened) { std::fclose (opened); };
        std::unique_ptr<std::FILE, decltype (close)> file;
        if (!onHost ({std::string (path)},
                     [&file] (const std::string& host)
                     {
                         file.reset (std::fopen (host.c_str (), "rbe"));
                         return file != nullptr;
                     }))
            return nullptr;
        return read (file.get ());
    }

    std::vector<Monitor> monitors () const override
    {
        if (!hasScreen ())
            return {};
        startScreen ();
        return askGui (
            []
            {
                std::vector<Monitor> monitors;
                for (const QScreen* const screen : QGuiApplication::screens ())
                    monitors.push_back ({boxOf (inPixels (*screen, screen->geometry ())),
                                         boxOf (inPixels (*screen, screen->availableGeometry ())),
                                         screen == QGuiApplication::primaryScreen ()});
                return monitors;
            });
    }

    std::optional<Box> activeWindow () const override
    {
        return askGui (
            []
            {
                const std::optional<QRect> frame = activeWindowFrame ();
                return frame ? std::optional (boxOf (*frame)) : std::nullopt;
            });
    }

    std::unique_ptr<Picture> capture (const Box& box) const override
    {
        if (std::int64_t {box.width ()} * box.height () > mostPixels)
            return failWith (error::notEnoughMemory);
        return askGui ([area = rectOf (box)] { return captureScreens (area); });
    }

private:
    static std::unique_ptr<Picture> captureScreens (const QRect& area)
    {
        if (isOnWayland ()) // or the picture would be black
            return failWith (error::accessDenied);
        QImage image = blackImage (area.size ());
        if (image.isNull ())
            return failWith (error::invalidParameter);
        QPainter painter (&image);
        for (QScreen* const screen : QGuiApplication::screens ())
        {
            const QRect place = inPixels (*screen, screen->geometry ());
            if (!place.intersects (area))
                continue;
            QPixmap shot = screen->grabWindow (0);
            if (shot.isNull ()) // some desktops keep their programs from looking
                return failWith (error::accessDenied);
            shot.setDevicePixelRatio (1);
            painter.drawPixmap (place.topLeft () - area.topLeft (), shot);
        }
        painter.end ();
        return std::make_unique<ImagePicture> (std::move (image), false);
    }
};
}
}

// Found by its name.
extern "C" const platform::Pictures* velantisPictures ()
{
    static const platform::ImagePictures pictures;
    return &pictures;
}

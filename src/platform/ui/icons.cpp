#include "platform/ui/icons.h"

#include "platform/ui/imageFile.h"
#include "platform/ui/metrics.h"
#include "platform/ui/screen.h"
#include "platform/ui/text.h"

#include "icons/icons.inc" // iconPictures, sorted by number and size

#include <QBuffer>
#include <QGuiApplication>
#include <QImageReader>
#include <QMimeDatabase>
#include <QPainter>
#include <QtEndian>

#include <algorithm>
#include <cmath>
#include <ranges>
#include <unordered_map>

namespace platform
{
namespace
{
constexpr int tile = 0, folder = 2348, document = 1;

auto picturesOf (int number)
{
    return std::ranges::equal_range (iconPictures, number, {}, &IconPicture::number);
}

QImage imageOf (const IconPicture& picture)
{
    return imageFromFile ({picture.data, static_cast<std::size_t> (picture.length)});
}

// Icons of files, by the kinds that the host tells apart.
struct FileKind
{
    const char* start;
    int icon;
};
const FileKind fileKinds[] = {
    {"text/", 2},
    {"image/", 3},
    {"audio/", 4},
    {"video/", 4},
    {"application/zip", 5},
    {"application/x-tar", 5},
    {"application/x-compressed", 5},
    {"application/gzip", 5},
    {"application/x-7z-compressed", 5},
    {"application/vnd.ms-cab-compressed", 5},
    {"application/x-ms-dos-executable", 6},
    {"application/x-msdownload", 6},
    {"application/x-executable", 6},
    {"application/x-shellscript", 6},
    {"application/x-bat", 6},
    {"application/pdf", 2},
    {"application/rtf", 2},
    {"application/xml", 2},
    {"application/json", 2},
    {"application/vnd.", 2},
    {"application/msword", 2},
};

// The toolkit leaves out the masks of icon files with 24 bits: black would stand where nothing should be.
void cutOut (QImage& picture, const QByteArray& file, int number)
{
    constexpr qsizetype directory = 6, entry = 16, header = 40;
    const auto at = [&file] (qsizetype place) -> qsizetype
    {
        constexpr qsizetype size = sizeof (quint32);
        return place + size <= file.size () ? qFromLittleEndian<quint32> (file.constData () + place) : 0;
    };
    const qsizetype start = at (directory + entry * number + 12);
    if (!file.startsWith (QByteArrayView ("\0\0\1\0", 4)) || at (start + 12) >> 16 != 24)
        return;
    const int width = picture.width (), height = picture.height ();
    const qsizetype stride = (width + 31) / 32 * 4; // of the mask, which stands upside down behind the picture
    const qsizetype mask = start + header + (width * 3 + 3) / 4 * 4 * height;
    if (mask + stride * height > file.size ())
        return;
    picture.convertTo (QImage::Format_ARGB32_Premultiplied);
    for (int y = 0; y < height; ++y)
        for (int x = 0; x < width; ++x)
            if (file[mask + stride * (height - 1 - y) + x / 8] << x % 8 & 0x80)
                picture.setPixel (x, y, 0);
}
}

bool hasIcon (int number)
{
    return !picturesOf (number).empty ();
}

QIcon iconOf (int number)
{
    startScreen ();
    static std::unordered_map<int, QIcon> known;
    const auto [place, isNew] = known.try_emplace (number);
    if (isNew)
        for (const IconPicture& picture : picturesOf (hasIcon (number) ? number : tile))
            place->second.addPixmap (QPixmap::fromImage (imageOf (picture)));
    return place->second;
}

QPixmap iconPixmap (int number, int size)
{
    return iconOf (number).pixmap (QSize (size, size), qGuiApp->devicePixelRatio ());
}

QIcon fileIcon (std::string_view name)
{
    static const QMimeDatabase database;
    const QString kind = database.mimeTypeForFile (toQt (name), QMimeDatabase::MatchExtension).name ();
    for (const FileKind& known : fileKinds)
        if (kind.startsWith (QLatin1StringView (known.start)))
            return iconOf (known.icon);
    return iconOf (document);
}

QIcon folderIcon ()
{
    return iconOf (folder);
}

QIcon iconFromData (std::string_view data)
{
    startScreen ();
    QByteArray bytes = QByteArray::fromRawData (data.data (), static_cast<qsizetype> (data.size ()));
    QBuffer file (&bytes);
    QImageReader reader (&file);
    QIcon icon;
    QImage picture, largest;
    for (int number = 0; reader.read (&picture); ++number)
    {
        cutOut (picture, bytes, number);
        icon.addPixmap (QPixmap::fromImage (picture));
        if (picture.width () > largest.width ())
            largest = picture;
        if (!reader.jumpToNextImage ())
            break;
    }
    // The toolkit makes icons smaller by itself, but never larger.
    if (!largest.isNull () && largest.width () < metrics::icon)
        icon.addPixmap (QPixmap::fromImage (
            largest.scaled (metrics::icon, metrics::icon, Qt::KeepAspectRatio, Qt::SmoothTransformation)));
    return icon;
}
}

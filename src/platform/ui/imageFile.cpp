#include "platform/ui/imageFile.h"

#include <QBuffer>
#include <QImageReader>

namespace platform
{
QImage imageFromFile (std::string_view contents)
{
    QByteArray data = QByteArray::fromRawData (contents.data (), static_cast<qsizetype> (contents.size ()));
    QBuffer buffer (&data);
    const char* const format = contents.starts_with ("\x89PNG") ? "png" : contents.starts_with ("BM") ? "bmp" : "";
    QImageReader reader (&buffer, format);
    reader.setAutoDetectImageFormat (!*format);
    return reader.read ();
}
}

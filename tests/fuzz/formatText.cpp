// Markup of formatted text comes with scripts and with data. Whatever it is, it is refused with a message, or laid out,
// drawn and exported.
#include "formattext/CwFormatPages.h"
#include "report/CuMsgSink.h"

#include <QApplication>
#include <QImage>
#include <QPainter>

#include <cstdint>
#include <cstdlib>

extern "C" int LLVMFuzzerTestOneInput (const std::uint8_t* data, std::size_t size)
{
    static const bool isStarted = (setenv ("QT_QPA_PLATFORM", "offscreen", 1), platform::messageFont (), true);
    static_cast<void> (isStarted);
    const CuMsgSuppress quiet;
    if (size < 2)
        return 0;
    CwFormatText text;
    if (!text.Parse (
            {.markup = std::string (reinterpret_cast<const char*> (data) + 1, size - 1), .options = data[0] & 7u}))
        return 0;
    for (const int width : {300, data[0] * 8, 0})
    {
        const QSize wanted = text.Layout (width);
        if (wanted.width () < width || wanted.height () < 0)
            std::abort ();
        QImage image (200, 200, QImage::Format_RGB32);
        QPainter painter (&image);
        text.Draw (painter, image.rect ());
    }
    CwBreakPages (text, 100);
    text.ExportText ({.hasFixedFont = true});
    return 0;
}

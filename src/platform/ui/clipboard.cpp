#include "platform/ui/clipboard.h"

#include "platform/ui/screen.h"
#include "platform/ui/text.h"

#include <QApplication>
#include <QClipboard>
#include <QMimeData>

namespace platform
{
namespace
{
QString mimeOf (std::string_view format)
{
    if (format == "Rich Text Format")
        return QStringLiteral ("text/rtf");
    return QStringLiteral ("application/x-velantis;format=\"%1\"").arg (toQt (format));
}

// Line feeds alone become CR LF; a text that has carriage returns already stays.
std::string withLineEnds (std::string_view text)
{
    if (text.find ('\r') != std::string_view::npos)
        return std::string (text);
    std::string result;
    for (const char c : text)
    {
        if (c == '\n')
            result += '\r';
        result += c;
    }
    return result;
}
}

bool setClipboard (std::string_view text, std::span<const ClipboardFormat> more)
{
    return hasScreen () && askGui (
                               [&]
                               {
                                   startScreen ();
                                   auto* const data = new QMimeData;
                                   data->setText (toQt (withLineEnds (text)));
                                   for (const ClipboardFormat& format : more)
                                       data->setData (mimeOf (format.name), QByteArray::fromStdString (format.data));
                                   QApplication::clipboard ()->setMimeData (data);
                                   return true;
                               });
}

std::optional<std::string> clipboardText ()
{
    if (!hasScreen ())
        return std::nullopt;
    return askGui (
        [] () -> std::optional<std::string>
        {
            startScreen ();
            const QMimeData* const data = QApplication::clipboard ()->mimeData ();
            return data && data->hasText () ? std::optional (fromQt (data->text ())) : std::nullopt;
        });
}

std::optional<std::string> clipboardData (std::string_view format)
{
    if (!hasScreen ())
        return std::nullopt;
    return askGui (
        [&] () -> std::optional<std::string>
        {
            startScreen ();
            const QMimeData* const data = QApplication::clipboard ()->mimeData ();
            const QString mime = mimeOf (format);
            return data && data->hasFormat (mime) ? std::optional (data->data (mime).toStdString ()) : std::nullopt;
        });
}
}

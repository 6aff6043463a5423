// Makes the compiled resource file that a wizard's main window needs. Whoever wants another look writes his own table.
//
//     resources TABLE DRAWINGS OUTPUT
//
// Each line of TABLE describes one picture: its number, the name of a drawing in the folder DRAWINGS and the size at which
// it stands in the middle (both may be empty), width, height, and the colour behind it. With several colours the picture
// is there in each of them, and the numbers count up.
//
// The window asks for the numbers 0 and 1, the picture in its head and what is repeated below it, for 2, 3 and 4, the
// top, middle and bottom of the bar at its side, and for five numbers from that of each button there: usual, not to be
// chosen, of the page that is shown, pressed, and under the mouse.
#include "archive/CwCompRes.h"
#include "report/CuMsgSink.h"

#include "platform/drives.h"

#include <QBuffer>
#include <QDir>
#include <QFile>
#include <QImage>
#include <QPainter>
#include <QSvgRenderer>

#include <cstdio>

namespace
{
enum Cell
{
    Number,
    Drawing,
    DrawingSize,
    Width,
    Height,
    FirstColor
};

bool fail (const QString& what)
{
    std::fprintf (stderr, "resources: %s\n", what.toUtf8 ().constData ());
    return false;
}

std::string draw (const QStringList& cells, QSvgRenderer& drawing, const QString& color)
{
    const int size = cells[DrawingSize].toInt ();
    QImage image (cells[Width].toInt (), cells[Height].toInt (), QImage::Format_RGB32);
    image.fill (QColor (color));
    if (drawing.isValid ())
    {
        QPainter painter (&image);
        painter.setRenderHint (QPainter::Antialiasing);
        drawing.render (&painter, QRectF ((image.width () - size) / 2, (image.height () - size) / 2, size, size));
    }
    QBuffer buffer;
    buffer.open (QIODevice::WriteOnly);
    image.convertToFormat (QImage::Format_RGB888).save (&buffer, "BMP");
    return buffer.data ().toStdString ();
}

bool addPictures (const QString& line, const QDir& drawings, CwCompRes& resources)
{
    const QStringList cells = line.split (u'\t');
    bool isNumber = false;
    std::uint32_t number = cells[Number].toUInt (&isNumber);
    if (!isNumber || cells.size () <= FirstColor || cells[Width].toInt () <= 0 || cells[Height].toInt () <= 0)
        return fail (QStringLiteral ("bad line: ") + line);
    QSvgRenderer drawing;
    if (!cells[Drawing].isEmpty () && !drawing.load (drawings.filePath (cells[Drawing] + QStringLiteral (".svg"))))
        return fail (QStringLiteral ("no drawing ") + cells[Drawing]);
    for (const QString& color : cells.mid (FirstColor))
    {
        if (!QColor::isValidColorName (color))
            return fail (QStringLiteral ("no colour ") + color);
        if (resources.FindBitmap (number))
            return fail (QStringLiteral ("a second picture with the number %1").arg (number));
        resources.bitmaps.push_back ({.ids = {number++}, .file = draw (cells, drawing, color)});
    }
    return true;
}

bool run (const QString& table, const QDir& drawings, const char* output)
{
    QFile file (table);
    if (!file.open (QIODevice::ReadOnly | QIODevice::Text))
        return fail (table + QStringLiteral (": ") + file.errorString ());
    CwCompRes resources;
    resources.program = "Velantis Resources";
    while (!file.atEnd ())
        if (const QString line = QString::fromUtf8 (file.readLine ()).remove (u'\n');
            !line.isEmpty () && !addPictures (line, drawings, resources))
            return false;
    return resources.Save (platform::programPath (output)) ||
           fail (QString::fromStdString (CuThreadContext::Get ().details.Detach ()));
}
}

int main (int count, char** arguments)
{
    if (count != 4)
        return fail (QStringLiteral ("usage: resources TABLE DRAWINGS OUTPUT")), 2;
    return run (QString::fromUtf8 (arguments[1]), QDir (QString::fromUtf8 (arguments[2])), arguments[3]) ? 0 : 1;
}

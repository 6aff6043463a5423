// Makes the compiled resource file that a wizard's main window needs. Whoever wants another look writes his own table.
//
//     resources TABLE OUTPUT
//
// The drawings lie beside the table, and its columns are separated by tabs. A line "look" gives a name to what pictures
// have in common: width, height, where the drawing begins from the left and from the top, how wide it is, and the
// colour behind it, with that of its lines where they have none of their own. With several colours, the picture is
// there in each of them, and the numbers count up. Every other line is a picture: its number, its look, and its
// drawing, if any.
//
// The window asks for the numbers 0 and 1, the picture in its head and what is repeated below it, for 2, 3 and 4, the
// top, middle and bottom of the bar at its side, and for five numbers from that of each button there: usual, not to be
// chosen, of the page that is shown, pressed, and under the mouse.
//
// Pictures are made twice as large as the table says, for fine screens, and say so.
#include "archive/CwCompRes.h"
#include "report/CuMsgSink.h"

#include "platform/files/drives.h"

#include <QBuffer>
#include <QDir>
#include <QFile>
#include <QFileInfo>
#include <QHash>
#include <QImage>
#include <QPainter>
#include <QSet>
#include <QSvgRenderer>

#include <cstdio>

namespace
{
constexpr int scale = 2, dotsPerMetre = 7559;

struct Look
{
    QSize size;
    QPoint start; // of the drawing
    int width = 0;
    QStringList colors; // "#ground #lines"
};

bool fail (const QString& what)
{
    std::fprintf (stderr, "resources: %s\n", what.toUtf8 ().constData ());
    return false;
}

// Drawings have few colours, and a table of them makes a file that the wizard reads in a third of the time.
int colorCount (const QImage& image)
{
    QSet<QRgb> colors;
    for (int y = 0; y < image.height (); ++y)
        for (int x = 0; x < image.width (); ++x)
            colors.insert (image.pixel (x, y));
    return static_cast<int> (colors.size ());
}

std::string draw (const Look& look, const QByteArray& drawing, const QColor& ground, const QString& lines)
{
    QImage image (look.size * scale, QImage::Format_RGB32);
    image.fill (ground);
    if (!drawing.isEmpty ())
    {
        QSvgRenderer renderer (QByteArray (drawing).replace ("currentColor", lines.toLatin1 ()));
        const QSizeF shape = renderer.viewBoxF ().size ();
        QPainter painter (&image);
        painter.setRenderHint (QPainter::Antialiasing);
        painter.scale (scale, scale);
        renderer.render (&painter,
                         QRectF (look.start, QSizeF (look.width, look.width * shape.height () / shape.width ())));
    }
    image.setDotsPerMeterX (dotsPerMetre);
    image.setDotsPerMeterY (dotsPerMetre);
    QBuffer buffer;
    buffer.open (QIODevice::WriteOnly);
    image.convertToFormat (colorCount (image) <= 256 ? QImage::Format_Indexed8 : QImage::Format_RGB888)
        .save (&buffer, "BMP");
    return buffer.data ().toStdString ();
}

bool addPictures (std::uint32_t number, const Look& look, const QByteArray& drawing, CwCompRes& resources)
{
    for (const QString& color : look.colors)
    {
        const QStringList both = color.split (u' ');
        const QColor ground (both.first ());
        if (!ground.isValid () || !QColor::isValidColorName (both.last ()))
            return fail (QStringLiteral ("no colour ") + color);
        if (resources.FindBitmap (number))
            return fail (QStringLiteral ("a second picture with the number %1").arg (number));
        const int background = ground.red () | ground.green () << 8 | ground.blue () << 16;
        resources.bitmaps.push_back ({.ids = {number++},
                                      .background = static_cast<std::uint32_t> (background),
                                      .file = draw (look, drawing, ground, both.last ())});
    }
    return true;
}

class Table
{
public:
    Table (const QDir& folder, CwCompRes& resources) : folder_ (folder), resources_ (resources) {}

    bool Add (const QStringList& cells)
    {
        if (cells.first () == QStringLiteral ("look"))
            return cells.size () > 7 && AddLook (cells);
        bool isNumber = false;
        const std::uint32_t number = cells.first ().toUInt (&isNumber);
        const auto look = looks_.constFind (cells.value (1));
        if (!isNumber || look == looks_.constEnd ())
            return false;
        QFile drawing (folder_.filePath (cells.value (2) + QStringLiteral (".svg")));
        if (cells.size () > 2 && !drawing.open (QIODevice::ReadOnly))
            return fail (QStringLiteral ("no drawing ") + cells[2]);
        return addPictures (number, *look, drawing.isOpen () ? drawing.readAll () : QByteArray (), resources_);
    }

private:
    bool AddLook (const QStringList& cells)
    {
        const auto number = [&] (int cell) { return cells[cell].toInt (); };
        const Look look {{number (2), number (3)}, {number (4), number (5)}, number (6), cells.mid (7)};
        looks_.insert (cells[1], look);
        return !look.size.isEmpty ();
    }

    const QDir folder_;
    CwCompRes& resources_;
    QHash<QString, Look> looks_;
};

bool run (const QString& path, const char* output)
{
    QFile file (path);
    if (!file.open (QIODevice::ReadOnly | QIODevice::Text))
        return fail (path + QStringLiteral (": ") + file.errorString ());
    CwCompRes resources;
    resources.program = "Velantis Resources";
    Table table (QFileInfo (path).dir (), resources);
    while (!file.atEnd ())
        if (const QString line = QString::fromUtf8 (file.readLine ()).remove (u'\n');
            !line.isEmpty () && !table.Add (line.split (u'\t')))
            return fail (QStringLiteral ("bad line: ") + line);
    return resources.Save (platform::programPath (output)) ||
           fail (QString::fromStdString (CuThreadContext::Get ().details.Detach ()));
}
}

int main (int count, char** arguments)
{
    if (count != 3)
        return fail (QStringLiteral ("usage: resources TABLE OUTPUT")), 2;
    return run (QString::fromUtf8 (arguments[1]), arguments[2]) ? 0 : 1;
}

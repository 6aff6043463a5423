// Draws the program's icons in all the sizes that screens ask for, and writes them as a table for the compiler.
//
//     icons FOLDER OUTPUT
//
// FOLDER holds drawings on a grid of 16 or 32 units and `icons.tsv`: a number and the name of its drawing in each line.
#include <QBuffer>
#include <QDir>
#include <QFile>
#include <QImage>
#include <QPainter>
#include <QSvgRenderer>

#include <cstdio>
#include <map>
#include <string>

namespace
{
constexpr int sizes[] = {16, 20, 24, 32, 48, 64, 96, 128};
constexpr int largest = 64, largestWithDetail = 128; // drawings on a grid of 32 are shown larger too

bool fail (const QString& what)
{
    std::fprintf (stderr, "icons: %s\n", what.toUtf8 ().constData ());
    return false;
}

QByteArray draw (QSvgRenderer& drawing, int size)
{
    QImage image (size, size, QImage::Format_ARGB32_Premultiplied);
    image.fill (Qt::transparent);
    {
        QPainter painter (&image);
        painter.setRenderHint (QPainter::Antialiasing);
        drawing.render (&painter, QRectF (0, 0, size, size));
    }
    QByteArray data;
    QBuffer buffer (&data);
    buffer.open (QIODevice::WriteOnly);
    image.convertToFormat (QImage::Format_ARGB32).save (&buffer, "PNG");
    return data;
}

// As octal numbers, which end by themselves.
std::string literal (const QByteArray& data)
{
    std::string text;
    for (const char c : data)
    {
        char code[5];
        std::snprintf (code, sizeof code, "\\%03o", static_cast<unsigned char> (c));
        text += code;
    }
    return text;
}

bool readTable (const QDir& folder, std::map<int, QString>& icons)
{
    QFile table (folder.filePath (QStringLiteral ("icons.tsv")));
    if (!table.open (QIODevice::ReadOnly))
        return fail (table.fileName () + QStringLiteral (": ") + table.errorString ());
    while (!table.atEnd ())
    {
        const QList<QByteArray> cells = table.readLine ().trimmed ().split ('\t');
        bool isNumber = false;
        const int number = cells[0].toInt (&isNumber);
        if (cells.size () < 2 || !isNumber || !icons.try_emplace (number, QString::fromUtf8 (cells[1])).second)
            return fail (QStringLiteral ("bad or double line in icons.tsv: ") + QString::fromUtf8 (cells.join (' ')));
    }
    return true;
}

bool run (const QDir& folder, const QString& output)
{
    std::map<int, QString> icons;
    if (!readTable (folder, icons))
        return false;

    // Numbers that share a drawing share its pictures.
    std::map<QString, int> drawings, grids;
    std::string pictures, rows;
    for (const auto& [number, name] : icons)
    {
        const auto [drawn, isNew] = drawings.try_emplace (name, static_cast<int> (drawings.size ()));
        QSvgRenderer drawing;
        if (isNew && !drawing.load (folder.filePath (name + QStringLiteral (".svg"))))
            return fail (QStringLiteral ("no drawing ") + name);
        const int grid = grids.try_emplace (name, drawing.viewBox ().width ()).first->second;
        for (const int size : sizes)
        {
            if (size > (grid > 16 ? largestWithDetail : largest))
                break;
            const std::string id = "p" + std::to_string (drawn->second) + "_" + std::to_string (size);
            if (isNew)
                pictures += "constexpr char " + id + "[] = \"" + literal (draw (drawing, size)) + "\";\n";
            rows += "    {" + std::to_string (number) + ", " + std::to_string (size) + ", sizeof " + id + " - 1, " +
                    id + "},\n";
        }
    }

    const std::string text =
        "struct IconPicture\n{\n    int number;\n    int size;\n    int length;\n    const char* data;\n};\n" +
        pictures + "constexpr IconPicture iconPictures[] = {\n" + rows + "};\n";
    QFile file (output);
    if (!file.open (QIODevice::WriteOnly) || file.write (text.data (), static_cast<qint64> (text.size ())) < 0)
        return fail (output + QStringLiteral (": ") + file.errorString ());
    return true;
}
}

int main (int count, char** arguments)
{
    if (count != 3)
        return fail (QStringLiteral ("usage: icons FOLDER OUTPUT")), 2;
    return run (QDir (QString::fromUtf8 (arguments[1])), QString::fromUtf8 (arguments[2])) ? 0 : 1;
}

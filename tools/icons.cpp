// Draws the program's icons in all the sizes that screens ask for, and writes them as a table for the compiler.
//
//     icons FOLDER OUTPUT
//
// FOLDER holds drawings on a grid of 16 or 32 units and `icons.tsv`: in each line a number, the name of its drawing
// and, if it has one of its own, the colour that the drawing calls `currentColor`.
#include <QBuffer>
#include <QDir>
#include <QFile>
#include <QImage>
#include <QPainter>
#include <QSvgRenderer>

#include <cstdio>
#include <map>
#include <string>
#include <tuple>

namespace
{
constexpr int sizes[] = {16, 24, 32, 48, 64, 96, 128};
constexpr int largest = 64; // only drawings on a grid of 32 are shown larger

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

// A drawing in the colour that it is wanted in. Numbers may share it.
struct Picture
{
    QString name, color;

    bool operator<(const Picture& other) const { return std::tie (name, color) < std::tie (other.name, other.color); }
};

bool readTable (const QDir& folder, std::map<int, Picture>& icons)
{
    QFile table (folder.filePath (QStringLiteral ("icons.tsv")));
    if (!table.open (QIODevice::ReadOnly))
        return fail (table.fileName () + QStringLiteral (": ") + table.errorString ());
    while (!table.atEnd ())
    {
        const QStringList cells = QString::fromUtf8 (table.readLine ()).trimmed ().split (u'\t');
        bool isNumber = false;
        const int number = cells[0].toInt (&isNumber);
        if (!isNumber || !icons.try_emplace (number, Picture {cells.value (1), cells.value (2)}).second)
            return fail (QStringLiteral ("bad or double line in icons.tsv: ") + cells.join (u' '));
    }
    return true;
}

// The drawing says itself which colour it has when nobody asks for another.
bool load (const QDir& folder, const Picture& picture, QSvgRenderer& drawing)
{
    QFile file (folder.filePath (picture.name + QStringLiteral (".svg")));
    if (!file.open (QIODevice::ReadOnly))
        return fail (file.fileName () + QStringLiteral (": ") + file.errorString ());
    QString text = QString::fromUtf8 (file.readAll ());
    const QString color = picture.color.isEmpty ()
                              ? text.section (QStringLiteral (" color=\""), 1).section (u'"', 0, 0)
                              : picture.color;
    text.replace (QStringLiteral ("currentColor"), color);
    return drawing.load (text.toUtf8 ()) || fail (QStringLiteral ("no drawing: ") + file.fileName ());
}

struct Drawn
{
    int number;
    std::map<int, int> lengths; // by size
};

bool run (const QDir& folder, const QString& output)
{
    std::map<int, Picture> icons;
    if (!readTable (folder, icons))
        return false;

    std::map<Picture, Drawn> drawings;
    std::string pictures, rows;
    const auto nameOf = [] (int number, int size)
    { return "p" + std::to_string (number) + "_" + std::to_string (size); };
    for (const auto& [number, picture] : icons)
    {
        const auto [found, isNew] = drawings.try_emplace (picture, Drawn {static_cast<int> (drawings.size ()), {}});
        Drawn& drawn = found->second;
        if (isNew)
        {
            QSvgRenderer drawing;
            if (!load (folder, picture, drawing))
                return false;
            for (const int size : sizes)
                if (size <= largest || drawing.viewBox ().width () > 16)
                {
                    const QByteArray data = draw (drawing, size);
                    pictures +=
                        "constexpr char " + nameOf (drawn.number, size) + "[] = \"" + literal (data) + "\";\n";
                    drawn.lengths[size] = static_cast<int> (data.size ());
                }
        }
        for (const auto& [size, length] : drawn.lengths)
            rows += "    {" + std::to_string (number) + ", " + std::to_string (size) + ", " +
                    std::to_string (length) + ", " + nameOf (drawn.number, size) + "},\n";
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

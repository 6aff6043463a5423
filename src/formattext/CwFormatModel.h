// What the markup of formatted text says: blocks, columns and paragraphs, with all texts measured.
#pragma once

#include "platform/ui/fonts.h"
#include "text/CuWordWrap.h"

#include <QRgb>

#include <cstddef>
#include <string>
#include <variant>
#include <vector>

class QIcon;
class QImage;

// How many pixels of the device one at 96 dpi takes.
struct CwFormatScale
{
    double x = 1, y = 1;

    int X (int pixels) const noexcept { return static_cast<int> (pixels * x); }
    int Y (int pixels) const noexcept { return static_cast<int> (pixels * y); }
};

struct CwFormatStyle
{
    const platform::TextMeasure* font = nullptr;
    QRgb color = 0, background = 0;

    bool operator== (const CwFormatStyle&) const = default;
};

struct CwFormatIcon
{
    const QIcon* icon = nullptr; // empty where it was not found
    int size = 0;                // 16 or 32
};

struct CwFormatPicture
{
    const QImage* image = nullptr;
};

// A link or a button.
struct CwFormatControl
{
    std::string text, id;
    bool isButton = false;
    CwFormatStyle hover;                                   // of links
    const QIcon *leftIcon = nullptr, *rightIcon = nullptr; // of buttons
};

struct CwFormatRule
{
};

struct CwFormatBullet
{
    std::string text;
    int indent = 0; // from the column's left edge
};

// Characters of one style, or one thing, which counts as one character.
struct CwFormatItem
{
    std::size_t start = 0; // in the paragraph's text
    CwFormatStyle style;
    std::variant<std::monostate, CwFormatIcon, CwFormatPicture, CwFormatControl, CwFormatRule, CwFormatBullet> thing;

    bool IsText () const noexcept { return thing.index () == 0; }
};

enum class CwFormatAlign
{
    Left = 1,
    Center,
    Right
};

struct CwFormatParagraph
{
    CwFormatStyle style;
    CwFormatAlign align = CwFormatAlign::Left;
    int indent = 0, indentFirst = 0; // of the other lines, and of the first one

    std::string text;
    std::vector<unsigned> widths; // of each character
    std::vector<CwFormatItem> items;
    int natural = 0; // the width that it takes on one line

    // As it was broken at last, for this width.
    std::vector<CuTxt::Line> lines;
    int brokenFor = -1;
};

struct CwFormatWidths
{
    int fixed = 0;
    double relative = 0; // to the whole width
    int minimum = 0;
    bool breaksLines = true;
    int gap = 0; // behind a column that does not

    bool IsOpen () const noexcept { return fixed == 0 && relative == 0 && breaksLines; } // takes what others leave
};

struct CwFormatColumn
{
    int markupLine = 0;
    CwFormatWidths widths;
    int group = -1; // the columns of a group are equally wide
    CwFormatStyle style;
    bool hasDotsLeft = false, hasDotsRight = false;
    std::vector<CwFormatParagraph> paragraphs;

    int natural = 0; // the widest paragraph on one line; where lines break, the widest single item
    int target = 0;  // in the last layout
};

struct CwFormatBlock
{
    std::vector<CwFormatColumn> columns;
};

struct CwFormatDocument
{
    std::vector<CwFormatBlock> blocks;
    int groups = 0;
};

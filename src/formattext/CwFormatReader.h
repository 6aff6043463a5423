// Reads the markup of formatted text into blocks, columns and paragraphs. The texts are measured on the way.
#pragma once

#include "formattext/CwFormatModel.h"
#include "formattext/CwFormatResources.h"
#include "formattext/CwFormatText.h"
#include "text/CwXml.h"

#include <initializer_list>
#include <map>
#include <optional>

class CwFormatReader
{
public:
    CwFormatReader (const CwFormatText::Source& source, CwFormatResources& resources, CwScript* engine);

    // Nothing after a message.
    std::optional<CwFormatDocument> Read ();

    const CwFormatStyle& DefaultStyle () const noexcept { return default_; }

private:
    // How paragraphs stand in their column; -1: nobody has said it yet.
    struct Place
    {
        CwFormatAlign align = CwFormatAlign::Left;
        int indent = -1, indentFirst = -1;
    };

    // Where an element differs from the default style.
    struct Difference
    {
        const platform::TextMeasure* font = nullptr;
        std::optional<QRgb> color, background;
    };

    struct ColumnStyle
    {
        CwFormatWidths widths;
        int group = -1;
        Difference style;
        Place place;
    };

    struct Table
    {
        const CwXmlNode* header = nullptr;
        Difference headerStyle;
        bool hasHeaderLine = false;
        std::vector<ColumnStyle> columns;
        std::vector<Difference> lines;

        const Difference* StyleOfLine (std::size_t number) const noexcept;
    };

    // CwFormatReader.cpp: the structure.
    bool ReadBlock (const CwXmlNode& block);
    bool ReadColumn (const CwXmlNode& element);
    bool ReadTable (const CwXmlNode& element);
    bool ReadTableStyles (const CwXmlNode& element, Table& table);
    bool ReadColumnStyle (const CwXmlNode& element, Table& table);
    bool ReadTableLine (const CwXmlNode& line, const Table& table, std::size_t number);
    bool ReadWidths (const CwXmlNode& element, CwFormatWidths& widths) const;
    int GroupNamed (std::string_view name);
    Difference DifferenceOf (const CwFormatStyle& style) const;
    CwFormatStyle Apply (const Difference& column, const Difference* line) const;
    bool CheckOpenColumns () const;
    void MeasureColumns ();

    // CwFormatReaderStyles.cpp: attributes.
    enum class Attributes
    {
        Column,    // of a column or a column's style
        Paragraph, // the same without the colours that tell columns apart
        Text
    };
    bool ReadStyle (const CwXmlNode& element, Attributes kind, CwFormatStyle& style, Place* place = nullptr,
                    CwFormatStyle* hover = nullptr);
    bool ReadFont (const CwXmlNode& element, CwFormatStyle& style);
    bool ReadColor (const CwXmlNode& element, const char* name, QRgb& color) const;
    bool ReadPlace (const CwXmlNode& element, Place& place) const;
    const platform::TextMeasure& FontOf (std::string_view face, int points, std::string_view letters = {});

    // CwFormatReaderContent.cpp: what stands in a column.
    bool ReadContent (const CwXmlNode& element, CwFormatColumn& column, const Place& place);
    bool ReadParagraph (const CwXmlNode& element, CwFormatColumn& column, Place place);
    bool ReadItem (const CwXmlNode& element, CwFormatParagraph& paragraph);
    bool ReadStyledText (const CwXmlNode& element, CwFormatParagraph& paragraph);
    bool ReadIcon (const CwXmlNode& element, CwFormatParagraph& paragraph);
    bool ReadBitmap (const CwXmlNode& element, CwFormatParagraph& paragraph);
    bool ReadLink (const CwXmlNode& element, CwFormatParagraph& paragraph);
    bool ReadButton (const CwXmlNode& element, CwFormatParagraph& paragraph);
    bool ReadBullet (const CwXmlNode& element, CwFormatParagraph& paragraph);

    const CwFormatText::Source& source_;
    CwFormatResources& resources_;
    CwScript* engine_;
    CwFormatStyle default_;
    CwFormatDocument document_;
    std::map<std::string, int> groups_;       // of columns, by their names
    std::map<std::string, int> buttonGroups_; // the widest button of each
    struct GroupedButton
    {
        std::size_t block, column, paragraph, start; // of its character
        std::string group;
    };
    std::vector<GroupedButton> groupedButtons_;
    int tables_ = 0;
    bool showsColumns_ = false; // each in a colour of its own
    std::size_t nextColor_ = 0;
};

// What the parts of the reader share.
namespace CwFormatMarkup
{
// No page is wider, and sums of many stay numbers.
inline constexpr int mostPixels = 30000;

// The main message, and below it a line for each element that is expected.
bool FailUnknown (int id, const CwXmlNode& element, std::initializer_list<const char*> expected);
bool FailValue (int id, const CwXmlNode& element, const char* attribute);
bool FailTwice (int id, const CwXmlNode& element, const char* first, const char* second);

// Reads a number of at least `minimum`. An attribute that is missing, or empty where that counts as missing, leaves the
// value; false after a message.
bool ReadNumber (int id, const CwXmlNode& element, const char* attribute, int minimum, int& value,
                 bool emptyIsMissing = false);
bool ReadBool (int id, const CwXmlNode& element, const char* attribute, bool& value);
}

// Prints pages with a header and a footer: lines of text, and tables whose cells break their lines, also across pages.
//
// A derived class names the columns and the fonts, and prints what stands in the bands at the top and at the bottom.
#pragma once

#include "platform/ui/fonts.h"
#include "ui/printing/GPrintJob.h"

#include <cstdint>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

class GPrintUnit
{
public:
    explicit GPrintUnit (GPrintJob& job) : job_ (job) {}
    virtual ~GPrintUnit () = default;

    struct Fonts
    {
        QFont body, heading, header, footer;
    };

    // Before the first page.
    void Prepare ();

    bool StartPage ();
    void EndPage ();
    bool NewPage ();

    // Begins a new page where so much does not fit any more; tells whether it did.
    bool EnsureSpace (int height);

    // ---- Tables

    void AddColumn (std::size_t position, std::string_view heading, double widthFactor);
    void LayoutColumns (); // side by side, when all are there

    enum class Overflow
    {
        Cut,
        Wrap // what the page does not hold goes on with the next one
    };
    void PrintColumn (std::size_t column, std::string_view text, Overflow overflow = Overflow::Cut);
    bool EndRow (bool continues); // true where the row went on on other pages
    void PrintHeadingRow ();

    // ---- Texts

    struct TextBlock
    {
        std::string text;                            // see GPrintTextLineParser
        QRect place;                                 // its height does not matter
        int lineHeight = 0;                          // 0: that of the body
        const platform::TextMeasure* font = nullptr; // none: that of the body
        bool makesRoom = false, endsRow = false;
    };
    void PrintTextBlock (TextBlock block);

    // Between the bands.
    const QRect& Area () const noexcept { return area_; }
    GPrintJob& Job () const noexcept { return job_; }

protected:
    virtual void DefineColumns () = 0;
    virtual Fonts CreateFonts () = 0;
    virtual void PrintHeader () {}
    virtual void PrintFooter () {}

    const platform::TextMeasure& HeaderFont () const { return *header_; }
    const platform::TextMeasure& FooterFont () const { return *footer_; }

private:
    struct Column
    {
        std::string heading, overflow;
        double widthFactor = 0;
        int x = 0, width = 0;

        int TextWidth () const noexcept; // leaves a gap to the next one
    };

    int PrintWrapped (Column& column, std::string_view text);
    void DrawClipped (const platform::TextMeasure& font, const Column& column, std::string_view text);

    GPrintJob& job_;
    std::optional<platform::TextMeasure> body_, heading_, header_, footer_;
    QRect area_;
    std::vector<Column> columns_;
    int y_ = 0, rowHeight_ = 0;
};

// How long people wait for a page of 10,000 paragraphs: until it is there, and when they change the window or scroll.
#include "formattext/CwFormatText.h"

#include <QImage>
#include <QPainter>

#include <benchmark/benchmark.h>

#include <cstdlib>

namespace
{
// Times the first display of a page, its layout at a new width, and the drawing of one screen.
// page () makes the markup once for all three; changeWidth and drawScreen parse it before their
// loops, while readPage does so in each round.
constexpr int paragraphs = 10'000;
constexpr QRect screen (0, 0, 600, 800);

const CwFormatText::Source& page ()
{
    static const CwFormatText::Source made = []
    {
        // The 0 keeps a platform that the caller has chosen. It must be set before the font is
        // asked for.
        setenv ("QT_QPA_PLATFORM", "offscreen", 0);
        platform::messageFont ();
        std::string markup = "<text><block><column>";
        for (int i = 0; i < paragraphs; ++i)
            markup +=
                "<p>" + std::to_string (i) +
                ": The <style style='b'>virus scanner</style> is up to date and looks at all drives every day, also "
                "at <link id='x'>those</link> that are not always there.</p>";
        return CwFormatText::Source {.markup = markup + "</column></block></text>"};
    }();
    return made;
}

void readPage (benchmark::State& state)
{
    for (auto turn : state)
    {
        CwFormatText text;
        text.Parse (page ());
        benchmark::DoNotOptimize (text.Layout (screen.width ()));
    }
}

void changeWidth (benchmark::State& state)
{
    CwFormatText text;
    text.Parse (page ());
    int width = screen.width ();
    // Flips between 600 and 536, so no call gets the width of the call before and could return its
    // result.
    for (auto turn : state)
        benchmark::DoNotOptimize (text.Layout (width ^= 64));
}

void drawScreen (benchmark::State& state)
{
    CwFormatText text;
    text.Parse (page ());
    const int height = text.Layout (screen.width ()).height ();
    QImage image (screen.size (), QImage::Format_RGB32);
    int top = 0;
    for (auto turn : state)
    {
        // Scrolls one screen further and wraps at the end: with a height of 2,000 the tops are
        // 800, 1600, 400.
        top = (top + screen.height ()) % height;
        QPainter painter (&image);
        painter.translate (0, -top);
        // The rectangle is in the page's coordinates; the translation above brings just this part
        // into the image.
        text.Draw (painter, screen.translated (0, top));
    }
}

BENCHMARK (readPage)->Unit (benchmark::kMillisecond);
BENCHMARK (changeWidth)->Unit (benchmark::kMillisecond);
BENCHMARK (drawScreen)->Unit (benchmark::kMillisecond);
}

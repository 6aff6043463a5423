/*
 * Paints a full-screen background for a script: a vertical gradient, two texts from the top down,
 * one from the bottom up, and a picture in the lower right corner. The fonts and the picture are
 * made once in prepare, and painting relies on them; SetTexts may change the texts at any time.
 * Text, font and height belong together by their index, 0 to 2.
 */
#include "ui/dialogs/CmScriptBackDlg.h"

#include "drawing/CuButtonBitmaps.h"
#include "drawing/CuDrawing.h"
#include "platform/ui/text.h"
#include "report/CuMsgSink.h"
#include "ui/windows/CuScreen.h"

#include <QLinearGradient>
#include <QPainter>
#include <QScreen>

#include <algorithm>

namespace
{
constexpr int margin = 10;
constexpr std::array usualHeights {30, 20, 10};
}

CmScriptBackDlg::CmScriptBackDlg (QWidget* owner, Look look)
    : UiDialog (owner, NoCloseBox), look_ (std::move (look)), block_ (owner)
{
    setWindowFlag (Qt::FramelessWindowHint);
    setModal (false);
}

void CmScriptBackDlg::prepare ()
{
    // One 0 discards all three heights: {40, 0, 12} gives 30, 20 and 10.
    const std::array<int, 3>& heights =
        std::ranges::find (look_.heights, 0) == look_.heights.end () ? look_.heights : usualHeights;
    // The fonts are appended in the order of the texts, and draw looks them up by that index;
    // running this twice would leave the old ones in front.
    for (const int points : heights)
        fonts_.emplace_back (platform::fontFrom ({.face = look_.font.empty () ? "Times New Roman" : look_.font,
                                                  .height = platform::pointsToPixels (points)}));
    if (!look_.picture.empty ())
    {
        const CuMsgSuppress quiet;
        picture_ = CuStuff::WithoutColor (CuStuff::LoadBitmap (look_.picture), look_.transparentColor);
    }
    setGeometry (screen ()->geometry ());
    setWindowState (Qt::WindowFullScreen);
}

void CmScriptBackDlg::SetTexts (const std::array<std::optional<std::string_view>, 3>& texts)
{
    std::string all;
    for (std::size_t i = 0; i < texts.size (); ++i)
    {
        if (texts[i])
            texts_[i] = platform::readable (*texts[i]);
        // A line break goes in only between two texts that are not empty: "A", "" and "C" give
        // "A\nC" for screen readers.
        all += (all.empty () || texts_[i].empty () ? "" : "\n") + texts_[i];
    }
    setAccessibleName (platform::toQt (all));
    // repaint paints at once, where update would wait until the event loop runs again.
    repaint ();
}

// `y` is where the text begins or, upwards, ends; then where the next one does.
void CmScriptBackDlg::draw (QPainter& painter, std::size_t text, int width, std::uint32_t color, int& y,
                            bool upwards) const
{
    const platform::TextMeasure& font = fonts_[text];
    const std::vector<std::string> lines = CuWrapLines (texts_[text], font, width);
    const int height = static_cast<int> (lines.size ()) * font.lineHeight ();
    // Lines are painted downwards in both directions; only the start differs. Upwards from y =
    // 990, two lines of 30 start at 930, and y becomes 930.
    int top = upwards ? y - height : y;
    painter.setPen (CuStuff::ColorFrom (color));
    for (const std::string& line : lines)
    {
        font.draw (painter, {margin, top}, line);
        top += font.lineHeight ();
    }
    y += upwards ? -height : height;
}

void CmScriptBackDlg::paintEvent (QPaintEvent*)
{
    QPainter painter (this);
    QLinearGradient background (0, 0, 0, height ());
    background.setColorAt (0, CuStuff::ColorFrom (look_.start));
    background.setColorAt (1, CuStuff::ColorFrom (look_.end));
    painter.fillRect (rect (), background);

    int top = margin, bottom = height () - margin;
    // `top` is passed by reference, so the second text begins where the first one ended.
    draw (painter, 0, width () - 2 * margin, look_.topText, top, false);
    draw (painter, 1, width () - 2 * margin, look_.topText, top, false);
    // Three margins: left of the text, between text and picture, and right of the picture. At a
    // width of 1000 with a picture of 200, the text gets 770 and ends at 780, and the picture
    // starts at 790.
    draw (painter, 2, width () - picture_.width () - 3 * margin, look_.bottomText, bottom, true);
    painter.drawImage (width () - picture_.width () - margin, height () - picture_.height () - margin, picture_);
}

// The picture at the left side of a dialog: one at the top, one that is repeated downwards, one at the bottom.
#pragma once

#include <QImage>

#include <array>
#include <cstdint>
#include <string_view>

class QPainter;
class QRect;

namespace CuStuff
{
// Nothing, and the reason among the thread's messages, where the file cannot be read as a picture.
QImage LoadBitmap (std::string_view file);

// The picture without the pixels of one colour (red in the lowest byte, as scripts write colours).
QImage WithoutColor (const QImage& picture, std::uint32_t color);
}

class CuButtonBitmaps
{
public:
    static constexpr std::int32_t NoColor = -1;
    enum Place
    {
        Top,
        Middle,
        Bottom
    };

    // With `clamp`, no picture takes more than 200 by 300 pixels.
    explicit CuButtonBitmaps (bool clamp = false) noexcept : clamp_ (clamp) {}

    // One file, or a list "top|middle|bottom|transparent colour". False where one of them cannot be loaded; the others
    // are.
    bool Load (std::string_view text);
    void SetImage (Place place, const QImage& picture, std::int32_t transparentColor = NoColor);

    int Width () const noexcept { return width_; }
    void Paint (QPainter& painter, int x, int y, int height) const;

private:
    struct Entry
    {
        QImage picture;
        int width = 0, height = 0;
        bool isTransparent = false; // in one colour
    };

    bool clamp_;
    std::array<Entry, 3> entries_;
    int width_ = 0;
};

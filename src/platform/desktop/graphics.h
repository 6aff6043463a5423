// Pictures: made, read, drawn into, written, taken from the screen.
//
// They need the toolkit, so they come from the part of the program that has windows; it is loaded for the first
// picture. No display is needed, except for what stands on it. Colours have red in their lowest byte, then green, then
// blue. Calls that fail give nothing and leave their number in lastError ().
#pragma once

#include <cstdint>
#include <memory>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

namespace platform
{
// Right and bottom lie behind the last pixel.
struct Box
{
    int left = 0, top = 0, right = 0, bottom = 0;

    int width () const noexcept { return right - left; }
    int height () const noexcept { return bottom - top; }
};

struct PictureFont
{
    std::string face; // empty: that of dialogs
    int points = 0;
    int weight = 0; // 400 is normal, 700 bold; 0 leaves it to the system
    bool italic = false, underline = false, strikeOut = false;
};

// Writes lines into a picture, which must stay alive meanwhile.
class PictureText
{
public:
    virtual ~PictureText () = default;

    virtual int lineHeight () const = 0;
    virtual unsigned width (std::string_view text) const = 0;
    virtual void draw (int left, int top, std::string_view line) = 0;
};

class Picture
{
public:
    virtual ~Picture () = default;

    virtual int width () const = 0;
    virtual int height () const = 0;
    virtual std::unique_ptr<Picture> copy () const = 0;

    // What lies outside of the picture, or of the box of a text, is left out. The opacity goes up to 255, which hides
    // what was there.
    virtual void fill (const Box& box, std::uint32_t colour, unsigned opacity) = 0;
    virtual std::unique_ptr<PictureText> write (const PictureFont& font, std::uint32_t colour, const Box& box) = 0;

    // The content of a file, in the format that has this extension. Error 50 for one that pictures do not have.
    virtual std::optional<std::string> encode (std::string_view extension) const = 0;
};

struct Monitor
{
    Box all, work; // without the bars of the desktop
    bool isPrimary = false;
};

class Pictures
{
public:
    // Nothing where that part of the program is missing (error 126).
    static const Pictures* get ();

    virtual ~Pictures () = default;

    // Black. Of 1, 4, 8, 16, 24 or 32 bits for each pixel; up to 8, files get a table of 256 colours.
    virtual std::unique_ptr<Picture> create (std::int64_t width, std::int64_t height, int bits) const = 0;

    // The format follows from the content. Error 13 where that is no picture or a damaged one, 8 for one that is too
    // large.
    virtual std::unique_ptr<Picture> load (std::string_view path) const = 0;

    // The user's screen; without one there are no monitors.
    virtual std::vector<Monitor> monitors () const = 0;
    virtual std::optional<Box> activeWindow () const = 0; // with its frame
    virtual std::unique_ptr<Picture> capture (const Box& box) const = 0;
};
}

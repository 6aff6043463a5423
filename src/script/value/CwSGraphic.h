// GRAPHIC: one picture, or none yet. Scripts draw into it, and keep it in files.
//
// An operation that gives a new picture first checks what it was asked for: as long as that can fail, the old picture
// stays. Whoever takes pictures from the screen should know that covered windows show what covers them.
#pragma once

#include "platform/desktop/graphics.h"
#include "script/value/CwSValue.h"

#include <cstdint>
#include <memory>
#include <optional>
#include <string>
#include <string_view>

class CwSGraphic : public CwSRefVar
{
public:
    static constexpr CwSType type = CwSType::Graphic;

    enum TextFlag : unsigned
    {
        TextRight = 1,
        TextBottom = 2,
        TextEllipsis = 4,
        TextItalic = 8,
        TextUnderline = 16,
        TextStrikeout = 32
    };

    // In each of these, -1 stands for the edge of the picture.
    using Box = platform::Box;
    static constexpr Box whole {-1, -1, -1, -1};

    // Below 1 bit for each pixel, as many as the screen has. The sign of the height does not matter.
    bool Create (std::int64_t width, std::int64_t height, int bits);
    bool Load (std::string_view path);
    bool Save (std::string_view path) const;

    // How many lines did not fit.
    std::optional<std::int64_t> DrawText (std::string_view text, const platform::PictureFont& font,
                                          std::uint32_t colour, const Box& box, unsigned flags);

    // A transparency of 0 leaves the picture as it is, 255 and more hide it.
    bool FillRect (std::uint32_t colour, const Box& box, std::uint16_t transparency);

    bool Screenshot (std::uint32_t mode);
    bool SetQrCode (std::string_view text, int pixels, int border);

    CwSRefVar* MakeCopy () const override;

    const platform::Picture* Picture () const noexcept { return picture_.get (); } // null for none yet

private:
    std::unique_ptr<platform::Picture> picture_;
};

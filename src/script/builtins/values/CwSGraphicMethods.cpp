// The methods that scripts call on pictures.
#include "script/catalogue/CwSFuncDef.h"
#include "script/value/CwSGraphic.h"
#include "script/value/CwSPathOf.h"

#include <array>

namespace
{
CwSGraphic& receiver (CwSCall& call)
{
    return call.receiver->Get<CwSGraphic> ();
}

// Four numbers from one argument on; nothing after a message.
std::optional<CwSGraphic::Box> readBox (const CwSCall& call, std::size_t first)
{
    std::array<int, 4> edges {};
    for (std::size_t i = 0; i < edges.size (); ++i)
    {
        const std::optional<std::int64_t> edge = call.Int32 (first + i, -1);
        if (!edge)
            return std::nullopt;
        edges[i] = static_cast<int> (*edge);
    }
    return CwSGraphic::Box {edges[0], edges[1], edges[2], edges[3]};
}
}

bool Func_Graphic_Create (CwSCall& call)
{
    const auto width = call.Int32 (0), height = call.Int32 (1), bits = call.Int32 (2, -1);
    return width && height && bits &&
           (call.checkOnly || receiver (call).Create (*width, *height, static_cast<int> (*bits)));
}

bool Func_Graphic_Load (CwSCall& call)
{
    return call.checkOnly || receiver (call).Load (CwSPathOf (call.Text (0)));
}

bool Func_Graphic_Save (CwSCall& call)
{
    return call.checkOnly || receiver (call).Save (CwSPathOf (call.Text (0)));
}

bool Func_Graphic_DrawText (CwSCall& call)
{
    const auto points = call.Int32 (2), weight = call.Int32 (3), colour = call.UInt32 (4), flags = call.UInt32 (9);
    const auto box = readBox (call, 5);
    if (!points || !weight || !colour || !flags || !box)
        return false;
    const auto bits = static_cast<unsigned> (*flags);
    constexpr std::size_t longestFace = 31; // no face has a longer name
    const std::string_view face = call.Text (1);
    const platform::PictureFont font {std::string (face.size () > longestFace ? "" : face),
                                      static_cast<int> (*points),
                                      static_cast<int> (*weight),
                                      (bits & CwSGraphic::TextItalic) != 0,
                                      (bits & CwSGraphic::TextUnderline) != 0,
                                      (bits & CwSGraphic::TextStrikeout) != 0};
    return call.Return (call.checkOnly ? 0
                                       : receiver (call).DrawText (call.Text (0), font,
                                                                   static_cast<std::uint32_t> (*colour), *box, bits));
}

bool Func_Graphic_FillRect (CwSCall& call)
{
    constexpr std::int64_t opaque = 256;
    const auto colour = call.UInt32 (0), transparency = call.UInt32 (1, opaque);
    const auto box = readBox (call, 2);
    return colour && transparency && box &&
           (call.checkOnly || receiver (call).FillRect (static_cast<std::uint32_t> (*colour), *box,
                                                        static_cast<std::uint16_t> (*transparency)));
}

bool Func_Graphic_Screenshot (CwSCall& call)
{
    return call.checkOnly || receiver (call).Screenshot (static_cast<std::uint32_t> (call.Integer (0)));
}

bool Func_Graphic_SetQrCode (CwSCall& call)
{
    const auto pixels = call.Int32 (1, 3), border = call.Int32 (2, 2);
    return pixels && border &&
           (call.checkOnly ||
            receiver (call).SetQrCode (call.Text (0), static_cast<int> (*pixels), static_cast<int> (*border)));
}

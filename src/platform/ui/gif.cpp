/*
 * Encodes a picture as a GIF. Its pixels first become numbers in a table of at most 256 colours,
 * exactly if possible and more coarsely if not; encodeGif then writes the header, the table and
 * the numbers, which Packer compresses with LZW. Packer gathers codes into bytes and bytes into
 * blocks, and appends these to the caller's string. It must end with one call of finish, or the
 * last sequence and bits are lost.
 */
#include "platform/ui/gif.h"

#include <QImage>

#include <array>
#include <cstdint>
#include <optional>
#include <unordered_map>

namespace platform
{
namespace
{
// Packs the numbers of colours. Each sequence that was packed once has a code, and with every code one sequence more
// gets one: the longest known sequence and the number behind it. When all codes are taken, both sides begin anew.
class Packer
{
public:
    explicit Packer (std::string& out) : out_ (out) { restart (); }

    // The colours 5, 5, 5 give the codes 5 and 258: the second 5 is new behind the first, so 5 is
    // written and 258 stands for the pair, which the third 5 then completes.
    void add (std::uint8_t colour)
    {
        if (sequence_ == none)
        {
            sequence_ = colour;
            return;
        }
        const std::uint32_t key = sequence_ << 8 | colour;
        // The upper 13 bits of the product choose one of 8192 places. At most 3838 keys are held,
        // for the codes 258 to 4095, so the search meets its key or a free place.
        std::size_t at = key * 2654435761u >> 19;
        while (keys_[at] != none && keys_[at] != key)
            at = (at + 1) % keys_.size ();
        if (keys_[at] == key)
        {
            sequence_ = codes_[at];
            return;
        }
        put (sequence_);
        sequence_ = colour;
        // The colour in hand stays, and begins the first sequence after the restart.
        if (next_ == 1u << longest)
            return restart ();
        // The code given next needs one more bit: 512 is the first to take 10.
        if (next_ == 1u << length_)
            ++length_;
        keys_[at] = key;
        codes_[at] = static_cast<std::uint16_t> (next_++);
    }

    void finish ()
    {
        if (sequence_ != none)
            put (sequence_);
        put (end);
        while (count_ > 0)
            putByte ();
        closeBlock ();
        out_.push_back (0);
    }

private:
    static constexpr std::uint32_t clear = 256, end = 257, none = 0xFFFFFFFF;
    static constexpr unsigned longest = 12;

    void restart ()
    {
        // Must be written before the length falls back to 9, as the reader still expects the old
        // one.
        put (clear);
        keys_.fill (none);
        next_ = end + 1;
        length_ = 9;
    }

    void put (std::uint32_t code)
    {
        // At most 7 bits wait from before, so 12 more fit easily.
        bits_ |= std::uint64_t {code} << count_;
        count_ += static_cast<int> (length_);
        while (count_ >= 8)
            putByte ();
    }

    void putByte ()
    {
        block_.push_back (static_cast<char> (bits_ & 0xFF));
        bits_ >>= 8;
        count_ -= 8;
        if (block_.size () == 255)
            closeBlock ();
    }

    void closeBlock ()
    {
        // A block of length 0 ends the data, which is left to finish.
        if (block_.empty ())
            return;
        out_.push_back (static_cast<char> (block_.size ()));
        out_ += block_;
        block_.clear ();
    }

    std::string& out_;
    std::string block_;
    std::array<std::uint32_t, 8192> keys_ {}; // by the code before and the colour
    std::array<std::uint16_t, 8192> codes_ {};
    std::uint32_t sequence_ = none, next_ = 0;
    unsigned length_ = 9;
    std::uint64_t bits_ = 0;
    int count_ = 0;
};

// Nothing for more than 256 colours, where those are one that differ in the dropped bits only.
std::optional<QImage> countColours (const QImage& image, unsigned dropped)
{
    constexpr int most = 256, halfCovered = 128;
    // With 2 bits dropped, the mask is 0xFCFCFCFC. The rows below are read as QRgb, so the picture
    // must have 32 bits a pixel.
    const QRgb mask = (0xFFu >> dropped << dropped) * 0x01010101u;
    QImage indexed (image.size (), QImage::Format_Indexed8);
    QList<QRgb> colours;
    std::unordered_map<QRgb, std::uint8_t> numbers;
    for (int y = 0; y < image.height (); ++y)
    {
        const auto* const from = reinterpret_cast<const QRgb*> (image.constScanLine (y));
        std::uint8_t* const to = indexed.scanLine (y);
        for (int x = 0; x < image.width (); ++x)
        {
            // A pixel becomes either fully opaque or 0, so all transparent ones share one entry.
            // Opaque black stays apart from it, because the mask keeps upper bits of the alpha.
            const QRgb colour = qAlpha (from[x]) < halfCovered ? 0 : from[x] | 0xFF000000;
            if (x > 0 && from[x] == from[x - 1])
            {
                to[x] = to[x - 1];
                continue;
            }
            const auto [found, isNew] =
                numbers.try_emplace (colour & mask, static_cast<std::uint8_t> (colours.size ()));
            to[x] = found->second;
            if (!isNew)
                continue;
            // For the 257th colour the number above has wrapped to 0, but the whole result is
            // given up here.
            if (colours.size () == most)
                return std::nullopt;
            colours.append (colour);
        }
    }
    indexed.setColorTable (colours);
    return indexed;
}
}

QImage withFewColours (const QImage& image)
{
    constexpr unsigned mostDropped = 3;
    // The first try is exact. At 3 dropped bits, channel values such as 0x10 and 0x17 count as
    // one.
    for (unsigned dropped = 0; dropped <= mostDropped; ++dropped)
        if (const std::optional<QImage> indexed = countColours (image, dropped))
            return *indexed;
    return image.convertToFormat (QImage::Format_Indexed8);
}

std::string encodeGif (const QImage& image)
{
    const QImage indexed = withFewColours (image);
    const QList<QRgb> colours = indexed.colorTable ();
    std::string out = "GIF89a";
    const auto putSize = [&]
    {
        for (const int size : {indexed.width (), indexed.height ()})
        {
            out.push_back (static_cast<char> (size & 0xFF));
            out.push_back (static_cast<char> (size >> 8));
        }
    };
    putSize ();
    out += {'\xF7', 0, 0}; // a table of 256 colours
    int transparent = -1;
    for (int i = 0; i < 256; ++i)
    {
        // Unused entries are filled with opaque black, so they are not taken for the transparent
        // one.
        const QRgb colour = colours.value (i, qRgb (0, 0, 0));
        if (qAlpha (colour) == 0)
            transparent = i;
        out += {static_cast<char> (qRed (colour)), static_cast<char> (qGreen (colour)),
                static_cast<char> (qBlue (colour))};
    }
    if (transparent >= 0)
        out += {'\x21', '\xF9', 4, 1, 0, 0, static_cast<char> (transparent), 0};
    out += {'\x2C', 0, 0, 0, 0};
    putSize ();
    out += {0, 8};
    Packer packer (out);
    for (int y = 0; y < indexed.height (); ++y)
        for (int x = 0; x < indexed.width (); ++x)
            packer.add (indexed.constScanLine (y)[x]);
    packer.finish ();
    out.push_back ('\x3B');
    return out;
}
}

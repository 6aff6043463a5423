#include "script/value/CwSText.h"

#include "base/CuStr.h"
#include "script/value/CwSPiece.h"
#include "script/value/CwSTextPool.h"

#include <algorithm>
#include <cstdlib>
#include <cstring>
#include <new>
#include <stdexcept>

// The characters of the empty text: the NUL behind it.
struct CwSEmptyText
{
    CwSText text;
    char end = '\0';
};

namespace
{
constexpr std::size_t maxLength = 0xFFFFFF00;

std::size_t sizeWith (std::size_t capacity)
{
    if (capacity > maxLength)
        throw std::length_error ("text too long");
    return sizeof (CwSText) + capacity + 1;
}

// The sanitizers watch blocks of the general allocator only.
#ifdef VELANTIS_SANITIZED
constexpr std::size_t largestPooled = 0;
#else
constexpr std::size_t largestPooled = CwSTextPool::largest;
#endif

bool isPooled (std::size_t size) noexcept
{
    return size <= largestPooled;
}

std::uint64_t mix (std::uint64_t hash) noexcept
{
    hash *= 0x9E3779B97F4A7C15;
    return hash ^ hash >> 32;
}

// Eight characters as capital letters.
std::uint64_t folded (std::uint64_t word) noexcept
{
    constexpr std::uint64_t each = 0x0101010101010101, high = 0x80 * each;
    if (word & high) [[unlikely]]
    {
        std::uint64_t capitals = 0;
        for (int shift = 0; shift < 64; shift += 8)
            capitals |= std::uint64_t (static_cast<std::uint8_t> (CuToUpper (static_cast<char> (word >> shift))))
                        << shift;
        return capitals;
    }
    const std::uint64_t fromA = word + (0x80 - 'a') * each, behindZ = word + (0x7F - 'z') * each;
    return word - ((fromA & ~behindZ & high) >> 2);
}
}

CwSText* CwSText::NewRoom (std::size_t length)
{
    std::size_t size = sizeWith (length);
    if (isPooled (size))
        size += -size % CwSTextPool::step;
    CwSText* const text =
        new (isPooled (size) ? CwSTextPool::Take (size) : CwSTextPool::ResizeLarge (nullptr, size)) CwSText;
    text->capacity_ = static_cast<std::uint32_t> (size - sizeWith (0));
    text->SetLength (length);
    return text;
}

CwSText* CwSText::New (std::string_view source, std::size_t capacity)
{
    if (const void* const end = source.empty () ? nullptr : std::memchr (source.data (), '\0', source.size ()))
        source = source.substr (0, static_cast<const char*> (end) - source.data ());
    CwSText* const text = NewRoom (std::max (source.size (), capacity));
    std::copy (source.begin (), source.end (), text->Data ());
    text->SetLength (source.size ());
    return text;
}

CwSText* CwSText::NewPiece (std::string_view piece)
{
    constexpr std::size_t step = CwSTextPool::step;
    const std::size_t size = (sizeof (CwSText) + piece.size () + step) / step * step;
    CwSText* text;
    if (isPooled (size)) [[likely]] // scripts that take texts apart make little else
    {
        text = new (CwSTextPool::Take (size)) CwSText;
        text->capacity_ = static_cast<std::uint32_t> (size - sizeof (CwSText) - 1);
        text->SetLength (piece.size ());
    }
    else
        text = NewRoom (piece.size ());
    std::memcpy (text->Data (), piece.data (), piece.size ());
    return text;
}

void CwSText::Free (const CwSText* text) noexcept
{
    const std::size_t size = sizeof (CwSText) + text->capacity_ + 1;
    if (isPooled (size))
        CwSTextPool::Give (const_cast<CwSText*> (text), size);
    else
        std::free (const_cast<CwSText*> (text));
}

CwSText& CwSText::Empty () noexcept
{
    static constinit CwSEmptyText empty;
    return empty.text;
}

void CwSText::SetLength (std::size_t length) noexcept
{
    length_ = static_cast<std::uint32_t> (length);
    Data ()[length] = '\0';
    hash_ = 0;
}

CwSText* CwSText::Append (CwSText* text, std::string_view piece)
{
    const std::size_t oldLength = text->length_, length = oldLength + piece.size ();
    if (length > text->capacity_)
    {
        // Where the piece lies when it is a part of the text, which is about to move.
        const char* const start = text->Data ();
        const bool own = !std::less<> () (piece.data (), start) && !std::less<> () (start + oldLength, piece.data ());
        const std::size_t offset = own ? piece.data () - start : 0;

        const std::size_t capacity = std::max (length, std::min (2 * std::size_t (text->capacity_), maxLength));
        if (isPooled (sizeWith (text->capacity_)))
        {
            CwSText* const moved = NewRoom (capacity);
            std::copy_n (start, oldLength, moved->Data ());
            moved->AddRef ();
            Free (std::exchange (text, moved));
        }
        else
        {
            text = static_cast<CwSText*> (CwSTextPool::ResizeLarge (text, sizeWith (capacity)));
            text->capacity_ = static_cast<std::uint32_t> (capacity);
        }
        if (own)
            piece = {text->Data () + offset, piece.size ()};
    }
    std::copy (piece.begin (), piece.end (), text->Data () + oldLength);
    text->SetLength (length);
    return text;
}

// The highest bits of a hash depend on all characters.
std::uint32_t CwSText::HashOf (std::string_view text) noexcept
{
    std::uint64_t hash = text.size ();
    for (; !text.empty (); text.remove_prefix (std::min<std::size_t> (8, text.size ())))
        hash = mix (hash ^ folded (CwSWordOf (text.data (), text.size ())));
    return std::max<std::uint32_t> (hash >> 32, 1); // 0 means that it is not known yet
}

std::uint32_t CwSText::ComputeHash () const noexcept
{
    return hash_ = HashOf (View ());
}

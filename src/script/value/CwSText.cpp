#include "script/value/CwSText.h"

#include "base/CuStr.h"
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
    CwSText* const text = NewRoom (piece.size ());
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

std::uint32_t CwSText::HashOf (std::string_view text) noexcept
{
    const std::uint32_t hash = CuNameHash () (text) >> 32;
    return text.empty () || hash == 0 ? 1 : hash;
}

std::uint32_t CwSText::ComputeHash () const noexcept
{
    return hash_ = HashOf (View ());
}

// Memory for things that are built in great numbers and die together: syntax trees, parsed lists, search results.
//
// Memory is zeroed and fits every type. Nothing is freed, and no destructor runs, until all goes at once.
#pragma once

#include <cstddef>
#include <cstring>
#include <memory_resource>
#include <string_view>
#include <type_traits>
#include <utility>

class CuMemPool
{
public:
    explicit CuMemPool (std::size_t blockSize = 10000) : memory_ (blockSize) {}

    void* Alloc (std::size_t size)
    {
        total_ += size;
        const std::size_t taken = size + (size == 0); // every piece has an address of its own
        return std::memset (memory_.allocate (taken), 0, taken);
    }

    template <class Type, class... Arguments>
    requires std::is_trivially_destructible_v<Type> Type* New (Arguments&&... arguments)
    {
        return new (Alloc (sizeof (Type))) Type {std::forward<Arguments> (arguments)...};
    }

    // The copy ends with a NUL that is not counted.
    std::string_view StrDup (std::string_view text)
    {
        char* const copy = static_cast<char*> (Alloc (text.size () + 1));
        if (!text.empty ())
            std::memcpy (copy, text.data (), text.size ());
        return {copy, text.size ()};
    }

    std::size_t Total () const noexcept { return total_; }

private:
    std::pmr::monotonic_buffer_resource memory_;
    std::size_t total_ = 0;
};

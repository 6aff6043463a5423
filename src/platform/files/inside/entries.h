// What is in a directory of the host, as it tells it. The C library would ask three more questions about each
// directory.
#pragma once

#include <dirent.h>

#include <array>

namespace platform
{
// Calls the function with each entry, "." and ".." too. False, with errno, when the host could not tell them all.
template <class Function>
bool forEachEntry (int directory, Function function)
{
    constexpr std::size_t blockSize = 1 << 15;
    alignas (dirent64) std::array<char, blockSize> block;
    ssize_t size = 0;
    while ((size = getdents64 (directory, block.data (), block.size ())) > 0)
        for (ssize_t at = 0; at < size;)
        {
            const auto& entry = *reinterpret_cast<const dirent64*> (block.data () + at);
            function (entry);
            at += entry.d_reclen;
        }
    return size == 0;
}
}

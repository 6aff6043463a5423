// Something that the host has opened for this program, closed at the end of its life.
#pragma once

#include <string>
#include <string_view>
#include <utility>

namespace platform
{
class Descriptor
{
public:
    explicit Descriptor (int value = -1) noexcept : value_ (value) {}
    Descriptor (Descriptor&& other) noexcept : value_ (std::exchange (other.value_, -1)) {}
    Descriptor& operator= (Descriptor&& other) noexcept
    {
        std::swap (value_, other.value_);
        return *this;
    }
    ~Descriptor () { close (); }

    explicit operator bool () const noexcept { return value_ >= 0; }
    int get () const noexcept { return value_; }
    void close () noexcept;

private:
    int value_;
};

// The path of a file that is open, and what all such paths begin with.
inline constexpr std::string_view openPathStart = "/proc/self/fd/";
std::string openPath (int handle);
}

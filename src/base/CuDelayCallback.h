// Lets operations that take long tell what they are doing, without slowing them down.
//
// They call Progress as often as they like. The receiver gets a new text four times a second at most, and between the
// texts an empty call each time, in which it can keep its window alive.
#pragma once

#include "base/CuFormat.h"

#include <cstdint>
#include <optional>
#include <string_view>

class CuDelayCallback
{
public:
    virtual ~CuDelayCallback () = default;

    // Counts anew, up to this number; 0 where it is not known.
    void SetTotal (std::uint64_t total) noexcept;

    // Says that so many more are done, the last one of this name. The pattern, if there is one, takes the name, the
    // count and the total. An increment of 0 shows the name alone.
    void Progress (std::uint64_t increment, std::string_view name, const CuText& pattern = "");

    // Shows a text at once.
    template <class... Arguments>
    void SetText (const CuText& pattern, Arguments&&... arguments)
    {
        Notify (CuFormat (pattern, arguments...));
    }

protected:
    virtual void Notify (std::optional<std::string_view> text) = 0;

    std::uint64_t Done () const noexcept { return done_; }
    std::uint64_t Total () const noexcept { return total_; }

private:
    std::uint64_t done_ = 0, total_ = 0;
    std::uint64_t lastText_ = 0; // when it was
};

#include "base/CuDelayCallback.h"

#include "platform/time.h"

void CuDelayCallback::SetTotal (std::uint64_t total) noexcept
{
    total_ = total;
    done_ = 0;
}

void CuDelayCallback::Progress (std::uint64_t increment, std::string_view name, const CuText& pattern)
{
    constexpr std::uint64_t pause = 250;
    done_ += increment;
    const std::uint64_t now = platform::tickCount64 ();
    if (lastText_ != 0 && now - lastText_ < pause)
        return Notify (std::nullopt);
    lastText_ = now;

    const bool own = !CuPickText (pattern).empty ();
    if (increment == 0)
        SetText (own ? pattern : "[*]", name);
    else if (total_ == 0)
        SetText (own ? pattern : "[2]: [1]", name, done_);
    else
        SetText (own ? pattern : "[2] / [3]: [1]", name, done_, total_);
}

// What a function that takes long tells meanwhile: the second line of the script's progress window.
#pragma once

#include "base/CuFail.h"
#include "script/builtins/common.h"

#include <functional>

// Empty where no such window is open, or the flags ask for silence.
inline std::function<void (std::string_view text)> CwSProgress (CwSCall& call, std::int64_t flags)
{
    constexpr std::int64_t silent = 0x80000000;
    CwScriptAdd& host = call.engine->Host ();
    if (flags & silent || !host.GetProgressWnd (1))
        return {};
    return [&host] (std::string_view text)
    {
        const CuMsgSuppress quiet;
        host.ProgressDlgText (std::nullopt, text, true);
    };
}

// What a function that takes long tells meanwhile: the second line of the script's progress window.
#pragma once

#include "script/builtins/common.h"
#include "script/engine/CwSWindows.h"

#include <functional>

// Empty where no such window is open, or the flags ask for silence. Texts that follow each other fast may be skipped.
inline std::function<void (std::string_view text)> CwSProgress (CwSCall& call, std::int64_t flags,
                                                                bool skippable = true)
{
    constexpr std::int64_t silent = 0x80000000;
    CwSWindows* const windows = call.engine->Host ().WindowsSoFar ();
    if (flags & silent || !windows || !windows->GetProgressWnd (1))
        return {};
    return [windows, skippable] (std::string_view text)
    {
        const CuMsgSuppress quiet;
        windows->ProgressDlgText (std::nullopt, text, skippable);
    };
}

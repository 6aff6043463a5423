// Windows that tell how far a script is. They ask nobody anything, so a script that opens them runs without a display
// too.
#include "script/builtins/dialogs/dialogs.h"

namespace
{
constexpr std::int64_t unchanged = -1;

// Nothing in a check.
CwSWindows* toShow (const CwSCall& call)
{
    return call.checkOnly ? nullptr : CwSShow (*call.engine);
}

// Nothing either while there is no window that could show it.
CwSWindows* alreadyOpen (const CwSCall& call)
{
    return call.checkOnly ? nullptr : call.engine->Host ().WindowsSoFar ();
}
}

bool Func_ProgressDlgShow (CwSCall& call)
{
    CwSWindows* const windows = toShow (call);
    return !windows || windows->ProgressDlgShow (call.Text (0), call.Bool (1), call.GivenText (2));
}

bool Func_ProgressDlgHide (CwSCall& call)
{
    CwSWindows* const windows = alreadyOpen (call);
    return !windows || windows->ProgressDlgShow (std::nullopt, false, std::nullopt);
}

bool Func_ProgressDlgText (CwSCall& call)
{
    CwSWindows* const windows = alreadyOpen (call);
    return !windows || windows->ProgressDlgText (call.GivenText (0), call.GivenText (1), call.Bool (2));
}

bool Func_ProgressDlgBar (CwSCall& call)
{
    const auto position = call.Int32 (0), minimum = position ? call.Int32 (1, unchanged) : std::nullopt;
    const auto maximum = minimum ? call.Int32 (2, unchanged) : std::nullopt;
    if (!maximum)
        return false;
    CwSWindows* const windows = alreadyOpen (call);
    return !windows || windows->ProgressDlgBar (static_cast<int> (*position), static_cast<int> (*minimum),
                                                static_cast<int> (*maximum));
}

bool Func_ProgressDlgCancel (CwSCall& call)
{
    CwSWindows* const windows = alreadyOpen (call);
    return call.ReturnBool (windows ? windows->ProgressDlgCancel () : false);
}

bool Func_ProgressDlgShowEx (CwSCall& call)
{
    const auto place = call.Int32 (2, 1), width = place ? call.Int32 (3) : std::nullopt;
    const auto height = width ? call.Int32 (4) : std::nullopt;
    if (!height)
        return false;
    CwSWindows* const windows = toShow (call);
    return !windows || windows->ProgressDlgShowEx (call.Text (0), call.Text (1), static_cast<int> (*place),
                                                   static_cast<int> (*width), static_cast<int> (*height));
}

bool Func_ProgressDlgHideEx (CwSCall& call)
{
    CwSWindows* const windows = alreadyOpen (call);
    return !windows || windows->ProgressDlgShowEx (std::nullopt, {}, 0, 0, 0);
}

bool Func_ProgressDlgTextEx (CwSCall& call)
{
    CwSWindows* const windows = alreadyOpen (call);
    return !windows || windows->ProgressDlgTextEx (call.GivenText (0), call.GivenText (1));
}

bool Func_ProgressDlgStreamFileEx (CwSCall& call)
{
    const auto delay = call.UInt32 (1, 1000);
    const std::string file = CwSPath (call, 0);
    if (!delay)
        return false;
    CwSWindows* const windows = file.empty () ? alreadyOpen (call) : toShow (call);
    return !windows || windows->ProgressDlgStreamFileEx (file, static_cast<std::uint32_t> (*delay));
}

bool Func_ProgressDlgWaitEx (CwSCall& call)
{
    CwSWindows* const windows = alreadyOpen (call);
    return !windows || windows->ProgressDlgWaitEx ();
}

// ---- The window that covers the whole screen

bool Func_BackgroundDlgShow (CwSCall& call)
{
    constexpr std::int64_t magenta = 0xFF00FF, blue = 0xFF0000, white = 0xFFFFFF;
    constexpr std::array<std::int64_t, 10> defaults {0, magenta, 0, 0, 0, 0, blue, 0, white, white};
    std::array<std::uint32_t, defaults.size ()> numbers {};
    for (std::size_t i = 1; i < defaults.size (); ++i)
        if (i != 2)
        {
            const auto number = call.UInt32 (i, defaults[i]);
            if (!number)
                return false;
            numbers[i] = static_cast<std::uint32_t> (*number);
        }
    CwSWindows* const windows = toShow (call);
    return !windows || windows->BackgroundDlgShow ({.bitmap = call.Text (0),
                                                    .transparentColor = numbers[1],
                                                    .font = call.Text (2),
                                                    .heights = {numbers[3], numbers[4], numbers[5]},
                                                    .colorStart = numbers[6],
                                                    .colorEnd = numbers[7],
                                                    .colorTop = numbers[8],
                                                    .colorBottom = numbers[9]});
}

bool Func_BackgroundDlgText (CwSCall& call)
{
    CwSWindows* const windows = alreadyOpen (call);
    return !windows || windows->BackgroundDlgText (call.GivenText (0), call.GivenText (1), call.GivenText (2));
}

bool Func_BackgroundDlgHide (CwSCall& call)
{
    CwSWindows* const windows = alreadyOpen (call);
    return !windows || windows->BackgroundDlgHide ();
}

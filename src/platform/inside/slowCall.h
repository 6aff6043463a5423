// Calls into the host that may take a minute and cannot be interrupted, such as the search for a computer's address.
#pragma once

#include "platform/error.h"
#include "platform/signals.h"
#include "platform/sync.h"

#include <memory>
#include <optional>
#include <system_error>
#include <thread>
#include <type_traits>
#include <utility>

namespace platform
{
// Makes the call on a thread of its own, which is left alone once the program is asked to end: nothing then, and error
// 1223. The call gives an optional answer, and must own all that it uses.
template <class Call>
std::invoke_result_t<Call> callUnlessStopped (Call call)
{
    struct State
    {
        Event done;
        std::invoke_result_t<Call> answer;
        ErrorCode error = error::none;
    };
    const auto state = std::make_shared<State> ();
    if (!state->done)
        return std::nullopt;
    try
    {
        std::thread (
            [state, call = std::move (call)]
            {
                state->answer = call ();
                state->error = lastError ();
                state->done.set ();
            })
            .detach ();
    }
    catch (const std::system_error&)
    {
        return fail (error::notEnoughMemory), std::nullopt;
    }
    if (waitForAny ({&state->done, &stopRequest ()}) != 0)
        return fail (error::cancelled), std::nullopt;
    setLastError (state->error);
    return std::move (state->answer);
}
}

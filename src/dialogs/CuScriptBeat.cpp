#include "dialogs/CuScriptBeat.h"

#include "script/engine/CwScript.h"

#include <system_error>

namespace
{
constexpr std::uint32_t interval = 50; // milliseconds
}

CuScriptBeat::~CuScriptBeat ()
{
    Stop ();
}

void CuScriptBeat::Start (CwScript& engine)
{
    if (thread_.joinable ())
        return;
    engine_ = &engine;
    stop_.reset ();
    try
    {
        thread_ = std::thread (
            [this]
            {
                while (!stop_.wait (interval))
                    engine_->RequestRefresh ();
            });
    }
    catch (const std::system_error&)
    {
    }
}

void CuScriptBeat::Stop ()
{
    if (!thread_.joinable ())
        return;
    stop_.set ();
    thread_.join ();                 // it never waits for anybody
    engine_->RequestRefresh (false); // what is left would slow down the scripts of other engines
}

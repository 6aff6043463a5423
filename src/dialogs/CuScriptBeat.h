// Reminds an engine of the windows that stand open while its script works: twenty times a second its host looks at
// them, also where the script calls no function for a long time.
#pragma once

#include "platform/sync.h"

#include <thread>

class CwScript;

class CuScriptBeat
{
public:
    ~CuScriptBeat ();

    // Nothing happens where it beats already, and where no thread is to be had: the work is worth more than its window.
    void Start (CwScript& engine);
    void Stop ();

private:
    CwScript* engine_ = nullptr;
    platform::Event stop_;
    std::thread thread_;
};

// An account that a thread works as, and starts programs as.
#pragma once

#include "platform/machine/host.h"
#include "platform/users/logon.h"

#include <memory>

// What a thread carries while it works as another user, and hands on to its workers.
struct CuStartAccount
{
    std::shared_ptr<const platform::Logon> user; // none where only the network sees him
    bool startsLogins = false;        // programs get the environment of a login instead of the program's own
    platform::NetworkAccount network; // for connections that name no user
};

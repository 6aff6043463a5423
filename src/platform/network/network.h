// Directories of other computers that this one has connected to.
//
// A network path "\\server\share" leads to where the host has mounted the share; a letter can stand for it. Shares that
// the host has not mounted yet are mounted here: by the host itself when the program runs as root, else by the desktop.
// Passwords are used for that and never kept.
#pragma once

#include "platform/machine/host.h"

#include <string>
#include <string_view>
#include <vector>

namespace platform
{
struct Connection
{
    std::string local; // "X:", or empty
    std::string remote;
    std::string provider; // the host's name for the kind of network; empty where nothing is mounted at the moment
};
std::vector<Connection> connections ();

// The local name may be empty. A remembered letter is there again after the machine has started anew, but leads nowhere
// until the share is connected. Error 85 for a letter in use, 53 for an unknown computer, 1326 for a wrong account.
bool connectShare (std::string_view local, std::string_view remote, const NetworkAccount& account, bool remember);

// By letter or by network path. Error 2250 where there is no such connection, 2401 while files are open, unless `force`
// is set. What somebody else has mounted stays mounted.
bool disconnectShare (std::string_view name, bool forget, bool force);

// The network path behind a letter; error 2250 where it does not stand for one.
std::optional<std::string> connectionOf (std::string_view drive);

// The name that computers of one network call it by.
std::string workgroup ();
}

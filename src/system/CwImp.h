// Working as another user: the calling thread takes on his rights, and programs that it starts run as him.
//
// Only a program that runs as root can do this for others than its own user. Whoever asks for the network only stays
// who he is, and is the other one for the computers that he connects to.
#pragma once

#include "base/CuStartAccount.h"

#include <memory>
#include <optional>
#include <string>
#include <string_view>

namespace CwImp
{
enum class Mode
{
    Full = 0,       // with his environment, and with access to the screen
    ThreadOnly = 1, // with the program's environment
    NetworkOnly = 3
};

// What RunAsUser has changed on this thread. It is undone on the same thread, at the latest when the context ends.
class Context
{
public:
    Context () = default;
    ~Context () { Release (); }
    Context (const Context&) = delete;
    Context& operator= (const Context&) = delete;

    bool IsActive () const noexcept { return account_ != nullptr; }
    bool Release ();

private:
    friend bool RunAsUser (std::string_view domain, std::string_view user, std::string_view password,
                           Context& context, Mode mode);

    std::shared_ptr<const CuStartAccount> account_, previous_;
    bool isOnScreen_ = false;
};

// Without a user nothing happens, successfully.
bool RunAsUser (std::string_view domain, std::string_view user, std::string_view password, Context& context,
                Mode mode);

// For programs that are started on this thread: the user whose login they are, if any.
std::shared_ptr<const platform::Logon> LoginForPrograms ();

// For connections that name no user.
platform::NetworkAccount ConnectionAccount ();
}

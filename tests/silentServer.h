// Another computer whose service has stopped: it takes every call and never says a word.
#pragma once

#include <netinet/in.h>
#include <sys/socket.h>
#include <unistd.h>

class SilentServer
{
public:
    SilentServer ()
    {
        sockaddr_in address = {.sin_family = AF_INET, .sin_addr = {htonl (INADDR_LOOPBACK)}};
        socklen_t size = sizeof address;
        auto* const place = reinterpret_cast<sockaddr*> (&address);
        if (bind (socket_, place, size) == 0 && listen (socket_, 10) == 0 && getsockname (socket_, place, &size) == 0)
            port = ntohs (address.sin_port);
    }
    ~SilentServer () { close (socket_); }
    SilentServer (const SilentServer&) = delete;
    SilentServer& operator= (const SilentServer&) = delete;

    int port = 0; // of this computer

protected:
    const int socket_ = socket (AF_INET, SOCK_STREAM | SOCK_CLOEXEC, 0);
};

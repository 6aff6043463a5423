// A small web server on this computer, for tests of those who ask one.
#pragma once

#include <arpa/inet.h>
#include <netinet/in.h>
#include <sys/socket.h>
#include <unistd.h>

#include <atomic>
#include <functional>
#include <mutex>
#include <string>
#include <string_view>
#include <thread>
#include <utility>
#include <vector>

// Answers one connection after the other on a thread of its own, from the constructor to the
// destructor. The answer function runs on that thread, so what it shares with a test needs its own
// protection.
class WebServer
{
public:
    // Gets the head of a request and writes the answer; the connection is closed behind it.
    using Answer =
        std::function<void (const std::string& request, const std::function<bool (std::string_view)>& send)>;

    explicit WebServer (Answer answer) : answer_ (std::move (answer)), socket_ (socket (AF_INET, SOCK_STREAM, 0))
    {
        sockaddr_in address {};
        address.sin_family = AF_INET;
        address.sin_addr.s_addr = htonl (INADDR_LOOPBACK);
        socklen_t size = sizeof address;
        // The port is still 0 here, so the system picks a free one, which getsockname then reads
        // back.
        bind (socket_, reinterpret_cast<sockaddr*> (&address), size);
        getsockname (socket_, reinterpret_cast<sockaddr*> (&address), &size);
        port_ = ntohs (address.sin_port);
        listen (socket_, 8);
        thread_ = std::thread ([this] { Serve (); });
    }
    ~WebServer ()
    {
        // Makes the waiting accept fail, which ends the loop in Serve. The socket is closed only
        // after the join, so that its number can't be reused while the thread still has it.
        shutdown (socket_, SHUT_RDWR);
        thread_.join ();
        close (socket_);
    }
    WebServer (const WebServer&) = delete;
    WebServer& operator= (const WebServer&) = delete;

    unsigned Port () const { return port_; }
    // The path has to bring its own leading slash.
    std::string Url (std::string_view path) const
    {
        return "http://127.0.0.1:" + std::to_string (port_) + std::string (path);
    }

    // The heads of all requests so far, which are forgotten.
    std::vector<std::string> TakeRequests ()
    {
        const std::scoped_lock lock (mutex_);
        return std::exchange (requests_, {});
    }

private:
    void Serve ()
    {
        for (int client; (client = accept (socket_, nullptr, nullptr)) >= 0; close (client))
        {
            std::string request;
            char c = 0;
            // Reads single bytes so as to stop right behind the blank line. If the client hangs up
            // earlier, the incomplete head is recorded and answered all the same.
            while (!request.ends_with ("\r\n\r\n") && recv (client, &c, 1, 0) == 1)
                request += c;
            {
                const std::scoped_lock lock (mutex_);
                // Recorded before it is answered, so a client that has its answer finds its
                // request in TakeRequests.
                requests_.push_back (request);
            }
            answer_ (request,
                     [&] (std::string_view text)
                     {
                         while (!text.empty ())
                         {
                             // It may take only part of the text, hence the loop. Without
                             // MSG_NOSIGNAL a client that has gone would end the test program by
                             // SIGPIPE.
                             const ssize_t count = send (client, text.data (), text.size (), MSG_NOSIGNAL);
                             if (count <= 0)
                                 return false;
                             text.remove_prefix (static_cast<std::size_t> (count));
                         }
                         return true;
                     });
            shutdown (client, SHUT_WR);
        }
    }

    Answer answer_;
    int socket_;
    unsigned port_ = 0;
    std::mutex mutex_;
    std::vector<std::string> requests_;
    std::thread thread_;
};

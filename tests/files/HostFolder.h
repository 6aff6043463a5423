// A fresh directory of the host, seen from outside through `host` and from the program through `path`.
#pragma once

#include "platform/files/drives.h"
#include "platform/files/home.h"
#include "report/CuMsgSink.h"

#include <gmock/gmock.h>

#include <filesystem>
#include <fstream>
#include <functional>
#include <string>

#include <signal.h>
#include <sys/wait.h>
#include <unistd.h>

class HostFolder : public testing::Test
{
protected:
    HostFolder () : host (platform::homeDirectory () + "/host"), path (platform::programPath (host.string ()) + '\\')
    {
        std::filesystem::remove_all (host);
        std::filesystem::create_directories (host);
    }

    void put (const std::string& name, const std::string& content = {}) const
    {
        std::filesystem::create_directories ((host / name).parent_path ());
        std::ofstream (host / name) << content;
    }

    std::string get (const std::string& name) const
    {
        std::ifstream file (host / name);
        return {std::istreambuf_iterator<char> (file), {}};
    }

    bool has (const std::string& name) const
    {
        return std::filesystem::exists (std::filesystem::symlink_status (host / name));
    }

    // What was reported since the last call, newest line first.
    static std::string messages ()
    {
        std::string text = CuThreadContext::Get ().details.Detach ();
        CuMsgSink::ClearError ();
        return text;
    }

    const std::filesystem::path host;
    const std::string path;
};

// Another process of the program. It does its work, and holds what it has opened until the end of the object.
class OtherProcess
{
public:
    // The work returns what is to be kept alive, or false.
    template <class Work>
    explicit OtherProcess (Work work)
    {
        int ready[2], end[2];
        if (pipe (ready) != 0 || pipe (end) != 0)
            std::abort ();
        process_ = fork ();
        char byte = 0;
        if (process_ == 0)
        {
            close (end[1]);
            const auto held = work ();
            _exit (held && write (ready[1], &byte, 1) == 1 && read (end[0], &byte, 1) == 0 ? 0 : 1);
        }
        close (ready[1]);
        close (end[0]);
        ready_ = ready[0];
        end_ = end[1];
    }
    ~OtherProcess ()
    {
        kill (process_, SIGKILL);
        waitpid (process_, nullptr, 0);
        close (ready_);
        close (end_);
    }
    OtherProcess (const OtherProcess&) = delete;
    OtherProcess& operator= (const OtherProcess&) = delete;

    // Waits until the work is done.
    bool succeeds () const
    {
        char byte = 0;
        return read (ready_, &byte, 1) == 1;
    }

private:
    pid_t process_ = 0;
    int ready_ = -1, end_ = -1;
};

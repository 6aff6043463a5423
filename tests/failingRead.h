// A disk that cannot be read in one place, or a volume that cannot do something, as far as a thread can tell.
#pragma once

#include <linux/filter.h>
#include <linux/seccomp.h>
#include <sys/prctl.h>
#include <sys/syscall.h>

#include <cerrno>
#include <cstddef>
#include <functional>
#include <thread>
#include <vector>

// Works where the host answers calls as these steps tell. It never lifts that, so it is a thread's own.
inline void withFilter (std::vector<sock_filter> steps, const std::function<void ()>& work)
{
    const auto run = [&]
    {
        const sock_fprog filter {static_cast<unsigned short> (steps.size ()), steps.data ()};
        prctl (PR_SET_NO_NEW_PRIVS, 1, 0, 0, 0);
        prctl (PR_SET_SECCOMP, SECCOMP_MODE_FILTER, &filter);
        work ();
    };
    std::thread (run).join ();
}

// Each attempt to read so many bytes at once fails.
inline void withFailingRead (unsigned size, const std::function<void ()>& work, unsigned call = SYS_read,
                             unsigned error = EIO)
{
    constexpr unsigned char other = 3, same = 1;
    withFilter ({BPF_STMT (BPF_LD | BPF_W | BPF_ABS, offsetof (seccomp_data, nr)),
                 BPF_JUMP (BPF_JMP | BPF_JEQ | BPF_K, call, 0, other),
                 BPF_STMT (BPF_LD | BPF_W | BPF_ABS, offsetof (seccomp_data, args[2])),
                 BPF_JUMP (BPF_JMP | BPF_JEQ | BPF_K, size, 0, same),
                 BPF_STMT (BPF_RET | BPF_K, SECCOMP_RET_ERRNO | error),
                 BPF_STMT (BPF_RET | BPF_K, SECCOMP_RET_ALLOW)},
                work);
}

// Each such call fails.
inline void withFailingCall (unsigned call, unsigned error, const std::function<void ()>& work)
{
    withFilter ({BPF_STMT (BPF_LD | BPF_W | BPF_ABS, offsetof (seccomp_data, nr)),
                 BPF_JUMP (BPF_JMP | BPF_JEQ | BPF_K, call, 0, 1),
                 BPF_STMT (BPF_RET | BPF_K, SECCOMP_RET_ERRNO | error),
                 BPF_STMT (BPF_RET | BPF_K, SECCOMP_RET_ALLOW)},
                work);
}

// A disk that cannot be read in one place, as far as a thread can tell.
#pragma once

#include <linux/filter.h>
#include <linux/seccomp.h>
#include <sys/prctl.h>
#include <sys/syscall.h>

#include <cerrno>
#include <cstddef>
#include <functional>
#include <thread>

// Works where each attempt to read so many bytes at once fails. The host never lifts that, so it is a thread's own.
inline void withFailingRead (unsigned size, const std::function<void ()>& work, unsigned call = SYS_read,
                             unsigned error = EIO)
{
    const auto run = [&]
    {
        constexpr unsigned char other = 3, same = 1;
        sock_filter steps[] = {BPF_STMT (BPF_LD | BPF_W | BPF_ABS, offsetof (seccomp_data, nr)),
                               BPF_JUMP (BPF_JMP | BPF_JEQ | BPF_K, call, 0, other),
                               BPF_STMT (BPF_LD | BPF_W | BPF_ABS, offsetof (seccomp_data, args[2])),
                               BPF_JUMP (BPF_JMP | BPF_JEQ | BPF_K, size, 0, same),
                               BPF_STMT (BPF_RET | BPF_K, SECCOMP_RET_ERRNO | error),
                               BPF_STMT (BPF_RET | BPF_K, SECCOMP_RET_ALLOW)};
        const sock_fprog filter {std::size (steps), steps};
        prctl (PR_SET_NO_NEW_PRIVS, 1, 0, 0, 0);
        prctl (PR_SET_SECCOMP, SECCOMP_MODE_FILTER, &filter);
        work ();
    };
    std::thread (run).join ();
}

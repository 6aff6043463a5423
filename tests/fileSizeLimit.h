// A disk that is full, as far as this process can tell: its files cannot grow beyond a size.
#pragma once

#include <csignal>
#include <sys/resource.h>

class FileSizeLimit
{
public:
    explicit FileSizeLimit (rlim_t size)
    {
        std::signal (SIGXFSZ, SIG_IGN);
        getrlimit (RLIMIT_FSIZE, &before_);
        const rlimit limit {size, before_.rlim_max};
        setrlimit (RLIMIT_FSIZE, &limit);
    }
    ~FileSizeLimit () { setrlimit (RLIMIT_FSIZE, &before_); }
    FileSizeLimit (const FileSizeLimit&) = delete;
    FileSizeLimit& operator= (const FileSizeLimit&) = delete;

private:
    rlimit before_ {};
};

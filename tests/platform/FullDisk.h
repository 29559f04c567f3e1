#pragma once

#include <csignal>
#include <sys/resource.h>

namespace wrenamp
{

/** Simulates a full disk: as long as this object exists, no file can grow beyond `maxBytes`. */
class FullDisk
{
public:
    explicit FullDisk (rlim_t maxBytes)
    {
        getrlimit (RLIMIT_FSIZE, &usual);
        const rlimit limited { maxBytes, usual.rlim_max };
        setrlimit (RLIMIT_FSIZE, &limited);
    }

    ~FullDisk()
    {
        setrlimit (RLIMIT_FSIZE, &usual);
        std::signal (SIGXFSZ, handler);
    }

    FullDisk (const FullDisk&) = delete;
    FullDisk& operator= (const FullDisk&) = delete;

private:
    void (*const handler) (int) = std::signal (SIGXFSZ, SIG_IGN);
    rlimit usual {};
};

} // namespace wrenamp

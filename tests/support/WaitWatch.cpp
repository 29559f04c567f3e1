#include "support/WaitWatch.h"

#if defined(__linux__) && defined(__x86_64__) && ! defined(__SANITIZE_ADDRESS__) && ! defined(__SANITIZE_THREAD__)

#include <csignal>
#include <dlfcn.h>
#include <pthread.h>
#include <sys/prctl.h>

namespace
{

constinit thread_local int locks = 0;

// While `blockSystemCalls` is 1, the kernel does not carry out this thread's system calls, but sends the signal SIGSYS.
// The signal handler stores the number of the call in `blockedCall`.
constinit thread_local volatile char blockSystemCalls = 0;
constinit thread_local volatile int blockedCall = -1;

constexpr int setSystemCallDispatch = 59; // PR_SET_SYSCALL_USER_DISPATCH, since Linux 5.11; older headers lack it

void handleSystemCall (int, siginfo_t* info, void*)
{
    blockSystemCalls = 0;
    blockedCall = info->si_syscall;
}

} // namespace

extern "C" int pthread_mutex_lock (pthread_mutex_t* mutex) noexcept
{
    using Lock = int (*) (pthread_mutex_t*);
    static constinit Lock original = nullptr; // a race is harmless, as all threads find the same function
    if (original == nullptr)
        original = reinterpret_cast<Lock> (dlsym (RTLD_NEXT, "pthread_mutex_lock"));

    ++locks;
    return original (mutex);
}

std::optional<wrenamp::test::Waits> wrenamp::test::waitsDuring (const std::function<void()>& work)
{
    struct sigaction action = {}, previous = {};
    action.sa_sigaction = handleSystemCall;
    action.sa_flags = SA_SIGINFO;
    sigaction (SIGSYS, &action, &previous);
    if (prctl (setSystemCallDispatch, 1, 0, 0, &blockSystemCalls) != 0)
        return std::nullopt;

    blockedCall = -1;
    const auto locksBefore = locks;
    blockSystemCalls = 1;
    work();
    blockSystemCalls = 0;

    prctl (setSystemCallDispatch, 0, 0, 0, 0);
    sigaction (SIGSYS, &previous, nullptr);
    return Waits { locks - locksBefore, blockedCall < 0 ? std::nullopt : std::optional<int> (blockedCall) };
}

#else

std::optional<wrenamp::test::Waits> wrenamp::test::waitsDuring (const std::function<void()>&)
{
    return std::nullopt;
}

#endif

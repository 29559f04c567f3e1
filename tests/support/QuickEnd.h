#pragma once

#include <cstdio>
#include <cstdlib>

namespace wrenamp::support
{

/** For the end of main. The request for updates of a window that was open may still be inside a library that
    exit() would clean up. */
inline int endQuickly (int status)
{
#if ! defined __SANITIZE_ADDRESS__ && ! defined __SANITIZE_THREAD__ // they report what is left over at a normal end
    std::fflush (nullptr);
    std::_Exit (status);
#endif
    return status;
}

} // namespace wrenamp::support

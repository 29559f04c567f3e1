// What the sanitizers have to know about the framework.

#include <dlfcn.h>

/** Keeps every library loaded until the end. The framework lets go of X11 earlier, and the leak check would then take
    what X11 keeps for itself for lost. */
extern "C" int dlclose (void*) noexcept
{
    return 0;
}

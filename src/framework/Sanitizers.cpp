// Linked into builds with sanitizers.

#include <dlfcn.h>

/** Replaces dlclose(), so that no library is unloaded. JUCE unloads X11 before the process ends, and LeakSanitizer
    would then report all memory that X11 still uses. */
extern "C" int dlclose (void*) noexcept
{
    return 0;
}

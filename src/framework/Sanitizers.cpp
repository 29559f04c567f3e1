// What the sanitizers have to know about the framework.

#include <dlfcn.h>

/** Keeps every library loaded until the end. The framework lets go of X11 earlier, and the leak check would then take
    what X11 keeps for itself for lost. */
extern "C" int dlclose (void*) noexcept
{
    return 0;
}

/** The framework's JACK device writes its set of connected ports while its callback reads it. Only the innermost
    function counts here, so that our own code below the same callback stays under watch. */
extern "C" const char* __tsan_default_suppressions();
extern "C" const char* __tsan_default_suppressions()
{
    return "race_top:juce::BigInteger\n"
           "race_top:juce::HeapBlock<unsigned int\n";
}

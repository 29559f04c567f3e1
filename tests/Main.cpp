#include "platform/DataFolders.h"
#include "platform/Platform.h"

#include <gtest/gtest.h>
#include <juce_gui_basics/juce_gui_basics.h>

#ifdef __SANITIZE_ADDRESS__
#include <fontconfig/fontconfig.h>
#include <sanitizer/lsan_interface.h>
#endif

int main (int argc, char** argv)
{
#ifdef __SANITIZE_ADDRESS__
    {
        // LeakSanitizer cannot follow the pointers in fontconfig's configuration and would report a leak.
        const __lsan::ScopedDisabler ignoreLeaks;
        FcInit();
    }
#endif
    wrenamp::platform::setUpLocale();
    // The results must not depend on the Factory folder in the build folder.
    wrenamp::platform::useFactoryFolder (juce::File ("/none/Factory"));
    testing::InitGoogleTest (&argc, argv);

    // When this function is set, JUCE ignores X11 errors. Otherwise Xlib would end the process.
    juce::JUCEApplicationBase::createInstance = []() -> juce::JUCEApplicationBase* { return nullptr; };
    const juce::ScopedJuceInitialiser_GUI framework;
    const auto result = RUN_ALL_TESTS();

    // Animations that are still running would outlive the connection to the X11 display.
    juce::Desktop::getInstance().getAnimator().cancelAllAnimations (false);
    return wrenamp::platform::exitWithoutCleanup (result);
}

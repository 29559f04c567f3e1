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
        // The library joins its settings in a way that the search for leaks cannot follow.
        const __lsan::ScopedDisabler unwatched;
        FcInit();
    }
#endif
    wrenamp::platform::settleLanguage();
    // The one of the build tree lies beside the tests.
    wrenamp::platform::useFactoryFolder (juce::File ("/none/Factory"));
    testing::InitGoogleTest (&argc, argv);

    // Without an application object the framework treats an X error as harmless; with one it ends the run.
    juce::JUCEApplicationBase::createInstance = []() -> juce::JUCEApplicationBase* { return nullptr; };
    const juce::ScopedJuceInitialiser_GUI framework;
    const auto result = RUN_ALL_TESTS();

    // What still glides on the screen would otherwise outlive the connection to the display.
    juce::Desktop::getInstance().getAnimator().cancelAllAnimations (false);
    return wrenamp::platform::endQuickly (result);
}

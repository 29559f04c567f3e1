#include "app/StandaloneApp.h"

#include "cabir/DataFolders.h"
#include "platform/Platform.h"
#include "standalone/InputPicker.h"
#include "standalone/StandaloneHolder.h"
#include "tables/ProductTable.h"

namespace wrenamp
{
namespace
{

class StandaloneApp final : public juce::JUCEApplication, private juce::Timer
{
public:
    const juce::String getApplicationName() override { return "Guitar Amp"; }
    const juce::String getApplicationVersion() override { return WREN_VERSION; }
    bool moreThanOneInstanceAllowed() override { return true; }
    void anotherInstanceStarted (const juce::String&) override {}

    void initialise (const juce::String&) override
    {
        platform::catchQuitSignals();
        startTimerHz (10);

        const auto& product = firstProduct();
        juce::PropertiesFile::Options options;
        options.applicationName = getApplicationName();
        options.filenameSuffix = ".settings";
        options.osxLibrarySubFolder = "Application Support";
        settingsFile = std::make_unique<juce::PropertiesFile> (
            userDataRoot (std::string (product.codeName)).getChildFile ("standalone.settings"), options);

        if (juce::Desktop::getInstance().getDisplays().displays.isEmpty())
        {
            pluginHolder = std::make_unique<juce::StandalonePluginHolder> (settingsFile.get(), false);
        }
        else
        {
            const auto background =
                juce::LookAndFeel::getDefaultLookAndFeel().findColour (juce::ResizableWindow::backgroundColourId);
            mainWindow = std::make_unique<juce::StandaloneFilterWindow> (
                juce::String::fromUTF8 (windowTitle (product).c_str()), background, settingsFile.get(), false);
            mainWindow->setVisible (true);
        }
        standaloneInputs::install();
    }

    void shutdown() override
    {
        pluginHolder.reset();
        mainWindow.reset();
        if (settingsFile != nullptr)
            settingsFile->saveIfNeeded();
    }

    void systemRequestedQuit() override
    {
        if (auto* holder = juce::StandalonePluginHolder::getInstance())
            holder->savePluginState();

        if (! juce::ModalComponentManager::getInstance()->cancelAllModalComponents())
        {
            quit();
            return;
        }

        // The dialogs need a moment to close.
        juce::Timer::callAfterDelay (100,
                                     []
                                     {
                                         if (auto* app = JUCEApplicationBase::getInstance())
                                             app->systemRequestedQuit();
                                     });
    }

private:
    /** A signal arrives at any moment and may only leave a note. */
    void timerCallback() override
    {
        if (! platform::quitSignalArrived())
            return;
        stopTimer();
        systemRequestedQuit();
    }

    std::unique_ptr<juce::PropertiesFile> settingsFile;
    std::unique_ptr<juce::StandaloneFilterWindow> mainWindow;
    std::unique_ptr<juce::StandalonePluginHolder> pluginHolder; // without a display there is no window to own it
};

} // namespace

std::unique_ptr<juce::JUCEApplicationBase> createStandaloneApp()
{
    return std::make_unique<StandaloneApp>();
}

} // namespace wrenamp

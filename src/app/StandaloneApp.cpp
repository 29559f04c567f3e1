#include "app/StandaloneApp.h"

#include "app/AutoSaver.h"
#include "engine/AmpProcessor.h"
#include "engine/BinaryText.h"
#include "engine/CabinetSync.h"
#include "engine/StateBlock.h"
#include "kit/BrandLogo.h"
#include "kit/DialogBounds.h"
#include "kit/FileDialog.h"
#include "kit/HeldKeys.h"
#include "kit/ShowingTimer.h"
#include "kit/WhileAlive.h"
#include "library/DeviceLibrary.h"
#include "panel/editor/AmpEditor.h"
#include "panel/header/PresetFiles.h"
#include "platform/DataFolders.h"
#include "platform/OwnFiles.h"
#include "platform/Platform.h"
#include "platform/SafePropertiesFile.h"
#include "platform/Unfinished.h"
#include "platform/Utf8.h"
#include "platform/WindowSystem.h"
#include "standalone/InputPicker.h"
#include "standalone/SoundConnection.h"
#include "tables/ProductTable.h"

#include <array>
#include <iostream>
#include <optional>
#include <thread>
#include <utility>

namespace wrenamp
{
namespace
{

/** Draws the icon of the window: the owl on a dark tile, which is visible on every desktop. CMakeLists.txt makes the
    same icon for the desktop's menu. */
juce::Image makeIcon()
{
    juce::Image icon (juce::Image::ARGB, 128, 128, true);
    juce::Graphics g (icon);
    const auto tile = icon.getBounds().toFloat();
    g.setColour (juce::Colour (0xff1b1a26));
    g.fillRoundedRectangle (tile, 24.0f);
    mossgate::appkit::drawBrandLogo (g, tile.reduced (12.0f));
    return icon;
}

constexpr auto stateKey = "filterState"; // StandalonePluginHolder stores the processor's state under this key

/** Returns true if the amplifier can load a stored state. StandalonePluginHolder does not check it, and would allocate
    any size that the text claims. */
bool isLoadableState (const juce::String& stored)
{
    const auto bytes = binaryFromText ({ stored.toRawUTF8(), stored.getNumBytesAsUTF8() });
    return bytes && isStateTree (readStateUtf8 (StateBlock::readText (bytes->getData(), bytes->getSize())));
}

AmpProcessor* findAmp()
{
    auto* holder = juce::StandalonePluginHolder::getInstance();
    return holder == nullptr ? nullptr : dynamic_cast<AmpProcessor*> (holder->processor.get());
}

/** Fades the amplifier out and waits until the device has played the fade-out. Call before the processor is removed. */
void fadeOut()
{
    auto* amp = findAmp();
    if (amp == nullptr || amp->getSampleRate() <= 0.0) // 0 before the first device has started
        return;

    amp->fadeOut();
    const auto blockMs = 1000.0 * amp->getBlockSize() / amp->getSampleRate();
    juce::Thread::sleep (20 + juce::roundToInt (std::min (3.0 * blockMs, 200.0))); // fade-out plus buffered blocks
}

class MainWindow final : public juce::StandaloneFilterWindow
{
public:
    MainWindow (const juce::String& title, juce::PropertySet& settings, AutoSaver& saver)
        : StandaloneFilterWindow (
            title,
            juce::LookAndFeel::getDefaultLookAndFeel().findColour (juce::ResizableWindow::backgroundColourId),
            &settings,
            false),
          autoSaver (saver)
    {
        autoSaver.watch (*pluginHolder);

        // A click on "Options" must not take the keyboard focus from the amplifier.
        for (auto* child : getChildren())
            if (auto* const button = dynamic_cast<juce::Button*> (child))
                button->setMouseClickGrabsKeyboardFocus (false);

        // The window got its resizable border after its position, and may now extend beyond the display.
        if (const auto* display = juce::Desktop::getInstance().getDisplays().getDisplayForRect (getBounds()))
            setTopLeftPosition (getBounds().constrainedWithin (display->userArea).getPosition());
    }

    ~MainWindow() override
    {
        setVisible (false);
        setTopLeftPosition (positionForNextStart()); // JUCE stores it
    }

    juce::Point<int> positionForNextStart() const
    {
        const auto* const editor = dynamic_cast<const AmpEditor*> (getAudioProcessor()->getActiveEditor());
        return getPosition().translated (editor == nullptr ? 0 : -editor->getWindowShift(), 0);
    }

    bool wasPainted = false;

    /** Returns true if the window fills the display, apart from the desktop's bars. */
    bool fillsDisplay() const
    {
        constexpr auto bars = mossgate::appkit::largestDesktopPanel;
        const auto* display = juce::Desktop::getInstance().getDisplays().getDisplayForRect (getBounds());
        return display != nullptr && getWidth() > display->totalArea.getWidth() - bars
               && getHeight() > display->totalArea.getHeight() - bars;
    }

    void closeButtonPressed() override { juce::JUCEApplication::getInstance()->systemRequestedQuit(); }

    void handleMenuResult (int result) override
    {
        constexpr int reset = 4;
        if (result != reset)
        {
            StandaloneFilterWindow::handleMenuResult (result);
            setUpFileDialog();
            return;
        }

        const auto options =
            juce::MessageBoxOptions()
                .withIconType (juce::MessageBoxIconType::QuestionIcon)
                .withTitle ("Reset to default state")
                .withMessage ("The current sound, all snapshots and all undo steps will be lost. Saved presets "
                              "are kept.")
                .withButton ("Reset")
                .withButton ("Cancel");
        const auto onButton = [this] (int button)
        {
            if (button != 1)
                return;
            fadeOut();
            resetToDefaultState();
            autoSaver.watch (*pluginHolder);
        };
        juce::AlertWindow::showAsync (options, whileAlive (*this, onButton));
    }

private:
    void paintOverChildren (juce::Graphics&) override { wasPainted = true; }

    AutoSaver& autoSaver;
    ShowingTimer eventTimer { *this,
                              30,
                              []
                              {
                                  platform::handlePendingX11Events();
                                  clearReleasedModifierKeys();
                              } };
};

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

        const auto& product = firstProduct();
        const auto codeName = platform::textOf (product.codeName);
        const auto folder = platform::userDataRoot (codeName);
        const std::array ownFolders { device::DeviceLibrary::devicesFolder (codeName),
                                      platform::irFolder (codeName),
                                      presets::presetsFolder (codeName) }; // these functions create missing folders
        // On a separate thread, because this takes long in a large library.
        std::thread (
            [folder, ownFolders]
            {
                platform::clearUnfinished (folder);
                for (const auto& ownFolder : ownFolders)
                    if (ownFolder.isSymbolicLink()) // the call above does not follow links
                        platform::clearUnfinished (ownFolder);
            })
            .detach();

        const auto settingsPath = folder.getChildFile ("standalone.settings");
        settingsLock = std::make_unique<juce::InterProcessLock> (platform::perUserLockName (
            "mossgate.standalone." + juce::String (settingsPath.getFullPathName().hashCode64())));
        settingsFile = std::make_unique<platform::SafePropertiesFile> (settingsPath, settingsLock.get());
        if (const auto state = settingsFile->getValue (stateKey); state.isNotEmpty() && ! isLoadableState (state))
        {
            platform::backUpDamagedFile (settingsPath);
            settingsFile->removeValue (stateKey);
        }
        autoSaver.emplace (*settingsFile);

        if (juce::Desktop::getInstance().getDisplays().displays.isEmpty())
        {
            pluginHolder = std::make_unique<juce::StandalonePluginHolder> (settingsFile.get(), false);
            autoSaver->watch (*pluginHolder);
            standaloneInputs::install();
            connectSound();
            if (const auto problem = pluginHolder->soundProblem.toString(); problem.isNotEmpty())
            {
                std::cerr << problem << std::endl;
                setApplicationReturnValue (1);
                quit();
            }
            startTimerHz (10);
            return;
        }

        platform::exitWhenDisplayIsLost (
            []
            {
                if (auto* app = dynamic_cast<StandaloneApp*> (getInstance()))
                    app->save (false);
            });
        platform::keepDesktopFromDraggingBorders();
        mainWindow = std::make_unique<MainWindow> (platform::textOf (windowTitle (product)), *settingsFile, *autoSaver);
        mainWindow->setVisible (true);
        if (auto* peer = mainWindow->getPeer())
            peer->setIcon (makeIcon());
        standaloneInputs::install();
        startTimerHz (10);
    }

    void shutdown() override
    {
        // A sound server that hangs would block this function for ever. The sound has already been saved.
        platform::forceExitAfter (std::chrono::seconds (3), getApplicationReturnValue());

        fadeOut();
        sound.reset();
        pluginHolder.reset();
        const auto filledDisplay = mainWindow != nullptr && mainWindow->fillsDisplay();
        mainWindow.reset();
        if (filledDisplay) // the next start uses the normal size, which should be centred
            for (const auto* key : { "windowX", "windowY" })
                settingsFile->removeValue (key);
        // Animations that are still running would outlive the connection to the X11 display.
        juce::Desktop::getInstance().getAnimator().cancelAllAnimations (false);
        if (settingsFile != nullptr)
            settingsFile->saveIfNeeded();
    }

    void systemRequestedQuit() override
    {
        juce::Component::unfocusAllComponents(); // applies a value that is still being typed
        if (save())
            isFailureReported = false;
        else if (! std::exchange (isFailureReported, true))
        {
            showMessage ("Not saved",
                         "The sound and the settings could not be written to this folder:\n"
                             + platform::userDataRoot (std::string (firstProduct().codeName)).getFullPathName()
                             + "\n\nClose the window again to quit without saving.");
            if (! platform::quitSignalArrived())
                return;
        }

        const auto hadDialogs = juce::ModalComponentManager::getInstance()->cancelAllModalComponents();
        constexpr int maxWaits = 20; // two seconds to render the cabinet that was chosen last
        const auto* amp = findAmp();
        const auto isCabinetPending = amp != nullptr && amp->cabinetSync.isChoosing() && ++waitsForCabinet <= maxWaits;
        if (! hadDialogs && ! isCabinetPending)
        {
            quit();
            return;
        }

        // Try again in 100 ms. By then, the dialogs may have closed and the cabinet may be rendered.
        juce::Timer::callAfterDelay (100,
                                     []
                                     {
                                         if (auto* app = JUCEApplicationBase::getInstance())
                                             app->systemRequestedQuit();
                                     });
    }

private:
    /** Saves the sound, the settings and the position of the window. When the player closes a window, its values
        replace those of other instances. A log-out ends all instances in random order, so each of them then saves only
        its latest changes. */
    bool save (bool isClosedByHand = ! platform::quitSignalArrived())
    {
        if (auto* holder = juce::StandalonePluginHolder::getInstance())
            holder->savePluginState();
        storeWindowPosition();
        return settingsFile->saveIfNeeded (isClosedByHand);
    }

    void storeWindowPosition()
    {
        if (mainWindow == nullptr || mainWindow->fillsDisplay())
            return;
        const auto position = mainWindow->positionForNextStart();
        settingsFile->setValue ("windowX", position.x);
        settingsFile->setValue ("windowY", position.y);
    }

    void timerCallback() override
    {
        keepWindowImages();
        storeWindowPosition();
        autoSaver->markDefaults (*findAmp());

        // Wait for the first paint, but not longer than a second: a window that starts minimised is never painted.
        if (sound == nullptr && (mainWindow->wasPainted || ++ticksUnpainted == 10))
            connectSound();
        if (sound != nullptr)
            reportDamagedFiles();

        // The signal handler only sets a flag, which is checked here.
        if (! platform::quitSignalArrived())
            return;
        stopTimer();
        systemRequestedQuit();
    }

    /** Keeps JUCE from deleting the image of a window that is not repainted for three seconds. With a new image, JUCE
        also sets the window's bounds again: this closes open menus, and the desktop can no longer restore the size of
        a maximised window. */
    static void keepWindowImages()
    {
        for (int i = juce::ComponentPeer::getNumPeers(); --i >= 0;)
            juce::ComponentPeer::getPeer (i)->performAnyPendingRepaintsNow();
    }

    void connectSound() { sound = std::make_unique<SoundConnection> (*juce::StandalonePluginHolder::getInstance()); }

    static void reportDamagedFiles()
    {
        const auto copies = platform::takeNewBackups();
        if (copies.isEmpty())
            return;

        showMessage ("Not loaded",
                     "Some settings were damaged and have been reset. All others are unchanged.\n\nCopies of the "
                     "damaged files are in this folder:\n"
                         + copies[0].getParentDirectory().getFullPathName());
    }

    static void showMessage (const juce::String& title, const juce::String& text)
    {
        if (juce::Desktop::getInstance().getDisplays().displays.isEmpty())
            std::cerr << text << std::endl;
        else
            juce::AlertWindow::showMessageBoxAsync (juce::MessageBoxIconType::WarningIcon, title, text);
    }

    std::unique_ptr<juce::InterProcessLock> settingsLock;
    std::unique_ptr<platform::SafePropertiesFile> settingsFile;
    std::optional<AutoSaver> autoSaver;
    std::unique_ptr<MainWindow> mainWindow;
    std::unique_ptr<juce::StandalonePluginHolder> pluginHolder; // used without a display; else the window owns it
    std::unique_ptr<SoundConnection> sound;
    int ticksUnpainted = 0;
    int waitsForCabinet = 0;
    bool isFailureReported = false; // a message has told the player that saving failed
};

} // namespace

std::unique_ptr<juce::JUCEApplicationBase> createStandaloneApp()
{
    return std::make_unique<StandaloneApp>();
}

} // namespace wrenamp

#include "app/AutoSaver.h"

#include "engine/Workspace.h"

namespace wrenamp
{

void AutoSaver::watch (juce::StandalonePluginHolder& holder)
{
    holder.processor->addListener (this);
    isMuted.referTo (holder.getMuteInputValue());
    isMuted.addListener (this);
}

void AutoSaver::markDefaults (const AmpProcessor& amp)
{
    const auto& workspace = amp.workspace;
    if (hasPlayerChanges || ! workspace.isSettled()) // wait until the last change has its undo step
        return;

    const auto& desktop = juce::Desktop::getInstance();
    const auto wasWindowUsed = desktop.getMouseButtonClickCounter() > 0 || desktop.getMouseWheelMoveCounter() > 0
                               || juce::ModalComponentManager::getInstance()->getNumModalComponents() > 0;
    // Before everything is loaded, ignore clicks: they may only have brought the window to the front.
    hasPlayerChanges = workspace.isModified() || ! workspace.getHistory (workspace.getActive()).undo.empty()
                       || (isStateLoaded && wasWindowUsed);
    if (hasPlayerChanges)
        return;

    auto& holder = *juce::StandalonePluginHolder::getInstance();
    // Save the audio settings now. Otherwise the holder saves them when the program ends, and new values would then
    // count as a change by the player.
    holder.saveAudioDeviceState();
    if (! isStateLoaded && amp.isIdle())
    {
        isStateLoaded = true;
        holder.savePluginState();
    }
    settings.treatChangesAsDefaults();
}

void AutoSaver::audioProcessorChanged (juce::AudioProcessor*, const ChangeDetails& details)
{
    if (details.nonParameterStateChanged && ! isTimerRunning())
        startTimer (1000); // not restarted by later changes, which could delay the save for minutes
}

void AutoSaver::timerCallback()
{
    stopTimer();
    if (auto* holder = juce::StandalonePluginHolder::getInstance())
        holder->savePluginState();
}

/** Saves the mute switch immediately, so that a microphone that caused feedback is still muted after a crash. */
void AutoSaver::valueChanged (juce::Value&)
{
    settings.setValue ("shouldMuteInput", static_cast<bool> (isMuted.getValue()));
    settings.saveIfNeeded();
}

} // namespace wrenamp

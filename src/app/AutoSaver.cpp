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
    if (wasTouched || ! workspace.isSettled()) // a change gets its undo step a little later
        return;

    const auto& desktop = juce::Desktop::getInstance();
    const auto wasHandled = desktop.getMouseButtonClickCounter() > 0 || desktop.getMouseWheelMoveCounter() > 0
                            || juce::ModalComponentManager::getInstance()->getNumModalComponents() > 0;
    // Before everything is loaded, ignore clicks: they may only have brought the window to the front.
    wasTouched = workspace.isModified() || ! workspace.getHistory (workspace.getActive()).undo.empty()
                 || (isSoundReady && wasHandled);
    if (wasTouched)
        return;

    auto& holder = *juce::StandalonePluginHolder::getInstance();
    // The holder saves the audio settings again at the end. If they were first stored then, they would count as a
    // change by the player.
    holder.saveAudioDeviceState();
    if (! isSoundReady && amp.isIdle())
    {
        isSoundReady = true;
        holder.savePluginState();
    }
    settings.treatChangesAsDefaults();
}

void AutoSaver::audioProcessorChanged (juce::AudioProcessor*, const ChangeDetails& details)
{
    if (details.nonParameterStateChanged && ! isTimerRunning()) // no restart: steady changes would delay the save
        startTimer (1000);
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

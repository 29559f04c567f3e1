#include "app/SoundKeeper.h"

#include "engine/Workspace.h"

namespace wrenamp
{

void SoundKeeper::watch (juce::StandalonePluginHolder& holder)
{
    holder.processor->addListener (this);
    isMuted.referTo (holder.getMuteInputValue());
    isMuted.addListener (this);
}

void SoundKeeper::disownDefaults (const AmpProcessor& amp)
{
    const auto& workspace = amp.workspace;
    if (wasTouched || ! workspace.isSettled()) // the undo step of a change comes a little later
        return;

    const auto& desktop = juce::Desktop::getInstance();
    const auto wasHandled = desktop.getMouseButtonClickCounter() > 0 || desktop.getMouseWheelMoveCounter() > 0
                            || juce::ModalComponentManager::getInstance()->getNumModalComponents() > 0;
    // Until the sound is complete, a click may only have raised the window.
    wasTouched = workspace.isModified() || ! workspace.getHistory (workspace.getActive()).undo.empty()
                 || (isSoundReady && wasHandled);
    if (wasTouched)
        return;

    auto& holder = *juce::StandalonePluginHolder::getInstance();
    holder.saveAudioDeviceState(); // as it will at the end
    if (! isSoundReady && amp.isIdle())
    {
        isSoundReady = true;
        holder.savePluginState();
    }
    settings.disown();
}

void SoundKeeper::audioProcessorChanged (juce::AudioProcessor*, const ChangeDetails& details)
{
    if (details.nonParameterStateChanged && ! isTimerRunning()) // a player may go on changing for minutes
        startTimer (1000);
}

void SoundKeeper::timerCallback()
{
    stopTimer();
    if (auto* holder = juce::StandalonePluginHolder::getInstance())
        holder->savePluginState();
}

/** Stored at once, or the microphone that howled would be open again after a crash. */
void SoundKeeper::valueChanged (juce::Value&)
{
    settings.setValue ("shouldMuteInput", static_cast<bool> (isMuted.getValue()));
    settings.saveIfNeeded();
}

} // namespace wrenamp

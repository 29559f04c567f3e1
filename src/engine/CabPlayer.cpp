#include "engine/CabPlayer.h"

#include "engine/IrDecoding.h"

namespace wrenamp
{

CabPlayer::CabPlayer (dsp::CabConvolver& convolverToServe, bool isBass)
    : convolver (convolverToServe), response (convolver)
{
    response.setBassWeighting (isBass);
}

void CabPlayer::prepare (const dsp::CabSettings& settings)
{
    const juce::ScopedLock hold (lock);
    response.setSettings (settings);
    response.prepareCabIr();
    convolver.commitPending();
}

void CabPlayer::setSettings (const dsp::CabSettings& settings)
{
    const juce::ScopedLock hold (lock);
    response.setSettings (settings);
}

void CabPlayer::commit()
{
    const juce::ScopedLock hold (lock);
    convolver.commitPending();
}

void CabPlayer::play (std::shared_ptr<const juce::MemoryBlock> bytes,
                      std::shared_ptr<const CabParts> parts,
                      const juce::String& label,
                      bool fromState)
{
    if (auto ir = decodeIr (bytes->getData(), bytes->getSize()))
        load (std::move (ir->samples), ir->sampleRate, { std::move (bytes), std::move (parts), label, fromState });
}

void CabPlayer::playSilence (const juce::String& label)
{
    load ({ 0.0f }, 48000.0, { nullptr, nullptr, label, true });
}

void CabPlayer::load (std::vector<float> samples, double sampleRate, InstalledIr now)
{
    now.changes = installed.changes + 1;
    installed = std::move (now);

    const juce::ScopedLock hold (lock);
    response.load (std::move (samples), sampleRate);
}

} // namespace wrenamp

#pragma once

#include "kit/BlockFrame.h"
#include "kit/Knob.h"
#include "kit/ParameterLinks.h"
#include "kit/ValueLabel.h"
#include "kit/VoicingSelector.h"
#include "panel/effects/LevelColumns.h"
#include "tables/Palette.h"

namespace wrenamp
{

class AmpProcessor;

/** The block of the drive pedal, with meters of its input and output levels. */
class DriveBlock final : public BlockFrame
{
public:
    explicit DriveBlock (AmpProcessor&);

private:
    void layoutBody (juce::Rectangle<int> body) override;
    juce::String volumeText() const;
    void setTypedVolume (const juce::String& typed) const;

    VoicingSelector model;
    Knob gain { "Gain", theme::driveGreen, 11 };
    Knob tone { "Tone", theme::driveGreen, 11 };
    ValueLabel volume { [this] { return volumeText(); }, theme::orange };
    ParameterLinks links;
    LevelColumns levels;
};

} // namespace wrenamp

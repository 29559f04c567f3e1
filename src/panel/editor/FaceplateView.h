#pragma once

#include "panel/amp/CapturedBlockPanel.h"
#include "panel/block/BlockMenu.h"
#include "panel/block/GuardBlock.h"
#include "panel/cab/CabinetBlock.h"
#include "panel/effects/ChorusBlock.h"
#include "panel/effects/CompBlock.h"
#include "panel/effects/DelayBlock.h"
#include "panel/effects/DriveBlock.h"
#include "panel/effects/FilterBlock.h"
#include "panel/effects/ReverbBlock.h"

#include <memory>

namespace wrenamp
{

/** All blocks of the amplifier in their rows. Which of them an edition has never changes; which of them stand here
    follows the player's choice at the next layout. */
class FaceplateView final : public juce::Component, public bass::MenuOpener
{
public:
    explicit FaceplateView (AmpProcessor&);

    /** Of the window that holds the faceplate: bass editions have a third row. */
    int windowHeight() const;

    void openBlockMenu (const juce::String& blockName) override;
    void resized() override;

private:
    void add (BlockFrame&);
    void openMenusByRightClick();
    BlockFrame* findBlock (const juce::String& menuName);

    void layoutBass (juce::Rectangle<int>);
    void layoutGuitar (juce::Rectangle<int>);
    void layoutTopRow (juce::Rectangle<int>);
    void layoutBottomRow (juce::Rectangle<int>);

    AmpProcessor& processor;

public:
    CapturedBlockPanel ampPanel;
    DelayBlock delayBlock;
    ReverbBlock reverbBlock;
    CabinetBlock cabinetBlock;
    const std::unique_ptr<GuardBlock> gateBlock, limiterBlock;

    // Null where the edition has none
    const std::unique_ptr<CompBlock> compBlock;
    const std::unique_ptr<DriveBlock> driveBlock;
    const std::unique_ptr<GuardBlock> octaveBlock;
    const std::unique_ptr<FilterBlock> envelopeBlock;
    const std::unique_ptr<ChorusBlock> chorusBlock;
};

} // namespace wrenamp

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

#include <array>
#include <memory>

namespace wrenamp
{

/** Whether the stage stands on the faceplate: the player may leave some of them out. */
bool isStagePresent (const AmpProcessor&, Stage);

/** What the window's content has at the sides of the faceplate. */
inline constexpr int besideFaceplate = 96;

/** The narrowest content that has room for all present blocks. */
int designWidth (const AmpProcessor&);

/** All blocks of the amplifier in their rows. Which of them an edition has never changes; which of them stand here
    follows the player's choice at the next layout. */
class FaceplateView final : public juce::Component, public bass::MenuOpener
{
public:
    explicit FaceplateView (AmpProcessor&);

    /** Of the window that holds the faceplate: bass editions have a third row. */
    int windowHeight() const;

    void openBlockMenu (Stage) override;
    void resized() override;

private:
    void add (Stage, BlockFrame*);
    void openMenusByRightClick();

    /** Whether the stage's block is to have a place. */
    bool show (Stage);
    void layoutBass (juce::Rectangle<int>);
    void layoutGuitar (juce::Rectangle<int>);
    void layoutTopRow (juce::Rectangle<int>);
    void layoutBottomRow (juce::Rectangle<int>);

    AmpProcessor& processor;
    std::array<BlockFrame*, chainStages.size()> blocks {}; // null: none, or not in this edition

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

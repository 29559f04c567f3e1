#pragma once

#include "panel/amp/CapturedBlockPanel.h"
#include "panel/block/BlockMenu.h"
#include "panel/block/GuardBlock.h"
#include "panel/cab/CabinetBlock.h"
#include "panel/effects/DelayBlock.h"
#include "panel/effects/ReverbBlock.h"

#include <array>
#include <memory>
#include <vector>

namespace wrenamp
{

/** Whether the edition has the stage and the player has not left it out. */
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

    /** Null where the edition has none. */
    BlockFrame* find (Stage stage) const noexcept { return blocks[indexOf (stage)]; }

    void openBlockMenu (Stage) override;
    void resized() override;

private:
    void add (Stage, BlockFrame&);
    void makeBlock (Stage, std::unique_ptr<BlockFrame> (*maker) (AmpProcessor&));
    void openMenusByRightClick();

    /** Whether the stage's block is to have a place. */
    bool show (Stage);
    void layoutBass (juce::Rectangle<int>);
    void layoutGuitar (juce::Rectangle<int>);
    void layoutTopRow (juce::Rectangle<int>);
    void layoutBottomRow (juce::Rectangle<int>);

    AmpProcessor& processor;
    std::array<BlockFrame*, chainStages.size()> blocks {};
    std::vector<std::unique_ptr<BlockFrame>> extraBlocks; // those that only some editions have

public:
    CapturedBlockPanel ampPanel;
    DelayBlock delayBlock;
    ReverbBlock reverbBlock;
    CabinetBlock cabinetBlock;
    const std::unique_ptr<GuardBlock> gateBlock, limiterBlock;
};

} // namespace wrenamp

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

/** Returns whether the edition has the stage and the player has not removed it from the chain. */
bool isStagePresent (const AmpProcessor&, Stage);

/** Width of the level columns and gaps on both sides of the faceplate, in design units. */
inline constexpr int widthBesideFaceplate = 96;

/** Returns the minimum width of the editor's content that has room for all blocks present. */
int designWidth (const AmpProcessor&);

/** Lays out the blocks of the amplifier in rows. The edition decides which blocks exist; resized() shows those that the
    player has not removed from the chain. */
class FaceplateView final : public juce::Component, public bass::MenuOpener
{
public:
    explicit FaceplateView (AmpProcessor&);

    /** Returns the height of the whole editor in design units. Bass editions have a third row. */
    int windowHeight() const;

    /** Returns nullptr when the edition has no block for the stage. */
    BlockFrame* find (Stage stage) const noexcept { return blocks[indexOf (stage)]; }

    void openBlockMenu (Stage) override;
    void resized() override;

private:
    void add (Stage, BlockFrame&);
    void makeBlock (Stage, std::unique_ptr<BlockFrame> (*maker) (AmpProcessor&));
    void openMenusByRightClick();

    /** Shows the stage's block if the stage is present, else hides it. Returns whether it is present. */
    bool show (Stage);
    void layoutBass (juce::Rectangle<int>);
    void layoutGuitar (juce::Rectangle<int>);
    void layoutTopRow (juce::Rectangle<int>);
    void layoutBottomRow (juce::Rectangle<int>);

    AmpProcessor& processor;
    std::array<BlockFrame*, chainStages.size()> blocks {};
    std::vector<std::unique_ptr<BlockFrame>> extraBlocks; // blocks that only some editions have

public:
    CapturedBlockPanel ampPanel;
    DelayBlock delayBlock;
    ReverbBlock reverbBlock;
    CabinetBlock cabinetBlock;
    const std::unique_ptr<GuardBlock> gateBlock, limiterBlock;
};

} // namespace wrenamp

#include "panel/editor/FaceplateView.h"

#include "engine/AmpProcessor.h"
#include "kit/ParameterLinks.h"
#include "panel/editor/StagePresence.h"
#include "panel/effects/GuardBlocks.h"

#include <algorithm>
#include <cmath>

namespace wrenamp
{
namespace
{

constexpr int gap = 14, rowGap = 12;
constexpr int rowHeight = 200; // the bass's upper and lower rows are lower
constexpr int bassRowHeight = 180;
constexpr int guardWidth = 80;
constexpr int compWidth = 320;
constexpr int pedalWidth = 170;
constexpr int chorusWidth = 256;

// The drive gives way, down to this much, before the amplifier has less room than this.
constexpr int widestDrive = 250, narrowestDrive = 210, ampWidth = 690;

juce::Rectangle<int> takeLeft (juce::Rectangle<int>& row, int width)
{
    const auto taken = row.removeFromLeft (width);
    row.removeFromLeft (gap);
    return taken;
}

juce::Rectangle<int> takeRight (juce::Rectangle<int>& row, int width)
{
    const auto taken = row.removeFromRight (width);
    row.removeFromRight (gap);
    return taken;
}

/** Null where the edition has no such block. */
template <typename Block>
std::unique_ptr<Block> makeFor (Stage stage, AmpProcessor& amp)
{
    return rowOf (stage).isIn (amp.product) ? std::make_unique<Block> (amp) : nullptr;
}

} // namespace

int FaceplateView::windowHeight() const
{
    return processor.product.isBass() ? 702 : 530;
}

FaceplateView::FaceplateView (AmpProcessor& amp)
    : processor (amp),
      ampPanel (amp),
      delayBlock (amp),
      reverbBlock (amp),
      cabinetBlock (amp),
      gateBlock (makeGateBlock (amp)),
      limiterBlock (makeLimiterBlock (amp)),
      compBlock (makeFor<CompBlock> (Stage::comp, amp)),
      driveBlock (makeFor<DriveBlock> (Stage::drive, amp)),
      octaveBlock (rowOf (Stage::octave).isIn (amp.product) ? makeOctaveBlock (amp) : nullptr),
      envelopeBlock (makeFor<FilterBlock> (Stage::envelope, amp)),
      chorusBlock (makeFor<ChorusBlock> (Stage::chorus, amp))
{
    BlockFrame* const blocks[] = { &ampPanel,         &delayBlock,      &reverbBlock,      &cabinetBlock,
                                   compBlock.get(),   driveBlock.get(), octaveBlock.get(), envelopeBlock.get(),
                                   chorusBlock.get(), gateBlock.get(),  limiterBlock.get() };
    for (auto* block : blocks)
        if (block != nullptr)
            add (*block);
    openMenusByRightClick();
}

void FaceplateView::add (BlockFrame& block)
{
    // The strip of the chain switches the blocks.
    block.hasPowerSwitch = false;
    addAndMakeVisible (block);
}

void FaceplateView::openMenusByRightClick()
{
    const auto openerFor = [this] (const char* name) { return [this, name] { openBlockMenu (name); }; };
    if (! processor.product.isBass())
    {
        if (compBlock != nullptr)
            compBlock->onRightClick = openerFor ("COMP");
        delayBlock.setOnRightClick (openerFor ("DELAY"));
        reverbBlock.setOnRightClick (openerFor ("REVERB"));
        return;
    }

    for (const auto* name : { "COMP", "OCTAVE", "ENVELOPE", "AMP", "CHORUS", "DELAY", "REVERB", "CAB IR" })
        if (auto* const block = findBlock (name))
            block->onRightClick = openerFor (name);
    cabinetBlock.pictureMenuIsBlockMenu();
}

BlockFrame* FaceplateView::findBlock (const juce::String& menuName)
{
    const std::pair<const char*, BlockFrame*> blocks[] = {
        { "COMP", compBlock.get() },
        { "OCTAVE", octaveBlock.get() },
        { "ENVELOPE", envelopeBlock.get() },
        { "CHORUS", chorusBlock.get() },
        { "DELAY", &delayBlock },
        { "REVERB", &reverbBlock },
        { "AMP", &ampPanel },
        { "CAB IR", &cabinetBlock },
    };
    for (const auto& [name, block] : blocks)
        if (menuName == name)
            return block;
    return nullptr;
}

void FaceplateView::openBlockMenu (const juce::String& blockName)
{
    auto* const block = findBlock (blockName);
    if (block != nullptr && block->isShowing())
        bass::show (bass::buildBlockMenu (processor.parameters, blockName), block);
}

void FaceplateView::resized()
{
    const auto area = getLocalBounds().withTrimmedTop (2).withTrimmedBottom (2);
    if (processor.product.isBass())
        layoutBass (area);
    else
        layoutGuitar (area);
}

void FaceplateView::layoutGuitar (juce::Rectangle<int> area)
{
    layoutTopRow (area.removeFromTop (rowHeight));
    area.removeFromTop (rowGap);
    layoutBottomRow (area.removeFromTop (rowHeight));
}

void FaceplateView::layoutTopRow (juce::Rectangle<int> row)
{
    const auto hasComp = isStagePresent (processor, Stage::comp);
    const auto hasDrive = isStagePresent (processor, Stage::drive);

    const auto place = [&] (BlockFrame* block, bool isShown, int width)
    {
        if (block == nullptr)
            return;
        block->setVisible (isShown);
        if (isShown)
            block->setBounds (takeLeft (row, width));
    };

    place (gateBlock.get(), true, guardWidth);

    const auto neighbours = (hasComp ? compWidth + gap : 0) + (hasDrive ? widestDrive + gap : 0);
    const auto missing = ampWidth - (row.getWidth() - neighbours);
    place (compBlock.get(), hasComp, compWidth);
    place (driveBlock.get(), hasDrive, juce::jlimit (narrowestDrive, widestDrive, widestDrive - missing));
    place (octaveBlock.get(), true, pedalWidth);
    place (envelopeBlock.get(), true, pedalWidth);

    ampPanel.setBounds (row);
}

void FaceplateView::layoutBottomRow (juce::Rectangle<int> row)
{
    limiterBlock->setBounds (takeRight (row, guardWidth));
    if (chorusBlock != nullptr)
        chorusBlock->setBounds (takeLeft (row, chorusWidth));

    const ParameterLinks links (processor.parameters);
    std::array<std::pair<int, BlockFrame*>, 3> places { { { links.isOn (ids::delayPlace) ? 3 : 0, &delayBlock },
                                                          { links.isOn (ids::reverbPlace) ? 4 : 1, &reverbBlock },
                                                          { 2, &cabinetBlock } } };
    std::sort (places.begin(), places.end());
    auto left = static_cast<int> (places.size());
    for (const auto& [order, block] : places)
    {
        block->setBounds (takeLeft (row, (row.getWidth() - gap * (left - 1)) / left));
        --left;
    }
}

void FaceplateView::layoutBass (juce::Rectangle<int> area)
{
    auto top = area.removeFromTop (bassRowHeight);
    area.removeFromTop (rowGap);
    const auto middle = area.removeFromTop (rowHeight);
    area.removeFromTop (rowGap);
    auto bottom = area.removeFromTop (bassRowHeight);

    const auto show = [this] (BlockFrame& block, Stage stage)
    {
        block.setVisible (isStagePresent (processor, stage));
        return block.isVisible();
    };
    const auto hasOctave = show (*octaveBlock, Stage::octave);
    const auto hasEnvelope = show (*envelopeBlock, Stage::envelope);
    const auto hasChorus = show (*chorusBlock, Stage::chorus);
    const auto hasDelay = show (delayBlock, Stage::delay);
    const auto hasReverb = show (reverbBlock, Stage::reverb);

    gateBlock->setBounds (takeLeft (top, guardWidth));
    if (const auto pedals = (hasOctave ? 1 : 0) + (hasEnvelope ? 1 : 0); pedals > 0)
    {
        // The compressor takes a third of what the pedals leave over.
        const auto spare = top.getWidth() - 258 * pedals - compWidth;
        compBlock->setBounds (takeLeft (top, compWidth + std::max (spare, 0) / 3));
        if (hasOctave)
            octaveBlock->setBounds (hasEnvelope ? takeLeft (top, (top.getWidth() - gap) / 2) : top);
        if (hasEnvelope)
            envelopeBlock->setBounds (top);
    }
    else
    {
        compBlock->setBounds (top);
    }

    ampPanel.setBounds (middle);

    limiterBlock->setBounds (takeRight (bottom, guardWidth));
    const auto effects = (hasChorus ? 1 : 0) + (hasDelay ? 1 : 0) + (hasReverb ? 1 : 0);
    const auto width =
        effects == 0
            ? chorusWidth
            : juce::jlimit (236, chorusWidth, (bottom.getWidth() - gap * effects - cabinetMinWidth()) / effects);

    const ParameterLinks links (processor.parameters);
    const auto delayIsPost = links.isOn (ids::delayPlace);
    const auto reverbIsPost = links.isOn (ids::reverbPlace);
    if (hasReverb && reverbIsPost)
        reverbBlock.setBounds (takeRight (bottom, width));
    if (hasDelay && delayIsPost)
        delayBlock.setBounds (takeRight (bottom, width));
    if (hasChorus)
        chorusBlock->setBounds (takeLeft (bottom, width));
    if (hasDelay && ! delayIsPost)
        delayBlock.setBounds (takeLeft (bottom, width));
    if (hasReverb && ! reverbIsPost)
        reverbBlock.setBounds (takeLeft (bottom, width));
    cabinetBlock.setBounds (bottom);
}

} // namespace wrenamp

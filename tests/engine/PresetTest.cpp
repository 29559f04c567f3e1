#include "engine/PlayedAmp.h"
#include "engine/StateTree.h"

namespace wrenamp
{
namespace
{

using PresetTest = PlayedAmp;
using PresetResult = AmpProcessor::PresetResult;

TEST_F (PresetTest, ContainsTheLiveStateAndItsIr)
{
    start();
    ASSERT_TRUE (amp->cabinetSync.loadUserIrFile (makeResponse()));
    const auto text = amp->writePreset();
    EXPECT_TRUE (text.startsWith ("<?xml version=\"1.0\" encoding=\"UTF-8\"?>\r\n"));
    EXPECT_TRUE (text.contains ("\r\n  <PARAM id=\""))
        << "one parameter on each line, with the line ends of the format";

    const auto preset = readStateText (text);
    EXPECT_TRUE (preset.hasType ("state"));
    EXPECT_EQ (preset["product"].toString(), "WrenAmp");
    EXPECT_EQ (preset["chain"].toString(), "guitar");
    EXPECT_EQ (preset.getChildWithName ("EmbeddedIRs").getNumChildren(), 1);

    start(); // the new processor does not know the file
    EXPECT_EQ (amp->loadPreset (preset, "Half"), PresetResult::loaded);
    EXPECT_NE (amp->cabinetSync.readCabIrChoice().userBytes, nullptr);
}

TEST_F (PresetTest, LoadingIsOneUndoStepAndKeepsTheSnapshots)
{
    start();
    settle();
    set (ids::inTrim, 6.0f);
    const auto preset = readStateText (amp->writePreset());
    amp->workspace.selectSnapshot (1);
    set (ids::inTrim, -3.0f);

    EXPECT_EQ (amp->loadPreset (preset, "Loud"), PresetResult::loaded);
    settle();
    EXPECT_EQ (get (ids::inTrim), 6.0f);
    EXPECT_FALSE (amp->workspace.isModified());
    EXPECT_TRUE (amp->workspace.getSnapshots()[0].isValid());
    EXPECT_EQ (amp->workspace.getHistory (1).undo.back().label, "Load Loud");

    amp->workspace.undo();
    EXPECT_EQ (get (ids::inTrim), -3.0f);
}

TEST_F (PresetTest, RejectsSessionsAndPresetsOfOtherEditions)
{
    start();
    auto bass = readStateText (amp->writePreset());
    bass.setProperty ("chain", "bass", nullptr);
    const auto session = readStateText (juce::String (amp->writeState()));
    const auto before = amp->parameters.copyState();

    EXPECT_EQ (amp->loadPreset (bass, "x"), PresetResult::otherKindOfAmp);
    for (const auto& tree : { session, juce::ValueTree(), juce::ValueTree ("preset") })
        EXPECT_EQ (amp->loadPreset (tree, "x"), PresetResult::notAPreset) << tree.getType().toString();
    EXPECT_TRUE (amp->parameters.copyState().isEquivalentTo (before));
}

} // namespace
} // namespace wrenamp

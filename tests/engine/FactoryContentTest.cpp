#include "cabir/DataFolders.h"
#include "engine/PlayedAmp.h"
#include "engine/StateTree.h"
#include "tables/FactoryIrs.h"

namespace wrenamp
{
namespace
{

class FactoryContent : public PlayedAmp
{
protected:
    ~FactoryContent() override { useFactoryFolder (outside); }

    /** A pack with one dial that goes to 10 and stands on the given number. */
    static void install (const juce::File& folder, const juce::String& name, int standard)
    {
        makeFile (folder,
                  name + "/rig.json",
                  R"({"format":"wrenrig","name":")" + name + R"(","rig_id":"id-)" + name
                      + R"(","chain":[{"kind":"nam","slot":"amp","files":[{"file":"a.nam"}],)"
                      + R"("tone":[{"name":"Bass","sweep":10,"reference":")" + juce::String (standard)
                      + R"(","sections":[{"type":"bell","hz":100,"q":1,"range_db":[-6,6]}]}]}]})");
    }

    const juce::File outside = factoryFolder ("WrenAmp");
};

TEST_F (FactoryContent, BringsEveryCabinetOfTheTableAndItsPacks)
{
    const juce::File folder (WREN_FACTORY);
    const auto set = loadFactorySet (folder, "WrenAmp");
    for (const auto& row : factoryIrTable)
    {
        const auto path = irResourcePath (row.category, row.fileName);
        EXPECT_TRUE (set.contains (path)) << path;
        EXPECT_GT (folder.getChildFile (path).getSize(), 1000) << path;
    }

    useFactoryFolder (folder);
    EXPECT_EQ (device::DeviceLibrary::scan ("WrenAmp", device::DeviceLibrary::Slot::Amp, true).size(),
               set.size() - static_cast<int> (factoryIrTable.size()));
}

TEST_F (FactoryContent, ANewSessionPlaysTheFirstPackOfTheSetList)
{
    const auto folder = home.folder.getChildFile ("Factory");
    install (folder, "Alder", 2);
    install (folder, "Birch", 7);
    makeFile (folder, "sets/WrenAmp.txt", "Birch\nAlder\n");
    useFactoryFolder (folder);

    start();
    EXPECT_EQ (amp->captures.deviceName(), "Birch");
    EXPECT_FLOAT_EQ (get ("preamp_meas1"), 0.7f);

    set ("preamp_device", 0.0f);
    set ("preamp_meas1", 0.4f);
    amp->tick();
    const auto session = amp->writeState();
    amp->resetToDefault();
    amp->tick();
    EXPECT_EQ (amp->captures.deviceName(), "Birch");
    EXPECT_FLOAT_EQ (get ("preamp_meas1"), 0.7f);

    start();
    ASSERT_TRUE (amp->readState (readStateText (juce::String (session))));
    amp->tick();
    EXPECT_EQ (amp->captures.deviceName(), "Alder") << "a stored session keeps its own";
    EXPECT_FLOAT_EQ (get ("preamp_meas1"), 0.4f);
}

} // namespace
} // namespace wrenamp

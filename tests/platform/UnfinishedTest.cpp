#include "platform/Unfinished.h"

#include "TemporaryHome.h"

#include <gtest/gtest.h>

namespace wrenamp::platform
{

TEST (Unfinished, ClearsOnlyWhatWasLeftBehind)
{
    const TemporaryHome home;
    const auto name = "." + juce::Uuid().toString() + ".part";
    const auto data = home.folder.getChildFile ("data");
    makeFile (data, "Devices/" + name + "/Amp/rig.json");
    makeFile (data, "Presets/Own/" + name);
    makeFile (data, "Presets/Own/.download.part");
    makeFile (home.folder, "elsewhere/" + name);
    ASSERT_TRUE (juce::File::createSymbolicLink (data.getChildFile ("link"), "../elsewhere", false));

    {
        const Unfinished folder (data.getChildFile ("Devices"), Unfinished::Kind::Folder);
        const Unfinished file (data.getChildFile ("IRs"), Unfinished::Kind::File);
        const auto pack = makeFile (folder.getFile(), "Amp/rig.json");
        clearUnfinished (data);
        EXPECT_EQ (filesBelow (data),
                   pack.getRelativePathFrom (data) + ", " + file.getFile().getRelativePathFrom (data)
                       + ", Presets/Own/.download.part");
    }
    EXPECT_EQ (filesBelow (home.folder), "data/Presets/Own/.download.part, elsewhere/" + name);
}

} // namespace wrenamp::platform

#include "panel/pages/SetupPanel.h"

#include "engine/ProductSettings.h"
#include "panel/ShownPanel.h"

namespace wrenamp
{
namespace
{

using SetupPages = ShownPanel;

TEST_F (SetupPages, EveryPageOfTheSetUpChangesWhatItSays)
{
    auto& page = open<SetupPanel> (884, 530);
    page.open();
    int viewChanges = 0;
    page.onViewChanged = [&] { ++viewChanges; };
    const auto show = [&] (float tabX, const char* name)
    {
        window->click (page, { tabX, 70.0f });
        watch (2);
        savePicture (juce::String ("pages-") + name);
    };

    show (200.0f, "library");
    show (280.0f, "view");
    EXPECT_TRUE (cachedSettingsFlag (amp->product));
    window->click (page, { 760.0f, 105.0f });
    EXPECT_FALSE (cachedSettingsFlag (amp->product));
    EXPECT_EQ (viewChanges, 1);
    show (345.0f, "tuner");
    for (const auto& [x, floorDb] : { std::pair (758.0f, -50), { 716.0f, -60 } }) // the usual one for other tests
    {
        window->click (page, { x, 113.0f });
        EXPECT_EQ (productSettingFloorDb (amp->product), floorDb);
    }
    show (420.0f, "pedals");
    window->click (page, { 760.0f, 105.0f });
    EXPECT_FLOAT_EQ (get (ids::drivePresent), 1.0f);
    show (500.0f, "effects");

    window->click (page, { 5.0f, 5.0f });
    EXPECT_FALSE (page.isVisible());
}

} // namespace
} // namespace wrenamp

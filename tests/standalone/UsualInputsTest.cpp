#include "standalone/UsualInputs.h"

#include <gtest/gtest.h>

#include <optional>
#include <vector>

namespace wrenamp
{
namespace
{

TEST (UsualInputs, MuteAnUnknownInputAtStartUntilAKnownOneReturns)
{
    struct Step
    {
        const char* what;
        juce::StringArray plugged;
        const char* current;
        bool isMuted;
        bool isStart = false;
        std::optional<bool> playersChoice = {};
    };
    constexpr auto start = true;

    const std::vector<std::vector<Step>> lives {
        { { "the first start is muted", { "microphone" }, "microphone", true, start },
          { "tried out without an interface", { "microphone" }, "microphone", false, false, false },
          { "with the interface", { "guitar", "microphone" }, "guitar", false, start },
          { "without it", { "microphone" }, "microphone", true, start },
          { "it is there, but the desktop gives another", { "guitar", "microphone" }, "microphone", true, start },
          { "now it gives the usual one", { "guitar", "microphone" }, "guitar", false },
          { "the player picks another on the desktop", { "guitar", "microphone" }, "microphone", false } },
        { { "the interface at home", { "guitar", "microphone" }, "guitar", false, start, false },
          { "the studio's", { "studio", "microphone" }, "studio", true, start },
          { "is wanted", { "studio", "microphone" }, "studio", false, false, false },
          { "from now on each of them is", { "guitar", "microphone" }, "guitar", false, start },
          { "as often as they change", { "studio", "microphone" }, "studio", false, start },
          { "muted by hand", { "studio", "microphone" }, "studio", true, false, true } },
        { { "the interface", { "guitar", "microphone" }, "guitar", false, start, false },
          { "muted by hand", { "guitar", "microphone" }, "guitar", true, false, true },
          { "without it", { "microphone" }, "microphone", true, start },
          { "it stays muted by hand", { "guitar", "microphone" }, "guitar", true } },
        { { "the interface", { "guitar" }, "guitar", false, start, false },
          { "the server is not ready", {}, "", false, start },
          { "its cards come one by one", { "microphone" }, "microphone", true },
          { "the last one as well", { "guitar", "microphone" }, "guitar", false } },
    };

    for (const auto& life : lives)
    {
        juce::PropertySet settings;
        juce::Value isMuted { true };
        std::optional<UsualInputs> usual;
        for (const auto& [what, plugged, current, mustBeMuted, isStart, playersChoice] : life)
        {
            if (isStart)
                usual.emplace (settings, isMuted);
            if (playersChoice)
                isMuted = *playersChoice;
            usual->update ({ plugged, current });
            EXPECT_EQ (static_cast<bool> (isMuted.getValue()), mustBeMuted) << what;
        }
    }
}

} // namespace
} // namespace wrenamp

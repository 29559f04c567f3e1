#include "dsp/Phaser.h"

#include "dsp/TestSignals.h"
#include "support/TestSignals.h"

#include <gtest/gtest.h>

#include <cmath>
#include <vector>

namespace wrenamp::phaser
{

namespace
{
constexpr auto rate = 48000.0;

void play (Phaser& phaser, std::vector<float>& sound, const Settings& settings)
{
    float* const channels[] = { sound.data() };
    phaser.process (channels, 1, static_cast<int> (sound.size()), settings);
}

/** The gain for a steady tone. */
double gainAt (double hz, const Settings& settings)
{
    Phaser phaser;
    phaser.prepare (rate);
    auto sound = test::sine (hz, 0.5, 24000);
    play (phaser, sound, settings);
    return std::abs (test::partial (sound, hz)) / 0.5;
}
} // namespace

TEST (Phaser, HasOneNotchForEveryTwoStages)
{
    const Settings four { .depth = 0.0f, .feedback = 0.0f };
    for (const auto hz : { 290.0, 1710.0 })
        EXPECT_LT (gainAt (hz, four), 0.03) << hz;
    for (const auto hz : { 20.0, 710.0, 15000.0 })
        EXPECT_GT (gainAt (hz, four), 0.97) << hz;

    const Settings six { .depth = 0.0f, .feedback = 0.0f, .sixStages = true };
    for (const auto hz : { 190.0, 710.0, 2640.0 })
        EXPECT_LT (gainAt (hz, six), 0.03) << hz;
}

TEST (Phaser, LimitsTheResonanceAtFullMix)
{
    // Where the feedback f is in phase, it causes a gain of (1 + f) / (1 - f).
    EXPECT_NEAR (gainAt (710.0, { .mix = 100.0f, .depth = 0.0f, .feedback = 0.5f }), 2.0, 0.01);
    EXPECT_NEAR (gainAt (710.0, { .mix = 50.0f, .depth = 0.0f, .feedback = 0.5f }), 0.5 + 0.5 * 3.0, 0.01);
}

TEST (Phaser, SweepsTheChannelsNinetyDegreesApart)
{
    // After a quarter of the LFO period, the notches of the left channel are at their highest frequency. Those of the
    // right channel are back in the middle.
    Phaser phaser;
    phaser.prepare (rate);
    const Settings settings { .rateHz = 0.5f, .depth = 1.0f, .feedback = 0.0f };
    std::vector<std::vector<float>> sounds (2, test::sine (290.0, 0.5, 26400));
    float* const channels[] = { sounds[0].data(), sounds[1].data() };
    phaser.process (channels, 2, 26400, settings);
    EXPECT_GT (std::abs (test::partial (sounds[0], 290.0)), 0.4);
    EXPECT_LT (std::abs (test::partial (sounds[1], 290.0)), 0.15);
}

TEST (Phaser, FadesOutWhenSwitchedOff)
{
    Phaser phaser;
    phaser.prepare (rate);
    const auto tone = test::sine (290.0, 0.5, 4800);
    const Settings on { .depth = 0.0f, .feedback = 0.0f };
    auto sound = tone;
    play (phaser, sound, on);
    play (phaser, sound = tone, { .enabled = false, .depth = 0.0f, .feedback = 0.0f });

    EXPECT_LT (dsp::steepestStep (sound), 0.021f) << "the tone itself rises by 0.019 per sample";
    EXPECT_NE (sound[600], tone[600]);
    EXPECT_EQ (sound[721], tone[721]) << "after 15 ms";
}

} // namespace wrenamp::phaser

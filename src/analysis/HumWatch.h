#pragma once

#include <array>
#include <cstdint>

namespace wrenamp::analysis
{

/** Distinguishes mains hum from notes by the level: a note has an attack and decays, hum stays constant. */
class HumWatch
{
public:
    void reset() noexcept;

    /** Call once per tick with the level and the displayed pitch (0: none). Returns the mains frequency, 50 or 60,
        while the input is hum, otherwise 0. `nowMs` is a millisecond counter that may wrap around. */
    int update (float levelDb, float pitchHz, std::uint32_t nowMs) noexcept;

    /** As update(), for a tick without a new level. */
    int humOf (float pitchHz) const noexcept;

private:
    enum class State
    {
        idle,
        note,
        steady
    };

    struct Moment
    {
        std::uint32_t atMs;
        float levelDb;
        float pitchHz;
    };

    struct Range
    {
        float lowest, highest;
        float width() const noexcept { return highest - lowest; } // negative when the range is empty
    };

    const Moment& recent (int age) const noexcept;            // 0 is the newest
    const Moment* near (std::uint32_t timeMs) const noexcept; // nullptr when no entry lies within 30 ms
    Range levelsBetween (std::uint32_t firstMs, std::uint32_t lastMs) const noexcept;
    float slope (std::uint32_t windowMs) const noexcept;

    void enter (State, std::uint32_t nowMs) noexcept;
    void followLevel (const Moment& now) noexcept;
    bool hasChanged (const Moment& now) const noexcept;
    void record (const Moment& now) noexcept;
    bool isSteady (std::uint32_t nowMs) const noexcept;
    bool isDecayingNote (float levelDb) const noexcept;
    void rememberHum (const Moment& now, int humHz) noexcept;

    std::array<Moment, 256> history {}; // the size must be a power of two, so that negative indices wrap around
    int count = 0;
    int newest = 0;
    std::uint32_t newestBegan = 0; // the newest entry is overwritten until it is 20 ms old

    State state = State::idle;
    std::uint32_t stateSince = 0;

    static constexpr float noHum = -1000.0f;
    float humLevelDb = noHum; // highest level of the last recognised hum
    bool belowHum = false;
    std::uint32_t belowHumSince = 0;
};

} // namespace wrenamp::analysis

#pragma once

#include <array>
#include <cstdint>

namespace wrenamp::analysis
{

/** Tells the hum of the mains from a note: a note has an attack and dies away, hum just stays. */
class HumWatch
{
public:
    void reset() noexcept;

    /** Once per tick, with the level in dB and the pitch that is shown (0: none). Returns 50 or 60 while the input is
       hum of such mains, otherwise 0. Times are values of a millisecond counter that may wrap. */
    int update (float levelDb, float pitchHz, std::uint32_t nowMs) noexcept;

    /** The same for the levels so far, when a tick measured none. */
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
        float width() const noexcept { return highest - lowest; } // negative when there is nothing in it
    };

    const Moment& recent (int age) const noexcept; // 0 is the newest
    const Moment* near (std::uint32_t timeMs) const noexcept;
    Range levelsBetween (std::uint32_t firstMs, std::uint32_t lastMs) const noexcept;
    float slope (std::uint32_t windowMs) const noexcept;

    void enter (State, std::uint32_t nowMs) noexcept;
    void followLevel (const Moment& now) noexcept;
    bool hasChanged (const Moment& now) const noexcept;
    void record (const Moment& now) noexcept;
    bool isSteady (std::uint32_t nowMs) const noexcept;
    bool diesAway (float levelDb) const noexcept;
    void rememberHum (const Moment& now, int humHz) noexcept;

    std::array<Moment, 256> history {}; // a power of two, so that positions below 0 come round to the end
    int count = 0;
    int newest = 0;
    std::uint32_t newestBegan = 0; // the newest moment is rewritten for a while

    State state = State::idle;
    std::uint32_t stateSince = 0;

    static constexpr float noHum = -1000.0f;
    float humLevelDb = noHum; // of the hum that was recognised last
    bool belowHum = false;
    std::uint32_t belowHumSince = 0;
};

} // namespace wrenamp::analysis

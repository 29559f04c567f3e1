#pragma once

#include <array>
#include <cstdint>
#include <optional>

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

    /** Returns the same as update(), but without a new level. */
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

    const Moment& recent (int age) const noexcept;                  // 0 is the newest
    const Moment* momentNear (std::uint32_t timeMs) const noexcept; // nullptr when there is no entry around that time
    float levelRange (std::uint32_t firstMs, std::uint32_t lastMs) const noexcept;
    float slope (std::uint32_t windowMs) const noexcept;

    void enter (State, std::uint32_t nowMs) noexcept;
    void detectAttack (const Moment& latest) noexcept;
    bool hasChanged (const Moment& latest) const noexcept;
    void record (const Moment& latest) noexcept;
    bool isSteady (std::uint32_t nowMs) const noexcept;
    bool isDecayingNote (float levelDb) const noexcept;
    void updateKnownHum (const Moment& latest, int humHz) noexcept;

    std::array<Moment, 256> history {}; // the size must be a power of two, so that negative indices wrap around
    int count = 0;
    int newest = 0;
    std::uint32_t newestBegan = 0; // when the newest entry was added; later levels overwrite it for 20 ms

    State state = State::idle;
    std::uint32_t stateSince = 0;

    std::optional<float> humLevelDb;            // highest level of the last recognised hum
    std::optional<std::uint32_t> belowHumSince; // set while the level is clearly below humLevelDb
};

} // namespace wrenamp::analysis

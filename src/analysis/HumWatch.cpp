#include "analysis/HumWatch.h"

#include "analysis/Pitch.h"

#include <algorithm>
#include <cmath>
#include <cstdlib>
#include <limits>

namespace wrenamp::analysis
{
namespace
{

// Hum is recognised when its level stays constant in the short window, or does not decay in the long one.
constexpr std::uint32_t shortWindowMs = 800;
constexpr std::uint32_t longWindowMs = 2500;
constexpr float constantDb = 0.1f; // maximum range of a constant level

// Decay in dB per second. Between the two limits, the state does not change.
constexpr float fastestDecayOfHum = 0.1f;
constexpr float slowestDecayOfNote = 0.25f;

// To find sudden changes, the level is compared with the level one step earlier.
constexpr std::uint32_t stepMs = 100;
constexpr float dropDb = 3.0f; // a note does not decay as much in one step: the volume was turned down

constexpr float humMarginDb = 3.0f; // a level this close to that of the last recognised hum counts as the same hum

/** Returns 50 or 60 when the pitch is one of the first four harmonics of that mains frequency, otherwise 0. */
int mainsOf (float pitchHz) noexcept
{
    constexpr double toleranceCents = 3.5; // 0.1 Hz at 50 Hz
    if (pitchHz > 0.0f)
        for (const auto mains : { 50, 60 })
            for (int harmonic = 1; harmonic <= 4; ++harmonic)
                if (std::abs (centsBetween (pitchHz, harmonic * mains)) <= toleranceCents)
                    return mains;
    return 0;
}

} // namespace

void HumWatch::reset() noexcept
{
    count = 0;
    state = State::idle;
}

const HumWatch::Moment& HumWatch::recent (int age) const noexcept
{
    return history[static_cast<std::size_t> (newest - age) % history.size()];
}

const HumWatch::Moment* HumWatch::momentNear (std::uint32_t timeMs) const noexcept
{
    constexpr int furthestMs = 30;
    const Moment* nearest = nullptr;
    auto leastDistance = furthestMs + 1;
    for (int i = 0; i < count; ++i)
    {
        const auto distance = std::abs (static_cast<std::int32_t> (recent (i).atMs - timeMs));
        if (distance < leastDistance)
        {
            leastDistance = distance;
            nearest = &recent (i);
        }
    }
    return nearest;
}

/** Returns the difference between the highest and the lowest level in that time. Negative if there is no entry. */
float HumWatch::levelRange (std::uint32_t firstMs, std::uint32_t lastMs) const noexcept
{
    auto lowest = 1000.0f, highest = -1000.0f;
    for (int i = 0; i < count; ++i)
    {
        if (recent (i).atMs - firstMs > lastMs - firstMs)
            continue;
        lowest = std::min (lowest, recent (i).levelDb);
        highest = std::max (highest, recent (i).levelDb);
    }
    return highest - lowest;
}

/** Returns the slope of the level over the last `windowMs` in dB per second, or minus infinity for too few entries. */
float HumWatch::slope (std::uint32_t windowMs) const noexcept
{
    const auto nowMs = recent (0).atMs;
    double n = 0.0, sumX = 0.0, sumY = 0.0, sumXX = 0.0, sumXY = 0.0;
    for (int i = 0; i < count && nowMs - recent (i).atMs < windowMs; ++i)
    {
        const auto x = (nowMs - recent (i).atMs) / -1000.0, y = static_cast<double> (recent (i).levelDb);
        n += 1.0;
        sumX += x;
        sumY += y;
        sumXX += x * x;
        sumXY += x * y;
    }

    const auto spread = n * sumXX - sumX * sumX;
    return n >= 8.0 && spread > 0.0 ? static_cast<float> ((n * sumXY - sumX * sumY) / spread)
                                    : -std::numeric_limits<float>::infinity();
}

int HumWatch::humOf (float pitchHz) const noexcept
{
    return state == State::steady ? mainsOf (pitchHz) : 0;
}

int HumWatch::update (float levelDb, float pitchHz, std::uint32_t nowMs) noexcept
{
    constexpr std::uint32_t longestGapMs = 1500; // a longer gap clears the history
    const Moment latest { nowMs, levelDb, pitchHz };

    if (count > 0 && nowMs - recent (0).atMs > longestGapMs)
        count = 0;
    if (count == 0)
    {
        enter (State::idle, nowMs);
        humLevelDb.reset();
    }

    detectAttack (latest);
    record (latest);

    if (state != State::steady)
    {
        if (isSteady (nowMs))
            state = State::steady;
    }
    else if (isDecayingNote (levelDb))
    {
        enter (State::idle, nowMs);
    }

    const auto humHz = humOf (pitchHz);
    updateKnownHum (latest, humHz);
    return humHz;
}

void HumWatch::enter (State next, std::uint32_t nowMs) noexcept
{
    state = next;
    stateSince = nowMs;
}

/** Detects attacks and sudden changes. `latest` is not part of the history yet. */
void HumWatch::detectAttack (const Moment& latest) noexcept
{
    const auto* before = momentNear (latest.atMs - stepMs);
    const auto* earlier = momentNear (latest.atMs - 2 * stepMs);
    const auto rise = before != nullptr ? latest.levelDb - before->levelDb : 0.0f;
    const auto riseBefore = before != nullptr && earlier != nullptr ? before->levelDb - earlier->levelDb : 0.0f;

    // An attack is sudden: the level has hardly risen in the step before. If it was falling, the string may have been
    // plucked again, and a smaller rise is enough.
    constexpr float attackDb = 3.0f, riseBeforeAttackDb = 1.0f, repluckDb = 1.5f;

    if (rise >= attackDb && riseBefore < riseBeforeAttackDb)
    {
        // A rise to the level of known hum is no attack: the volume was probably turned up again.
        const auto isKnownHum = state == State::steady && humLevelDb.has_value() && ! belowHumSince.has_value()
                                && latest.levelDb < *humLevelDb + humMarginDb;
        enter (isKnownHum ? State::idle : State::note, latest.atMs);
    }
    else if (state == State::steady)
    {
        if (rise <= -dropDb || hasChanged (latest))
            enter (State::idle, latest.atMs);
    }
    else if (rise >= repluckDb && riseBefore < 0.0f)
    {
        enter (State::note, latest.atMs);
    }
}

/** Returns whether the level or the pitch has changed after a period with a constant level. */
bool HumWatch::hasChanged (const Moment& latest) const noexcept
{
    constexpr std::uint32_t longestChangeMs = 300;
    constexpr float changeDb = 1.0f;
    constexpr double changeCents = 1.0;

    const auto beforeMs = latest.atMs - longestChangeMs;
    const auto* before = momentNear (beforeMs);
    if (before == nullptr || levelRange (beforeMs - shortWindowMs, beforeMs) > constantDb)
        return false;

    return std::abs (latest.levelDb - before->levelDb) >= changeDb
           || (before->pitchHz > 0.0f && latest.pitchHz > 0.0f
               && std::abs (centsBetween (latest.pitchHz, before->pitchHz)) > changeCents);
}

void HumWatch::record (const Moment& latest) noexcept
{
    constexpr std::uint32_t entryMs = 20; // the history always covers more than the long window
    if (count == 0 || latest.atMs - newestBegan >= entryMs)
    {
        newest = (newest + 1) % static_cast<int> (history.size());
        count = std::min (count + 1, static_cast<int> (history.size()));
        newestBegan = latest.atMs;
    }
    history[static_cast<std::size_t> (newest)] = latest;
}

bool HumWatch::isSteady (std::uint32_t nowMs) const noexcept
{
    const auto attackMs = state == State::note ? 150u : 0u; // the windows must not contain the attack of a note
    const auto age = nowMs - stateSince;
    return (age >= attackMs + shortWindowMs && levelRange (nowMs - shortWindowMs, nowMs) <= constantDb)
           || (age >= attackMs + longWindowMs && slope (longWindowMs) > -fastestDecayOfHum);
}

/** Returns whether supposed hum is in fact a slowly decaying note: its level falls all the time and never rises. */
bool HumWatch::isDecayingNote (float levelDb) const noexcept
{
    constexpr float largestRiseDb = 0.5f; // above the lowest level so far
    constexpr float leastFallDb = 2.5f;   // from the level of known hum

    const auto nowMs = recent (0).atMs;
    auto oldest = 0;
    while (oldest + 1 < count && nowMs - recent (oldest + 1).atMs < longWindowMs)
        ++oldest;

    const auto isWindowFull = nowMs - recent (oldest).atMs >= longWindowMs - stepMs;
    const auto isKnownHum = humLevelDb.has_value() && levelDb >= *humLevelDb - leastFallDb;
    if (! isWindowFull || isKnownHum || slope (longWindowMs) > -slowestDecayOfNote
        || slope (shortWindowMs) > -slowestDecayOfNote)
        return false;

    auto lowest = recent (oldest).levelDb;
    for (int i = oldest; i >= 0; --i)
    {
        const auto& moment = recent (i);
        if (moment.levelDb > lowest + largestRiseDb)
            return false;
        lowest = std::min (lowest, moment.levelDb);

        // A sudden drop is no decay: the volume of the hum was turned down.
        auto before = i + 1;
        while (before < count && moment.atMs - recent (before).atMs < stepMs)
            ++before;
        if (before < count && recent (before).levelDb - moment.levelDb >= dropDb)
            return false;
    }
    return true;
}

/** Updates the level of known hum, or clears it when the input has been quieter for a while. */
void HumWatch::updateKnownHum (const Moment& latest, int humHz) noexcept
{
    constexpr float humRangeDb = 1.0f; // maximum range of the level while hum is measured

    if (humLevelDb.has_value() && latest.levelDb < *humLevelDb - humMarginDb)
    {
        if (! belowHumSince.has_value())
            belowHumSince = latest.atMs;
        else if (latest.atMs - *belowHumSince >= longWindowMs)
            humLevelDb.reset();
        return;
    }

    belowHumSince.reset();
    if (humHz != 0 && levelRange (latest.atMs - shortWindowMs, latest.atMs) <= humRangeDb)
        humLevelDb = std::max (humLevelDb.value_or (latest.levelDb), latest.levelDb);
}

} // namespace wrenamp::analysis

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

constexpr std::uint32_t longWindowMs = 2500;
constexpr std::uint32_t shortWindowMs = 800;

int mainsOf (float pitchHz) noexcept
{
    if (pitchHz > 0.0f)
        for (const auto mains : { 50, 60 })
            for (int harmonic = 1; harmonic <= 4; ++harmonic)
                if (std::abs (centsBetween (pitchHz, harmonic * mains)) <= 3.5)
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

const HumWatch::Moment* HumWatch::near (std::uint32_t timeMs) const noexcept
{
    const Moment* nearest = nullptr;
    int leastDistance = 31;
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

HumWatch::Range HumWatch::levelsBetween (std::uint32_t firstMs, std::uint32_t lastMs) const noexcept
{
    Range range { 1000.0f, -1000.0f };
    for (int i = 0; i < count; ++i)
    {
        if (recent (i).atMs - firstMs > lastMs - firstMs)
            continue;
        range.lowest = std::min (range.lowest, recent (i).levelDb);
        range.highest = std::max (range.highest, recent (i).levelDb);
    }
    return range;
}

/** Returns the slope of the level over the last `windowMs` in dB per second; minus infinity for too few values. */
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
    const Moment now { nowMs, levelDb, pitchHz };

    if (count > 0 && nowMs - recent (0).atMs > 1500)
        count = 0;
    if (count == 0)
    {
        enter (State::idle, nowMs);
        humLevelDb = noHum;
    }

    followLevel (now);
    record (now);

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
    rememberHum (now, humHz);
    return humHz;
}

void HumWatch::enter (State next, std::uint32_t nowMs) noexcept
{
    state = next;
    stateSince = nowMs;
}

/** Detects attacks and sudden changes. `now` is not part of the history yet. */
void HumWatch::followLevel (const Moment& now) noexcept
{
    const auto* before = near (now.atMs - 100);
    const auto* earlier = near (now.atMs - 200);
    if (before == nullptr)
    {
        if (state == State::steady && hasChanged (now))
            enter (State::idle, now.atMs);
        return;
    }

    const auto gain = now.levelDb - before->levelDb;
    const auto rises = gain >= 3.0f && (earlier == nullptr || before->levelDb - earlier->levelDb < 1.0f);

    if (rises)
    {
        // A rise to the level of known hum is no attack: the volume was probably turned up again.
        const auto knownHum =
            state == State::steady && humLevelDb > noHum && ! belowHum && now.levelDb < humLevelDb + 3.0f;
        enter (knownHum ? State::idle : State::note, now.atMs);
    }
    else if (state != State::steady)
    {
        const auto pluckedAgain = earlier != nullptr && gain >= 1.5f && before->levelDb < earlier->levelDb;
        if (pluckedAgain)
            enter (State::note, now.atMs);
    }
    else if (gain <= -3.0f || hasChanged (now))
    {
        enter (State::idle, now.atMs);
    }
}

/** Returns whether the level or the pitch has changed after a steady period. */
bool HumWatch::hasChanged (const Moment& now) const noexcept
{
    const auto* before = near (now.atMs - 300);
    if (before == nullptr || levelsBetween (now.atMs - 1100, now.atMs - 300).width() > 0.1f)
        return false;

    return std::abs (now.levelDb - before->levelDb) >= 1.0f
           || (before->pitchHz > 0.0f && now.pitchHz > 0.0f
               && std::abs (centsBetween (now.pitchHz, before->pitchHz)) > 1.0);
}

void HumWatch::record (const Moment& now) noexcept
{
    if (count == 0 || now.atMs - newestBegan >= 20)
    {
        newest = (newest + 1) % static_cast<int> (history.size());
        count = std::min (count + 1, static_cast<int> (history.size()));
        newestBegan = now.atMs;
    }
    history[static_cast<std::size_t> (newest)] = now;
}

bool HumWatch::isSteady (std::uint32_t nowMs) const noexcept
{
    const auto isNote = state == State::note;
    const auto age = nowMs - stateSince;
    const auto isFlat = levelsBetween (nowMs - shortWindowMs, nowMs).width() <= 0.1f;
    if (isFlat && age >= (isNote ? 950u : 800u))
        return true;

    return age >= (isNote ? 2650u : longWindowMs) && slope (longWindowMs) > -0.1f;
}

/** Returns whether supposed hum is in fact a slowly decaying note: its level falls all the time and never rises. */
bool HumWatch::isDecayingNote (float levelDb) const noexcept
{
    const auto nowMs = recent (0).atMs;
    int numMoments = 0;
    while (numMoments < count && nowMs - recent (numMoments).atMs < longWindowMs)
        ++numMoments;

    if (nowMs - recent (numMoments - 1).atMs < 2400 || slope (longWindowMs) > -0.25f || slope (shortWindowMs) > -0.25f
        || (humLevelDb > noHum && levelDb >= humLevelDb - 2.5f))
        return false;

    auto lowest = recent (numMoments - 1).levelDb;
    auto older = count - 1;
    for (int i = numMoments - 1; i >= 0; --i)
    {
        const auto& moment = recent (i);
        if (moment.levelDb > lowest + 0.5f)
            return false;
        lowest = std::min (lowest, moment.levelDb);

        // A sudden drop is no decay: the volume of the hum was turned down.
        while (older > i + 1 && moment.atMs - recent (older - 1).atMs >= 100)
            --older;
        if (moment.atMs - recent (older).atMs >= 100 && recent (older).levelDb - moment.levelDb >= 3.0f)
            return false;
    }
    return true;
}

void HumWatch::rememberHum (const Moment& now, int humHz) noexcept
{
    if (humLevelDb > noHum && now.levelDb < humLevelDb - 3.0f)
    {
        if (! belowHum)
            belowHumSince = now.atMs;
        else if (now.atMs - belowHumSince >= longWindowMs)
            humLevelDb = noHum;
        belowHum = true;
        return;
    }

    belowHum = false;
    if (humHz != 0 && levelsBetween (now.atMs - shortWindowMs, now.atMs).width() <= 1.0f)
        humLevelDb = std::max (humLevelDb, now.levelDb);
}

} // namespace wrenamp::analysis

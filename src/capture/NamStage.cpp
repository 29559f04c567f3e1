#include "capture/NamStage.h"

#include "capture/NamRunner.h"

#include <algorithm>
#include <atomic>
#include <cmath>

namespace mossgate::nam
{

struct NamStage::Prepared
{
    std::unique_ptr<Runner> runner;
};

void NamStage::PreparedDeleter::operator() (Prepared* prepared) const
{
    delete prepared;
}

struct NamStage::Impl
{
    struct Retired
    {
        std::unique_ptr<Runner> runner;
        std::uint64_t stamp;
    };

    // Limits the memory used when models are replaced again and again while no audio runs, because only calls of
    // process() allow them to be freed.
    static constexpr size_t maxRetired = 64;

    ~Impl() { delete live.load(); }

    void publish();
    void freeRetired();

    double hostRate = 48000.0;
    int blockSize = 512;
    int numChannels = 2;

    // The audio thread increments `epoch` in each call and then reads `live`. A model that was replaced at epoch n can
    // be in use only by call n, so it can be freed once a later call has begun. Both variables use sequentially
    // consistent order, because this depends on the order of operations on two different atomics.
    std::atomic<Runner*> live { nullptr };
    std::atomic<std::uint64_t> epoch { 0 };
    std::atomic<std::int64_t> drained { 0 };

    std::vector<Retired> retired;
    std::unique_ptr<Runner> pending;
    bool publishRequested = false; // `pending` is to become `live`; null removes the model

    std::atomic<int> latency { 0 };
    std::atomic<int> prewarm { 0 };
    std::atomic<double> modelRate { 0.0 };
    std::atomic<double> loudness { 0.0 };
    std::atomic<bool> hasLoudness { false };
};

void NamStage::Impl::freeRetired()
{
    const auto now = epoch.load();
    std::erase_if (retired, [now] (const Retired& old) { return old.stamp < now; });
}

void NamStage::Impl::publish()
{
    freeRetired();
    if (! publishRequested || (live.load() != nullptr && retired.size() >= maxRetired))
        return;

    const auto* next = pending.get();
    std::unique_ptr<Runner> previous (live.exchange (pending.release()));
    if (previous != nullptr)
        retired.push_back ({ std::move (previous), epoch.load() });
    publishRequested = false;

    latency = next != nullptr ? next->latencySamples() : 0;
    prewarm = next != nullptr ? next->prewarmSamples : 0;
    modelRate = next != nullptr ? next->modelRate : 0.0;
    loudness = next != nullptr ? next->loudness : 0.0;
    hasLoudness = next != nullptr && next->hasLoudness;
}

NamStage::NamStage() : impl (std::make_unique<Impl>()) {}
NamStage::~NamStage() = default;

NamStage::PreparedModel
NamStage::prepareModel (Bytes capture, double hostRate, int blockSize, float levelDb, int numChannels, Warm warm)
{
    if (capture == nullptr)
        return nullptr;

    try
    {
        auto runner = std::make_unique<Runner> (std::move (capture), levelDb, numChannels);
        if (runner->configure (hostRate, blockSize, runner->numInstances(), warm))
            return PreparedModel (new Prepared { std::move (runner) });
    }
    catch (const std::exception&)
    {
        // The caller only needs to know that this capture does not play.
    }
    return nullptr;
}

NamStage::RateMatch NamStage::rateMatch (double hostRate, double modelRate)
{
    const auto rate = modelRate > 0.0 ? modelRate : 48000.0;
    const auto resample = std::abs (hostRate - rate) > 0.5;
    // Each of the two resamplers has a latency of 32 samples at its input rate.
    return { rate, resample, resample ? static_cast<int> (std::lround (hostRate * 32.0 / rate + 32.0)) : 0 };
}

int NamStage::maxLatencySamples (double hostRate)
{
    constexpr auto lowestRate = 47999.5; // captures may differ from 48 kHz by half a hertz
    return static_cast<int> (std::lround (hostRate * 32.0 / lowestRate + 32.0));
}

double NamStage::modelSampleRate() const
{
    return impl->modelRate;
}

double NamStage::modelLoudness() const
{
    return impl->loudness;
}

bool NamStage::modelHasLoudness() const
{
    return impl->hasLoudness;
}

int NamStage::prewarmSamples() const
{
    return impl->prewarm;
}

int NamStage::latencySamples() const
{
    return impl->latency;
}

std::int64_t NamStage::drainedSamples() const
{
    return impl->drained.load (std::memory_order_relaxed);
}

void NamStage::prepare (double hostRate, int blockSize, int numChannels)
{
    impl->hostRate = hostRate;
    impl->blockSize = std::max (blockSize, 1);
    impl->numChannels = numChannels == 1 ? 1 : 2;

    auto* live = impl->live.load();
    for (auto* runner : { impl->pending.get(), live })
        if (runner != nullptr)
            runner->configure (impl->hostRate, impl->blockSize, impl->numChannels);

    impl->latency = live != nullptr ? live->latencySamples() : 0;
    impl->publish();
}

bool NamStage::install (PreparedModel model)
{
    if (model == nullptr || model->runner == nullptr)
        return false;

    auto runner = std::move (model->runner);
    if (! runner->isConfiguredFor (impl->hostRate, impl->blockSize, impl->numChannels)
        && ! runner->configure (impl->hostRate, impl->blockSize, impl->numChannels))
        return false;

    impl->pending = std::move (runner);
    impl->publishRequested = true;
    impl->publish();
    return true;
}

bool NamStage::loadModelFromMemory (const void* data, std::size_t size, float levelDb)
{
    if (data == nullptr)
        return false;

    const auto* bytes = static_cast<const std::byte*> (data);
    return install (prepareModel (std::make_shared<const std::vector<std::byte>> (bytes, bytes + size),
                                  impl->hostRate,
                                  impl->blockSize,
                                  levelDb,
                                  impl->numChannels,
                                  Warm::Full));
}

void NamStage::clearModel()
{
    impl->pending.reset();
    impl->publishRequested = true;
    impl->publish();
}

void NamStage::collectGarbage()
{
    impl->publish();
}

void NamStage::reset()
{
    if (auto* live = impl->live.load())
        live->flush();
}

bool NamStage::process (float* const* channels, int numChannels, int numSamples, bool normalise) noexcept
{
    if (numChannels < 0 || numSamples < 0 || numChannels > impl->numChannels
        || (channels == nullptr && numChannels > 0 && numSamples > 0))
        return false;

    impl->epoch.fetch_add (1);
    auto* runner = impl->live.load();
    if (runner == nullptr)
        return true;
    if (! runner->canPlay (numChannels))
        return false;

    runner->process (channels, numChannels, numSamples, normalise, impl->drained);
    return true;
}

} // namespace mossgate::nam

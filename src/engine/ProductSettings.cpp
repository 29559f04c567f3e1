#include "engine/ProductSettings.h"

#include "engine/SettingsStore.h"
#include "tables/SettingsKeys.h"
#include "tables/Tunings.h"

#include <cmath>
#include <map>
#include <memory>
#include <mutex>
#include <string>

namespace wrenamp
{
namespace
{

using mossgate::appkit::SettingsStore;

/** The nearest choice; of two that are equally near, the first. */
int nearest (std::initializer_list<int> choices, double value)
{
    auto best = *choices.begin();
    for (const auto choice : choices)
        if (std::abs (choice - value) < std::abs (best - value))
            best = choice;
    return best;
}

int findTuning (const Product& product, const juce::String& key)
{
    const auto first = product.isBass() ? firstBassTuning : 0;
    const auto end = product.isBass() ? static_cast<int> (tunings.size()) : firstBassTuning;

    for (int row = first; row < end; ++row)
        if (key == tunings[static_cast<std::size_t> (row)].key)
            return row;
    return first;
}

struct CachedSettings
{
    explicit CachedSettings (const Product& product)
    {
        const auto& store = SettingsStore::forProduct (product);

        display = store.getValue (tunerDisplayKey, 0).equals (1) ? 1 : 0;
        tuning = findTuning (product, store.getValue (tunerTuningKey, {}).toString());
        referenceHz = nearest ({ 432, 436, 437, 438, 439, 440, 441, 442, 443, 444, 445 },
                               store.getValue (tunerReferenceHzKey, 440));
        floorDb = nearest ({ -80, -70, -60, -50 }, store.getValue (tunerFloorDbKey, -60));
        showSpectra = store.getValue (showSpectraKey, true);
        litByGuitar = store.getValue (viewLitByGuitarKey, product.litByGuitar);
    }

    std::atomic<int> display, tuning, referenceHz, floorDb;
    std::atomic<bool> showSpectra, litByGuitar;
};

CachedSettings& cached (const Product& product)
{
    static std::mutex mutex;
    static std::map<std::string, std::unique_ptr<CachedSettings>> editions;

    const std::lock_guard lock { mutex };
    auto& settings = editions[product.codeName];
    if (settings == nullptr)
        settings = std::make_unique<CachedSettings> (product);
    return *settings;
}

} // namespace

std::atomic<int>& productSettingInt (const Product& product)
{
    return cached (product).display;
}

std::atomic<int>& productSettingTuning (const Product& product)
{
    return cached (product).tuning;
}

std::atomic<int>& productSettingReferenceHz (const Product& product)
{
    return cached (product).referenceHz;
}

std::atomic<int>& productSettingFloorDb (const Product& product)
{
    return cached (product).floorDb;
}

std::atomic<bool>& cachedSettingsFlag (const Product& product)
{
    return cached (product).showSpectra;
}

std::atomic<bool>& productSettingLitByGuitar (const Product& product)
{
    return cached (product).litByGuitar;
}

void setTunerTuning (const Product& product, const juce::String& key)
{
    const auto row = findTuning (product, key);
    productSettingTuning (product) = row;
    SettingsStore::forProduct (product).set (tunerTuningKey, tunings[static_cast<std::size_t> (row)].key);
}

juce::String tuningLabel (const juce::String& key, const juce::String& fallback)
{
    for (const auto& tuning : tunings)
        if (key == tuning.key)
            return tuning.label;
    return fallback;
}

} // namespace wrenamp

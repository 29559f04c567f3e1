#include "update/UpdateStore.h"

#include "platform/Platform.h"
#include "tables/ProductTable.h"
#include "tables/Services.h"

#include <map>
#include <mutex>
#include <string>

namespace wrenamp::prefs
{
namespace
{

const ProductInfo* findInfo (const juce::String& codeName)
{
    return findProduct (codeName.toStdString());
}

juce::String toString (std::string_view text)
{
    return std::string (text);
}

} // namespace

UpdateStore::UpdateStore (const juce::File& settingsFile)
    : lock (platform::ownLockName ("mossgate.update." + juce::String (settingsFile.getFullPathName().hashCode64()))),
      file (settingsFile, &lock)
{
}

std::shared_ptr<UpdateStore> UpdateStore::forProduct (const juce::String& codeName)
{
    static std::mutex mutex;
    static std::map<juce::String, std::weak_ptr<UpdateStore>> stores;

    const std::lock_guard guard { mutex };
    auto& known = stores[codeName];
    auto store = known.lock();

    if (store == nullptr)
    {
        const auto folder = platform::ampDataFolder (displayNameOf (codeName.toStdString()));
        store = std::make_shared<UpdateStore> (folder.getChildFile ("update.settings"));
        known = store;
    }

    return store;
}

juce::String websiteLink (const juce::String& codeName, bool isApplication)
{
    const auto* info = findInfo (codeName);
    if (info == nullptr)
        return {};

    return "https://" + juce::String (services::siteHost) + toString (info->productPage)
           + "?utm_source=" + toString (info->slug) + "&utm_medium=" + (isApplication ? "app" : "plugin");
}

mossgate::appkit::UpdateChecker::Config updateConfig (const juce::String& codeName,
                                                      const juce::String& version,
                                                      bool isApplication,
                                                      std::shared_ptr<UpdateStore> store)
{
    mossgate::appkit::UpdateChecker::Config config;
    config.store = [store = std::move (store)] { return &store->getFile(); };
    config.serviceBase = "https://" + juce::String (services::releaseHost);

    if (const auto* info = findInfo (codeName); info != nullptr && version.isNotEmpty())
    {
        config.product = toString (info->secondSlug);
        config.currentVersion = version;
        config.serviceProduct = toString (info->productId);
        config.downloadPage = websiteLink (codeName, isApplication);
    }

    return config;
}

} // namespace wrenamp::prefs

#pragma once

#include "update/UpdateChecker.h"

#include <memory>

namespace wrenamp::prefs
{

/** What one edition remembers about updates, in its update.settings. */
class UpdateStore
{
public:
    explicit UpdateStore (const juce::File&);

    /** All holders in this process share one store of an edition. */
    static std::shared_ptr<UpdateStore> forProduct (const juce::String& codeName);

    platform::SafePropertiesFile& getFile() noexcept { return file; }

private:
    juce::InterProcessLock lock;
    platform::SafePropertiesFile file;
};

/** What a link to the makers' site ends with, to tell them where the user comes from. */
juce::String originQuery (const juce::String& codeName, bool isApplication);

/** The edition's page, told where the user comes from; empty for an edition that the makers do not list. */
juce::String websiteLink (const juce::String& codeName, bool isApplication);

/** How an edition looks for updates. Without a version, or unlisted, it does not. */
mossgate::appkit::UpdateChecker::Config updateConfig (const juce::String& codeName,
                                                      const juce::String& version,
                                                      bool isApplication,
                                                      std::shared_ptr<UpdateStore>);

} // namespace wrenamp::prefs

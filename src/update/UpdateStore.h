#pragma once

#include "update/UpdateChecker.h"

#include <memory>

namespace wrenamp::prefs
{

/** The results of an edition's update checks, stored in the file update.settings. */
class UpdateStore
{
public:
    explicit UpdateStore (const juce::File&);

    /** Returns the edition's store, which is shared within the process. Thread-safe. */
    static std::shared_ptr<UpdateStore> forProduct (const juce::String& codeName);

    platform::SafePropertiesFile& getFile() noexcept { return file; }

private:
    juce::InterProcessLock lock;
    platform::SafePropertiesFile file;
};

/** Returns the query string for links to the vendor's website. It names this program as the source of the visit. */
juce::String originQuery (const juce::String& codeName, bool isApplication);

/** Returns the link to the edition's web page, with originQuery(). Empty for an unknown edition. */
juce::String websiteLink (const juce::String& codeName, bool isApplication);

/** Returns the configuration for an edition's update checks. All checks fail if the version is empty or the edition is
    unknown. */
mossgate::appkit::UpdateChecker::Config updateConfig (const juce::String& codeName,
                                                      const juce::String& version,
                                                      bool isApplication,
                                                      std::shared_ptr<UpdateStore>);

} // namespace wrenamp::prefs

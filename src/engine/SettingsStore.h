#pragma once

#include "engine/Product.h"

#include <functional>

namespace mossgate::appkit
{

/** The small preferences of one edition, in its settings.json. Every read and write goes to the file, which other
    copies of the program use too. Any thread may call. */
class SettingsStore
{
public:
    explicit SettingsStore (const juce::File& settingsFile);

    /** The edition's store, which lives as long as the process. */
    static const SettingsStore& forProduct (const wrenamp::Product&);

    const juce::File& settingsFile() const noexcept { return file; }

    juce::var getValue (const juce::Identifier& key, const juce::var& fallback) const;

    /** Both say whether the file now holds the new values. Nothing is written over a file that cannot be read. */
    bool set (const juce::Identifier& key, const juce::var& value) const;
    bool update (const std::function<void (juce::DynamicObject&)>& updater) const;

private:
    class Lock;

    juce::File file;
    mutable juce::InterProcessLock fileLock;
    mutable juce::InterProcessLock queue; // of those who wait for it
};

} // namespace mossgate::appkit

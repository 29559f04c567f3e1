#pragma once

#include "engine/Product.h"

#include <functional>

namespace mossgate::appkit
{

/** The preferences of one edition in its settings.json. Every call reads or writes the file, because other instances of
    the program use it too. Thread-safe. */
class SettingsStore
{
public:
    explicit SettingsStore (const juce::File& settingsFile);

    /** Returns the edition's store, which exists until the process ends. */
    static const SettingsStore& forProduct (const wrenamp::Product&);

    const juce::File& settingsFile() const noexcept { return file; }

    juce::var getValue (const juce::Identifier& key, const juce::var& fallback) const;

    /** Both functions return true when the file holds the new values. They never overwrite a file that they cannot
        read. */
    bool set (const juce::Identifier& key, const juce::var& value) const;
    bool update (const std::function<void (juce::DynamicObject&)>& updater) const;

private:
    class Lock;

    juce::File file;
    mutable juce::InterProcessLock fileLock;
    mutable juce::InterProcessLock queue; // held while waiting for `fileLock`, see Lock
};

} // namespace mossgate::appkit

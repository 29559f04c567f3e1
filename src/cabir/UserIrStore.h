#pragma once

#include <juce_core/juce_core.h>

#include <map>

namespace wrenamp
{

/** The bytes of the impulse responses that a session has used. Entries are only added, so a block that was found stays
    where it is for the life of the store. */
class UserIrStore
{
public:
    static constexpr std::size_t maxBytes = 8 * 1024 * 1024;

    /** Keeps the bytes, once however often they are added, and returns their key: empty when there are none or too
     * many. */
    juce::String add (juce::MemoryBlock bytes);

    friend const juce::MemoryBlock* findUserIrBytes (const UserIrStore&, const juce::String& key);

private:
    juce::CriticalSection lock;
    std::map<juce::String, juce::MemoryBlock> blocks;
};

/** The bytes stored under a key, or null. */
const juce::MemoryBlock* findUserIrBytes (const UserIrStore&, const juce::String& key);

} // namespace wrenamp

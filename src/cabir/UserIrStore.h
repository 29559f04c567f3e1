#pragma once

#include <juce_core/juce_core.h>

#include <map>

namespace wrenamp
{

/** Stores the file contents of the impulse responses that a session has used. Entries are never removed, so pointers to
    them stay valid as long as the store exists. Thread-safe. */
class UserIrStore
{
public:
    static constexpr std::size_t maxBytes = 8 * 1024 * 1024;

    /** Stores the bytes, unless they are stored already, and returns their key. An empty block and one above maxBytes
        are not stored and get an empty key. */
    juce::String add (juce::MemoryBlock bytes);

    friend const juce::MemoryBlock* findUserIrBytes (const UserIrStore&, const juce::String& key);

private:
    juce::CriticalSection lock;
    std::map<juce::String, juce::MemoryBlock> blocks;
};

/** Returns the bytes stored under a key, or nullptr. */
const juce::MemoryBlock* findUserIrBytes (const UserIrStore&, const juce::String& key);

} // namespace wrenamp

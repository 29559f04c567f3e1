#include "cabir/UserIrStore.h"

#include <cstdint>

namespace wrenamp
{

juce::String irContentKey (const juce::MemoryBlock& bytes)
{
    // 64-bit FNV-1a
    std::uint64_t hash = 0xcbf29ce484222325u;
    for (const auto byte : bytes)
        hash = (hash ^ static_cast<std::uint8_t> (byte)) * 0x100000001b3u;

    return juce::String::toHexString (static_cast<juce::int64> (hash)).paddedLeft ('0', 16) + "-"
           + juce::String (static_cast<juce::int64> (bytes.getSize()));
}

juce::String UserIrStore::add (juce::MemoryBlock bytes)
{
    if (bytes.isEmpty() || bytes.getSize() > maxBytes)
        return {};

    const auto key = irContentKey (bytes);
    const juce::ScopedLock holder (lock);
    blocks.try_emplace (key, std::move (bytes));
    return key;
}

const juce::MemoryBlock* findUserIrBytes (const UserIrStore& store, const juce::String& key)
{
    const juce::ScopedLock holder (store.lock);
    const auto found = store.blocks.find (key);
    return found == store.blocks.end() ? nullptr : &found->second;
}

} // namespace wrenamp

#include "cabir/UserIrStore.h"

#include "platform/ContentHash.h"

namespace wrenamp
{

juce::String irContentKey (const juce::MemoryBlock& bytes)
{
    const auto hash = platform::contentHash ({ static_cast<const char*> (bytes.getData()), bytes.getSize() });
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

#pragma once

#include "platform/Platform.h"

#include <mutex>
#include <optional>
#include <string>
#include <unordered_map>
#include <utility>

namespace wrenamp::device
{

/** A thread-safe cache of values that were read from files. A value is valid until the file's size or modification time
    changes. */
template <typename Value>
class FileCache
{
public:
    /** Returns the cached value, or calls `read` and caches the result. Returns nothing when there is no such file. */
    template <typename Read>
    std::optional<Value> get (const juce::File& file, Read&& read)
    {
        const auto stamp = platform::stampOf (file);
        if (! stamp)
            return std::nullopt;

        const std::scoped_lock lock (mutex);
        const auto [found, isNew] = entries.try_emplace (file.getFullPathName().toStdString());
        auto& entry = found->second;
        if (isNew || entry.stamp != *stamp)
        {
            entry = { *stamp, read() };
            changed = true;
        }
        return entry.value;
    }

    /** Lets `changeValue` modify the cached value. Does nothing when the file has changed since it was read. */
    template <typename Change>
    void change (const juce::File& file, Change&& changeValue)
    {
        const auto stamp = platform::stampOf (file);
        const std::scoped_lock lock (mutex);
        const auto found = entries.find (file.getFullPathName().toStdString());
        if (stamp && found != entries.end() && found->second.stamp == *stamp)
        {
            changeValue (found->second.value);
            changed = true;
        }
    }

    struct Entry
    {
        platform::FileStamp stamp;
        Value value;
    };
    using Entries = std::unordered_map<std::string, Entry>; // by path

    /** Adds entries that an earlier run of the program has saved. They replace the present entries of the same files.
     */
    void add (Entries saved)
    {
        const std::scoped_lock lock (mutex);
        saved.merge (entries);
        entries = std::move (saved);
    }

    /** Returns all entries if any has changed since the last call, otherwise nothing. */
    std::optional<Entries> takeChanged()
    {
        const std::scoped_lock lock (mutex);
        return std::exchange (changed, false) ? std::optional (entries) : std::nullopt;
    }

private:
    std::mutex mutex;
    Entries entries;
    bool changed = false;
};

} // namespace wrenamp::device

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

        const std::scoped_lock holder (lock);
        const auto [place, isNew] = known.try_emplace (file.getFullPathName().toStdString());
        auto& entry = place->second;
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
        const std::scoped_lock holder (lock);
        const auto place = known.find (file.getFullPathName().toStdString());
        if (stamp && place != known.end() && place->second.stamp == *stamp)
        {
            changeValue (place->second.value);
            changed = true;
        }
    }

    struct Known
    {
        platform::FileStamp stamp;
        Value value;
    };
    using Files = std::unordered_map<std::string, Known>; // by path

    /** Adds entries saved by an earlier run, which replace present entries of the same files. */
    void add (Files files)
    {
        const std::scoped_lock holder (lock);
        files.merge (known);
        known = std::move (files);
    }

    /** Returns all entries if any has changed since the last call, otherwise nothing. */
    std::optional<Files> takeChanged()
    {
        const std::scoped_lock holder (lock);
        return std::exchange (changed, false) ? std::optional (known) : std::nullopt;
    }

private:
    std::mutex lock;
    Files known;
    bool changed = false;
};

} // namespace wrenamp::device

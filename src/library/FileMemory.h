#pragma once

#include "platform/Platform.h"

#include <mutex>
#include <optional>
#include <string>
#include <unordered_map>
#include <utility>

namespace wrenamp::device
{

/** What was read from files, kept until their size or time changes: the library is listed often, and reading it is
 * slow. */
template <typename Value>
class FileMemory
{
public:
    /** The value of the file; `read` makes it when it is not known. Nothing when there is no such file. */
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

    /** Adds to what is known of the file for as long as that stays the same. */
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

    /** Adds what an earlier run knew. */
    void add (Files files)
    {
        const std::scoped_lock holder (lock);
        files.merge (known);
        known = std::move (files);
    }

    /** All that is known, when something was read since this was asked last. */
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

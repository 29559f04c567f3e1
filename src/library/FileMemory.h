#pragma once

#include <juce_core/juce_core.h>

#include <cstdint>
#include <filesystem>
#include <map>
#include <mutex>
#include <optional>
#include <string>
#include <utility>

namespace wrenamp::device
{

/** What was read from files, kept until their size or time changes: the library is listed often, and reading it is
 * slow. */
template <typename Value>
class FileMemory
{
public:
    /** The value of the file; `read` makes it when it is not known. */
    template <typename Read>
    Value get (const juce::File& file, Read&& read)
    {
        // The framework tells times in whole seconds, which would hide a file that is replaced right after a scan.
        const auto path = file.getFullPathName().toStdString();
        std::error_code failed;
        const auto size = std::filesystem::file_size (path, failed);
        const auto modified = std::filesystem::last_write_time (path, failed).time_since_epoch().count();

        const std::scoped_lock holder (lock);
        const auto [place, isNew] = known.try_emplace (path);
        auto& entry = place->second;
        if (isNew || entry.size != size || entry.modified != modified)
        {
            entry = { size, modified, read() };
            changed = true;
        }
        return entry.value;
    }

    struct Known
    {
        std::uintmax_t size = 0;
        std::int64_t modified = 0; // in the finest steps that the file system tells
        Value value;
    };
    using Files = std::map<std::string, Known>; // by path

    /** Adds what an earlier run knew. */
    void add (Files files)
    {
        const std::scoped_lock holder (lock);
        known.merge (files);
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

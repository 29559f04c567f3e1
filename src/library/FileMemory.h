#pragma once

#include <juce_core/juce_core.h>

#include <cstdint>
#include <filesystem>
#include <map>
#include <mutex>
#include <string>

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
        const auto modified = std::filesystem::last_write_time (path, failed);

        const std::scoped_lock holder (lock);
        const auto [place, isNew] = known.try_emplace (path);
        auto& entry = place->second;
        if (isNew || entry.size != size || entry.modified != modified)
            entry = { size, modified, read() };
        return entry.value;
    }

private:
    struct Known
    {
        std::uintmax_t size;
        std::filesystem::file_time_type modified;
        Value value;
    };

    std::mutex lock;
    std::map<std::string, Known> known; // by path
};

} // namespace wrenamp::device

#include "library/CaptureMetadata.h"

#include "cabir/FileTree.h"
#include "library/FileMemory.h"
#include "library/JsonFields.h"
#include "library/LoadModelFile.h"
#include "library/PackFiles.h"
#include "nam/JsonText.h"
#include "nam/Vodo.h"

#include <algorithm>
#include <array>
#include <filesystem>
#include <mutex>
#include <string_view>

namespace wrenamp::device
{

namespace
{

using Metadata = std::map<std::string, std::string>;

constexpr auto isNumberCharacter = []
{
    std::array<bool, 256> table {};
    for (const auto c : std::string_view ("0123456789+-.eE, \t\r\n"))
        table[static_cast<unsigned char> (c)] = true;
    return table;
}();

/** The same document with its lists of numbers emptied: the weights are nearly all of a capture and would take the
   parser a hundred times as long as the rest. */
std::string withoutNumbers (std::string_view text)
{
    std::string rest;
    std::size_t kept = 0; // everything before this is dealt with
    for (std::size_t i = 0; i < text.size(); ++i)
    {
        if (text[i] == '"')
        {
            for (++i; i < text.size() && text[i] != '"'; ++i)
                if (text[i] == '\\')
                    ++i;
        }
        else if (text[i] == '[')
        {
            auto end = i + 1;
            while (end < text.size() && isNumberCharacter[static_cast<unsigned char> (text[end])])
                ++end;
            if (end < text.size() && text[end] == ']')
            {
                rest.append (text, kept, i + 1 - kept);
                kept = end;
            }
            i = end - 1;
        }
    }
    return rest.append (text, kept);
}

Metadata readNamMetadata (const juce::File& file)
{
    const auto bytes = loadModelFile (packAt (file), {});
    const auto text = withoutNumbers ({ static_cast<const char*> (bytes.getData()), bytes.getSize() });
    if (! nam::isJsonNestingSafe (text))
        return {};

    const auto root = fields::Json::parse (text, nullptr, false);
    if (! root.is_object())
        return {};

    auto metadata = fields::textMap (root, "metadata");
    // Trainers write null for what the player left open.
    std::erase_if (metadata, [&] (const auto& member) { return root["metadata"][member.first].is_null(); });
    return metadata;
}

Metadata readVodoMetadata (const juce::File& file)
{
    juce::FileInputStream stream (file);
    if (! stream.openedOk())
        return {};

    // 10 bytes of header and the longest block that its 16-bit length can announce
    std::array<char, 10 + 0xffff> head;
    const auto size = stream.read (head.data(), static_cast<int> (head.size()));
    return vodo::readMeta (head.data(), static_cast<std::size_t> (std::max (size, 0)));
}

using Memory = FileMemory<Metadata>;

Memory& memory()
{
    static Memory captures;
    return captures;
}

// One entry for each capture: path, size, time and what it says about itself.

Memory::Files readCache (const juce::File& file)
{
    juce::MemoryBlock bytes;
    if (! isRegularFile (file) || ! file.loadFileAsData (bytes))
        return {};

    const auto* text = static_cast<const char*> (bytes.getData());
    if (! nam::isJsonNestingSafe ({ text, bytes.getSize() }))
        return {};

    Memory::Files files;
    const auto root = fields::Json::parse (text, text + bytes.getSize(), nullptr, false);
    if (root.is_array())
        for (const auto& entry : root)
            if (entry.is_array() && entry.size() == 4 && entry[0].is_string() && entry[1].is_number_unsigned()
                && entry[2].is_number_integer() && entry[3].is_object())
                files[entry[0].get<std::string>()] = { entry[1].get<std::uintmax_t>(),
                                                       entry[2].get<std::int64_t>(),
                                                       fields::textMap (fields::Json { { "x", entry[3] } }, "x") };
    return files;
}

void writeCache (const juce::File& file, const Memory::Files& files)
{
    auto root = fields::Json::array();
    for (const auto& [path, known] : files)
        if (std::error_code failed; std::filesystem::exists (path, failed))
            root.push_back ({ path, known.size, known.modified, known.value });

    // Names in another encoding are not found again and cost their reading.
    const auto text = root.dump (-1, ' ', false, fields::Json::error_handler_t::replace);
    if (file.getParentDirectory().createDirectory())
        file.replaceWithData (text.data(), text.size());
}

} // namespace

void recallCaptures (const juce::File& cache)
{
    static std::mutex lock;
    static juce::StringArray recalled;
    const std::scoped_lock holder (lock);
    if (recalled.addIfNotAlreadyThere (cache.getFullPathName()))
        memory().add (readCache (cache));
}

void rememberCaptures (const juce::File& cache)
{
    if (const auto files = memory().takeChanged())
        writeCache (cache, *files);
}

Metadata captureMetadata (const juce::File& file)
{
    return memory().get (
        file, [&] { return file.hasFileExtension ("vodo") ? readVodoMetadata (file) : readNamMetadata (file); });
}

} // namespace wrenamp::device

#include "library/CaptureMetadata.h"

#include "library/FileCache.h"
#include "library/JsonFields.h"
#include "library/LoadModelFile.h"
#include "library/PackFiles.h"
#include "library/Trim.h"
#include "nam/JsonText.h"
#include "nam/Vodo.h"
#include "platform/ContentHash.h"
#include "platform/FileTree.h"

#include <algorithm>
#include <array>
#include <charconv>
#include <filesystem>
#include <mutex>
#include <string_view>

namespace wrenamp::device
{

namespace
{

using Texts = std::map<std::string, std::string>;

constexpr auto isNumberCharacter = []
{
    std::array<bool, 256> table {};
    for (const auto c : std::string_view ("0123456789+-.eE, \t\r\n"))
        table[static_cast<unsigned char> (c)] = true;
    return table;
}();

/** Returns the document with its arrays of numbers emptied. Weights make up nearly all of a capture, and parsing them
    would take a hundred times as long as parsing the rest. */
std::string withoutNumbers (std::string_view text)
{
    std::string rest;
    std::size_t kept = 0; // start of the text that has not been copied to `rest` yet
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

Texts readNamTexts (const juce::File& file)
{
    const auto bytes = loadModelFile (packAt (file), {});
    const auto text = withoutNumbers ({ static_cast<const char*> (bytes.getData()), bytes.getSize() });
    if (! nam::is_json_safe_to_parse (text))
        return {};

    const auto root = fields::Json::parse (text, nullptr, false);
    if (! root.is_object())
        return {};

    auto metadata = fields::textMap (root, "metadata");
    // Training programs write null for fields that were left empty.
    std::erase_if (metadata, [&] (const auto& member) { return root["metadata"][member.first].is_null(); });
    return metadata;
}

Texts readVodoTexts (const juce::File& file)
{
    juce::FileInputStream stream (file);
    if (! stream.openedOk())
        return {};

    // The header has 10 bytes. The length of the metadata that follows is a 16-bit number.
    std::array<char, 10 + 0xffff> head;
    const auto size = stream.read (head.data(), static_cast<int> (head.size()));
    return vodo::readMeta (head.data(), static_cast<std::size_t> (std::max (size, 0)));
}

CaptureMetadata readMetadata (const juce::File& file)
{
    const auto texts = file.hasFileExtension ("vodo") ? readVodoTexts (file) : readNamTexts (file);
    // Cut the text at an embedded null character, because the cache file separates texts by null characters.
    const auto text = [&] (const char* key) { return std::string (metadataText (texts, key).c_str()); };
    const auto slot = text ("slot");
    return { .model = text ("gear_model"),
             .alias = mossgate::rigplayer::trim (text ("alias")),
             .tone = text ("tone_type"),
             .gear = slot.empty() ? text ("gear_type") : slot,
             .circuit = text ("device"),
             .size = static_cast<std::uint64_t> (file.getSize()),
             .hash = {} };
}

using MetadataCache = FileCache<CaptureMetadata>;

MetadataCache& metadataCache()
{
    static MetadataCache cache;
    return cache;
}

// The cache file is a list of null-terminated texts. The first is a checksum of everything after it. Then follow, for
// each capture, its path, its size, its modification time and its metadata. The modification time is followed by a
// space and the hash, if that is known.

std::string checksumOf (std::string_view text)
{
    return std::to_string (platform::contentHash (text));
}

MetadataCache::Entries readCache (const juce::File& file)
{
    constexpr juce::int64 maxBytes = 64 * 1024 * 1024; // far more than the largest possible library needs
    juce::MemoryBlock bytes;
    if (! platform::isRegularFile (file) || file.getSize() > maxBytes || ! file.loadFileAsData (bytes))
        return {};

    std::string_view rest (static_cast<const char*> (bytes.getData()), bytes.getSize());
    const auto next = [&rest]
    {
        const auto text = rest.substr (0, rest.find ('\0'));
        rest.remove_prefix (std::min (text.size() + 1, rest.size()));
        return text;
    };
    // Returns the text after the number.
    const auto nextNumber = [&next] (auto& number)
    {
        const auto text = next();
        const auto* const end = text.data() + text.size();
        return std::string_view (std::from_chars (text.data(), end, number).ptr, end);
    };

    MetadataCache::Entries entries;
    if (const auto checksum = next(); checksum != checksumOf (rest))
        return entries;
    while (! rest.empty())
    {
        auto& [stamp, value] = entries[std::string (next())];
        nextNumber (stamp.size);
        value.size = stamp.size;
        if (const auto afterNumber = nextNumber (stamp.modified); afterNumber.starts_with (' '))
            value.hash = afterNumber.substr (1);
        for (auto* text : { &value.model, &value.alias, &value.tone, &value.gear, &value.circuit })
            *text = next();
    }
    return entries;
}

void writeCache (const juce::File& file, const MetadataCache::Entries& entries)
{
    std::string text;
    for (const auto& [path, entry] : entries)
        if (std::error_code failed; std::filesystem::exists (path, failed))
        {
            const auto& [stamp, value] = entry;
            for (const auto& part : { path,
                                      std::to_string (stamp.size),
                                      std::to_string (stamp.modified) + (value.hash.empty() ? "" : " " + value.hash),
                                      value.model,
                                      value.alias,
                                      value.tone,
                                      value.gear,
                                      value.circuit })
                text.append (part).push_back ('\0');
        }

    text.insert (0, checksumOf (text) + '\0');
    if (file.getParentDirectory().createDirectory())
        file.replaceWithData (text.data(), text.size());
}

} // namespace

void loadCaptureCache (const juce::File& cache)
{
    static std::mutex mutex;
    static juce::StringArray loadedFiles;
    const std::scoped_lock lock (mutex);
    if (loadedFiles.addIfNotAlreadyThere (cache.getFullPathName()))
        metadataCache().add (readCache (cache));
}

void saveCaptureCache (const juce::File& cache)
{
    if (const auto entries = metadataCache().takeChanged())
        writeCache (cache, *entries);
}

std::optional<CaptureMetadata> captureMetadata (const juce::File& file)
{
    return hasCaptureExtension (file) ? metadataCache().get (file, [&] { return readMetadata (file); }) : std::nullopt;
}

std::string captureHash (const juce::File& file)
{
    auto hash = captureMetadata (file).value_or (CaptureMetadata()).hash;
    if (! hash.empty())
        return hash;

    const auto bytes = loadModelFile (packAt (file), {});
    if (bytes.isEmpty())
        return {};
    hash = platform::contentKey (bytes).toStdString();
    metadataCache().change (file, [&] (auto& metadata) { metadata.hash = hash; });
    return hash;
}

} // namespace wrenamp::device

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

} // namespace

Metadata captureMetadata (const juce::File& file)
{
    static FileMemory<Metadata> memory;
    return memory.get (
        file, [&] { return file.hasFileExtension ("vodo") ? readVodoMetadata (file) : readNamMetadata (file); });
}

} // namespace wrenamp::device

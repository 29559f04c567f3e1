#include "platform/OwnFiles.h"

#include "platform/Platform.h"
#include "platform/Utf8.h"

#include <algorithm>
#include <array>
#include <filesystem>
#include <mutex>
#include <utility>

namespace wrenamp::platform
{
namespace
{

std::mutex backupsMutex;
juce::Array<juce::File> newBackups;

/** Returns the regular file that a symbolic link leads to, also through other links. Returns the link itself when it
    leads to no such file, and any other file unchanged. */
juce::File resolveLink (const juce::File& file)
{
    if (! file.isSymbolicLink() || ! stampOf (file))
        return file;
    std::error_code failed;
    const auto target = std::filesystem::canonical (file.getFullPathName().toStdString(), failed);
    return failed ? file : juce::File (textOf (target.native()));
}

} // namespace

bool isXmlHarmless (std::string_view text)
{
    // The parser is recursive, so the number of elements is limited; our own files have a few hundred. The parser also
    // loops forever at a processing instruction before text, and can read past the end of the text after an incomplete
    // UTF-8 character or hexadecimal character reference.
    return std::count (text.begin(), text.end(), '<') <= 4000 && text.find ("<!DOCTYPE") == text.npos
           && text.find ("<?", text.find ('<') + 1) == text.npos && text.find ("&#x") == text.npos
           && text.find ("&#X") == text.npos && findInvalidUtf8 (text.substr (0, text.find ('\0'))) == text.npos;
}

std::optional<std::string> readBytes (const juce::File& file)
{
    // More than the program ever saves. The largest files are states, which contain their impulse responses.
    constexpr std::uint64_t maxBytes = 256 * 1024 * 1024;
    const auto stamp = stampOf (file);
    if (! stamp || stamp->size > maxBytes)
        return std::nullopt; // a pipe would block the reader, and a huge file would fill the memory

    // Another instance may have replaced the file since it was opened. JUCE's own functions would stop at the size of
    // the new file, so read up to the end.
    juce::FileInputStream stream (file);
    std::string bytes;
    std::array<char, 65536> part;
    while (const auto count = stream.openedOk() ? stream.read (part.data(), static_cast<int> (part.size())) : 0)
        bytes.append (part.data(), static_cast<std::size_t> (count));
    return stream.getStatus().wasOk() ? std::optional (std::move (bytes)) : std::nullopt;
}

std::optional<juce::String> readText (const juce::File& file)
{
    const auto bytes = readBytes (file);
    return bytes ? std::optional (juce::String::createStringFromData (bytes->data(), static_cast<int> (bytes->size())))
                 : std::nullopt;
}

bool replaceText (const juce::File& file, const juce::String& text)
{
    const auto write = [bytes = viewOf (text)] (const juce::File& target)
    {
        juce::MemoryInputStream stream (bytes.data(), bytes.size(), false);
        return writeAtomically (stream, static_cast<juce::int64> (bytes.size()), target, true);
    };
    const auto target = resolveLink (file);
    return write (target) || (target != file && write (file));
}

void backUpDamagedFile (const juce::File& file)
{
    const auto folder = file.getParentDirectory();
    const auto canBeCopied = readBytes (file).has_value();
    auto copy = folder.getChildFile (file.getFileName() + ".damaged");
    for (int number = 2; copy.exists(); ++number)
    {
        if (canBeCopied && stampOf (copy) && copy.hasIdenticalContentTo (file))
            return;
        copy = folder.getChildFile (file.getFileName() + ".damaged" + juce::String (number));
    }

    // On a full disk, the copy may fail or be incomplete.
    const auto isCopied = canBeCopied && file.copyFileTo (copy) && copy.getSize() == file.getSize();
    if (isCopied || moveAcrossDisks (file, copy))
    {
        const std::lock_guard lock { backupsMutex };
        newBackups.add (copy);
    }
}

juce::Array<juce::File> takeNewBackups()
{
    const std::lock_guard lock { backupsMutex };
    return std::exchange (newBackups, {});
}

} // namespace wrenamp::platform

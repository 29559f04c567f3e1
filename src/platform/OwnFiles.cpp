#include "platform/OwnFiles.h"

#include "platform/Platform.h"

#include <algorithm>
#include <cstdio>
#include <mutex>
#include <utility>

namespace wrenamp::platform
{
namespace
{

std::mutex copiesMutex;
juce::Array<juce::File> newCopies;

std::string_view viewOf (const juce::String& text)
{
    return { text.toRawUTF8(), text.getNumBytesAsUTF8() };
}

std::string_view viewOf (const juce::MemoryBlock& bytes)
{
    return { static_cast<const char*> (bytes.getData()), bytes.getSize() };
}

juce::String toText (const juce::MemoryBlock& bytes)
{
    return juce::String::createStringFromData (bytes.getData(), static_cast<int> (bytes.getSize()));
}

constexpr auto rootTag = "PROPERTIES";
constexpr auto valueKey = "val";

juce::PropertiesFile::Options loadingOnly (juce::PropertiesFile::Options options)
{
    options.doNotSave = true;
    options.millisecondsBeforeSaving = -1;
    return options;
}

/** A pipe would block its reader, and gigabytes fill the memory. */
std::optional<juce::MemoryBlock> readBytes (const juce::File& file)
{
    // Above all that a player can save: a state holds the responses that it plays.
    constexpr std::uint64_t maxBytes = 256 * 1024 * 1024;
    const auto stamp = stampOf (file);
    if (! stamp || stamp->size > maxBytes)
        return std::nullopt;

    juce::FileInputStream stream (file);
    juce::MemoryBlock bytes;
    if (stream.openedOk())
        stream.readIntoMemoryBlock (bytes);
    return stream.getStatus().wasOk() ? std::optional (std::move (bytes)) : std::nullopt;
}

/** In one step, whatever happens; the framework would copy where it cannot move. */
bool moveOver (const juce::File& file, const juce::File& target)
{
    return std::rename (file.getFullPathName().toRawUTF8(), target.getFullPathName().toRawUTF8()) == 0;
}

bool holdsText (const juce::XmlElement& element)
{
    const auto children = element.getChildIterator();
    return element.isTextElement()
           || std::any_of (children.begin(), children.end(), [] (const auto* child) { return holdsText (*child); });
}

/** Whether the framework can open a file of properties. It takes the bytes as they are, with every letter that is cut
   in half, and crashes where an element follows text. */
bool canBeOpened (const juce::MemoryBlock& bytes)
{
    if (! isXmlHarmless (viewOf (bytes)))
        return false;
    const auto properties = juce::parseXMLIfTagMatches (toText (bytes), rootTag);
    return properties != nullptr && ! holdsText (*properties);
}

/** Writes a file of properties anew from those that can still be read. */
bool mend (const juce::File& file, const juce::MemoryBlock& bytes)
{
    setAside (file);

    const auto content = toText (bytes);
    const auto text = viewOf (content);
    constexpr std::string_view start = "<VALUE ";
    constexpr int mostValues = 200; // no file of ours has more than a few
    juce::XmlElement mended (rootTag);
    for (auto place = text.find (start); place != text.npos && mended.getNumChildElements() < mostValues;)
    {
        const auto next = text.find (start, place + 1);
        const auto piece = text.substr (place, next - place);
        if (isXmlHarmless (piece))
            if (auto value = juce::parseXML (juce::String::fromUTF8 (piece.data(), static_cast<int> (piece.size())));
                value != nullptr && ! holdsText (*value))
                mended.addChildElement (value.release());
        place = next;
    }
    return replaceText (file, mended.toString());
}

/** The file, once it can do no harm; no file when that cannot be reached. */
juce::File withoutHarm (const juce::File& file)
{
    const auto bytes = readBytes (file);
    if (! bytes)
        setAside (file);
    const auto isSafe = ! file.exists() || (bytes && (canBeOpened (*bytes) || mend (file, *bytes)));
    return isSafe ? file : juce::File();
}

} // namespace

bool isXmlHarmless (std::string_view text)
{
    // Our own texts have some hundred elements, and instructions in the first line only: the parser never gets past one
    // that stands before text. A letter that was cut off would lead it past the text's end.
    return std::count (text.begin(), text.end(), '<') <= 4000 && text.find ("<!DOCTYPE") == text.npos
           && text.find ("<?", text.find ('<') + 1) == text.npos
           && juce::CharPointer_UTF8::isValidString (text.data(), static_cast<int> (text.size()));
}

std::optional<juce::String> readText (const juce::File& file)
{
    const auto bytes = readBytes (file);
    return bytes ? std::optional (toText (*bytes)) : std::nullopt;
}

bool replaceText (const juce::File& file, const juce::String& text)
{
    const auto size = text.getNumBytesAsUTF8();
    const juce::TemporaryFile fresh (file, juce::TemporaryFile::useHiddenFile);
    if (! file.getParentDirectory().createDirectory())
        return false;

    {
        juce::FileOutputStream output (fresh.getFile());
        if (! output.openedOk() || ! output.write (text.toRawUTF8(), size))
            return false;
        output.flush();
        if (output.getStatus().failed())
            return false;
    }

    // The stream does not report all of a full disk, the size of the file does.
    return fresh.getFile().getSize() == static_cast<juce::int64> (size) && moveOver (fresh.getFile(), file);
}

void setAside (const juce::File& file)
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

    // A full disk takes no copy, or half of one.
    const auto isCopied = canBeCopied && file.copyFileTo (copy) && copy.getSize() == file.getSize();
    if (isCopied || moveOver (file, copy))
    {
        const std::lock_guard lock { copiesMutex };
        newCopies.add (copy);
    }
}

juce::Array<juce::File> takeNewCopies()
{
    const std::lock_guard lock { copiesMutex };
    return std::exchange (newCopies, {});
}

SafePropertiesFile::SafePropertiesFile (const juce::File& ownFile, const Options& fileOptions)
    : PropertiesFile (withoutHarm (ownFile), loadingOnly (fileOptions)), processLock (fileOptions.processLock)
{
    removeHarmfulValues();
}

void SafePropertiesFile::reload()
{
    if (withoutHarm (getFile()) != getFile())
        return;
    PropertiesFile::reload();
    removeHarmfulValues();
}

void SafePropertiesFile::removeHarmfulValues()
{
    // Values may hold XML themselves, which is parsed when it is asked for and at every save.
    const auto keys = getAllProperties().getAllKeys();
    for (const auto& key : keys)
        if (! isXmlHarmless (viewOf (getValue (key))))
            setAsideAndRemove (key);
}

SafePropertiesFile::~SafePropertiesFile()
{
    saveIfNeeded();
}

bool SafePropertiesFile::saveIfNeeded()
{
    const juce::ScopedLock hold (getLock());
    return ! needsToBeSaved() || save();
}

bool SafePropertiesFile::save()
{
    const juce::ScopedLock hold (getLock());
    saver.stopTimer();
    if (getFile() == juce::File())
        return false;

    const auto xml = createXml (rootTag);
    for (auto* value : xml->getChildIterator())
        if (auto inner = juce::parseXML (value->getStringAttribute (valueKey)))
        {
            value->removeAttribute (valueKey);
            value->addChildElement (inner.release());
        }

    const std::unique_ptr<juce::InterProcessLock::ScopedLockType> others (
        processLock != nullptr ? new juce::InterProcessLock::ScopedLockType (*processLock) : nullptr);
    if ((others != nullptr && ! others->isLocked()) || ! replaceText (getFile(), xml->toString()))
        return false;
    setNeedsToBeSaved (false);
    return true;
}

void SafePropertiesFile::propertyChanged()
{
    PropertiesFile::propertyChanged();
    saver.startTimer (3000);
}

void SafePropertiesFile::Saver::timerCallback()
{
    stopTimer();
    settings.saveIfNeeded();
}

void SafePropertiesFile::setAsideAndRemove (const juce::String& key)
{
    setAside (getFile());
    removeValue (key);
}

} // namespace wrenamp::platform

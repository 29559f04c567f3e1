#include "platform/OwnFiles.h"

#include "platform/Platform.h"
#include "platform/Utf8.h"

#include <algorithm>
#include <array>
#include <mutex>
#include <string>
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

constexpr auto rootTag = "PROPERTIES";
constexpr auto nameKey = "name";
constexpr auto valueKey = "val";

/** A pipe would block its reader, and gigabytes fill the memory. */
std::optional<std::string> readBytes (const juce::File& file)
{
    // Above all that a player can save: a state holds the responses that it plays.
    constexpr std::uint64_t maxBytes = 256 * 1024 * 1024;
    const auto stamp = stampOf (file);
    if (! stamp || stamp->size > maxBytes)
        return std::nullopt;

    // By itself the framework stops at the size that this name has by then: another copy may have replaced the file.
    juce::FileInputStream stream (file);
    std::string bytes;
    std::array<char, 65536> part;
    while (const auto count = stream.openedOk() ? stream.read (part.data(), static_cast<int> (part.size())) : 0)
        bytes.append (part.data(), static_cast<std::size_t> (count));
    return stream.getStatus().wasOk() ? std::optional (std::move (bytes)) : std::nullopt;
}

bool holdsText (const juce::XmlElement& element)
{
    const auto children = element.getChildIterator();
    return element.isTextElement()
           || std::any_of (children.begin(), children.end(), [] (const auto* child) { return holdsText (*child); });
}

std::unique_ptr<juce::XmlElement> parse (std::string_view text)
{
    auto element = isXmlHarmless (text) ? juce::parseXML (textOf (text)) : nullptr;
    // The framework crashes when it writes an element that follows text.
    return element != nullptr && ! holdsText (*element) ? std::move (element) : nullptr;
}

/** None when the file is damaged. */
std::unique_ptr<juce::XmlElement> readValues (const juce::File& file)
{
    auto values = parse (readBytes (file).value_or (""));
    return values != nullptr && values->hasTagName (rootTag) ? std::move (values) : nullptr;
}

/** The values of a damaged file that can still be read. */
std::unique_ptr<juce::XmlElement> salvage (std::string_view text)
{
    constexpr std::string_view start = "<VALUE ";
    constexpr int mostValues = 200; // no file of ours has more than a few
    auto found = std::make_unique<juce::XmlElement> (rootTag);
    for (auto place = text.find (start); place != text.npos && found->getNumChildElements() < mostValues;)
    {
        const auto next = text.find (start, place + 1);
        if (auto value = parse (text.substr (place, next - place)))
            found->addChildElement (value.release());
        place = next;
    }
    return found;
}

/** The framework writes letter by letter, which takes too long for the megabytes of a sound. What needs no escapes is
    placed into the finished text. */
juce::String writeValues (juce::XmlElement& values)
{
    juce::StringArray longTexts;
    for (auto* value : values.getChildIterator())
    {
        const auto text = value->getStringAttribute (valueKey);
        const auto bytes = viewOf (text);
        constexpr std::string_view escaped = "\"&<>\t\r\n";
        const auto isInText = [&] (char letter) { return bytes.find (letter) != bytes.npos; };
        if (bytes.size() < 10000 || std::any_of (escaped.begin(), escaped.end(), isInText))
            continue;

        longTexts.add (text);
        value->removeAttribute (valueKey);
        value->setAttribute ("long", "");
    }

    auto written = values.toString();
    for (const auto& text : longTexts)
        written = written.replaceFirstOccurrenceOf (" long=\"\"", " val=\"" + text + "\"");
    return written;
}

} // namespace

bool isXmlHarmless (std::string_view text)
{
    // Our own texts have some hundred elements, and instructions in the first line only: the parser never gets past one
    // that stands before text. A letter that was cut off would lead it past the text's end, and so would one that is
    // given by a hexadecimal number.
    return std::count (text.begin(), text.end(), '<') <= 4000 && text.find ("<!DOCTYPE") == text.npos
           && text.find ("<?", text.find ('<') + 1) == text.npos && text.find ("&#x") == text.npos
           && text.find ("&#X") == text.npos && findInvalidUtf8 (text.substr (0, text.find ('\0'))) == text.npos;
}

std::optional<juce::String> readText (const juce::File& file)
{
    const auto bytes = readBytes (file);
    return bytes ? std::optional (juce::String::createStringFromData (bytes->data(), static_cast<int> (bytes->size())))
                 : std::nullopt;
}

bool replaceText (const juce::File& file, const juce::String& text)
{
    const auto bytes = viewOf (text);
    juce::MemoryInputStream stream (bytes.data(), bytes.size(), false);
    return writeWhole (stream, static_cast<juce::int64> (bytes.size()), file, true);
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
    if (isCopied || moveWhole (file, copy))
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

SafePropertiesFile::SafePropertiesFile (const juce::File& ownFile, juce::InterProcessLock* lockOfFile)
    : file (ownFile), processLock (lockOfFile)
{
    reload();
}

SafePropertiesFile::~SafePropertiesFile()
{
    // There is no later: it is better written out of turn than lost.
    if (! save (0))
        write();
}

void SafePropertiesFile::reload()
{
    if (! file.exists())
        return;

    lastSeen = stampOf (file); // not after reading: what is written meanwhile counts as unseen
    auto content = readValues (file);
    if (content == nullptr)
    {
        const auto damaged = readBytes (file).value_or (""); // first: on a full disk it makes way
        setAside (file);
        content = salvage (damaged);
        propertyChanged(); // so that what is left of it is written soon
    }

    const juce::ScopedLock hold (getLock());
    getAllProperties().clear();
    for (const auto* value : content->getChildIterator())
    {
        // A value may hold XML itself, which is parsed when it is asked for and at every save.
        const auto* inner = value->getFirstChildElement();
        const auto text = inner != nullptr
                              ? inner->toString (juce::XmlElement::TextFormat().singleLine().withoutHeader())
                              : value->getStringAttribute (valueKey);
        if (! isXmlHarmless (viewOf (text)))
            setAsideAndRemove (value->getStringAttribute (nameKey));
        else if (const auto name = value->getStringAttribute (nameKey); name.isNotEmpty())
            getAllProperties().set (name, text);
    }
    disown();
}

bool SafePropertiesFile::needsToBeSaved() const
{
    const juce::ScopedLock hold (getLock());
    return changed;
}

bool SafePropertiesFile::saveIfNeeded (bool hasLastWord)
{
    if (hasLastWord)
    {
        const juce::ScopedLock hold (getLock());
        unsaved.mergeArray (own);
        changed = changed || (file.exists() && stampOf (file) != lastSeen);
    }
    return save (2000); // the window stands still meanwhile
}

bool SafePropertiesFile::save (int lockTimeoutMs)
{
    const juce::ScopedLock hold (getLock());
    stopTimer();
    if (! changed)
        return true;

    const auto isOurTurn = processLock == nullptr || processLock->enter (lockTimeoutMs);
    // A copy that keeps the lock for as long as we wait hangs, and there may be no later.
    if (isOurTurn || lockTimeoutMs > 0)
    {
        const auto began = juce::Time::getMillisecondCounterHiRes();
        changed = ! write();
        const auto msToWrite = juce::roundToInt (juce::Time::getMillisecondCounterHiRes() - began);
        msBetweenSaves = std::clamp (50 * msToWrite, 3000, 10000); // the window stands still meanwhile
    }
    if (isOurTurn && processLock != nullptr)
        processLock->exit();

    if (changed)
        startTimer (isOurTurn ? 30000 : 1000); // a full disk may have room by then, and another copy is done sooner
    return ! changed;
}

bool SafePropertiesFile::write()
{
    auto xml = createXml (rootTag);
    for (auto* value : xml->getChildIterator())
        if (auto inner = juce::parseXML (value->getStringAttribute (valueKey)))
        {
            value->removeAttribute (valueKey);
            value->addChildElement (inner.release());
        }

    // Once another copy of the program has written the file, what this one has not changed since stays as it is there.
    isShared = isShared || stampOf (file) != lastSeen;
    if (isShared)
        if (auto theirs = readValues (file))
        {
            for (const auto& name : unsaved)
            {
                theirs->removeChildElement (theirs->getChildByAttribute (nameKey, name), true);
                if (const auto* value = xml->getChildByAttribute (nameKey, name))
                    theirs->addChildElement (new juce::XmlElement (*value));
            }
            xml = std::move (theirs);
        }

    if (! replaceText (file, writeValues (*xml)))
        return false;
    lastSeen = stampOf (file);
    known = getAllProperties();
    own.mergeArray (unsaved);
    unsaved.clear();
    return true;
}

void SafePropertiesFile::disown()
{
    const juce::ScopedLock hold (getLock());
    known = getAllProperties();
    own.clear();
    unsaved.clear();
}

void SafePropertiesFile::propertyChanged()
{
    const auto& now = getAllProperties();
    for (const auto& names : { now.getAllKeys(), known.getAllKeys() })
        for (const auto& name : names)
            if (now[name] != known[name])
                unsaved.addIfNotAlreadyThere (name);

    changed = true;
    if (! isTimerRunning() || getTimerInterval() > msBetweenSaves)
        startTimer (msBetweenSaves); // counted from the first change: a player may go on changing for minutes
}

void SafePropertiesFile::timerCallback()
{
    save (0);
}

void SafePropertiesFile::setAsideAndRemove (const juce::String& key)
{
    setAside (file);
    removeValue (key);
    propertyChanged(); // also when it was found while the file was read, and has never been a property
}

} // namespace wrenamp::platform

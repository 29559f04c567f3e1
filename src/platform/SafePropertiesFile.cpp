#include "platform/SafePropertiesFile.h"

#include "platform/OwnFiles.h"
#include "platform/Utf8.h"

#include <algorithm>
#include <memory>
#include <string_view>
#include <utility>

namespace wrenamp::platform
{
namespace
{

constexpr auto rootTag = "PROPERTIES";
constexpr auto nameKey = "name";
constexpr auto valueKey = "val";

bool holdsText (const juce::XmlElement& element)
{
    const auto children = element.getChildIterator();
    return element.isTextElement()
           || std::any_of (children.begin(), children.end(), [] (const auto* child) { return holdsText (*child); });
}

std::unique_ptr<juce::XmlElement> parse (std::string_view text)
{
    auto element = isXmlHarmless (text) ? juce::parseXML (textOf (text)) : nullptr;
    // JUCE crashes when it writes an element that follows text.
    return element != nullptr && ! holdsText (*element) ? std::move (element) : nullptr;
}

/** Returns nullptr when the file is damaged. */
std::unique_ptr<juce::XmlElement> readValues (const juce::File& file)
{
    auto values = parse (readBytes (file).value_or (""));
    return values != nullptr && values->hasTagName (rootTag) ? std::move (values) : nullptr;
}

/** Returns the values of a damaged file that can still be read. */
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

/** Converts the values to XML. JUCE escapes text character by character, which is too slow for saved sounds of several
    megabytes. Long values without special characters are therefore inserted into the finished text. */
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

SafePropertiesFile::SafePropertiesFile (const juce::File& ownFile, juce::InterProcessLock* lockOfFile)
    : file (ownFile), processLock (lockOfFile)
{
    reload();
}

SafePropertiesFile::~SafePropertiesFile()
{
    // Last chance to save: if another instance holds the lock, write anyway.
    if (! save (0))
        write();
}

void SafePropertiesFile::reload()
{
    if (! file.exists())
        return;

    lastSeen = stampOf (file); // before reading, so that a change during the read is noticed later
    auto content = readValues (file);
    if (content == nullptr)
    {
        const auto damaged = readBytes (file).value_or (""); // before backUpDamagedFile(), which may rename the file
        backUpDamagedFile (file);
        content = salvage (damaged);
        propertyChanged(); // save the remaining values soon
    }

    const juce::ScopedLock hold (getLock());
    getAllProperties().clear();
    for (const auto* value : content->getChildIterator())
    {
        // A value can be XML itself, which is parsed when it is read and at every save.
        const auto* inner = value->getFirstChildElement();
        const auto text = inner != nullptr
                              ? inner->toString (juce::XmlElement::TextFormat().singleLine().withoutHeader())
                              : value->getStringAttribute (valueKey);
        if (! isXmlHarmless (viewOf (text)))
            removeDamagedValue (value->getStringAttribute (nameKey));
        else if (const auto name = value->getStringAttribute (nameKey); name.isNotEmpty())
            getAllProperties().set (name, text);
    }
    treatChangesAsDefaults();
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
    return save (2000); // not longer, because this blocks the window
}

bool SafePropertiesFile::save (int lockTimeoutMs)
{
    const juce::ScopedLock hold (getLock());
    stopTimer();
    if (! changed)
        return true;

    const auto hasLock = processLock == nullptr || processLock->enter (lockTimeoutMs);
    // After a timeout, write without the lock: the other instance hangs, and this may be the last chance to save.
    if (hasLock || lockTimeoutMs > 0)
    {
        const auto began = juce::Time::getMillisecondCounterHiRes();
        changed = ! write();
        const auto msToWrite = juce::roundToInt (juce::Time::getMillisecondCounterHiRes() - began);
        msBetweenSaves = std::clamp (50 * msToWrite, 3000, 10000); // save less often if it blocks the window for long
    }
    if (hasLock && processLock != nullptr)
        processLock->exit();

    if (changed)
        startTimer (hasLock ? 30000 : 1000); // try again: later on a full disk, soon when the lock was taken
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

    // If another instance has written the file, keep its values and replace only those that this instance has changed.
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

void SafePropertiesFile::treatChangesAsDefaults()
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
        startTimer (msBetweenSaves); // not restarted by later changes, which could delay the save for minutes
}

void SafePropertiesFile::timerCallback()
{
    save (0);
}

void SafePropertiesFile::removeDamagedValue (const juce::String& key)
{
    backUpDamagedFile (file);
    removeValue (key);
    propertyChanged(); // removeValue() does not call it if reload() found the damage before it added the value
}

} // namespace wrenamp::platform

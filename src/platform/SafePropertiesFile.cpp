#include "platform/SafePropertiesFile.h"

#include "platform/OwnFiles.h"
#include "platform/Properties.h"

#include <algorithm>

namespace wrenamp::platform
{
namespace
{

/** Returns the names of all values that differ. */
juce::StringArray findDifferences (const juce::StringPairArray& a, const juce::StringPairArray& b)
{
    juce::StringArray names;
    for (const auto* values : { &a, &b })
        for (const auto& name : values->getAllKeys())
            if (a[name] != b[name])
                names.addIfNotAlreadyThere (name);
    return names;
}

} // namespace

SafePropertiesFile::SafePropertiesFile (const juce::File& ownFile, juce::InterProcessLock* lockOfFile)
    : file (ownFile), processLock (lockOfFile)
{
    reload();
}

SafePropertiesFile::~SafePropertiesFile()
{
    save (0, IfLocked::writeAnyway); // the last chance to save the changes
}

void SafePropertiesFile::reload()
{
    if (! file.exists())
        return;

    const juce::ScopedLock hold (getLock());
    lastSeen = stampOf (file); // before reading, so that a change during the read is noticed later
    const auto stored = parseProperties (readBytes (file).value_or (""));
    getAllProperties() = stored.values;
    lastValues = stored.values;
    treatChangesAsDefaults();
    if (stored.isDamaged)
    {
        backUpDamagedFile (file);
        saveSoon();
    }
}

void SafePropertiesFile::propertyChanged()
{
    const auto& values = getAllProperties();
    const auto names = findDifferences (lastValues, values); // JUCE does not tell which value has changed
    changedNames.mergeArray (names);
    unsavedNames.mergeArray (names);
    lastValues = values;
    saveSoon();
}

void SafePropertiesFile::treatChangesAsDefaults()
{
    const juce::ScopedLock hold (getLock());
    changedNames.clear();
    unsavedNames.clear();
}

void SafePropertiesFile::saveSoon()
{
    needsWriting = true;
    if (! isTimerRunning() || getTimerInterval() > msBetweenSaves)
        startTimer (msBetweenSaves); // not restarted by later changes, which could delay the save for minutes
}

bool SafePropertiesFile::needsToBeSaved() const
{
    const juce::ScopedLock hold (getLock());
    return needsWriting;
}

bool SafePropertiesFile::saveIfNeeded (bool overridesOthers)
{
    const juce::ScopedLock hold (getLock());
    if (overridesOthers)
    {
        unsavedNames = changedNames;
        needsWriting = needsWriting || (file.exists() && hasOtherWriters());
    }
    // Wait two seconds at most, because this blocks the window. An instance that keeps the lock for longer hangs.
    return save (2000, IfLocked::writeAnyway);
}

void SafePropertiesFile::timerCallback()
{
    save (0, IfLocked::tryLater);
}

bool SafePropertiesFile::save (int lockTimeoutMs, IfLocked ifLocked)
{
    const juce::ScopedLock hold (getLock());
    stopTimer();
    if (! needsWriting)
        return true;

    const auto hasLock = processLock == nullptr || processLock->enter (lockTimeoutMs);
    if (! hasLock && ifLocked == IfLocked::tryLater)
    {
        startTimer (1000); // another instance is writing the file
        return false;
    }

    const auto start = juce::Time::getMillisecondCounterHiRes();
    needsWriting = ! write();
    const auto msToWrite = juce::roundToInt (juce::Time::getMillisecondCounterHiRes() - start);
    msBetweenSaves = std::clamp (50 * msToWrite, 3000, 10000); // save less often if it blocks the window for long
    if (hasLock && processLock != nullptr)
        processLock->exit();

    if (needsWriting)
        startTimer (30000); // the disk may have free space again by then
    return ! needsWriting;
}

bool SafePropertiesFile::hasOtherWriters()
{
    isShared = isShared || stampOf (file) != lastSeen;
    return isShared;
}

bool SafePropertiesFile::write()
{
    auto values = getAllProperties();
    if (hasOtherWriters()) // the values that this instance has not changed may be outdated
        values = mergeProperties (values, parseProperties (readBytes (file).value_or ("")), unsavedNames);

    if (! replaceText (file, propertiesToText (values)))
        return false;
    lastSeen = stampOf (file);
    unsavedNames.clear();
    return true;
}

} // namespace wrenamp::platform

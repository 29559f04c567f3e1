#include "platform/SafePropertiesFile.h"

#include "platform/OwnFiles.h"
#include "platform/Properties.h"

#include <algorithm>

namespace wrenamp::platform
{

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

    const juce::ScopedLock hold (getLock());
    lastSeen = stampOf (file); // before reading, so that a change during the read is noticed later
    const auto stored = parseProperties (readBytes (file).value_or (""));
    getAllProperties() = stored.values;
    treatChangesAsDefaults();
    if (stored.isDamaged)
    {
        backUpDamagedFile (file);
        propertyChanged(); // save the remaining values soon
    }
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
    // Once another instance has written the file, the values that this instance has not changed may be outdated.
    isShared = isShared || stampOf (file) != lastSeen;
    auto values = getAllProperties();
    if (isShared)
        values = mergeProperties (values, parseProperties (readBytes (file).value_or ("")), unsaved);

    if (! replaceText (file, writeProperties (values)))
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

} // namespace wrenamp::platform

#include "engine/SettingsStore.h"

#include "platform/DataFolders.h"
#include "platform/OwnFiles.h"
#include "platform/Platform.h"

#include <algorithm>
#include <map>
#include <memory>
#include <mutex>
#include <string>

namespace mossgate::appkit
{
namespace
{

constexpr int lockTimeoutMs = 2000;

/** One lock for all stores: JUCE's InterProcessLock does not exclude other threads of the same process. */
juce::CriticalSection& processLock()
{
    static juce::CriticalSection lock;
    return lock;
}

juce::String lockNameOf (const juce::File& file)
{
    return wrenamp::platform::perUserLockName ("mossgate.settings."
                                               + juce::String::toHexString (file.getFullPathName().hashCode64()));
}

juce::DynamicObject::Ptr parse (const juce::String& text)
{
    // JUCE's parser calls itself for each bracket, and too many would overflow the stack. Settings need few.
    const auto* bytes = text.toRawUTF8();
    const auto numBrackets =
        std::count_if (bytes, bytes + text.getNumBytesAsUTF8(), [] (char c) { return c == '[' || c == '{'; });
    return numBrackets <= 1000 ? juce::JSON::parse (text).getDynamicObject() : nullptr;
}

/** Returns the settings that can still be read in a damaged text. */
juce::DynamicObject::Ptr salvage (const juce::String& text)
{
    juce::DynamicObject::Ptr found = new juce::DynamicObject();
    constexpr auto quote = '"';

    for (auto next = text.getCharPointer(); ! next.isEmpty();)
    {
        // A setting is a name in quotes, a colon, and a value that ends with a comma, a brace or the line.
        const auto start = next;
        if (next.getAndAdvance() != quote)
            continue;
        while (! next.isEmpty() && *next != quote)
            ++next;
        if (next.isEmpty())
            break;
        ++next;
        next = next.findEndOfWhitespace();
        if (*next != ':')
            continue;

        for (auto inText = false; ! next.isEmpty() && *next != '\n' && (inText || (*next != ',' && *next != '}'));
             ++next)
            inText = inText != (*next == quote);
        if (const auto setting = parse ("{" + juce::String (start, next) + "}"))
            for (const auto& [name, value] : setting->getProperties())
                found->setProperty (name, value);
    }
    return found;
}

bool save (const juce::File& file, juce::DynamicObject& settings)
{
    return wrenamp::platform::replaceText (file, juce::JSON::toString (&settings).replace ("\r\n", "\n"));
}

/** Returns the settings in the file: an empty object when there is no file, nullptr when it cannot be read. Moves a
    damaged file aside and writes a new one with the settings that can still be read. */
juce::DynamicObject::Ptr load (const juce::File& file)
{
    const auto text = file.exists() ? wrenamp::platform::readText (file) : juce::String();
    if (! text)
        return nullptr;
    if (text->isEmpty())
        return new juce::DynamicObject();
    if (auto settings = parse (*text))
        return settings;

    wrenamp::platform::backUpDamagedFile (file);
    auto settings = salvage (*text);
    save (file, *settings);
    return settings;
}

} // namespace

/** Excludes other threads and other instances of the program. Gives up after `lockTimeoutMs`, see isHeld(). */
class SettingsStore::Lock
{
public:
    explicit Lock (const SettingsStore& store) : fileLock (store.fileLock)
    {
        const auto deadline = juce::Time::getMillisecondCounterHiRes() + lockTimeoutMs;

        while (! processLock().tryEnter())
        {
            if (juce::Time::getMillisecondCounterHiRes() >= deadline)
                return;
            juce::Thread::sleep (1);
        }

        // JUCE's lock tries again every 10 ms, and an instance that writes continuously never leaves it free for that
        // long. So every writer first takes a second lock and keeps it until it has the file lock. Meanwhile, the
        // instance that writes continuously has to wait for the second lock.
        const auto remaining = [deadline]
        { return std::max (static_cast<int> (deadline - juce::Time::getMillisecondCounterHiRes()), 1); };
        if (store.queue.enter (remaining()))
        {
            held = fileLock.enter (remaining());
            store.queue.exit();
        }
        if (! held)
            processLock().exit();
    }

    ~Lock()
    {
        if (held)
        {
            fileLock.exit();
            processLock().exit();
        }
    }

    bool isHeld() const noexcept { return held; }

private:
    juce::InterProcessLock& fileLock;
    bool held = false;

    JUCE_DECLARE_NON_COPYABLE (Lock)
};

SettingsStore::SettingsStore (const juce::File& settingsFile)
    : file (settingsFile), fileLock (lockNameOf (settingsFile)), queue (lockNameOf (settingsFile) + ".queue")
{
}

const SettingsStore& SettingsStore::forProduct (const wrenamp::Product& product)
{
    static std::mutex mutex;
    static std::map<std::string, std::unique_ptr<SettingsStore>> stores;

    const std::lock_guard lock { mutex };
    auto& store = stores[product.codeName];
    if (store == nullptr)
        store = std::make_unique<SettingsStore> (
            wrenamp::platform::userDataRoot (product.codeName).getChildFile ("settings.json"));
    return *store;
}

juce::var SettingsStore::getValue (const juce::Identifier& key, const juce::var& fallback) const
{
    // Reading needs no lock, because writers replace the file atomically. Only the repair of a damaged file does.
    auto settings = parse (wrenamp::platform::readText (file).value_or (juce::String()));
    if (settings == nullptr && file.exists())
    {
        const Lock lock { *this };
        settings = load (file);
    }
    return settings != nullptr && settings->hasProperty (key) ? settings->getProperty (key) : fallback;
}

bool SettingsStore::set (const juce::Identifier& key, const juce::var& value) const
{
    return update ([&] (auto& settings) { settings.setProperty (key, value); });
}

bool SettingsStore::update (const std::function<void (juce::DynamicObject&)>& updater) const
{
    const Lock lock { *this };
    if (! lock.isHeld())
        return false;

    const auto settings = load (file);
    if (settings == nullptr)
        return false;

    updater (*settings);
    return save (file, *settings);
}

} // namespace mossgate::appkit

#pragma once

#include <juce_core/juce_core.h>

#include <chrono>
#include <cstdint>
#include <optional>

/** All that macOS and Linux do differently. */
namespace wrenamp::platform
{

/** The user's own files of one edition: settings, presets, devices, impulse responses. Nothing is created here. */
juce::File ampDataFolder (const juce::String& editionName);

/** Where an installer may have put the content of one edition, the best place first. */
juce::Array<juce::File> factoryFolders (const juce::String& editionName);

/** Where an edition may keep what can be made again. The user or the system may empty it at any time. */
juce::File cacheFolder (const juce::String& editionName);

/** The name for a lock between copies of the program that no other account can hold. */
juce::String ownLockName (const juce::String& name);

/** A child whose name is taken as it is; juce::File::getChildFile reads a leading "~" as somebody's home folder. */
juce::File childNamed (const juce::File& folder, const juce::String& name);

/** By these a file that was read before is known again. */
struct FileStamp
{
    std::uint64_t size = 0;
    std::int64_t modified = 0; // ns since 1970: the framework's seconds would hide a change right after a look

    bool operator== (const FileStamp&) const = default;
};

/** One look at the disk; nothing when there is no such file, or something that only looks like one. */
std::optional<FileStamp> stampOf (const juce::File&);

/** Writes so many bytes to a file, which appears, or replaces an older one, only once it is complete. What must survive
   a power cut is on the disk by then. */
[[nodiscard]] bool
writeWhole (juce::InputStream&, juce::int64 length, const juce::File& target, bool survivesPowerCut = false);

/** Moves a file or folder to a free place, if need be on another disk. The original goes only after all of it has
    arrived. */
[[nodiscard]] bool moveWhole (const juce::File& file, const juce::File& target);

/** Moves a file or folder to the user's trash, which is made when the account has none. Never deletes instead. */
[[nodiscard]] bool moveToTrash (const juce::File&);

/** Opens a web page in the user's browser. Addresses other than http and https are refused. */
[[nodiscard]] bool openLink (const juce::URL&);

/** Shows a folder in the user's file manager. */
[[nodiscard]] bool openFolder (const juce::File&);

/** The user's preferred language as the system writes it, such as "de_AT.UTF-8" or "pt-BR"; empty when unset. */
juce::String systemLanguage();

/** First thing in main: whatever the user's language is, numbers in files are read with a point, "I" and "i" are a
   pair, and every letter can be typed. The framework takes the locale from the environment again at key presses, while
   other threads may be reading, so it is set there. What the program starts gets the user's own environment. */
void settleLanguage();

/** Puts the calling thread, which plays sound, before those of other programs as far as the account allows it. */
void playInRealTime() noexcept;
/** False when that failed last: other programs can make the sound stutter then. */
bool mayPlayInRealTime() noexcept;

/** Handles what player and display have sent. While the framework paints, it may take clicks and keys off the
   connection and then leave them lying until the next one comes, so a program with a window calls this again and again.
 */
void handleWaitingInput();

/** From here on SIGINT, SIGTERM and SIGHUP raise a flag, so that the program can save and leave by itself. The system
    ends one that hangs a few seconds later. */
void catchQuitSignals();
bool quitSignalArrived() noexcept;

/** The process is gone by then, with this exit code, whoever still holds up its end. What is not saved by then is lost.
 */
void endWithin (std::chrono::milliseconds, int exitCode);

/** Last thing in main, once all is stored. A normal end would clear away libraries that a thread may still be inside,
    waiting for the network. It returns only under sanitizers, which report at a normal end what is left over. */
int endQuickly (int exitCode);

/** Once there is a display: when it goes, as at a log-out, all is saved and the process ends at once. The display's
   library would call exit(), which clears away what other threads still work with. */
void endWithDisplay (void (*saveAll)());

} // namespace wrenamp::platform

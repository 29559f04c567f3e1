#pragma once

#include <juce_core/juce_core.h>

#include <chrono>
#include <cstdint>
#include <optional>

/** Functions that are implemented differently on macOS and Linux. */
namespace wrenamp::platform
{

/** Returns the folder for an edition's user files, such as settings and presets. Does not create it. */
juce::File ampDataFolder (const juce::String& editionName);

/** Returns the folders where an edition's content may be installed, in order of preference. */
juce::Array<juce::File> factoryFolders (const juce::String& editionName);

/** Returns the folder for an edition's cache. The user or the system can delete its files at any time. */
juce::File cacheFolder (const juce::String& editionName);

/** Returns the name for a juce::InterProcessLock that other user accounts cannot hold. */
juce::String perUserLockName (const juce::String& name);

/** Returns the file with exactly this name in the folder. juce::File::getChildFile() expands a leading "~". */
juce::File childNamed (const juce::File& folder, const juce::String& name);

/** Size and modification time of a file, to find out whether it has changed. */
struct FileStamp
{
    std::uint64_t size = 0;
    std::int64_t modified = 0; // ns since 1970; JUCE's whole seconds would miss a change soon after reading

    bool operator== (const FileStamp&) const = default;
};

/** Returns nothing when the file does not exist or is not a regular file. */
std::optional<FileStamp> stampOf (const juce::File&);

/** Writes `length` bytes to a temporary file and then renames it to `target`, so that `target` is never incomplete.
    With `survivesPowerCut`, the data is flushed to the disk before the rename. */
[[nodiscard]] bool
writeAtomically (juce::InputStream&, juce::int64 length, const juce::File& target, bool survivesPowerCut = false);

/** Moves a file or folder, also to another disk. `target` must not exist. The original is deleted only after the copy
    is complete. */
[[nodiscard]] bool moveAcrossDisks (const juce::File& file, const juce::File& target);

/** Moves a file or folder to the user's trash, which is created if necessary. If this fails, nothing is moved. */
[[nodiscard]] bool moveToTrash (const juce::File&);

/** Opens a web page in the user's browser. Addresses other than http and https are refused. */
[[nodiscard]] bool openLink (const juce::URL&);

/** Shows a folder in the user's file manager. */
[[nodiscard]] bool openFolder (const juce::File&);

/** The user's preferred language as the system writes it, such as "de_AT.UTF-8" or "pt-BR"; empty when unset. */
juce::String systemLanguage();

/** Call first in main(). Sets a locale in which numbers have a decimal point, "I" is the capital of "i" and all letters
    can be typed, whatever the user's language is. Changes the environment variables too, because JUCE sets the locale
    from them again at each key press. Programs that we start get the original environment. */
void setUpLocale();

/** Gives the calling audio thread real-time priority, if the user account allows it. */
void requestRealTimePriority() noexcept;
/** Returns false when the last call of requestRealTimePriority() failed. Other programs can then cause dropouts. */
bool hasRealTimePriority() noexcept;

/** Handles waiting X11 events. JUCE may read mouse and key events from the connection while it paints, and then handles
    them only when the next event arrives. Call this regularly while a window is open. */
void handlePendingX11Events();

/** Makes SIGINT, SIGTERM and SIGHUP set a flag instead of ending the process, so that the program can save and quit. If
    it is still running 5 seconds after the signal, the system ends it. */
void catchQuitSignals();
bool quitSignalArrived() noexcept;

/** Returns at once, and ends the process after the given time if it is still running. Unsaved data is then lost. */
void forceExitAfter (std::chrono::milliseconds, int exitCode);

/** Call last in main(), after everything has been saved. Ends the process without destroying static objects, which a
    thread that waits for the network may still use. Returns only in builds with sanitizers, which report leaks at a
    normal exit. */
int exitWithoutCleanup (int exitCode);

/** Installs a handler for the loss of the X11 connection, for example at log-out: it calls `saveAll` and ends the
    process. By default, Xlib calls exit(), which destroys static objects that other threads still use. Call after JUCE
    has opened the display. */
void exitWhenDisplayIsLost (void (*saveAll)());

} // namespace wrenamp::platform

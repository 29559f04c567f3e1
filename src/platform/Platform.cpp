#include "platform/Platform.h"

#include "platform/Unfinished.h"

#include <juce_events/juce_events.h>
#if JUCE_LINUX
#if __has_include(<juce_events/native/juce_EventLoopInternal_linux.h>)
#include <juce_events/native/juce_EventLoopInternal_linux.h>
#else
#include <juce_events/native/juce_linux_EventLoopInternal.h>
#endif
#endif

#include <algorithm>
#include <atomic>
#include <cerrno>
#include <clocale>
#include <csignal>
#include <cstdio>
#include <cstdlib>
#include <dlfcn.h>
#include <pthread.h>
#include <spawn.h>
#include <string>
#include <sys/resource.h>
#include <sys/socket.h>
#include <sys/stat.h>
#include <sys/wait.h>
#include <thread>
#include <unistd.h>
#include <vector>

#if JUCE_MAC
extern char** environ; // not declared in the headers of macOS
#endif

namespace wrenamp::platform
{
namespace
{

juce::File ampsFolder (juce::File::SpecialLocationType location, const juce::String& editionName)
{
    return juce::File::getSpecialLocation (location)
        .getChildFile ("Application Support")
        .getChildFile ("Tamsin's Owl")
        .getChildFile ("Amps/" + editionName);
}

/** The environment before setUpLocale(), for the programs that we start. */
std::vector<std::string> originalEnvironment;

/** Starts a program without a shell, in a session of its own. Returns false when it cannot be started. Uses no fork(),
    which copies the page tables of our process and would interrupt the sound. */
bool startDetached (const char* program, const juce::String& argument)
{
    posix_spawnattr_t attributes;
    posix_spawn_file_actions_t files;
    posix_spawnattr_init (&attributes);
    posix_spawn_file_actions_init (&files);

    // Close our file descriptors in the child. It would otherwise keep our connection to the sound server open.
#if JUCE_MAC
    posix_spawnattr_setflags (&attributes, POSIX_SPAWN_SETSID | POSIX_SPAWN_CLOEXEC_DEFAULT);
    for (const auto file : { STDIN_FILENO, STDOUT_FILENO, STDERR_FILENO })
        posix_spawn_file_actions_addinherit_np (&files, file);
#else
    posix_spawnattr_setflags (&attributes, POSIX_SPAWN_SETSID);
    posix_spawn_file_actions_addclosefrom_np (&files, STDERR_FILENO + 1);
#endif

    char* const arguments[] { const_cast<char*> (program), const_cast<char*> (argument.toRawUTF8()), nullptr };
    std::vector<char*> environment;
    for (auto& variable : originalEnvironment)
        environment.push_back (variable.data());
    environment.push_back (nullptr);

    pid_t child = 0;
    const auto started = posix_spawnp (&child, program, &files, &attributes, arguments, environment.data()) == 0;
    posix_spawn_file_actions_destroy (&files);
    posix_spawnattr_destroy (&attributes);
    if (started)
        std::thread ([child] { waitpid (child, nullptr, 0); }).detach(); // the child would otherwise become a zombie
    return started;
}

#if JUCE_MAC
constexpr auto desktopOpener = "open";
#else
constexpr auto desktopOpener = "xdg-open";
#endif

/** Returns the size of a file, or of all files in a folder. */
juce::int64 countBytes (const juce::File& file)
{
    if (! file.isDirectory())
        return file.getSize();

    juce::int64 sum = 0;
    for (const auto& item : juce::RangedDirectoryIterator (file, true, "*", juce::File::findFiles))
        sum += item.getFileSize();
    return sum;
}

std::atomic<bool> hasPriority { true };
std::atomic<bool> quitSignal { false };
static_assert (std::atomic<bool>::is_always_lock_free); // required in signal handlers

} // namespace

juce::File ampDataFolder (const juce::String& editionName)
{
    return ampsFolder (juce::File::userApplicationDataDirectory, editionName);
}

juce::Array<juce::File> factoryFolders (const juce::String& editionName)
{
    juce::Array<juce::File> folders;
#if ! JUCE_MAC
    // Not currentExecutableFile: it is wrong when the shell has found the program through PATH.
    folders.add (
        juce::File::getSpecialLocation (juce::File::hostApplicationPath).getSiblingFile ("../share/wrenamp/Factory"));
#endif
    folders.add (ampsFolder (juce::File::commonApplicationDataDirectory, editionName).getChildFile ("Factory"));
    return folders;
}

juce::File cacheFolder (const juce::String& editionName)
{
#if JUCE_MAC
    const juce::File caches ("~/Library/Caches");
#else
    const auto cacheHome = juce::SystemStats::getEnvironmentVariable ("XDG_CACHE_HOME", {});
    const juce::File caches (juce::File::isAbsolutePath (cacheHome) ? cacheHome : "~/.cache");
#endif
    return caches.getChildFile (editionName);
}

juce::String perUserLockName (const juce::String& name)
{
    // JUCE puts lock files into a folder that all accounts share, unless the name is a path. The runtime folder belongs
    // to one user. Check the owner, because "su" keeps the variable of the previous user.
    const auto runtime = juce::SystemStats::getEnvironmentVariable ("XDG_RUNTIME_DIR", {});
    struct stat found;
    const auto isOwn = juce::File::isAbsolutePath (runtime) && stat (runtime.toRawUTF8(), &found) == 0
                       && S_ISDIR (found.st_mode) && found.st_uid == geteuid();
    const auto folder = isOwn ? juce::File (runtime) : cacheFolder ("mossgate");
    // If two instances let JUCE create the folder at the same time, one fails and believes that it holds the lock.
    folder.createDirectory();
    return childNamed (folder, name).getFullPathName();
}

juce::File childNamed (const juce::File& folder, const juce::String& name)
{
    return juce::File (juce::File::addTrailingSeparator (folder.getFullPathName()) + name);
}

std::optional<FileStamp> stampOf (const juce::File& file)
{
    struct stat found;
    if (stat (file.getFullPathName().toRawUTF8(), &found) != 0 || ! S_ISREG (found.st_mode))
        return std::nullopt;

#if JUCE_MAC
    const auto& time = found.st_mtimespec;
#else
    const auto& time = found.st_mtim;
#endif
    return FileStamp { static_cast<std::uint64_t> (found.st_size),
                       std::int64_t { time.tv_sec } * 1'000'000'000 + time.tv_nsec };
}

bool writeAtomically (juce::InputStream& source, juce::int64 length, const juce::File& target, bool survivesPowerCut)
{
    const Unfinished unfinished (target.getParentDirectory(), Unfinished::Kind::File);
    if (! unfinished.isOpen())
        return false;

    const auto& file = unfinished.getFile();
    const auto written = [&]
    {
        juce::FileOutputStream output (file);
        const auto count = output.openedOk() ? output.writeFromInputStream (source, length) : -1;
        if (survivesPowerCut)
            output.flush();
        return count;
    }();

    // The stream does not report a full disk, so check the size of the file.
    return written == length && file.getSize() == length
           && std::rename (file.getFullPathName().toRawUTF8(), target.getFullPathName().toRawUTF8()) == 0;
}

bool moveAcrossDisks (const juce::File& file, const juce::File& target)
{
    if (std::rename (file.getFullPathName().toRawUTF8(), target.getFullPathName().toRawUTF8()) == 0)
        return true;
    if (errno != EXDEV)
        return false;

    // JUCE may not notice that a copy is incomplete because the other disk is full.
    if ((file.isDirectory() ? file.copyDirectoryTo (target) : file.copyFileTo (target))
        && countBytes (target) == countBytes (file))
        return file.deleteRecursively();

    target.deleteRecursively();
    return false;
}

bool moveToTrash (const juce::File& file)
{
    if (! file.exists() && ! file.isSymbolicLink())
        return false;

#if JUCE_MAC
    return file.moveToTrash();
#else
    const auto dataHome = juce::SystemStats::getEnvironmentVariable ("XDG_DATA_HOME", {});
    const auto trash = juce::File::isAbsolutePath (dataHome) ? juce::File (dataHome).getChildFile ("Trash")
                                                             : juce::File ("~/.local/share/Trash");
    const auto files = trash.getChildFile ("files");
    const auto infoFolder = trash.getChildFile ("info");
    if (! files.createDirectory() || ! infoFolder.createDirectory())
        return false;

    // The desktop needs the .trashinfo file to restore the original. Its name must be free, too.
    auto trashed = childNamed (files, file.getFileName());
    for (int n = 2; trashed.exists() || childNamed (infoFolder, trashed.getFileName() + ".trashinfo").exists(); ++n)
        trashed =
            childNamed (files, file.getFileNameWithoutExtension() + " " + juce::String (n) + file.getFileExtension());

    const auto infoFile = childNamed (infoFolder, trashed.getFileName() + ".trashinfo");
    const auto origin = juce::URL::addEscapeChars (file.getFullPathName(), false).replace ("%2F", "/");
    if (! infoFile.replaceWithText ("[Trash Info]\nPath=" + origin + "\nDeletionDate="
                                        + juce::Time::getCurrentTime().formatted ("%Y-%m-%dT%H:%M:%S") + "\n",
                                    false,
                                    false,
                                    "\n"))
        return false;

    if (moveAcrossDisks (file, trashed))
        return true;
    infoFile.deleteFile();
    return false;
#endif
}

bool openLink (const juce::URL& link)
{
    const auto scheme = link.getScheme();
    return (scheme == "https" || scheme == "http") && startDetached (desktopOpener, link.toString (true));
}

bool openFolder (const juce::File& folder)
{
    return folder.isDirectory() && startDetached (desktopOpener, folder.getFullPathName());
}

juce::String systemLanguage()
{
#if JUCE_MAC
    return juce::SystemStats::getDisplayLanguage();
#else
    for (const auto* name : { "LANGUAGE", "LC_ALL", "LC_MESSAGES", "LANG" })
    {
        // LANGUAGE is a list, best first.
        const auto value =
            juce::SystemStats::getEnvironmentVariable (name, {}).upToFirstOccurrenceOf (":", false, false);
        if (value.isNotEmpty())
            return value;
    }
    return {};
#endif
}

void setUpLocale()
{
    auto** end = environ;
    while (*end != nullptr)
        ++end;
    originalEnvironment.assign (environ, end);

    // Fontconfig still needs the user's language: Chinese and Japanese draw some characters differently.
    const auto valueOf = [] (const char* name) { return juce::SystemStats::getEnvironmentVariable (name, {}); };
    const auto lcAll = valueOf ("LC_ALL");
    const auto lcCtype = lcAll.isNotEmpty() ? lcAll : valueOf ("LC_CTYPE");
    setenv ("FC_LANG", (lcCtype.isNotEmpty() ? lcCtype : valueOf ("LANG")).toRawUTF8(), 0);

    // LC_ALL overrides the other variables, so move its value to them.
    if (lcAll.isNotEmpty())
    {
        for (const auto* name : { "LANG", "LC_MESSAGES", "LC_TIME", "LC_COLLATE", "LC_MONETARY" })
            setenv (name, lcAll.toRawUTF8(), 1);
        unsetenv ("LC_ALL");
    }
    setenv ("LC_NUMERIC", "C", 1);
    setenv ("LC_CTYPE", "C.UTF-8", 1);
    if (std::setlocale (LC_ALL, "") == nullptr)
        std::setlocale (LC_ALL, "C.UTF-8"); // the user's locale is not installed
}

void requestRealTimePriority() noexcept
{
#if ! JUCE_MAC // macOS calls us on its own real-time threads
    int policy = 0;
    sched_param parameters {};
    if (pthread_getschedparam (pthread_self(), &policy, &parameters) != 0 || policy != SCHED_OTHER)
    {
        hasPriority.store (true, std::memory_order_relaxed); // the sound server has set the priority already
        return;
    }

    rlimit allowed {};
    getrlimit (RLIMIT_RTPRIO, &allowed);
    allowed.rlim_cur = allowed.rlim_max;
    setrlimit (RLIMIT_RTPRIO, &allowed);

    // Lower than the priority of the kernel's interrupt threads, which deliver the sound. Privileged accounts may
    // succeed although their limit is 0.
    constexpr rlim_t wanted = 40;
    parameters.sched_priority = static_cast<int> (allowed.rlim_cur == 0 ? wanted : std::min (wanted, allowed.rlim_cur));
    hasPriority.store (pthread_setschedparam (pthread_self(), SCHED_RR, &parameters) == 0, std::memory_order_relaxed);
#endif
}

bool hasRealTimePriority() noexcept
{
    return hasPriority.load (std::memory_order_relaxed);
}

void handlePendingX11Events()
{
#if JUCE_LINUX
    for (const auto connection : juce::LinuxEventLoopInternal::getRegisteredFds())
    {
        // Skip JUCE's own message queue, a pair of sockets without an address.
        sockaddr_storage peer {};
        socklen_t length = sizeof (peer);
        if (getpeername (connection, reinterpret_cast<sockaddr*> (&peer), &length) == 0
            && length > sizeof (sa_family_t))
            juce::LinuxEventLoopInternal::invokeEventLoopCallbackForFd (connection);
    }
#endif
}

void catchQuitSignals()
{
    constexpr unsigned int secondsToQuit = 5;

    std::signal (SIGALRM, SIG_DFL); // ends the process, whatever its threads are waiting for
    struct sigaction action = {};
    action.sa_handler = [] (int)
    {
        if (! quitSignal.exchange (true, std::memory_order_relaxed))
            alarm (secondsToQuit);
    };
    action.sa_flags = SA_RESTART;
    sigemptyset (&action.sa_mask);
    sigaction (SIGINT, &action, nullptr);
    sigaction (SIGTERM, &action, nullptr);

    // SIGHUP: the terminal was closed or the user logged out. Stays ignored if the program was started with "nohup".
    struct sigaction before = {};
    if (sigaction (SIGHUP, nullptr, &before) == 0 && before.sa_handler != SIG_IGN)
        sigaction (SIGHUP, &action, nullptr);
}

bool quitSignalArrived() noexcept
{
    return quitSignal.load (std::memory_order_relaxed);
}

void forceExitAfter (std::chrono::milliseconds time, int exitCode)
{
    std::thread (
        [time, exitCode]
        {
            std::this_thread::sleep_for (time);
            std::_Exit (exitCode);
        })
        .detach();
}

int exitWithoutCleanup (int exitCode)
{
#ifndef WREN_SANITIZED
    std::fflush (nullptr);
    std::_Exit (exitCode);
#endif
    return exitCode;
}

void exitWhenDisplayIsLost ([[maybe_unused]] void (*saveAll)())
{
#if JUCE_LINUX
    static auto saveBeforeExit = saveAll;
    using Handler = int (*) (void*);
    if (auto* const library = dlopen ("libX11.so.6", RTLD_LAZY | RTLD_NOLOAD))
        if (auto* const setHandler = reinterpret_cast<Handler (*) (Handler)> (dlsym (library, "XSetIOErrorHandler")))
            setHandler (
                [] (void*) -> int
                {
                    forceExitAfter (std::chrono::seconds (3), EXIT_FAILURE);
                    saveBeforeExit();
                    std::_Exit (EXIT_FAILURE);
                });
#endif
}

} // namespace wrenamp::platform

#include "platform/Unfinished.h"

#include "platform/Platform.h"

#include <cerrno>
#include <fcntl.h>
#include <filesystem>
#include <sys/file.h>
#include <unistd.h>
#include <utility>
#include <vector>

namespace wrenamp::platform
{

namespace
{

constexpr std::string_view ending = ".part";
constexpr size_t idLength = 32;

int openFile (const char* path)
{
    return open (path, O_RDONLY | O_NONBLOCK | O_NOFOLLOW | O_CLOEXEC);
}

} // namespace

Unfinished::Unfinished (const juce::File& parent, Kind kind)
{
    // Another program that starts may clear it away before it is locked.
    for (int attempt = 0; attempt < 3 && ! isOpen(); ++attempt)
    {
        file = childNamed (parent, "." + juce::Uuid().toString() + ending.data());
        if (! (kind == Kind::File ? file.create() : file.createDirectory()))
            return;

        lock = openFile (file.getFullPathName().toRawUTF8());
        const auto isTaken = flock (lock, LOCK_EX | LOCK_NB) != 0 && errno == EWOULDBLOCK;
        if (isOpen() && (isTaken || ! file.exists()))
            close (std::exchange (lock, -1));
    }
}

Unfinished::~Unfinished()
{
    if (! isOpen())
        return;
    file.deleteRecursively();
    close (lock);
}

bool isUnfinished (std::string_view name)
{
    return name.size() == 1 + idLength + ending.size() && name.front() == '.' && name.ends_with (ending)
           && name.find_first_not_of ("0123456789abcdef", 1) == 1 + idLength;
}

void clearUnfinished (const juce::File& folder)
{
    namespace fs = std::filesystem;
    std::vector<fs::path> found;
    std::error_code failed;
    fs::recursive_directory_iterator item (
        folder.getFullPathName().toStdString(), fs::directory_options::skip_permission_denied, failed);
    for (const fs::recursive_directory_iterator end; ! failed && item != end; item.increment (failed))
    {
        if (isUnfinished (item->path().filename().native()))
        {
            found.push_back (item->path());
            item.disable_recursion_pending();
        }
    }

    for (const auto& path : found)
    {
        const auto lock = openFile (path.c_str());
        if (lock < 0)
            continue;
        if (flock (lock, LOCK_EX | LOCK_NB) == 0) // whoever worked there has gone
            fs::remove_all (path, failed);
        close (lock);
    }
}

} // namespace wrenamp::platform

#include "cabir/IrImport.h"

#include "cabir/IrLibrary.h"
#include "cabir/UserIrStore.h"
#include "platform/FileTree.h"
#include "platform/Platform.h"

#include <algorithm>
#include <map>
#include <memory>

namespace wrenamp
{

namespace
{

constexpr auto maxIrBytes = static_cast<juce::int64> (UserIrStore::maxBytes);

/** Copies a file unless it is too large to be played, such as a song that was dropped by mistake. */
bool copyIr (const platform::FileCopy& copy)
{
    return copy.source.getSize() <= maxIrBytes && platform::copyAtomically (copy);
}

/** Returns an unused folder for an import. The name has no leading dots, because the library skips hidden folders. */
juce::File newFolder (const juce::File& destination, const juce::String& sourceName)
{
    const auto name = sourceName.trim().trimCharactersAtStart (". ");
    return platform::uniqueChildFile (destination, name.isEmpty() ? "IRs" : name);
}

/** Deletes the new folder again if no file was imported. Returns `count`. */
int deleteIfEmpty (const juce::File& target, int count)
{
    if (count == 0)
        target.deleteRecursively();
    return count;
}

struct ArchivedIr
{
    int index;
    juce::StringArray path; // folders and file name, outermost first
};

/** Lists the impulse responses in an archive. Skips hidden files, paths that would lead out of the target folder, and
    files that are too large to be played: a small archive can unpack to gigabytes. */
std::vector<ArchivedIr> listArchivedIrs (const juce::ZipFile& archive)
{
    std::vector<ArchivedIr> found;
    for (int i = 0; i < archive.getNumEntries(); ++i)
    {
        const auto& entry = *archive.getEntry (i);
        const auto name = platform::fileNameFromBytes (entry.filename.toRawUTF8());
        if (entry.isSymbolicLink || entry.uncompressedSize > maxIrBytes
            || ! (name.endsWithIgnoreCase (".wav") || name.endsWithIgnoreCase (".aif")
                  || name.endsWithIgnoreCase (".aiff")))
            continue;

        auto path = juce::StringArray::fromTokens (name.replaceCharacter ('\\', '/'), "/", {});
        path.trim();
        if (path.size() <= platform::maxFolderLevels
            && std::none_of (path.begin(),
                             path.end(),
                             [] (const auto& part) { return part.isEmpty() || part.startsWithChar ('.'); }))
            found.push_back ({ i, path });
    }
    return found;
}

/** Detects zip bombs. Audio data hardly compresses, so a real collection never unpacks to 20 times its size. */
bool isZipBomb (const juce::File& source, const juce::ZipFile& archive, const std::vector<ArchivedIr>& irs)
{
    constexpr juce::int64 diskBlockBytes = 4096; // even the smallest file takes one block of the disk
    juce::int64 needed = 0;
    for (const auto& ir : irs)
        needed += std::max (archive.getEntry (ir.index)->uncompressedSize, diskBlockBytes);
    return needed > 100'000'000 && needed > 20 * source.getSize();
}

/** Returns the top-level folder that contains all files, or an empty string. */
juce::String commonRoot (const std::vector<ArchivedIr>& irs)
{
    const auto& root = irs.front().path[0];
    const auto containsAll = std::all_of (
        irs.begin(), irs.end(), [&] (const auto& ir) { return ir.path.size() >= 2 && ir.path[0] == root; });
    return containsAll ? root : juce::String();
}

int importIrArchive (const juce::File& source, const juce::File& destination)
{
    const auto archive = platform::openArchive (source);
    const auto irs = archive != nullptr ? listArchivedIrs (*archive) : std::vector<ArchivedIr>();
    if (irs.empty() || isZipBomb (source, *archive, irs))
        return 0;

    const auto root = commonRoot (irs);
    const auto target = newFolder (destination, root.isNotEmpty() ? root : source.getFileName().dropLastCharacters (4));

    std::map<juce::String, int> lastNumbers; // saves time when many entries have the same name
    int count = 0;
    for (const auto& [index, path] : irs)
    {
        auto folder = target;
        for (int part = root.isNotEmpty() ? 1 : 0; part < path.size() - 1; ++part)
            folder = platform::childNamed (folder, path[part]);

        // Skip password-protected entries, which JUCE would extract as noise. Their data is longer than the file.
        const auto size = archive->getEntry (index)->uncompressedSize;
        const std::unique_ptr<juce::InputStream> stream (archive->createStreamForEntry (index));
        if (stream == nullptr || stream->getTotalLength() != size)
            continue;

        const auto& name = path[path.size() - 1];
        auto& lastNumber = lastNumbers[platform::childNamed (folder, name).getFullPathName()];
        if (platform::writeAtomically (*stream, size, platform::uniqueChildFile (folder, name, lastNumber)))
            ++count;
    }
    return deleteIfEmpty (target, count);
}

} // namespace

bool isIrSource (const juce::File& file)
{
    return device::IrLibrary::isIrFile (file) || file.isDirectory()
           || (file.hasFileExtension ("zip") && platform::isRegularFile (file));
}

int importIrSource (const juce::File& source, const juce::File& destination)
{
    if (source.isDirectory())
    {
        const auto target = newFolder (destination, source.getFileName());
        return deleteIfEmpty (target, copyIrFolder (source, target));
    }
    if (device::IrLibrary::isIrFile (source))
        return copyIr ({ source, platform::uniqueChildFile (destination, source.getFileName()) }) ? 1 : 0;
    return isIrSource (source) ? importIrArchive (source, destination) : 0;
}

int copyIrFolder (const juce::File& folder, const juce::File& target)
{
    const auto isWanted = [] (const juce::File& child)
    { return ! child.isHidden() && (child.isDirectory() || device::IrLibrary::isIrFile (child)); };

    const auto files = platform::planFolderCopy (folder, target, isWanted);
    return static_cast<int> (std::count_if (files.begin(), files.end(), copyIr));
}

} // namespace wrenamp

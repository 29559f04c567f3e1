#pragma once

#include "cabir/IrLibrary.h"

#include <vector>

namespace wrenamp
{

/** The user's impulse responses as they were when the library was last read. Looking again costs next to nothing while
    no folder has changed. */
class UserIrs
{
public:
    explicit UserIrs (juce::String productCode) : product (std::move (productCode)) {}

    /** True when the list of files is another one now. */
    bool rescan();

    const device::IrLibrary::Node& getTree() const noexcept { return tree; }
    const juce::Array<juce::File>& getFiles() const noexcept { return files; }

    /** The file that a session names by its path inside the library. */
    juce::File named (const juce::String& path) const;

private:
    struct Folder
    {
        juce::File file;
        juce::Time changed;
    };

    bool isUpToDate() const;
    void remember (const device::IrLibrary::Node&);

    const juce::String product;
    device::IrLibrary::Node tree;
    juce::Array<juce::File> files;
    std::vector<Folder> folders;
    juce::Time lastRead;
};

} // namespace wrenamp

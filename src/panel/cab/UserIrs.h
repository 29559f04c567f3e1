#pragma once

#include "cabir/IrLibrary.h"

#include <vector>

namespace wrenamp
{

/** Cached list of the user's impulse responses. Scanning again is cheap while no folder has changed. */
class UserIrs
{
public:
    explicit UserIrs (juce::String productCode) : product (std::move (productCode)) {}

    /** Updates the list. Returns true if it has changed. */
    bool rescan();

    const device::IrLibrary::Node& getTree() const noexcept { return tree; }
    const juce::Array<juce::File>& getFiles() const noexcept { return files; }

    /** Returns the file at a path relative to the library. The state stores such paths. */
    juce::File fileAt (const juce::String& path) const;

private:
    struct Folder
    {
        juce::File file;
        juce::Time changed;
    };

    bool isUpToDate() const;
    void collect (const device::IrLibrary::Node&);

    const juce::String product;
    device::IrLibrary::Node tree;
    juce::Array<juce::File> files;
    std::vector<Folder> folders;
    juce::Time lastRead;
};

} // namespace wrenamp

#pragma once

#include <juce_core/juce_core.h>

#include <vector>

namespace wrenamp
{

namespace platform
{
class FolderScan;
}

namespace device
{

/** Lists the impulse responses in a folder. Nothing is cached: each call reads the disk. */
class IrLibrary
{
public:
    struct Node
    {
        juce::File file;
        bool isFolder = false;
        std::vector<Node> children; // folders first, then files, each in natural order
    };

    /** Returns whether this is a regular WAV or AIFF file whose name does not begin with a dot. */
    static bool isIrFile (const juce::File&);

    /** Returns the folder with all its sub-folders and impulse responses. Hidden items are left out, empty folders are
        not. */
    static Node scanIrFolder (const juce::File& folder);

    /** Returns all impulse responses below the folder, in the order of the scan. */
    static juce::Array<juce::File> allFiles (const juce::File& folder);

    /** Returns the number of impulse responses in a node and all its sub-folders; 1 for a file. */
    static int countLeaves (const Node&);

    /** Returns the text that describes the files in a drag-and-drop operation. */
    static juce::String dragText (const juce::Array<juce::File>&);

    /** Returns the files that dragText() has described, or none for the text of another drag-and-drop operation. */
    static juce::Array<juce::File> filesOfDragText (const juce::String&);

private:
    static Node
    read (const juce::File& folder, const juce::Array<juce::File>& children, platform::FolderScan& scan, int level = 0);
};

} // namespace device
} // namespace wrenamp

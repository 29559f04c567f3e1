#pragma once

#include "cabir/IrLibrary.h"
#include "panel/pages/IrTreeRow.h"
#include "panel/pages/LibraryParts.h"

#include <set>

namespace wrenamp
{

struct Menu;

/** The user's library of impulse responses as a tree of folders. Imports files, moves them between folders, and moves
    removed ones to the trash. The visible rows are in a juce::ListBox, which stays fast with thousands of files. */
class IrTreeView final : public juce::Component,
                         public juce::FileDragAndDropTarget,
                         public juce::DragAndDropTarget,
                         public juce::DragAndDropContainer,
                         private juce::ListBoxModel,
                         private juce::FocusChangeListener,
                         private juce::Timer
{
public:
    explicit IrTreeView (const juce::String& productCode);
    ~IrTreeView() override;

    /** Reads the library again; open folders and the selection are kept. The view does so itself when it is first laid
        out and after its own changes. */
    void rebuild();

    void addClicked (const juce::File& folder);
    void newFolderPrompt (const juce::File& parent);
    void rename (const juce::File& folder, const juce::String& newName);
    void remove (const juce::File&);

    void paint (juce::Graphics&) override;
    void paintOverChildren (juce::Graphics&) override;
    void resized() override;
    void mouseDown (const juce::MouseEvent&) override;
    void mouseMove (const juce::MouseEvent&) override;
    void mouseExit (const juce::MouseEvent& event) override { mouseMove (event); }
    bool keyPressed (const juce::KeyPress&) override;

    bool isInterestedInFileDrag (const juce::StringArray& paths) override;
    void fileDragEnter (const juce::StringArray&, int x, int y) override { dragOver ({ x, y }); }
    void fileDragMove (const juce::StringArray&, int x, int y) override { dragOver ({ x, y }); }
    void fileDragExit (const juce::StringArray&) override { endDrag(); }
    void filesDropped (const juce::StringArray& paths, int x, int y) override;

    bool isInterestedInDragSource (const SourceDetails&) override;
    void itemDragEnter (const SourceDetails&) override;
    void itemDragMove (const SourceDetails& details) override { dragOver (details.localPosition); }
    void itemDragExit (const SourceDetails&) override { endDrag(); }
    void itemDropped (const SourceDetails&) override;

private:
    using Node = device::IrLibrary::Node;

    struct Item
    {
        const Node* node;
        int depth;
    };

    int getNumRows() override { return static_cast<int> (items.size()); }
    void paintListBoxItem (int row, juce::Graphics&, int width, int height, bool selected) override;
    juce::Component* refreshComponentForRow (int row, bool selected, juce::Component* existing) override;
    juce::String getNameForRow (int row) override;
    void listBoxItemClicked (int row, const juce::MouseEvent&) override;
    void listBoxItemDoubleClicked (int row, const juce::MouseEvent&) override;
    void returnKeyPressed (int row) override;
    juce::var getDragSourceDescription (const juce::SparseSet<int>& rows) override;

    const Item* itemAt (int row) const;
    IrTreeRow* rowAt (int row) const;
    bool isOpen (const Node&) const;
    void setOpen (int row, bool);
    void updateItems (const juce::Array<juce::File>& selected);
    void appendItems (const Node& folder, int depth);
    juce::Array<juce::File> selectedFiles() const;
    juce::Array<juce::File> allFolders() const;

    void globalFocusChanged (juce::Component* focused) override;
    void showItemMenu (int row);
    void addMoveTargets (Menu&);
    void move (const juce::Array<juce::File>&, const juce::File& destination);
    void import (const juce::Array<juce::File>& sources, const juce::File& folder);
    void changedLater(); // calls rebuild() asynchronously

    /** JUCE's image of the dragged rows would hide the folder below. The view paints a label instead. */
    struct List final : juce::ListBox
    {
        using ListBox::ListBox;
        juce::ScaledImage createSnapshotOfRows (const juce::SparseSet<int>&, int&, int&) override;
    };

    int rowUnder (juce::Point<int>) const;
    juce::File folderUnder (juce::Point<int>, bool isFromOutside) const;
    void paintDragLabel (juce::Graphics&) const;
    void dragOver (juce::Point<int>);
    void endDrag();
    void timerCallback() override;
    void setDropTarget (const juce::File&);
    juce::Rectangle<int> dropTargetArea() const;

    const juce::File library;
    Node root;
    std::vector<Item> items;     // the visible rows
    std::set<juce::String> open; // paths of open folders
    bool isBuilt = false;
    juce::Array<juce::File> draggedFiles; // the dragged rows; empty while files from outside are dragged over the view
    juce::Point<int> dragPosition;
    juce::File folderUnderPointer;
    juce::File dropTarget;   // folderUnderPointer, or empty if the files can't be dropped there
    int highlightedRow = -1; // the row whose arrow is under the pointer

    List list;
    ListButton addButton, newFolderButton, revealButton;
    std::unique_ptr<juce::FileChooser> chooser;
};

} // namespace wrenamp

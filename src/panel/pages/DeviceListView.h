#pragma once

#include "kit/MiniClose.h"
#include "library/DeviceLibrary.h"
#include "panel/pages/LibraryParts.h"

namespace wrenamp
{

/** Lists the devices that the user has added, imports new ones, and moves removed ones to the trash. */
class DeviceListView final : public juce::Component, public juce::FileDragAndDropTarget, private juce::ListBoxModel
{
public:
    DeviceListView (const juce::String& productCode, device::DeviceLibrary::Slot);

    /** Reads the library again. The view does so itself when it is first laid out and after its own changes. */
    void rebuild();

    void importPaths (const juce::StringArray& paths);

    /** Called when this view has added or removed devices on disk. */
    std::function<void()> onChanged;

    void paint (juce::Graphics&) override;
    void resized() override;
    bool isInterestedInFileDrag (const juce::StringArray& paths) override;
    void fileDragEnter (const juce::StringArray& paths, int x, int y) override;
    void fileDragExit (const juce::StringArray& paths) override;
    void filesDropped (const juce::StringArray& paths, int x, int y) override;

private:
    class Row final : public juce::Component
    {
    public:
        Row();

        void show (const device::DeviceLibrary::Pack&);
        void mouseEnter (const juce::MouseEvent&) override { repaint(); }
        void mouseExit (const juce::MouseEvent&) override { repaint(); }
        void paint (juce::Graphics&) override;
        void resized() override;

        MiniClose removeButton;

    private:
        juce::String name;
        bool loose = false;
        bool fitsAnySlot = false;
        device::ToneType toneType = device::ToneType::Clean;
    };

    int getNumRows() override { return static_cast<int> (entries.size()); }
    void paintListBoxItem (int, juce::Graphics&, int, int, bool) override {}
    juce::Component* refreshComponentForRow (int row, bool selected, juce::Component* existing) override;
    juce::String getNameForRow (int row) override;

    void addClicked();
    void remove (const juce::File&);
    void changedLater(); // calls onChanged and rebuild() asynchronously

    const juce::String productCode;
    const device::DeviceLibrary::Slot slot;
    std::vector<device::DeviceLibrary::Pack> entries;
    bool isBuilt = false;

    juce::ListBox list;
    ListButton addButton { *this, juce::String::fromUTF8 ("Add…"), [this] { addClicked(); } };
    ListButton revealButton;
    std::unique_ptr<juce::FileChooser> chooser;
    bool dragHover = false;
    juce::String notice; // files that the last import refused or cannot list, with the reason
    juce::Rectangle<int> noticeArea;
};

} // namespace wrenamp

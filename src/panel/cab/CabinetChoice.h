#pragma once

#include "panel/cab/DesignNames.h"
#include "panel/cab/UserIrs.h"

#include <functional>
#include <optional>

namespace wrenamp
{

class AmpProcessor;
struct Menu;

/** The current cabinet, and the lists that the player selects another one from. */
class CabinetChoice
{
public:
    explicit CabinetChoice (AmpProcessor&);

    /** Call 30 times a second. */
    void tick();

    // The current cabinet

    const juce::String& getName() const noexcept { return name; }
    /** Returns nullptr if the response was not made from a design. */
    const cabir::State* getDesign() const { return design ? &*design : nullptr; }
    /** Returns the cabinets and parts that designs can contain. */
    const CabSketchCatalogue& getCatalogue() const noexcept { return catalogue; }

    /** Returns true while the current response is the one that `onChange` has last reported. */
    bool isUpToDate() const;

    /** Called when the response or its name has changed. `isNewResponse` is false if the response is the same as
        before. */
    std::function<void (bool isNewResponse)> onChange;

    /** Reads the current cabinet from the state and calls `onChange`, even if nothing has changed. */
    void refresh();

    // The lists. Their slots are numbered consecutively: first the typical cabinets, then the user's files.

    int numTypical() const;
    int numUserIrs() const { return userIrs.getFiles().size(); }
    int currentSlot() const; // -1 if the cabinet is in neither list

    /** Called when a list or the current slot has changed. */
    std::function<void()> onSlotsChange;

    /** Plays a typical cabinet as a preview, without selecting it. */
    void audition (int slot);

    /** Selects a slot. Returns false and keeps the current cabinet when the slot's file cannot be played. */
    bool pick (int slot);

    /** Selects the next (1) or previous (-1) slot of a list, and wraps around at its ends. */
    void stepTypical (int direction) { step (0, numTypical(), direction); }
    void stepUserIr (int direction);
    void step (int direction); // in the list of the current cabinet

    /** Adds all cabinets to a menu. */
    void addTo (Menu&);

    /** Imports files, folders and archives into the user's library and plays the first new response. */
    void addFiles (const juce::StringArray& paths);

private:
    /** All that the displayed cabinet depends on. */
    struct Playing
    {
        juce::String source; // CabIrChoice::label()
        juce::String name;
        juce::String from;          // the state's `cabIrFrom`
        bool isPickPending = false; // the selected design is still being rendered

        bool operator== (const Playing&) const = default;
    };

    Playing readPlaying() const;
    void poll(); // calls refresh() if something has changed
    juce::String nameDesign();
    void rescanUserIrs();
    void step (int firstSlot, int count, int direction);
    void pickDesign (const cabir::State&, DesignPosition);
    bool pickFile (const juce::File&);
    void addBuilder (Menu&);
    bool addFolder (Menu&, juce::PopupMenu&, const device::IrLibrary::Node&);

    AmpProcessor& processor;
    const cabir::presets::Library& designs;
    const CabSketchCatalogue& catalogue;
    UserIrs userIrs;
    int rescanCountdown = 0;

    Playing playing;
    juce::String name;
    std::optional<cabir::State> design;
    DesignPosition position;   // of the current design
    DesignPosition pickedFrom; // position at which the player has last selected a design
};

} // namespace wrenamp

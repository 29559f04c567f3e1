#pragma once

#include "kit/ParameterLinks.h"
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

    /** Called when the response or its name has changed. `isNewResponse`: it is a different response.
        `isPlayersChoice`: the player chose it, and not a preset or an undo step. */
    std::function<void (bool isNewResponse, bool isPlayersChoice)> onChange;

    /** Reads the current cabinet from the state and calls `onChange`, even if nothing has changed. */
    void refresh (bool isPlayersChoice = false);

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
    /** Identifies a response by its CabIrChoice::label(), its name, and the state's `cabIrFrom`. */
    struct Playing
    {
        juce::String source, name, from;

        bool operator== (const Playing&) const = default;
    };

    Playing readPlaying() const;
    void poll (bool isPlayersChoice = false); // calls refresh() if something has changed
    juce::String nameDesign();
    void rescanUserIrs();
    void step (int firstSlot, int count, int direction);
    void pickDesign (const cabir::State&, DesignPlace);
    bool pickFile (const juce::File&);
    bool isPickBeingRendered() const { return awaited && awaited->isNotEmpty(); }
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
    DesignPlace place;      // of the current design
    DesignPlace pickedFrom; // of the design that the player has selected last

    /** `cabIrFrom` of the response that the player has selected, until the state has it; empty for a factory one. */
    std::optional<juce::String> awaited;

    ParameterLinks links;
};

} // namespace wrenamp

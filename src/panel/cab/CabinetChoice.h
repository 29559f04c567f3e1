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

/** Which cabinet the guitar is heard through, and the lists from which the player takes another one. */
class CabinetChoice
{
public:
    explicit CabinetChoice (AmpProcessor&);

    /** Call it thirty times a second. */
    void tick();

    // What plays

    const juce::String& getName() const noexcept { return name; }
    const cabir::State* getDesign() const { return design ? &*design : nullptr; } // null when none made it
    const CabSketchCatalogue& getCatalogue() const noexcept { return catalogue; } // what designs are made of

    /** Whether nothing has changed since `onChange`. */
    bool isUpToDate() const;

    /** Told after something else plays, or the same by another name. The player may have taken it from these lists. */
    std::function<void (bool isOther, bool wasTaken)> onChange;

    /** Tells in any case. */
    void refresh() { look (true, false); }

    // The lists. Their slots are numbered through: the typical cabinets, then the user's files.

    int numTypical() const;
    int numUserIrs() const { return userIrs.getFiles().size(); }
    int currentSlot() const; // -1 for a cabinet of neither list

    /** Told after a list or the place in it has changed. */
    std::function<void()> onSlotsChange;

    /** Plays a typical cabinet without taking it. */
    void audition (int slot);

    /** False when the file cannot be played; then everything stays as it was. */
    bool pick (int slot);

    /** To the next (1) or previous (-1) one, around both ends. */
    void stepTypical (int direction) { step (0, numTypical(), direction); }
    void stepUserIr (int direction);
    void step (int direction); // in the list that plays

    /** Everything there is to choose from, with a tick at what plays. */
    void addTo (Menu&);

    /** Takes files, folders and archives into the user's library and plays the first new response. */
    void addFiles (const juce::StringArray& paths);

private:
    /** All that says which response it is. */
    struct Playing
    {
        juce::String source, name, from;

        bool operator== (const Playing&) const = default;
    };

    void look (bool force, bool wasTaken);
    juce::String nameDesign();
    void rescanUserIrs();
    void step (int firstSlot, int count, int direction);
    void pickDesign (const cabir::State&, DesignPlace);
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
    DesignPlace place; // of the design that plays

    DesignPlace pickedFrom;
    bool pickUnderWay = false;           // it is still being rendered
    std::optional<juce::String> awaited; // where the response that was taken here comes from

    ParameterLinks links;
};

} // namespace wrenamp

#pragma once

#include "library/PackEntry.h"

#include <juce_core/juce_core.h>

#include <array>
#include <cstdint>
#include <map>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

namespace wrenamp::device
{

enum class DeviceKind
{
    Nam,
    Ir,
    Eq,
    Other
};

enum class SectionType
{
    LowShelf,
    Bell,
    HighShelf,
    Tilt
};

enum class ToneType
{
    Clean,
    Edge,
    Crunch,
    HighGain,
    Modern
};

enum class GearType
{
    Pedal,
    Amp,
    Unspecified,
    Other
};

/** Finds the device packs and single captures that an edition can play. It keeps nothing: a list belongs to its caller.
 */
class DeviceLibrary
{
public:
    // What a pack's manifest says. The fields carry the names of its keys, texts are UTF-8.

    /** A cut filter around the capture; 0 Hz is no filter. */
    struct FilterSpec
    {
        double hz = 0.0;
        int db_per_oct = 0;
        std::string placement = "post";
    };

    struct Gear
    {
        std::string make, model, type;
        int year = 0;
        std::string serial_number, designed_in, made_in;
        std::string url; // empty or "https://..."
    };

    struct EqSection
    {
        SectionType type = SectionType::Bell;
        double hz = 0.0;
        double q = 0.0;
        double gain_db = 0.0;
        double pivot = 0.5; // of a tilt, 0 to 1
    };

    /** A position of a tone knob: a measured curve, a set of sections, or a frequency for another knob's section. */
    struct ControlValue
    {
        std::string value; // never empty
        std::string label;
        double norm = 0.0; // knob position, 0 to 1, when the knob sweeps
        double level_db = 0.0;
        std::vector<double> db; // one value for each point of the grid
        std::vector<EqSection> sections;
        double hz = 0.0;
        double q = 0.0;
    };

    /** An equaliser section that a swept knob moves. Pairs hold the ends of the knob's travel. */
    struct ToneSection
    {
        SectionType type = SectionType::Bell;
        double hz = 0.0;
        double q = 0.0;
        std::array<double, 2> range_db {};
        double pivot = 0.5;
        std::array<double, 2> hz_at {}; // 0 stands for hz
        std::array<double, 2> q_at {};  // 0 stands for q
        std::string hz_by;              // the tone control whose positions set hz, or empty
    };

    /** The frequencies of measured curves. */
    struct Grid
    {
        double f_lo = 20.0;
        double f_hi = 20000.0;
        int points = 0;
    };

    /** The part of the grid where the measurement holds. */
    struct Trusted
    {
        double lo_hz = 0.0;
        double hi_hz = 0.0;
        int lo_index = 0;
        int hi_index = 0;
        double span_db = 0.0;
        int levels = 0;
    };

    /** A tone knob. It has either positions or sections. */
    struct ToneControl
    {
        std::string name;
        int sweep = 0; // steps of a knob that sweeps; 0 or less for one that switches
        std::string placement = "post";
        std::string reference; // the value of a position, or a step number for a knob with sections
        std::map<std::string, std::string> operating_point;
        std::string default_value; // the value of a position, or empty
        Grid grid;
        Trusted trusted;
        std::vector<ControlValue> positions;
        std::vector<ToneSection> sections;

        /** The position with this value, or null. */
        const ControlValue* findPosition (const std::string&) const;

        /** Its positions are frequencies for a section of another knob. */
        bool setsFrequency() const { return ! positions.empty() && sections.empty() && positions.front().hz > 0.0; }
    };

    struct BlendValue
    {
        std::string value; // never empty
        std::string label;
        double norm = 0.0;
        double dry_db = -120.0;
        double wet_db = 0.0;
    };

    /** A knob that blends the capture with the dry signal. */
    struct Blend
    {
        std::string name;
        int sweep = 0;
        std::string reference;
        std::string dry_end;
        std::string law = "linear";
        bool gains_measured = false;
        int polarity = 1;
        std::string default_value;
        std::map<std::string, std::string> operating_point;
        Grid grid;
        Trusted trusted;
        std::vector<double> dry; // response of the dry path in dB
        double dry_level_db = 0.0;
        std::vector<BlendValue> positions; // never empty
    };

    struct Device
    {
        DeviceKind kind = DeviceKind::Other;
        std::string kind_name;
        std::string slot;
        Gear gear;
        std::string tone_type, voicing, circuit;
        double input_db = 0.0;
        double output_db = 0.0;
        FilterSpec high_pass, low_pass;

        // Captured devices
        PackEntry entry;
        std::vector<ToneControl> tone;
        std::vector<Blend> blend;

        // Impulse-response devices
        std::vector<std::string> files;

        // Equalisers
        std::string model;
        std::map<std::string, std::string> defaults;
        std::vector<std::string> hidden;
        bool tone_only = false;
        bool show_curve = true;
    };

    /** A pack's manifest. */
    struct Rig
    {
        std::string rig_id;
        std::string name;
        std::string modeled_by;
        std::string family_id;
        std::string picture; // name of the photo inside the pack
        std::string url;     // empty or "https://..."
        std::vector<Device> chain;
    };

    /** An entry of the library: a rig pack, or a single capture file dressed as one. */
    struct Pack
    {
        std::string name;
        std::string alias;
        juce::File file; // the pack's folder or archive, or the capture
        bool zipped = false;
        bool loose = false; // a single capture file
        bool factory = false;
        ToneType toneType = ToneType::Clean;
        GearType gearType = GearType::Unspecified;
        std::string rigId;
        std::string familyId;
        juce::StringArray folders; // sub-folders of Devices that lead here, outermost first
        std::int64_t modified = 0; // ms since 1970; 0 for a single capture
        std::uint64_t size = 0;    // of a single capture, in bytes
        std::string hash;          // of a rig pack's manifest
        Rig rig;

        /** The text that rows and menus show, and by which a saved state finds its device. */
        const std::string& nameOrAlias() const { return name.empty() ? alias : name; }

        /** Tells devices of one name apart, also in saved states: the rig id, else a hash of the capture or of the
            manifest. Empty when there is neither. The first time, the whole capture is read. */
        std::string identity() const;
        /** The same question, which mostly needs no look into the file. */
        bool hasIdentity (std::string_view) const;
    };

    /** Which entries a scan returns; entries that do not say what they are belong to every slot. */
    enum class Slot
    {
        Pedal,
        Amp,
        Any
    };

    /** Where the user's devices of an edition live; created when missing. */
    static juce::File devicesFolder (const juce::String& productCode);

    /** The installed and the user's devices in display order. `merge` leaves one pack of those with the same rig id:
       the installed one, or else the newest. */
    static juce::Array<Pack> scan (const juce::String& productCode, Slot slot, bool merge);

    /** Keeps what was learnt of the captures since the last scan for the next run of the program. */
    static void remember (const juce::String& productCode);

    /** Appends what lies in a folder and up to `depth` levels of sub-folders. `folders` are the names that lead there;
        `allowed`, when given, are the only file names that count. */
    static void readFolder (const juce::File& folder,
                            bool factory,
                            juce::Array<Pack>& found,
                            const juce::StringArray& folders,
                            int depth,
                            const std::optional<juce::StringArray>& allowed = {});

    // A list of entries arranged for menus. Members are indices into that list.

    /** The entries of one family, or a single one. */
    struct Group
    {
        juce::String label;
        juce::Array<int> members; // never empty
        juce::StringArray memberLabels;
    };

    /** A sub-folder of the user's devices. */
    struct Folder
    {
        juce::String name;
        std::vector<Group> groups;
        std::vector<Folder> folders;
    };

    struct Listing
    {
        std::vector<Group> factoryGroups;
        std::vector<Group> userGroups; // what lies in no sub-folder
        std::vector<Folder> folders;
    };

    static Listing sortedEntries (const juce::Array<Pack>&);

    /** Every index of the listing, from top to bottom. */
    static juce::Array<int> flatOrder (const Listing&);
};

/** The device of a pack's chain that its captures play; null when there is none. */
const DeviceLibrary::Device* findCaptured (const std::vector<DeviceLibrary::Device>& chain);

ToneType toneTypeFromString (const std::string& text);
GearType gearTypeFromString (const std::string& text);

/** The text stored under the key, or an empty one. */
std::string metadataText (const std::map<std::string, std::string>& metadata, const std::string& key);

/** The controls of `base`, each replaced by the override of the same name, then the overrides that `base` does not
 * have. */
std::vector<DeviceLibrary::ToneControl> selectedControls (const std::vector<DeviceLibrary::ToneControl>& base,
                                                          const std::vector<DeviceLibrary::ToneControl>& overrides);

inline std::vector<DeviceLibrary::ToneControl> selectedControls (const DeviceLibrary::Device& device)
{
    return selectedControls (device.tone, {});
}

} // namespace wrenamp::device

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

/** Finds the device packs and single captures that an edition of the program can play. It has no state of its own: the
    caller keeps the list. */
class DeviceLibrary
{
public:
    // The contents of a pack's manifest. Fields are named after its keys; texts are UTF-8.

    /** A high-pass or low-pass filter. 0 Hz means no filter. */
    struct FilterSpec
    {
        double hz = 0.0;
        int db_per_oct = 0;
        std::string placement = "post"; // or "pre": before the captures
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
        double pivot = 0.5; // of a tilt: the lows change by -pivot * gain_db, the highs by (1 - pivot) * gain_db
    };

    /** A position of a tone control. It contains a measured curve, several equaliser sections, or a frequency for a
        section of another control. */
    struct ControlValue
    {
        std::string value; // never empty
        std::string label;
        double norm = 0.0; // position of a continuous knob, 0 to 1
        double level_db = 0.0;
        std::vector<double> db; // one value for each point of the grid
        std::vector<EqSection> sections;
        double hz = 0.0;
        double q = 0.0;
    };

    /** An equaliser section that follows a continuous knob. Arrays hold the values at the knob's two ends. */
    struct ToneSection
    {
        SectionType type = SectionType::Bell;
        double hz = 0.0;
        double q = 0.0;
        std::array<double, 2> range_db {};
        double pivot = 0.5;
        std::array<double, 2> hz_at {}; // 0 means the same as hz
        std::array<double, 2> q_at {};  // 0 means the same as q
        std::string hz_by;              // name of the tone control that sets hz, or empty
    };

    /** The frequencies of measured curves: `points` values from f_lo to f_hi, evenly spaced on a logarithmic scale. */
    struct Grid
    {
        double f_lo = 20.0;
        double f_hi = 20000.0;
        int points = 0;
    };

    /** The part of the grid in which the measurement is valid. */
    struct Trusted
    {
        double lo_hz = 0.0;
        double hi_hz = 0.0;
        int lo_index = 0;
        int hi_index = 0;
        double span_db = 0.0;
        int levels = 0;
    };

    /** A tone control. It has either positions or sections. */
    struct ToneControl
    {
        std::string name;
        int sweep = 0; // highest step of a continuous knob; 0 or less for a switch
        std::string placement = "post";
        std::string reference; // the value of a position, or a step number for a knob with sections
        std::map<std::string, std::string> operating_point;
        std::string default_value; // the value of a position, or empty
        Grid grid;
        Trusted trusted;
        std::vector<ControlValue> positions;
        std::vector<ToneSection> sections;

        /** Returns the position with this value, or nullptr. */
        const ControlValue* findPosition (const std::string&) const;

        /** Returns whether the positions are frequencies for a section of another control. */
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
        std::vector<double> dry; // frequency response of the dry path in dB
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

    /** An entry of the library: a device pack or a single capture file. The `rig` of a single capture is made from the
        file's metadata. */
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
        juce::StringArray folders; // path below the Devices folder, outermost folder first
        std::int64_t modified = 0; // ms since 1970; 0 for a single capture
        std::uint64_t size = 0;    // of a single capture, in bytes
        std::string hash;          // of a pack's manifest
        Rig rig;

        /** Returns the display name, which saved states also store to find the device again. */
        const std::string& nameOrAlias() const { return name.empty() ? alias : name; }

        /** Returns a text that distinguishes devices of the same name, also in saved states: the rig id, otherwise the
            hash of the capture file or of the manifest. Empty when there is neither. The first call for a single
            capture reads the whole file. */
        std::string identity() const;
        /** Returns whether identity() equals the text. Usually faster than calling identity(): a capture file is read
            only if its size matches. */
        bool hasIdentity (std::string_view) const;
    };

    /** Selects the entries that a scan returns. Entries without a gear type fit every slot. */
    enum class Slot
    {
        Pedal,
        Amp,
        Any
    };

    /** Returns the folder of the user's devices, which is created when missing. */
    static juce::File devicesFolder (const juce::String& productCode);

    /** Returns the installed and the user's devices in display order. With `merge`, only one of several packs with the
        same rig id is listed: the installed one, otherwise the newest. */
    static juce::Array<Pack> scan (const juce::String& productCode, Slot slot, bool merge);

    /** Saves the cached metadata and hashes of captures for the next run of the program. */
    static void saveCache (const juce::String& productCode);

    /** Appends the devices in a folder and in up to `depth` levels of sub-folders to `found`. `folders` is the path of
        the folder below the Devices folder. If `allowed` is given, only the files and folders with these names are
        read, which does not apply to sub-folders. */
    static void readFolder (const juce::File& folder,
                            bool factory,
                            juce::Array<Pack>& found,
                            const juce::StringArray& folders,
                            int depth,
                            const std::optional<juce::StringArray>& allowed = {});

    // The entries of a scan, grouped for menus. Members are indices into the list of entries.

    /** All entries with the same family id, or a single entry. */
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
        std::vector<Group> userGroups; // entries outside sub-folders
        std::vector<Folder> folders;
    };

    static Listing sortedEntries (const juce::Array<Pack>&);

    /** Returns all members of the listing in display order. */
    static juce::Array<int> flatOrder (const Listing&);
};

/** Returns the first captured device of a pack's chain, or nullptr when there is none. */
const DeviceLibrary::Device* findCaptured (const std::vector<DeviceLibrary::Device>& chain);

ToneType toneTypeFromString (const std::string& text);
GearType gearTypeFromString (const std::string& text);

/** Returns the text stored under the key, or an empty text. */
std::string metadataText (const std::map<std::string, std::string>& metadata, const std::string& key);

/** Returns the controls of `base`, each replaced by the override of the same name, followed by the overrides that have
    no counterpart in `base`. */
std::vector<DeviceLibrary::ToneControl> selectedControls (const std::vector<DeviceLibrary::ToneControl>& base,
                                                          const std::vector<DeviceLibrary::ToneControl>& overrides);

inline std::vector<DeviceLibrary::ToneControl> selectedControls (const DeviceLibrary::Device& device)
{
    return selectedControls (device.tone, {});
}

} // namespace wrenamp::device

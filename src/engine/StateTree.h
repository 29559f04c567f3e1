#pragma once

#include "cabir/UserIrStore.h"
#include "engine/Product.h"

#include <map>
#include <memory>
#include <string>
#include <string_view>
#include <vector>

// Reads and writes the text of sessions and presets, including their edition and the user's own impulse responses.
namespace wrenamp
{

/** Reads a state from the text of a session or preset. Returns an invalid tree when the text is no complete XML
    document or could not be a state. The text may be from an untrusted source: harmful attributes are removed, and the
    parameters concerned get their defaults. */
juce::ValueTree readStateUtf8 (std::string_view text);
inline juce::ValueTree readStateText (const juce::String& text)
{
    return readStateUtf8 (std::string_view (text.toRawUTF8(), text.getNumBytesAsUTF8()));
}

/** Returns whether the tree is a workspace with a live state, or a single state as older versions wrote it. */
bool isStateTree (const juce::ValueTree& tree);

void writeProductStamp (juce::ValueTree& tree, const Product&);
/** Returns whether the edition can play the state. */
bool readProductStamp (const juce::ValueTree& tree, const Product&);
void stripProductStamp (juce::ValueTree& tree);

/** Moves the impulse responses that are embedded in a state into the store. */
void extractEmbeddedIrs (UserIrStore&, juce::ValueTree& tree);

// Conversion of states from older versions
/** Merges the former input offset of some editions into the input trim and the gate threshold. */
void readInputTrimAndGate (juce::ValueTree tree, const Product&);
/** Replaces the former default response of the cabinet by the present one. */
void readCabinetState (juce::ValueTree tree);

/** Removes the stored settings of all but the 200 devices that were used last, in each state in the tree. Otherwise
    sessions would grow until they are too long to be read. */
void forgetOldDevices (juce::ValueTree tree);

/** Returns the text of a preset file for a state, including the impulse response that the state names. */
juce::String writePresetText (juce::ValueTree state, const UserIrStore&, const Product&);

/** The text of a state in pieces. The impulse responses are large, so several texts can share them. */
struct StateText
{
    std::string start, end;
    std::vector<std::shared_ptr<const std::string>> irs; // between `start` and `end`

    std::string join() const;
    std::size_t size() const noexcept;
    void copyTo (char* destination) const noexcept;
};

/** Writes a state as XML on one line, with the impulse responses that it names. */
class StateWriter
{
public:
    explicit StateWriter (const UserIrStore& store) : userIrs (store) {}

    StateText write (const juce::ValueTree& tree);

private:
    const UserIrStore& userIrs;
    std::map<juce::String, std::shared_ptr<const std::string>> encoded; // by key
};

} // namespace wrenamp

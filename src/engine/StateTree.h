#pragma once

#include "cabir/UserIrStore.h"
#include "engine/Product.h"

#include <map>
#include <memory>
#include <string>
#include <string_view>
#include <vector>

/** What sessions and presets store around the workspace: whose they are, and the user's own impulse responses. */
namespace wrenamp
{

/** A state from the text of a session or preset; invalid when the text holds no XML that a state could be. The file may
    be a stranger's: what only harms is left out, and the parameters concerned take their defaults. */
juce::ValueTree readStateUtf8 (std::string_view text);
inline juce::ValueTree readStateText (const juce::String& text)
{
    return readStateUtf8 (std::string_view (text.toRawUTF8(), text.getNumBytesAsUTF8()));
}

/** A workspace with a live state, or a bare state as older versions wrote it. */
bool isStateTree (const juce::ValueTree& tree);

void writeProductStamp (juce::ValueTree& tree, const Product&);
/** True when the edition can play the state. */
bool readProductStamp (const juce::ValueTree& tree, const Product&);
void stripProductStamp (juce::ValueTree& tree);

/** Moves the impulse responses that travel with a state into the store. */
void extractEmbeddedIrs (UserIrStore&, juce::ValueTree& tree);

/** Brings states of older versions up to date: the input offset that some editions kept apart from the trim, and the
    factory response that new sessions opened with. */
void readInputTrimAndGate (juce::ValueTree tree, const Product&);
void readCabinetState (juce::ValueTree tree);

/** Cuts what each state in the tree remembers of devices down to the 200 that were left last. Without an end a session
    would one day be too long to be read again. */
void forgetOldDevices (juce::ValueTree tree);

/** A parameter state as preset files store it, with the response that it names. */
juce::String writePresetText (juce::ValueTree state, const UserIrStore&, const Product&);

/** A written state in pieces: its responses are large and need not move whenever a knob has. */
struct StateText
{
    std::string start, end;
    std::vector<std::shared_ptr<const std::string>> irs; // between the two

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

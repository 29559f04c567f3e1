#pragma once

#include "cabir/UserIrStore.h"
#include "engine/Product.h"

#include <map>
#include <string>

/** What sessions and presets store around the workspace: whose they are, and the user's own impulse responses. */
namespace wrenamp
{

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

/** Writes a state with the impulse responses that it names. Their text is kept, since they are large and the state is
    written whenever a knob has moved. */
class StateWriter
{
public:
    explicit StateWriter (const UserIrStore& store) : userIrs (store) {}

    /** The state as XML text on one line. */
    std::string toText (const juce::ValueTree& tree);

    /** The same as the framework wraps it for hosts. */
    juce::MemoryBlock toBlock (const juce::ValueTree& tree);

private:
    std::string embeddedIrs (const juce::ValueTree& tree);

    const UserIrStore& userIrs;
    std::map<juce::String, std::string> encoded; // by key
};

} // namespace wrenamp

#include "standalone/SavedState.h"

namespace wrenamp
{

juce::File folderForStates()
{
    const auto documents = juce::File::getSpecialLocation (juce::File::userDocumentsDirectory);
    return documents.isDirectory() ? documents : juce::File::getSpecialLocation (juce::File::userHomeDirectory);
}

} // namespace wrenamp

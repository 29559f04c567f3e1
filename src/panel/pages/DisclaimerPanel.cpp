#include "panel/pages/DisclaimerPanel.h"

namespace wrenamp
{

DisclaimerPanel::DisclaimerPanel (const juce::String&) {}

} // namespace wrenamp

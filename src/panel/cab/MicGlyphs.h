#pragma once

#include <juce_gui_basics/juce_gui_basics.h>

#include <map>
#include <memory>
#include <string>

namespace cabir
{

/** Line drawings of the microphones, by model: the capsule points down, the cable leaves at the top. A name that ends
    in "-solid" gives the same drawing without anything translucent. */
class MicGlyphs
{
public:
    /** Everything black takes on the colour. Null for an unknown name. */
    const juce::Drawable* inColour (const std::string& name, juce::Colour);

private:
    std::map<std::pair<std::string, juce::uint32>, std::unique_ptr<juce::Drawable>> glyphs;
};

} // namespace cabir

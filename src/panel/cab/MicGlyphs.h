#pragma once

#include <juce_gui_basics/juce_gui_basics.h>

#include <map>
#include <memory>
#include <string>

namespace cabir
{

/** Line drawings of microphones by model. The capsule points down, and the cable leaves at the top. The suffix "-solid"
    selects a version without translucent parts. */
class MicGlyphs
{
public:
    /** Returns the drawing in this colour, or nullptr for an unknown name. */
    const juce::Drawable* inColour (const std::string& name, juce::Colour);

private:
    std::map<std::pair<std::string, juce::uint32>, std::unique_ptr<juce::Drawable>> glyphs;
};

} // namespace cabir

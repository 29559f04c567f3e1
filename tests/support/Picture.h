#pragma once

#include <juce_gui_basics/juce_gui_basics.h>

namespace wrenamp::support
{

/** The component as it would be on screen. */
inline juce::Image pictureOf (juce::Component& component, float scale = 1.0f)
{
    return component.createComponentSnapshot (component.getLocalBounds(), false, scale);
}

/** Keeps a picture in the folder "pictures" beside the test binary's folder, for somebody to look at. */
[[nodiscard]] inline bool savePicture (const juce::Image& picture, const juce::String& name)
{
    const auto binary = juce::File::getSpecialLocation (juce::File::currentExecutableFile);
    const auto file = binary.getParentDirectory().getSiblingFile ("pictures").getChildFile (name + ".png");
    if (file.getParentDirectory().createDirectory().failed() || (file.exists() && ! file.deleteFile()))
        return false;

    juce::FileOutputStream stream (file);
    return stream.openedOk() && juce::PNGImageFormat().writeImageToStream (picture, stream);
}

} // namespace wrenamp::support

#pragma once

#include <juce_audio_processors/juce_audio_processors.h>

/** Menus that start with the power switch of the block they belong to. */
namespace wrenamp::onfirst
{

class Owner
{
public:
    virtual ~Owner() = default;

    /** Null when the object can't be switched. */
    virtual juce::RangedAudioParameter* powerParameter() = 0;
};

/** Shows a menu with "ON" before its own items when the origin lies in an owner that can be switched. The callback gets
    the result of the menu's own items, or 0 when it was dismissed. */
void show (const juce::PopupMenu& menu,
           juce::Component* origin,
           const juce::PopupMenu::Options& options,
           std::function<void (int)> callback);

} // namespace wrenamp::onfirst

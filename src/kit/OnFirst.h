#pragma once

#include <juce_audio_processors/juce_audio_processors.h>

/** Menus that start with "ON", the power switch of their block. */
namespace wrenamp::onfirst
{

class Owner
{
public:
    virtual ~Owner() = default;

    /** Returns nullptr if the object can't be switched off. */
    virtual juce::RangedAudioParameter* powerParameter() = 0;
};

/** Shows a menu. Adds "ON" as the first item if `origin` lies in an Owner that can be switched off. The callback gets
    the chosen item of `menu`, or 0 when the menu was dismissed. */
void show (const juce::PopupMenu& menu,
           juce::Component* origin,
           const juce::PopupMenu::Options& options,
           std::function<void (int)> callback);

} // namespace wrenamp::onfirst

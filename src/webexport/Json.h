#pragma once

#include <juce_graphics/juce_graphics.h>

#include <initializer_list>
#include <utility>

/** Helpers that build the JSON of the layout file. */
namespace wrenamp
{

/** A JSON object that keeps the order in which its keys were added. Copies refer to the same object. */
class JsonObject
{
public:
    JsonObject() = default;
    JsonObject (std::initializer_list<std::pair<const char*, juce::var>> entries)
    {
        for (const auto& [key, value] : entries)
            add (key, value);
    }

    JsonObject& add (const juce::String& key, const juce::var& value)
    {
        object->setProperty (key, value);
        return *this;
    }

    juce::var operator[] (const char* key) const { return object->getProperty (key); }
    operator juce::var() const { return object.get(); }

private:
    juce::DynamicObject::Ptr object = new juce::DynamicObject();
};

inline JsonObject rectangleObject (float x, float y, float width, float height)
{
    return { { "x", x }, { "y", y }, { "w", width }, { "h", height } };
}

inline JsonObject rectangleObject (juce::Rectangle<float> area)
{
    return rectangleObject (area.getX(), area.getY(), area.getWidth(), area.getHeight());
}

} // namespace wrenamp

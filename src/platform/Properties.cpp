#include "platform/Properties.h"

#include "platform/OwnFiles.h"
#include "platform/Utf8.h"

#include <algorithm>
#include <memory>

namespace wrenamp::platform
{
namespace
{

constexpr auto rootTag = "PROPERTIES";
constexpr auto valueTag = "VALUE";
constexpr auto nameKey = "name";
constexpr auto valueKey = "val";

bool holdsText (const juce::XmlElement& element)
{
    const auto children = element.getChildIterator();
    return element.isTextElement()
           || std::any_of (children.begin(), children.end(), [] (const auto* child) { return holdsText (*child); });
}

std::unique_ptr<juce::XmlElement> parse (std::string_view text)
{
    auto element = isXmlHarmless (text) ? juce::parseXML (textOf (text)) : nullptr;
    // JUCE crashes when it writes an element that follows text.
    return element != nullptr && ! holdsText (*element) ? std::move (element) : nullptr;
}

/** Returns the elements of a damaged text that can still be read. */
std::unique_ptr<juce::XmlElement> salvage (std::string_view text)
{
    constexpr std::string_view start = "<VALUE ";
    constexpr int maxValues = 200; // no file of ours has more than a few
    auto found = std::make_unique<juce::XmlElement> (rootTag);
    for (auto position = text.find (start); position != text.npos && found->getNumChildElements() < maxValues;)
    {
        const auto next = text.find (start, position + 1);
        if (auto value = parse (text.substr (position, next - position)))
            found->addChildElement (value.release());
        position = next;
    }
    return found;
}

/** Returns true for a long text without characters that XML escapes. */
bool isLongAndPlain (std::string_view text)
{
    constexpr std::string_view escaped = "\"&<>\t\r\n";
    return text.size() >= 10000
           && std::none_of (
               escaped.begin(), escaped.end(), [&] (char letter) { return text.find (letter) != text.npos; });
}

} // namespace

Properties parseProperties (std::string_view text)
{
    Properties parsed;
    auto elements = parse (text);
    if (elements == nullptr || ! elements->hasTagName (rootTag))
    {
        elements = salvage (text);
        parsed.isDamaged = true;
    }

    for (const auto* element : elements->getChildIterator())
    {
        // A value can itself contain XML. Check it too, because JUCE parses it when it is read and at every save.
        const auto* const inner = element->getFirstChildElement();
        const auto value = inner != nullptr
                               ? inner->toString (juce::XmlElement::TextFormat().singleLine().withoutHeader())
                               : element->getStringAttribute (valueKey);
        if (! isXmlHarmless (viewOf (value)))
            parsed.isDamaged = true;
        else if (const auto name = element->getStringAttribute (nameKey); name.isNotEmpty())
            parsed.values.set (name, value);
    }
    return parsed;
}

juce::String propertiesToText (const juce::StringPairArray& values)
{
    // JUCE escapes text character by character, which is too slow for saved sounds of several megabytes. Long values
    // without special characters are therefore inserted into the finished text.
    juce::StringArray longValues;
    juce::XmlElement root (rootTag);
    for (const auto& name : values.getAllKeys())
    {
        const auto& value = values[name];
        auto* const element = root.createNewChildElement (valueTag);
        element->setAttribute (nameKey, name);
        if (auto inner = juce::parseXML (value))
            element->addChildElement (inner.release());
        else if (! isLongAndPlain (viewOf (value)))
            element->setAttribute (valueKey, value);
        else
        {
            element->setAttribute ("long", "");
            longValues.add (value);
        }
    }

    auto text = root.toString();
    for (const auto& value : longValues)
        text = text.replaceFirstOccurrenceOf (" long=\"\"", " val=\"" + value + "\"");
    return text;
}

juce::StringPairArray
mergeProperties (const juce::StringPairArray& mine, const Properties& theirs, const juce::StringArray& changedNames)
{
    juce::StringPairArray merged { false };
    if (theirs.isDamaged)
        merged = mine;
    merged.addArray (theirs.values);

    for (const auto& name : changedNames)
        if (mine.containsKey (name))
            merged.set (name, mine[name]);
        else
            merged.remove (juce::StringRef (name));
    return merged;
}

} // namespace wrenamp::platform

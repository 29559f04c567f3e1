#include "platform/OwnFiles.h"

#include <algorithm>
#include <mutex>
#include <utility>

namespace wrenamp::platform
{
namespace
{

std::mutex copiesMutex;
juce::Array<juce::File> newCopies;

std::string_view viewOf (const juce::String& text)
{
    return { text.toRawUTF8(), text.getNumBytesAsUTF8() };
}

bool holdsText (const juce::XmlElement& element)
{
    const auto children = element.getChildIterator();
    return element.isTextElement()
           || std::any_of (children.begin(), children.end(), [] (const auto* child) { return holdsText (*child); });
}

/** Whether the framework can open a file of properties. It takes the bytes as they are, with every letter that is cut
   in half, and crashes where an element follows text. */
bool canBeOpened (const juce::File& file)
{
    juce::MemoryBlock bytes;
    file.loadFileAsData (bytes);
    if (! isXmlHarmless ({ static_cast<const char*> (bytes.getData()), bytes.getSize() }))
        return false;
    const auto properties = juce::parseXMLIfTagMatches (file.loadFileAsString(), "PROPERTIES");
    return properties != nullptr && ! holdsText (*properties);
}

/** Writes a file of properties anew from those that can still be read. */
bool mend (const juce::File& file)
{
    setAside (file);

    const auto content = file.loadFileAsString();
    const auto text = viewOf (content);
    constexpr std::string_view start = "<VALUE ";
    constexpr int mostValues = 200; // no file of ours has more than a few
    juce::XmlElement mended ("PROPERTIES");
    for (auto place = text.find (start); place != text.npos && mended.getNumChildElements() < mostValues;)
    {
        const auto next = text.find (start, place + 1);
        const auto piece = text.substr (place, next - place);
        if (isXmlHarmless (piece))
            if (auto value = juce::parseXML (juce::String::fromUTF8 (piece.data(), static_cast<int> (piece.size())));
                value != nullptr && ! holdsText (*value))
                mended.addChildElement (value.release());
        place = next;
    }
    return mended.writeTo (file);
}

/** The file, once it can do no harm; no file when that cannot be reached. */
juce::File withoutHarm (const juce::File& file)
{
    return ! file.exists() || canBeOpened (file) || mend (file) ? file : juce::File();
}

} // namespace

bool isXmlHarmless (std::string_view text)
{
    // Our own texts have some hundred elements, and instructions in the first line only: the parser never gets past one
    // that stands before text. A letter that was cut off would lead it past the text's end.
    return std::count (text.begin(), text.end(), '<') <= 4000 && text.find ("<!DOCTYPE") == text.npos
           && text.find ("<?", text.find ('<') + 1) == text.npos
           && juce::CharPointer_UTF8::isValidString (text.data(), static_cast<int> (text.size()));
}

void setAside (const juce::File& file)
{
    const auto folder = file.getParentDirectory();
    auto copy = folder.getChildFile (file.getFileName() + ".damaged");
    for (int number = 2; copy.exists(); ++number)
    {
        if (copy.hasIdenticalContentTo (file))
            return;
        copy = folder.getChildFile (file.getFileName() + ".damaged" + juce::String (number));
    }

    if (file.copyFileTo (copy))
    {
        const std::lock_guard lock { copiesMutex };
        newCopies.add (copy);
    }
}

juce::Array<juce::File> takeNewCopies()
{
    const std::lock_guard lock { copiesMutex };
    return std::exchange (newCopies, {});
}

SafePropertiesFile::SafePropertiesFile (const juce::File& ownFile, const Options& fileOptions)
    : PropertiesFile (withoutHarm (ownFile), fileOptions)
{
    removeHarmfulValues();
}

void SafePropertiesFile::reload()
{
    if (withoutHarm (getFile()) != getFile())
        return;
    PropertiesFile::reload();
    removeHarmfulValues();
}

void SafePropertiesFile::removeHarmfulValues()
{
    // Values may hold XML themselves, which is parsed when it is asked for and at every save.
    const auto keys = getAllProperties().getAllKeys();
    for (const auto& key : keys)
        if (! isXmlHarmless (viewOf (getValue (key))))
            setAsideAndRemove (key);
}

void SafePropertiesFile::setAsideAndRemove (const juce::String& key)
{
    setAside (getFile());
    removeValue (key);
}

} // namespace wrenamp::platform

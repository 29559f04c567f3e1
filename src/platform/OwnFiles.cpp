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

/** Writes a file of properties anew from those that can still be read. */
bool mend (const juce::File& file, std::string_view text)
{
    setAside (file);

    constexpr std::string_view start = "<VALUE ";
    constexpr int mostValues = 200; // no file of ours has more than a few
    juce::XmlElement mended ("PROPERTIES");
    for (auto place = text.find (start); place != text.npos && mended.getNumChildElements() < mostValues;)
    {
        const auto next = text.find (start, place + 1);
        const auto piece = text.substr (place, next - place);
        if (isXmlHarmless (piece))
            if (auto value = juce::parseXML (juce::String::fromUTF8 (piece.data(), static_cast<int> (piece.size()))))
                mended.addChildElement (value.release());
        place = next;
    }
    return mended.writeTo (file);
}

/** The file, once its text can do no harm; no file when that cannot be reached. */
juce::File withoutHarm (const juce::File& file)
{
    const auto text = file.loadFileAsString();
    return text.isEmpty() || (text.trimStart().startsWithChar ('<') && isXmlHarmless (viewOf (text)))
                   || mend (file, viewOf (text))
               ? file
               : juce::File();
}

} // namespace

bool isXmlHarmless (std::string_view text)
{
    // Our own texts have some hundred elements. A letter that was cut off would lead the parser past the text's end.
    return std::count (text.begin(), text.end(), '<') <= 4000 && text.find ("<!DOCTYPE") == text.npos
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
    if (! isValidFile() && mend (ownFile, viewOf (ownFile.loadFileAsString())))
        reload();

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

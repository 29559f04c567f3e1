#include "engine/StateTree.h"

#include "engine/BinaryText.h"
#include "engine/ParameterIds.h"
#include "engine/ParameterLayout.h"
#include "platform/OwnFiles.h"
#include "platform/Utf8.h"
#include "tables/FactoryIrs.h"

#include <algorithm>
#include <charconv>
#include <cmath>
#include <cstdint>
#include <string_view>

namespace wrenamp
{
namespace
{

const juce::Identifier productKey { "product" };
const juce::Identifier chainKey { "chain" };
const juce::Identifier stateType { "state" };
const juce::Identifier embeddedIrsType { "EmbeddedIRs" };
const juce::Identifier irType { "IR" };
const juce::Identifier idKey { "id" };
const juce::Identifier valueKey { "value" };
const juce::Identifier dataKey { "data" };
const juce::Identifier takenKey { "taken" };

juce::ValueTree parameterIn (const juce::ValueTree& state, const char* id)
{
    return state.getChildWithProperty (idKey, juce::String (id));
}

void moveParameter (const juce::ValueTree& state, const char* id, int offset, double lowest, double highest)
{
    if (auto parameter = parameterIn (state, id); parameter.isValid())
        parameter.setProperty (
            valueKey, juce::jlimit (lowest, highest, static_cast<double> (parameter[valueKey]) + offset), nullptr);
}

/** Returns whether encoded binary data is as long as it claims. JUCE allocates the claimed size without a check. */
bool isAsLongAsStated (const juce::String& encoded)
{
    const auto size = encoded.upToFirstOccurrenceOf (".", false, false);
    return size.length() < 10 && size.containsOnly ("0123456789") && size.getIntValue() <= encoded.length();
}

/** Removes harmful attributes. Returns false when the element has more levels or attributes than any real state. */
bool makeHarmless (juce::XmlElement& element, int& attributesLeft, int level = 0)
{
    // JUCE searches all attributes of an element for each access. Elements of real states have a few dozen at most.
    const auto numAttributes = element.getNumAttributes();
    attributesLeft -= numAttributes;
    if (numAttributes > 1000 || attributesLeft < 0)
        return false;

    // A knob with a value of NaN or infinity could be neither drawn nor turned.
    if (element.hasTagName ("PARAM") && ! std::isfinite (element.getDoubleAttribute ("value")))
        element.removeAttribute ("value");

    for (int i = element.getNumAttributes(); --i >= 0;)
        if (const auto name = element.getAttributeName (i);
            name.startsWith ("base64:") && ! isAsLongAsStated (element.getAttributeValue (i)))
            element.removeAttribute (name);

    for (auto* child : element.getChildIterator())
        if (level > 16 || ! makeHarmless (*child, attributesLeft, level + 1))
            return false;
    return true;
}

/** The text of a state without its impulse responses, each of which is replaced by its number. JUCE's parser would copy
    their megabytes many times. */
struct TextWithoutIrs
{
    explicit TextWithoutIrs (std::string_view text)
    {
        constexpr std::string_view prefix = "<IR base64:data=\"";
        for (auto found = text.find (prefix); found != text.npos; found = text.find (prefix))
        {
            const auto start = found + prefix.size();
            const auto end = std::min (text.find ('"', start), text.size());
            if (auto bytes = binaryFromText (text.substr (start, end - start)))
            {
                shortText.append (text.substr (0, found)).append ("<IR taken=\"" + std::to_string (irs.size()));
                irs.push_back (std::move (*bytes));
            }
            else
            {
                shortText.append (text.substr (0, end)); // invalid data, which is left to JUCE's parser
            }
            text.remove_prefix (end);
        }
        shortText.append (text);
    }

    void putBackInto (const juce::ValueTree& tree) const
    {
        for (const auto& embedded : tree)
            for (auto ir : embedded)
                if (const int number = ir.getProperty (takenKey, -1);
                    embedded.hasType (embeddedIrsType) && number >= 0 && number < static_cast<int> (irs.size()))
                {
                    ir.setProperty (dataKey, irs[static_cast<std::size_t> (number)], nullptr);
                    ir.removeProperty (takenKey, nullptr);
                }
    }

    std::string shortText;
    std::vector<juce::MemoryBlock> irs;
};

/** Adds the keys of the user's impulse responses that the states in a tree name. */
void collectIrKeys (const juce::ValueTree& tree, juce::StringArray& keys)
{
    if (tree.hasType (stateType))
    {
        if (const auto key = tree[properties::cabIrUser].toString(); key.isNotEmpty())
            keys.addIfNotAlreadyThere (key);
        return;
    }

    for (const auto& child : tree)
        collectIrKeys (child, keys);
}

/** Replaces character references such as "&#1078;" by the characters themselves. JUCE writes all non-ASCII characters
    as references. When it parses one, it copies the whole value that it has read so far. */
std::string decodeCharacterReferences (std::string_view text)
{
    constexpr std::string_view prefix = "&#";
    std::string plain;
    for (auto found = text.find (prefix); found != text.npos; found = text.find (prefix))
    {
        plain.append (text.substr (0, found));
        text.remove_prefix (found + prefix.size());

        std::uint32_t codePoint = 0;
        const auto* end = std::from_chars (text.data(), text.data() + text.size(), codePoint).ptr;
        const auto length = static_cast<std::size_t> (end - text.data());
        const auto isSurrogate = codePoint >= 0xd800 && codePoint < 0xe000;
        if (codePoint < 0x80 || codePoint > 0x10ffff || isSurrogate || ! text.substr (length).starts_with (';'))
        {
            plain += prefix; // keep references to ASCII characters, such as quotes, and invalid ones
            continue;
        }

        plain += juce::String::charToString (static_cast<juce::juce_wchar> (codePoint)).toStdString();
        text.remove_prefix (length + 1);
    }
    return plain.append (text);
}

/** Returns whether JUCE can parse the text in a few seconds. JUCE also copies the value for each remaining reference,
    such as "&amp;". Line ends count as references, because the next save writes them as references. */
bool isQuicklyRead (std::string_view text)
{
    constexpr double mostBytesToCopy = 2e10; // one or two seconds; the largest real states need far less
    const auto needsNumber = [] (unsigned char c) { return c == '&' || c < ' '; };
    return static_cast<double> (std::count_if (text.begin(), text.end(), needsNumber))
               * static_cast<double> (text.size())
           < mostBytesToCopy;
}

/** Returns whether the root element is closed at the end of the text. JUCE also accepts a text that was cut off. */
bool isComplete (const std::string& text, const juce::XmlElement& root)
{
    const std::string_view parsed (text.c_str()); // without a closing zero, which the length may include
    const auto end = parsed.substr (0, parsed.find_last_not_of (" \t\r\n") + 1);
    return end.ends_with (root.getNumChildElements() == 0 ? std::string ("/>")
                                                          : "</" + root.getTagName().toStdString() + ">");
}

} // namespace

juce::ValueTree readStateUtf8 (std::string_view text)
{
    const TextWithoutIrs state (text);
    const auto shortText = decodeCharacterReferences (state.shortText);
    if (! platform::isXmlHarmless (shortText) || ! isQuicklyRead (shortText))
        return {};

    const auto xml = juce::parseXML (platform::textOf (shortText));
    int attributesLeft = 50000; // several times what the largest state has
    if (xml == nullptr || ! isComplete (shortText, *xml) || ! makeHarmless (*xml, attributesLeft))
        return {};

    const auto tree = juce::ValueTree::fromXml (*xml);
    state.putBackInto (tree);
    return tree;
}

bool isStateTree (const juce::ValueTree& tree)
{
    return tree.hasType (stateType)
           || (tree.hasType ("Workspace") && tree.getChildWithName ("Live").getChild (0).hasType (stateType));
}

void writeProductStamp (juce::ValueTree& tree, const Product& product)
{
    tree.setProperty (productKey, product.codeName, nullptr);
    tree.setProperty (chainKey, product.isBass() ? "bass" : "guitar", nullptr);
}

bool readProductStamp (const juce::ValueTree& tree, const Product& product)
{
    return (tree[chainKey].toString() == "bass") == product.isBass();
}

void stripProductStamp (juce::ValueTree& tree)
{
    tree.removeProperty (productKey, nullptr);
    tree.removeProperty (chainKey, nullptr);
}

void extractEmbeddedIrs (UserIrStore& store, juce::ValueTree& tree)
{
    for (int i = tree.getNumChildren(); --i >= 0;)
    {
        const auto embedded = tree.getChild (i);
        if (! embedded.hasType (embeddedIrsType))
            continue;

        for (const auto& ir : embedded)
            if (const auto* bytes = ir[dataKey].getBinaryData())
                store.add (*bytes);
        tree.removeChild (i, nullptr);
    }
}

void readInputTrimAndGate (juce::ValueTree tree, const Product& product)
{
    if (product.legacyInputOffsetKey == nullptr)
        return;

    const juce::Identifier key (product.legacyInputOffsetKey);
    if (tree.hasType (stateType) && tree.hasProperty (key))
    {
        const auto offset = static_cast<int> (tree[key]);
        moveParameter (tree, ids::inTrim, -offset, -24.0, 24.0);
        moveParameter (tree, ids::gateThreshold, -offset, -80.0, -10.0);
        tree.removeProperty (key, nullptr);
    }

    for (auto child : tree)
        readInputTrimAndGate (child, product);
}

void readCabinetState (juce::ValueTree tree)
{
    if (tree.hasType (stateType))
    {
        const auto opening = tree.hasProperty (properties::cabOpening) ? static_cast<int> (tree[properties::cabOpening])
                                                                       : factoryIrNames.indexOf ("DARK MATTER");
        auto cabIr = parameterIn (tree, ids::cabIr);
        if (juce::isPositiveAndBelow (opening, factoryIrNames.size()) && opening != openingCabIr && cabIr.isValid()
            && std::nearbyint (static_cast<double> (cabIr[valueKey])) == opening)
            cabIr.setProperty (valueKey, openingCabIr, nullptr);

        tree.setProperty (properties::cabOpening, openingCabIr, nullptr);
    }

    for (auto child : tree)
        readCabinetState (child);
}

void forgetOldDevices (juce::ValueTree tree)
{
    if (! tree.hasType (properties::ampChannels))
    {
        for (const auto& child : tree)
            forgetOldDevices (child);
        return;
    }

    constexpr std::size_t mostDevices = 200;
    std::vector<juce::ValueTree> devices (tree.begin(), tree.end());
    std::stable_sort (
        devices.begin(),
        devices.end(),
        [] (const auto& a, const auto& b)
        { return static_cast<int> (a[properties::channelTurn]) > static_cast<int> (b[properties::channelTurn]); });
    for (auto i = mostDevices; i < devices.size(); ++i)
        tree.removeChild (devices[i], nullptr);
}

// Writing

juce::String writePresetText (juce::ValueTree state, const UserIrStore& userIrs, const Product& product)
{
    if (const auto* bytes = findUserIrBytes (userIrs, state[properties::cabIrUser].toString()))
        state.appendChild ({ embeddedIrsType, {}, { { irType, { { dataKey, *bytes } } } } }, nullptr);

    writeProductStamp (state, product);
    return state.toXmlString();
}

std::size_t StateText::size() const noexcept
{
    auto size = start.size() + end.size();
    for (const auto& ir : irs)
        size += ir->size();
    return size;
}

void StateText::copyTo (char* destination) const noexcept
{
    const auto append = [&] (const std::string& piece)
    {
        std::copy (piece.begin(), piece.end(), destination);
        destination += piece.size();
    };

    append (start);
    for (const auto& ir : irs)
        append (*ir);
    append (end);
}

std::string StateText::join() const
{
    std::string text (size(), ' ');
    copyTo (text.data());
    return text;
}

StateText StateWriter::write (const juce::ValueTree& tree)
{
    juce::StringArray keys;
    collectIrKeys (tree, keys);

    StateText text;
    std::map<juce::String, std::shared_ptr<const std::string>> used;
    for (const auto& key : keys)
        if (const auto* bytes = findUserIrBytes (userIrs, key))
        {
            auto& element = used[key];
            element = encoded[key];
            if (element == nullptr)
                element = std::make_shared<const std::string> ("<IR base64:data=\"" + binaryToText (*bytes) + "\"/>");
            text.irs.push_back (element);
        }
    encoded = std::move (used); // drops the responses that no state names any more

    text.start = tree.toXmlString (juce::XmlElement::TextFormat().singleLine()).toStdString();
    if (text.irs.empty())
        return text;

    // Insert the responses into the finished text: in the XML tree they would be copied and escaped after every change.
    const auto end = text.start.rfind ("</" + tree.getType().toString().toStdString() + ">");
    text.end = "</EmbeddedIRs>" + text.start.substr (end);
    text.start.replace (end, std::string::npos, "<EmbeddedIRs>");
    return text;
}

} // namespace wrenamp

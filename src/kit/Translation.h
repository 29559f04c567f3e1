#pragma once

#include <juce_core/juce_core.h>

#include <initializer_list>
#include <span>
#include <string_view>

/** Translates the kit's texts to the user's language. The English texts in the code are the keys. */
namespace mossgate::appkit
{

struct LanguageTable
{
    /** Returns the translation of exactly this text, or nullptr. */
    const char* find (std::string_view english) const noexcept;

    std::string_view code;              // two lower-case letters
    std::span<const char* const> texts; // empty for English
};

/** Returns nullptr if there is no table for exactly this code. */
const LanguageTable* languageTable (std::string_view code) noexcept;

/** Returns the code of the table for a language name of the system, such as "pt_BR". Returns "en" if there is none. */
juce::String normaliseLanguage (const juce::String& systemName);

/** Returns the code of the user's language, which is read from the system only once. */
juce::String currentLanguage();

/** Returns the text in the user's language, or unchanged if it has no translation. fill() replaces its placeholders. */
juce::String tr (const char* text);
juce::String tr (const char* text, std::string_view language);

/** Tells which data the code-hosting service gets from a check for updates. "{site}" is its host. */
inline constexpr const char* codeHostCheckDetails =
    "The request goes to {site}, which sees your IP address and this product's name and version. Nothing reaches the "
    "maker, and the versions are compared here on your machine.";

struct Placeholder
{
    std::string_view key;
    juce::String value;
};

/** Replaces "{key}" by its value. A key without a value stays as it is. */
juce::String fill (const juce::String& text, std::initializer_list<Placeholder> values);

} // namespace mossgate::appkit

#pragma once

#include <juce_core/juce_core.h>

#include <initializer_list>
#include <span>
#include <string_view>

/** The kit's texts in the user's language. They stand in the code in English, which is also what finds them. */
namespace mossgate::appkit
{

struct LanguageTable
{
    /** The translation of exactly this text, or null. */
    const char* find (std::string_view english) const noexcept;

    std::string_view code;              // two lower-case letters
    std::span<const char* const> texts; // empty for English
};

/** Null when there is no table for exactly this code. */
const LanguageTable* languageTable (std::string_view code) noexcept;

/** The code of the table to use for a language as the system writes it, such as "pt_BR"; "en" when there is none. */
juce::String normaliseLanguage (const juce::String& systemName);

/** The user's language, as it was when this was first asked. */
juce::String currentLanguage();

/** The text in the user's language, or as it is. Fill in values after translating. */
juce::String tr (const char* text);
juce::String tr (const char* text, std::string_view language);

/** What a check for updates shows to the code-hosting service; "{site}" is its host. */
inline constexpr const char* codeHostCheckDetails =
    "The request goes to {site}, which sees your IP address and this product's name and version. Nothing reaches the "
    "maker, and the versions are compared here on your machine.";

struct Placeholder
{
    std::string_view key;
    juce::String value;
};

/** Puts the values in place of "{key}". What has no value stays as written. */
juce::String fill (const juce::String& text, std::initializer_list<Placeholder> values);

} // namespace mossgate::appkit

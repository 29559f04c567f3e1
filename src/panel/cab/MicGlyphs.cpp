#include "panel/cab/MicGlyphs.h"

#include "kit/Drawing.h"

#include <regex>

namespace cabir
{
namespace
{

constexpr auto opening =
    R"(<svg xmlns="http://www.w3.org/2000/svg" viewBox="0 0 36 96">)"
    R"(<g fill="none" stroke="#000000" stroke-width="1.4" stroke-linecap="round" stroke-linejoin="round">)";
constexpr auto closing = "</g></svg>";

/** SVG elements of each drawing, in a view box of 36 by 96. */
const std::map<std::string, std::string>& drawings()
{
    static const std::map<std::string, std::string> table {
        // A square-shouldered grille with slots, and a tapering body
        { "md421", R"(<path d="M18 1V14"/><path d="M14 14h8l2 44h-12z"/><path d="M12 58h12l3 8v20q0 6-9 6t-9-6V66z"/>
                      <path fill="#000000" fill-opacity="0.4" d="M9 72h18v14q0 6-9 6t-9-6z"/>
                      <path d="M13 72v17M18 72v20M23 72v17M13 24h10"/>)" },
        // A slim body, a collar, and a small round head
        { "sm57", R"(<path d="M18 1V12"/><path d="M14.5 12h7l2.5 52h-12z"/><path d="M12 64h12l1 10h-14z"/>
                     <path fill="#000000" fill-opacity="0.45" d="M11 74h14v11q0 7-7 7t-7-7z"/><path d="M11 79h14M14 20h8"/>)" },
        // A long cylinder with a slotted side and a mesh end
        { "re20", R"(<path d="M18 1V8"/><path d="M12 8h12v6h-12z"/><rect x="9" y="14" width="18" height="56" rx="2"/>
                     <path d="M13 22v40M18 22v40M23 22v40"/>
                     <path fill="#000000" fill-opacity="0.4" d="M8 70h20v16q0 6-10 6t-10-6z"/><path d="M8 78h20"/>)" },
        // A short body behind a wide round grille
        { "d112", R"(<path d="M18 1V22"/><path d="M14 22h8l4 28h-16z"/><path d="M10 50h16l5 12h-26z"/>
                     <path fill="#000000" fill-opacity="0.45" d="M5 62h26v14q0 16-13 16t-13-16z"/>
                     <path d="M5 70h26M12 62v26M18 62v30M24 62v26"/>)" },
        // A tapering body under a wedge-shaped basket
        { "u87", R"(<path d="M18 1V6"/><path d="M11 6h14l3 48h-20z"/><path d="M8 54h20v4h-20z"/>
                    <path fill="#000000" fill-opacity="0.4" d="M7 58h22l-3 28q-1 6-8 6t-8-6z"/>
                    <path d="M8 67h20M9 76h18M18 58v34"/><circle cx="18" cy="42" r="2.4"/>)" },
        // A long, straight body and a broad basket
        { "u47", R"(<path d="M18 1V6"/><rect x="8" y="6" width="20" height="56" rx="2"/><path d="M8 14h20M8 56h20"/>
                    <path fill="#000000" fill-opacity="0.45" d="M7 62h22v20q0 10-11 10t-11-10z"/>
                    <path d="M7 70h22M7 78h22M18 62v30"/>)" },
        // A tall ribbon case with a slotted window
        { "ribbon", R"(<path d="M18 1V8"/><path d="M15 8h6v12h-6z"/><rect x="9" y="20" width="18" height="72" rx="8"/>
                       <rect x="13" y="46" width="10" height="38" rx="4" fill="#000000" fill-opacity="0.4"/>
                       <path d="M13 54h10M13 61h10M13 68h10M13 75h10M9 38h18"/>)" },
        // A flat body that hangs in front of the speaker
        { "e906", R"(<path d="M18 1V14"/><path d="M15 14h6v12h-6z"/><path d="M9 26h18l2 30h-22z"/>
                     <rect x="6" y="56" width="24" height="36" rx="5" fill="#000000" fill-opacity="0.45"/>
                     <path d="M6 64h24M6 72h24M6 80h24M13 34h10"/>)" },
    };
    return table;
}

std::string svgOf (const std::string& name)
{
    if (const auto drawing = drawings().find (name); drawing != drawings().end())
        return opening + drawing->second + closing;

    const std::string solid = "-solid";
    if (name.size() <= solid.size() || ! name.ends_with (solid))
        return {};

    const auto base = svgOf (name.substr (0, name.size() - solid.size()));
    const auto opaque =
        std::regex_replace (base, std::regex (R"re((fill|stroke)-opacity="[^"]*")re"), "$1-opacity=\"1\"");
    return std::regex_replace (opaque, std::regex ("#ffffff"), "#000000");
}

} // namespace

const juce::Drawable* MicGlyphs::inColour (const std::string& name, juce::Colour colour)
{
    const auto [known, isNew] = glyphs.try_emplace ({ name, colour.getARGB() });
    if (isNew)
    {
        const auto drawing = juce::String (svgOf (name)).replace ("#000000", wrenamp::hexColour (colour));
        known->second = juce::Drawable::createFromImageData (drawing.toRawUTF8(), drawing.getNumBytesAsUTF8());
    }
    return known->second.get();
}

} // namespace cabir

#include "kit/FontFallback.h"

#if JUCE_MAJOR_VERSION >= 8

juce::Typeface::Ptr wrenamp::withFontFallback (juce::Typeface::Ptr typeface)
{
    return typeface; // JUCE 8 has its own font fallback
}

#else

#include "platform/SystemFonts.h"

#include <memory>
#include <unordered_map>
#include <utility>
#include <vector>

namespace wrenamp
{
namespace
{

using Letter = juce::juce_wchar;

/** A typeface, with a cache of the letters that it contains. */
struct CachedTypeface
{
    explicit CachedTypeface (juce::Typeface::Ptr source)
        : typeface (std::move (source)),
          missingShape (shapeOf (0x10ffff)),
          capitalHeight (shapeOf ('H').getBounds().getHeight())
    {
    }

    juce::Path shapeOf (Letter letter) const
    {
        juce::Array<int> glyphs;
        juce::Array<float> offsets;
        juce::Path shape;
        typeface->getGlyphPositions (juce::String::charToString (letter), glyphs, offsets);
        if (! glyphs.isEmpty())
            typeface->getOutlineForGlyph (glyphs.getFirst(), shape);
        return shape;
    }

    bool has (Letter letter)
    {
        const auto [entry, isNew] = known.try_emplace (letter, true);
        auto& isContained = entry->second;
        if (isNew) // all letters that the font lacks have the same shape
            isContained = juce::CharacterFunctions::isWhitespace (letter) || ! (shapeOf (letter) == missingShape);
        return isContained;
    }

    const juce::Typeface::Ptr typeface;
    const juce::Path missingShape;
    const float capitalHeight;
    std::unordered_map<Letter, bool> known;
};

/** The fallback fonts of the system. Each font is loaded when a letter needs it for the first time. */
class FallbackFonts final : private juce::DeletedAtShutdown
{
public:
    ~FallbackFonts() override { clearSingletonInstance(); }

    /** Returns the index of a font that contains the letter, or -1. */
    int find (Letter letter)
    {
        const auto [entry, isNew] = known.try_emplace (letter, -1);
        auto& index = entry->second;
        if (isNew)
            index = search (letter);
        return index;
    }

    CachedTypeface& operator[] (int index) { return *fonts[static_cast<std::size_t> (index)]; }

    JUCE_DECLARE_SINGLETON_SINGLETHREADED_MINIMAL (FallbackFonts)

private:
    int search (Letter letter)
    {
        for (std::size_t index = 0; index < fonts.size(); ++index)
            if (fonts[index]->has (letter))
                return static_cast<int> (index);

        const auto font = platform::fontWith (letter);
        if (font.isEmpty())
            return -1;
        auto found =
            std::make_unique<CachedTypeface> (juce::Typeface::createSystemTypefaceFor (font.getData(), font.getSize()));
        if (! found->has (letter))
            return -1;
        fonts.push_back (std::move (found));
        return static_cast<int> (fonts.size()) - 1;
    }

    std::vector<std::unique_ptr<CachedTypeface>> fonts;
    std::unordered_map<Letter, int> known;
};

JUCE_IMPLEMENT_SINGLETON (FallbackFonts)

/** A typeface with fallback fonts. Each glyph number contains the index of a font in its upper bits, and the number of
    the glyph in that font in its lower bits. */
class TypefaceWithFallback final : public juce::Typeface
{
public:
    explicit TypefaceWithFallback (const juce::Typeface::Ptr& typeface)
        : Typeface (typeface->getName(), typeface->getStyle()), own (typeface)
    {
    }

    float getAscent() const override { return own.typeface->getAscent(); }
    float getDescent() const override { return own.typeface->getDescent(); }
    float getHeightToPointsFactor() const override { return own.typeface->getHeightToPointsFactor(); }

    float getStringWidth (const juce::String& text) override
    {
        juce::Array<int> glyphs;
        juce::Array<float> offsets;
        getGlyphPositions (text, glyphs, offsets);
        return offsets.getLast();
    }

    void getGlyphPositions (const juce::String& text, juce::Array<int>& glyphs, juce::Array<float>& offsets) override
    {
        if (ownLettersSuffice (text))
            return own.typeface->getGlyphPositions (text, glyphs, offsets);

        // A single letter in another font looks like a mistake, so use the fallback font for the whole word.
        offsets.add (0.0f);
        juce::String run;
        auto runFont = ownFont, wordFont = ownFont;
        auto wasSpace = true;
        for (auto letter = text.getCharPointer(); ! letter.isEmpty(); ++letter)
        {
            const auto isSpace = letter.isWhitespace();
            if (isSpace || wasSpace)
                wordFont = fontForWord (letter);
            wasSpace = isSpace;

            const auto font = at (wordFont).has (*letter) ? wordFont : fontFor (*letter);
            if (font != runFont)
                addRun (std::exchange (run, {}), runFont, glyphs, offsets);
            runFont = font;
            run += *letter;
        }
        addRun (run, runFont, glyphs, offsets);
    }

    bool getOutlineForGlyph (int glyph, juce::Path& shape) override
    {
        const auto font = glyph >> letterBits;
        if (! at (font).typeface->getOutlineForGlyph (glyph & letterMask, shape))
            return false;
        shape.applyTransform (juce::AffineTransform::scale (scaleOf (font)));
        return true;
    }

    juce::EdgeTable* getEdgeTableForGlyph (int glyph, const juce::AffineTransform& transform, float fontHeight) override
    {
        const auto font = glyph >> letterBits;
        return at (font).typeface->getEdgeTableForGlyph (
            glyph & letterMask, juce::AffineTransform::scale (scaleOf (font)).followedBy (transform), fontHeight);
    }

private:
    static constexpr int ownFont = 0;     // the fallback fonts follow
    static constexpr int letterBits = 21; // JUCE's glyph numbers are Unicode code points
    static constexpr int letterMask = (1 << letterBits) - 1;

    bool ownLettersSuffice (const juce::String& text)
    {
        for (const auto letter : text)
            if (! own.has (letter))
                return false;
        return true;
    }

    CachedTypeface& at (int font) { return font == ownFont ? own : (*FallbackFonts::getInstance())[font - 1]; }

    int fontFor (Letter letter) { return own.has (letter) ? ownFont : FallbackFonts::getInstance()->find (letter) + 1; }

    int fontForWord (juce::String::CharPointerType letter)
    {
        for (; ! letter.isEmpty() && ! letter.isWhitespace(); ++letter)
            if (const auto font = fontFor (*letter); font != ownFont)
                return font;
        return ownFont;
    }

    /** Returns the scale at which the font's capitals are as high as those of our own typeface. */
    float scaleOf (int font)
    {
        const auto height = at (font).capitalHeight;
        return height > 0.0f ? own.capitalHeight / height : 1.0f;
    }

    void addRun (const juce::String& run, int font, juce::Array<int>& glyphs, juce::Array<float>& offsets)
    {
        juce::Array<int> runGlyphs;
        juce::Array<float> runOffsets;
        at (font).typeface->getGlyphPositions (run, runGlyphs, runOffsets);
        const auto start = offsets.getLast();
        for (int i = 0; i < runGlyphs.size(); ++i)
        {
            glyphs.add (runGlyphs[i] | (font << letterBits));
            offsets.add (start + runOffsets[i + 1] * scaleOf (font));
        }
    }

    CachedTypeface own;
};

} // namespace

juce::Typeface::Ptr withFontFallback (juce::Typeface::Ptr typeface)
{
    // If no font is installed, JUCE returns a typeface without a name, which can't be used.
    if (typeface == nullptr || typeface->getName().isEmpty())
        return typeface;
    return new TypefaceWithFallback (typeface);
}

} // namespace wrenamp

#endif

#pragma once

#include <cstdint>
#include <functional>
#include <string>
#include <vector>

/** Drawing interface of the cabinet sketches, independent of JUCE. Colours are ARGB values, lengths are pixels. */
namespace cabir::ui
{

using String = std::string; // UTF-8
using Colour = std::uint32_t;

struct Point
{
    float x = 0.0f;
    float y = 0.0f;
};

struct Area
{
    float x = 0.0f;
    float y = 0.0f;
    float width = 0.0f;
    float height = 0.0f;

    Point centre() const noexcept { return { x + width / 2.0f, y + height / 2.0f }; }
};

struct Gradient
{
    Colour colour1 = 0;
    Point point1;
    Colour colour2 = 0;
    Point point2;
    bool radial = false;
};

struct PathSegment
{
    enum Kind
    {
        moveTo,
        lineTo,
        arc
    };

    Kind kind = moveTo;
    Point point; // the centre of an arc
    float radiusX = 0.0f;
    float radiusY = 0.0f;
    float rotation = 0.0f; // of the ellipse; angles are radians
    float startAngle = 0.0f;
    float endAngle = 0.0f;
    bool startsSubPath = false;
};

struct Stroke
{
    float thickness = 1.0f;
    int joint = 0;  // 0 mitred, 1 curved, 2 bevelled
    int endCap = 0; // 0 butt, 1 square, 2 rounded
};

class Graphics
{
public:
    virtual ~Graphics() = default;

    virtual void setColour (Colour) = 0;
    virtual void setGradient (const Gradient&) = 0;
    virtual void fillRect (Area) = 0;
    virtual void fillRoundedRect (Area, float corner) = 0;
    virtual void strokeRoundedRect (Area, float corner, float thickness) = 0;
    virtual void drawLine (float x1, float y1, float x2, float y2, float thickness) = 0;
    virtual void fillEllipse (Area) = 0;
    virtual void strokeEllipse (Area, float thickness) = 0;
    virtual void strokePath (const std::vector<PathSegment>&, Stroke) = 0;
    virtual void clip (int x, int y, int width, int height) = 0;
    virtual void save() = 0;
    virtual void restore() = 0;
    virtual void drawText (const String&, Area, float fontHeight, int justification, float tracking) = 0;

    /** Draws a named glyph, rotated about the pivot. Unknown names draw nothing. */
    virtual void drawSvg (const String& name, Colour, Area, float rotation, Point pivot) = 0;
};

/** Colours of a drawing, and functions that measure its text. */
struct Look
{
    Colour accent = 0xffff8a3d; // microphone a
    Colour violet = 0xff9778ff; // speakers
    Colour lilac = 0xffb9a6ff;  // microphone b, and the horn while it is on
    Colour panel = 0xff111119;
    Colour raised = 0xff15151f;
    Colour well = 0xff050509;
    Colour faint = 0x1f9778ff;
    Colour outline = 0x3d9778ff;
    Colour text = 0xffece9f6;
    Colour textDim = 0xffa6a2bd;
    Colour textMuted = 0xff6f6b86; // the horn while it is off

    std::function<float (const String&, float fontHeight, float tracking)> measure =
        [] (const String& line, float fontHeight, float tracking)
    { return static_cast<float> (line.size()) * fontHeight * (0.6f + tracking); };
    std::function<float (float fontHeight)> ascent = [] (float fontHeight) { return fontHeight * 0.8f; };
};

} // namespace cabir::ui

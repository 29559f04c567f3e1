#include "panel/cab/IrWaveView.h"

#include "kit/Tell.h"
#include "panel/block/FrequencyScale.h"

#include <algorithm>
#include <array>
#include <cmath>

namespace mossgate::appkit
{
namespace
{

using wrenamp::tell;

const juce::Colour lineColour { 0xff7c4dff };

constexpr std::size_t numBins = 512;
constexpr float floorDb = -48.0f;
constexpr float lowestHz = 20.0f; // the left edge
constexpr float reach = 14.0f;    // of a cut's handle
constexpr float slopeStep = 28.0f;
constexpr double shortestWindowMs = 20.0;
constexpr std::array<double, 5> marksMs { 25.0, 50.0, 100.0, 200.0, 500.0 };

/** 0 at the floor, 1 at full level. */
float levelHeight (float db)
{
    return std::clamp (1.0f - db / floorDb, 0.0f, 1.0f);
}

/** Whether a time line belongs into a window of this length: neither outside nor at its very left. */
bool isMarked (double ms, double windowMs)
{
    return ms < windowMs && windowMs < 10.0 * ms;
}

float cutGain (const IrWaveView::Cut& cut, float ratio)
{
    return cut.on ? 1.0f / std::sqrt (1.0f + std::pow (ratio, static_cast<float> (cut.slope) / 3.0f)) : 1.0f;
}

} // namespace

IrWaveView::IrWaveView() : overview (numBins)
{
    setOpaque (true);
}

IrWaveView::~IrWaveView()
{
    if (held != Handle::none)
        tell (handOn (held).letGo);
}

void IrWaveView::setIrBytes (const juce::MemoryBlock* file)
{
    envelope = file == nullptr ? IrEnvelope() : IrEnvelope (*file);
    if (envelope.isEmpty())
        stopTimer();
    rebuildOverview();
    setTitle (envelope.isEmpty() ? "No IR" : envelope.longInfo);
    redraw();
}

void IrWaveView::setCuts (Cut newHighPass, Cut newLowPass)
{
    change (highPass, newHighPass);
    change (lowPass, newLowPass);
}

void IrWaveView::setTrim (Trim newTrim)
{
    change (trim, newTrim);

    // A preset or an undo step may have put the trim point where the window does not reach.
    if (trim.on && held != Handle::trim && trim.fraction * lengthMs() > windowMs (targetMarkerMs))
        zoomToTrim();
}

// --- The window of time ---

/** The length of the window that a marker stands for. */
double IrWaveView::windowMs (double marker) const
{
    return marker > 0.0 ? std::min (marker, lengthMs()) : lengthMs();
}

double IrWaveView::shownMs() const
{
    return windowMs (shownMarkerMs);
}

void IrWaveView::setTrimMarker (double ms)
{
    targetMarkerMs = ms > 0.0 && ms < lengthMs() ? std::max (ms, shortestWindowMs) : 0.0;
    if (windowMs (targetMarkerMs) == shownMs())
        shownMarkerMs = targetMarkerMs;
    else
        startTimerHz (60);
}

void IrWaveView::zoomToTrim()
{
    setTrimMarker (std::max (2.0 * trim.fraction * lengthMs(), shortestWindowMs));
}

float IrWaveView::shortestTrim() const
{
    return lengthMs() > 0.0 ? std::max (0.0001f, static_cast<float> (2.0 / lengthMs())) : 0.001f;
}

void IrWaveView::timerCallback()
{
    const auto target = windowMs (targetMarkerMs);
    const auto next = shownMs() * std::pow (target / shownMs(), 0.06);
    if (envelope.isEmpty() || std::abs (std::log (target / next)) < 0.01)
        return arrive();

    shownMarkerMs = next < lengthMs() ? next : 0.0;
    rebuildOverview();
    redraw();
}

void IrWaveView::arrive()
{
    stopTimer();
    shownMarkerMs = targetMarkerMs;
    rebuildOverview();
    redraw();
}

void IrWaveView::redraw()
{
    ground.forget();
    response.forget();
    repaint();
}

void IrWaveView::rebuildOverview()
{
    if (! envelope.isEmpty())
        envelope.overview (shownMarkerMs, overview);
}

// --- Places ---

float IrWaveView::xOfTime (double ms) const
{
    return static_cast<float> (getWidth() * ms / std::max (shownMs(), 1.0));
}

float IrWaveView::trimX() const
{
    return std::min (xOfTime (trim.fraction * lengthMs()), static_cast<float> (getWidth()));
}

float IrWaveView::xOfHz (float hz) const
{
    // A cut may stand at 0 Hz.
    return wrenamp::placeOf (std::max (hz, lowestHz), getLocalBounds().toFloat());
}

float IrWaveView::hzAt (float x) const
{
    return static_cast<float> (wrenamp::frequencyAt (x / static_cast<float> (std::max (getWidth(), 1))));
}

float IrWaveView::curveY (float hz) const
{
    const auto gain = cutGain (highPass, highPass.hz / hz) * cutGain (lowPass, hz / std::max (lowPass.hz, lowestHz));
    return static_cast<float> (getHeight()) * (1.3f - 0.68f * gain);
}

// --- Hands ---

IrWaveView::Handle IrWaveView::handleAt (float x) const
{
    if (envelope.isEmpty())
        return Handle::none;
    if (highPass.on && std::abs (x - xOfHz (highPass.hz)) <= reach)
        return Handle::highPass;
    if (lowPass.on && std::abs (x - xOfHz (lowPass.hz)) <= reach)
        return Handle::lowPass;
    return trim.on && trim.manual ? Handle::trim : Handle::none;
}

void IrWaveView::setHover (Handle handle)
{
    change (hover, handle);
}

const IrWaveView::Hand& IrWaveView::handOn (Handle handle) const
{
    return handle == Handle::trim ? trimHand : handle == Handle::highPass ? highPassHand : lowPassHand;
}

void IrWaveView::mouseMove (const juce::MouseEvent& event)
{
    setHover (handleAt (event.position.x));
}

void IrWaveView::mouseExit (const juce::MouseEvent&)
{
    setHover (Handle::none);
}

void IrWaveView::mouseDown (const juce::MouseEvent& event)
{
    if (event.mods.isPopupMenu())
        return tell (onMenu);

    held = handleAt (event.position.x);
    if (held == Handle::none)
        return;
    slopeY = event.position.y;
    tell (handOn (held).take);
    mouseDrag (event);
}

void IrWaveView::mouseDrag (const juce::MouseEvent& event)
{
    if (held == Handle::trim)
        return dragTrim (event.position.x, event.mods.isCommandDown());
    if (held == Handle::none)
        return;

    const auto& hand = handOn (held);
    if (const auto steps = static_cast<int> ((event.position.y - slopeY) / slopeStep); steps != 0)
    {
        slopeY += slopeStep * static_cast<float> (steps);
        tell (hand.steepen, steps);
    }
    tell (hand.move, hzAt (event.position.x));
}

void IrWaveView::mouseUp (const juce::MouseEvent& event)
{
    const auto released = std::exchange (held, Handle::none);
    setHover (handleAt (event.position.x));
    if (released == Handle::none)
        return;
    if (released == Handle::trim)
        zoomToTrim();
    redraw();
    tell (handOn (released).letGo);
}

/** The time line that the pointer is near to, or else the fraction itself. */
float IrWaveView::snapped (float fraction, float x) const
{
    auto nearest = 19.0f;
    for (const auto mark : marksMs)
        if (const auto distance = std::abs (x - xOfTime (mark)); isMarked (mark, shownMs()) && distance <= nearest)
        {
            nearest = distance;
            fraction = static_cast<float> (mark / lengthMs());
        }
    return fraction;
}

void IrWaveView::dragTrim (float x, bool free)
{
    const auto length = lengthMs();
    const auto place = x / static_cast<float> (std::max (getWidth(), 1));
    auto fraction = static_cast<float> (place * shownMs() / length);
    if (! free)
        fraction = snapped (fraction, x);
    fraction = std::clamp (fraction, shortestTrim(), 1.0f);
    if (std::abs (fraction - trim.fraction) < 0.0001f)
        return;

    // The window follows a trim point that comes near one of its ends.
    const auto part = fraction * length;
    const auto window = windowMs (targetMarkerMs);
    if (part < 0.2 * window)
        setTrimMarker (std::max (part / 0.2, shortestWindowMs));
    else if (part > 0.8 * window)
        setTrimMarker (part / 0.8);

    trim.fraction = fraction;
    redraw();
    tell (trimHand.move, fraction);
}

// --- Picture ---

void IrWaveView::paint (juce::Graphics& g)
{
    const auto area = getLocalBounds().toFloat();
    ground.draw (g, *this, [this] (auto& painter) { paintGround (painter); });
    if (envelope.isEmpty())
    {
        g.setColour (juce::Colour (0xff3a3a40));
        g.setFont (14.0f);
        g.drawText ("No IR", area, juce::Justification::centred);
        return;
    }

    if (isEnabled() && paintBackground)
        paintBackground (g, area);
    response.draw (g, *this, [this] (auto& painter) { paintResponse (painter); });

    g.setColour (juce::Colour (0xffb0b0b0));
    g.setFont (12.0f);
    g.drawFittedText (shortInfo ? envelope.shortInfo : envelope.longInfo,
                      getLocalBounds().withWidth (infoWidth > 0 ? infoWidth : getWidth()).reduced (8),
                      juce::Justification::bottomLeft,
                      1,
                      0.7f);

    if (! isEnabled())
        g.fillAll (juce::Colour (0xa8141417));
}

void IrWaveView::paintGround (juce::Graphics& g) const
{
    const auto area = getLocalBounds().toFloat();
    g.setGradientFill (juce::ColourGradient::vertical (juce::Colour (0xff191920), juce::Colour (0xff101013), area));
    g.fillRect (area.expanded (1.0f)); // the pixels that it shares with what is beside it as well
    if (! envelope.isEmpty())
        paintGuides (g);
}

void IrWaveView::paintResponse (juce::Graphics& g) const
{
    paintEnvelope (g);
    if (trim.manual)
        paintTrim (g);
    if (highPass.on || lowPass.on)
        paintCuts (g);
}

/** What the hand reads while it moves a handle lies over the cabinet's drawing. */
void IrWaveView::paintOverChildren (juce::Graphics& g)
{
    if (isEnabled())
        paintReadout (g);
}

void IrWaveView::paintGuides (juce::Graphics& g) const
{
    const auto width = static_cast<float> (getWidth());
    const auto height = static_cast<float> (getHeight());
    const auto middle = height / 2.0f;

    g.setColour (wrenamp::theme::guide);
    g.fillRect (0.0f, middle - 0.5f, width, 1.0f);

    g.setFont (9.0f);
    for (const auto db : { -12, -24, -36 })
    {
        const auto offset = 0.46f * height * levelHeight (static_cast<float> (db));
        g.setColour (wrenamp::theme::faintGuide);
        g.fillRect (0.0f, middle - offset - 0.5f, width, 1.0f);
        g.fillRect (0.0f, middle + offset - 0.5f, width, 1.0f);
        g.setColour (wrenamp::theme::guideText);
        g.drawText (juce::String (db),
                    juce::Rectangle<float> (width - 26.0f, middle - offset - 6.0f, 24.0f, 12.0f),
                    juce::Justification::centredRight,
                    false);
    }

    g.setFont (9.5f);
    for (const auto mark : marksMs)
    {
        if (! isMarked (mark, shownMs()))
            continue;
        const auto x = xOfTime (mark);
        g.setColour (juce::Colour (0x30ffffff));
        g.fillRect (x - 0.5f, 0.0f, 1.0f, height);
        g.setColour (juce::Colour (0xaab2b2ba));
        const auto isAtEdge = x + 22.0f > width; // the number would be cut off behind the line
        g.drawText (juce::String (juce::roundToInt (mark)),
                    juce::Rectangle<float> (isAtEdge ? x - 34.0f : x + 2.0f, 1.0f, 32.0f, 11.0f),
                    isAtEdge ? juce::Justification::topRight : juce::Justification::topLeft,
                    false);
    }
}

void IrWaveView::paintEnvelope (juce::Graphics& g) const
{
    const auto middle = static_cast<float> (getHeight()) / 2.0f;
    const auto trimmed = trimX();
    juce::RectangleList<float> heard, cutOff;
    for (std::size_t i = 0; i < numBins; ++i)
    {
        const auto x = static_cast<float> (getWidth()) * static_cast<float> (i) / static_cast<float> (numBins);
        const auto height = 0.46f * static_cast<float> (getHeight())
                            * levelHeight (juce::Decibels::gainToDecibels (overview[i], floorDb));
        (x <= trimmed ? heard : cutOff).addWithoutMerging ({ x - 0.5f, middle - height, 1.0f, 2.0f * height });
    }
    g.setColour (lineColour.withAlpha (0.85f));
    g.fillRectList (heard);
    g.setColour (juce::Colour (0x33ffffff));
    g.fillRectList (cutOff);
}

void IrWaveView::paintTrim (juce::Graphics& g) const
{
    const auto width = static_cast<float> (getWidth());
    const auto height = static_cast<float> (getHeight());
    if (trim.fraction < 0.999f)
    {
        g.setColour (juce::Colour (0x73000000));
        g.fillRect (trimX(), 0.0f, width - trimX(), height);
    }

    const auto x = juce::jlimit (4.0f, std::max (width - 4.0f, 4.0f), trimX());
    g.setColour (lineColour.withAlpha (0.8f));
    g.fillRect (x - 0.75f, 0.0f, 1.5f, height);
    if (! trim.on)
        return;

    g.setColour (lineColour);
    g.fillRoundedRectangle (x - 6.0f, height / 2.0f - 20.0f, 12.0f, 40.0f, 3.0f);
    g.setColour (juce::Colour (0xcc141417));
    for (const auto grip : { -2.5f, 0.0f, 2.5f })
        g.fillRect (x + grip - 0.5f, height / 2.0f - 8.0f, 1.0f, 16.0f);
}

void IrWaveView::paintCuts (juce::Graphics& g) const
{
    const auto bottom = 1.3f * static_cast<float> (getHeight());
    juce::Path curve;
    for (int x = 0; x <= getWidth(); ++x)
    {
        const juce::Point<float> point (static_cast<float> (x), curveY (hzAt (static_cast<float> (x))));
        if (x == 0)
            curve.startNewSubPath (point);
        else
            curve.lineTo (point);
    }

    auto area = curve;
    area.lineTo (static_cast<float> (getWidth()), bottom);
    area.lineTo (0.0f, bottom);
    area.closeSubPath();
    g.setGradientFill (juce::ColourGradient::vertical (
        wrenamp::theme::violet.withAlpha (0.4f), wrenamp::theme::violet.withAlpha (0.0f), getLocalBounds().toFloat()));
    g.fillPath (area);

    for (const auto& [alpha, width] : { std::pair { 0.12f, 5.0f }, { 0.22f, 2.5f }, { 1.0f, 1.5f } })
    {
        g.setColour (lineColour.withAlpha (alpha));
        g.strokePath (curve, { width, juce::PathStrokeType::curved, juce::PathStrokeType::rounded });
    }

    paintCut (g, highPass, Handle::highPass, wrenamp::theme::orange);
    paintCut (g, lowPass, Handle::lowPass, wrenamp::theme::violet);
}

void IrWaveView::paintCut (juce::Graphics& g, const Cut& cut, Handle handle, juce::Colour colour) const
{
    if (! cut.on)
        return;
    constexpr float dashes[] = { 5.0f, 4.0f };
    const auto x = xOfHz (cut.hz);
    g.setColour (colour.withAlpha (held == handle || hover == handle ? 1.0f : 0.65f));
    g.drawDashedLine ({ x, 2.0f, x, static_cast<float> (getHeight()) - 2.0f }, dashes, 2);
}

void IrWaveView::paintReadout (juce::Graphics& g) const
{
    const auto width = static_cast<float> (getWidth());
    const auto height = static_cast<float> (getHeight());
    juce::String text;
    juce::Point<float> anchor;
    switch (held == Handle::none ? hover : held)
    {
    case Handle::none:
        return;
    case Handle::trim:
        text = juce::String (juce::roundToInt (trim.fraction * lengthMs())) + " ms";
        anchor = { juce::jlimit (4.0f, std::max (width - 4.0f, 4.0f), trimX()), height / 2.0f - 8.0f };
        break;
    case Handle::highPass:
        text = juce::String (juce::roundToInt (highPass.hz)) + " Hz";
        anchor = { xOfHz (highPass.hz), curveY (std::max (highPass.hz, lowestHz)) };
        break;
    case Handle::lowPass:
        text = juce::String (lowPass.hz / 1000.0f, 1) + " kHz";
        anchor = { xOfHz (lowPass.hz), curveY (lowPass.hz) };
        break;
    }

    const auto bubbleWidth = static_cast<float> (text.length()) * 7.0f + 12.0f;
    const auto half = bubbleWidth / 2.0f;
    const auto x = juce::jlimit (half, std::max (width - half, half), anchor.x);
    const auto y = juce::jlimit (9.0f, std::max (height - 9.0f, 9.0f), anchor.y - 16.0f);
    const juce::Rectangle<float> bubble (x - half, y - 8.0f, bubbleWidth, 16.0f);
    g.setColour (juce::Colour (0xdd0e0e12));
    g.fillRoundedRectangle (bubble, 3.0f);
    g.setColour (lineColour.withAlpha (0.95f));
    g.setFont (11.0f);
    g.drawText (text, bubble, juce::Justification::centred, false);
}

} // namespace mossgate::appkit

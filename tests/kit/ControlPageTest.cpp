#include "kit/BlockFrame.h"
#include "kit/CabinetSlots.h"
#include "kit/ChannelLever.h"
#include "kit/DragRuler.h"
#include "kit/Drawing.h"
#include "kit/GripEditor.h"
#include "kit/Knob.h"
#include "kit/LatchKey.h"
#include "kit/Rails.h"
#include "kit/ToggleSwitch.h"
#include "kit/VSwitch.h"
#include "kit/VoicingSelector.h"
#include "kit/ZoneSwitch.h"
#include "support/Picture.h"
#include "tables/Palette.h"

#include <gtest/gtest.h>

namespace wrenamp
{
namespace
{

/** A block that lays its controls where the page wants them. */
class Block final : public BlockFrame
{
public:
    Block (juce::Component& page, const juce::String& name, int scheme, juce::Rectangle<int> bounds)
        : BlockFrame (name, scheme)
    {
        page.addAndMakeVisible (this);
        setBounds (bounds);
    }

    ~Block() override { controls.clear(); }

    template <typename Control, typename... Arguments>
    Control& add (juce::Rectangle<int> bounds, Arguments&&... arguments)
    {
        auto* control = new Control (std::forward<Arguments> (arguments)...);
        controls.add (control);
        addAndMakeVisible (control);
        control->setBounds (bounds);
        return *control;
    }

    void setHeader (VoicingSelector& selector)
    {
        const auto area = titleArea();
        selector.setBounds (area.withSizeKeepingCentre (std::min (selector.preferredWidth(), area.getWidth()), 20));
        headerNotch = selector.getBounds();
    }

    juce::OwnedArray<juce::Component> controls;
};

Knob& addKnob (
    Block& block, juce::Rectangle<int> bounds, const juce::String& label, juce::Colour colour, int steps, double value)
{
    auto& knob = block.add<Knob> (bounds, label, colour, steps);
    knob.setRange (0.0, 10.0);
    knob.setValue (value);
    return knob;
}

ToggleSwitch& addToggle (
    Block& block, juce::Rectangle<int> bounds, const juce::String& caption, const juce::StringArray& options, int index)
{
    auto& toggle = block.add<ToggleSwitch> (bounds);
    toggle.setCaption (caption);
    toggle.setOptions (options);
    toggle.setIndex (index);
    return toggle;
}

/** A level column with its trim, as the panels build it. */
struct LevelColumn final : juce::Component
{
    LevelColumn (bool isHot, float db, float trim) : hot (isHot), levelDb (db), trimDb (trim) {}

    void paint (juce::Graphics& g) override
    {
        const auto area = getLocalBounds().toFloat();
        g.setColour (theme::bezel);
        g.fillRoundedRectangle (area, 5.0f);
        const auto bar = area.reduced (8.0f, 2.0f);
        drawMeterFill (g, hot, bar, bar.getBottom() - bar.getHeight() * (levelDb + 80.0f) / 80.0f);
        const auto text = (trimDb > 0.0f ? "+" : "") + juce::String (trimDb, 1);
        drawValueTag (g, text, theme::orange, trimDb > 0.0f, area, area.getCentreY() - trimDb * 4.0f, 11.0f);
    }

    bool hot;
    float levelDb, trimDb;
};

class ControlPage final : public juce::Component
{
public:
    ControlPage()
    {
        setSize (1100, 640);
        fillAmp();
        fillDelay();
        fillReverb();
        fillSwitches();
        fillLevels();
    }

    void paint (juce::Graphics& g) override { g.fillAll (theme::ground); }

    Block amp { *this, "Amp", BlockFrame::device, { 16, 12, 700, 300 } };
    Block delay { *this, "Delay", BlockFrame::effect, { 16, 324, 344, 190 } };
    Block reverb { *this, "Reverb", BlockFrame::effect, { 372, 324, 344, 190 } };
    Block switches { *this, "Switches", BlockFrame::effect, { 728, 12, 356, 300 } };
    Block levels { *this, "Cab", BlockFrame::device, { 728, 324, 356, 304 } };
    Block rest { *this, "Selectors", BlockFrame::effect, { 16, 526, 700, 102 } };

private:
    void fillAmp()
    {
        auto& device = amp.add<VoicingSelector> ({});
        device.setItems ({ { "Brown Deluxe 1962", 3 } });
        device.fontHeight = 14.0f;
        device.boxed = false;
        amp.setHeader (device);

        auto& gain = addKnob (amp, { 24, 40, 150, 160 }, "Gain", theme::orange, 11, 7.0);
        gain.levelArc = true;
        gain.labelFontHeight = 13.0f;
        gain.labelHeight = 16;
        addKnob (amp, { 190, 40, 84, 95 }, "Bass", theme::orange, 0, 5.0);
        addKnob (amp, { 282, 40, 84, 95 }, "Middle", theme::violet, 11, 3.4);
        addKnob (amp, { 374, 40, 84, 95 }, "Treble", theme::orange, 5, 10.0);
        addKnob (amp, { 190, 145, 84, 95 }, "Presence", theme::orange, 11, 0.0);
        addKnob (amp, { 282, 145, 84, 95 }, "Depth", theme::driveGreen, 0, 8.3).showValueRow();
        addKnob (amp, { 374, 145, 84, 95 }, "Master", theme::orange, 11, 6.0).showValueRow();

        auto& lever = amp.add<ChannelLever> ({ 480, 40, 190, 120 }, 4);
        lever.setLabels ({ "Clean", "Crunch", "Lead", "A channel with a long name" });
        lever.confirm (1);

        auto& boost = amp.add<LatchKey> ({ 480, 176, 170, 26 }, "Boost");
        boost.secondLabelWidth = 24.0f;
        boost.setSecondLabel ("+3");
        boost.setLatched (true);
        auto& bright = amp.add<LatchKey> ({ 480, 208, 110, 26 }, "Bright");
        bright.setLatched (false);
        auto& key = amp.add<LatchKey> ({ 480, 240, 170, 26 }, "Boost");
        key.secondLabelWidth = 24.0f;
        key.setSecondLabel ("-3");
    }

    void fillKnobs (Block& block)
    {
        addKnob (block, { 20, 34, 60, 140 }, "Mix", theme::violet, 0, 6.5).setRailStyle();
        addKnob (block, { 84, 50, 78, 100 }, "Reps", theme::violet, 0, 4.0).showValueRow();
        addKnob (block, { 166, 50, 78, 100 }, "Dark", theme::violet, 0, 7.2).showValueRow();
        addKnob (block, { 248, 50, 78, 100 }, "Offset", theme::violet, 0, 0.0).showValueRow();
    }

    void fillDelay()
    {
        auto& time = delay.add<VoicingSelector> ({});
        time.setItems ({ { "1/8 dotted", 0 } });
        time.fontHeight = 12.0f;
        time.tracking = 0.1f;
        time.boxed = false;
        time.fixedColour = theme::lilac;
        delay.setHeader (time);
        fillKnobs (delay);
    }

    void fillReverb()
    {
        auto& type = reverb.add<VoicingSelector> ({});
        type.setItems ({ { "Plate", 0 } });
        type.fontHeight = 16.0f;
        type.tracking = 0.15f;
        type.boxed = false;
        type.fixedColour = theme::lilac;
        reverb.setHeader (type);
        fillKnobs (reverb);
        reverb.keepLit (type);
        reverb.setPowered (false, false);
    }

    void fillSwitches()
    {
        addToggle (switches, { 20, 36, 150, 34 }, "Voice", { "off", "on" }, 0);
        addToggle (switches, { 186, 36, 150, 34 }, "Voice", { "off", "on" }, 1);
        addToggle (switches, { 20, 80, 316, 20 }, "Strings", { "5 STR", "6", "4 STR" }, 1).captionLeft = true;
        addToggle (switches, { 20, 110, 170, 24 }, "LOW CUT", { "OFF", "80", "120" }, 1).slideStyle = true;
        addToggle (switches, { 186, 110, 150, 24 }, "DEEP", { "OFF", "ON" }, 1).slideStyle = true;

        auto& upright = switches.add<VSwitch> ({ 20, 146, 130, 80 });
        upright.setLabels ({ "Bright", "Normal", "Dark", "Darker" });
        upright.setIndex (1);
        auto& lying = switches.add<VSwitch> ({ 170, 146, 166, 30 });
        lying.horizontal = true;
        lying.setLabels ({ "Low", "Mid", "High" });
        lying.setIndex (2);
        auto& bare = switches.add<VSwitch> ({ 170, 190, 100, 20 });
        bare.horizontal = true;
        bare.labelsBelow = false;
        bare.setLabels ({ "Low", "High" });

        int x = 20;
        for (const auto colour : { theme::orange, theme::violet })
            for (const auto on : { false, true })
            {
                auto& zone = switches.add<ZoneSwitch> ({ x, 250, 34, 18 });
                zone.colour = colour;
                zone.setOn (on);
                x += 46;
            }
    }

    void fillLevels()
    {
        levels.add<LevelColumn> ({ 20, 40, 44, 240 }, true, -6.0f, 3.0f);
        auto& ruler = levels.add<DragRuler> ({ 68, 40, 52, 240 });
        for (int db = -24; db <= 24; db += 3)
            ruler.marks.push_back ({ (float) db, db % 6 == 0 });
        ruler.valueToPosition = [] (juce::Rectangle<float> area, float db)
        { return area.getCentreY() - db * (area.getHeight() / 2.0f - 8.0f) / 24.0f; };
        ruler.currentValue = [] { return 3.0f; };

        levels.add<LevelColumn> ({ 132, 40, 44, 240 }, false, -20.0f, -2.5f);
        auto& cabinets = levels.add<CabinetSlots> ({ 190, 60, 150, 20 });
        cabinets.setCount (12);
        cabinets.setSelected (4);
        levels.add<CabinetSlots> ({ 190, 90, 150, 20 }).setCount (5);

        auto& field = levels.add<meterrail::GripEditor> ({});
        field.open (levels, { 190, 130, 60, 22 }, -3.4f, theme::orange, {}, 1, 12.0f);

        int x = 20;
        for (int level = 0; level < 5; ++level)
        {
            static const char* const names[] = { "Clean", "Edge", "Crunch", "Drive", "High gain" };
            auto& choice = rest.add<VoicingSelector> ({});
            choice.setItems ({ { names[level], level } });
            choice.fontHeight = 12.0f;
            choice.setBounds (x, 42, choice.preferredWidth(), 24);
            x = choice.getRight() + 12;
        }
        auto& narrow = rest.add<VoicingSelector> ({ x, 42, 90, 24 });
        narrow.setItems ({ { "Far too long to fit", 2 } });
        narrow.fontHeight = 14.0f;
        rest.add<VoicingSelector> ({ x + 98, 42, 50, 24 });
    }
};

/** Whether the component left anything at all on its ground. */
bool isBlank (juce::Component& control)
{
    const auto picture = support::pictureOf (control);
    for (int y = 0; y < picture.getHeight(); ++y)
        for (int x = 0; x < picture.getWidth(); ++x)
            if (picture.getPixelAt (x, y).getAlpha() > 0)
                return false;
    return true;
}

TEST (ControlPage, DrawsEveryControlAndKeepsThePictureToLookAt)
{
    ControlPage page;
    ASSERT_TRUE (support::savePicture (support::pictureOf (page, 2.0f), "controls"));
    for (auto* block : { &page.amp, &page.delay, &page.reverb, &page.switches, &page.levels, &page.rest })
        for (auto* control : block->controls)
            EXPECT_FALSE (isBlank (*control)) << typeid (*control).name();
}

} // namespace
} // namespace wrenamp

#pragma once

#include "engine/PlayedAmp.h"
#include "kit/ShowingTimer.h"
#include "support/Picture.h"
#include "support/Window.h"

#include <cmath>
#include <memory>
#include <stdexcept>

namespace wrenamp
{

/** Fixture that opens a single panel, connected to a running amplifier. */
class ShownPanel : public PlayedAmp
{
protected:
    using PlayedAmp::PlayedAmp;

    ~ShownPanel() override { close(); }

    /** `arguments` follow the amplifier in the panel's constructor. To set up the amplifier first, call
        start() before this function. */
    template <typename Panel, typename... Arguments>
    Panel& open (int width, int height, Arguments&&... arguments)
    {
        if (amp == nullptr)
            start();
        window = std::make_unique<test::Window> (width, height);
        auto made = std::make_unique<Panel> (*amp, std::forward<Arguments> (arguments)...);
        auto& opened = *made;
        panel = std::move (made);
        window->addAndMakeVisible (opened);
        opened.setBounds (window->getLocalBounds());
        return opened;
    }

    /** Returns the panel's first child of this class. */
    template <typename Child>
    Child& child() const
    {
        for (auto* candidate : panel->getChildren())
            if (auto* found = dynamic_cast<Child*> (candidate))
                return *found;
        throw std::runtime_error ("the panel has no such child");
    }

    void close()
    {
        panel.reset();
        window.reset();
    }

    /** Plays a plucked string, and updates the panel 30 times per second of sound. */
    void pluck (double seconds = 0.5, double hz = 110.0, float peak = 0.3f)
    {
        constexpr double sampleRate = 48000.0;
        constexpr std::size_t tickLength = 1600;
        std::size_t position = 0;
        while (static_cast<double> (position) < seconds * sampleRate)
        {
            std::vector<float> sound (tickLength);
            for (auto& sample : sound)
            {
                const auto time = static_cast<double> (position++) / sampleRate;
                double string = 0.0;
                for (int partial = 1; partial < 12; ++partial)
                    string += std::sin (juce::MathConstants<double>::twoPi * hz * partial * time)
                              * std::exp (-time * partial) / partial;
                sample = peak * static_cast<float> (string * 0.6);
            }
            play (sound);
            runTicks();
        }
    }

    /** Simulates ticks of the 30 Hz clock: updates the amplifier from its state, and then all visible components. */
    void runTicks (int ticks = 1)
    {
        for (; ticks > 0; --ticks)
        {
            amp->tick();
            dispatchMessages();
            ShowingTimer::tickAll();
        }
    }

    /** Waits in real time, for code that reads the system clock. */
    static void wait (double seconds)
    {
        const auto end = juce::Time::getMillisecondCounterHiRes() + 1000.0 * seconds;
        std::ignore = dispatchMessagesUntil ([&] { return juce::Time::getMillisecondCounterHiRes() >= end; });
    }

    /** Saves a picture of the panel to the folder "pictures" of the build. */
    void savePicture (const juce::String& name, float scale = 1.0f) const
    {
        EXPECT_TRUE (test::savePicture (test::pictureOf (*panel, scale), name));
    }

    std::unique_ptr<test::Window> window;
    std::unique_ptr<juce::Component> panel;
};

} // namespace wrenamp

#pragma once

#include <array>
#include <string>

namespace cabir
{

/** One cabinet design: a cabinet model with the parts that replace its own, two microphones with their mix, and a small
    equaliser. A plain value: every render job and every list holds its own copy. */
struct State
{
    struct Mic
    {
        bool on = false;
        std::string model; // empty: the cabinet's own
        double x = 0.0;    // from the centre of the first speaker, in cone radii
        double y = 0.0;
        double distance = 0.05; // metres
        double angle = 0.0;     // degrees

        bool operator== (const Mic&) const = default;
    };

    struct Bell
    {
        double hz = 0.0;
        double db = 0.0;
        double q = 1.0;

        bool operator== (const Bell&) const = default;
    };

    struct Eq
    {
        bool on = false;
        double high_pass = 0.0; // hertz; 0 is off
        double low_pass = 0.0;
        int high_pass_slope = 12; // dB per octave: 6, 12, 24 or 48
        int low_pass_slope = 12;
        std::array<Bell, 3> bells { { { 250.0, 0.0, 1.0 }, { 800.0, 0.0, 1.0 }, { 3500.0, 0.0, 1.0 } } };

        bool operator== (const Eq&) const = default;
    };

    /** Values of `back`. */
    enum Back : int
    {
        own = -1, // the back of the cabinet model
        closed,
        ported,
        open,
        half // half open
    };

    std::string box; // the cabinet model
    int back = Back::own;
    std::string speaker; // speaker, cone and room: empty keeps the model's own
    bool wall = false;   // a wall behind the cabinet
    std::string cone;
    std::string room;
    bool horn = true; // has an effect only when the model has a horn
    double horn_db = 0.0;
    Mic mic_a { true, {}, -0.3, 0.0, 0.05, 0.0 };
    Mic mic_b { false, "u87", 0.4, 0.0, 0.25, 0.0 };
    double blend = 0.5; // weight of microphone b in the mix
    bool align = true;  // remove the delay of each microphone, so that both responses start together
    bool invert = false;
    double shift = 0.0; // delay of microphone b in milliseconds, or of microphone a when negative
    Eq eq;

    bool operator== (const State&) const = default;
};

} // namespace cabir

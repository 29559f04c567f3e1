#pragma once

#include <juce_graphics/juce_graphics.h>

#include <array>

/** The colours of all panels. Some of them are translucent. */
namespace wrenamp::theme
{

// Accents
inline const juce::Colour violet { 0xff9778ff };
inline const juce::Colour lilac { 0xffb9a6ff };
inline const juce::Colour orange { 0xffff8a3d };
inline const juce::Colour warning { 0xffe06a6a }; // missing files, and buttons that delete
inline const juce::Colour clip { 0xffff3b30 };
inline const juce::Colour clipIdle { 0x0fffffff }; // a clip lamp that is off

// Text: values and titles, labels, hints
inline const juce::Colour tx { 0xffece9f6 };
inline const juce::Colour txDim { 0xffa6a2bd };
inline const juce::Colour txFaint { 0xff6f6b86 };

// Backgrounds, from the window to the recessed areas of the panels
inline const juce::Colour ground { 0xff08080d };
inline const juce::Colour panel { 0xff111119 };
inline const juce::Colour panel2 { 0xff15151f };
inline const juce::Colour bezel { 0xff050509 };
inline const juce::Colour selectorGround { 0xff0d0d14 };
inline const juce::Colour inset { 0xff101016 }; // graphs of the effects, number fields

// Hairlines
inline const juce::Colour hair = violet.withAlpha (0.12f);
inline const juce::Colour hair2 = violet.withAlpha (0.24f);

// Guides in graphs, and the figures beside them
inline const juce::Colour guide { 0x14ffffff };
inline const juce::Colour faintGuide { 0x12ffffff };
inline const juce::Colour guideText { 0x55b0b0b0 };

// Knobs, and controls that are switched off
inline const juce::Colour knobTop { 0xff23222d };
inline const juce::Colour knobBottom { 0xff0e0e14 };
inline const juce::Colour knobValue { 0xfff6f4fd };
inline const juce::Colour keyOff { 0xff1b1b22 };
inline const juce::Colour switchOff { 0xff26262f };
inline const juce::Colour thumbOff { 0xff8a8a96 };
inline constexpr float offAlpha = 0.33f;
inline const juce::Colour handleShadow { 0x73000000 }; // around the handles of faders and levers, and around value tags

// Bodies of capture and cabinet blocks, and of effect blocks
inline const juce::Colour capTop { 0xff1b1620 };
inline const juce::Colour capBottom { 0xff120e17 };
inline const juce::Colour fxTop { 0xff181420 };
inline const juce::Colour fxBottom { 0xff111019 };

inline const juce::Colour spectrum { 0xff7f93b5 };

/** Equaliser bands 1 to 5. */
inline const std::array<juce::Colour, 5> eqNode { juce::Colour { 0xff5ec8ff },
                                                  juce::Colour { 0xff62d2a2 },
                                                  juce::Colour { 0xffb388ff },
                                                  juce::Colour { 0xfff06292 },
                                                  juce::Colour { 0xff4dd0e1 } };

// Colour gradient of the level meters, from the floor to full scale. It also contains `violet` and `orange`.
inline const juce::Colour heatFloor { 0xff443a7d };
inline const juce::Colour heatGreen { 0xff5fc97a };
inline const juce::Colour heatYellow { 0xffe9c94c };
inline const juce::Colour heatRed { 0xffff4646 };

inline const juce::Colour driveGreen { 0xff4fae6a };
inline const juce::Colour chromeAccent { 0xffac93ff };
inline const juce::Colour inTune { 0xff5fc97a };

// Backgrounds and curves of single graphs
inline const juce::Colour compGraphGround { 0xff121218 };
inline const juce::Colour compGraphNeutral { 0xff8e8e9c };
inline const juce::Colour filterCurveGround { 0xff121218 };
inline const juce::Colour octaveScopeGround { 0xff121218 };

} // namespace wrenamp::theme

// Renders a cabinet design to an impulse response. The file is identical to the one that the program renders.
// render-cabinet DESIGN.toml OUT.wav
#include "cabir/CabRender.h"
#include "cabir/Presets.h"

#include <cstdio>

int main (int argc, char** argv)
{
    if (argc != 3)
        return std::fprintf (stderr, "Usage: render-cabinet DESIGN.toml OUT.wav\n"), 2;

    const auto folder = juce::File::getCurrentWorkingDirectory();
    const auto [state, ok] = cabir::stateFromToml (folder.getChildFile (argv[1]).loadFileAsString());
    cabir::synth::PairRenderer renderer;
    const auto wav = ok ? wrenamp::renderCabIr (renderer, state, false).wav : nullptr;
    if (wav != nullptr && folder.getChildFile (argv[2]).replaceWithData (wav->getData(), wav->getSize()))
        return 0;

    std::fprintf (stderr, "%s cannot be rendered to %s\n", argv[1], argv[2]);
    return 1;
}

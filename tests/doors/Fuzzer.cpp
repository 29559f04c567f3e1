// The same doors for hours: wrenamp-fuzz DOOR [options of clang's fuzzer]. What it finds out about the way in is kept
// in the folder fuzz-DOOR, and each input that broke through in a file of its own: wrenamp-fuzz DOOR FILE... tries it
// again.

#include "Doors.h"

#include <juce_core/juce_core.h>

#include <algorithm>
#include <cstdint>
#include <cstdlib>
#include <iostream>
#include <vector>

// What clang's fuzzer calls, and its sanitizer.
extern "C" int LLVMFuzzerInitialize (int* numArguments, char*** arguments);
extern "C" int LLVMFuzzerTestOneInput (const std::uint8_t* bytes, std::size_t size);
extern "C" const char* __ubsan_default_options();

namespace
{

const wrenamp::test::Door* door = nullptr;

}

extern "C" int LLVMFuzzerInitialize (int* numArguments, char*** arguments)
{
    const auto& doors = wrenamp::test::allDoors();
    const juce::String name (*numArguments > 1 ? (*arguments)[1] : "");
    const auto found = std::find_if (doors.begin(), doors.end(), [&] (const auto& each) { return name == each.name; });
    if (found == doors.end())
    {
        std::cerr << "Choose a door:";
        for (const auto& each : doors)
            std::cerr << ' ' << each.name;
        std::cerr << std::endl;
        std::exit (1);
    }
    door = &*found;

    if (*numArguments > 2 && (*arguments)[2][0] != '-')
    {
        // With nothing but files behind the program's name, the fuzzer opens just these.
        (*arguments)[1] = (*arguments)[0];
        ++*arguments;
        --*numArguments;
        return 0;
    }

    static auto folder = ("fuzz-" + name).toStdString();
    const auto samples = juce::File::getCurrentWorkingDirectory().getChildFile (folder);
    samples.createDirectory();
    for (const auto* files : { &door->samples, &door->traps })
        for (std::size_t i = 0; i < files->size(); ++i)
            samples.getChildFile ((files == &door->samples ? "sample" : "trap") + juce::String (i))
                .replaceWithData ((*files)[i].data(), (*files)[i].size());
    (*arguments)[1] = folder.data();

    if (door->samples.front()[0] == '<')
    {
        static char pieces[] = "-dict=" WREN_XML_PIECES;
        static std::vector<char*> longer (*arguments, *arguments + *numArguments);
        longer.insert (longer.end(), { pieces, nullptr });
        *arguments = longer.data();
        ++*numArguments;
    }
    return 0;
}

extern "C" int LLVMFuzzerTestOneInput (const std::uint8_t* bytes, std::size_t size)
{
    door->open ({ reinterpret_cast<const char*> (bytes), size });
    return 0;
}

/** Undefined behaviour ends the run as a crash does, so that its input is kept. */
extern "C" const char* __ubsan_default_options()
{
    return "halt_on_error=1:print_stacktrace=1:suppressions=" WREN_KNOWN_FAULTS;
}

// Fuzzes one parser until it is stopped:
//   wrenamp-fuzz PARSER [options of libFuzzer]
// The folder fuzz-PARSER keeps the inputs that reached new code, so that the next run continues from them. An input
// that causes a crash is saved as a file of its own. To parse such files again:
//   wrenamp-fuzz PARSER FILE...

#include "InputParsers.h"

#include <juce_core/juce_core.h>

#include <algorithm>
#include <cstdint>
#include <cstdlib>
#include <iostream>
#include <vector>

// libFuzzer and UndefinedBehaviorSanitizer call these functions, but no header declares them.
extern "C" int LLVMFuzzerInitialize (int* numArguments, char*** arguments);
extern "C" int LLVMFuzzerTestOneInput (const std::uint8_t* bytes, std::size_t size);
extern "C" const char* __ubsan_default_options();

namespace
{

const wrenamp::test::InputParser* parser = nullptr;

}

extern "C" int LLVMFuzzerInitialize (int* numArguments, char*** arguments)
{
    const auto& parsers = wrenamp::test::allInputParsers();
    const juce::String name (*numArguments > 1 ? (*arguments)[1] : "");
    const auto found =
        std::find_if (parsers.begin(), parsers.end(), [&] (const auto& candidate) { return name == candidate.name; });
    if (found == parsers.end())
    {
        std::cerr << "Usage: wrenamp-fuzz PARSER [FILE...]\nParsers:";
        for (const auto& available : parsers)
            std::cerr << ' ' << available.name;
        std::cerr << std::endl;
        std::exit (1);
    }
    parser = &*found;

    if (*numArguments > 2 && (*arguments)[2][0] != '-')
    {
        // Remove the parser's name. If all other arguments are files, libFuzzer only parses these files.
        (*arguments)[1] = (*arguments)[0];
        ++*arguments;
        --*numArguments;
        return 0;
    }

    static auto folderName = ("fuzz-" + name).toStdString();
    const auto folder = juce::File::getCurrentWorkingDirectory().getChildFile (folderName);
    folder.createDirectory();
    for (const auto* inputs : { &parser->validInputs, &parser->invalidInputs })
        for (std::size_t i = 0; i < inputs->size(); ++i)
            folder.getChildFile ((inputs == &parser->validInputs ? "valid" : "invalid") + juce::String (i))
                .replaceWithData ((*inputs)[i].data(), (*inputs)[i].size());
    (*arguments)[1] = folderName.data();

    if (parser->validInputs.front()[0] == '<')
    {
        static char dictionary[] = "-dict=" WREN_XML_TOKENS;
        static std::vector<char*> extended (*arguments, *arguments + *numArguments);
        extended.insert (extended.end(), { dictionary, nullptr });
        *arguments = extended.data();
        ++*numArguments;
    }
    return 0;
}

extern "C" int LLVMFuzzerTestOneInput (const std::uint8_t* bytes, std::size_t size)
{
    parser->parse ({ reinterpret_cast<const char*> (bytes), size });
    return 0;
}

/** Ends the program at undefined behaviour, because libFuzzer saves an input only when the program ends in an error. */
extern "C" const char* __ubsan_default_options()
{
    return "halt_on_error=1:print_stacktrace=1:suppressions=" WREN_KNOWN_FAULTS;
}

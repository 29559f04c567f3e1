#pragma once

#include <functional>
#include <string>
#include <string_view>
#include <vector>

namespace wrenamp::test
{

/** A parser for files or network responses that may be damaged or malicious. */
struct InputParser
{
    const char* name;
    int numCorruptInputs; // number of corrupted inputs that the test parses, which takes about a second
    std::vector<std::string> validInputs;
    std::vector<std::string> invalidInputs;

    /** Returns whether the input is valid. Must return for every input, without undefined behaviour. */
    std::function<bool (std::string_view)> parse;
};

const std::vector<InputParser>& allInputParsers();

} // namespace wrenamp::test

#pragma once

#include <functional>
#include <string>
#include <string_view>
#include <vector>

namespace wrenamp::test
{

/** A way into the program for what others have made. */
struct Door
{
    const char* name;
    int rounds;                                  // of damage that make about a second
    std::vector<std::string> samples;            // small ones that are taken
    std::vector<std::string> traps;              // and some that are refused
    std::function<bool (std::string_view)> open; // returns, whatever it is given; true when it was taken
};

const std::vector<Door>& allDoors();

} // namespace wrenamp::test

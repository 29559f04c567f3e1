#include "InputParsers.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <random>

namespace wrenamp::test
{

static void PrintTo (const InputParser& parser, std::ostream* output)
{
    *output << parser.name;
}

namespace
{

/** Corrupts data at random, but in the same way in each run of the test. */
class Corrupter
{
public:
    std::string corrupt (std::string bytes)
    {
        for (auto numChanges = 1 + randomBelow (4); numChanges > 0 && ! bytes.empty(); --numChanges)
            corruptOnce (bytes);
        return bytes;
    }

    std::size_t randomBelow (std::size_t end) { return random() % end; }

private:
    void corruptOnce (std::string& bytes)
    {
        const auto position = randomBelow (bytes.size());
        const auto length = 1 + randomBelow (std::min<std::size_t> (bytes.size() - position, 16));
        switch (randomBelow (6))
        {
        case 0:
            bytes[position] = static_cast<char> (bytes[position] ^ 1 << randomBelow (8));
            break;
        case 1: // smallest and largest values, which can cause overflows
            bytes.replace (position, length, length, "\0\x7f\x80\xff"[randomBelow (4)]);
            break;
        case 2:
            bytes.erase (position, length);
            break;
        case 3:
            bytes.insert (position, bytes.substr (randomBelow (bytes.size()), length));
            break;
        case 4:
            if (const auto digit = bytes.find_first_of ("0123456789", position); digit != bytes.npos)
            {
                constexpr const char* numbers[] = { "-1", "4000000000", "1e30", "1e999", "0", "99999999999999999999" };
                bytes.replace (digit, 1, numbers[randomBelow (std::size (numbers))]);
            }
            break;
        default:
            if (randomBelow (10) == 0)
                bytes.resize (position);
        }
    }

    std::mt19937 random { 1 };
};

class InputParserTest : public testing::TestWithParam<InputParser>
{
};

TEST_P (InputParserTest, SurvivesCorruptData)
{
    const auto& parser = GetParam();
    for (const auto& input : parser.validInputs)
        EXPECT_TRUE (parser.parse (input)) << input;
    for (const auto& input : parser.invalidInputs)
        EXPECT_FALSE (parser.parse (input)) << input.substr (0, 100);

    // The result for a corrupted input does not matter. The test fails if the parser crashes, hangs or throws, and in a
    // build with sanitizers also at undefined behaviour.
    Corrupter corrupter;
    for (int i = 0; i < parser.numCorruptInputs; ++i)
        parser.parse (corrupter.corrupt (parser.validInputs[corrupter.randomBelow (parser.validInputs.size())]));
}

INSTANTIATE_TEST_SUITE_P (All,
                          InputParserTest,
                          testing::ValuesIn (allInputParsers()),
                          [] (const auto& tested) { return std::string (tested.param.name); });

} // namespace
} // namespace wrenamp::test

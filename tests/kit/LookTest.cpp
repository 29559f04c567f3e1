#include "kit/Look.h"

#include <gtest/gtest.h>

namespace wrenamp
{

TEST (Look, WritesNothingWhenAClickGoesBesideAPrompt)
{
    const juce::SharedResourcePointer<Look> look;
    juce::Component prompt;
    testing::internal::CaptureStdout();
    prompt.inputAttemptWhenModal();
    EXPECT_EQ (testing::internal::GetCapturedStdout(), "") << "a tool's answer would begin with it";
}

} // namespace wrenamp

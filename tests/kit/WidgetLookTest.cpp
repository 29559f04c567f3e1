#include "kit/WidgetLook.h"
#include "support/MessageLoop.h"

#include <gtest/gtest.h>

namespace wrenamp
{

TEST (WidgetLook, ClickOutsideADialogWritesNothingToStdout)
{
    const juce::SharedResourcePointer<WidgetLook> look;
    juce::Component prompt;
    testing::internal::CaptureStdout();
    prompt.inputAttemptWhenModal();
    EXPECT_EQ (testing::internal::GetCapturedStdout(), "") << "command-line tools print their results there";
}

TEST (WidgetLook, DialogRestoresItsBoundsWhenTheWindowManagerMovesIt)
{
    const juce::SharedResourcePointer<WidgetLook> look;
    const std::unique_ptr<juce::AlertWindow> box (
        look->createAlertWindow ("Not loaded", {}, "OK", {}, {}, juce::MessageBoxIconType::WarningIcon, 1, nullptr));
    const auto place = box->getBounds();
    ASSERT_FALSE (place.getPosition().isOrigin());

    for (const auto& shown : { place.withPosition (0, 0), place.withSize (1, 1) })
    {
        box->setBounds (shown);
        EXPECT_TRUE (dispatchMessagesUntil ([&] { return box->getBounds() == place; })) << shown.toString();
    }
}

TEST (WidgetLook, DialogIgnoresTheSecondPressOfADoubleClick)
{
    const juce::SharedResourcePointer<WidgetLook> look;
    const std::unique_ptr<juce::AlertWindow> box (
        look->createAlertWindow ("Replace it?", {}, "Replace", {}, {}, juce::MessageBoxIconType::NoIcon, 1, nullptr));
    box->setVisible (true);
    const auto& button = *box->getChildren().getLast();
    const auto takesPress = [&] { return box->getComponentAt (button.getBounds().getCentre()) == &button; };
    EXPECT_FALSE (takesPress());
    EXPECT_TRUE (dispatchMessagesUntil (takesPress));
}

} // namespace wrenamp

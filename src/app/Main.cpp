#include "app/StandaloneApp.h"
#include "platform/Platform.h"

int main (int argc, char** argv)
{
    wrenamp::platform::keepNumbersPlain();
    juce::JUCEApplicationBase::createInstance = [] { return wrenamp::createStandaloneApp().release(); };
    return juce::JUCEApplicationBase::main (argc, const_cast<const char**> (argv));
}

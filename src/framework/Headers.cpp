// The source file of the target with the precompiled JUCE headers.

# Writes a copy of JUCE's StandalonePluginHolder and StandaloneFilterWindow with these changes:
#   - An input picker selects among the inputs of the device. The AudioProcessorPlayer only sees the picked channels.
#   - StandalonePluginHolder::getInstance() also works without a window.
#   - The sound device is opened after the window.
#   - The window's notification bar also shows why nothing can be heard.
#   - The editor takes any size that the desktop gives the window.
#   - The program can handle menu items itself.
#   - The dialogs for saved states open in a folder that exists, and a state is checked before it is loaded.
#   - The processor's state is stored faster.
#   - The settings dialog opens in front of the window and has the keyboard focus.
# Each edit must match exactly once. With another version of JUCE, the build then fails here, and not the program later.
function(derive_holder source destination)
    file(READ ${source} text)

    function(edit old new)
        string(REPLACE "${old}" "" rest "${text}")
        string(LENGTH "${old}" old_length)
        string(LENGTH "${text}" text_length)
        string(LENGTH "${rest}" rest_length)
        math(EXPR removed "${text_length} - ${rest_length}")
        if(NOT removed EQUAL old_length)
            message(FATAL_ERROR "${source} should hold this exactly once:\n${old}")
        endif()
        string(REPLACE "${old}" "${new}" text "${text}")
        set(text "${text}" PARENT_SCOPE)
    endfunction()

    string(PREPEND text "#pragma once

#include \"engine/BinaryText.h\"
#include \"kit/DialogFocus.h\"
#include \"kit/DialogBounds.h\"
#include \"platform/Utf8.h\"
#include \"standalone/InputPicker.h\"
#include \"standalone/PickedInputsDevice.h\"
#include \"standalone/SavedState.h\"
#include <juce_audio_utils/juce_audio_utils.h>
#include <juce_gui_extra/juce_gui_extra.h>
")

    edit("    static StandalonePluginHolder* getInstance()"
         "    using InputPicker = wrenamp::InputPicker;
    InputPicker* inputPicker = nullptr; // change it only under the device manager's callback lock
    AudioBuffer<float> pickedInputBuffer;
    std::optional<wrenamp::PickedInputsDevice> shownDevice; // used by the AudioProcessorPlayer while the device plays

    Value soundProblem; // error message for the window's notification bar, or empty
    bool soundWasOpened = false;
    std::function<bool()> canListDevices; // if it returns false, the settings dialog does not open

    /** Call after the window has opened, because searching for devices takes long. */
    void openSound()
    {
        soundWasOpened = true;
        setupAudioDevices (getNumInputChannels() > 0, {}, options.get());
    }

    inline static StandalonePluginHolder* current = nullptr;
    const ScopedValueSetter<StandalonePluginHolder*> isCurrent { current, this, nullptr };
    static StandalonePluginHolder* getInstance() { return current; }
    static StandalonePluginHolder* holderOfFirstWindow()")
    # JUCE 7 defines getInstance() outside the class, and includes a header by a relative path.
    string(REPLACE "StandalonePluginHolder::getInstance()" "StandalonePluginHolder::holderOfFirstWindow()" text "${text}")
    string(REPLACE "\"../utility/" "\"juce_audio_plugin_client/utility/" text "${text}")

    edit("        setupAudioDevices (enableAudioInput, preferredDefaultDeviceName, options.get());
        reloadPluginState();"
         "        shouldMuteInput.setValue (settings == nullptr || settings->getBoolValue (\"shouldMuteInput\", true));
        reloadPluginState();")
    # Never open a default device in place of the chosen one: its microphone could be in front of the loudspeakers.
    edit("savedState.get(),
                                  true,"
         "savedState.get(),
                                  false,")
    edit("auto xml = deviceManager.createStateXml();"
         "auto xml = soundWasOpened ? deviceManager.createStateXml() : settings->getXmlValue (\"audioSetup\");")
    edit("    void showAudioSettingsDialog()
    {"
         "    void showAudioSettingsDialog()
    {
        if (canListDevices && ! canListDevices())
            return;
")

    edit("            inputChannelData = emptyBuffer.getArrayOfReadPointers();
        }"
         "            inputChannelData = emptyBuffer.getArrayOfReadPointers();
        }

        if (inputPicker != nullptr && pickedInputBuffer.getNumSamples() >= numSamples)
        {
            inputPicker->pickInputs (inputChannelData, numInputChannels,
                                     pickedInputBuffer.getArrayOfWritePointers(), pickedInputBuffer.getNumChannels(),
                                     numSamples);
            inputChannelData = pickedInputBuffer.getArrayOfReadPointers();
            numInputChannels = pickedInputBuffer.getNumChannels();
        }")
    edit("        player.audioDeviceAboutToStart (device);"
         "        if (inputPicker != nullptr)
            inputPicker->audioDeviceStarting (device);

        player.audioDeviceAboutToStart (&shownDevice.emplace (*device));

        // Only now, because AudioProcessorPlayer may have changed the processor between mono and stereo.
        pickedInputBuffer.setSize (getNumInputChannels(), device->getCurrentBufferSizeSamples());
        pickedInputBuffer.clear();")
    edit("            void paint (Graphics& g) override
            {
                auto r = getLocalBounds();

                g.setColour (Colours::darkgoldenrod);"
         "            void say (const String& text) { notification.setText (text, dontSendNotification); }

            void paint (Graphics& g) override
            {
                auto r = getLocalBounds();

                g.setColour (Colours::darkgoldenrod);")
    edit("            inputMutedValue.referTo (owner.pluginHolder->getMuteInputValue());
"
         "            inputMutedValue.referTo (owner.pluginHolder->getMuteInputValue());
            soundProblem.referTo (owner.pluginHolder->soundProblem);
            soundProblem.addListener (this);
")
    edit("        Value inputMutedValue;" "        Value inputMutedValue, soundProblem;")
    edit("            shouldShowNotification = newInputMutedValue;"
         "            const auto problem = soundProblem.toString();
            notification.say (problem.isEmpty() ? \"Audio input is muted to avoid feedback loop\" : problem);
            shouldShowNotification = newInputMutedValue || problem.isNotEmpty();")
    edit("void valueChanged (Value& value) override     { inputMutedChanged (value.getValue()); }"
         "void valueChanged (Value&) override     { inputMutedChanged (inputMutedValue.getValue()); }")

    # JUCE's encoder takes ten times as long, and the state is stored while the player turns a knob.
    edit("data.toBase64Encoding()" "wrenamp::platform::textOf (wrenamp::binaryToText (data))")

    edit("            f = File::getSpecialLocation (File::userDocumentsDirectory);"
         "            f = wrenamp::folderForStates();")
    edit("            if (fc.getResult().loadFileAsData (data))"
         "            if (fc.getResult().loadFileAsData (data) && ! wrenamp::isPlayable (data, *processor))
                wrenamp::tellOfNoState (fc.getResult());
            else if (! data.isEmpty())")

    # With a native title bar, GNOME first reports the new dialog as minimised, and JUCE 7 then closes it.
    edit("o.useNativeTitleBar             = true;" "o.useNativeTitleBar             = false;")

    edit("        o.launchAsync();"
         "        auto& dialog = *o.launchAsync();
        mossgate::appkit::keepInPlace (dialog);
        wrenamp::focusFirstControl (dialog);")

    # A click on the notification bar must not take the keyboard focus from the amplifier.
    edit("            settingsButton.addListener (settingsButtonListener);"
         "            settingsButton.addListener (settingsButtonListener);
            for (auto* part : std::initializer_list<Component*> { this, &notification, &settingsButton })
                part->setMouseClickGrabsKeyboardFocus (false);")

    # The width of the "Settings..." button in our font.
    edit("removeFromRight (70)" "removeFromRight (84)")

    # Do not constrain the editor again: the window is already constrained while the player resizes it.
    edit("editor->setBoundsConstrained (editor->getLocalArea"
         "editor->setBounds (editor->getLocalArea")

    edit("    void handleMenuResult (int result)" "    virtual void handleMenuResult (int result)")

    edit("        emptyBuffer.setSize (0, 0);"
         "        emptyBuffer.setSize (0, 0);
        pickedInputBuffer.setSize (0, 0);")

    set_property(DIRECTORY APPEND PROPERTY CMAKE_CONFIGURE_DEPENDS ${source})
    file(CONFIGURE OUTPUT ${destination} CONTENT "${text}" @ONLY) # leaves the file alone if nothing has changed
endfunction()

# Writes the framework's stand-alone holder and window with these things added: an input picker that chooses among the
# device's inputs, a current holder that can be found without a window, a player that is offered the picked lanes only,
# a sound device that is opened when the window is there, a bar that also says why nothing can be heard, an editor that
# takes any size the desktop gives the window, a menu whose items the program can take over, a folder for saved states
# that is there, a look at them before they are loaded, a sound that is quickly stored, and a settings dialog that opens
# above the window and has the keyboard in it. Every edit must find its place exactly once, so that another version of
# the framework stops here and not in the sound.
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
#include \"kit/BoxKeyboard.h\"
#include \"kit/BoxPlace.h\"
#include \"platform/Utf8.h\"
#include \"standalone/InputPicker.h\"
#include \"standalone/PickedLanes.h\"
#include \"standalone/SavedState.h\"
#include <juce_audio_utils/juce_audio_utils.h>
#include <juce_gui_extra/juce_gui_extra.h>
")

    edit("    static StandalonePluginHolder* getInstance()"
         "    using InputPicker = wrenamp::InputPicker;
    InputPicker* inputPicker = nullptr; // set it only under the device manager's callback lock
    AudioBuffer<float> pickedInputBuffer;
    std::optional<wrenamp::PickedLanes> shownDevice; // the AudioProcessorPlayer asks it while the device plays

    Value soundProblem; // what the window's bar says instead of the muted input; empty while all is well
    bool soundWasOpened = false;
    std::function<bool()> canListDevices;

    /** Looking for devices takes longer than all the rest, so the window comes first. */
    void openSound()
    {
        soundWasOpened = true;
        setupAudioDevices (getNumInputChannels() > 0, {}, options.get());
    }

    inline static StandalonePluginHolder* current = nullptr;
    const ScopedValueSetter<StandalonePluginHolder*> isCurrent { current, this, nullptr };
    static StandalonePluginHolder* getInstance() { return current; }
    static StandalonePluginHolder* holderOfFirstWindow()")
    # Version 7 defines it outside its class, and includes a neighbour of the source.
    string(REPLACE "StandalonePluginHolder::getInstance()" "StandalonePluginHolder::holderOfFirstWindow()" text "${text}")
    string(REPLACE "\"../utility/" "\"juce_audio_plugin_client/utility/" text "${text}")

    edit("        setupAudioDevices (enableAudioInput, preferredDefaultDeviceName, options.get());
        reloadPluginState();"
         "        shouldMuteInput.setValue (settings == nullptr || settings->getBoolValue (\"shouldMuteInput\", true));
        reloadPluginState();")
    # Another device than the chosen one may be a microphone in front of loudspeakers.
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

        // Only now: this may have changed the processor between mono and stereo.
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

    # The framework's own way takes ten times as long, and this happens while the player turns a knob.
    edit("data.toBase64Encoding()" "wrenamp::platform::textOf (wrenamp::binaryToText (data))")

    edit("            f = File::getSpecialLocation (File::userDocumentsDirectory);"
         "            f = wrenamp::folderForStates();")
    edit("            if (fc.getResult().loadFileAsData (data))"
         "            if (fc.getResult().loadFileAsData (data) && ! wrenamp::isPlayable (data, *processor))
                wrenamp::tellOfNoState (fc.getResult());
            else if (! data.isEmpty())")

    # With a frame of the desktop's own, GNOME calls the dialog minimised until it has one, and version 7 closes it.
    edit("o.useNativeTitleBar             = true;" "o.useNativeTitleBar             = false;")

    edit("        o.launchAsync();"
         "        auto& dialog = *o.launchAsync();
        mossgate::appkit::keepInPlace (dialog);
        wrenamp::passKeyboardOn (dialog);")

    # A click on the bar would take the keyboard from the amplifier.
    edit("            settingsButton.addListener (settingsButtonListener);"
         "            settingsButton.addListener (settingsButtonListener);
            for (auto* part : std::initializer_list<Component*> { this, &notification, &settingsButton })
                part->setMouseClickGrabsKeyboardFocus (false);")

    # The room that "Settings..." needs in our font.
    edit("removeFromRight (70)" "removeFromRight (84)")

    # What the player drags was checked on its way here.
    edit("editor->setBoundsConstrained (editor->getLocalArea"
         "editor->setBounds (editor->getLocalArea")

    edit("    void handleMenuResult (int result)" "    virtual void handleMenuResult (int result)")

    edit("        emptyBuffer.setSize (0, 0);"
         "        emptyBuffer.setSize (0, 0);
        pickedInputBuffer.setSize (0, 0);")

    set_property(DIRECTORY APPEND PROPERTY CMAKE_CONFIGURE_DEPENDS ${source})
    file(CONFIGURE OUTPUT ${destination} CONTENT "${text}" @ONLY) # writes only what has changed
endfunction()

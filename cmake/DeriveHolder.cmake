# Writes a copy of JUCE's StandalonePluginHolder and StandaloneFilterWindow with the changes that this program needs.
# The holder gets the base class HolderExtension (src/standalone). New code belongs there: the edits below only call it.
function(derive_holder source destination)
    file(READ ${source} text)

    # The old text must occur exactly once. If another version of JUCE has changed it, the build fails here.
    function(replace old new)
        string(REPLACE "${old}" "" rest "${text}")
        string(LENGTH "${old}" old_length)
        string(LENGTH "${text}" text_length)
        string(LENGTH "${rest}" rest_length)
        math(EXPR removed "${text_length} - ${rest_length}")
        if(NOT removed EQUAL old_length)
            message(FATAL_ERROR "${source} must contain this text exactly once:\n${old}")
        endif()
        string(REPLACE "${old}" "${new}" text "${text}")
        set(text "${text}" PARENT_SCOPE)
    endfunction()

    function(insert_after line code)
        replace("${line}" "${line}\n${code}")
        set(text "${text}" PARENT_SCOPE)
    endfunction()

    # StandalonePluginHolder

    string(PREPEND text "#include \"standalone/HolderExtension.h\"\n")
    replace([[class StandalonePluginHolder    :]]
            [[class StandalonePluginHolder    : public wrenamp::HolderExtension,]])

    # JUCE 7 includes this header by a relative path.
    string(REPLACE [["../utility/]] [["juce_audio_plugin_client/utility/]] text "${text}")

    # JUCE 7 finds the holder only through its window, and defines getInstance() outside the class.
    replace([[
    static StandalonePluginHolder* getInstance()]] [[
    static StandalonePluginHolder* getInstance() { return static_cast<StandalonePluginHolder*> (current); }
    static StandalonePluginHolder* getInstanceOfJuce()]])
    string(REPLACE "StandalonePluginHolder::getInstance()" "StandalonePluginHolder::getInstanceOfJuce()" text "${text}")

    # Searching for devices takes long. The program therefore shows its window first, and then calls openSound().
    replace([[
        setupAudioDevices (enableAudioInput, preferredDefaultDeviceName, options.get());
        reloadPluginState();]] [[
        shouldMuteInput.setValue (settings == nullptr || settings->getBoolValue ("shouldMuteInput", true));
        reloadPluginState();]])
    replace([[
    void saveAudioDeviceState()]] [[
    void openSound() { setupAudioDevices (getNumInputChannels() > 0, {}, options.get()); }

    void saveAudioDeviceState()]])

    # Before openSound(), the device manager has no settings to save. Keep those in the settings file.
    insert_after([[
            auto xml = deviceManager.createStateXml();]] [[
            if (xml == nullptr)
                xml = settings->getXmlValue ("audioSetup");]])

    # Never open a default device in place of the chosen one: its microphone could be in front of the loudspeakers.
    replace([[
                                  savedState.get(),
                                  true,]] [[
                                  savedState.get(),
                                  false,]])

    # The AudioProcessorPlayer only gets the inputs that the player has picked.
    replace([[
        player.audioDeviceAboutToStart (device);]] [[
        player.audioDeviceAboutToStart (startPicker (device));
        preparePickedInputs (getNumInputChannels(), device->getCurrentBufferSizeSamples());]])
    insert_after([[
            inputChannelData = emptyBuffer.getArrayOfReadPointers();
        }]] [[
        pickInputs (inputChannelData, numInputChannels, numSamples);]])
    insert_after([[
        emptyBuffer.setSize (0, 0);]] [[
        pickedInputBuffer.setSize (0, 0);]])

    # The settings dialog shows the devices of the last search, so search again first.
    insert_after([[
    void showAudioSettingsDialog()
    {]] [[
        if (updateDeviceLists && ! updateDeviceLists())
            return;
]])

    # With a native title bar, GNOME first reports the new dialog as minimised, and JUCE 7 then closes it.
    replace([[o.useNativeTitleBar             = true;]] [[o.useNativeTitleBar             = false;]])
    replace([[o.launchAsync();]] [[setUpSettingsDialog (*o.launchAsync());]])

    # JUCE's encoder is slow.
    replace([[data.toBase64Encoding()]] [[stateToText (data)]])

    # Not every user has a folder for documents.
    replace([[File::getSpecialLocation (File::userDocumentsDirectory)]] [[folderForStates()]])

    # By default, JUCE accepts any file and shows no error if it contains no state.
    replace([[
            if (fc.getResult().loadFileAsData (data))]] [[
            if (const auto isRead = fc.getResult().loadFileAsData (data); isRead && ! isLoadableState (data, *processor))
                reportInvalidState (fc.getResult());
            else if (isRead)]])

    # StandaloneFilterWindow

    # MainWindow handles some items of the menu itself.
    replace([[void handleMenuResult (int result)]] [[virtual void handleMenuResult (int result)]])

    # Do not constrain the editor again: the window is already constrained while the player resizes it.
    replace([[editor->setBoundsConstrained (editor->getLocalArea]] [[editor->setBounds (editor->getLocalArea]])

    # The notification bar also shows the holder's `soundProblem`. JUCE passes whichever value has changed to
    # inputMutedChanged(), so this function now reads both itself.
    replace([[
        Value inputMutedValue;]] [[
        Value inputMutedValue, soundProblem;]])
    insert_after([[
            inputMutedValue.referTo (owner.pluginHolder->getMuteInputValue());]] [[
            soundProblem.referTo (owner.pluginHolder->soundProblem);
            soundProblem.addListener (this);]])
    insert_after([[
            Label notification;]] [[
            friend MainContentComponent;]])
    replace([[
            shouldShowNotification = newInputMutedValue;]] [[
            const auto problem = soundProblem.toString();
            notification.notification.setText (
                problem.isEmpty() ? "Audio input is muted to avoid feedback loop" : problem, dontSendNotification);
            shouldShowNotification = inputMutedValue.getValue() || problem.isNotEmpty();]])

    # A click on the notification bar must not take the keyboard focus from the amplifier.
    insert_after([[
            settingsButton.addListener (settingsButtonListener);]] [[
            for (auto* part : std::initializer_list<Component*> { this, &notification, &settingsButton })
                part->setMouseClickGrabsKeyboardFocus (false);]])

    # The width of the bar's "Settings..." button in our font.
    replace([[removeFromRight (70)]] [[removeFromRight (84)]])

    set_property(DIRECTORY APPEND PROPERTY CMAKE_CONFIGURE_DEPENDS ${source})
    file(CONFIGURE OUTPUT ${destination} CONTENT "${text}" @ONLY) # leaves the file alone if nothing has changed
endfunction()

#!/usr/bin/env bash
# Starts, uses and closes the program like a player, on a separate display and JACK server.
# program.sh BUILD SOUNDCHECK [TEST...]
# Every test is a function and begins with a new account. Runs all of them if none is named.
set -Eeuo pipefail
build=$1
program=$build/bin/WrenAmp
soundcheck=$2
source "$(dirname "$0")/player.sh"

export ALSA_CONFIG_PATH=/dev/null # no sound cards of this machine
export JACK_DEFAULT_SERVER=wrenamp-$$ JACK_NO_AUDIO_RESERVATION=1
# A device that the player has not chosen. It writes everything that it plays to a file.
echo "pcm.default { type file slave.pcm { type null } file $home/played format raw }" >"$home/alsa.conf"

# A restarted server needs another 105 MB while the program still uses the memory of the previous one.
if (($(df --output=avail /dev/shm | tail -n 1) < 220000)); then
    echo "Skipped: JACK needs 220 MB in /dev/shm. In Docker, start the container with --shm-size=1g." >&2
    exit 77
fi

startServer() {
    jackd -r -n "$JACK_DEFAULT_SERVER" -d dummy -r 48000 -p 256 >"$home/jackd.log" 2>&1 &
    server=$!
    waitFor timeout 10 "$soundcheck" connect
}
stopServer() {
    kill "$server"
    wait "$server" || true
}
# Writes the settings of a player who has chosen this client of the server. The second argument can add more attributes.
chooseClient() {
    local choice="deviceType=\"JACK\" audioOutputDeviceName=\"$1\" audioInputDeviceName=\"$1\""
    unmuteInput "<VALUE name=\"audioSetup\"><DEVICESETUP $choice ${2-}/></VALUE>"
}

# Without -noreset, the X server restarts whenever its last client disconnects, and a client that connects then fails.
startDisplay() {
    coproc display { exec Xvfb -displayfd 1 -nolisten tcp -noreset 2>/dev/null; }
    local number
    read -r -t 30 -u "${display[0]}" number
    export DISPLAY=:$number
}
findWindow() {
    xdotool search --name "^Tamsin’s Owl Guitar Amp$"
}
hasTwoWindows() {
    (($(findWindow | wc -l) == 2))
}
findTopWindow() {
    findWindow | tail -n 1
}
isOpen() {
    xdotool search --onlyvisible --name "$1"
}
isClosed() {
    ! isOpen "$1"
}
hasFocus() {
    [[ $(xdotool getwindowfocus getwindowname) == *"$1"* ]]
}

# Positions in the window, in pixels.
options="38 15"
saveCurrentState="110 57" # in the menu of "Options"
titleBar="250 15"
closeButton="871 16"
limiter="790 74" # its key in the strip of the chain
limiterBelowBar="790 104" # while the notification bar is visible

# Moves the pointer to a position in the top window, and runs more xdotool commands there.
at() {
    local position
    read -ra position <<<"$1"
    xdotool mousemove --window "$(findTopWindow)" "${position[@]}" "${@:2}"
}

# The window is higher while it has a notification bar.
hasBar() {
    local HEIGHT=0 heightWithoutBar=564
    eval "$(xdotool getwindowgeometry --shell "$(findTopWindow)")"
    ((HEIGHT > heightWithoutBar))
}
touchesRightEdgeOfDisplay() {
    local X=0 WIDTH right
    eval "$(xdotool getdisplaygeometry --shell)"
    right=$WIDTH WIDTH=0
    eval "$(xdotool getwindowgeometry --shell "$(findWindow)")"
    ((X + WIDTH == right))
}
# Opens the file dialog for saved states. The menu ignores clicks for a moment after it has opened.
openSaveDialog() {
    waitFor isClosed "Save current state" # the previous dialog
    at "$options" click 1
    waitFor isOpen "^menu$"
    at "$saveCurrentState" sleep 0.5 click 1
    waitFor hasFocus "Save current state"
}

isLimiterOff() {
    [[ $("$soundcheck" get "$settings" limiter_on) == 0* ]]
}
isLimiterOn() {
    [[ $("$soundcheck" get "$settings" limiter_on) == 1* ]]
}
storedState() {
    grep -o 'name="filterState" val="[^"]*"' "$settings"
}

testFirstStartStoresTheDefaults() {
    start
    waitFor findWindow
    finish filterState audioSetup shouldMuteInput windowX windowY
    [[ -d $folder/Devices && -d $folder/IRs && -d $folder/Presets ]]
}

testNextStartRestoresSoundAndWindow() {
    unmuteInput
    start
    waitFor storedState
    finish
    "$soundcheck" set "$settings" delay_time_ms 432
    sed -i 's/name="windowX" val="[^"]*"/name="windowX" val="3000"/' "$settings" # a display that is no longer connected
    start
    waitFor touchesRightEdgeOfDisplay
    "$soundcheck" listen
    finish
    [[ $("$soundcheck" get "$settings" delay_time_ms) == 432* ]]
}

testUnchangedWindowDoesNotOverwriteTheOther() {
    start
    local untouched=$running
    waitFor findWindow
    start
    waitFor hasTwoWindows
    waitFor hasBar
    waitFor test -s "$settings" # the defaults, which must not replace the changes below
    at "$limiterBelowBar" click 1
    waitFor isLimiterOff
    at "$titleBar" mousedown 1 mousemove_relative -- -50 0 sleep 0.1 mouseup 1
    finish windowX
    local position
    position=$(grep windowX "$settings")
    running=$untouched finish
    isLimiterOff
    grep -q "$position" "$settings"
}

testCabinetChosenRightBeforeTheEndIsSaved() {
    unmuteInput
    start
    waitFor storedState
    finish
    local stateBefore
    stateBefore=$(storedState)
    start
    "$soundcheck" listen
    at "$closeButton" key Right click 1
    wait "$running"
    [[ $(storedState) != "$stateBefore" ]]
}

testDamagedSettingsAreReset() {
    unmuteInput '<VALUE name="filterState" val="4000000000.A"/>'
    printf '{"a":%0100000d' 0 | tr 0 '[' >"$folder/settings.json"
    printf '<a>%0200000d' 0 | sed 's/0/<a>/g' >"$folder/update.settings"
    start
    waitFor xdotool search --name "^Not loaded$"
    finish filterState audioSetup windowX
    grep -q 'name="shouldMuteInput" val="0"' "$settings"
    [[ -f $settings.damaged && -f $folder/settings.json.damaged ]]
}

testProgramEndsWhileTheDisplayHangs() {
    start
    waitFor findWindow
    kill -STOP "$display_PID"
    kill "$running"
    local status=0
    wait "$running" || status=$?
    kill -CONT "$display_PID"
    [[ $status != 137 ]] # not killed by the timeout
}

testChangesOutliveTheDisplay() { # as at a log-out
    unmuteInput
    start
    "$soundcheck" listen
    waitFor isLimiterOn
    at "$limiter" click 1 sleep 0.5
    kill "$display_PID"
    wait "$running" || true
    isLimiterOff
    startDisplay
}

testInstalledCopyPlaysWithoutADisplay() {
    # With a component, CMake writes its install manifest to a separate file. The usual one may belong to root.
    cmake --install "$build" --prefix "$home/installed" --component Unspecified >/dev/null
    desktop-file-validate "$home/installed/share/applications/wrenamp.desktop"
    local program=$home/installed/bin/WrenAmp
    local -x DISPLAY=none # if the variable is unset, the program uses any display of this machine
    unmuteInput
    start
    "$soundcheck" listen
    waitFor grep -q 'name="audioSetup"' "$settings" # saved while the program runs, in case it crashes
    signal=HUP finish filterState audioSetup # as when the terminal is closed
}

# Like Alt+Tab with a single window: the desktop keeps the release of Alt for itself, and the program keeps the focus.
hideReleaseOfAlt() {
    xdotool keydown alt sleep 0.1
    kill -STOP -- "-$running" # the process group of the program
    xdotool windowfocus 0 keyup alt windowfocus "$(findTopWindow)"
    kill -CONT -- "-$running"
}
redoLimiter() {
    xdotool key ctrl+shift+z
    isLimiterOff
}
testKeysWorkAfterAMenuAndAltTab() {
    unmuteInput
    start
    "$soundcheck" listen
    at "$limiter" click 1
    waitFor isLimiterOff # saved while the program runs
    at "$options" click 1
    waitFor isOpen "^menu$"
    xdotool key Escape
    waitFor isClosed "^menu$"
    xdotool keydown ctrl sleep 0.1 key z keyup ctrl
    waitFor isLimiterOn
    hideReleaseOfAlt
    waitFor redoLimiter
    finish
    isLimiterOff
}

testStateFileIsOnlyReplacedAfterConfirmation() {
    unmuteInput
    start
    "$soundcheck" listen
    openSaveDialog
    xdotool type "$home/evening"
    xdotool key Return
    waitFor test -s "$home/evening"

    : >"$home/evening"
    openSaveDialog
    xdotool type evenin
    xdotool keydown g keydown Return sleep 1 keyup g sleep 0.1 keyup Return # long enough for Return to repeat
    waitFor hasFocus "already exists"
    xdotool key Escape
    waitFor hasFocus "Save current state"
    xdotool type 2 # another name instead
    xdotool key Return
    waitFor test -s "$home/evening2"
    [[ ! -s $home/evening ]]

    openSaveDialog
    xdotool type evening
    xdotool keydown Return sleep 1 keyup Return
    waitFor hasFocus "already exists"
    xdotool key Return
    waitFor test -s "$home/evening"
    finish
}

testSoundReturnsWithTheServer() {
    unmuteInput
    start
    "$soundcheck" listen
    "$soundcheck" blocks 512
    "$soundcheck" listen
    xdotool windowsize "$(findWindow)" 700 900 # like a desktop that tiles windows
    stopServer
    startServer
    "$soundcheck" listen
    [[ $(xdotool getwindowgeometry --shell "$(findWindow)") == *WIDTH=700*HEIGHT=900* ]]
    finish
}

testProgramWaitsForTheChosenServer() {
    stopServer
    chooseClient system
    ALSA_CONFIG_PATH=$home/alsa.conf start
    waitFor hasBar
    startServer
    "$soundcheck" listen
    finish
    [[ ! -e $home/played ]]
}

testChosenInterfaceIsConnectedAgain() {
    chooseClient listener 'audioDeviceInChans="11" audioDeviceOutChans="11"'
    start
    waitFor hasBar
    "$soundcheck" offer tone
    waitFor hasBar
    "$soundcheck" offer tone
    "$soundcheck" offer tone # the client returns before the program has noticed that it left
    "$soundcheck" offer left # the client returns with a port of another name
    finish
}

# Checks that the program ends by itself with this error message.
endsWithError() {
    local status=0
    timeout 30 "$program" 2>"$home/errors" || status=$?
    [[ $status == 1 ]]
    grep -q "$1" "$home/errors"
}

testProgramWithoutDisplayAndSoundSaysWhy() {
    local -x DISPLAY=none JACK_DEFAULT_SERVER=none
    unmuteInput
    endsWithError "Audio/MIDI Settings"
    sed 's/pcm.default/pcm.other/; s/ }$/ hint.show on }/' "$home/alsa.conf" >"$home/other.conf"
    ALSA_CONFIG_PATH=$home/other.conf endsWithError "Default ALSA .* is not available"
    chooseClient system
    ALSA_CONFIG_PATH=$home/alsa.conf endsWithError "JACK is not running"
    grep -q 'deviceType="JACK" audioOutputDeviceName="system"' "$settings"
    [[ ! -e $home/played ]]
}

testOtherDevicesPlayWhileTheServerHangs() {
    local -x DISPLAY=none
    unmuteInput
    kill -STOP "$server"
    endsWithError "does not answer"
    ALSA_CONFIG_PATH=$home/alsa.conf start
    waitFor test -s "$home/played"
    kill -CONT "$server"
    finish
}

testProgramEndsWhileTheServerHangs() {
    local -x DISPLAY=none
    unmuteInput
    start
    "$soundcheck" listen
    kill -STOP "$server"
    finish filterState
    kill -CONT "$server"
    # The JACK server still has the client of the ended program. It therefore crashes when it is stopped, and leaves one
    # of JACK's eight server slots occupied. Another server with the same name frees the slot.
    stopServer
    startServer
}

tests=("${@:3}")
((${#tests[@]})) || mapfile -t tests < <(compgen -A function test)
startServer
startDisplay
for test in "${tests[@]}"; do
    echo "$test"
    rm -rf "$folder" "$home/played"
    "$test"
done

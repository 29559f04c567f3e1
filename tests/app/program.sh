#!/usr/bin/env bash
# Starts, uses and closes the program like a player, on a separate display and JACK server.
# program.sh BUILD SOUNDCHECK
set -Eeuo pipefail
program=$1/bin/WrenAmp
soundcheck=$2
source "$(dirname "$0")/player.sh"

export ALSA_CONFIG_PATH=/dev/null # no sound cards of this machine
export JACK_DEFAULT_SERVER=wrenamp-$$ JACK_NO_AUDIO_RESERVATION=1
startServer() {
    jackd -r -n "$JACK_DEFAULT_SERVER" -d dummy -r 48000 -p 256 >"$home/jackd.log" 2>&1 &
    server=$!
    waitFor "$soundcheck" connect
}
stopServer() {
    kill "$server"
    wait "$server" || true
}
startServer
choice='deviceType="JACK" audioOutputDeviceName="system" audioInputDeviceName="system"'
chosenServer="<VALUE name=\"audioSetup\"><DEVICESETUP $choice/></VALUE>"
# A device that the player has not chosen. It writes everything that it plays to a file.
echo "pcm.default { type file slave.pcm { type null } file $home/played format raw }" >"$home/alsa.conf"

coproc display { exec Xvfb -displayfd 1 -nolisten tcp 2>/dev/null; }
read -r -t 30 -u "${display[0]}" number
export DISPLAY=:$number

findWindow() {
    xdotool search --name "^Tamsin’s Owl Guitar Amp$"
}
isLimiterOff() {
    [[ $("$soundcheck" get "$settings" limiter_on) == 0* ]]
}
isLimiterOn() {
    [[ $("$soundcheck" get "$settings" limiter_on) == 1* ]]
}
windowHeight() {
    local HEIGHT
    eval "$(xdotool getwindowgeometry --shell "$(findWindow)")"
    echo "$HEIGHT"
}
# The notification bar, which says why nothing plays, makes the window higher.
hasBar() {
    (($(windowHeight) > height))
}
# Whether the window touches the display's right edge.
endsWithDisplay() {
    local X=0 WIDTH right
    eval "$(xdotool getdisplaygeometry --shell)"
    right=$WIDTH WIDTH=0
    eval "$(xdotool getwindowgeometry --shell "$(findWindow)")"
    ((X + WIDTH == right))
}
# The menu ignores clicks for a moment after it has opened.
askForStateFile() {
    xdotool mousemove --window "$(findWindow)" 38 15 click 1 sleep 0.5
    xdotool mousemove --window "$(findWindow)" 110 57 click 1 sleep 0.5
    [[ $(xdotool getwindowfocus getwindowname) == "Save current state" ]]
}
hasTwoWindows() {
    (($(findWindow | wc -l) == 2))
}
export -f findWindow hasTwoWindows windowHeight hasBar isLimiterOff isLimiterOn endsWithDisplay askForStateFile
export soundcheck settings height

echo "Two windows on a new account, and only the upper one is played"
start
untouched=$running
waitFor findWindow
start
waitFor hasTwoWindows
waitFor test -s "$settings" # gives both windows the time to store their defaults
sleep 1
upper=$(findWindow | tail -n 1)
xdotool mousemove --window "$upper" 790 104 click 1 # LIMIT, below the bar
waitFor isLimiterOff
xdotool mousemove --window "$upper" 250 15 mousedown 1 mousemove_relative -- -50 0 sleep 0.1 mouseup 1
finish windowX
place=$(grep windowX "$settings")
running=$untouched finish
isLimiterOff
grep -q "$place" "$settings"
rm -r "$folder"

echo "The first start, on a new account"
start
waitFor findWindow
finish filterState audioSetup shouldMuteInput windowX windowY
[[ -d $folder/Devices && -d $folder/IRs && -d $folder/Presets ]]

echo "The second start, with another delay time and the input no longer muted"
"$soundcheck" set "$settings" delay_time_ms 432
sed -i 's/name="shouldMuteInput" val="1"/name="shouldMuteInput" val="0"/' "$settings"
sed -i 's/name="windowX" val="[^"]*"/name="windowX" val="3000"/' "$settings" # a display that is no longer connected
start
waitFor endsWithDisplay
"$soundcheck" listen # the sound starts when the window is visible
"$soundcheck" blocks 512
"$soundcheck" listen
xdotool mousemove --window "$(findWindow)" 790 74 click 1 # LIMIT in the strip of the chain
waitFor isLimiterOff # saved while the program runs
# The menu must give the keyboard focus back when it closes.
xdotool mousemove --window "$(findWindow)" 38 15 click 1 sleep 0.5 key Escape sleep 0.5 key ctrl+z
waitFor isLimiterOn
xdotool key ctrl+shift+z
waitFor isLimiterOff
waitFor askForStateFile
xdotool type "$home/evening"
xdotool key Return
waitFor test -s "$home/evening"
: >"$home/evening"
waitFor askForStateFile
xdotool type evenin
xdotool keydown g keydown Return sleep 1 keyup g sleep 0.1 keyup Return # long enough for Return to repeat
waitFor xdotool search --name "already exists"
xdotool key Escape sleep 0.5 type 2 # another name instead
xdotool key Return
waitFor test -s "$home/evening2"
[[ ! -s $home/evening ]]
waitFor askForStateFile
xdotool type evening
xdotool keydown Return sleep 1 keyup Return
waitFor xdotool search --name "already exists"
xdotool sleep 0.5 key Return
waitFor test -s "$home/evening"
height=$(windowHeight)
xdotool windowsize "$(findWindow)" 700 900 # like a desktop that tiles windows
echo "The sound server is restarted"
stopServer
startServer
"$soundcheck" listen
[[ $(xdotool getwindowgeometry --shell "$(findWindow)") == *WIDTH=700*HEIGHT=900* ]]
finish
[[ $("$soundcheck" get "$settings" delay_time_ms) == 432* ]]
isLimiterOff

echo "An end right after another cabinet was chosen"
storedSound() {
    grep -o 'name="filterState" val="[^"]*"' "$settings"
}
sound=$(storedSound)
start
"$soundcheck" listen
xdotool mousemove --window "$(findWindow)" 871 16 key Right click 1 # closes the window
wait "$running"
[[ $(storedSound) != "$sound" ]]

echo "A start before the sound server that was chosen"
stopServer
openInput "$chosenServer"
ALSA_CONFIG_PATH=$home/alsa.conf start
waitFor hasBar
startServer
"$soundcheck" listen
finish
[[ ! -e $home/played ]]

echo "The chosen interface leaves the sound server and comes back"
ticked='audioDeviceInChans="11" audioDeviceOutChans="11"'
openInput "$(sed "s/system/listener/g; s/<DEVICESETUP/& $ticked/" <<<"$chosenServer")"
start
waitFor hasBar
"$soundcheck" meet tone
waitFor hasBar
"$soundcheck" meet tone
"$soundcheck" meet tone # comes back before the program has noticed that it was gone
"$soundcheck" meet left # comes back with a port of another name
finish

echo "A start with damaged settings"
sed -i 's/name="filterState" val="[^"]*"/name="filterState" val="4000000000.A"/' "$settings"
printf '{"a":%0100000d' 0 | tr 0 '[' >"$folder/settings.json"
printf '<a>%0200000d' 0 | sed 's/0/<a>/g' >"$folder/update.settings"
start
waitFor xdotool search --name "^Not loaded$"
finish filterState audioSetup windowX
grep -q 'name="shouldMuteInput" val="0"' "$settings"
[[ -f $settings.damaged && -f $folder/settings.json.damaged ]]

echo "An end while the display hangs"
start
waitFor findWindow
kill -STOP "$display_PID"
kill "$running"
wait "$running" || status=$?
kill -CONT "$display_PID"
[[ ${status:-0} != 137 ]] # not killed by the timeout

echo "The display ends, as at a log-out"
start
"$soundcheck" listen
isLimiterOn
xdotool mousemove --window "$(findWindow)" 790 74 click 1 sleep 0.5
kill "$display_PID"
wait "$running" || true
isLimiterOff

echo "A start of an installed copy, without a display"
# With a component, CMake writes its install manifest to a separate file. The usual one may belong to root.
cmake --install "$1" --prefix "$home/installed" --component Unspecified >/dev/null
desktop-file-validate "$home/installed/share/applications/wrenamp.desktop"
program=$home/installed/bin/WrenAmp
export DISPLAY=none # if the variable is unset, the program uses any display of this machine
rm -r "$folder"/*
openInput
start
"$soundcheck" listen
waitFor grep -q 'name="audioSetup"' "$settings" # saved while the program runs, in case it crashes
signal=HUP finish filterState audioSetup # as when the terminal is closed

# Checks that the program ends by itself with this error message.
refuse() {
    local status=0
    timeout 30 "$program" 2>"$home/words" || status=$?
    [[ $status == 1 ]]
    grep -q "$1" "$home/words"
}

echo "A start with neither display nor sound"
JACK_DEFAULT_SERVER=none refuse "Audio/MIDI Settings"
openInput "$chosenServer"
JACK_DEFAULT_SERVER=none ALSA_CONFIG_PATH=$home/alsa.conf refuse "JACK is not running"
grep -q "$choice" "$settings"
openInput # the player uses the default device, which is missing now
sed 's/pcm.default/pcm.other/; s/ }$/ hint.show on }/' "$home/alsa.conf" >"$home/other.conf"
JACK_DEFAULT_SERVER=none ALSA_CONFIG_PATH=$home/other.conf refuse "Default ALSA .* is not there"
[[ ! -e $home/played ]]

echo "A start while the sound server hangs"
kill -STOP "$server"
refuse "does not answer" || { kill -CONT "$server"; false; }
openInput
ALSA_CONFIG_PATH=$home/alsa.conf start # other devices must still work
waitFor test -s "$home/played" || { kill -CONT "$server"; false; }
kill -CONT "$server"
finish

echo "An end while the sound server hangs"
openInput
start
"$soundcheck" listen
kill -STOP "$server"
finish filterState || { kill -CONT "$server"; false; }
kill -CONT "$server"
# The JACK server still has the client of the ended program. It therefore crashes when it is stopped, and leaves one of
# JACK's eight server slots occupied. Another server with the same name frees the slot.
stopServer
startServer

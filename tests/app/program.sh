#!/usr/bin/env bash
# Starts and closes the program as a player would, on a display and a sound server of its own.
# program.sh BUILD SOUNDCHECK
set -Eeuo pipefail
program=$1/bin/WrenAmp
soundcheck=$2
source "$(dirname "$0")/player.sh"

export ALSA_CONFIG_PATH=/dev/null # the machine's own sound card stays silent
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
# A device that nobody has chosen, and that writes down what it plays.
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
# The bar that says why nothing plays makes the window higher.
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
waitFor test -s "$settings" # both have had the time to store what they start with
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
sed -i 's/name="windowX" val="[^"]*"/name="windowX" val="3000"/' "$settings" # on a display that is gone
start
waitFor endsWithDisplay
"$soundcheck" listen # the sound starts once the window can be seen
"$soundcheck" blocks 512
"$soundcheck" listen
xdotool mousemove --window "$(findWindow)" 790 74 click 1 # LIMIT in the strip of the chain
waitFor isLimiterOff # stored while the program plays
xdotool mousemove --window "$(findWindow)" 38 15 click 1 sleep 0.5 key Escape sleep 0.5 key ctrl+z # past the menu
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
xdotool windowsize "$(findWindow)" 700 900 # as a desktop that hands out half of itself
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
xdotool mousemove --window "$(findWindow)" 871 16 key Right click 1 # on the cross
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
"$soundcheck" meet
waitFor hasBar
"$soundcheck" meet
"$soundcheck" meet # before anybody has seen that it was away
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
[[ ${status:-0} != 137 ]] # it need not be killed

echo "The display ends, as at a log-out"
start
"$soundcheck" listen
isLimiterOn
xdotool mousemove --window "$(findWindow)" 790 74 click 1 sleep 0.5
kill "$display_PID"
wait "$running" || true
isLimiterOff

echo "A start of an installed copy, without a display"
# Named, the component keeps a list of its own: the one of a real installation belongs to root.
cmake --install "$1" --prefix "$home/installed" --component Unspecified >/dev/null
desktop-file-validate "$home/installed/share/applications/wrenamp.desktop"
program=$home/installed/bin/WrenAmp
export DISPLAY=none # without the variable it would be the first display that anybody has
rm -r "$folder"/*
openInput
start
"$soundcheck" listen
waitFor grep -q 'name="audioSetup"' "$settings" # stored while the program plays, for the day of a crash
signal=HUP finish filterState audioSetup # as a terminal that is closed

# The program must end by itself, with these words.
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
openInput # the player has always played through the default device, which is not there today
sed 's/pcm.default/pcm.other/; s/ }$/ hint.show on }/' "$home/alsa.conf" >"$home/other.conf"
JACK_DEFAULT_SERVER=none ALSA_CONFIG_PATH=$home/other.conf refuse "Default ALSA .* is not there"
[[ ! -e $home/played ]]

echo "A start while the sound server hangs"
kill -STOP "$server"
refuse "does not answer" || { kill -CONT "$server"; false; }
openInput
ALSA_CONFIG_PATH=$home/alsa.conf start # whoever plays through another device never notices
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
# A server that still knows the dead program breaks down as it ends, and keeps one of the eight places that JACK has for
# servers. The next one of its name frees it.
stopServer
startServer

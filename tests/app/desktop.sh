#!/usr/bin/env bash
# Tests the program on a desktop's sound server, which is restarted, loses the guitar's interface and hangs. Needs no
# sound card, because all devices are virtual.
# desktop.sh BUILD SOUNDCHECK pipewire|pulseaudio
set -Eeuo pipefail

program=$1/bin/WrenAmp
soundcheck=$2
servers=$("$(dirname "$0")/../../scripts/sound-servers")
source "$(dirname "$0")/player.sh"

# Keep the test away from the sound servers and programs of the account that runs it.
export XDG_RUNTIME_DIR=$home DISPLAY=none JACK_DEFAULT_SERVER=none
export DBUS_SESSION_BUS_ADDRESS=unix:path=$home/bus
unset PULSE_SERVER PIPEWIRE_REMOTE

libraries=$(dirname "$servers"/usr/lib/*/alsa-lib)
pulseModules=$(echo "$servers"/usr/lib/pulse-*/modules)
export PATH=$servers/usr/bin:$PATH LD_LIBRARY_PATH=$libraries/pulseaudio:$pulseModules
export ALSA_PLUGIN_DIR=$libraries/alsa-lib ALSA_CONFIG_PATH=$home/alsa.conf
export PIPEWIRE_CONFIG_DIR=$servers/usr/share/pipewire
export WIREPLUMBER_CONFIG_DIR=$servers/usr/share/wireplumber WIREPLUMBER_DATA_DIR=$servers/usr/share/wireplumber

# PipeWire fails if another process creates this folder at the same time.
mkdir -m 700 "$home/pulse"

run() {
    "$@" >>"$home/$1.log" 2>&1 &
}

# Adds the guitar: an input that records what wrenamp-soundcheck plays into the device "cable".
plugIn() {
    pactl load-module module-remap-source source_name="${1-guitar}" master=cable.monitor >/dev/null
    waitFor pactl set-default-source "${1-guitar}"
}
unplug() {
    pactl unload-module module-remap-source
}

startPipewire() {
    run pipewire
    server=($!)
    waitFor test -S "$home/pipewire-0"
    run pipewire -c pipewire-pulse.conf
    server+=($!)
    waitFor pactl info
}
# Starts PipeWire's session manager, which connects programs to devices. Then adds the devices.
startManager() {
    run wireplumber
    server+=($!)
    for sink in speakers cable; do
        pactl load-module module-null-sink sink_name=$sink >/dev/null
    done
    waitFor pactl set-default-sink speakers
    plugIn
}

startPulseaudio() {
    # Without rewinds, the devices take short blocks instead of two seconds at a time.
    run pulseaudio -n --daemonize=no --use-pid-file=no --exit-idle-time=-1 -p "$pulseModules" \
        -L module-native-protocol-unix \
        -L "module-null-sink sink_name=speakers norewinds=1" -L "module-null-sink sink_name=cable norewinds=1"
    server=($!)
    waitFor pactl info
    waitFor pactl set-default-sink speakers
    plugIn
}

stopServer() {
    kill "${server[@]}"
    wait "${server[@]}" || true
}

# Try again after 3 s: PulseAudio sometimes ignores a client that connects at the same time as the program.
hearGuitar() {
    waitFor timeout 3 "$soundcheck" listen cable speakers.monitor
}

# Do not include the configuration of this computer: a package such as pipewire-alsa replaces the default device.
echo "pcm.default { type ${3%audio} }" >"$ALSA_CONFIG_PATH"
unmuteInput

if [[ $3 == pipewire ]]; then
    run dbus-daemon --session --address="$DBUS_SESSION_BUS_ADDRESS" --nofork --nopidfile
    waitFor test -S "$home/bus"

    echo "The program starts before the server is ready"
    startPipewire
    start
    waitFor bash -c 'pactl list short source-outputs | grep .'
    startManager
    hearGuitar

    echo "The server is restarted"
    stopServer
    startPipewire
    startManager
    hearGuitar
else
    startPulseaudio
    start
    hearGuitar
    for time in first second third fourth; do
        echo "The server is restarted for the $time time"
        stopServer
        startPulseaudio
        hearGuitar
    done
fi

echo "The guitar's interface is unplugged"
unplug
"$soundcheck" silence speakers.monitor
plugIn
hearGuitar

echo "The program starts while a microphone replaces the interface"
finish
unplug
plugIn microphone
start
waitFor grep -q 'name="shouldMuteInput" val="1"' "$settings"
plugIn # the program must unmute the input
hearGuitar

echo "The server hangs, and the program is closed"
kill -STOP "${server[@]}"
finish filterState audioSetup
kill -CONT "${server[@]}"

#!/usr/bin/env bash
# Tests the behaviour of wrenamp-probe that other measurements rely on.
# check.sh PROBE DESIGN
set -uo pipefail

folder=$(mktemp -d)
trap 'rm -rf "$folder"' EXIT
cd "$folder"
cp "$2" Bühne.toml
"$1" cab Bühne.toml in.wav >/dev/null || exit 1

failed=0

# Checks that a command fails with an error message and writes no sound file.
refuse() {
    "$1" "${@:2}" >answer 2>message
    local status=$?
    if [[ $status != 1 || -s answer || ! -s message || -e out.wav ]]; then
        echo "status $status: ${*:2}"
        rm -f out.wav
        failed=1
    fi
}

refuse "$1" chain missing.wav out.wav
mkfifo pipe
refuse "$1" chain in.wav pipe --settle=0
refuse "$1" chain in.wav out.wav --settle=0 --save-state=pipe
refuse "$1" chain in.wav out.wav --settle=0 --save-state=missing/state.xml
refuse "$1" chain in.wav out.wav --settle=0 --change=soon:in_trim=3
refuse "$1" chain in.wav out.wav --settle=0 --change=0:preset=in.wav
refuse "$1" chain in.wav out.wav --settle=0 --set=in_trim=-
refuse "$1" chain in.wav out.wav --settle=0 --state=in.wav
echo '[{"look": true}, {"clock": [1, 1]}]' >steps.json
refuse "$1" window steps.json

# --set is applied after --state, so the cabinet of --set must replace that of the state.
"$1" chain in.wav out.wav --settle=0 --save-state=state.xml >before &&
    "$1" chain in.wav out.wav --settle=0 --state=state.xml --set=cab_ir=5 >after || failed=1
if ! grep -q cab_ir_user before || grep -q cab_ir_user after; then
    echo "--set=cab_ir=5 did not replace the cabinet of --state"
    failed=1
fi

# Simulated mouse and key events reach the window: a drag turns the input trim up, a click switches the amplifier off,
# and a key switches the gate on.
coproc display { exec Xvfb -displayfd 1 -nolisten tcp 2>/dev/null; }
trap 'kill "$display_PID"; rm -rf "$folder"' EXIT
read -r -t 30 -u "${display[0]}" number
# The pointer rests on the drive's level display. Its tooltip must appear although its text changes all the time.
echo '[{"drag": [20, 274, 20, 40]}, {"click": [396, 44]}, {"keys": "g"}, {"set": {"drive_present": 1}},
       {"play": "in.wav"}, {"hover": [320, 120]}, {"wait": 0.8}, {"look": true}]' >steps.json
DISPLAY=:$number "$1" window steps.json >answer || failed=1
for value in '"in_trim": 24.0' '"preamp_on": 0.0' '"gate_on": 1.0' 'Tooltips::Window' '"text": "48.0 KHZ"' '"text": "+0.0 dB"'; do
    if ! grep -q "$value" answer; then
        echo "the output of the window does not contain $value"
        failed=1
    fi
done
exit $failed

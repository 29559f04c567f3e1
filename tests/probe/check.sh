#!/usr/bin/env bash
# What others who measure with the tool rely on.
# check.sh PROBE DESIGN
set -uo pipefail

folder=$(mktemp -d)
trap 'rm -rf "$folder"' EXIT
cd "$folder"
"$1" cab "$2" in.wav >/dev/null || exit 1

failed=0

# What is refused leaves a message and no sound file behind.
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
refuse "$1" chain in.wav out.wav --settle=0 --save-state=missing/state.xml
refuse "$1" chain in.wav out.wav --settle=0 --change=soon:in_trim=3
refuse "$1" chain in.wav out.wav --settle=0 --set=in_trim=-
refuse "$1" chain in.wav out.wav --settle=0 --state=in.wav
echo '[{"look": true}, {"clock": [1, 1]}]' >steps.json
refuse "$1" window steps.json

# What is set comes after the state: another cabinet takes the place of the state's own.
"$1" chain in.wav out.wav --settle=0 --save-state=state.xml >before &&
    "$1" chain in.wav out.wav --settle=0 --state=state.xml --set=cab_ir=5 >after || failed=1
if ! grep -q cab_ir_user before || grep -q cab_ir_user after; then
    echo "the state's cabinet stayed"
    failed=1
fi

# Pointer and keys reach the window: the input's trim goes to its end, the amplifier off by a click, the gate on by a key.
coproc display { exec Xvfb -displayfd 1 -nolisten tcp 2>/dev/null; }
trap 'kill "$display_PID"; rm -rf "$folder"' EXIT
read -r -t 30 -u "${display[0]}" number
# The tooltip of the drive's levels appears although they fall, and its text with them.
echo '[{"drag": [20, 274, 20, 40]}, {"click": [396, 44]}, {"keys": "g"}, {"set": {"drive_present": 1}},
       {"play": "in.wav"}, {"hover": [320, 120]}, {"wait": 0.8}, {"look": true}]' >steps.json
DISPLAY=:$number "$1" window steps.json >answer || failed=1
for value in '"in_trim": 24.0' '"preamp_on": 0.0' '"gate_on": 1.0' 'Tooltips::Window' '"text": "48.0 KHZ"' '"text": "+0.0 dB"'; do
    if ! grep -q "$value" answer; then
        echo "the window did not lead to $value"
        failed=1
    fi
done
exit $failed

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

# What is set comes after the state: another cabinet takes the place of the state's own.
"$1" chain in.wav out.wav --settle=0 --save-state=state.xml >before &&
    "$1" chain in.wav out.wav --settle=0 --state=state.xml --set=cab_ir=5 >after || failed=1
if ! grep -q cab_ir_user before || grep -q cab_ir_user after; then
    echo "the state's cabinet stayed"
    failed=1
fi
exit $failed

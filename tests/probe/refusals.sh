#!/usr/bin/env bash
# What the tool refuses leaves a message and no sound file behind.
# refusals.sh PROBE DESIGN
set -uo pipefail

folder=$(mktemp -d)
trap 'rm -rf "$folder"' EXIT
cd "$folder"
"$1" cab "$2" in.wav >/dev/null || exit 1

failed=0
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
exit $failed

# Functions for the test scripts in this folder: a new home folder, and starting and closing the program.

home=$(mktemp -d)
# A process that was stopped with SIGSTOP ends only after SIGCONT.
trap '{ kill $(jobs -p); kill -CONT $(jobs -p); } 2>/dev/null || true; wait; rm -rf "$home"' EXIT
trap 'echo "Failed in line $LINENO: $BASH_COMMAND" >&2; tail -n 20 "$home"/*.log >&2' ERR

unset XDG_CACHE_HOME XDG_CONFIG_HOME XDG_DATA_HOME XDG_RUNTIME_DIR
export HOME=$home LC_ALL=C.UTF-8
folder="$home/.config/Application Support/Tamsin's Owl/Amps/Guitar Amp"
settings=$folder/standalone.settings

# Repeats a command until it succeeds, for up to 30 s.
waitFor() {
    local end=$((SECONDS + 30))
    until ("$@") &>/dev/null; do
        if ((SECONDS > end)); then
            echo "Waited in vain for: $*" >&2
            return 1
        fi
        sleep 0.1
    done
}

start() {
    timeout --signal=KILL 100 env --default-signal=HUP "$program" & # the caller may ignore SIGHUP
    running=$!
}

# Ends the program and checks that these settings are stored.
finish() {
    kill "-${signal:-TERM}" "$running"
    wait "$running"
    for key in "$@"; do
        grep -q "name=\"$key\"" "$settings"
    done
}

# Writes the settings of a player who has unmuted the input. The argument can add more settings.
unmuteInput() {
    mkdir -p "$folder"
    echo '<PROPERTIES><VALUE name="shouldMuteInput" val="0"/>'"${1-}</PROPERTIES>" >"$settings"
}

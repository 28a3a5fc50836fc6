#!/usr/bin/env bash
# lab refuses a command line that it does not understand, so that a mistyped --check cannot pass.
status() { "$BIN/lab" "$@" >/dev/null 2>&1; echo $?; }
for words in "match --stepz 5" "match --steps" "match --steps five" "match stray" "maths --check" "nothing" \
    "match --check --seeds 0" "link --check stray" "play --check stray" "weather --check --only stray" \
    "menu --tour online:stray"; do
    # shellcheck disable=SC2086
    [ "$(status $words)" = 2 ] || { echo "lab $words: not refused"; exit 1; }
done
"$BIN/lab" match --help | grep -q -- "--steps N"

#!/usr/bin/env bash
# The whole program for a moment without a screen: it ends by itself and says how it ran, a recorded session can
# be played, and a save folder that cannot be written is no reason to stop. On a busy machine it may stumble.
set -euo pipefail
folder=$(mktemp -d)
trap 'rm -rf "$folder"' EXIT
export SDL_VIDEODRIVER=offscreen

vorn() { "$BIN/vorn" SAVE_FOLDER="$folder" DISPLAY/WIDTH=356 DISPLAY/HEIGHT=200 "$@" | tee "$folder/log"; }
expect() { grep -q "$1" "$folder/log" || { echo "the program did not say: $1"; exit 1; }; }

vorn SKIP_FE=1 AUTO_EXIT=2 RANDOM_SEED=7 INPUT_RECORD="$folder/session"
expect 'BE_run - [0-9]* steps in .* s, .* a second, longest frame'

# How long the match takes to load depends on the machine, so this run is ended when it has said enough.
"$BIN/vorn" SAVE_FOLDER="$folder" SKIP_FE=1 AUTO_EXIT=60 INPUT_PLAY="$folder/session" > "$folder/log" &
until grep -q 'has ended after' "$folder/log" || ! kill -0 $!; do sleep 0.1; done
kill $! && wait $! || true
expect 'RECORDING_play - .*/session has ended after [0-9]* frames'

vorn AUTO_EXIT=0.1 SAVE_FOLDER=/proc/nowhere
expect 'nothing can be saved: /proc/nowhere cannot be written'

vorn SKIP_FE=1 AWAY_TEAM=4711
expect 'no match: there is no team 4711'

vorn --help
expect 'SETTING=VALUE'

#!/usr/bin/env bash
# A recorded match, with the menus and the replay viewer over it, goes the same way whatever is pressed during the
# playback, and on a machine that draws a picture for every step as on one that is late and takes several steps for one.
set -euo pipefail
folder=$(mktemp -d)
trap 'rm -rf "$folder"' EXIT

play() {
    "$BIN/lab" soak --matches 1 --run 1 --jobs 1 --verbose SKIP_FE=1 HALF_SECONDS=5 "$@" > "$folder/log" ||
        { cat "$folder/log" >&2; exit 1; }
    grep 'match 1:' "$folder/log" # the score and the number of frames
}
for seed in 1 31; do
    recorded=$(play --seed "$seed" INPUT_RECORD="$folder/session")
    played=$(play --seed 2 INPUT_PLAY="$folder/session" RENDER_EVERY_AI_FRAME=1)
    [ "$recorded" = "$played" ] || { printf 'recorded %s\nplayed   %s\n' "$recorded" "$played"; exit 1; }
done

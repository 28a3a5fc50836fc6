#!/usr/bin/env bash
# A recorded match, with the menus over it, goes the same way on a machine that draws a picture for every step as on
# one that is late and takes several steps for a picture.
set -euo pipefail
folder=$(mktemp -d)
trap 'rm -rf "$folder"' EXIT

play() {
    "$BIN/lab" soak --matches 1 --run 1 --jobs 1 --verbose SKIP_FE=1 HALF_SECONDS=5 "$@" > "$folder/log" ||
        { cat "$folder/log" >&2; exit 1; }
    grep 'match 1:' "$folder/log" # the score and the number of frames
}
recorded=$(play --seed 3 INPUT_RECORD="$folder/session")
played=$(play --seed 4 INPUT_PLAY="$folder/session" RENDER_EVERY_AI_FRAME=1)
[ "$recorded" = "$played" ] || { printf 'recorded %s\nplayed   %s\n' "$recorded" "$played"; exit 1; }

#!/usr/bin/env bash
# From the title into matches and back, by presses alone.
set -euo pipefail
logs=$(mktemp -d)
trap 'rm -rf "$logs"' EXIT
for tour in friendly again team squads pointer sniper modes legs championship keep tournament friends dream demo wander; do
    "$BIN/lab" menu --tour $tour > "$logs/$tour" 2>&1 &
    tours[$!]=$tour
done
for process in "${!tours[@]}"; do
    wait "$process" || { cat "$logs/${tours[process]}"; echo "The tour ${tours[process]} failed."; exit 1; }
done

#!/usr/bin/env bash
# Every screen can be reached and used with each device.
set -euo pipefail
"$BIN/lab" menu --check --brief

# A menu answers over a match too, and the lab leaves the player's own key mappings alone.
home=$(mktemp -d)
trap 'rm -rf "$home"' EXIT
mkdir -p "$home/Vorn/user"
touch "$home/Vorn/user/mappings.dat"
XDG_DATA_HOME=$home "$BIN/lab" menu main/01_main --over-match --keys "down down down down down down down cross r1 cross" | grep -x "screen options/controls"
test -e "$home/Vorn/user/mappings.dat"

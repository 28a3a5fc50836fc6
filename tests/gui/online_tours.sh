#!/usr/bin/env bash
# Two games meet in a lobby: a challenge whose opponent goes, squads for download, and a match that is given up. Whole
# matches are played by `lab menu --tour online`.
set -euo pipefail
. tools/scripts/needs_networks
for tour in gone squads forfeit; do
    "$BIN/lab" menu --tour online:$tour
done

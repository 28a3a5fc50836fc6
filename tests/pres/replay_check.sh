#!/usr/bin/env bash
# Replays are true to what was played, also after saving and loading, and show the kick and the goal.
set -euo pipefail
"$BIN/lab" replay --check --matches 3 HALF_SECONDS=60

# A replay is saved in a match, listed in the menus and shown again.
"$BIN/lab" menu --tour replay

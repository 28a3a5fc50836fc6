#!/usr/bin/env bash
# Two games meet in a lobby: a challenge whose opponent goes, and squads for download. Whole matches are played by
# `lab menu --tour online`.
set -euo pipefail
for tour in gone squads; do
    "$BIN/lab" menu --tour online:$tour
done

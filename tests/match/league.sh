#!/usr/bin/env bash
# Whole matches between computer sides end, and nothing happens in them that never must.
set -euo pipefail
"$BIN/lab" league --matches 12 --jobs 4
"$BIN/lab" league --matches 4 --jobs 4 --seed 13 --shown

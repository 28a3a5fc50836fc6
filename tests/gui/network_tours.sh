#!/usr/bin/env bash
# Two games meet in networks of their own, unless one of them refuses, and part again. Whole matches are played by
# `lab menu --tour network`.
set -euo pipefail
for tour in address room refused version watcher cut hosts hiccup; do
    "$BIN/lab" menu --tour network:$tour
done

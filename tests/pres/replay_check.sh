#!/usr/bin/env bash
# Replays are true to what was played, and show the kick and the goal.
exec "$BIN/lab" replay --check --matches 3 HALF_SECONDS=60

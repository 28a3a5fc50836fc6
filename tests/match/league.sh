#!/usr/bin/env bash
# Whole matches between computer sides end, and nothing in them stalls.
exec "$BIN/lab" league --matches 4 --jobs 2 HALF_SECONDS=120

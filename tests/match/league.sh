#!/usr/bin/env bash
# Whole matches between computer sides end, and nothing happens in them that never must.
exec "$BIN/lab" league --matches 16 --jobs 4

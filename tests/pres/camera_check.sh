#!/usr/bin/env bash
# The default camera follows whole matches, and the library has every entry that a shot names.
exec "$BIN/lab" camera --check --style 8 --matches 3 HALF_SECONDS=60

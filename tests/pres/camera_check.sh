#!/usr/bin/env bash
# The default camera follows a whole match, and the library has every entry that a shot names.
exec "$BIN/lab" camera --check --style 8 --matches 1 HALF_SECONDS=60

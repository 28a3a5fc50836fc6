#!/usr/bin/env bash
# Every setting that the code reads has its line in content/settings.
exec "$BIN/lab" settings --missing

#!/usr/bin/env bash
# The match's picture on the real driver.
export LIBGL_ALWAYS_SOFTWARE=1 # graphics cards rasterise and filter each in its own way
exec "$BIN/lab" view --check --brief

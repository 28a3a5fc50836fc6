#!/usr/bin/env bash
# The renderer's checks on the real driver.
export LIBGL_ALWAYS_SOFTWARE=1 # graphics cards rasterise and filter each in its own way
exec "$BIN/lab" render --check

#!/usr/bin/env bash
# Rain, particles, nets, dirt and grounds on the real driver.
export LIBGL_ALWAYS_SOFTWARE=1 # graphics cards rasterise and filter each in its own way
exec "$BIN/lab" weather --check --brief

#!/usr/bin/env bash
# Every team has a flag that can be painted.
exec "$BIN/lab" flags

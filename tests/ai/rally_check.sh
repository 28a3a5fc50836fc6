#!/usr/bin/env bash
# Passes of every kind reach their receiver, and the body meets the ball at each kick and trap.
exec "$BIN/lab" rally --check --count 900

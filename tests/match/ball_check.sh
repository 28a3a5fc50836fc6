#!/usr/bin/env bash
# The ball bounces, rolls and flies like a real one, and the boards leave room behind the lines.
exec "$BIN/lab" ball --check

#!/usr/bin/env bash
# Every point belongs to its nearest player, however the players stand, and no assignment is dearer than the best.
exec "$BIN/lab" shape --check

#!/usr/bin/env bash
# Every scene of the laws of the game ends in the right restart, card and score.
exec "$BIN/lab" rules --check --quick

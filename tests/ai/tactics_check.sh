#!/usr/bin/env bash
# Two computer sides press, mark, support and keep apart over whole matches, alike at both ends.
exec "$BIN/lab" tactics --check --seeds 2

#!/bin/sh
# The computer's choices on the ball, its shots, and a human's kicks.
set -e
"$BIN/lab" decide --check
"$BIN/lab" shots --check --shots 3000
"$BIN/lab" assist --check
"$BIN/lab" assist --check --second-half

#!/usr/bin/env bash
# Two short matches by random presses. `lab soak` by hand plays many.
set -euo pipefail
"$BIN/lab" soak --matches 2 --jobs 1 HALF_SECONDS=5

# In the sanitized build the steps of each place run in reverse order here: none may depend on another (shell/steps.h).
VORN_REVERSE_STEPS=1 "$BIN/lab" soak --matches 1 --jobs 1 --seed 5 HALF_SECONDS=5

#!/usr/bin/env bash
# Two short matches by random presses. `lab soak` by hand plays many.
set -euo pipefail
"$BIN/lab" soak --matches 2 --jobs 1 HALF_SECONDS=5

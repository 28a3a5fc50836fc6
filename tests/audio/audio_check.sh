#!/usr/bin/env bash
# Every sound event sounds as it should and leaves nothing behind; in a match, kicks, whistles, goals and both sides'
# fans are heard, and the match goes the same way as without sound.
set -euo pipefail
"$BIN/lab" audio --check --matches 2

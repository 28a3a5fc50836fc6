#!/usr/bin/env bash
# Whatever the commentator is asked to say, he has a text for it.
set -euo pipefail
"$BIN/lab" commentary --check --matches 0

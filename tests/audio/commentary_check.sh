#!/usr/bin/env bash
# Whatever the commentator is asked to say, he has a text for it. In a whole match, he can name every player, calls all
# goals and tells the true score.
set -euo pipefail
"$BIN/lab" commentary --check --matches 1

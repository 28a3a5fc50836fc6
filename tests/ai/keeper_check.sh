#!/usr/bin/env bash
# The goalkeeper's moves meet the shots that he is to save; he collects loose balls and gives the ball away again.
set -euo pipefail
"$BIN/lab" keeper --check --shots 1200

#!/usr/bin/env bash
# Feet stay planted, joints bend the right way, loops close, mirror images mirror, and kicks meet the ball.
set -euo pipefail
"$BIN/lab" motion --check || { echo "build/bin/lab motion NAME --png FILE shows a move"; exit 1; }

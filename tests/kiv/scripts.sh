#!/usr/bin/env bash
# Scripts work out what they say, and lose no memory over it.
set -euo pipefail
"$BIN/lab" movie --check

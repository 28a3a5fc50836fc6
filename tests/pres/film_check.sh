#!/usr/bin/env bash
# The logo film plays whole, looks like what was painted, stays small and keeps time with its sound.
set -euo pipefail
"$BIN/lab" film --check --brief

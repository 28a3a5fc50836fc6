#!/usr/bin/env bash
# Actors reach their targets, keep their plans and their footing, lose no nodes, and their records give their poses.
set -euo pipefail
"$BIN/lab" actors --check --short

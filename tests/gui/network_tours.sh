#!/usr/bin/env bash
# Two games meet in networks of their own: by an address, and not if one of them refuses.
set -euo pipefail
for tour in address refused; do
    "$BIN/lab" menu --tour network:$tour
done

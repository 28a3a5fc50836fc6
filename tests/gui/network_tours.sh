#!/usr/bin/env bash
# Two games meet in networks of their own, unless one of them refuses, and part again. network_match.sh plays a whole
# match, `lab menu --tour network` all of them.
set -euo pipefail
. tools/scripts/needs_networks
for tour in address room refused version watcher cut hosts hiccup; do
    "$BIN/lab" menu --tour network:$tour
done

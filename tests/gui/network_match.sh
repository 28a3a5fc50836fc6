#!/usr/bin/env bash
# Two games meet in networks of their own and play a whole match by presses: the room, the chat, the choice of sides,
# half-time, when each changes its own team, the result, and the way back.
set -euo pipefail
. tools/scripts/needs_networks
"$BIN/lab" menu --tour network:match

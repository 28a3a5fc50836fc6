#!/usr/bin/env bash
# Songs that are switched off aren't played, the commentator is heard above music, the jukebox is silent in matches, and
# the player's files become songs.
set -euo pipefail
"$BIN/lab" music --check --brief

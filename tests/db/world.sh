#!/usr/bin/env bash
# In the game's world every link leads somewhere, squads are legal, kits can be told apart and texts exist.
exec "$BIN/lab" db --check

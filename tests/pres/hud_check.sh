#!/usr/bin/env bash
# In whole matches at three sizes, the HUD shows score, time, name, mark and gauge as they are, and every goal,
# card and substitution has its popup.
exec "$BIN/lab" hud --check

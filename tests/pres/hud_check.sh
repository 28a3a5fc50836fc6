#!/usr/bin/env bash
# The HUD shows the score, the time and the controlled player of a running match, at three sizes.
exec "$BIN/lab" hud --check --steps 1500

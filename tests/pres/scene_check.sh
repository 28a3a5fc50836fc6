#!/usr/bin/env bash
# Every cut-scene is cast, staged and filmed soundly, at both ends and for both sides.
exec "$BIN/lab" scene --check

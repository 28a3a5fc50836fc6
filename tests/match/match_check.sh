#!/usr/bin/env bash
# Whole matches in every tie mode reach their final screen, with empty and with slow presentation hooks.
exec "$BIN/lab" match --check --seeds 4 HALF_SECONDS=30

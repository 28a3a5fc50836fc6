#!/usr/bin/env bash
# Duels of every kind end, and between them show every outcome.
exec "$BIN/lab" tackles --check --duels 150

#!/usr/bin/env bash
# Championships and tournaments come out as they should, over twenty of them.
exec "$BIN/lab" season --check --championships 20

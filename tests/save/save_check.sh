#!/usr/bin/env bash
# Saved files survive damage, full disks and kills.
exec "$BIN/lab" save --check --brief

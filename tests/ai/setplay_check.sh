#!/usr/bin/env bash
# Corners and free kicks are set up lawfully, played through and met.
exec "$BIN/lab" setplay --check --brief

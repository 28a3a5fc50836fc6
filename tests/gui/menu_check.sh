#!/usr/bin/env bash
# Every screen can be reached and used with each device, in each language.
exec "$BIN/lab" menu --check

#!/usr/bin/env bash
# In the midst of matches, the steered player does what the fingers say.
exec "$BIN/lab" answers --check --brief

#!/usr/bin/env bash
# Packets between real processes, over lines that lose and reorder them. `lab link --check` by hand also judges times.
exec "$BIN/lab" link --check --brief

#!/usr/bin/env bash
# Random shapes of every class meet where their boundaries do, and contain each other when they should.
exec "$BIN/lab" geometry --check --pairs 2000

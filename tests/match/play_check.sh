#!/usr/bin/env bash
# A scripted person's drills succeed by keys and by pad, and matches survive four people who press at random.
set -e
"$BIN/lab" play --check --trials 14
"$BIN/lab" play --check --mash --matches 2 HALF_SECONDS=60

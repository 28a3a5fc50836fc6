#!/usr/bin/env bash
# ./run and ./lobby answer to --help before anything is installed or built, with the same text as their programs.
set -euo pipefail
folder=$(mktemp -d)
trap 'rm -rf "$folder"' EXIT
cp --parents run lobby tools/scripts/usage src/app/main.cpp server/main.cpp "$folder" # nothing else is there

"$folder/run" --help | diff - <("$BIN/vorn" --help)
"$folder/lobby" --help | diff - <("$BIN/lobby" --help)
"$folder/run" --help | grep -q '^./run \[SETTING=VALUE'
"$folder/lobby" --help | grep -q '^./lobby ban NAME'

#!/usr/bin/env bash
# The menus' player viewer loads its scene and draws each of its players.
set -euo pipefail
folder=$(mktemp -d)
trap 'rm -rf "$folder"' EXIT
export LIBGL_ALWAYS_SOFTWARE=1
"$BIN/lab" viewer --png "$folder/players.png" --apart 1

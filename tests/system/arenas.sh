#!/usr/bin/env bash
# Arenas filled and emptied at random stay sound, and the memory log has a line for each allocation and free.
set -euo pipefail
folder=$(mktemp -d)
trap 'rm -rf "$folder"' EXIT
cd "$folder"
touch DO_MEM
"$BIN/lab" memory --steps 20000
allocations=$(grep -c '^alloc,' MEMORY_LOG.csv)
frees=$(grep -c '^free,' MEMORY_LOG.csv)
echo "$allocations allocations, $frees frees in the log"
[ "$allocations" -gt 20000 ] && [ "$allocations" = "$frees" ]

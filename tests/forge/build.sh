#!/usr/bin/env bash
# What no format writes any more leaves data/, and so does what an interrupted build left half written; what was
# deleted there by hand comes back.
set -euo pipefail
target=$(mktemp -d)
trap 'rm -r "$target"' EXIT

"$BIN/forge" build . "$target"
printf 'print\ndata/old.bin\ndata/cmn/ini.big' >"$target/data/.made/format-that-is-gone"
touch "$target/data/old.bin" "$target/data/cmn/half.bin.new"
rm "$target/data/cmn/ini_pc.big"
"$BIN/forge" build . "$target"
[ ! -e "$target/data/old.bin" ] && [ ! -e "$target/data/cmn/half.bin.new" ] && [ -s "$target/data/cmn/ini.big" ] && [ -s "$target/data/cmn/ini_pc.big" ]

#!/usr/bin/env bash
# forge build makes only what has changed, never hands out stale files, and keeps data/ tidy.
set -euo pipefail
work=$(mktemp -d)
trap 'rm -r "$work"' EXIT
fail() { echo "$1"; exit 1; }

# A copy of the program and the sources, to be changed. The first build is served by the user's cache; after
# that a cache of the test's own is used, which leaves the heavy formats up to date and untouched.
cp -r "$BIN/forge" "$BIN/forge.code" content "$work"
ln -s "$PWD/src" "$PWD/tools" "$work"
cd "$work"
./forge build . target
export VORN_CACHE=$work/cache
made() { ./forge build --verbose . target | sed 's/.*made //; s/;.*//' | sort | xargs; }

[ -z "$(made)" ] || fail "something was made although nothing had changed"

source=content/crowd/excitement.txt
echo "// one" >>$source
[ "$(made)" = excitement ] || fail "a changed source did not remake exactly its format"
cp $source one
echo "// two" >>$source
made >/dev/null
cp one $source
[ -z "$(made)" ] || fail "an earlier state was not taken from the cache"
sed -i 's|^tools/forge/excitement/excitement.cpp .*|&0|' forge.code
[ "$(made)" = excitement ] || fail "changed code did not remake exactly its format"

# Files of a format that is gone and half-written files are removed. Deleted files come back, even if their
# cache entry is damaged.
data=target/data
printf 'checksum\ndata/old.bin\ndata/cmn/ini.big' >$data/.made/format-that-is-gone
touch $data/old.bin $data/cmn/half.bin.new
rm $data/cmn/ini_pc.big "target/$(tail -n 1 $data/.made/excitement)"
truncate -s -1 cache/forge/*
[ "$(made)" = "excitement settings" ] || fail "deleted files were not made again"
[ ! -e $data/old.bin ] && [ ! -e $data/cmn/half.bin.new ] && [ -s $data/cmn/ini.big ] && [ -s $data/cmn/ini_pc.big ]

#!/usr/bin/env bash
# The same seed gives the same match: in another run, and in a build with another optimisation.
set -euo pipefail
play() { "$1" match --steps 7200 --seed "${2:-7}" --hash; }

first=$(play "$BIN/lab")
[ "$first" = "$(play "$BIN/lab")" ] || { echo "two runs differ"; exit 1; }
[ "$first" != "$(play "$BIN/lab" 8)" ] || { echo "the seed changes nothing"; exit 1; }
grep -q "period 1 begins" <<<"$first" || { echo "there was no second half"; exit 1; }

# The sanitizers' build lies in the other's folder.
other=$BIN/../../bin/lab
if [ -x "$other" ] && [ "$first" != "$(play "$other")" ]; then
    diff <(play "$BIN/lab") <(play "$other") | head -5
    echo "the builds differ"
    exit 1
fi

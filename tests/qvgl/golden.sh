#!/usr/bin/env bash
# The sheets of `lab picture` and `lab text` look as they did. After a change that is meant, look at the new one
# and keep it:      build/bin/lab picture --png tests/qvgl/golden/picture.png
set -euo pipefail
export LIBGL_ALWAYS_SOFTWARE=1 # graphics cards draw lines and filter each in its own way
for subject in picture text; do
    "$BIN/lab" "$subject" --like "tests/qvgl/golden/$subject.png"
done

#!/usr/bin/env bash
# The sheets of `lab picture` and `lab text` look as they did. After a change that is meant, look at the new one
# and keep it:      cd tests/qvgl/golden; ../../../build/bin/lab picture --steady --png picture.png
set -euo pipefail
export LIBGL_ALWAYS_SOFTWARE=1 # graphics cards draw lines and filter each in its own way
# The fonts are read from data/ in there, as forge once made them: the letters that it makes now depend on the
# machine's versions of FreeType and of the typeface.
cd tests/qvgl/golden
"$BIN/lab" picture --steady --like picture.png
"$BIN/lab" text --like text.png

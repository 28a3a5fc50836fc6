#!/usr/bin/env bash
# Every source file is laid out by .clang-format:  clang-format -i FILE
set -euo pipefail
find src server tools tests benchmarks -name '*.cpp' -o -name '*.h' | xargs -P "$(nproc)" -n 40 clang-format --dry-run --Werror
